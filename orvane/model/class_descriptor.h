#pragma once

#include "orvane/core/array.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/field_info.h"

namespace orvane_api {

class ClassDescriptorImpl;
class Object;

/// The kinds of fields that a query includes. The masks can be combined.
enum FieldMask : unsigned { kAttributes = 2, kElements = 4, kContent = 8, kAllFields = 14 };

/// One class of elements: its names, its place among the other classes and its fields.
///
/// The registry owns the descriptors. They stay valid until `Reset` or `Terminate` removes their class.
/// Copies share one description.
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

  /// Removes the classes that were made at run time: all, or those of a namespace or name. If several schemas
  /// have described or extended a class, only the last of as many calls removes it. Existing objects of these
  /// classes keep working. No thread may load meanwhile: it would skip elements of these classes.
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
  /// Appends the nearest derived classes that aren't abstract. Returns 0 if this class isn't abstract itself.
  int GetConcreteClasses(Array<ClassDescriptor*>& classes) const;

  Result GetField(String const& name, FieldInfo& field, unsigned mask);
  /// Appends the fields that the mask admits, with `inherited` those of the bases as well.
  Result GetFields(Array<FieldInfo>& fields, unsigned mask, int inherited);
  int IsField(String const& name, unsigned mask) const;
  int HasContent() const;

  /// Returns a new object of this class, which the caller must delete, or null when it can't be made.
  Object* MakeObject() const;

  // These describe a class before it is registered.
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

  /// Each of these returns 0 and changes nothing if the field can't be added or found, or refuses the value.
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

/// The argument of the function that a `LinkNode` of a class calls. The function describes the class in
/// `m_pDescriptor`, sets `m_pClassId` and returns 1.
struct ClassRegistrationRecord {
  int m_iTag;
  ClassDescriptor* m_pDescriptor;
  /// The function sets this to the address of a variable, which gets the class value at the registration.
  short* m_pClassId;
};

}  // namespace orvane_api
