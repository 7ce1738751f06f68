/*
 * Links objects to owners and unlinks them, keeping the owner's fields, the child's link to its
 * owner, the ids of the tree and the observers of the root in step. Attaching first rules out
 * cycles, second owners and conflicting ids, then chooses a field, stores the child, and merges
 * its ids into those of the new root. Detaching splits off the ids while the object still belongs
 * to the tree, and only then takes it out of its field.
 */
#include "orvane/model/internal/trees/ownership.h"

#include "orvane/core/internal/codes.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/objects/tree_observer.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/trees/tree_ids.h"

namespace orvane_api {

namespace {

String const& GetClassName(Object const* object) {
  ClassDescriptorImpl* objectClass = ObjectAccessGuard(object)->GetClass();
  return objectClass ? objectClass->GetName() : String::EmptyString();
}

// --- Fields ---

bool IsFull(ClassData const& owner, FieldDescriptor const* field) {
  // Only a field for a single child can be full; a list takes further children.
  if (field->GetValueForm() != ValueForm::kElement) return false;
  FieldData const* value = owner.FindValue(field);
  return value && value->HasValue() && !value->GetElements().IsEmpty();
}

// Subclasses are accepted only if the child has a class descriptor. Without one, the class values
// must be equal.
bool IsOfFieldClass(ClassData& child, FieldDescriptor* field) {
  ClassDescriptorImpl* childClass = child.GetClass();
  return childClass ? childClass->IsSubClass(field->GetClassValue())
                    : child.GetClassValue() == field->GetClassValue();
}

/// The first field that takes the child; null when there is none. Without a name, a field for any element is
/// preferred if it comes later. Unknown elements go to the stray field, as in a load.
FieldDescriptor* ChooseField(ClassData& owner, ClassData& child, String const& name) {
  ClassDescriptorImpl* ownerClass = owner.GetClass();
  if (!ownerClass) return nullptr;
  // If a field has exactly this name, only that field is meant. Otherwise, names are compared leniently.
  FieldDescriptor* named = name.IsEmpty() ? nullptr : ownerClass->FindField(name.View(), kElements);
  bool isExact = named && named->GetName() == name;
  auto hasName = [&](FieldDescriptor* field) {
    if (name.IsEmpty()) return true;
    return isExact ? field->GetName() == name : field->MatchesName(name.View(), kElements);
  };

  FieldDescriptor* chosen = nullptr;
  bool isFound = false;
  for (FieldDescriptor* field : ownerClass->GetAllFields()) {
    if (!field->IsElement()) continue;
    // A nameless field takes any element. It is the fallback until a field fits, and without a
    // name it also displaces one that fitted earlier. With the fields Tool, nameless, Item and no
    // name given, a tool that is also an item ends in the nameless field: `isFound` then keeps
    // Item from being chosen. A plain item passes from the nameless field to Item.
    if (field->GetName().IsEmpty()) {
      if (!isFound || name.IsEmpty()) chosen = field;
    } else if (!isFound && hasName(field) && IsOfFieldClass(child, field) && !IsFull(owner, field)) {
      chosen = field;
      isFound = true;
    }
  }
  // Asked last, so a field for any element wins over the stray field. A child that was given a
  // name doesn't get there.
  ClassDescriptorImpl const* const childClass = child.GetClass();
  bool const isStray = !chosen && name.IsEmpty() && childClass && childClass->IsForeign();
  return isStray ? ownerClass->GetStrayField() : chosen;
}

/// Adds a child to a field. If the field is for a single child, deletes the former one.
bool Store(ClassData& owner, FieldDescriptor* field, Object* child) {
  // The destructor of the former child takes it out of the field, which clears the emptied value.
  // So the value is fetched only afterwards.
  if (field->GetValueForm() == ValueForm::kElement && IsFull(owner, field)) {
    delete owner.FindValue(field)->GetElements().GetFirst();
  }
  FieldData* value = owner.GetOrAddValue(field);
  if (!value) return false;
  value->UseElements().Append(child);
  return true;
}

/// Removes a child from the field that holds it.
void TakeOut(ClassData& owner, Object* child) {
  for (FieldData& value : owner.GetValues()) {
    // `Remove` returns false when the list lacks the child, and the search goes on. An emptied
    // value is cleared, so that no empty list remains.
    if (!value.HoldsElements() || !value.UseElements().Remove(child)) continue;
    if (value.GetElements().IsEmpty()) value.Clear();
    return;
  }
}

}  // namespace

Result HasNoPlaceFor(Object const* child, Object const* owner, ErrorSeverity severity) {
  return Result(kFailure, severity,
                "Cannot add child of type: " + GetClassName(child) +
                    " to parent of type: " + GetClassName(owner) + ".");
}

Result Attach(Object* child, Object* owner, FieldKey key, Misfit misfit, bool resolveIds) {
  ObjectAccessGuard childStore(child), ownerStore(owner);
  Object* root = ownerStore->GetRoot();
  // If the child is the owner's root, the owner lies below it, and attaching would close a cycle.
  // An ancestor further down has an owner itself and fails the next check.
  if (child == owner || child == root) return Result(kFailure, "Cannot set the owner to be this Object.");
  if (childStore->GetOwner()) return Result(kFailure, "Object already has owner");
  if (resolveIds) {
    Result resolved = ResolveIdConflicts(child, owner, 0);
    if (resolved.HasError()) return resolved;
  }

  FieldDescriptor* field = key.GetField();
  // `ChooseField` already passes over full fields that have a name. A field that the caller gives
  // is checked here, except with `kReplace`, where `Store` deletes the child in it.
  if (!field) {
    field = ChooseField(*ownerStore, *childStore, key.GetName());
  } else if (misfit != Misfit::kReplace && IsFull(*ownerStore, field)) {
    field = nullptr;
  }
  // What can fail to allocate comes first: nothing may fail once the child is stored.
  if (field) {
    PrepareToJoinIds(child, root);
    JoinLoadedDocuments(child, root);
  }
  if (!field || !Store(*ownerStore, field, child)) {
    return HasNoPlaceFor(child, owner,
                         misfit == Misfit::kWarning ? ErrorSeverity::Warning : ErrorSeverity::Error);
  }

  if (childStore->GetObservers()) childStore->DeleteObservers();
  childStore->SetOwner(owner);
  childStore->SetElementName(ElementName::kUnset);
  // The ids of the child's tree join first, so the root's table already has them when `EnsureId`
  // looks after the child's own.
  JoinIds(child, root);
  EnsureId(child, root);
  ObjectAccessGuard(root)->MarkRootChanged();
  ObjectAccessGuard(root)->TellObservers(&TreeObserver::Join, child);
  GetJavaServices().onRootChange(child, child);
  return Result();
}

// Does without the checks and notices of `Attach`: it looks for no cycle, former owner or
// conflicting id, and tells no observer. The caller must pass a free child. An id that the child
// has is entered, but a missing one isn't made.
bool AppendChild(Object* child, Object* owner, FieldDescriptor* field, IdTable& ids) {
  ObjectAccessGuard childStore(child), ownerStore(owner);
  FieldData* value = ownerStore->GetOrAddValue(field);
  if (!value) return false;
  ElementList& children = value->UseElements();
  if (value->GetValueForm() == ValueForm::kElement && !children.IsEmpty()) return false;
  children.Append(child);
  childStore->SetOwner(owner);
  StoredId id = childStore->GetStoredId();
  if (!id.IsEmpty()) ids.Insert(id, child);
  return true;
}

// An object without owner counts as detached, whatever field is named. A nameless field matches
// any name; otherwise the name must be exactly that of the field.
Result Detach(Object* object, String const& field) {
  Object* owner = ObjectAccessGuard(object)->GetOwner();
  if (!owner) return Result();
  FieldDescriptor const* const holder = FindFieldOf(owner, object);
  bool const isMeant =
      holder && (field.IsEmpty() || holder->GetName().IsEmpty() || holder->GetName() == field);
  if (!isMeant) {
    return Result(kFailure, "Cannot find child of type " + GetClassName(object) + " in parent of type " +
                                GetClassName(owner));
  }
  // The root must be found and the ids split before `RemoveFromOwner`, which cuts the link that
  // leads to the root.
  Object* root = ObjectAccessGuard(owner)->GetRoot();
  SplitIds(object, root);
  RemoveFromOwner(object);
  ObjectAccessGuard(root)->TellObservers(&TreeObserver::LeadTo, object);
  HoldTargets(object);
  GetJavaServices().onRootChange(object, root);
  return Result();
}

// The object must have an owner. Observers are told while the object is still in its field and the
// way up to the root still exists.
void RemoveFromOwner(Object* object) {
  ObjectAccessGuard store(object), owner(store->GetOwner());
  ObjectAccessGuard(owner->GetRoot())->TellObservers(&TreeObserver::Leave, object);
  if (SavedCopies* const copies = GetSavedCopies(owner->GetRoot())) copies->NoteLoss();
  TakeOut(*owner, object);
  owner->MarkRootChanged();
  store->SetOwner(nullptr);
  store->SetElementName(ElementName::kUnset);
}

}  // namespace orvane_api
