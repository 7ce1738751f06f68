#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "orvane/core/allocator.h"
#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/model/internal/objects/field_data.h"
#include "orvane/model/internal/objects/root_finder.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

class IdTable;
class TreeObserver;

/// Where the name of an object's element comes from, once it was read or chosen.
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
  /// Destroys the store and all objects below its own. The object's destructor calls this.
  void Destroy();
  ClassData(ClassData const&) = delete;
  ClassData& operator=(ClassData const&) = delete;

  Object* GetObject() const { return object_; }

  // --- Class ---

  /// The object's class; null when no class has its class value. The first call binds the class, and gives a
  /// document the attributes that each new one has.
  ClassDescriptorImpl* GetClass();
  void BindClass() {
    if (!(flags_ & kBound)) GetClass();
  }
  short GetClassValue() const { return class_; }
  /// The constructor of each class from the base down calls this, so the last call counts.
  void SetClassValue(short value) {
    if (flags_ & kBound) Unbind();
    class_ = value;
  }

  // --- Stored values. For what they mean to callers, see `values.h`. ---

  /// The records in the order in which their fields first got a value.
  std::span<FieldData> GetValues() const ORVANE_LENT { return {values_, valueCount_}; }
  FieldData* FindValue(FieldDescriptor const* field) const ORVANE_LENT;
  /// The record of a field. When there is none, adds one without a value. The address is valid until the next
  /// record is added. Null for a field that holds no values, like the id.
  FieldData* GetOrAddValue(FieldDescriptor* field) ORVANE_LENT;
  /// Makes room for `count` records in all, so that adding them allocates only once.
  void ReserveValues(int count);

  /// What the object itself takes, without its values.
  void GetMemoryUsage(MemoryUsage& usage) const;

  // --- Extensions: what few objects have ---

  enum ExtensionKey : int {
    kUserPointer = -1,
    kPluginInstances = -6,
    kLoadedDocuments = -7,
    kLink = -100,         // the ObjectLink that references to this object hold
    kIdTable = -101,      // on a root
    kSavedCopies = -102,  // on a document: see saved_copies.h
    kUses = -103,         // on a document: how many references hold it by handles, as a number
    kObservers = -104,    // on a root
  };
  void* GetExtension(int key) const;
  /// Null removes the extension. What it pointed to isn't deleted.
  void SetExtension(int key, void* value);
  template <class T>
  T* AddExtension(int key, std::unique_ptr<T> value) {
    SetExtension(key, value.get());
    return value.release();
  }

  /// On a root; null while its tree has none.
  IdTable* GetIdTable() const { return static_cast<IdTable*>(GetExtension(kIdTable)); }

  // On a root: the first observer of its tree, which leads to the next; null for none.
  TreeObserver* GetObservers() const {
    return flags_ & kObserved ? static_cast<TreeObserver*>(GetExtension(kObservers)) : nullptr;
  }
  void AddObserver(std::unique_ptr<TreeObserver> observer);
  void DeleteObservers();
  using Event = void (TreeObserver::*)(Object*) noexcept;
  void TellObservers(Event event, Object* object) const {
    if (flags_ & kObserved) TellAll(event, object);
  }

  /// The link that references to this object hold, made on first use. The caller must release it.
  ObjectLink* ShareLink();
  /// Makes all references to `other` lead to this object, which replaces it and has no references yet.
  void TakeReferencesTo(ClassData& other);
  /// Whether references lead to this element although it has no id yet.
  bool IsNamelessTarget() const { return id_.IsEmpty() && !id_.IsUnset() && owner_ && GetExtension(kLink); }

  // --- Tree: what the functions of ownership.h need of a store ---

  Object* GetOwner() const { return owner_; }
  Object* GetRoot() const;
  /// Tells the root that its tree is no longer as it was read.
  void MarkRootChanged();
  bool IsRootChanged() const;
  void ForgetRootChange();
  /// On a root: whether its tree changed since it was last read or written as a whole.
  bool IsUnsaved() const { return flags_ & kUnsaved; }
  void SetUnsaved(bool isUnsaved) { SetFlag(kUnsaved, isUnsaved); }
  /// On a root: whether its text wasn't read to the end.
  bool IsCutOff() const { return flags_ & kCutOff; }
  void SetCutOff() { SetFlag(kCutOff, true); }

  StoredId GetStoredId() const ORVANE_LENT { return id_; }
  /// Takes over the id, and updates the tree's `IdTable`.
  void SetId(StoredId id);
  /// For an object that has left a tree: removes its id from the former root's `IdTable`. If the object is
  /// destroyed before it joins another document, references to it name the former root's document.
  void LeaveIds(ClassData& formerRoot) const;
  /// Takes over the id of an object that isn't attached yet. `Attach` enters it in the tree's `IdTable`.
  void SetIdAlone(StoredId id) { id_.Replace(id); }
  /// The object of this tree that has the id; null when none has.
  Object* ResolveId(StoredId id) const;

  ElementName GetElementName() const { return static_cast<ElementName>(elementName_); }
  void SetElementName(ElementName name) { elementName_ = static_cast<std::uint16_t>(name); }

  /// A document that was loaded only because a reference leads to it.
  bool IsLoadedForReference() const { return flags_ & kLoadedForReference; }
  void SetLoadedForReference(bool isLoaded) { SetFlag(kLoadedForReference, isLoaded); }
  /// For a document that is deleted with all that it reaches: `Destroy` needn't search for these.
  void SetNetworkGoes() { SetFlag(kNetworkGoes, true); }

  // What Java programs hold: see document_network.h.
  /// Whether a Java program has, or had, the object itself.
  bool IsKnownToJava() const { return flags_ & kKnownToJava; }
  void SetKnownToJava() { SetFlag(kKnownToJava, true); }
  /// On a root.
  bool IsHeldByJava() const { return flags_ & kHeldByJava; }
  void SetHeldByJava(bool isHeld) { SetFlag(kHeldByJava, isHeld); }
  /// On a document.
  bool IsCollectable() const { return flags_ & kCollectable; }
  void SetCollectable() { SetFlag(kCollectable, true); }

  // For the tree's functions alone.
  void SetOwner(Object* owner) {
    if (owner_) ForgetRoots();
    owner_ = owner;
  }
  std::uint32_t GetPosition() const { return position_; }  // in the owner's list
  void SetPosition(std::uint32_t position) { position_ = position; }

 private:
  friend struct StoreForm;

  enum Flag : std::uint32_t {
    kBound = 1 << 0,  // `GetClass` has bound the class
    kBeingDestroyed = 1 << 1,
    kChanged = 1 << 2,      // on a root: its tree changed since it was read
    kNetworkGoes = 1 << 3,  // a document that is destroyed with all that it reaches
    kKnownToJava = 1 << 4,
    kLoadedForReference = 1 << 5,
    kUnsaved = 1 << 6,
    kHeldByJava = 1 << 7,
    kCollectable = 1 << 8,  // a document that is deleted once Java programs have released it
    kMayLeave = 1 << 9,     // made by `IdleStores`; the bits from `kSlotBit` on are its slot in the page
    kCutOff = 1 << 10,
    kObserved = 1 << 11,  // on a root
  };
  static constexpr int kSlotBit = 16;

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

  void TellAll(Event event, Object* object) const;
  /// On a root: marks the tree as changed, and tells its observers which object has changed.
  void NoteChange(Object* object);
  /// On a root: removes an element's id from the `IdTable`.
  void ForgetId(ClassData const& element);
  /// Once the object is destroyed, references to it name one of `copies`. Null if its tree is no document:
  /// then references from the rest of that tree keep their texts, whatever document they come into.
  void NoteLastCopies(SavedCopies* copies) const;
  void SetFlag(Flag flag, bool isSet) { flags_ = isSet ? flags_ | flag : flags_ & ~flag; }
  void Reallocate(int extensionCount, int valueCapacity);
  /// Frees all values and extensions. The children must be gone already.
  void FreeValues();
  void Bind(ClassDescriptorImpl& objectClass);
  void Unbind();

  union {
    Object* owner_ = nullptr;
    ClassData* waiting_;  // once the object is gone: its owner's store, with which `Destroy` goes on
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
// The heap allocates in steps of 16 bytes, so one more member would cost every object 16 bytes.
static_assert(sizeof(ClassData) == 48);

}  // namespace orvane_api
