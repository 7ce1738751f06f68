/*
 * Keeps the id tables right when trees are joined or split, and gives new ids where two trees use
 * the same one. A tree without a table can have at most the id of its root, so most functions
 * treat that case apart. `ResolveIdConflicts` works on two trees that are still separate, and does
 * nothing once they share a root. `PrepareToJoinIds` has to come before `JoinIds` and `EnsureId`,
 * because it gets the memory that they use.
 */
#include "orvane/model/internal/trees/tree_ids.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "orvane/core/containers.h"
#include "orvane/core/internal/codes.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {

namespace {

IdTable* GetIdTable(Object const* root) { return ObjectAccessGuard(root)->GetIdTable(); }

/// Whether an object has no id although its class needs one.
bool NeedsId(Object* object) {
  ObjectAccessGuard store(object);
  ClassDescriptorImpl* objectClass = store->GetClass();
  // A document base gets no id, even if its class is one with ids.
  if (!objectClass || !objectClass->IsIdObject() || objectClass->IsDocumentBase()) return false;
  return store->GetStoredId().IsEmpty() && !store->GetStoredId().IsUnset();
}

/// Whether some object of one tree has an id that the other tree has too.
bool HaveCommonId(Object* a, Object* b) {
  // A tree without a table counts as 1, for the id that its root may have.
  auto getSize = [](Object* root) { return GetIdTable(root) ? GetIdTable(root)->GetSize() : std::size_t{1}; };
  // Goes through the smaller tree and looks up in the larger one: with 3 and 5,000 ids, that takes
  // at most 3 lookups.
  if (getSize(a) > getSize(b)) std::swap(a, b);
  ObjectAccessGuard other(b);
  auto isCommon = [&](Object* object) {
    ObjectAccessGuard const store(object);
    return !store->GetStoredId().IsEmpty() && other->ResolveId(store->GetStoredId());
  };
  IdTable* ids = GetIdTable(a);
  return ids ? ids->Any(isCommon) : isCommon(a);
}

// Without a table, only the root's own id can be a number; 0 means that there is none.
std::uint32_t GetHighestNumber(Object* root) {
  if (IdTable* ids = GetIdTable(root)) return ids->GetHighestNumber();
  ObjectAccessGuard const store(root);
  StoredId const id = store->GetStoredId();
  return id.IsNumber() ? id.GetNumber() : 0;
}

/// Maps former ids to new ones. It shares the former ids, so that they stay valid.
class IdChanges {
 public:
  IdChanges() = default;
  // The destructor releases each former id once, so a copy would release them a second time.
  IdChanges(IdChanges const&) = delete;
  IdChanges& operator=(IdChanges const&) = delete;
  ~IdChanges() {
    for (auto const& [former, id] : ids_) former.Release();
  }

  /// The first change of an id counts.
  void Add(StoredId former, StoredId id) {
    // Shares only an id that was really inserted. If the same id is added twice, there is one
    // entry, one share and one release.
    if (ids_.try_emplace(former, id).second) former.Share();
  }
  /// The new id, or unset if the id stays. A link to an object needs no change.
  StoredId Find(StoredId id) const {
    auto const change = id.GetObject() ? ids_.end() : ids_.find(id);
    return change == ids_.end() ? StoredId() : change->second;
  }

 private:
  struct Hash {
    std::size_t operator()(StoredId id) const { return id.Hash(); }
  };
  struct IsSame {
    bool operator()(StoredId a, StoredId b) const { return a.Equals(b); }
  };
  HashMapOf<StoredId, StoredId, Hash, IsSame> ids_;
};

/// Whether an object has references within the document that name a changed id.
bool NamesChanged(Object* object, IdChanges const& changes) {
  ObjectAccessGuard const store(object);
  auto const isChanged = [&](StoredId id) { return !changes.Find(id).IsUnset(); };
  return std::ranges::any_of(store->GetValues(), [&](FieldData const& value) {
    if (value.HoldsIds()) return std::ranges::any_of(value.GetIds(), isChanged);
    return value.HoldsURIs() && std::ranges::any_of(value.GetURIs(), [&](ExternalRep const* reference) {
             return isChanged(reference->GetFragment(object));
           });
  });
}

void ReplaceId(StoredId& id, IdChanges const& changes) {
  StoredId const changed = changes.Find(id);
  if (!changed.IsUnset()) id.Replace(changed);
}

void ReplaceFragment(Object const* owner, ExternalRep& reference, IdChanges const& changes) {
  StoredId const changed = changes.Find(reference.GetFragment(owner));
  if (changed.IsUnset()) return;
  // If the target is in another tree, it keeps its id, and so does the reference.
  Object* target = reference.GetObject();
  // Objects with a conflict already have their new ids here, so a target in this tree has the id
  // `changed`. Without a target there is nothing to compare, and the fragment is taken to mean
  // this tree.
  if (!target || ObjectAccessGuard(target)->GetStoredId().Equals(changed)) reference.SetFragment(changed);
}

void ReplaceReferences(Object* object, IdChanges const& changes) {
  ObjectAccessGuard store(object);
  for (FieldData& value : store->GetValues()) {
    if (value.HoldsIds()) {
      for (StoredId& id : value.EditIds()) ReplaceId(id, changes);
    } else if (value.HoldsURIs()) {
      for (ExternalRep* reference : value.GetURIs()) ReplaceFragment(object, *reference, changes);
    }
  }
  store->MarkRootChanged();
}

}  // namespace

