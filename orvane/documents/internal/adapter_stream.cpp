/*
 * Gets the bytes for an adapter by sending a request to the one before it in the chain.
 */
#include "orvane/documents/internal/adapter_stream.h"

#include "orvane/documents/internal/plugin_lock.h"

namespace orvane_api {

std::unique_ptr<Stream> FetchStream(Adapter& adapter, unsigned mode, PluginProcessData const& operation,
                                    Result& result) {
  Stream* stream = nullptr;
  Result opened;
  PluginProcessData request(ORVANE_OP_ADAPTER_GET);
  // Kept apart from `result`, whose earlier errors would otherwise make a good stream count as
  // failed.
  request.Set(kResultKey, &opened);
  request.Set(kModeKey, &mode);
  request.Set(kStreamKey, &stream);
  for (int key : {kConfigurationKey, kDocumentsKey, kResolverKey}) request.Set(key, operation.Get<void>(key));
  if (adapter.GetPrevious()) Send(*adapter.GetPrevious(), request);
  // Owned from here on, so a stream that arrives along with an error is deleted.
  std::unique_ptr<Stream> found(stream);
  result.Merge(opened);
  return opened.Ok() ? std::move(found) : nullptr;
}

}  // namespace orvane_api
