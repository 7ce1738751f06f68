/*
 * Settles the names under which the classes of a schema's types are registered. `Get` prefers a
 * name that the schema itself states and leaves the rest to `ChooseFree`, which tests candidates
 * with `IsTaken` against both the registry and the definitions. `MakeRoomFor` handles the reverse
 * order, where a class got its name before the element that claims it was known, and is the one
 * place here that changes the registry.
 */
#include "orvane/schema_files/internal/class_names.h"

#include "orvane/core/string_constant.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/schema_files/internal/app_info.h"

namespace orvane_api {

ClassDescriptorImpl* FindClass(XmlQualifiedName const& name) {
  return ClassRegistry::Get().Find(name.localName.View(), Namespace(name.namespaceURI, String()));
}

namespace {

// Both endings have four characters, so one cut serves for either: "PartBase" and "PartType" both
// give "Part".
String MakeShort(String const& type) {
  bool const hasEnding = type.EndsWith("Base") || type.EndsWith("Type");
  return hasEnding ? type.Substring(0, type.GetLength() - 4) : type;
}

/// The same, but only for classes that a schema described.
ClassDescriptorImpl* FindDescribed(XmlQualifiedName const& name) {
  ClassDescriptorImpl* const found = FindClass(name);
  return found && found->IsGeneric() && !found->IsForeign() ? found : nullptr;
}

}  // namespace

XmlQualifiedName ClassNames::Get(SchemaElement const& type) const {
  if (type.name == u"element") return type.GetQualifiedName();
  XmlQualifiedName const typeName = type.GetQualifiedName();
  SchemaElement const* const element = definitions_.FindElementOfType(type);
  String name = GetAppInfo(type, u"sdkname");
  if (name.IsEmpty() && element) name = element->Get(u"name");
  if (name.IsEmpty()) name = ChooseFree(typeName);
  // All classes derive from the library's "Object", which has no namespace.
  bool const isRoot = name == u"Object" && typeName.namespaceURI.IsEmpty();
  return {typeName.namespaceURI, isRoot ? String("ObjectType") : name};
}

String ClassNames::ChooseFree(XmlQualifiedName const& type) const {
  String name = MakeShort(type.localName);
  // Tries the short name, then the full one, then adds "Type" until the name is free: "PartType"
  // may become "Part", "PartType" or "PartTypeType". Types in the format's own namespace get the
  // short name untested.
  if (type.namespaceURI == kFormatNamespace || !IsTaken({type.namespaceURI, name}, type)) return name;
  for (name = type.localName; IsTaken({type.namespaceURI, name}, type);) name += "Type";
  return name;
}

bool ClassNames::IsTaken(XmlQualifiedName const& name, XmlQualifiedName const& type) const {
  ClassDescriptorImpl const* const known = FindDescribed(name);
  // A class registered earlier for this same type is no obstacle, so the name stays available when
  // the schema is loaded again.
  if (known && !known->HasElement()) return known->GetSchemaName() != type.localName;
  SchemaElement const* const element = definitions_.Find(u"element", name);
  if (element) return definitions_.GetTypeName(*element).text != type.text;
  if (known) return known->GetSchemaName() != type.localName;
  // Of several types that would have the same short name, one gets it.
  if (name.localName == type.localName) return false;
  // "PartBase" leaves "Part" to "PartType", unless an element has that type. "PartType" is its own
  // twin, so it doesn't yield to itself.
  XmlQualifiedName const twin(name.namespaceURI, name.localName + "Type");
  SchemaElement const* const other =
      twin.text == type.text ? nullptr : definitions_.Find(u"complexType", twin);
  return definitions_.Find(u"complexType", name) || (other && !definitions_.FindElementOfType(*other));
}

SchemaElement const* ClassNames::FindElement(SchemaElement const& type) const {
  if (SchemaElement const* element = definitions_.FindElementOfType(type)) return element;
  SchemaElement const* const namesake = definitions_.Find(u"element", Get(type));
  return namesake && definitions_.FindComplexType(*namesake) == &type ? namesake : nullptr;
}

bool ClassNames::HasOwnClass(SchemaElement const& element) const {
  SchemaElement const* const type = definitions_.FindComplexType(element);
  XmlQualifiedName const name = element.GetQualifiedName();
  if (!type || Get(*type).text == name.text) return false;
  ClassDescriptorImpl const* const known = FindClass(name);
  if (known && !known->IsGeneric()) return false;
  // The library finds the classes for elements of its own format without that.
  return !(name.namespaceURI == kFormatNamespace && definitions_.FindElementOfType(*type) == &element);
}

void ClassNames::MakeRoomFor(SchemaElement const& element) const {
  SchemaElement const* const type = definitions_.FindComplexType(element);
  XmlQualifiedName const taken = element.GetQualifiedName();
  ClassDescriptorImpl* const known = type ? FindDescribed(taken) : nullptr;
  if (!known || known->HasElement() || known->GetSchemaName().IsEmpty()) return;
  XmlQualifiedName const other(taken.namespaceURI, known->GetSchemaName());
  if (other.text == type->GetQualifiedName().text) return;
  // The comparison with `taken` is needed because `IsTaken` doesn't object to a name that the
  // class itself still holds: a class "Part" of the type "Part" must go on to "PartType".
  String name = other.localName;
  while (name == taken.localName || IsTaken({taken.namespaceURI, name}, other)) name += "Type";
  ClassRegistry::Get().Rename(*known, name);
}

}  // namespace orvane_api
