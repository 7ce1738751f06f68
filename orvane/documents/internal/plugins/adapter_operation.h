#pragma once

#include <memory>

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/documents/adapter.h"

namespace orvane_api {

class URIResolver;

// Helpers for adapters that serve an operation.

/// The `Result` of an operation. If the caller gave none, the errors are ignored.
class OperationResult {
 public:
  explicit OperationResult(PluginProcessData const& operation) : given_(operation.Get<Result>(kResultKey)) {}
  OperationResult(OperationResult const&) = delete;
  OperationResult& operator=(OperationResult const&) = delete;
  operator Result&() { return given_ ? *given_ : ignored_; }
  Result* operator->() { return given_ ? given_ : &ignored_; }

 private:
  Result* given_;
  Result ignored_;
};

/// To be called while an exception is handled: reports what the adapter couldn't do, followed by the
/// exception's message.
void ReportException(String const& failure, Result& result);

/// The documents that an operation is about.
Array<Handle> const& GetHandles(PluginProcessData const& operation);
/// The resolver among the arguments of an operation, else that of its configuration; null when it has none.
URIResolver* FindResolver(PluginProcessData const& operation);

/// A bit in the mode of every stream that an adapter asks for. The library never tests it, but a caller's
/// adapter or resolver may.
inline constexpr unsigned kAdapterMode = 0x10000;
/// The mode in which a load asks for a stream.
inline constexpr unsigned kLoadMode = ORVANE_ADAPTER_GET_MODE_HANDLE | kAdapterMode | kReadMode;
/// Asks the adapter below for the stream with an adapter's document, with the options and the resolver of
/// `operation`. Null when there is none; `result` may tell why.
std::unique_ptr<Stream> FetchStream(Adapter& adapter, unsigned mode, PluginProcessData const& operation,
                                    Result& result);
/// The same for a load that can do without the stream: null on every failure.
std::unique_ptr<Stream> TryFetchStream(Adapter& adapter, PluginProcessData const& operation);

struct LocateRequest {
  Array<Handle>& handles;
  String locator = {};
  Configuration* options = nullptr;
  URIResolver* resolver = nullptr;
};
/// Asks an adapter for the targets of handles of its format: the element that the locator names in their
/// documents, or the documents if there is no locator.
Array<Handle> Locate(Adapter& adapter, LocateRequest request, Result& result);

}  // namespace orvane_api
