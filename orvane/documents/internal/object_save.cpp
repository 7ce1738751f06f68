/*
 * Saves an object by building the chain of adapters for the target locator and sending an export
 * operation to its highest adapter. The options are copied first, so what the save adds stays out
 * of the caller's configuration. Messages gather in one Result, and the export starts only while
 * that is still Ok. When a journal entry is needed, the same save runs between its begin and its
 * end.
 */
#include "orvane/core/internal/codes.h"
#include "orvane/core/pointer.h"
#include "orvane/documents/internal/document_services.h"
#include "orvane/documents/internal/journaled_call.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/uri_resolver.h"

/// `Object::Save`.
namespace orvane_api {
namespace {

/// The format in which a document is saved where its locator names none.
String ChooseFormat(Pointer const& pointer, Configuration const& options, String const& uri, Result& result) {
  String format = kNativeFormat;
  // Get overwrites the native default when the option is set. The extension counts only when
  // neither the options nor the locator name a format.
  if (options.Get("format", format) || !pointer.GetFormat().IsEmpty()) return format;
  if (!PluginRegistry::FindFormat(GetExtension(pointer), format)) {
    result.AddError(kWrongArgument, ErrorSeverity::Warning,
                    "No adapter found for \"" + uri + "\". Assuming ORVANE.");
  }
  return format;
}

/// In a "file:" URL, "%20" means a blank, as in loads. In a path it stands for itself.
Pointer ReadTarget(String const& uri) {
  Pointer const target(uri);
  if (!(target.GetScheme().LowerCase() == "file")) return target;
  String address, path;
  Pointer::UnescapeString(uri, address, Pointer::kLocator);
  Pointer::UnescapeString(target.GetFullPath(), path, Pointer::kLocator);
  Pointer const decoded(address);
  // A decoded "#" or "?" would end the path, and the save would write another file.
  return decoded.GetFullPath() == path ? decoded : target;
}

Result Save(Object* object, String const& uri, Configuration* given) {
  std::unique_ptr<Configuration> const options = CopyOptions(given);
  URIResolverRef const resolver(FindAttachedResolver(options.get()));
  // A configuration stores only the pointer, so the reference above has to outlive the export.
  AttachResolver(*options, resolver.Get());

  Result result;
  Pointer pointer = ReadTarget(uri);
  pointer.EnsureFormat(ChooseFormat(pointer, *options, uri, result));
  AdapterRef const chain(pointer, nullptr, options.get());
  result.Merge(chain.GetResult());
  // A missing adapter is only a warning in the chain's result; this error stops the save before
  // the null adapter is used.
  if (!chain.IsValid()) result.AddError(kDocumentFailure, "Unable to save: \"" + pointer.GetString() + "\"");
  if (!result.Ok()) return result;

  Handle const handle(object);
  Array<Handle> objects(1, &handle);
  PluginProcessData data(ORVANE_OP_ADAPTER_EXPORT);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, options.get());
  data.Set(kDocumentsKey, &objects);
  Send(*chain.GetAdapter(), data);
  return result;
}

}  // namespace

Result SaveObject(Object* object, String const& uri, Configuration* options) {
  if (!JournaledCall::IsNeeded()) return Save(object, uri, options);
  JournaledCall call("Save", object);
  call.AddParameter("uri", uri);
  call.AddParameter("saveOptions", options);
  call.Begin();
  Result result = Save(object, uri, options);
  call.End(result);
  return result;
}

}  // namespace orvane_api
