#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

#include "orvane/core/allocator.h"
#include "orvane/core/array.h"
#include "orvane/core/internal/text_hash.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/classes/class_link.h"
#include "orvane/model/internal/classes/enum_table.h"
#include "orvane/model/internal/classes/lasting.h"

namespace orvane_api {

class ClassDescriptorImpl;
class FieldDescriptor;
struct FieldTable;

/// Where a generated accessor finds its field without a look-up. It is set at registration, and changes only
/// when a newer version of the class is imported. It is null if that version lacks the field.
using FieldPlace = std::atomic<FieldDescriptor*>;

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

/// What `GetClassValue` returns for values without a registered class.
inline constexpr short kNoClass = -999;
inline constexpr short kIntegerClass = -21;
inline constexpr short kDoubleClass = -22;
inline constexpr short kStringClass = -23;

/// How the values of a field are stored. It follows from the field's kind, class and length.
enum class ValueForm : std::uint8_t {
  kNone,  // can't hold a value
  kInt,   // one number or boolean
  kInts,  // several numbers or booleans
  kDouble,
  kDoubles,
  kText,
  kEnumeration,
  kIdRef,
  kIdRefs,
  kElement,
  kElements,
  kUri,  // one reference by URI, external references included
  kUris,
};

/// One field of a class. Stored values point to their field, so a descriptor lives as long as its class, and
/// the value form of a registered field never changes. Where a change needs another form, a new descriptor
/// replaces this one, which stays for the values that exist.
///
/// Any thread may read a field while its class changes; references to its texts stay valid.
class FieldDescriptor : public Allocator {
 public:
  FieldDescriptor(ClassDescriptorImpl* owner, String const& name, int kind, String const& prefix,
                  bool lowerCase);
  FieldDescriptor(ClassDescriptorImpl* owner, FieldTable const& table, bool lowerCase);

  int GetType() const { return kind_; }
  ValueForm GetValueForm() const { return valueForm_; }
  String const& GetName() const { return name_; }
  /// The name that callers use: a reference's without "Ref" or "Refs", an attribute's without its namespace.
  String const& GetBaseName() const { return baseName_.IsEmpty() ? name_ : baseName_; }
  String const& GetOutputName() const { return Or(outputName_, name_); }
  String const& GetNamespacePrefix() const { return prefix_; }
  /// The URI in the name of a qualified attribute.
  std::u16string_view GetNamespace() const {
    return name_.View().substr(1, name_.GetLength() - baseName_.GetLength() - 2);
  }
  String const& GetDefault() const { return Or(default_, String::EmptyString()); }
  /// The class of the field's values as it was registered; empty where several are allowed.
  String const& GetClassName() const;
  bool HasDefault() const { return !GetDefault().IsEmpty(); }
  /// Whether some document's schema has, or may have, another default. Then each value must be stored and
  /// written, even if it equals the default: by that schema, a missing value means another one.
  bool HasOtherDefault() const { return hasOtherDefault_; }
  /// Whether a missing value means the same as `text`.
  bool IsImplied(std::u16string_view text) const { return !hasOtherDefault_ && text == GetDefault().View(); }
  /// The number of values: 1 for most fields, 0 for a list of any length.
  int GetLength() const { return length_; }
  ClassDescriptorImpl* GetOwner() const { return owner_; }
  /// The field that this one replaced when its class changed, null for most. Existing objects may still have
  /// values of that field.
  FieldDescriptor* GetFormer() const { return former_; }

  bool IsElement() const { return kind_ == kElementField || kind_ == kElementsField; }
  bool IsContent() const { return isContent_; }
  /// An attribute whose name has its namespace in front, in braces: "{urn:a}name". The braces may be empty.
  bool IsQualified() const { return isQualified_; }
  bool IsAttribute() const { return !IsElement() && !isContent_; }
  bool IsEnum() const { return kind_ > kLastPlainKind; }
  bool IsLogical() const { return kind_ == kLogicalField; }
  /// The field that all identified objects share.
  bool IsId() const { return !owner_ && this == GetIdField(); }
  bool IsReference() const;
  /// Whether it takes several references.
  bool IsReferenceList() const { return valueForm_ == ValueForm::kIdRefs || valueForm_ == ValueForm::kUris; }
  bool IsArray() const { return length_ != 1; }
  /// Stays true when a field that was declared a list gets a fixed length later.
  bool IsList() const { return isList_; }
  bool IsLegacy() const { return isLegacy_; }
  bool GetRequired() const { return isRequired_; }
  bool GetDeprecated() const { return isDeprecated_; }
  /// Children are written without their ids.
  bool GetSuppressId() const { return suppressesId_; }
  /// Whether the children's elements have the owner's namespace, even if their class has another one.
  bool DeclaresElements() const { return declaresElements_; }
  /// Whether a `FieldMask` includes this field.
  bool Admits(unsigned mask) const { return (groups_ & mask) != 0; }

