#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// The paths that lead down from an element: "UserData[1]/UserValue[3]" is the third "UserValue" in the first
/// "UserData". They mean the same as XPath expressions. An `ApplicationRef` goes by its application and
/// label, since new ones come last in a copy, where its place can be another's. The elements must stay where
/// they are meanwhile.
class ElementPaths {
 public:
  /// User data can go by its types and titles: "UserData[@type='t']/UserValue[@title='a']". Of several with
  /// one title, the second is "UserValue[@title='a'][2]". Between elements with labels, the others can have
  /// places of their own: "ProductInstance[not(ApplicationRef)][2]". Those with a label are counted among all
  /// that have it: "ProductInstance[ApplicationRef[@application='a'][@label='1'][not(@version)]][2]".
  explicit ElementPaths(bool hasNamedUserData = false, bool skipsLabelled = false)
      : hasNamedUserData_(hasNamedUserData), skipsLabelled_(skipsLabelled) {}

  /// The path to an element from one of its owners. It is empty for the same element.
  String Write(Object const* from, Object* to);
  /// Null when the path leads nowhere, and when the text isn't one, which the flag tells. The start becomes
  /// the last element that the path finds by more than its place.
  Object* Follow(Object*& start, std::u16string_view path, bool& isPath);

  /// Whether the element's own step counts it among those with its label.
  bool TellsLabel(Object* element);

 private:
  using Index = HashMapOf<std::u16string, VectorOf<Object*>>;
  /// The children of an element, by their names.
  struct Children {
    Index byName;
    HashMapOf<Object const*, std::u16string> steps;
    std::optional<Index> named = {};  // by steps that tell more than places; made when first needed
    std::optional<Index> labelled = {};
  };
  Children& GetChildren(Object* owner);
  /// Those among which a step counts.
  static VectorOf<Object*> const& GetSiblings(Children& children, std::u16string const& name);
  static Index& GetNamed(Children& children);
  /// By steps that tell a label; the elements go by these from then on.
  static Index& GetLabelled(Children& children);
  /// Null when a step tells no more than a place, or several elements have what it tells; the flag says
  /// whether an expression can find no more. User data that it finds without counting these is the new start.
  /// A label isn't: elements around it may have the same one.
  Object* FindNamed(Object* owner, std::u16string_view step, Object*& start, bool& isPath);

  bool hasNamedUserData_;
  bool skipsLabelled_;
  HashMapOf<Object const*, Children> known_;
};

}  // namespace orvane_api
