/*
 * Writes a tree as text, so that two trees can be compared as strings. Each element gives a line
 * with its name, then its sorted values, then the texts of its children, also sorted and indented
 * deeper. If ids are hidden, a reference is written as a description of its target, which is
 * looked up in the tree given to Of.
 */
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/map.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// The text of a tree without what a delta ignores: the order of children, and the attributes of the
/// document.
class CanonicalForm {
 public:
  /// With `kHideIds`, ids may differ: references are equal if their targets have equal values.
  enum Ids { kKeepIds, kHideIds };

  static std::string Of(Object const& tree, Ids ids = kKeepIds) {
    return CanonicalForm(tree, ids).Write(tree, "");
  }

 private:
  CanonicalForm(Object const& tree, Ids ids) : tree_(tree), ids_(ids) {}

  std::string Write(Object const& element, std::string const& indent) const {
    std::string form = indent + ToUtf8(element.GetElementName().View()) + "\n";
    for (std::string const& line : GetValues(element, true)) form += indent + "  " + line + "\n";
    std::vector<std::string> children;
    Array<Object*> elements;
    element.GetElements(elements);
    for (Object const* child : elements) children.push_back(Write(*child, indent + "  "));
    // Each entry is the text of a whole subtree, so siblings sort by their full contents, and
    // equal siblings all remain.
    std::ranges::sort(children);
    for (std::string const& child : children) form += child;
    return form;
  }

  std::vector<std::string> GetValues(Object const& element, bool withReferences) const {
    std::vector<std::string> lines;
    Map<String, String> values;
    if (element.GetOwner()) element.GetAttributeValues(values);
    for (int i = 0; i < values.GetSize(); ++i) {
      String const& name = values.GetKey(i);
      FieldInfo field;
      element.GetClassDescriptor()->GetField(name, field, kAllFields);
      // DescribeTargets asks for values without references; otherwise two elements that refer to
      // each other would recurse without end.
      if (field.IsReference() && !withReferences) continue;
      // An attribute written with its default value counts the same as a missing one.
      if (values.GetValue(i) == field.GetDefaultValue() || (ids_ == kHideIds && name == "id")) continue;
      std::string const value = ToUtf8(values.GetValue(i).View());
      lines.push_back(
          ToUtf8(name.View()) + "=" +
          (field.IsReference() && ids_ == kHideIds ? DescribeTargets(values.GetValue(i)) : value));
    }
    std::ranges::sort(lines);
    return lines;
  }

  std::string DescribeTargets(String const& references) const {
    std::string text;
    ForEachToken(references.View(), kWhiteSpace, [&](std::u16string_view token) {
      Object const* target = tree_.ResolveId(String(GetNamedId(token)));
      // A token that names no element of the tree stays as it is, even if ids are hidden.
      if (!target) text += ToUtf8(token);
      // The owners up to the root tell apart targets whose own values are equal. An Item of value
      // 1 in a UserList without a name gives "<Item value=1<UserList", followed by the owners of
      // the list.
      for (; target; target = target->GetOwner()) {
        text += "<" + ToUtf8(target->GetElementName().View());
        for (std::string const& line : GetValues(*target, false)) text += " " + line;
      }
      text += " ";
    });
    return text;
  }

  Object const& tree_;
  Ids ids_;
};

}  // namespace orvane_api
