/*
 * Keeps what a whole tree shares, namely its change flags, observers and ids, in the store of its
 * root. Methods called on an element first find the root and then work on that store through an
 * `ObjectAccessGuard`, while `NoteChange`, `ForgetId` and the observer methods work on the store
 * they are called on.
 */
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/root_finder.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/objects/tree_observer.h"

namespace orvane_api {

Object* ClassData::GetRoot() const { return FindRoot(object_); }

void ClassData::MarkRootChanged() { ObjectAccessGuard(GetRoot())->NoteChange(object_); }

void ClassData::NoteChange(Object* object) {
  // Two flags, because `ForgetRootChange` clears only `kChanged`; the tree still counts as
  // unsaved.
  flags_ |= kChanged | kUnsaved;
  TellObservers(&TreeObserver::Change, object);
}

void ClassData::TellAll(Event event, Object* object) const {
  for (TreeObserver* each = GetObservers(); each; each = each->GetNext()) (each->*event)(object);
}

void ClassData::AddObserver(std::unique_ptr<TreeObserver> observer) {
  TreeObserver* const others = GetObservers();
  // The `unique_ptr` keeps the observer until this has succeeded, so an exception here leaves the
  // former list whole. The new observer then becomes the head and owns the others through `next_`.
  SetExtension(kObservers, observer.get());
  flags_ |= kObserved;
  observer.release()->next_.reset(others);
}

void ClassData::DeleteObservers() {
  delete GetObservers();
  SetExtension(kObservers, nullptr);
  flags_ &= ~kObserved;
}

bool ClassData::IsRootChanged() const { return ObjectAccessGuard(GetRoot())->flags_ & kChanged; }

void ClassData::ForgetRootChange() { ObjectAccessGuard(GetRoot())->flags_ &= ~kChanged; }

void ClassData::SetId(StoredId id) {
  Object* root = GetRoot();
  ObjectAccessGuard rootStore(root);
  // `ResolveId` finds a root without an `IdTable`, so its id alone needs none.
  bool const isEntered = !id.IsEmpty() && (rootStore->GetIdTable() || root != object_);
  IdTable* const ids = isEntered ? &UseIdTable(root) : nullptr;
  // Comes before the old id is forgotten, so that a failure here leaves the element entered under
  // it.
  if (isEntered) ids->PrepareToInsert();

  // Must precede `SetIdAlone`, since `ForgetId` looks up the entry by the id that the element
  // still has.
  rootStore->ForgetId(*this);
  SetIdAlone(id);
  if (isEntered) ids->Insert(id, object_);
  rootStore->NoteChange(object_);
}

void ClassData::ForgetId(ClassData const& element) {
  IdTable* const ids = GetIdTable();
  if (ids && !element.id_.IsEmpty()) ids->Remove(element.id_, element.object_);
  auto* const copies = static_cast<SavedCopies*>(GetExtension(kSavedCopies));
  // Only an element with a link counts as a new name.
  if (copies && element.GetExtension(kLink)) copies->NoteNewName();
}

void ClassData::LeaveIds(ClassData& formerRoot) const {
  formerRoot.ForgetId(*this);
  auto* const copies = static_cast<SavedCopies*>(formerRoot.GetExtension(kSavedCopies));
  if (copies) NoteLastCopies(copies);
}

void ClassData::NoteLastCopies(SavedCopies* copies) const {
  auto* const link = static_cast<ObjectLink*>(GetExtension(kLink));
  if (link) link->SetLastCopies(copies ? copies->Share() : nullptr);
}

Object* ClassData::ResolveId(StoredId id) const {
  ObjectAccessGuard root(GetRoot());
  if (auto* ids = root->GetIdTable()) return ids->Find(id);
  // An empty id finds nothing, even if the root's own id is empty too.
  return !id.IsEmpty() && root->id_.Equals(id) ? root->object_ : nullptr;
}

}  // namespace orvane_api
