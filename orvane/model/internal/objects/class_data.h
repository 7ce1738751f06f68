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
  /// Ends the store with everything below its object, whose destructor calls this.
  void Destroy();
  ClassData(ClassData const&) = delete;
  ClassData& operator=(ClassData const&) = delete;

  Object* GetObject() const { return object_; }

  // --- Class ---

  /// Binds the class on first use, which gives documents their stamps; null when no class has the object's
  /// value.
  ClassDescriptorImpl* GetClass();
  void BindClass() {
    if (!(flags_ & kBound)) GetClass();
  }
  short GetClassValue() const { return class_; }
  /// Each constructor of a class's chain calls it, so the last one counts.
  void SetClassValue(short value) {
    if (flags_ & kBound) Unbind();
    class_ = value;
  }

  // --- Values: where they lie. What they mean to callers is said in `values.h`. ---

  /// The records in the order in which their fields first got a value.
  std::span<FieldData> GetValues() const ORVANE_LENT { return {values_, valueCount_}; }
  FieldData* FindValue(FieldDescriptor const* field) const ORVANE_LENT;
  /// The record of a field, made without a value when there is none. It moves when further records are made.
  /// Null for a field that holds no values, like the id.
  FieldData* GetOrAddValue(FieldDescriptor* field) ORVANE_LENT;
  /// Makes room for so many records in all, so that adding them takes one block of the right size.
  void ReserveValues(int count);

  /// What the object itself takes, without its values.
  void GetMemoryUsage(MemoryUsage& usage) const;

  // --- Extensions: what few objects have ---

  enum ExtensionKey : int {
    kUserPointer = -1,
    kPluginInstances = -6,
    kLoadedDocuments = -7,
    kLink = -100,       // the ObjectLink that references to this object hold
    kIdTable = -101,    // on a root
    kPlace = -102,      // on a document: see document_place.h
    kUses = -103,       // on a document: how many references hold it by handles, as a number
    kObservers = -104,  // on a root
  };
  void* GetExtension(int key) const;
  /// Null takes the extension away. What it pointed to stays: it is its keeper's.
  void SetExtension(int key, void* value);
  template <class T>
  T* AddExtension(int key, std::unique_ptr<T> value) {
    SetExtension(key, value.get());
    return value.release();
  }

  /// On a root; null while its tree has none.
  IdTable* GetIdTable() const { return static_cast<IdTable*>(GetExtension(kIdTable)); }

  // On a root: those who observe its tree, each leading to the next; null for none.
  TreeObserver* GetObservers() const {
    return flags_ & kObserved ? static_cast<TreeObserver*>(GetExtension(kObservers)) : nullptr;
  }
  void AddObserver(std::unique_ptr<TreeObserver> observer);
  void DeleteObservers();
  using Event = void (TreeObserver::*)(Object*) noexcept;
  void TellObservers(Event event, Object* object) const {
    if (flags_ & kObserved) TellAll(event, object);
  }

  /// What a reference to this object holds, made on first use; the caller gets a use of its own.
  ObjectLink* ShareLink();
  /// Has all references to another object lead to this one, which takes its place and has none yet.
  void TakeReferencesTo(ClassData& other);
  /// Whether references lead to an element that has no id to be named by.
  bool IsNamelessTarget() const { return id_.IsEmpty() && !id_.IsUnset() && owner_ && GetExtension(kLink); }

  // --- Tree: the store's own share of what ownership.h offers ---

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
  /// Takes over the id, by which the whole tree finds the object from now on.
  void SetId(StoredId id);
  /// For an object that has left a tree: its former root finds it no longer, and references to it name that
  /// document once it is gone.
  void LeaveIds(ClassData& formerRoot) const;
  /// Takes over the id of an object that is about to be attached: only then it is entered in the tree.
  void SetIdAlone(StoredId id) { id_.Replace(id); }
  /// The object of this tree that has the id; null when none has.
  Object* ResolveId(StoredId id) const;

  ElementName GetElementName() const { return static_cast<ElementName>(elementName_); }
  void SetElementName(ElementName name) { elementName_ = static_cast<std::uint16_t>(name); }

  /// A document that was loaded only because a reference leads to it.
  bool IsLoadedForReference() const { return flags_ & kLoadedForReference; }
  void SetLoadedForReference(bool isLoaded) { SetFlag(kLoadedForReference, isLoaded); }
  /// A document that goes together with all that it reaches: nobody has to search for these again.
  void SetNetworkGoes() { SetFlag(kNetworkGoes, true); }

  // What Java programs hold: see document_network.h.
  /// They have, or had, the object itself.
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
    kBound = 1 << 0,  // the class was asked for, and a document has its stamps
    kBeingDestroyed = 1 << 1,
    kChanged = 1 << 2,      // on a root: its tree changed since it was read
    kNetworkGoes = 1 << 3,  // a document that is destroyed with all that it reaches
    kKnownToJava = 1 << 4,
    kLoadedForReference = 1 << 5,
    kUnsaved = 1 << 6,
    kHeldByJava = 1 << 7,
    kCollectable = 1 << 8,  // a document that goes when Java programs have let go of it
    kMayLeave = 1 << 9,     // made by `IdleStores`, with its number in the page from `kSlotBit` on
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
  /// On a root: something in an object of its tree has changed.
  void NoteChange(Object* object);
  /// On a root: an element is found by its id no longer.
  void ForgetId(ClassData const& element);
  /// Where references to the object say that it lay, once it is gone. Null for what goes out of a tree that
  /// is no document: what is left of that has its texts as they are, wherever it comes.
  void NoteLastPlace(DocumentPlace* place) const;
  void SetFlag(Flag flag, bool isSet) { flags_ = isSet ? flags_ | flag : flags_ & ~flag; }
  void Reallocate(int extensionCount, int valueCapacity);
  /// Lets go of all values and extensions. Children must be gone before.
  void FreeValues();
  void Bind(ClassDescriptorImpl& objectClass);
  void Unbind();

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
