#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "orvane/core/allocator.h"
#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/classes/class_link.h"
#include "orvane/model/internal/classes/field_descriptor.h"
#include "orvane/model/internal/classes/field_index.h"
#include "orvane/model/internal/classes/lasting.h"

namespace orvane_api {

struct ClassTable;
struct ModuleTable;

/// Where a class comes from: the same for all classes of one schema.
struct ClassOrigin : Allocator {
  String version;
  String schemaFile;
  String uri;
  String prefix;
  std::uint32_t uriHash = 0;
  bool isFormat = true;  // the format's own namespace

  static std::shared_ptr<ClassOrigin const> Make(ModuleTable const& module);
  void SetVersion(String const& versionAndSchemaFile);
  void SetNamespace(String const& uri, String const& prefix);
};

/// The description behind every `ClassDescriptor`: what the library itself reads of a class.
///
/// Any thread may read it without a lock while another one changes it: fields, lists and texts that it has
/// returned stay valid as long as the class. `ClassRegistry` makes, keeps and frees the descriptions.
class ClassDescriptorImpl : public Allocator {
 public:
  using MakeGeneric = Object* (*)(ClassDescriptorImpl*);

  ClassDescriptor* GetDescriptor() { return &descriptor_; }
  short const& GetClassValue() const { return value_; }

  /// The description with a class value, also of a class that was taken out of the registry while objects
  /// still belong to it; null when no class has the value. One array access.
  static ClassDescriptorImpl* FromValue(short classValue) { return ClassValues::Find(classValue); }

  String const& GetName() const { return Or(name_); }
  String const& GetOutputName() const;
  String const& GetQualifiedName() const;
  String const& GetNamespace() const { return GetOrigin().uri; }
  String const& GetNamespacePrefix() const { return GetOrigin().prefix; }
  String const& GetVersion() const { return GetOrigin().version; }

  String const& GetBaseClassName() const;
  String const& GetEquivalenceClassName() const;
  /// The `ClassRegistry::Search` flags for finding a class by a name that this class refers to.
  unsigned GetSearch(String const& name) const;
  /// Both look the class up by its name on the first call. Null if there is none.
  ClassDescriptorImpl* GetBaseClass();
  ClassDescriptorImpl* GetEquivalenceClass();
  bool IsSubClass(short classValue);
  bool IsIdObject() { return HasTrait(kIdObject); }
  bool IsDocumentBase() { return HasTrait(kDocumentBase); }
  bool IsTransform() { return HasTrait(kTransform); }
  bool IsInstance() { return HasTrait(kInstance); }
  /// Whether its objects hold nothing but one value, like those of the library's classes for simple types.
  bool HoldsValueAlone();
  bool IsInFormatNamespace() const { return GetOrigin().isFormat; }
  /// Whether its elements hold the schemas that a document brings along.
  bool HoldsSchemas() const { return IsInFormatNamespace() && GetName() == u"Schema"; }
  /// Whether its objects are deltas: documents that hold the changes of others.
  bool IsDelta() const { return IsInFormatNamespace() && GetName() == u"ORVANEDelta"; }
  /// Made at run time rather than described by the library or a loaded one.
  bool IsGeneric() const { return makeGeneric_ != nullptr; }
  /// Made for unknown elements, which no class describes. Their attributes keep the names that documents give
  /// them.
  bool IsForeign() const { return isForeign_; }
  /// Known from documents alone: neither the library nor the program described it.
  bool IsFromDocument() const { return isFromDocument_; }
  /// Attributes of classes without a schema file begin with a lower-case letter, however they are registered.
  bool HasLenientNames() const { return !isForeign_ && GetOrigin().schemaFile.IsEmpty(); }
  /// The XML Schema type that the class was made from, and whether a schema declares an element for it.
  String const& GetSchemaName() const { return Or(schemaName_); }
  bool HasElement() const { return hasElement_; }
  bool GetIsAbstract() const { return isAbstract_; }
  bool GetDeprecated() const { return isDeprecated_; }

  /// The class's own fields, in the order that they were registered.
  std::span<FieldDescriptor* const> GetOwnFields();
  /// All fields in the order of `TreeWalker`: the class's own first, then those of each base. Files have
  /// another order: see `FieldOrder`.
  std::span<FieldDescriptor* const> GetAllFields();

  /// The field that a name means, in this class and its bases: of the fields that the mask admits, the one of
  /// exactly that name, else the first that matches leniently. Null when there is none. One hash.
  FieldDescriptor* FindField(std::u16string_view name, unsigned mask) { return FindField(name, mask, false); }
  FieldDescriptor* FindExactField(std::u16string_view name, unsigned mask) {
    return FindField(name, mask, true);
  }
  FieldDescriptor* GetContentField() { return FindExactField(u"Content", kContent); }
  /// The field for unknown elements; null when the class has no children.
  FieldDescriptor* GetStrayField();
  /// Whether this class makes an attribute optional that a base requires.
  bool IsOptionalAttribute(String const& name);

  /// Count the uses of a run-time class: objects and derived classes. If hidden, it is freed after the last.
  void AddUse() {
    if (IsGeneric()) ++uses_;
  }
  void RemoveUse() {
    if (IsGeneric() && --uses_ == 0 && state_ == State::kHidden) Retire();
  }

  Object* MakeObject();

  // Setters for the description. A registered class may still change, even if it has objects.

