#pragma once

#include <vector>

#include "orvane/core/standard_allocator.h"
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
  using Declarations = std::vector<Declaration, StandardAllocator<Declaration>>;

  WrittenNamespaces() = default;
  /// The elements of `unprefixed` are written without a prefix.
  WrittenNamespaces(std::vector<Namespace*> const& needed, Namespace* unprefixed);

  /// The prefix of the elements that belong to the namespace of a class.
  String const& GetPrefix(ClassDescriptorImpl const& objectClass) const;
  Declarations const& GetDeclarations() const { return declarations_; }

 private:
  String ChoosePrefix(Namespace const& space) const;

  Declarations declarations_;  // in the order of the table of namespaces
};

}  // namespace orvane_api
