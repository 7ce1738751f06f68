/*
 * Keeps the process-wide registry of classes, gives each a short value, and finds them by value or
 * by name, with or without a namespace. Modules and link nodes are first just announced;
 * RegisterPending later turns their tables into descriptors through Create and Register. Register
 * shows a new descriptor or merges it into a namesake and frees it, so callers must go on with the
 * pointer it returns. Name searches read a hash table without a lock, while changes happen under
 * mutex_, which nested calls take again on the same thread. Hidden classes either retire and are
 * freed later, or wait to be shown again.
 */
#include "orvane/model/internal/classes/class_registry.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <new>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/text_hash.h"
#include "orvane/core/string_constant.h"
#include "orvane/model/internal/classes/class_table.h"
#include "orvane/model/internal/classes/class_version.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/model/link_node.h"

namespace orvane_api {
namespace {

/// Threads may still be reading a run-time class that was just hidden, so the last ones are freed later.
constexpr std::size_t kRetiredClasses = 1000;

/// What documents of former versions call the format's namespace.
constexpr NamespaceTable kFormerNamespaces[] = {
    {"/Schemas/v1_0/qZVSchema", ""},      {"/Schemas/v1_1/qZVSchema", ""},
    {"/Schemas/V1_0/qZVSchema", ""},      {"/Schemas/V1_1/qZVSchema", ""},
    {"/Schemas/v2_0/qZVSchema", ""},      {"/Schemas/v2_0/qZV-MassProperty", "MP"},
    {"/Schemas/v2_0/qZV-Protocol", "RQ"}, {"/Schemas/v2_0/qZV-Monikers", "MON"},
};

// The hash is computed once, at the first call, since nearly every search by a plain name needs
// it.
std::uint32_t GetFormatHash() {
  static std::uint32_t const hash = HashText(kFormatNamespace);
  return hash;
}

/// Classes are also found by the names that they had in former versions.
bool HasFormerName(ClassTable const* table, std::u16string_view name) {
  // The table holds char and the name char16_t, so the units are compared one by one, which suits
  // ASCII names. Passing both ends makes names of different length unequal.
  if (!table || !table->formerName) return false;
  std::string_view formerName = table->formerName;
  return std::equal(name.begin(), name.end(), formerName.begin(), formerName.end());
}

// Takes a use of the namespace, which ReleaseNamespace gives back. The format's own namespace
// isn't counted, as it stays registered from RegisterNamespaces on.
void UseNamespace(ClassDescriptorImpl const& user) {
  if (!user.IsInFormatNamespace()) Namespace::Register(user.GetNamespace(), user.GetNamespacePrefix());
}

void ReleaseNamespace(ClassDescriptorImpl const& user) {
  if (!user.IsInFormatNamespace()) Namespace::Release(Namespace::FindByURI(user.GetNamespace()));
}

}  // namespace

/// A qualified name in its two parts, so that look-ups needn't join them.
struct ClassRegistry::Key {
  // Views into the caller's texts, so a key must not outlive the strings or the descriptor it was
  // made from.
  std::u16string_view uri;
  std::uint32_t uriHash;
  std::u16string_view name;

  // The hash must be what HashText gives for the same URI, because the constructor below computes
  // it that way and both kinds of key search the same table.
  Key(std::u16string_view uri, std::uint32_t uriHash, std::u16string_view name)
      : uri(uri), uriHash(uriHash), name(name) {}
  /// The last ":" separates the name from the namespace.
  explicit Key(std::u16string_view qualified) {
    std::size_t colon = qualified.rfind(u':');
    bool isPlain = colon == std::u16string_view::npos;
    uri = isPlain ? std::u16string_view() : qualified.substr(0, colon);
    name = isPlain ? qualified : qualified.substr(colon + 1);
    uriHash = HashText(uri);
  }
  explicit Key(ClassDescriptorImpl const& described)
      : Key(described.GetNamespace().View(), described.GetOrigin().uriHash,
            described.GetOutputName().View()) {
    // An output name may itself hold a colon. The qualified name is then split anew, so that the
    // key equals one made from the whole text.
    if (name.find(u':') != name.npos) *this = Key(described.GetQualifiedName().View());
  }