  bool SetClass(String const& className, bool searchAllNamespaces);
  void SetClass(ClassDescriptorImpl* fieldClass);
  bool SetAllowedClasses(String const& classNames);
  bool SetDefault(String const& value);
  /// Appends to the values allowed so far.
  bool SetAllowedValues(Array<String> const& values);
  /// Replaces the values allowed so far.
  void ReplaceAllowedValues(std::shared_ptr<ValueTable const> values) {
    allowedValues_.Set(std::move(values));
  }
  bool SetLength(int length);
  void SetOtherDefault() { hasOtherDefault_ = true; }
  void SetRequired(bool required) { isRequired_ = required; }
  void SetDeprecated(bool deprecated) { isDeprecated_ = deprecated; }
  void SetDeclaresElements(bool declaresElements) { declaresElements_ = declaresElements; }
  /// Makes the field take whatever a document may write there: a text, or any number of children.
  void HoldAnything();
  /// Takes over the options of another description. The name, the prefix and the owner stay.
  void SetOptions(FieldDescriptor const& other);
  /// For a newer description of an enumeration field: keeps what programs use of the older one, which is its
  /// kind and, if the field has accessors, its allowed values. Does nothing for other fields.
  void KeepEnumeration(FieldDescriptor const& older);

  /// The class that elements or targets of references must have; null when the field leaves it open.
  ClassDescriptorImpl* GetFieldClass();
  /// The value of that class, or one of the constants above, like `kNoClass`.
  short GetClassValue();
  bool IsAllowedClass(ClassDescriptorImpl* targetClass);
  /// Their addresses stay valid as long as the field.
  Array<String> const& GetAllowedValues() const;
  /// The allowed value of that text, null when there is none.
  String const* FindAllowedValue(std::u16string_view text) const;

  bool HasExactName(std::u16string_view text) const {
    return EqualText(text, GetOutputName().View()) || EqualText(text, name_.View());
  }
  /// The lenient comparison of names: "Name" or "material" for the fields "name" and "materialRef".
  bool MatchesName(std::u16string_view text, unsigned mask) const;

  /// The fields that every class shares instead of registering them.
  static FieldDescriptor* GetIdField();
  static FieldDescriptor* GetLoadField();
  static FieldDescriptor* GetLocationField();
  /// Holds the markup of the schemas that a document brings along. No class has it, so callers don't see it.
  static FieldDescriptor* GetSchemaField();
  /// Holds unknown elements that no field of their owner's class takes. No class has this field either, so
  /// classes don't remember such elements.
  static FieldDescriptor* GetStrayField();

 private:
  friend class ClassDescriptorImpl;

  static String const& Or(Lasting<String> const& text, String const& fallback) {
    String const* set = text.Get();
    return set ? *set : fallback;
  }
  /// Tells the accessors of a generated class where this field is, if it has any.
  void SetPlace(FieldPlace* place) {
    place_ = place;
    if (place) *place = this;
  }
  /// Must follow each change of kind, class or length.
  void UpdateValueForm();
  ClassDescriptorImpl* FindFieldClass();
  /// The class that the field's owner means by a name.
  ClassDescriptorImpl* FindClass(String const& name) const;
  /// The class's name, or those of the allowed classes with blanks between them.
  String const& GetClassNames() const;
  Array<String> GetAllowedClassNames() const;

  ClassDescriptorImpl* owner_;
  std::atomic<FieldDescriptor*> former_ = nullptr;
  String name_;
  String baseName_;  // empty when it is the name
  String prefix_;
  Lasting<String> outputName_;
  mutable Lasting<String> classNames_;
  Lasting<String> default_;
  Lasting<std::shared_ptr<ValueTable const>> allowedValues_;
  ClassLink fieldClass_;
  FieldTable const* table_ = nullptr;  // of a generated class
  FieldPlace* place_ = nullptr;        // the same
  std::atomic<int> kind_;
  std::atomic<int> length_ = 1;
  std::atomic<ValueForm> valueForm_ = ValueForm::kNone;
  std::uint8_t groups_ = 0;
  bool isContent_;
  bool isQualified_;
  std::atomic<bool> isList_ = false;
  std::atomic<bool> hasOtherDefault_ = false;
  std::atomic<bool> isLegacy_ = false;
  std::atomic<bool> isRequired_ = false;
  std::atomic<bool> isDeprecated_ = false;
  std::atomic<bool> suppressesId_ = false;
  std::atomic<bool> declaresElements_ = false;
  std::atomic<bool> hasAllowedClasses_ = false;
  std::atomic<bool> searchesAllNamespaces_ = false;
};

}  // namespace orvane_api
