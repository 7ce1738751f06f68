#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "orvane/core/allocator.h"
#include "orvane/core/reference.h"
#include "orvane/core/result.h"
#include "orvane/core/transf.h"
#include "orvane/core/vector.h"
#include "orvane/model/internal/class_descriptor_impl.h"
#include "orvane/model/internal/field_data.h"
#include "orvane/model/internal/stored_id.h"
#include "orvane/model/internal/value_text.h"

namespace orvane_api {

class Configuration;
class IdTable;
template <class Key, class Value>
class Map;
class RecentTexts;
class TraverseContext;
struct TransformForm;

/// Says which field a call is about: the field itself, or the name that a caller gave for it. Accessors,
/// reader and writer know the field, which saves the look-up.
class FieldKey {
 public:
  FieldKey(FieldDescriptor* field) : field_(field) {}
  FieldKey(String const& name) : name_(&name) {}

  FieldDescriptor* GetField() const { return field_; }  // null for a name
  /// What messages call the field.
  String const& GetName() const;
  /// An external reference shows its place and its load flag as two attributes; the name tells which of them
  /// is meant.
  bool MeansLoadFlag(FieldDescriptor const* field) const;

 private:
  FieldDescriptor* field_ = nullptr;
  String const* name_ = nullptr;
};

/// How a text is written to a field.
struct TextOptions {
  bool keepEmpty = false;         ///< An empty text is a value too, where the field can hold one.
  bool markChanged = true;        ///< The document counts as changed.
  bool isChecked = false;         ///< A parser has seen that XML allows all characters.
  RecentTexts* recent = nullptr;  ///< Where equal texts are found again.
};

/// Where the name of an object's element comes from, once it was read or asked for.
enum class ElementName : std::uint16_t {
  kUnset,
  kOutputNameOfClass,
  kNameOfField,
  kOutputNameOfField,
};

/// The store behind an object: its class, its place in the tree, its id and its values. A document has
/// millions, so it holds nothing that most objects don't need: the rest is an extension.
class ClassData : public Allocator {
 public:
  explicit ClassData(Object* object);
  /// Ends the store with everything below its object, whose destructor calls this.
  void Destroy();
  ClassData(ClassData const&) = delete;
  ClassData& operator=(ClassData const&) = delete;

  Object* GetObject() const { return object_; }

  // --- Class ---

  /// Binds the class on first use, which gives documents their stamps; null when no class has the object's
  /// value.
  ClassDescriptorImpl* GetClass();
  short GetClassValue() const { return class_; }
  /// Each constructor of a class's chain calls it, so the last one counts.
  void SetClassValue(short value) {
    if (flags_ & kBound) Unbind();
    class_ = value;
  }
  /// Gives a document the attributes "date" and "time": with `force` always, else where they are missing.
  void StampDocument(bool force, bool markChanged);

  // --- Values ---
  // Each call that answers a result gives code 525 for a field that the class doesn't have. A refused write
  // changes nothing.

  /// The field that a name means to this object, null when there is none.
  FieldDescriptor* FindField(FieldKey key, unsigned mask = kAttributes | kContent);

  /// The records in the order in which their fields first got a value.
  std::span<FieldData> GetValues() const { return {values_, valueCount_}; }
  FieldData* FindValue(FieldDescriptor const* field) const;
  /// The record of a field, made without a value when there is none. It moves when further records are made.
  /// Null for a field that holds no values, like the id.
  FieldData* GetOrAddValue(FieldDescriptor* field);
  /// The reference to an external document, which "location" and "load" are two sides of; null when it isn't
  /// set.
  ExternalRep* GetExternalReference() const;
  /// Makes room for so many records in all, so that adding them takes one block of the right size.
  void ReserveValues(int count);

  /// Each leaves `value` alone unless the field has a value or a default of this form.
  Result GetAttributeValue(FieldKey key, int& value);
  Result GetAttributeValue(FieldKey key, double& value);
  Result GetAttributeValue(FieldKey key, String& value);
  Result GetAttributeValue(FieldKey key, Array<int>& values);
  Result GetAttributeValue(FieldKey key, Array<double>& values);
  Result GetAttributeValue(FieldKey key, Transf& value);
  Result GetAttributeValue(FieldKey key, Vector& value);
  /// With `resolve`, references find their targets first, also in documents that have to be loaded.
  Result GetAttributeValue(FieldKey key, Array<Reference>& values, bool resolve = false,
                           Configuration* options = nullptr);
  Result GetAttributeValue(FieldKey key, Reference& value, bool resolve = false,
                           Configuration* options = nullptr);
  Result GetAttributeValues(Map<String, String>& values);
  /// Appends a value as documents hold it, in UTF-8, not escaped. Nothing for children.
  void AppendText(FieldData const& value, TextBuffer& out);
  /// Instances name their part by its id alone: a text without "#" means an id there, not a document.
  bool IsPartReference(FieldDescriptor const* field);