  // Unsigned arithmetic wraps around, which is fine for a hash. Equal hashes prove nothing, so
  // Look compares the texts as well.
  std::uint32_t GetHash() const { return uriHash * 31 + HashText(name); }
  bool operator==(Key const& other) const { return EqualText(name, other.name) && EqualText(uri, other.uri); }
};

/// A hash table that threads search without a lock, while others change it under the registry's lock.
class ClassRegistry::NameTable {
 public:
  // At least twice the class count, rounded up to a power of two: 1000 classes ask for 2064 slots
  // and get 4096.
  explicit NameTable(std::size_t classCount) : slots_(std::bit_ceil(2 * classCount + 64)) {}

  // Linear probing: the search starts at the hash and goes on slot by slot. It ends because Add
  // leaves some slots that were never used.
  template <class Matches>
  ClassDescriptorImpl* Find(std::uint32_t hash, Matches matches) const {
    for (std::size_t i = hash;; ++i) {
      // The mask replaces a modulo and wraps the index at the end; it works just because the size
      // is a power of two.
      Slot const& slot = slots_[i & (slots_.size() - 1)];
      // Acquire pairs with the release in Add, so a thread that sees the pointer also sees the
      // slot's hash and the finished descriptor.
      ClassDescriptorImpl* found = slot.found.load(std::memory_order_acquire);
      if (found && slot.hash.load(std::memory_order_relaxed) == hash && matches(*found)) return found;
      // A slot emptied by Remove doesn't end the search, since a class entered later with the same
      // hash may lie behind it.
      if (!found && !slot.isUsed.load(std::memory_order_relaxed)) return nullptr;
    }
  }

  /// Returns false when the table has to grow first.
  bool Add(std::uint32_t hash, ClassDescriptorImpl* added) {
    for (std::size_t i = hash;; ++i) {
      Slot& slot = slots_[i & (slots_.size() - 1)];
      // Slots in use are skipped without looking for duplicates, so a class and its namesake can
      // both be entered. An emptied slot is taken again and doesn't count as newly used.
      if (slot.found.load(std::memory_order_relaxed)) continue;
      if (!slot.isUsed.load(std::memory_order_relaxed)) {
        // With 4096 slots the limit is 3072, so about a quarter is never used. Emptied slots still
        // count, as they lengthen searches too.
        if (used_ > slots_.size() / 4 * 3) return false;
        ++used_;
      }
      slot.isUsed.store(true, std::memory_order_relaxed);
      slot.hash.store(hash, std::memory_order_relaxed);
      // The pointer is stored last: stored earlier, it could let a reader pair the class with the
      // slot's old hash and miss it.
      slot.found.store(added, std::memory_order_release);
      return true;
    }
  }

  // Copies just the slots that hold a class, so the marks of removed ones are dropped. The result
  // of Add is ignored, hence this table must be made large enough beforehand.
  void AddAll(NameTable const& other) {
    for (Slot const& slot : other.slots_) {
      if (ClassDescriptorImpl* found = slot.found.load(std::memory_order_relaxed)) Add(slot.hash, found);
    }
  }

  // Goes on to the first slot that was never used instead of stopping at a match, so it clears
  // each entry of the class in that run.
  void Remove(std::uint32_t hash, ClassDescriptorImpl const* removed) {
    for (std::size_t i = hash;; ++i) {
      Slot& slot = slots_[i & (slots_.size() - 1)];
      if (!slot.isUsed.load(std::memory_order_relaxed)) return;
      if (slot.found.load(std::memory_order_relaxed) == removed) slot.found = nullptr;
    }
  }

