#pragma once

#include <memory>

#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/documents/adapter.h"

namespace orvane_api {

/// Asks the adapter below for the bytes of an adapter's document, with the options and the resolver of the
/// operation that needs them. Null when there are none; the result may tell why.
std::unique_ptr<Stream> FetchStream(Adapter& adapter, unsigned mode, PluginProcessData const& operation,
                                    Result& result);

}  // namespace orvane_api
