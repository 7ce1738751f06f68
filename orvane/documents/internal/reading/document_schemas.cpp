/*
 * Brings a schema to its adapter either as a stream or by its place, and ends both ways in Read,
 * which sends the LOAD. ReadText wraps embedded text in a memory stream. ReadFile unescapes a
 * reference, asks for permission and then tries up to two places. Nothing is returned: failures
 * are found in `result`.
 */
#include "orvane/documents/internal/reading/document_schemas.h"

#include <optional>
#include <string>

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/memory_stream.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/documents/internal/reading/load_driver.h"

namespace orvane_api {

void DocumentSchemas::ReadText(Object* owner, String const& text, Result& result) const {
  std::string const bytes = ToUtf8(text.View());
  MemoryStream stream;
  stream.Write(bytes.data(), static_cast<int>(bytes.size()), 1, 0);
  // Writing has left the position at the end, where a reader would find nothing.
  stream.Rewind();
  // Matches the bytes, which were converted to UTF-8 above.
  stream.SetMode(stream.GetMode() | kUtf8TextMode);
  // The schema's imports are relative to the document's place, if it has one.
  Pointer place = IsStreamLocator(place_) ? Pointer() : place_;
  place.RemoveAll();
  place.EnsureFormat(kSchemaFormat);
  AdapterRef const chain(place, nullptr, options_);
  result.Merge(chain.GetResult());
  if (!chain.IsValid()) return result.AddError(kUnfitContent, "Unable to load embedded schema file.");
  // The stream is a local variable, so the adapter has to be done with it when Read returns.
  Read(*chain.GetAdapter(), owner, &stream, result);
}

/// Looks for the schema relative to the document, then relative to the working folder.
void DocumentSchemas::ReadFile(ReferenceSite site, String const& reference, Result& result) const {
  String location;
  String const file(reference.View().substr(0, reference.View().find(u'#')));  // a schema is read as a whole
  Pointer::UnescapeString(file, location, Pointer::kLocator);
  // A reference such as "#part" has nothing before its "#" and ends here, while "a.xsd#part" goes
  // on as "a.xsd".
  if (location.IsEmpty())
    return result.AddError(kUnfitContent, "Unable to load schema: \"" + reference + "\".");
  Pointer schema(location);
  schema.EnsureFormat(kSchemaFormat);
  // This asks about the reference as the document gives it. MayOpen in the loop asks again about
  // each place that it leads to, before a stream is fetched from there.
  if (!permission_.IsGiven(
          URIResolver::kMayResolve, site, [&] { return schema; }, result))
    return;

  PluginProcessData operation(ORVANE_OP_ADAPTER_LOAD);
  operation.Set(kConfigurationKey, options_);
  operation.Set(kResolverKey, &resolver_);
  // Declared outside the loop because `beside` points into this chain and is used by the first
  // pass.
  std::optional<AdapterRef> document;
  if (!IsStreamLocator(place_)) document.emplace(place_, nullptr, options_);
  Adapter* const beside = document && document->IsValid() ? document->GetAdapter()->GetPrevious() : nullptr;
  // There are at most two passes: one beside the document, if it has a place, and one with a null
  // folder. The second always returns, since `!folder` is then true at the last line, and this is
  // what ends the loop.
  for (Adapter* folder = beside;; folder = nullptr) {
    AdapterRef const chain(schema, folder, options_);
    // An invalid chain ends the search even in the first pass, without a try in the working
    // folder.
    if (!chain.IsValid()) return result.Merge(chain.GetResult());
    Pointer place;
    chain->ConstructPointer(place);
    auto const getPlace = [&] { return place; };
    if (!permission_.MayOpen(place_, site, getPlace, result)) return;
    AdapterRecord::Of(*chain.GetAdapter()).currentDocument = site.owner;
    std::unique_ptr<Stream> const stream = TryFetchStream(*chain.GetAdapter(), operation);
    // Without a stream, the adapter may find the schema elsewhere, or it reports the error.
    if (stream || !folder) return Read(*chain.GetAdapter(), site.owner, stream.get(), result);
  }
}

void DocumentSchemas::Read(Adapter& adapter, Object* owner, Stream* stream, Result& result) const {
  AdapterRecord::Of(adapter).currentDocument = owner;
  Array<Handle> schemas;
  // With a null stream the list stays empty, and the adapter has to open its own place.
  if (stream) schemas.Add(Handle(stream, kStreamFormat));
  PluginProcessData data(ORVANE_OP_ADAPTER_LOAD);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, options_);
  data.Set(kDocumentsKey, &schemas);
  data.Set(kResolverKey, &resolver_);
  Send(adapter, data);
}

}  // namespace orvane_api
