#include "orvane/documents/internal/written_namespaces.h"

#include <algorithm>

#include "orvane/model/internal/class_descriptor_impl.h"

namespace orvane_api {

WrittenNamespaces::WrittenNamespaces(std::vector<Namespace*> const& needed, Namespace* unprefixed) {
  for (int i = 0; Namespace* space = Namespace::GetAt(i); ++i) {
    bool const isNeeded = space->IsDeclared() && std::ranges::find(needed, space) != needed.end();
    if (isNeeded) declarations_.push_back({space, space == unprefixed ? String() : ChoosePrefix(*space)});
  }
}

String WrittenNamespaces::ChoosePrefix(Namespace const& space) const {
  auto isFree = [&](String const& prefix) {
    return !prefix.IsEmpty() &&
           std::ranges::find(declarations_, prefix, &Declaration::prefix) == declarations_.end();
  };
  String prefix = space.GetPrefix();
  for (int number = 1; !isFree(prefix); ++number) prefix = String::Format("ns%d", number);
  return prefix;
}

String const& WrittenNamespaces::GetPrefix(ClassDescriptorImpl const& objectClass) const {
  String const& uri = objectClass.GetNamespace();
  for (Declaration const& declaration : declarations_) {
    if (declaration.space->GetURI() == uri) return declaration.prefix;
  }
  return objectClass.GetNamespacePrefix();
}

}  // namespace orvane_api
