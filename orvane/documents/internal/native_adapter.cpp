/*
 * Answers what an adapter chain asks of documents in the library's own format: Process sends each
 * operation code to a method, and the arguments travel under keys in PluginProcessData. Import
 * asks the resolver first and falls back on Load, which reads the stream of the adapter below,
 * records where each document came from and then sees to the references. Export signs and goes on
 * to Save. GetDocuments builds a request of its own for Locate, which finds elements by id.
 * Exceptions during a load or save become messages in the operation's result.
 */
#include "orvane/documents/internal/native_adapter.h"

#include "orvane/core/internal/codes.h"
#include "orvane/core/pointer.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/package_adapter.h"
#include "orvane/documents/internal/reading/document_schemas.h"
#include "orvane/documents/internal/reading/load_driver.h"
#include "orvane/documents/internal/references/document_registry.h"
#include "orvane/documents/internal/references/document_uses.h"
#include "orvane/documents/internal/references/reference_resolver.h"
#include "orvane/documents/internal/writing/native_save.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_adapter {

using namespace orvane_api;

namespace {

NativeAdapter::Registration const registration;

// Adds to the targets what the locator names in the document of each handle. A handle may lead to
// any element, since the search starts at its root; an empty id stands for the root itself.
// Handles without an object and ids that aren't found add nothing.
void Locate(PluginProcessData const& data) {
  auto* targets = data.Get<Array<Handle>>(kTargetsKey);
  if (!targets) return;
  auto const* text = data.Get<char16_t const>(kLocatorTextKey);
  auto const* locator = data.Get<String>(kLocatorKey);
  // The plain text wins over the String when a request has both.
  OwnId const id(GetIdOfLocator(text ? String(text) : locator ? *locator : String()));
  for (Handle const& handle : GetHandles(data)) {
    if (!handle.GetObject()) continue;
    Object* const root = handle.GetObject()->GetRoot();
    Object* const target = id->IsEmpty() ? root : ObjectAccessGuard(root)->ResolveId(*id);
    if (target) targets->Add(Handle(target));
  }
}

/// Makes the documents of one file neighbours of each other, so that all are found from any.
void Connect(Array<Object*> const& documents) {
  // With documents A, B and C, the first is paired with B and with C, while the neighbour links
  // join A to B and B to C, in both directions.
  for (int i = 1; i < documents.GetSize(); ++i) {
    AddDocumentOfSameFile(documents[0], documents[i]);
    SavedCopy* const home = GetHome(documents[i]);
    if (!home) continue;  // a text in memory
    home->AddNeighbour(documents[i - 1], home->file);
    GetHome(documents[i - 1])->AddNeighbour(documents[i], home->file);
  }
}

/// Whether style sheets change the documents before they are read.
bool IsTransformed(Configuration const* options) {
  String ignored;
  return options && options->Get("adapters/ORVANE/import/transform", ignored);
}

/// Objects with an owner stay: the owner deletes them.
void DestroyDocuments(PluginProcessData const& data) {
  for (Handle const& handle : GetHandles(data)) {
    Object* const object = handle.GetObject();
    if (object && !ObjectAccessGuard(object)->GetOwner()) delete object;
  }
}

}  // namespace

void NativeAdapter::Process(PluginProcessData* data) {
  switch (data->operation) {
    case ORVANE_OP_ADAPTER_IMPORT:
      return Import(*data);
    case ORVANE_OP_ADAPTER_EXPORT:
      return Export(*data);
    case ORVANE_OP_ADAPTER_GET:
      return GetDocuments(*data);
    case ORVANE_OP_ADAPTER_LOAD:
      return Load(*data);
    case ORVANE_OP_ADAPTER_SAVE:
      return Save(*data);
    case ORVANE_OP_ADAPTER_LOCATE:
      return Locate(*data);
    case ORVANE_OP_ADAPTER_DESTROY:
      return DestroyDocuments(*data);
    case ORVANE_OP_ADAPTER_RESET:
      return;
    case ORVANE_OP_ADAPTER_CLONE:
      if (auto* clone = data->Get<Adapter*>(kCloneKey)) *clone = New<NativeAdapter>();
      return;
    default:
      Adapter::Process(data);
  }
}

// --- Loading ---

void NativeAdapter::Import(PluginProcessData const& data) {
  Pointer place;
  ConstructPointer(place);
  URIResolverRef resolver(FindResolver(data));
  Array<Handle> known;
  // When the resolver knows the place, nothing is read: the caller gets the same objects again,
  // along with the other documents of their file.
  if (!resolver->FindObjects(place, known)) return Load(data);
  AddDocumentsOfSameFile(known);
  if (auto* documents = data.Get<Array<Handle>>(kDocumentsKey))
    documents->Add(known.GetSize(), known.GetData());
}

