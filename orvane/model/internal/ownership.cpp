/*
 * Ties objects to their owners, unties them, and keeps the ids of each tree in step. `Attach`
 * takes an object without an owner, settles id conflicts if asked to, puts it in a field, sets its
 * owner and merges its ids into the table of the new root. `Detach` goes the other way and gathers
 * the ids below the object in a table of its own, while `Withdraw` only takes them out of the old
 * one. The table hangs on the root, so ids have to move whenever the root changes.
 */
#include "orvane/model/internal/ownership.h"

#include <unordered_map>
#include <utility>

#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/root_finder.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/tree_walker.h"

namespace orvane_api {

namespace {

StoredId GetId(Object const* object) { return ObjectAccessGuard(object)->GetStoredId(); }

IdTable* GetIdTable(Object const* root) {
  return static_cast<IdTable*>(ObjectAccessGuard(root)->GetExtension(ClassData::kIdTable));
}

String const& GetClassName(Object const* object) {
  ClassDescriptorImpl* objectClass = ObjectAccessGuard(object)->GetClass();
  return objectClass ? objectClass->GetName() : String::EmptyString();
}

void NotifyOfRoot(Object* object) {
  if (auto changeRoot = GetJavaServices().changeRoot) changeRoot(object);
}

// --- Fields ---

bool IsFull(ClassData const& owner, FieldDescriptor const* field) {
  // Only a field for a single child can be full; the other kinds take further children without
  // limit here.
  if (field->GetStorage() != Storage::kElement) return false;
  FieldData const* value = owner.FindValue(field);
  return value && value->HasValue() && !value->GetElements().IsEmpty();
}

bool IsOfFieldClass(ClassData& child, FieldDescriptor* field) {
  ClassDescriptorImpl* childClass = child.GetClass();
  // A known class may also be derived from the field's class. A child without a class has only its
  // class value, which must then be the very same.
  return childClass ? childClass->IsSubClass(field->GetClassValue())
                    : child.GetClassValue() == field->GetClassValue();
}

/// The first field that takes the child. Without a name, a field for any element that comes behind it is
/// preferred. Null when there is none.
FieldDescriptor* ChooseField(ClassData& owner, ClassData& child, String const& name) {
  ClassDescriptorImpl* ownerClass = owner.GetClass();
  if (!ownerClass) return nullptr;
  // A name that a field has means that field alone; others are compared leniently.
  FieldDescriptor* named = name.IsEmpty() ? nullptr : ownerClass->FindField(name.View(), kElements);
  bool isExact = named && named->GetName() == name;
  auto hasName = [&](FieldDescriptor* field) {
    if (name.IsEmpty()) return true;
    return isExact ? field->GetName() == name : field->MatchesName(name.View(), kElements);
  };

  FieldDescriptor* chosen = nullptr;
  bool isFound = false;
  // For the fields "point" and then an unnamed one, a child without a name gets "point" first and
  // then the unnamed field in its place. With the name "point" it stays there. In the opposite
  // order the unnamed field is only a fallback, which a later match by name replaces. Full fields
  // are passed over if they have a name.
  for (FieldDescriptor* field : ownerClass->GetAllFields()) {
    if (!field->IsElement()) continue;
    if (field->GetName().IsEmpty()) {
      if (!isFound || name.IsEmpty()) chosen = field;
    } else if (!isFound && hasName(field) && IsOfFieldClass(child, field) && !IsFull(owner, field)) {
      chosen = field;
      isFound = true;
    }
  }
  return chosen;
}

/// Puts a child where the field's value is kept. A child that was there is destroyed.
bool Store(ClassData& owner, FieldDescriptor* field, Object* child) {
  if (field->GetStorage() == Storage::kElement && IsFull(owner, field)) {
    delete owner.FindValue(field)->GetElements().GetFirst();
  }
  // Fetched only after the deletion, as that may have changed the owner's values.
  FieldData* value = owner.GetOrAddValue(field);
  if (!value) return false;
  value->UseElements().Append(child);
  return true;
}

/// Takes a child out of the field that holds it.
bool TakeOut(ClassData& owner, Object* child, String const& field) {
  for (FieldData& value : owner.GetValues()) {
    if (!value.HoldsElements()) continue;
    String const& name = value.GetField()->GetName();
    // An unnamed field is searched whatever name was asked for, because its children can have any
    // name. An empty `field` searches them all.
    if (!field.IsEmpty() && !name.IsEmpty() && !(name == field)) continue;
    if (!value.UseElements().Remove(child)) continue;
    // The last child is gone, so the field goes back to having no value instead of keeping an
    // empty list.
    if (value.GetElements().IsEmpty()) value.Clear();
    return true;
  }
  return false;
}

/// Cuts the tie between an object and its owner; false when the object isn't in the field of that name.
bool Leave(Object* object, String const& field) {
  // The object must have an owner. Taking it out of the field comes first, so that a failure
  // leaves the owner, the element name and the known roots as they were.
  ObjectAccessGuard store(object), owner(store->GetOwner());
  if (!TakeOut(*owner, object, field)) return false;
  owner->MarkRootChanged();
  ForgetRoots();
  store->SetOwner(nullptr);
  store->SetElementName(ElementName::kUnset);
  return true;
}

// --- Ids ---

/// Takes the ids of an object that has left and of all below it out of the table of its former root.
template <class Function>
void TakeIds(Object* formerRoot, Object* object, Function function) {
  IdTable* ids = GetIdTable(formerRoot);
  // Without a table at most the former root itself had an id, so there is nothing to take out.
  if (!ids) return;
  ForEachInTree(object, [&](Object* member) {
    StoredId id = GetId(member);
    if (id.IsEmpty()) return;
    ids->Remove(id, member);
    function(id, member);
  });
}

/// Enters the ids of a tree that has just got a new root.
void JoinIds(Object* child, Object* root) {
  ObjectAccessGuard store(child);
  IdTable* ids = GetIdTable(child);
  if (!ids) {
    // Without a table the child's own id is the only one in its tree.
    if (!store->GetStoredId().IsEmpty()) UseIdTable(root).Insert(store->GetStoredId(), child);
    return;
  }
  // The child is no longer a root, so it gives up its table before that is handed on or merged.
  store->SetExtension(ClassData::kIdTable, nullptr);
  // The table can be handed over whole only if the new root has neither a table nor an id. An id
  // of its own would be missing from the table, since it is entered only when `UseIdTable` makes
  // one.
  if (!GetIdTable(root) && GetId(root).IsEmpty()) {
    ObjectAccessGuard(root)->SetExtension(ClassData::kIdTable, ids);
    return;
  }
  UseIdTable(root).Absorb(*ids);
  delete ids;
}

/// Gives an object that should have an id, but doesn't, the next free one.
void CompleteId(Object* object, Object* root) {
  ObjectAccessGuard store(object);
  ClassDescriptorImpl* objectClass = store->GetClass();
  if (!objectClass || !objectClass->IsIdObject() || objectClass->IsDocumentBase()) return;
  // An id that was never set stays unset; only one that is set but empty is replaced. This has to
  // follow `JoinIds`, so that the number is also free among the ids that the child brought along.
  if (store->GetStoredId().IsEmpty() && !store->GetStoredId().IsUnset()) GenerateId(object, root);
}

/// Whether some object of one tree has an id that the other tree has too.
bool HaveCommonId(Object* a, Object* b) {
  auto getSize = [](Object* root) { return GetIdTable(root) ? GetIdTable(root)->GetSize() : 1; };
  // The smaller tree is tested against the larger one, which gives the same answer with fewer
  // lookups. A root without a table counts as one object.
  if (getSize(a) > getSize(b)) std::swap(a, b);
  ObjectAccessGuard other(b);
  auto isCommon = [&](Object* object) { return !GetId(object).IsEmpty() && other->ResolveId(GetId(object)); };
  IdTable* ids = GetIdTable(a);
  return ids ? ids->Any(isCommon) : isCommon(a);
}

std::uint32_t GetHighestNumber(Object* root) {
  if (IdTable* ids = GetIdTable(root)) return ids->GetHighestNumber();
  StoredId id = GetId(root);
  return id.IsNumber() ? id.GetNumber() : 0;
}

struct IdHash {
  // Ids that `SameId` takes for equal must have the same hash, or the map would miss them.
  std::size_t operator()(StoredId id) const { return id.Hash(); }
};
struct SameId {
  bool operator()(StoredId a, StoredId b) const { return a.Equals(b); }
};
using IdChanges = std::unordered_map<StoredId, StoredId, IdHash, SameId>;

/// Rewrites the references by id and within the document ("#id5") that an object holds.
void ReplaceReferences(Object* object, IdChanges const& changes) {
  ObjectAccessGuard store(object);
  for (FieldData& value : store->GetValues()) {
    if (!value.HasValue()) continue;
    Storage storage = value.GetStorage();
    if (storage == Storage::kIdRef || storage == Storage::kIdRefs) {
      for (StoredId& id : value.EditIds()) {
        // A link stands for its object's current id and so follows the change without help.
        auto change = id.IsLink() ? changes.end() : changes.find(id);
        if (change == changes.end()) continue;
        id.Release();
        id = change->second.Share();
      }
    } else if (storage == Storage::kUri || storage == Storage::kUris) {
      for (ExternalRep* reference : value.GetURIs()) {
        String text = reference->GetString();
        if (text.IsEmpty() || text.View()[0] != u'#') continue;
        StoredId id = StoredId::FromUTF16(text.View().substr(1));
        auto change = changes.find(id);
        // This id was made only for the lookup. The iterator points into the map and stays valid.
        id.Release();
        if (change == changes.end()) continue;
        // A target of that id in another tree keeps its id.
        Object* target = reference->GetObject();
        // Works because `ResolveIdConflicts` has already given the objects their new ids: if id5
        // became id12, a target in this tree now has id12, and "#id5" becomes "#id12". A reference
        // that doesn't resolve is rewritten too.
        if (target && !GetId(target).Equals(change->second)) continue;
        reference->SetString("#" + change->second.ToString(), false);
      }
    }
  }
}

}  // namespace

// The child must be a root. If it is the owner's own root, the owner lies below it and the tie
// would close a circle. The checks, the id conflicts and the choice of a field come before the
// owner is set, so a child that is refused still has no owner. With `Misfit::kWarning` a misfit is
// reported as a warning, but the child isn't attached either.
Result Attach(Object* child, Object* owner, FieldKey key, Misfit misfit, bool resolveIds) {
  ObjectAccessGuard childStore(child), ownerStore(owner);
  Object* root = ownerStore->GetRoot();
  if (child == owner || child == root) return Result(2, "Cannot set the owner to be this Object.");
  if (childStore->GetOwner()) return Result(2, "Object already has owner");
  if (resolveIds) {
    Result resolved = ResolveIdConflicts(child, owner, 0);
    if (resolved.HasError()) return resolved;
  }

  FieldDescriptor* field = key.GetField();
  if (!field) {
    field = ChooseField(*ownerStore, *childStore, key.GetName());
  } else if (misfit != Misfit::kReplace && IsFull(*ownerStore, field)) {
    field = nullptr;
  }
  if (!field || !Store(*ownerStore, field, child)) {
    return Result(2, misfit == Misfit::kWarning ? ErrorSeverity::Warning : ErrorSeverity::Error,
                  "Cannot add child of type: " + GetClassName(child) +
                      " to parent of type: " + GetClassName(owner) + ".");
  }

  childStore->SetOwner(owner);
  // The name depended on the former field, so it is chosen anew for this one.
  childStore->SetElementName(ElementName::kUnset);
  JoinIds(child, root);
  CompleteId(child, root);
  ownerStore->MarkRootChanged();
  NotifyOfRoot(child);
  return Result();
}

// A lean form of `Attach`: it doesn't look for conflicts, mark the root as changed or send a
// notification. Only the child's own id is entered in `ids`, so ids below it are left to the
// caller. On false the child has not been tied to the owner.
bool AppendChild(Object* child, Object* owner, FieldDescriptor* field, IdTable& ids) {
  ObjectAccessGuard childStore(child), ownerStore(owner);
  FieldData* value = ownerStore->GetOrAddValue(field);
  if (!value) return false;
  ElementList& children = value->UseElements();
  if (value->GetStorage() == Storage::kElement && !children.IsEmpty()) return false;
  children.Append(child);
  childStore->SetOwner(owner);
  StoredId id = childStore->GetStoredId();
  if (!id.IsEmpty()) ids.Insert(id, child);
  return true;
}

Result Detach(Object* object, String const& field) {
  Object* owner = ObjectAccessGuard(object)->GetOwner();
  if (!owner) return Result();
  // Found before the tie is cut, since afterwards the way up from the object no longer leads
  // there.
  Object* root = ObjectAccessGuard(owner)->GetRoot();
  if (!Leave(object, field)) {
    return Result(
        2, "Cannot find child of type " + GetClassName(object) + " in parent of type " + GetClassName(owner));
  }
  TakeIds(root, object, [&](StoredId id, Object* member) {
    // The object is skipped because `UseIdTable` enters the id of a new root itself when it makes
    // the table. If nothing below has an id, no table is made at all.
    if (member != object) UseIdTable(object).Insert(id, member);
  });
  NotifyOfRoot(object);
  return Result();
}

// Expects an object with an owner. The ids leave the old table without going into a new one, and
// nobody is notified of a new root.
void Withdraw(Object* object) {
  Object* root = ObjectAccessGuard(object)->GetRoot();
  Leave(object, String());
  TakeIds(root, object, [](StoredId, Object*) {});
}

IdTable& UseIdTable(Object* root) {
  if (IdTable* ids = GetIdTable(root)) return *ids;
  auto* ids = new IdTable;
  ObjectAccessGuard store(root);
  store->SetExtension(ClassData::kIdTable, ids);
  // The root's own id needs no table as long as it is the only one.
  if (!store->GetStoredId().IsEmpty()) ids->Insert(store->GetStoredId(), root);
  return *ids;
}

// The number is marked as generated, which lets `ResolveIdConflicts` replace it later even in mode
// 0.
void GenerateId(Object* object, Object* root) {
  std::uint32_t number = UseIdTable(root).TakeFreeNumber();
  ObjectAccessGuard(object)->SetId(StoredId::FromNumber(number, true));
}

Result ResolveIdConflicts(Object* root, Object* other, int mode) {
  if (ObjectAccessGuard(root)->GetOwner()) return Result(2, "Object is not a root");
  Object* otherRoot = ObjectAccessGuard(other)->GetRoot();
  if (root == otherRoot || !HaveCommonId(root, otherRoot)) return Result();

  Result result;
  std::vector<Object*> conflicting;
  TreeWalker walker;
  for (Object* object = root; object; object = walker.Next()) {
    walker.Enter(object);
    StoredId id = GetId(object);
    if (id.IsEmpty() || !ObjectAccessGuard(otherRoot)->ResolveId(id)) continue;
    // Mode 0 may change generated ids only. One that was given explicitly ends the search with an
    // error, while any other mode collects it too.
    if (!mode && !id.IsGenerated()) {
      result.AddError(2, "Element with id " + id.ToString() + " conflicts with id in parent");
      break;
    }
    conflicting.push_back(object);
  }

  IdTable& ids = UseIdTable(root);
  // New numbers must be free in both trees. The table knows only its own, so it is told the other
  // tree's highest number, and the loop below still asks the other tree about each candidate.
  ids.RaiseHighestNumber(GetHighestNumber(otherRoot));
  auto takeFreeId = [&](bool isGenerated) {
    StoredId id;
    do {
      id = StoredId::FromNumber(ids.TakeFreeNumber(), isGenerated);
    } while (ObjectAccessGuard(otherRoot)->ResolveId(id));
    return id;
  };
  IdChanges changes;
  for (Object* object : conflicting) {
    ObjectAccessGuard store(object);
    // `SetId` replaces the stored id, so a share of the old one is kept as the key for the
    // references.
    StoredId id = store->GetStoredId().Share();
    store->SetId(takeFreeId(id.IsGenerated()));
    // If two objects had the same old id, references go to the first one's new id, and the second
    // share is released at once. The new id in the map is not shared: it is borrowed from the
    // object.
    if (!changes.try_emplace(id, store->GetStoredId()).second) id.Release();
  }
  // Done in one pass after all ids are set, since `ReplaceReferences` compares the targets'
  // current ids with the new ones.
  if (!changes.empty()) ForEachInTree(root, [&](Object* object) { ReplaceReferences(object, changes); });
  // Gives back the shares held as keys. The map must not be searched after this.
  for (auto& [id, replacement] : changes) id.Release();
  return result;
}

}  // namespace orvane_api
