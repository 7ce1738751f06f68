#pragma once

#include <string_view>

namespace orvane_api {

class Object;

/// A kind of structure that can use others or be used by them, with its classes.
struct Kind {
  std::u16string_view name;       // that of its revision views, without "RevisionView"
  std::u16string_view structure;  // the class that has revisions
  std::u16string_view view;       // the class of revision views
  std::u16string_view instance;   // the class that places these
  // The class that owns their instance graphs, and the class of their configuration views; empty for none.
  std::u16string_view definition;
  std::u16string_view configurationView;
};

// Each of these returns null when there is no such kind.

Kind const* FindKind(std::u16string_view name);
Kind const* FindKindOfStructure(std::u16string_view className);
Kind const* FindKindOfView(std::u16string_view className);
/// Looks for the exact class of the view, not for its base classes.
Kind const* FindKindOfView(Object const* view);

bool CanUse(Kind const& assembly, Kind const& part);
/// Whether a part of the kind `part` makes its user an assembly.
bool MakesAssembly(Kind const& user, Kind const& part);

}  // namespace orvane_api
