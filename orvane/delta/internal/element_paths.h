#pragma once

#include <string>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// The paths that lead down from an element: "UserData[1]/UserValue[3]" is the third "UserValue" in the first
/// "UserData". They mean the same as XPath expressions. The elements must stay where they are meanwhile.
class ElementPaths {
 public:
  /// The path to an element from one of its owners. It is empty for the same element.
  String Write(Object const* from, Object* to);
  /// Null when the path leads nowhere, and when the text isn't one, which the flag tells.
  Object* Follow(Object* from, std::u16string_view path, bool& isPath);

 private:
  /// The children of an element, by their names.
  struct Children {
    HashMapOf<std::u16string, VectorOf<Object*>> byName;
    HashMapOf<Object const*, std::u16string> steps;
  };
  Children& GetChildren(Object* owner);

  HashMapOf<Object const*, Children> known_;
};

}  // namespace orvane_api
