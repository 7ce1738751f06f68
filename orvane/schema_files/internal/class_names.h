#pragma once

#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/schema_files/internal/schema_definitions.h"

namespace orvane_api {

/// Null when no class of that name is registered.
ClassDescriptorImpl* FindClass(XmlQualifiedName const& name);

/// Chooses the names for the classes of types. Documents find classes by the names of elements. So a class of
/// the type "PropertyType" isn't called "Property" if there is an element "Property" of another type.
class ClassNames {
 public:
  explicit ClassNames(SchemaDefinitions const& definitions) : definitions_(definitions) {}

  /// The annotation's name, else that of an element which has the type, else the type's own without "Type".
  /// For an element with a class of its own, the element's name.
  XmlQualifiedName Get(SchemaElement const& type) const;
  /// The element that shares the class of a type; null when there is none.
  SchemaElement const* FindElement(SchemaElement const& type) const;
  /// Whether an element has, or gets, a class of its own, beside that of its type.
  bool HasOwnClass(SchemaElement const& element) const;
  /// Renames a class that has the name of this element but belongs to another type. It got the name when its
  /// type was registered before the schema of the element.
  void MakeRoomFor(SchemaElement const& element) const;

 private:
  String ChooseFree(XmlQualifiedName const& type) const;
  bool IsTaken(XmlQualifiedName const& name, XmlQualifiedName const& type) const;

  SchemaDefinitions const& definitions_;
};

}  // namespace orvane_api
