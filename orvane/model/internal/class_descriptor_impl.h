#pragma once

#include <string_view>
#include <vector>

#include "orvane/core/string.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/field_descriptor.h"

namespace orvane_api {

/// The description behind every `ClassDescriptor`: what the library itself reads of a class.
class ClassDescriptorImpl {
 public:
  ClassDescriptor* GetDescriptor();
  short GetClassValue() const;

  /// The description with a class value, also of a class that was taken out of the registry while objects still
  /// belong to it; null when no class ever had the value. One array access.
  static ClassDescriptorImpl* FromValue(short classValue);

  String const& GetName() const;
  String const& GetOutputName() const;
  String const& GetQualifiedName() const;
  String const& GetNamespace() const;
  String const& GetNamespacePrefix() const;

  ClassDescriptorImpl* GetBaseClass();
  ClassDescriptorImpl* GetEquivalenceClass();
  bool IsSubClass(short classValue);
  bool IsSubClass(String const& qualifiedName);
  bool IsIdObject();
  bool IsDocumentBase();
  bool IsTransform();
  bool IsInstance();
  bool IsInFormatNamespace() const;
  /// Made at run time rather than described by the library or a loaded one.
  bool IsGeneric() const;
  bool HasNoSchemaFile() const;
  bool GetDeprecated() const;

  /// The class's own fields, in the order that they were registered.
  std::vector<FieldDescriptor*> const& GetOwnFields() const;
  /// All fields in the order of walks and files: the class's own first, then those of each base.
  std::vector<FieldDescriptor*> const& GetAllFields();

  /// The field that a name means, in this class and its bases: of the fields that the mask admits, the one of
  /// exactly that name, else the first that matches leniently. Null when there is none. One hash; safe to call
  /// while other threads look up, register or drop classes.
  FieldDescriptor* FindField(std::u16string_view name, unsigned mask);
  FieldDescriptor* GetContentField();
  bool IsOptionalAttribute(String const& name) const;

  /// An object of this class is made, or gone. A class taken away by `Reset` ends with its last object.
  void AddObject();
  void RemoveObject();

  Object* MakeObject();
};

}  // namespace orvane_api
