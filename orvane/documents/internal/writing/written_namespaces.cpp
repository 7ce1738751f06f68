/*
 * Chooses the prefixes for one text and finds them again by URI. Namespaces of elements come
 * first, then those of attributes that have no prefix yet, and both draw on one set of taken
 * prefixes. The maps hold views of the URIs, not copies. A namespace that isn't in them keeps the
 * prefix of its class or field.
 */
#include "orvane/documents/internal/writing/written_namespaces.h"

#include <string>

#include "orvane/model/internal/classes/class_descriptor_impl.h"

namespace orvane_api {

WrittenNamespaces::WrittenNamespaces(NeededNamespaces const& needed, Namespace* unprefixed) {
  std::unordered_set<std::u16string> taken;
  int made = 0;
  auto choosePrefix = [&](String prefix) {
    while (prefix.IsEmpty() || !taken.emplace(prefix.View()).second) prefix = String::Format("ns%d", ++made);
    return prefix;
  };
  for (int i = 0; Namespace* space = Namespace::GetAt(i); ++i) {
    if (!space->IsDeclared() || !needed.ofElements.contains(space)) continue;
    String const prefix = space == unprefixed ? String() : choosePrefix(space->GetPrefix());
    prefixes_[space->GetURI().View()] = prefix;
    if (space == unprefixed) {
      // A default namespace doesn't apply to attributes. It is left out of `attributePrefixes_`,
      // so the loop below declares it again with a prefix if an attribute needs it.
      unprefixed_ = space->GetURI();
    } else {
      attributePrefixes_[space->GetURI().View()] = prefix;
    }
    declarations_.push_back({space->GetURI(), prefix});
  }

  // XML binds this prefix itself. With the entry made before the loop, it is never declared.
  attributePrefixes_[kXmlNamespace] = u"xml";
  for (FieldDescriptor const* attribute : needed.ofAttributes) {
    std::u16string_view const uri = attribute->GetNamespace();
    if (uri.empty() || attributePrefixes_.contains(uri)) continue;
    String const prefix = choosePrefix(attribute->GetNamespacePrefix());
    attributePrefixes_[uri] = prefix;
    declarations_.push_back({String(uri), prefix});
  }
}

String const& WrittenNamespaces::GetPrefix(ClassDescriptorImpl const& objectClass) const {
  auto const found = prefixes_.find(objectClass.GetNamespace().View());
  return found == prefixes_.end() ? objectClass.GetNamespacePrefix() : found->second;
}

String const& WrittenNamespaces::GetPrefix(FieldDescriptor const& attribute) const {
  auto const found = attributePrefixes_.find(attribute.GetNamespace());
  return found == attributePrefixes_.end() ? attribute.GetNamespacePrefix() : found->second;
}

String const* WrittenNamespaces::GetUnprefixed(ClassDescriptorImpl const& objectClass) const {
  if (!GetPrefix(objectClass).IsEmpty()) return nullptr;
  return objectClass.GetNamespace().IsEmpty() ? &String::EmptyString() : &unprefixed_;
}

}  // namespace orvane_api
