#include "orvane/documents/internal/document_services.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/references/document_uses.h"
#include "orvane/documents/internal/references/reference_resolver.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"

/// Finds the targets of references outside a load.
namespace orvane_api {
namespace {

/// The documents that were read from the same place as this one, itself first.
Array<Object*> GetFileOf(Object* document) {
  Handle const handle(document);
  Array<Handle> documents(1, &handle);
  AddDocumentsOfSameFile(documents);
  Array<Object*> file;
  for (Handle const& each : documents) file.Add(each.GetObject());
  return file;
}

/// The resolver of the options or the thread, else that of the document or of one connected with it by
/// references. If there is none, the document gets a new one and keeps it: later references have to find the
/// documents that earlier ones have loaded.
URIResolver* ChooseResolver(Configuration* options, Object* document) {
  if (URIResolver* given = FindAttachedResolver(options)) return given;
  if (URIResolver* current = URIResolverRef::GetURIResolver()) return current;
  if (URIResolver* own = FindAttachedResolver(document)) return own;
  std::vector<Object*> const network = GetLoadedNetwork(document);
  for (Object* neighbour : network) {
    if (URIResolver* known = FindAttachedResolver(neighbour)) return known;
  }
  std::unique_ptr<URIResolver> made(
      static_cast<URIResolver*>(PluginRegistry::FindInstance(kURIResolverPlugin, String())));
  for (Object* neighbour : network) {
    Pointer const place = GetHomePointer(neighbour);
    if (place.IsValid()) made->RegisterObject(Handle(neighbour), place);
  }
  AttachResolver(*document, made.get());
  return made.release();
}

}  // namespace

void ResolveReference(ExternalRep& value, Object* owner, FieldDescriptor* field, Configuration* given,
                      int loadFlag, Result& result) {
  if (value.IsResolved()) return;
  Object* const root = ObjectAccessGuard(owner)->GetRoot();
  if (ReferenceResolver::ResolveWithinFile(value, root, GetFileOf(root))) return;

  std::unique_ptr<Configuration> const options = CopyOptions(given);
  URIResolverRef const used(ChooseResolver(options.get(), root));
  ReferenceResolver references(options.get(), *used.Get());
  ReferencesMode const mode = loadFlag ? GetReferencesMode(options.get()) : ReferencesMode::kFollow;
  references.Resolve(value, owner, field, mode, result);
  references.ResolveFiles(result);
  if (SavedCopies* const copies = GetSavedCopies(root)) copies->TrustHomeAlone();
}

void ResolveReferences(Object* root, ReferenceList references, Configuration* given, Result& result) {
  SavedCopies* const copies = GetSavedCopies(root);
  // A document that was read from a text has references relative to the file to which it will be saved.
  if (references.empty() || (copies && copies->IsText())) return;
  std::unique_ptr<Configuration> const options = CopyOptions(given);
  URIResolverRef const used(ChooseResolver(options.get(), root));
  ReferenceResolver resolver(options.get(), *used.Get());
  ReferenceResolver::LoadedFile file{GetHomePointer(root), GetFileOf(root), std::move(references), {}};
  resolver.Resolve(file, GetReferencesMode(options.get()));
  result.Merge(file.result);
  resolver.ResolveFiles(result);
  if (copies) copies->TrustHomeAlone();
}

}  // namespace orvane_api
