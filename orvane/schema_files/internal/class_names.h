#pragma once

#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/schema_files/internal/schema_definitions.h"

namespace orvane_api {

/// Null when no class of that name is registered.
ClassDescriptorImpl* FindClass(XmlQualifiedName const& name);

/// By which names the classes of types go. A schema may call a type "PropertyType" or "Property", and by the
/// name "Property" an element that has another type. Documents know classes by the names of elements, so a
/// type goes by a name that no such element has.
class ClassNames {
 public:
  explicit ClassNames(SchemaDefinitions const& definitions) : definitions_(definitions) {}

  /// The annotation's name, else that of an element which has the type, else the type's own without "Type".
  /// Also takes an element that has a class of its own, which goes by its name.
  XmlQualifiedName Get(SchemaElement const& type) const;
  /// The element that shares the class of a type; null when there is none.
  SchemaElement const* FindElement(SchemaElement const& type) const;
  /// Whether an element has, or gets, a class of its own, beside that of its type.
  bool HasOwnClass(SchemaElement const& element) const;
  /// A type that was registered before the schemas of its elements may have the name of one that has another
  /// type, and goes by another name from then on.
  void MakeRoomFor(SchemaElement const& element) const;

 private:
  String ChooseFree(XmlQualifiedName const& type) const;
  bool IsTaken(XmlQualifiedName const& name, XmlQualifiedName const& type) const;

  SchemaDefinitions const& definitions_;
};

}  // namespace orvane_api