void NativeAdapter::Load(PluginProcessData const& data) {
  auto* const loaded = data.Get<Array<Handle>>(kDocumentsKey);
  if (GetContext().IsEmpty() || !loaded) return;
  OperationResult result(data);
  try {
    Pointer place;
    ConstructPointer(place);
    // Taken before the stream opens: if the file changes during the read, the recorded state is
    // still the earlier one. Places that aren't files get an empty path.
    FileState const state = FileState::Of(IsFile(place) ? GetFilePath(place) : String());
    Result opened;
    std::unique_ptr<Stream> stream = FetchStream(*this, kLoadMode, data, opened);
    if (!stream) return result->Merge(opened);

    auto* options = data.Get<Configuration>(kConfigurationKey);
    ReferenceResolver::LoadedFile file;
    ConstructPointer(file.place);  // again: `FetchStream` may have found another name in an older package
    UnclaimedDocuments unclaimed(file.documents);
    URIResolverRef resolver(FindResolver(data));
    DocumentSchemas const schemas(file.place, options, *resolver.Get());
    bool const isWhole =
        LoadStream(stream.get(), options, file.documents, file.references, file.result, &schemas);
    // Takes the stream, which therefore closes only afterwards, yet before any references are
    // resolved.
    if (file.documents.GetSize() == 0) ExplainPackage(*stream, file.place, file.result);
    stream.reset();

    Array<Handle> documents;
    for (Object* document : file.documents) {
      SavedCopy* const copy =
          RecordSavedCopy(document, file.place, *resolver.Get(), SavedCopies::Choice::kByLoad, &state);
      // The objects don't match the file if reading was incomplete or style sheets changed the
      // text first, so either makes the copy partial.
      if (copy) copy->isPartial = !isWhole || IsTransformed(options);
      documents.Add(Handle(document));
    }
    loaded->Add(documents.GetSize(), documents.GetData());
    // The guard lets go of the documents only now that the caller's array has their handles.
    unclaimed.Release();
    Connect(file.documents);

    // If the chain already has a place to collect files, this one goes there with its messages and
    // references; otherwise they are resolved here. Either way the file is moved, so Connect has
    // to come first.
    if (auto* const all = AdapterRecord::Of(*this).references) return all->Add(std::move(file));
    ReferenceResolver references(options, *resolver.Get());
    references.GetPackages().Use(GetPrevious());
    references.Add(std::move(file));
    references.ResolveFiles(result);
  } catch (...) {
    ReportException("ORVANE Adapter: Exception whilst loading stream " + GetContext(), result);
  }
}

// --- Saving ---

void NativeAdapter::Export(PluginProcessData const& data) {
  // Signs the document of each handle, though Save takes only the first one. An element leads to
  // its root, and a root that isn't a document stays unsigned.
  for (Handle const& handle : GetHandles(data)) {
    Object* const document = handle.GetObject() ? handle.GetObject()->GetRoot() : nullptr;
    if (document && IsDocument(document)) SignDocument(document);
  }
  Save(data);
}

void NativeAdapter::Save(PluginProcessData const& data) {
  Object* const object = GetHandles(data).GetSize() > 0 ? GetHandles(data)[0].GetObject() : nullptr;
  // Without an object there is no message, even if the context is empty too.
  if (!object) return;
  OperationResult result(data);
  if (GetContext().IsEmpty()) return result->AddError(kDocumentFailure, "ORVANE Adapter: invalid context.");
  try {
    URIResolverRef resolver(FindResolver(data));
    SaveNetwork(object, *this, data, *resolver.Get(), result);
  } catch (...) {
    ReportFailedSave(GetContext(), result);
  }
}

// --- Documents that are loaded already ---

void NativeAdapter::GetDocuments(PluginProcessData const& data) {
  OperationResult result(data);
  auto const* mode = data.Get<unsigned>(kModeKey);
  if (!mode || !(*mode & ORVANE_ADAPTER_GET_MODE_HANDLE)) {
    return result->AddError(kWrongMode,
                            "ORVANE Adapter: can only \"GET\" Handles (ORVANE_ADAPTER_GET_MODE_HANDLE).");
  }
  Array<Handle> documents;
  for (Adapter* adapter = this; adapter; adapter = adapter->GetNext()) {
    Object* const document = AdapterRecord::Of(*adapter).currentDocument;
    if (document) documents.Add(Handle(document));
  }
  String locator = GetNext() ? GetNext()->GetContext() : String();
  PluginProcessData request(ORVANE_OP_ADAPTER_LOCATE);
  // Locate puts its finds straight into the caller's array, which is passed as the targets. With
  // no next adapter the locator is empty, so the roots are the answer.
  request.Set(kLocatorKey, &locator);
  request.Set(kDocumentsKey, &documents);
  request.Set(kTargetsKey, data.Get<void>(kDocumentsKey));
  Locate(request);
}

}  // namespace orvane_adapter
