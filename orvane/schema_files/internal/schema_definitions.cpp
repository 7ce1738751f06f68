/*
 * Indexes the children of schema roots by kind, namespace and local name, and follows the
 * references between them. Lookups see a document only after Add has taken it in, and the keys are
 * views into its strings. An element without a type is traced through its substitution groups to
 * one that has a type, and DefinitionPath stops that walk when it turns in a circle.
 */
#include "orvane/schema_files/internal/schema_definitions.h"

#include <algorithm>

#include "orvane/core/exception.h"

namespace orvane_api {

// The namespace is left to the equality of keys: two types that differ only in it share a hash but
// stay distinct.
std::size_t SchemaDefinitions::Hash::operator()(Key const& key) const {
  // Types and elements often share a name, so the hash has the kind. Nearly all share the namespace.
  return std::hash<std::u16string_view>()(key.localName) * 31 + std::hash<std::u16string_view>()(key.kind);
}

void SchemaDefinitions::Add(SchemaDocument const& document) {
  String const& uri = document.GetNamespace();
  auto const& children = document.GetRoot().children;
  for (auto const& child : children) {
    definitions_.emplace(Key{child->name.View(), uri.View(), child->Get(u"name").View()}, child.get());
  }
  // A second pass, since an element may stand before its type in the file and the lookup needs the
  // types in place.
  for (auto const& child : children) {
    String const& type = child->Get(u"type");
    if (child->name != u"element" || type.IsEmpty() || child->ResolveNamespace(type) != uri) continue;
    // An element of another file doesn't name the class: the type got its class before.
    auto const found = definitions_.find({u"complexType", uri.View(), WithoutPrefix(type.View())});
    if (found != definitions_.end() && &found->second->GetRoot() == &document.GetRoot())
      elementsOfType_.emplace(found->first, child.get());
  }
}

SchemaElement const* SchemaDefinitions::Find(std::u16string_view kind, XmlQualifiedName const& name) const {
  auto const found = definitions_.find({kind, name.namespaceURI.View(), name.localName.View()});
  return found == definitions_.end() ? nullptr : found->second;
}

SchemaElement const& SchemaDefinitions::Get(std::u16string_view kind, XmlQualifiedName const& name) const {
  if (SchemaElement const* found = Find(kind, name)) return *found;
  throw RefuseSchema("Unable to find definition of: " + Show(String(kind), {{"name", name.text}}) + ".");
}

SchemaElement const& SchemaDefinitions::GetTyped(SchemaElement const& element) const {
  DefinitionPath path;
  SchemaElement const* typed = &element;
  // If C replaces B, B replaces A and only A has a type, the result for C is A. An element with
  // neither attribute also ends the walk, so the result can lack a type.
  while (typed->Get(u"type").IsEmpty() && !typed->Get(u"substitutionGroup").IsEmpty()) {
    path.Enter(*typed);
    typed = &Get(u"element", typed->Resolve(typed->Get(u"substitutionGroup")));
  }
  return *typed;
}

XmlQualifiedName SchemaDefinitions::GetTypeName(SchemaElement const& element) const {
  SchemaElement const& typed = GetTyped(element);
  // The prefix is resolved at the element that wrote it, as another file may bind it differently.
  return typed.Resolve(typed.Get(u"type"));
}

SchemaElement const* SchemaDefinitions::FindComplexType(SchemaElement const& element) const {
  return Find(u"complexType", GetTypeName(element));
}

SchemaElement const* SchemaDefinitions::FindElementOfType(SchemaElement const& type) const {
  auto const found = elementsOfType_.find(
      {u"complexType", type.GetRoot().Get(u"targetNamespace").View(), type.Get(u"name").View()});
  return found == elementsOfType_.end() ? nullptr : found->second;
}

void DefinitionPath::Enter(SchemaElement const& definition) {
  constexpr std::size_t kLongest = 1000;
  auto const refuse = [&](char const* fault) {
    throw RefuseSchema(fault + Show(definition.name, {{"name", definition.GetQualifiedName().text}}) + ".");
  };
  // Compares addresses, not names. A refusal comes before the push, so Follow has nothing to
  // remove then.
  if (std::ranges::find(path_, &definition) != path_.end()) refuse("Circular definition of: ");
  if (path_.size() == kLongest) refuse("Too many definitions lead to: ");
  path_.push_back(&definition);
}

}  // namespace orvane_api