  Result SetAttributeValue(FieldKey key, String const& value);
  Result SetAttributeText(FieldKey key, std::u16string_view text, TextOptions const& options);
  Result SetAttributeValue(FieldKey key, int value);
  Result SetAttributeValue(FieldKey key, double value);
  Result SetAttributeValue(FieldKey key, Array<int> const& values);
  Result SetAttributeValue(FieldKey key, Array<double> const& values);
  Result SetAttributeValue(FieldKey key, Transf const& value);
  Result SetAttributeValue(FieldKey key, Vector const& value);
  Result SetAttributeValue(FieldKey key, Array<Reference> const& values);
  Result SetAttributeValue(FieldKey key, Reference const& value);

  /// Appends to a list of references; the flag 2 refuses one that the list holds already.
  Result AddAttributeValue(FieldKey key, Reference const& value, unsigned flags = 0);
  /// Replaces one entry of a list of references and leaves the others as they are; an empty reference takes
  /// the entry out. Code 16 for an index outside the list.
  Result SetReferenceAt(FieldKey key, int index, Reference const& value);
  Result RemoveReferenceAt(FieldKey key, int index);

  Result ResetAttributeValue(FieldKey key);
  int HasField(FieldKey key, unsigned mask);
  int HasAttributeValue(FieldKey key, int& hasValue);
  /// Warns of each required attribute that has no value and isn't among the names that the element was read
  /// with.
  void CheckRequiredAttributes(Result& result, std::span<std::u16string_view const> present);

  /// The text of a "Transform" element, whose "type" says which numbers it holds.
  Result SetTransformContent(std::u16string_view text);
  /// Makes a transform a general one when its "type" can't express its numbers, so that none get lost.
  void FitTransformType();

  // --- Extensions: what few objects have ---

  enum ExtensionKey : int {
    kUserPointer = -1,
    kWrapperCache = -2,
    kJavaPeers = -5,
    kPluginInstances = -6,
    kLoadedDocuments = -7,
    kLink = -100,     // the ObjectLink that references to this object hold
    kIdTable = -101,  // on a root
    kPlace = -102,    // on a document: see document_place.h
    kUses = -103,     // on a document: how many references hold it by handles, as a number
  };
  void* GetExtension(int key) const;
  /// Null takes the extension away. What it pointed to stays: it is its keeper's.
  void SetExtension(int key, void* value);

  /// What a reference to this object holds, made on first use; the caller gets a use of its own.
  ObjectLink* ShareLink();
  /// Whether references lead to an element that has no id to be named by.
  bool NeedsId() const { return id_.IsEmpty() && !id_.IsUnset() && owner_ && GetExtension(kLink); }

  // --- Tree: the store's own share of what ownership.h offers ---

  Object* GetOwner() const { return owner_; }
  Object* GetRoot() const;
  /// Tells the root that its tree is no longer as it was read.
  void MarkRootChanged();
  bool IsRootChanged() const;
  void ToggleRootChanged();
  /// On a root: whether its tree changed since it was last read or written as a whole.
  bool IsUnsaved() const { return flags_ & kUnsaved; }
  void SetUnsaved(bool isUnsaved) { SetFlag(kUnsaved, isUnsaved); }

  StoredId GetStoredId() const { return id_; }
  /// Takes over the id, by which the whole tree finds the object from now on.
  void SetId(StoredId id);
  /// Takes over the id of an object that is about to be attached: only then it is entered in the tree.
  void SetIdAlone(StoredId id);
  /// The object of this tree that has the id; null when none has.
  Object* ResolveId(StoredId id) const;

  ElementName GetElementName() const { return static_cast<ElementName>(elementName_); }
  void SetElementName(ElementName name) { elementName_ = static_cast<std::uint16_t>(name); }

  /// A document that was loaded only because a reference leads to it.
  bool IsLoadedForReference() const { return flags_ & kLoadedForReference; }
  void SetLoadedForReference(bool isLoaded) { SetFlag(kLoadedForReference, isLoaded); }
  /// A document that goes together with all that it reaches: nobody has to search for these again.
  void SetNetworkGoes() { SetFlag(kNetworkGoes, true); }

  // For the tree's functions alone.
  void SetOwner(Object* owner) { owner_ = owner; }
  std::uint32_t GetPosition() const { return position_; }  // in the owner's list
  void SetPosition(std::uint32_t position) { position_ = position; }

