/*
 * Gives each needed namespace that is declared a prefix of its own, except the unprefixed one, and
 * finds it by the URI of a class.
 */
#include "orvane/documents/internal/written_namespaces.h"

#include <string>

#include "orvane/model/internal/class_descriptor_impl.h"

namespace orvane_api {

WrittenNamespaces::WrittenNamespaces(std::unordered_set<Namespace*> const& needed, Namespace* unprefixed) {
  std::unordered_set<std::u16string> taken;
  int made = 0;
  for (int i = 0; Namespace* space = Namespace::GetAt(i); ++i) {
    if (!space->IsDeclared() || !needed.contains(space)) continue;
    String prefix;
    if (space != unprefixed) {
      prefix = space->GetPrefix();
      // A prefix that is empty or taken is replaced by "ns1", "ns2" and so on until one is free.
      while (prefix.IsEmpty() || !taken.emplace(prefix.View()).second)
        prefix = String::Format("ns%d", ++made);
    }
    // The size before the insertion is the new entry's index.
    positions_[space->GetURI().View()] = declarations_.size();
    declarations_.push_back({space, prefix});
  }
}

String const& WrittenNamespaces::GetPrefix(ClassDescriptorImpl const& objectClass) const {
  auto const found = positions_.find(objectClass.GetNamespace().View());
  // A class whose namespace isn't declared here falls back to its own prefix.
  return found == positions_.end() ? objectClass.GetNamespacePrefix() : declarations_[found->second].prefix;
}

}  // namespace orvane_api
