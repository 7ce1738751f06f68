#pragma once

#include <memory>
#include <unordered_map>

#include "orvane/model/internal/classes/field_descriptor.h"
#include "orvane/schema_files/internal/schema_definitions.h"

namespace orvane_api {

/// What a simple type means for the field of an attribute or an element.
struct SimpleType {
  /// Stands for all kinds of enumerations, until the field gets a kind of its own.
  static constexpr int kEnumeration = kLastPlainKind + 1;

  int kind = kUnsetField;
  int length = 1;
  String fieldClass;                                // of references, and of the values in child elements
  std::shared_ptr<ValueTable const> allowedValues;  // of an enumeration, null for others
};

/// Translates simple types. Each function throws `Exception` 520 for what it can't translate.
class SimpleTypes {
 public:
  explicit SimpleTypes(SchemaDefinitions const& definitions) : definitions_(definitions) {}

  /// The type that a name in `user` means: a built-in one, or a simple type.
  SimpleType const& Get(String const& typeName, SchemaElement const& user);
  SimpleType const& Get(SchemaElement const& simpleType);

  /// The class of elements that hold one value of a built-in type each.
  static String GetElementClass(XmlQualifiedName const& builtIn);

 private:
  SimpleType Translate(SchemaElement const& simpleType);

  SchemaDefinitions const& definitions_;
  std::unordered_map<SchemaElement const*, SimpleType> known_;
  DefinitionPath path_;
};

}  // namespace orvane_api
