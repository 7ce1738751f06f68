#pragma once

#include <optional>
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
  /// User data can go by its types and titles: "UserData[@type='t']/UserValue[@title='a']". Between elements
  /// with labels, the others can have places of their own: "ProductInstance[not(ApplicationRef)][2]".
  explicit ElementPaths(bool hasNamedUserData = false, bool skipsLabelled = false)
      : hasNamedUserData_(hasNamedUserData), skipsLabelled_(skipsLabelled) {}

  /// The path to an element from one of its owners. It is empty for the same element.
  String Write(Object const* from, Object* to);
  /// Null when the path leads nowhere, and when the text isn't one, which the flag tells. The start becomes
  /// the last element that the path finds by more than its place.
  Object* Follow(Object*& start, std::u16string_view path, bool& isPath);

 private:
  using Index = HashMapOf<std::u16string, VectorOf<Object*>>;
  /// The children of an element, by their names.
  struct Children {
    Index byName;
    HashMapOf<Object const*, std::u16string> steps;
    std::optional<Index> userData = {};  // by steps that tell its types and titles; made when first needed
  };
  Children& GetChildren(Object* owner);
  /// Those among which a step counts.
  static VectorOf<Object*> const& GetSiblings(Children& children, std::u16string const& name);
  static Index& GetUserData(Children& children);
  /// Null when a step tells no type or title, or several elements have that.
  Object* FindUserData(Object* owner, std::u16string_view step);

  bool hasNamedUserData_;
  bool skipsLabelled_;
  HashMapOf<Object const*, Children> known_;
};

}  // namespace orvane_api
