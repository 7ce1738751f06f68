#pragma once

#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "orvane/model/internal/classes/namespace.h"

namespace orvane_api {

class ClassDescriptorImpl;
class FieldDescriptor;

/// The namespaces that a text has to declare.
struct NeededNamespaces {
  std::unordered_set<Namespace*> ofElements;
  std::vector<FieldDescriptor const*> ofAttributes;  // those with qualified names
};

/// The namespaces that one text declares, each with a unique prefix. By themselves, several namespaces may
/// have the same prefix, or none.
class WrittenNamespaces {
 public:
  struct Declaration {
    String uri;
    String prefix;
  };

  WrittenNamespaces() = default;
  /// The elements of `unprefixed` are written without a prefix. Its attributes need one all the same.
  WrittenNamespaces(NeededNamespaces const& needed, Namespace* unprefixed);

  /// The prefix of the elements that belong to the namespace of a class.
  String const& GetPrefix(ClassDescriptorImpl const& objectClass) const;
  /// That of an attribute with a qualified name.
  String const& GetPrefix(FieldDescriptor const& attribute) const;
  std::vector<Declaration> const& GetDeclarations() const { return declarations_; }
  /// The default namespace that the text declares; empty when there is none.
  String const& GetUnprefixed() const ORVANE_LENT { return unprefixed_; }
  /// The default namespace that the elements of a class need; null when they have a prefix.
  String const* GetUnprefixed(ClassDescriptorImpl const& objectClass) const ORVANE_LENT;

 private:
  String unprefixed_;
  std::vector<Declaration> declarations_;  // in the order of the table of namespaces, then of the attributes
  std::unordered_map<std::u16string_view, String> prefixes_;           // of elements, by URI
  std::unordered_map<std::u16string_view, String> attributePrefixes_;  // by URI, too
};

}  // namespace orvane_api
