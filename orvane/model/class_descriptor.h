#pragma once

#include "orvane/core/array.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/field_info.h"

namespace orvane_api {

class ClassDescriptorImpl;
class Object;

/// Which fields a query is about; the masks combine.
enum FieldMask : unsigned { kAttributes = 2, kElements = 4, kContent = 8, kAllFields = 14 };

/// One class of elements: its names, its place among the other classes and its fields.
///
/// The registry owns the descriptors. One that a look-up has answered stays valid until `Reset` or
/// `Terminate` takes its class away. Copies share one description.
class ORVANE_EXPORT ClassDescriptor {
 public:
  ClassDescriptor(ClassDescriptor const&) = default;
  ClassDescriptor& operator=(ClassDescriptor const&) = default;

  /// Finds a class by its name, by prefix and name, or by namespace URI, ":" and name; null when there is
  /// none.
  static ClassDescriptor* FindByName(String const& name);
  static ClassDescriptor* FindByClass(short classValue);
  static ClassDescriptor* GetClassDescriptor(int index);
  static int NumberOfClassDescriptors();

  /// Takes away the classes that were made at run time: all, or those of a namespace or name. Objects that
  /// still belong to one keep working. No thread may load meanwhile: it would leave out elements of them.
  static Result Reset();
  static Result Reset(String const& uriOrName);

  short const& GetClass() const;
  String const& GetName() const;
  String const& GetOutputName() const;
  String const& GetQualifiedName() const;
  String const& GetVersion() const;
  String const& GetNamespace() const;
  String const& GetNamespacePrefix() const;
  int GetIsAbstract() const;
  int GetDeprecated() const;

  String const& GetBaseClass() const;
  ClassDescriptor const* GetBaseClass();
  String const& GetEquivalenceClass() const;
  ClassDescriptor const* GetEquivalenceClass();
  /// Appends the classes below an abstract class that can be made; answers 0 for a class that isn't abstract.
  int GetConcreteClasses(Array<ClassDescriptor*>& classes) const;

  Result GetField(String const& name, FieldInfo& field, unsigned mask);
  /// Appends the fields that the mask admits, with `inherited` those of the bases as well.
  Result GetFields(Array<FieldInfo>& fields, unsigned mask, int inherited);
  int IsField(String const& name, unsigned mask) const;
  int HasContent() const;

  /// A new object of this class, the caller's own; null when the class can't be made.
  Object* MakeObject() const;

  // What describes a class before it is registered.
  void SetVersion(String const& versionAndSchemaFile);
  void SetName(String const& name);
  void SetOutputName(String const& name);
  void SetSchemaName(String const& name);
  int SetNamespace(String const& uri, String const& prefix);
  void SetMakeFunction(Object* (*make)());
  int SetBaseClass(String const& name);
  int SetEquivalenceClass(String const& name);
  int SetIsAbstract(int isAbstract);
  void SetDeprecated(int deprecated);
  Result SetProperty(String const& name, String const& value);
  Result SetProperty(String const& name, String const& value, void* pointer);
  Result GetProperty(String const& name, String& value);
  Result GetProperty(String const& name, String& value, void*& pointer);

  /// Each of these answers 0 and changes nothing when the field can't be had or can't take the value.
  int RegisterField(String const& name, int kind);
  int SetFieldClass(String const& field, String const& classes, int searchAllNamespaces);
  int SetFieldDefault(String const& field, String const& value);
  int SetFieldAllowedValues(String const& field, char const* const* values);
  int SetFieldLength(String const& field, int length);
  int SetFieldRequired(String const& field, int required);
  int SetFieldDeprecated(String const& field, int deprecated);

  ClassDescriptorImpl* GetImplementation() const { return impl_; }

 private:
  friend class ClassDescriptorImpl;
  explicit ClassDescriptor(ClassDescriptorImpl* impl) : impl_(impl) {}

  ClassDescriptorImpl* impl_;
};

/// What a `LinkNode` of a class hands to its function, which describes the class in the descriptor and
/// answers 1.
struct ClassRegistrationRecord {
  int m_iTag;
  ClassDescriptor* m_pDescriptor;
  /// The function stores where its class value is kept; the value is written there once the class is
  /// registered.
  short* m_pClassId;
};

}  // namespace orvane_api