 private:
  enum Flag : std::uint32_t {
    kBound = 1 << 0,  // the class was asked for, and a document has its stamps
    kBeingDestroyed = 1 << 1,
    kChanged = 1 << 2,      // on a root: its tree changed since it was read
    kNetworkGoes = 1 << 3,  // a document that is destroyed with all that it reaches
    kHasWrappers = 1 << 4,  // XPath has wrapped the object
    kResetsPeers = 1 << 5,  // Java's collector destroys the object
    kLoadedForReference = 1 << 6,
    kUnsaved = 1 << 7,
  };

  /// Lies in front of the values, in the same block.
  struct Extension {
    std::int64_t key;
    void* value;
  };

  std::span<Extension> GetExtensions() const {
    return {reinterpret_cast<Extension*>(values_) - extensionCount_, extensionCount_};
  }
  ~ClassData();
  void ReleaseExtensions();
  /// Takes the next child, as `GetElements` lists them, out of its field; null when there is none left.
  Object* TakeChild();

  void SetFlag(Flag flag, bool isSet) { flags_ = isSet ? flags_ | flag : flags_ & ~flag; }
  void Reallocate(int extensionCount, int valueCapacity);
  /// Lets go of all values and extensions. Children must be gone before.
  void FreeValues();
  void Bind(ClassDescriptorImpl& objectClass);
  void Unbind();
  void UseClass() {
    if (!(flags_ & kBound)) GetClass();
  }

  /// The attributes of foreign elements may share a name that has no namespace in front. To readers that
  /// means one which the object has.
  FieldDescriptor* FindFieldToRead(FieldKey key, unsigned mask);
  Result NoSuchField(FieldKey key);
  /// Puts a value in place of the former one of its field; a value that can't be stored is freed.
  Result Store(FieldKey key, FieldData value, bool markChanged = true);
  Result StoreDoubles(FieldKey key, FieldDescriptor* field, std::span<double const> values);
  /// The value of a reference by URI, made when there is none.
  ExternalRep* UseURI(FieldDescriptor* field);
  bool ReadDoubles(FieldDescriptor* field, std::span<double> values) const;

  Result StoreText(FieldKey key, FieldDescriptor* field, std::u16string_view text,
                   TextOptions const& options);
  /// Gives a record without a value that of a text.
  Result ConvertText(std::u16string_view text, RecentTexts* recent, FieldData& made);
  Result ConvertInts(std::u16string_view text, FieldData& made) const;
  void ConvertLogicals(std::u16string_view text, FieldData& made) const;
  Result ConvertTransform(std::u16string_view text, FieldData& made) const;
  void SetURIText(FieldKey key, FieldDescriptor* field, std::u16string_view text);
  bool IsTransformContent(FieldDescriptor const* field);

  /// What an id reference to the handle's object holds. Answers false when such a reference can't have that
  /// target, and adds an error when only this object can't.
  bool MakeId(FieldDescriptor const* field, Handle const& handle, StoredId& id, Result& result);
  ExternalRep* MakeURI(FieldDescriptor const* field, String const& text) const;
  bool AppendTarget(Handle const& handle, String const& text, FieldData& made, Result& result);
  /// Adds what fits of a reference to a value; nothing of an empty one, unless that counts as a value too. An
  /// entry of a list by URI stays one, whatever it leads to.
  Result AppendReference(Reference const& value, FieldData& made, bool isEntry);
  /// Null takes the entry out.
  Result ReplaceReference(FieldKey key, int index, Reference const* value);
  Result StoreReferences(FieldKey key, std::span<Reference const> values, FieldDescriptor* field,
                         bool areEntries);
  Result SetURI(FieldDescriptor* field, Reference const& value);
  /// The set value of a field of references. Null when there is none to read, and the result says why.
  FieldData const* FindReferences(FieldKey key, Result& result);
  template <class Use>
  Result ReadReferences(FieldDescriptor* field, bool resolve, Configuration* options, Use use);
  Reference GetReference(StoredId id) const;
  /// What the "type" of a transform says; null when that is no such word.
  TransformForm const* GetTransformForm() const;

  union {
    Object* owner_ = nullptr;
    ClassData* waiting_;  // once the object is gone: the store to go on with after this one
  };
  Object* object_;
  FieldData* values_ = nullptr;
  StoredId id_;
  std::int16_t class_;
  std::uint16_t elementName_ = 0;
  std::uint16_t valueCount_ = 0;
  std::uint16_t valueCapacity_ = 0;
  std::uint32_t flags_ : 24 = 0;
  std::uint32_t extensionCount_ : 8 = 0;
  std::uint32_t position_ = 0;  // in the owner's list
};
// Memory comes in steps of 16 bytes: one field more would cost every object that much.
static_assert(sizeof(ClassData) == 48);

}  // namespace orvane_api
