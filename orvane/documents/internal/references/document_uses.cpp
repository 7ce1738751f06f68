/*
 * Counts how many references use a document, and destroys it through its adapter when the last one
 * ends. `AddUses` and `ReleaseDocuments` must be called in pairs; both go through `ChangeUses`,
 * which keeps the number in the object itself or, for other data, in a table under a mutex. The
 * remaining functions serve loading: one discards a document that nobody received, the other
 * completes a list of documents from one file.
 */
#include "orvane/documents/internal/references/document_uses.h"

#include <cstdint>
#include <memory>
#include <mutex>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/loaded_documents.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {
namespace {

/// The numbers of uses of data that isn't an object. Objects store their own number.
struct UseCounts {
  std::mutex mutex;
  MapOf<void*, std::intptr_t> byData;
};

/// Returns the number after the change.
std::intptr_t ChangeUses(Handle const& document, int change) {
  if (Object* object = document.GetObject()) {
    ObjectAccessGuard store(object);
    // The number is stored in the pointer itself, so an empty slot reads as 0 and the first use
    // makes it 1.
    auto const uses = reinterpret_cast<std::intptr_t>(store->GetExtension(ClassData::kUses)) + change;
    store->SetExtension(ClassData::kUses, reinterpret_cast<void*>(uses));
    return uses;
  }
  static UseCounts& counts = *new UseCounts;  // never deleted: references may outlive the library's globals
  std::lock_guard const lock(counts.mutex);
  std::intptr_t const uses = counts.byData[document.GetData()] += change;
  // Dropping the entry lets other data that later gets the same address start from 0 again.
  if (uses <= 0) counts.byData.erase(document.GetData());
  return uses;
}

/// Whether the document was given to a caller, who has to delete it.
bool IsCallersOwn(Handle const& document) {
  return document.IsObject() && !ObjectAccessGuard(document.GetObject())->IsLoadedForReference();
}

}  // namespace

void AddUses(Array<Handle> const& documents) {
  for (Handle const& document : documents) ChangeUses(document, 1);
}

void ReleaseDocuments(String const& format, Array<Handle>& handles) {
  std::unique_ptr<Adapter> adapter(
      static_cast<Adapter*>(PluginRegistry::FindInstance(kAdapterPlugin, format)));
  // Without an adapter for the format no number changes.
  if (!adapter) return;
  Result ignored;
  Array<Handle> unused;
  for (Handle const& document : Locate(*adapter, {.handles = handles}, ignored)) {
    // The number goes down for a caller's document too, which then stays even at 0. The test for
    // `<= 0` also covers a document whose uses were never counted.
    if (ChangeUses(document, -1) <= 0 && !IsCallersOwn(document)) unused.Add(document);
  }
  PluginProcessData destroy(ORVANE_OP_ADAPTER_DESTROY);
  destroy.Set(kDocumentsKey, &unused);
  Send(*adapter, destroy);
}

void DestroyUnclaimed(Handle document) noexcept {
  if (document.GetObject()) {
    delete document.GetObject();
    return;
  }
  // An exception that left this `noexcept` function would end the program.
  try {
    document.Destroy();
  } catch (...) {
    // Nothing else can be done about it.
  }
}

void AddDocumentsOfSameFile(Array<Handle>& documents) {
  // Does nothing unless the array holds exactly one handle, and that of an object.
  Object* first = documents.GetSize() == 1 ? documents[0].GetObject() : nullptr;
  if (!first) return;
  auto* loaded =
      static_cast<LoadedDocuments*>(ObjectAccessGuard(first)->GetExtension(ClassData::kLoadedDocuments));
  if (!loaded) return;
  loaded->targets.ForEach([&](Object* other) {
    // The first document is in the array already, so it is skipped rather than added twice.
    if (other != first && GetHomeLocator(other) == GetHomeLocator(first)) documents.Add(Handle(other));
  });
}

}  // namespace orvane_api
