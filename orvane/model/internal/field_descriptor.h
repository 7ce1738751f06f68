#pragma once

#include <cstdint>
#include <string_view>

#include "orvane/core/array.h"
#include "orvane/core/string.h"

namespace orvane_api {

class ClassDescriptorImpl;

/// What a field is. Enumerations have kinds of their own, above `kLastPlainKind`.
enum FieldKind : int {
  kUnsetField = 0,
  kLogicalField = 1,
  kIntField = 2,
  kDoubleField = 3,
  kStringField = 4,
  kIdRefField = 5,
  kIdRefsField = 6,
  kElementField = 7,
  kElementsField = 8,
  kUriField = 9,
  kUrisField = 10,
  kExternalField = 11,
  kInternalField = 12,
  kContentElementField = 13,
  kMatrixField = 19,
  kVectorField = 20,
  kLastPlainKind = 10000,
};

/// How the values of a field are held: all that the field store needs to know of kind, class and length.
enum class Storage : std::uint8_t {
  kNone,      // can't hold a value
  kInt,       // one number or logical
  kInts,      // a fixed or free number of them
  kDouble,
  kDoubles,
  kText,
  kEnumeration,
  kIdRef,
  kIdRefs,
  kElement,
  kElements,
  kUri,       // one reference by URI, external references included
  kUris,
};

/// One field of a class. Every stored value is keyed by its field, so a descriptor stays where it is as long as
/// any object may hold a value for it.
class FieldDescriptor {
 public:
  FieldDescriptor(ClassDescriptorImpl* owner, String const& name, int kind, String const& prefix, bool lowerCase);

  int GetType() const { return kind_; }
  Storage GetStorage() const { return storage_; }
  String const& GetName() const { return name_; }
  /// The name without "Ref" or "Refs", by which a reference is known to callers.
  String const& GetBaseName() const { return baseName_; }
  String const& GetOutputName() const { return outputName_; }
  String const& GetNamespacePrefix() const { return prefix_; }
  String const& GetDefault() const { return default_; }
  String const& GetClassName() const { return className_; }
  bool HasDefault() const { return !default_.IsEmpty(); }
  /// The number of values: 1 for most fields, 0 for a list of any length.
  int GetLength() const { return length_; }
  ClassDescriptorImpl* GetOwner() const { return owner_; }

  bool IsElement() const { return kind_ == kElementField || kind_ == kElementsField; }
  bool IsContent() const { return isContent_; }
  bool IsAttribute() const { return !IsElement() && !isContent_; }
  bool IsEnum() const { return kind_ > kLastPlainKind; }
  bool IsReference() const;
  bool IsArray() const { return length_ != 1; }
  /// Set once the field was declared a list, also when it got a fixed length later.
  bool IsList() const { return isList_; }
  bool IsLegacy() const { return isLegacy_; }
  bool GetRequired() const { return isRequired_; }
  bool GetDeprecated() const { return isDeprecated_; }
  /// Children are written without their ids.
  bool GetSuppressId() const { return suppressesId_; }
  bool Admits(unsigned mask) const;

  bool SetClass(String const& className, bool searchAllNamespaces);
  void SetClass(ClassDescriptorImpl* fieldClass);
  bool SetAllowedClasses(String const& classNames);
  bool SetDefault(String const& value);
  bool SetAllowedValues(Array<String> const& values);
  bool SetLength(int length);
  void SetRequired(bool required) { isRequired_ = required; }
  void SetDeprecated(bool deprecated) { isDeprecated_ = deprecated; }

  /// The class that elements or targets of references must have; null when the field leaves it open.
  ClassDescriptorImpl* GetFieldClass();
  /// The value of that class, -999 when there is none.
  short GetClassValue();
  bool IsAllowedClass(ClassDescriptorImpl* targetClass);
  Array<String> const& GetAllowedValues() const { return allowedValues_; }
  /// The position of a text among the allowed values, -1 when it isn't one of them.
  int FindAllowedValue(std::u16string_view text) const;

  /// The lenient comparison of names: "Name" or "material" for the fields "name" and "materialRef".
  bool MatchesName(std::u16string_view text, unsigned mask) const;

  /// The fields that every class shares instead of registering them.
  static FieldDescriptor* GetIdField();
  static FieldDescriptor* GetLoadField();
  static FieldDescriptor* GetLocationField();
};

}  // namespace orvane_api
