#pragma once

#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "orvane/model/internal/namespace.h"

namespace orvane_api {

class ClassDescriptorImpl;

/// The namespaces that one text declares, each by a prefix that no other has: documents may use the same
/// prefix for several, or none.
class WrittenNamespaces {
 public:
  struct Declaration {
    Namespace* space;
    String prefix;
  };

  WrittenNamespaces() = default;
  /// The elements of `unprefixed` are written without a prefix.
  WrittenNamespaces(std::unordered_set<Namespace*> const& needed, Namespace* unprefixed);

  /// The prefix of the elements that belong to the namespace of a class.
  String const& GetPrefix(ClassDescriptorImpl const& objectClass) const;
  std::vector<Declaration> const& GetDeclarations() const { return declarations_; }

 private:
  std::vector<Declaration> declarations_;                           // in the order of the table of namespaces
  std::unordered_map<std::u16string_view, std::size_t> positions_;  // there, by URI
};

}  // namespace orvane_api