  void SetVersion(String const& versionAndSchemaFile);
  /// Before any field is registered.
  void SetForeign() { isForeign_ = isFromDocument_ = true; }
  void SetFromDocument(bool isFromDocument) { isFromDocument_ = isFromDocument; }
  void SetName(String const& name);
  void SetOutputName(String const& name);
  void SetNamespace(String const& uri, String const& prefix);
  void SetSchemaName(String const& name) { schemaName_.Set(name); }
  void SetHasElement() { hasElement_ = true; }
  void SetMakeFunction(Object* (*make)()) { make_ = make; }
  /// Makes this a run-time class.
  void SetGenericMakeFunction(MakeGeneric make) { makeGeneric_ = make; }
  void SetBaseClass(String const& name);
  void SetEquivalenceClass(String const& name);
  void SetIsAbstract(bool isAbstract) { isAbstract_ = isAbstract; }
  void SetDeprecated(bool deprecated) { isDeprecated_ = deprecated; }
  void SetFormerClassValue(short* variable) { formerValue_ = variable; }
  void AddOptionalAttribute(String const& name);

  /// Returns the new field, or null when the class has an attribute or content of that name already. For a
  /// string field "id" that the class inherits, returns the field that all classes with ids share.
  FieldDescriptor* RegisterField(String const& name, int kind) {
    return RegisterField(name, kind, GetNamespacePrefix(), true);
  }
  FieldDescriptor* RegisterField(String const& name, int kind, String const& prefix, bool append);
  /// The same for a name that is known to be new.
  FieldDescriptor& AddField(String const& name, int kind, String const& prefix, bool append);
  using FieldChange = std::function<bool(FieldDescriptor&)>;
  /// Changes a field of this class by `change`, which returns whether it did. Returns false also when there
  /// is no such field. If its values are stored differently after the change, another descriptor replaces it.
  bool ChangeField(String const& name, FieldChange const& change);
  bool ChangeField(FieldDescriptor& field, FieldChange const& change);
  /// Takes over the fields of `other` that this class lacks, none of them as required. Returns false when
  /// there are none.
  bool AddFields(ClassDescriptorImpl& other);

 private:
  friend class ClassRegistry;
  template <class T, class... Arguments>
  friend T* New(Arguments&&... arguments);

  using FieldPointer = std::unique_ptr<FieldDescriptor>;
  using OwnFields = VectorOf<FieldPointer>;
  struct FieldList {
    VectorOf<FieldDescriptor*> all;
    std::size_t own;
  };
  enum class State : std::uint8_t { kDescribed, kRegistered, kHidden };
  enum Trait : std::uint8_t { kKnown = 1, kIdObject = 2, kDocumentBase = 4, kTransform = 8, kInstance = 16 };

  explicit ClassDescriptorImpl(short value);
  ~ClassDescriptorImpl();

  static String const& Or(Lasting<String> const& text) {
    String const* set = text.Get();
    return set ? *set : String::EmptyString();
  }
  ClassOrigin const& GetOrigin() const;
  /// Runs `change` on the class's name, and updates the registry, which finds classes by their names.
  template <class Change>
  void ChangeName(Change change);
  void Describe(ClassTable const& table, std::shared_ptr<ClassOrigin const> const& origin);

  ClassDescriptorImpl* FindClass(String const& name) const;
  ClassDescriptorImpl* FindBaseClass();
  void SetBase(ClassDescriptorImpl* base);
  bool HasTrait(Trait trait) { return ((traits_ & kKnown ? traits_.load() : FindTraits()) & trait) != 0; }
  std::uint8_t FindTraits();

  FieldDescriptor* FindField(std::u16string_view name, unsigned mask, bool exactly);
  FieldList const& GetFields();
  FieldIndex const& GetIndex();
  FieldDescriptor* FindOwnField(String const& name, bool strictly) const;
  bool HasField(String const& name);
  void ReplaceField(FieldDescriptor* field, FieldPointer replacement);
  /// Takes over the fields of a newer description. Fields that are there already stay, with the new options.
  void TakeFields(ClassDescriptorImpl& newer);
  /// Takes over everything from a newer description.
  void TakeDescription(ClassDescriptorImpl& newer);
  /// Clears the caches that depend on the bases and the fields.
  void Forget();
  bool Remembers() const { return traits_ != 0 || fieldList_.Get() || index_.Get(); }
  void Retire();

  ClassDescriptor descriptor_{this};
  short const value_;
  std::atomic<State> state_ = State::kDescribed;
  bool isRetired_ = false;
  std::atomic<bool> isForeign_ = false;
  std::atomic<bool> isFromDocument_ = false;
  std::atomic<bool> isAbstract_ = false;
  std::atomic<bool> isDeprecated_ = false;
  std::atomic<bool> hasElement_ = false;
  std::atomic<std::uint8_t> traits_ = 0;
  std::atomic<int> references_ = 1;
  std::atomic<int> uses_ = 0;     // objects and derived classes of a run-time class
  std::atomic<int> derived_ = 0;  // classes that have found this as their base
  short* formerValue_ = nullptr;
  ClassTable const* table_ = nullptr;  // of a generated class
  std::atomic<Object* (*)()> make_ = nullptr;
  std::atomic<MakeGeneric> makeGeneric_ = nullptr;

  Lasting<std::shared_ptr<ClassOrigin const>> origin_;
  Lasting<String> name_;
  Lasting<String> outputName_;
  Lasting<String> schemaName_;
  mutable Lasting<String> qualifiedName_;
  mutable Lasting<String> baseName_;
  mutable Lasting<String> equivalenceName_;
  std::atomic<ClassDescriptorImpl*> base_ = nullptr;
  ClassLink equivalence_;
  Lasting<Array<String>> optionalAttributes_;

  OwnFields fields_;
  OwnFields formerFields_;  // values may still be stored for them
  Lasting<FieldList> fieldList_;
  Lasting<FieldIndex> index_;
};

}  // namespace orvane_api
