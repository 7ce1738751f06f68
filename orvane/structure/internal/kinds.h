#pragma once

#include <string_view>

namespace orvane_api {

class Object;

/// The kinds of structures that can be used in one another.
struct Kind {
  std::u16string_view name;       // that of its revision views, without "RevisionView"
  std::u16string_view structure;  // the class that has revisions
  std::u16string_view view;       // the class of revision views
  std::u16string_view instance;   // the class that places these
  // The classes above and beside them; empty for a kind that has none.
  std::u16string_view definition;
  std::u16string_view configurationView;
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