void PrepareToJoinIds(Object* child, Object* root) {
  if (IdTable* ids = GetIdTable(child)) {
    // Makes room for all ids of the child's tree at once.
    UseIdTable(root).PrepareToAbsorb(*ids);
  } else if (!ObjectAccessGuard(child)->GetStoredId().IsEmpty() || NeedsId(child)) {
    // One place is enough for the id that the child has or that `EnsureId` will generate. If there
    // is neither, no table is requested for the root.
    UseIdTable(root).PrepareToInsert();
  }
}

void JoinIds(Object* child, Object* root) {
  ObjectAccessGuard store(child);
  IdTable* ids = GetIdTable(child);
  if (!ids) {
    // Without a table, the child's own id is the only one that can move.
    if (!store->GetStoredId().IsEmpty()) UseIdTable(root).Insert(store->GetStoredId(), child);
    return;
  }
  UseIdTable(root).Absorb(*ids);
  // Detaches the table before it is deleted, so that the child doesn't keep a pointer to freed
  // memory.
  store->SetExtension(ClassData::kIdTable, nullptr);
  delete ids;
}

void SplitIds(Object* object, Object* root) {
  // Without a table, no object but the root has an id, so there is nothing to split off.
  if (!GetIdTable(root)) return;
  VectorOf<Object*> named;
  std::unique_ptr<IdTable> ids;
  std::uint32_t highestNamed = 0;
  ForEachInTree(object, [&](Object* member) {
    ObjectAccessGuard const store(member);
    // Comes before the test for an id, so that members without one count for the highest number
    // too.
    highestNamed = std::max(highestNamed, GetHighestNamed(*store));
    if (store->GetStoredId().IsEmpty()) return;
    // The table is made for the first member below `object` that has an id. If only `object` has
    // one, it needs no table as a root.
    if (!ids && member != object) ids = MakeIdTable(object);
    if (ids) ids->Insert(store->GetStoredId(), member);
    named.push_back(member);
  });
  if (ids) {
    ids->RaiseHighestNumber(highestNamed);
    ObjectAccessGuard(object)->AddExtension(ClassData::kIdTable, std::move(ids));
  }
  ObjectAccessGuard const former(root);
  // The members leave the old table last. If memory runs out while the new one is built, the old
  // one still has all entries.
  for (Object* member : named) ObjectAccessGuard(member)->LeaveIds(*former);
}

void EnsureId(Object* object, Object* root) {
  if (NeedsId(object)) GenerateId(object, root);
}

Result ResolveIdConflicts(Object* root, Object* other, int mode) {
  if (ObjectAccessGuard(root)->GetOwner()) return Result(kFailure, "Object is not a root");
  Object* otherRoot = ObjectAccessGuard(other)->GetRoot();
  // In the usual case without common ids, this ends the work before any table or id is touched.
  if (root == otherRoot || !HaveCommonId(root, otherRoot)) return Result();

  Result result;
  VectorOf<Object*> conflicting;
  TreeWalker walker;
  for (Object* object = root; object; object = walker.Next()) {
    walker.Enter(object);
    ObjectAccessGuard const store(object);
    StoredId const id = store->GetStoredId();
    if (id.IsEmpty() || !ObjectAccessGuard(otherRoot)->ResolveId(id)) continue;
    // With `mode` 0, the first conflicting id that isn't generated ends the search with an error.
    // With other modes, it is collected like a generated one.
    if (!mode && !id.IsGenerated()) {
      result.AddError(kFailure, "Element with id " + id.ToString() + " conflicts with id in parent");
      break;
    }
    conflicting.push_back(object);
  }

  IdTable& ids = UseIdTable(root);
  ids.PrepareToInsert();
  // If the highest number is 4 here and 9 in the other tree, this avoids trying numbers that the
  // other tree probably uses.
  ids.RaiseHighestNumber(GetHighestNumber(otherRoot));
  auto takeFreeId = [&](bool isGenerated) {
    StoredId id;
    do {
      id = StoredId::FromNumber(ids.TakeFreeNumber(), isGenerated);
    } while (ObjectAccessGuard(otherRoot)->ResolveId(id));
    // The id reaches the table only with `SetId` below, so its number is recorded before the next
    // one is chosen.
    ids.RaiseHighestNumber(id.GetNumber());
    return id;
  };
  IdChanges changes;
  VectorOf<StoredId> newIds;
  for (Object* object : conflicting) {
    ObjectAccessGuard const store(object);
    newIds.push_back(takeFreeId(store->GetStoredId().IsGenerated()));
    changes.Add(store->GetStoredId(), newIds.back());
  }
  VectorOf<Object*> referrers;
  if (!conflicting.empty()) {
    // Has to run before the ids change, and fills its list now because that allocates.
    ForEachInTree(root, [&](Object* object) {
      if (NamesChanged(object, changes)) referrers.push_back(object);
    });
  }

  // Nothing allocates from here on, so the changes can't fail halfway.
  for (std::size_t i = 0; i < conflicting.size(); ++i) ObjectAccessGuard(conflicting[i])->SetId(newIds[i]);
  // Must follow all calls of `SetId`, since `ReplaceFragment` compares the target's present id
  // with the new one.
  for (Object* referrer : referrers) ReplaceReferences(referrer, changes);
  return result;
}

bool KeepsIdsOf(Object* root, Object* former) {
  ObjectAccessGuard const store(root);
  IdTable const* const ids = GetIdTable(root);
  auto const isLost = [&](Object* object) {
    ObjectAccessGuard const formerStore(object);
    StoredId const id = formerStore->GetStoredId();
    // An id that still resolves is lost too if the table has recorded that it was given up, as it
    // may mean another object now.
    return !id.IsEmpty() && (!store->ResolveId(id) || (ids && ids->WasGivenUp(id)));
  };
  IdTable* const formerIds = GetIdTable(former);
  return formerIds ? !formerIds->Any(isLost) : !isLost(former);
}

}  // namespace orvane_api
