#include "orvane/schema_files/internal/schema_definitions.h"

#include <algorithm>

#include "orvane/core/exception.h"

namespace orvane_api {
namespace {

constexpr std::string_view kKinds[] = {"attributeGroup", "complexType", "element", "group", "simpleType"};

}  // namespace

std::size_t SchemaDefinitions::Hash::operator()(Key const& key) const {
  // Many types and elements share a name, and nearly all a namespace.
  return std::hash<std::u16string_view>()(key.localName) * 31 + std::hash<std::string_view>()(key.kind);
}

void SchemaDefinitions::Add(SchemaDocument const& document) {
  String const& uri = document.GetNamespace();
  std::vector<SchemaElement const*> named;
  for (auto const& child : document.GetRoot().children) {
    auto const kind = std::ranges::find_if(
        kKinds, [&](std::string_view known) { return std::ranges::equal(known, child->name.View()); });
    if (kind == std::end(kKinds)) continue;
    definitions_.emplace(Key{*kind, uri.View(), child->Get(u"name").View()}, child.get());
    String const& type = child->Get(u"type");
    if (*kind != "element" || type.IsEmpty()) continue;
    // One of another namespace doesn't name the class.
    if (child->ResolveNamespace(type) == uri) named.push_back(child.get());
  }
  // Nor does one of another file: the type has its class by then.
  for (SchemaElement const* element : named) {
    Key const key{{}, uri.View(), WithoutPrefix(element->Get(u"type").View())};
    auto const found = definitions_.find({"complexType", key.namespaceURI, key.localName});
    if (found != definitions_.end() && &found->second->GetRoot() == &document.GetRoot())
      elementsOfType_.emplace(key, element);
  }
}

SchemaElement const* SchemaDefinitions::Find(char const* kind, XmlQualifiedName const& name) const {
  auto const found = definitions_.find({kind, name.namespaceURI.View(), name.localName.View()});
  return found == definitions_.end() ? nullptr : found->second;
}

SchemaElement const& SchemaDefinitions::Get(char const* kind, XmlQualifiedName const& name) const {
  if (SchemaElement const* found = Find(kind, name)) return *found;
  throw RefuseSchema(String("Unable to find definition of: <") + kind + " name=\"" + name.text + "\">.");
}

SchemaElement const& SchemaDefinitions::GetTyped(SchemaElement const& element) const {
  DefinitionPath path;
  SchemaElement const* typed = &element;
  while (typed->Get(u"type").IsEmpty() && !typed->Get(u"substitutionGroup").IsEmpty()) {
    path.Enter(*typed);
    typed = &Get("element", typed->Resolve(typed->Get(u"substitutionGroup")));
  }
  return *typed;
}

XmlQualifiedName SchemaDefinitions::GetTypeName(SchemaElement const& element) const {
  SchemaElement const& typed = GetTyped(element);
  return typed.Resolve(typed.Get(u"type"));
}

SchemaElement const* SchemaDefinitions::FindComplexType(SchemaElement const& element) const {
  return Find("complexType", GetTypeName(element));
}

SchemaElement const* SchemaDefinitions::FindElementOfType(SchemaElement const& type) const {
  auto const found =
      elementsOfType_.find({{}, type.GetRoot().Get(u"targetNamespace").View(), type.Get(u"name").View()});
  return found == elementsOfType_.end() ? nullptr : found->second;
}

void DefinitionPath::Enter(SchemaElement const& definition) {
  constexpr std::size_t kLongest = 1000;
  if (std::ranges::find(path_, &definition) != path_.end())
    throw RefuseSchema("Circular definition of: " + Describe(definition) + ".");
  if (path_.size() == kLongest)
    throw RefuseSchema("Too many definitions lead to: " + Describe(definition) + ".");
  path_.push_back(&definition);
}

String Describe(SchemaElement const& definition) {
  return "<" + definition.name + " name=\"" + definition.GetQualifiedName().text + "\">";
}

}  // namespace orvane_api
