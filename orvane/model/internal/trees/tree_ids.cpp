#include "orvane/model/internal/trees/tree_ids.h"

#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {

namespace {

IdTable* GetIdTable(Object const* root) { return ObjectAccessGuard(root)->GetIdTable(); }

/// Whether the class of an object asks for the id that it lacks.
bool NeedsId(Object* object) {
  ObjectAccessGuard store(object);
  ClassDescriptorImpl* objectClass = store->GetClass();
  if (!objectClass || !objectClass->IsIdObject() || objectClass->IsDocumentBase()) return false;
  return store->GetStoredId().IsEmpty() && !store->GetStoredId().IsUnset();
}

/// Whether some object of one tree has an id that the other tree has too.
bool HaveCommonId(Object* a, Object* b) {
  auto getSize = [](Object* root) { return GetIdTable(root) ? GetIdTable(root)->GetSize() : std::size_t{1}; };
  if (getSize(a) > getSize(b)) std::swap(a, b);
  ObjectAccessGuard other(b);
  auto isCommon = [&](Object* object) {
    ObjectAccessGuard const store(object);
    return !store->GetStoredId().IsEmpty() && other->ResolveId(store->GetStoredId());
  };
  IdTable* ids = GetIdTable(a);
  return ids ? ids->Any(isCommon) : isCommon(a);
}

std::uint32_t GetHighestNumber(Object* root) {
  if (IdTable* ids = GetIdTable(root)) return ids->GetHighestNumber();
  ObjectAccessGuard const store(root);
  StoredId const id = store->GetStoredId();
  return id.IsNumber() ? id.GetNumber() : 0;
}

struct IdHash {
  std::size_t operator()(StoredId id) const { return id.Hash(); }
};
struct SameId {
  bool operator()(StoredId a, StoredId b) const { return a.Equals(b); }
};
using IdChanges = std::unordered_map<StoredId, StoredId, IdHash, SameId>;

void ReplaceId(StoredId& id, IdChanges const& changes) {
  if (id.GetObject()) return;  // It follows its target.
  auto change = changes.find(id);
  if (change == changes.end()) return;
  id.Release();
  id = change->second.Share();
}

/// For a reference within the document, like "#id5".
void ReplaceFragment(ExternalRep& reference, IdChanges const& changes) {
  String const text = reference.GetString();
  if (!text.StartsWith("#")) return;
  StoredId id = StoredId::FromUTF16(text.View().substr(1));
  auto change = changes.find(id);
  id.Release();
  if (change == changes.end()) return;
  // A target of that id in another tree keeps its id.
  Object* target = reference.GetObject();
  if (target && !ObjectAccessGuard(target)->GetStoredId().Equals(change->second)) return;
  reference.SetString("#" + change->second.ToString(), false);
}

void ReplaceReferences(Object* object, IdChanges const& changes) {
  ObjectAccessGuard store(object);
  for (FieldData& value : store->GetValues()) {
    if (value.HoldsIds()) {
      for (StoredId& id : value.EditIds()) ReplaceId(id, changes);
    } else if (value.HoldsURIs()) {
      for (ExternalRep* reference : value.GetURIs()) ReplaceFragment(*reference, changes);
    }
  }
}

}  // namespace

void PrepareToJoinIds(Object* child, Object* root) {
  if (IdTable* ids = GetIdTable(child)) {
    UseIdTable(root).PrepareToAbsorb(*ids);
  } else if (!ObjectAccessGuard(child)->GetStoredId().IsEmpty() || NeedsId(child)) {
    UseIdTable(root).PrepareToInsert();
  }
}

void JoinIds(Object* child, Object* root) {
  ObjectAccessGuard store(child);
  IdTable* ids = GetIdTable(child);
  if (!ids) {
    if (!store->GetStoredId().IsEmpty()) UseIdTable(root).Insert(store->GetStoredId(), child);
    return;
  }
  UseIdTable(root).Absorb(*ids);
  store->SetExtension(ClassData::kIdTable, nullptr);
  delete ids;
}

void SplitIds(Object* formerRoot, Object* object) {
  IdTable* formerIds = GetIdTable(formerRoot);
  if (!formerIds) return;
  ObjectAccessGuard const root(formerRoot);
  ForEachInTree(object, [&](Object* member) {
    ObjectAccessGuard const store(member);
    StoredId const id = store->GetStoredId();
    if (id.IsEmpty()) return;
    root->NoteNewName(*store);
    formerIds->Remove(id, member);
    if (member != object) UseIdTable(object).Insert(id, member);
  });
}

void RemoveId(Object* formerRoot, Object* object) {
  IdTable* const ids = GetIdTable(formerRoot);
  ObjectAccessGuard const store(object);
  if (ids && !store->GetStoredId().IsEmpty()) ids->Remove(store->GetStoredId(), object);
}

void CompleteId(Object* object, Object* root) {
  if (NeedsId(object)) GenerateId(object, root);
}

Result ResolveIdConflicts(Object* root, Object* other, int mode) {
  if (ObjectAccessGuard(root)->GetOwner()) return Result(kFailure, "Object is not a root");
  Object* otherRoot = ObjectAccessGuard(other)->GetRoot();
  if (root == otherRoot || !HaveCommonId(root, otherRoot)) return Result();

  Result result;
  std::vector<Object*> conflicting;
  TreeWalker walker;
  for (Object* object = root; object; object = walker.Next()) {
    walker.Enter(object);
    ObjectAccessGuard const store(object);
    StoredId const id = store->GetStoredId();
    if (id.IsEmpty() || !ObjectAccessGuard(otherRoot)->ResolveId(id)) continue;
    if (!mode && !id.IsGenerated()) {
      result.AddError(kFailure, "Element with id " + id.ToString() + " conflicts with id in parent");
      break;
    }
    conflicting.push_back(object);
  }

  IdTable& ids = UseIdTable(root);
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
    StoredId id = store->GetStoredId().Share();
    store->SetId(takeFreeId(id.IsGenerated()));
    if (!changes.try_emplace(id, store->GetStoredId()).second) id.Release();
  }
  if (!changes.empty()) ForEachInTree(root, [&](Object* object) { ReplaceReferences(object, changes); });
  for (auto& [id, replacement] : changes) id.Release();
  return result;
}

}  // namespace orvane_api
