#pragma once

#include <memory>

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/documents/adapter.h"

namespace orvane_api {

class URIResolver;

// What adapters share when they serve an operation.

/// Where an operation reports: a caller may want no report.
class ReportTo {
 public:
  explicit ReportTo(PluginProcessData const& operation) : given_(operation.Get<Result>(kResultKey)) {}
  ReportTo(ReportTo const&) = delete;
  ReportTo& operator=(ReportTo const&) = delete;
  operator Result&() { return given_ ? *given_ : ignored_; }
  Result* operator->() { return given_ ? given_ : &ignored_; }

 private:
  Result* given_;
  Result ignored_;
};

/// For the handler of an exception: reports what the adapter couldn't do, and behind it what the exception
/// says of the reason.
void ReportException(String const& failure, Result& result);

/// The documents that an operation is about.
Array<Handle> const& GetHandles(PluginProcessData const& operation);
/// The resolver that an operation brings along; null when it has none.
URIResolver* FindResolver(PluginProcessData const& operation);

/// In the mode of every stream that an adapter asks for. The library reads it nowhere; a caller's adapter or
/// resolver may.
inline constexpr unsigned kAdapterMode = 0x10000;
/// The mode in which a load asks for bytes.
inline constexpr unsigned kLoadMode = ORVANE_ADAPTER_GET_MODE_HANDLE | kAdapterMode | kReadMode;
/// Asks the adapter below for the bytes of an adapter's document, with the options and the resolver of the
/// operation that needs them. Null when there are none; the result may tell why.
std::unique_ptr<Stream> FetchStream(Adapter& adapter, unsigned mode, PluginProcessData const& operation,
                                    Result& result);
/// The same for a load that can do without them. Null whatever the reason.
std::unique_ptr<Stream> TryFetchStream(Adapter& adapter, PluginProcessData const& operation);

struct LocateRequest {
  Array<Handle>& handles;
  String locator = {};
  Configuration* options = nullptr;
  URIResolver* resolver = nullptr;
};
/// What an adapter finds by handles of its format: the element that a locator means in their documents, or
/// these themselves without one.
Array<Handle> Locate(Adapter& adapter, LocateRequest request, Result& result);

}  // namespace orvane_api
