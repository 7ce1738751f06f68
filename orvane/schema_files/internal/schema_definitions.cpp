#include "orvane/schema_files/internal/schema_definitions.h"

#include <algorithm>

#include "orvane/core/exception.h"
#include "orvane/core/string_constant.h"
#include "orvane/schema_files/internal/app_info.h"

namespace orvane_api {
namespace {

constexpr std::string_view kKinds[] = {"attributeGroup", "complexType", "element", "group", "simpleType"};

XmlQualifiedName GetName(SchemaElement const& definition) {
  return {definition.GetRoot().Get(u"targetNamespace"), definition.Get(u"name")};
}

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

SchemaElement const* SchemaDefinitions::FindElementOfType(SchemaElement const& type) const {
  auto const found =
      elementsOfType_.find({{}, type.GetRoot().Get(u"targetNamespace").View(), type.Get(u"name").View()});
  return found == elementsOfType_.end() ? nullptr : found->second;
}

String SchemaDefinitions::ChooseClassName(SchemaElement const& type) const {
  String const chosen = GetAppInfo(type, u"sdkname");
  if (!chosen.IsEmpty()) return chosen;
  SchemaElement const* element = type.name == u"complexType" ? FindElementOfType(type) : nullptr;
  if (element) return element->Get(u"name");
  String const& name = type.Get(u"name");
  bool const hasEnding = name.EndsWith("Base") || name.EndsWith("Type");
  String const plain = hasEnding ? name.Substring(0, name.GetLength() - 4) : name;
  if (type.GetRoot().Get(u"targetNamespace") == kFormatNamespace || !IsTaken(plain, type)) return plain;
  return hasEnding && !IsTaken(name, type) ? name : name + "Type";
}

/// Whether an element that has another type, or another type, stands for the class of a name.
bool SchemaDefinitions::IsTaken(String const& name, SchemaElement const& type) const {
  XmlQualifiedName const qualified(type.GetRoot().Get(u"targetNamespace"), name);
  auto const isOther = [&](SchemaElement const* found) {
    return found && found != &type && &found->GetRoot() == &type.GetRoot();
  };
  SchemaElement const* element = Find("element", qualified);
  return isOther(element) || (type.name == u"complexType" && isOther(Find("complexType", qualified)));
}

String SchemaDefinitions::GetClassName(SchemaElement const& type) const {
  String const name = ChooseClassName(type);
  // All classes derive from the library's "Object", which has no namespace.
  bool const isTaken = name == u"Object" && type.GetRoot().Get(u"targetNamespace").IsEmpty();
  return isTaken ? String("ObjectType") : name;
}

XmlQualifiedName SchemaDefinitions::GetQualifiedClassName(SchemaElement const& type) const {
  return {type.GetRoot().Get(u"targetNamespace"), GetClassName(type)};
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
  return "<" + definition.name + " name=\"" + GetName(definition).text + "\">";
}

}  // namespace orvane_api
