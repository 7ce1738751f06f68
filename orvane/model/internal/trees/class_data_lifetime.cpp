#include "orvane/model/internal/objects/class_data.h"

#include <memory>
#include <optional>

#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/objects/loaded_documents.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/objects/tree_observer.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/internal/values/document_stamp.h"

namespace orvane_api {

ClassData::ClassData(Object* object) : object_(object) {
  // This sets the class values that the constructors of generated classes then pass to `InitData`.
  ClassRegistry::Get().RegisterAll();
  class_ = orvaneClassObject;
}

void ClassData::Bind(ClassDescriptorImpl& objectClass) {
  flags_ |= kBound;
  objectClass.AddUse();
  if (!objectClass.IsDocumentBase()) {
    if (objectClass.IsIdObject() && id_.IsUnset()) id_ = StoredId::Empty();
    return;
  }
  if (GetJavaServices().collectsDocuments()) MakeCollectable(object_);
  // References identify documents by their places.
  if (!GetExtension(kSavedCopies))
    AddExtension(kSavedCopies, std::unique_ptr<SavedCopies>(New<SavedCopies>()));
  DescribeDocument(*this);
}

ClassData::~ClassData() {
  ForgetRoots();
  if (flags_ & kBound) ClassDescriptorImpl::FromValue(class_)->RemoveUse();
  FreeValues();
  id_.Release();
}

void ClassData::Destroy() {
  if (flags_ & kBeingDestroyed) {
    // The loop below, which is destroying the owner, still needs this store and deletes it later.
    ReleaseExtensions();
    return;
  }

  flags_ |= kBeingDestroyed;
  std::unique_ptr<SavedCopies, EndUse> const copies(ShareSavedCopies(GetRoot()));
  bool const isPart = owner_;
  IdTable* formerIds = nullptr;
  if (owner_) {
    formerIds = ObjectAccessGuard(GetRoot())->GetIdTable();
    RemoveFromOwner(object_);
  } else if (!(flags_ & kNetworkGoes)) {
    DeleteDocumentNetwork(object_);
  }
  auto const leave = [&](ClassData const& part) {
    if (formerIds && !part.id_.IsEmpty()) formerIds->Remove(part.id_, part.object_);
    if (copies || isPart) part.NoteLastCopies(copies.get());
  };
  leave(*this);
  ReleaseExtensions();

  // Recursion could overflow the stack. Instead, the store of a destroyed object waits for those below it.
  waiting_ = nullptr;
  ClassData* store = this;
  while (store) {
    Object* child = store->TakeChild();
    if (!child) {
      ClassData* done = store;
      store = store->waiting_;
      done->flags_& kMayLeave ? IdleStores::Delete(done) : delete done;
      continue;
    }
    std::optional<ObjectAccessGuard> guard;
    try {
      guard.emplace(child);
    } catch (...) {
      continue;  // can't be read back: leaks with all below it
    }
    ClassData* below = guard->Get();  // valid after the guard, too: the object's destructor never closes it
    leave(*below);
    below->SetOwner(nullptr);
    below->flags_ |= kBeingDestroyed;
    delete child;
    below->waiting_ = store;
    store = below;
  }
}

Object* ClassData::TakeChild() {
  std::span<FieldData> values = GetValues();
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    if (!value->HoldsElements()) continue;
    if (Object* child = value->UseElements().TakeFirst()) return child;
  }
  return nullptr;
}

/// Tells Java and references that the object is destroyed, and deletes the extensions that it owns.
void ClassData::ReleaseExtensions() {
  if (flags_ & (kKnownToJava | kHeldByJava)) GetJavaServices().onDestroy(object_);
  for (Extension& extension : GetExtensions()) {
    if (!extension.value) continue;
    switch (extension.key) {
      case kIdTable:  // The ids below needn't be removed: the whole table is deleted.
        delete static_cast<IdTable*>(extension.value);
        break;
      case kLoadedDocuments:
        delete static_cast<LoadedDocuments*>(extension.value);
        break;
      case kObservers:
        delete static_cast<TreeObserver*>(extension.value);
        break;
      case kSavedCopies:
        static_cast<SavedCopies*>(extension.value)->Leave();
        break;
      case kLink:
        static_cast<ObjectLink*>(extension.value)->Detach(id_.Share().GetBits());
        break;
      case kPluginInstances:
        GetDocumentServices().destroyPluginInstances(extension.value);
        break;
    }
    extension.value = nullptr;
  }
}

}  // namespace orvane_api