 private:
  struct Slot {
    std::atomic<ClassDescriptorImpl*> found = nullptr;
    std::atomic<std::uint32_t> hash = 0;
    std::atomic<bool> isUsed = false;  // stays set when the class is removed, so that searches go on
  };

  VectorOf<Slot> slots_;  // a power of two, never full
  std::size_t used_ = 0;
};

// Starting registered_ one off from announced_ marks the registry as out of date, even when
// nothing has been announced yet.
ClassRegistry::ClassRegistry() : registered_(announced_ - 1) { names_.Set(NameTable(1000)); }

ClassRegistry& ClassRegistry::Get() {
  static auto* const registry = new ClassRegistry;  // outlives every other global
  return *registry;
}

// Matches by the output name, by the former name in the same namespace, or by the key split from
// the qualified name. The last covers output names that contain a colon.
ClassDescriptorImpl* ClassRegistry::Look(Key const& key, bool isGeneric) const {
  return names_.Get()->Find(key.GetHash(), [&](ClassDescriptorImpl const& found) {
    if (found.IsGeneric() != isGeneric) return false;
    bool isSameSpace = EqualText(found.GetNamespace().View(), key.uri);
    if (isSameSpace && EqualText(found.GetOutputName().View(), key.name)) return true;
    return (isSameSpace && HasFormerName(found.table_, key.name)) || Key(found) == key;
  });
}

/// Classes of the library come before those made at run time, unless the search says otherwise.
ClassDescriptorImpl* ClassRegistry::Find(Key const& key, Key const* unchanged, unsigned search) const {
  ClassDescriptorImpl* found = unchanged && search & kBareFirst ? Look(*unchanged, true) : nullptr;
  if (!found) found = Look(key, false);
  if (!found && unchanged) found = Look(*unchanged, false);
  if (!found && !(search & kUnchangedName)) found = Look(key, true);
  if (!found && unchanged) found = Look(*unchanged, true);
  return found;
}

ClassDescriptorImpl* ClassRegistry::Find(std::u16string_view name, Namespace const& space, unsigned search) {
  RegisterAll();
  if (name.empty()) return nullptr;
  Key key(space.GetURI().View(), space.GetHash(), name);
  if (!(search & kUnchangedName)) return Find(key, nullptr, search);
  Key unchanged(name);
  return Find(key, &unchanged, search);
}

ClassDescriptorImpl* ClassRegistry::Find(String const& text, unsigned search) {
  RegisterAll();
  std::u16string_view name = text.View();
  if (name.empty()) return nullptr;

  // The text taken as it stands. Without a colon its URI is empty, which also finds classes that
  // have no namespace.
  Key unchanged(name);
  std::size_t colon = name.rfind(u':');
  if (colon == std::u16string_view::npos) {
    if (search & kAllNamespaces) {
      if (ClassDescriptorImpl* found = FindInAllNamespaces(name)) return found;
    }
    return Find(Key(kFormatNamespace, GetFormatHash(), name), &unchanged, search);
  }

  Key const* alsoUnchanged = search & kUnchangedName ? &unchanged : nullptr;
  // This test comes before the one for a prefix, since the colon after "http" would otherwise be
  // taken for the end of a prefix or a scope.
  if (name.starts_with(u"http:")) return Find(unchanged, alsoUnchanged, search);
  // For "A::Line" the scope is dropped and "Line" is looked up in the format's namespace.
  std::size_t scope = name.find(u"::");
  if (scope != std::u16string_view::npos) {
    return Find(Key(kFormatNamespace, GetFormatHash(), name.substr(scope + 2)), alsoUnchanged, search);
  }
  Namespace* space = Namespace::FindByPrefix(name.substr(0, colon));
  // An unknown prefix isn't an error: the part before the last colon is then taken as the URI
  // itself.
  if (!space) return Find(unchanged, alsoUnchanged, search);
  return Find(Key(space->GetURI().View(), space->GetHash(), name.substr(colon + 1)), alsoUnchanged, search);
}

/// Looks in the format's own namespace first, then in the others from the latest on, and last for any class
/// of that name.
ClassDescriptorImpl* ClassRegistry::FindInAllNamespaces(std::u16string_view name) {
  if (ClassDescriptorImpl* found = Look(Key(kFormatNamespace, GetFormatHash(), name), false)) return found;
  // Index 0 is left out because it is the format's namespace, which was searched just above.
  for (int index = Namespace::GetCount() - 1; index > 0; --index) {
    Namespace* space = Namespace::GetAt(index);
    if (!space) continue;
    if (ClassDescriptorImpl* found = Look(Key(space->GetURI().View(), space->GetHash(), name), false))
      return found;
  }
  // The list may be changed by other threads, so unlike the hash table it needs the lock. This
  // step compares GetName instead of the output name and also returns generic classes, the latest
  // entered first.
  std::lock_guard lock(mutex_);
  auto hasName = [&](ClassDescriptorImpl* known) { return known->GetName().View() == name; };
  auto found = std::find_if(classes_.rbegin(), classes_.rend(), hasName);
  return found == classes_.rend() ? nullptr : *found;
}

ClassDescriptorImpl* ClassRegistry::FindByClass(short value) {
  RegisterAll();
  ClassDescriptorImpl* found = ClassDescriptorImpl::FromValue(value);
  // A class has its value from Create on, before it is registered, and keeps it while hidden. The
  // state keeps both kinds from callers.
  return found && found->state_ == ClassDescriptorImpl::State::kRegistered ? found : nullptr;
}

int ClassRegistry::GetCount() {
  RegisterAll();
  std::lock_guard lock(mutex_);
  // Counts names rather than classes: a class with a former name is in the list twice.
  return static_cast<int>(classes_.size());
}

ClassDescriptorImpl* ClassRegistry::GetAt(int index) {
  RegisterAll();
  std::lock_guard lock(mutex_);
  // An index outside the list gives null. Indexes hold only until a class is entered or leaves, as
  // leaving closes the gap.
  return index >= 0 && index < static_cast<int>(classes_.size()) ? classes_[index] : nullptr;
}

int ClassRegistry::CountFreeValues() {
  RegisterAll();
  int count = 0;
  for (short value = 1; value <= ClassValues::kHighest; ++value) {
    // Described and hidden classes occupy their values too, so they don't count as free.
    if (!ClassValues::Find(value)) ++count;
  }
  return count;
}

std::size_t ClassRegistry::CountFieldsOfDocuments() {
  // The lock keeps the classes from being freed while their fields are counted.
  std::lock_guard lock(mutex_);
  std::size_t count = 0;
  for (short value = 1; value <= highestValue_; ++value) {
    ClassDescriptorImpl const* const known = ClassValues::Find(value);
    if (known && known->IsFromDocument() && !known->IsForeign()) count += known->fields_.size();
  }
  return count;
}

ClassDescriptorImpl* ClassRegistry::Create() {
  RegisterAll();  // so that the format's namespace is the first, without a prefix
  std::lock_guard lock(mutex_);
  for (int tries = 0; tries < ClassValues::kHighest; ++tries) {
    // Runs through 1 to 32760 and starts over: after 5 comes 6, after 32760 comes 1. Value 0 is
    // never given, as it stands for no class, and a freed value is used again only after a full
    // round.
    lastValue_ = lastValue_ % ClassValues::kHighest + 1;
    if (ClassValues::Find(lastValue_)) continue;
    // Never lowered, so loops up to it reach every class that has a value, whatever its state.
    highestValue_ = std::max(highestValue_, lastValue_);
    auto* created = New<ClassDescriptorImpl>(lastValue_);
    // The class can now be found by its value but not by its name. Whoever called Create has to
    // pass it to Register or Free.
    ClassValues::classes[lastValue_].store(created, std::memory_order_release);
    return created;
  }

  String message = "orvaneClass values exhausted: orvaneClass values exhausted.";
  for (ClassDescriptorImpl* known : classes_) {
    message += u'\n';
    message += known->GetName();
  }
  throw Exception(kFailure, message);
}

void ClassRegistry::Free(ClassDescriptorImpl* freed) {
  // The value is cleared first, so that a look-up by value no longer gets the pointer once the
  // object is deleted.
  ClassValues::classes[freed->GetClassValue()] = nullptr;
  delete freed;
}

// A linear search, because hidden classes have left the hash table. Hide puts no generic classes
// in this list.
ClassDescriptorImpl* ClassRegistry::FindHidden(ClassDescriptorImpl const& described) const {
  auto isSame = [&](ClassDescriptorImpl* hidden) { return Key(*hidden) == Key(described); };
  auto found = std::find_if(hidden_.begin(), hidden_.end(), isSame);
  return found == hidden_.end() ? nullptr : *found;
}

ClassDescriptorImpl* ClassRegistry::FindNamesake(ClassDescriptorImpl const& described) const {
  Key const key(described);
  ClassDescriptorImpl* const known = Look(key, false);
  // A generic description may join a class of either kind. One that isn't generic ignores generic
  // namesakes, so both can exist side by side, and Find then prefers the one that isn't generic.
  return !known && described.IsGeneric() ? Look(key, true) : known;
}

// Takes ownership of the description. If a namesake is registered or hidden, that one is updated
// and returned and the description is freed, so its pointer and its value are no longer valid.
ClassDescriptorImpl* ClassRegistry::Register(ClassDescriptorImpl* described) {
  std::lock_guard lock(mutex_);
  ClassDescriptorImpl* known = FindNamesake(*described);
  if (!known && !described->IsGeneric()) {
    known = FindHidden(*described);
    if (known) {
      known->TakeDescription(*described);
      // A hidden class starts over with this one reference, whatever count it was left with.
      known->references_ = 1;
      Show(*known);
    }
  } else if (known) {
    // A description of the same version also counts as newer. An older one changes nothing and
    // just adds a reference.
    if (CompareVersions(described->GetVersion().View(), known->GetVersion().View()) >= 0) {
      // A description from a program or a schema replaces one that was made from a document's elements.
      bool const isFirst = known->IsForeign() && !described->IsForeign();
      isFirst ? known->TakeDescription(*described) : known->TakeFields(*described);
    }
    ++known->references_;
  }
  if (known) {
    Free(described);
    return known;
  }
  Show(*described);
  return described;
}

void ClassRegistry::Rename(ClassDescriptorImpl& renamed, String const& name) {
  std::lock_guard lock(mutex_);
  // Copied before SetName, because the loop needs the old name to find the generic classes and
  // fields that refer to it.
  String const former = renamed.GetQualifiedName();
  renamed.SetName(name);
  String const& current = renamed.GetQualifiedName();
  for (ClassDescriptorImpl* known : classes_) {
    if (!known->IsGeneric()) continue;
    if (known->GetBaseClassName() == former) known->SetBaseClass(current);
    if (known->GetEquivalenceClassName() == former) known->SetEquivalenceClass(current);
    for (FieldDescriptor* field : known->GetOwnFields()) {
      if (field->GetClassName() == former) field->SetClass(current, false);
    }
  }
}

ClassDescriptorImpl* ClassRegistry::Share(ClassDescriptorImpl& shared) {
  ++shared.references_;
  return &shared;
}

// Returns the references that remain. At 0 a class that was never registered is freed and a
// generic one is hidden, while a registered class of another kind stays. The count doesn't go
// below 0.
int ClassRegistry::Release(ClassDescriptorImpl* released) {
  std::lock_guard lock(mutex_);
  if (released->references_ > 0) --released->references_;
  if (released->references_ > 0) return released->references_;
  if (released->state_ == ClassDescriptorImpl::State::kDescribed) {
    Free(released);
  } else if (released->state_ == ClassDescriptorImpl::State::kRegistered && released->IsGeneric()) {
    Hide(*released);
  }
  return 0;
}

/// Calls `visit` with the hash of the class's name, and with that of its former name.
template <class Visit>
void ClassRegistry::VisitNames(ClassDescriptorImpl const& named, Visit visit) {
  // Enter and Leave both come through here, so the hashes agree as long as the names do. If a name
  // changed in between, Remove could miss the entry.
  visit(Key(named).GetHash());
  if (!named.table_ || !named.table_->formerName) return;
  String formerName = named.table_->formerName;
  visit(Key(named.GetNamespace().View(), named.GetOrigin().uriHash, formerName.View()).GetHash());
}

void ClassRegistry::Enter(ClassDescriptorImpl& shown) {
  UseNamespace(shown);
  VisitNames(shown, [&](std::uint32_t hash) {
    if (!names_.Get()->Add(hash, &shown)) {
      // Sized by the present classes: 3000 entries ask for 12064 slots and get 16384. The new
      // table is filled completely before it is set, so that searches without a lock don't meet a
      // half-filled one.
      NameTable larger(2 * classes_.size());
      larger.AddAll(*names_.Get());
      larger.Add(hash, &shown);
      names_.Set(std::move(larger));
    }
    classes_.push_back(&shown);  // callers who go through all classes get it once for each name
  });
  // Raised after the class has been entered, so a ClassLink that sees the new count searches again
  // and can find it.
  ++ClassValues::changes;
  // The flag is cleared in the same step as it is read, so one setting of it makes the classes
  // forget just once.
  if (missesBase_.exchange(false)) ForgetAll();
}

void ClassRegistry::Leave(ClassDescriptorImpl& hidden) {
  VisitNames(hidden, [&](std::uint32_t hash) { names_.Get()->Remove(hash, &hidden); });
  // Removes every entry of the class, including the one for its former name.
  std::erase(classes_, &hidden);
  ReleaseNamespace(hidden);
  ++ClassValues::changes;
}

void ClassRegistry::Show(ClassDescriptorImpl& shown) {
  std::erase(hidden_, &shown);
  shown.state_ = ClassDescriptorImpl::State::kRegistered;
  Enter(shown);
}

void ClassRegistry::Hide(ClassDescriptorImpl& hidden) {
  // Terminate goes through a list that may hold a class twice, once for each name. The second call
  // has to do nothing.
  if (hidden.state_ != ClassDescriptorImpl::State::kRegistered) return;
  // Must come before Leave, which gives back the use taken by Enter. Otherwise the namespace could
  // lose its last use here; Retire gives this one back.
  if (hidden.IsGeneric()) UseNamespace(hidden);  // documents with its objects still declare the namespace
  Leave(hidden);
  hidden.state_ = ClassDescriptorImpl::State::kHidden;
  if (hidden.IsGeneric()) {
    Retire(hidden);
  } else {
    hidden_.push_back(&hidden);
  }
}

void ClassRegistry::Retire(ClassDescriptorImpl& hidden) {
  std::lock_guard lock(mutex_);
  // While objects use the class it can't retire, and a class already in the queue must not be
  // added or release its namespace twice.
  if (hidden.uses_ > 0 || hidden.isRetired_) return;
  hidden.isRetired_ = true;
  ReleaseNamespace(hidden);
  retired_.push_back(&hidden);
  // The 1001st class pushes out the one that has waited longest. That is never the class just
  // added, which is at the back.
  if (retired_.size() <= kRetiredClasses) return;
  ClassDescriptorImpl* oldest = retired_.front();
  retired_.pop_front();
  if (oldest->uses_ == 0) return Free(oldest);
  oldest->isRetired_ = false;  // it has got an object, and retires again when that is gone
  UseNamespace(*oldest);
}

// Goes by values instead of the list of classes, so that hidden classes and those not yet
// registered forget as well. A class without derived ones is done at once.
void ClassRegistry::ForgetBelow(ClassDescriptorImpl const& changed) {
  if (changed.state_ == ClassDescriptorImpl::State::kDescribed || changed.derived_ == 0) return;
  for (short value = 1; value <= highestValue_; ++value) {
    ClassDescriptorImpl* known = ClassValues::Find(value);
    if (known && known != &changed && known->Remembers() && known->IsSubClass(changed.GetClassValue())) {
      known->Forget();
    }
  }
}

void ClassRegistry::ForgetAll() {
  for (short value = 1; value <= highestValue_; ++value) {
    if (ClassDescriptorImpl* known = ClassValues::Find(value)) known->Forget();
  }
}

Result ClassRegistry::Reset() {
  std::lock_guard lock(mutex_);
  // Works on a copy, since Release may hide a class and so erase it from classes_ during the loop.
  // A class that has further references stays registered.
  for (ClassDescriptorImpl* known : VectorOf<ClassDescriptorImpl*>(classes_)) {
    if (known->IsGeneric()) Release(known);
  }
  return Result();
}

// The text is tried as a namespace first. Only if no generic class belongs to it is it looked up
// as the name of a single class.
Result ClassRegistry::Reset(String const& uriOrName) {
  std::lock_guard lock(mutex_);
  bool isNamespace = false;
  for (ClassDescriptorImpl* known : VectorOf<ClassDescriptorImpl*>(classes_)) {
    if (!known->IsGeneric() || known->GetNamespace() != uriOrName) continue;
    Release(known);
    isNamespace = true;
  }
  ClassDescriptorImpl* named = isNamespace ? nullptr : Find(uriOrName);
  if (named && named->IsGeneric()) Release(named);
  return Result();
}

void ClassRegistry::Announce(ModuleNode& module) {
  std::lock_guard lock(mutex_);
  // Puts the module at the head of the list, so the module announced last is registered first.
  module.next_ = std::exchange(modules_, &module);
  ++announced_;
}

void ClassRegistry::Announce(LinkNode&) {
  std::lock_guard lock(mutex_);
  // The node needs no list here, as RegisterPending reaches it from LinkNode::GetHeadNode. The new
  // count shows that there is work to do.
  ++announced_;
}

void ClassRegistry::Withdraw(LinkNode& node) {
  std::lock_guard lock(mutex_);
  // A node that was never registered, or that Terminate has reset, holds no reference to give
  // back.
  if (!node.registered_) return;
  ClassDescriptorImpl& withdrawn = *static_cast<ClassDescriptor*>(node.registered_)->GetImplementation();
  if (--withdrawn.references_ > 0) return;  // another library describes it too
  Hide(withdrawn);
  // The descriptor stays in memory after it is hidden, so it must not keep a function that belongs
  // to the withdrawn node.
  withdrawn.SetMakeFunction(nullptr);
}

void ClassRegistry::RegisterPending() {
  std::lock_guard lock(mutex_);
  if (isRegistering_) return;  // called again, since describing a class looks up others
  // Clears the flag on exceptions too; if it stayed set, no later call would register anything.
  struct Registering {
    bool& flag;
    explicit Registering(bool& flag) : flag(flag) { flag = true; }
    ~Registering() { flag = false; }
  } registering(isRegistering_);

  // Read before the work starts: if describing a class announces more, registered_ ends up
  // different from announced_ and the next call goes on.
  unsigned announced = announced_;
  if (Namespace::GetCount() == 0) RegisterNamespaces();
  for (ModuleNode* module = modules_; module; module = module->next_) {
    if (!module->isPending_) continue;
    RegisterModule(module->table_);
    // Cleared only afterwards, so a module whose registration throws is tried again. The classes
    // it had finished are then skipped by RegisterModule.
    module->isPending_ = false;
  }
  for (LinkNode* node = LinkNode::GetHeadNode(); node; node = node->GetNext()) {
    // Cleared before the call, unlike for modules. Just a lack of memory sets it again; a node
    // that fails with another exception isn't retried.
    if (node->GetKind() != LinkNode::kClass || !std::exchange(node->isPending_, false)) continue;
    try {
      RegisterNode(*node);
    } catch (std::bad_alloc const&) {
      node->isPending_ = true;
      throw;
    }
  }
  registered_ = announced;
}

void ClassRegistry::RegisterNamespaces() {
  // Has to be the first namespace, because FindInAllNamespaces skips index 0. The former URIs are
  // registered with it as their target.
  Namespace* format = Namespace::Register(kFormatNamespace, String());
  for (NamespaceTable const& former : kFormerNamespaces) {
    Namespace::Register(GetURI(former), former.prefix, format);
  }
  Namespace::Register(kInstanceNamespace, u"xsi");
}

void ClassRegistry::RegisterModule(ModuleTable const& module) {
  std::shared_ptr<ClassOrigin const> origin;
  for (ClassTable const& table : module.classes) {
    // A class that `Terminate` hid comes back as it was.
    ClassDescriptorImpl* shown = ClassDescriptorImpl::FromValue(*table.classValue);
    // The stored value counts only if its class was described by this very table.
    if (shown && shown->table_ == &table) {
      if (shown->state_ == ClassDescriptorImpl::State::kHidden) Show(*shown);
      continue;
    }
    // Made when the first new class needs it and then shared by the module's classes. A module
    // whose classes all come back from hiding needs none.
    if (!origin) origin = ClassOrigin::Make(module);
    ClassDescriptorImpl* described = Create();
    described->Describe(table, origin);
    *table.classValue = Register(described)->GetClassValue();
    // Both variables get the value of the class that Register returned, which may be an older
    // namesake.
    if (table.formerClassValue) *table.formerClassValue = *table.classValue;
  }
}

void ClassRegistry::RegisterNode(LinkNode& node) {
  auto const free = [this](ClassDescriptorImpl* described) { Free(described); };
  // Gives the class and its value back through Free if the node declines or throws. After
  // release() Register owns it.
  std::unique_ptr<ClassDescriptorImpl, decltype(free)> described(Create(), free);
  ClassRegistrationRecord record = {1, described->GetDescriptor(), nullptr};
  if (!node.Call(&record)) return;
  ClassDescriptorImpl* registered = Register(described.release());
  // From here on only the returned class may be used, since Register may have freed the one that
  // the node described.
  if (record.m_pClassId) *record.m_pClassId = registered->GetClassValue();
  if (registered->formerValue_) *registered->formerValue_ = registered->GetClassValue();
  node.SetObject(registered->GetDescriptor());
}

void ClassRegistry::Terminate() {
  std::lock_guard lock(mutex_);
  // A copy again, since Hide erases from classes_. Generic classes retire; the others go to
  // hidden_, where RegisterModule or Register finds them later.
  for (ClassDescriptorImpl* known : VectorOf<ClassDescriptorImpl*>(classes_)) Hide(*known);
  for (ModuleNode* module = modules_; module; module = module->next_) module->isPending_ = true;
  for (LinkNode* node = LinkNode::GetHeadNode(); node; node = node->GetNext()) {
    if (node->GetKind() != LinkNode::kClass) continue;
    node->isPending_ = true;
    // The node's references ended with hiding, so a later Withdraw must find nothing to give back.
    node->registered_ = nullptr;
  }
  // Any count other than announced_ would do: it makes the next look-up register everything again.
  registered_ = announced_ - 1;
}

}  // namespace orvane_api
