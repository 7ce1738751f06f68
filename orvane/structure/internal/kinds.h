#pragma once

#include <string_view>

namespace orvane_api {

class Object;

/// The kinds of structures that can be used in one another.
struct Kind {
  char16_t const* name;       // in front of "RevisionView"
  char16_t const* structure;  // the class that has the revisions
  char16_t const* instance;   // the class that places the views
  char16_t const* family;     // in front of "Def" and "View"; null for a kind that has neither
};

// Each of these answers null for what belongs to no kind.

Kind const* FindKind(std::u16string_view name);
Kind const* FindKindOfStructure(std::u16string_view className);
Kind const* FindKindOfView(std::u16string_view className);
/// By the very class of a revision view.
Kind const* FindKindOfView(Object const* view);

bool CanUse(Kind const& assembly, Kind const& part);
/// Whether such a part makes its user an assembly.
bool MakesAssembly(Kind const& user, Kind const& part);

}  // namespace orvane_api
