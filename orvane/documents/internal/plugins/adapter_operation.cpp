/*
 * Does the work that adapters share while they serve an operation: reading its arguments,
 * reporting exceptions, and sending get and locate requests to adapters. Requests carry the
 * addresses of locals, which the receiver can fill until Send returns. Missing arguments come out
 * as null or an empty array, not as errors.
 */
#include "orvane/documents/internal/plugins/adapter_operation.h"

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {

void ReportException(String const& failure, Result& result) {
  String reason;
  try {
    // Rethrows the exception being handled to learn its type; with none in progress, this would
    // end the program.
    throw;
  } catch (Exception const& exception) {
    reason = exception.GetMessage();
  } catch (...) {
    // It has no message.
  }
  // "Unable to read" with the reason "timeout" gives "Unable to read: timeout".
  result.AddError(kDocumentFailure, reason.IsEmpty() ? failure : failure + ": " + reason);
}

Array<Handle> const& GetHandles(PluginProcessData const& operation) {
  // Static, because the function returns a reference to it.
  static Array<Handle> const none;
  auto const* handles = operation.Get<Array<Handle>>(kDocumentsKey);
  return handles ? *handles : none;
}

URIResolver* FindResolver(PluginProcessData const& operation) {
  auto* given = operation.Get<URIResolver>(kResolverKey);
  return given ? given : FindAttachedResolver(operation.Get<Configuration>(kConfigurationKey));
}

std::unique_ptr<Stream> FetchStream(Adapter& adapter, unsigned mode, PluginProcessData const& operation,
                                    Result& result) {
  Stream* stream = nullptr;
  Result opened;
  PluginProcessData request(ORVANE_OP_ADAPTER_GET);
  request.Set(kResultKey, &opened);
  request.Set(kModeKey, &mode);
  request.Set(kStreamKey, &stream);
  for (int key : {kConfigurationKey, kDocumentsKey, kResolverKey}) request.Set(key, operation.Get<void>(key));
  // With no adapter below, nothing is sent: the stream stays null and no error is added.
  if (adapter.GetPrevious()) Send(*adapter.GetPrevious(), request);
  // Owned before the check, so a stream that comes with an error is deleted.
  std::unique_ptr<Stream> found(stream);
  result.Merge(opened);
  return opened.Ok() ? std::move(found) : nullptr;
}

std::unique_ptr<Stream> TryFetchStream(Adapter& adapter, PluginProcessData const& operation) {
  Result ignored;
  try {
    return FetchStream(adapter, kLoadMode, operation, ignored);
  } catch (Exception const&) {  // thrown when a web server refuses
    return nullptr;
  }
}

Array<Handle> Locate(Adapter& adapter, LocateRequest request, Result& result) {
  Array<Handle> found;
  PluginProcessData data(ORVANE_OP_ADAPTER_LOCATE);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, request.options);
  data.Set(kLocatorKey, request.locator.IsEmpty() ? nullptr : &request.locator);
  data.Set(kDocumentsKey, &request.handles);
  data.Set(kTargetsKey, &found);
  data.Set(kResolverKey, request.resolver);
  Send(adapter, data);
  return found;
}

}  // namespace orvane_api
