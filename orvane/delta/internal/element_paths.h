#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// Writes and follows paths from an element to its descendants: "UserData[1]/UserValue[3]" is the third
/// "UserValue" in the first "UserData". As XPath expressions, they mean the same. An `ApplicationRef` is
/// named by its application and label, since its position can differ in another copy of the document. The
/// elements must not move while this object is in use.
class ElementPaths {
 public:
  /// With `hasNamedUserData`, steps name types and titles: "UserData[@type='t']/UserValue[@title='a']", or
  /// "UserValue[@title='a'][2]" for the second with that title. With `skipsLabelled`, elements without labels
  /// are counted separately: "ProductInstance[not(ApplicationRef)][2]". Those with a label are counted among
  /// all that have it: "ProductInstance[ApplicationRef[@application='a'][@label='1'][not(@version)]][2]".
  explicit ElementPaths(bool hasNamedUserData = false, bool skipsLabelled = false)
      : hasNamedUserData_(hasNamedUserData), skipsLabelled_(skipsLabelled) {}

  /// The path to an element from one of its owners. Empty when both are the same element.
  String Write(Object const* from, Object* to);
  /// Returns null when the path leads nowhere. If `isPath` is false then, the text may still be another XPath
  /// expression. `start` becomes the last element that the path finds by more than its position.
  Object* Follow(Object*& start, std::u16string_view path, bool& isPath);

  /// Whether the element's step names its label, and counts it among all elements that have this label.
  bool TellsLabel(Object* element);

 private:
  using Index = HashMapOf<std::u16string, VectorOf<Object*>>;
  /// The children of an element, by their names.
  struct Children {
    Index byName;
    HashMapOf<Object const*, std::u16string> steps;
    std::optional<Index> named = {};  // by steps with conditions, like a title; made when first needed
    std::optional<Index> labelled = {};
  };
  Children& GetChildren(Object* owner);
  /// The children among which a step with this name counts.
  static VectorOf<Object*> const& GetSiblings(Children& children, std::u16string const& name);
  static Index& GetNamed(Children& children);
  /// By steps that name a label. Afterwards, `steps` has these for the labelled elements.
  static Index& GetLabelled(Children& children);
  /// Finds a child by a step with a condition. Null when none fits, or several do and the step has no number.
  /// `isPath` is false if an XPath expression may still find one. A child found by its label, or user data
  /// found without a number, becomes `start`; an `ApplicationRef` doesn't, since others may have the same.
  Object* FindNamed(Object* owner, std::u16string_view step, Object*& start, bool& isPath);

  bool hasNamedUserData_;
  bool skipsLabelled_;
  HashMapOf<Object const*, Children> known_;
};

}  // namespace orvane_api
