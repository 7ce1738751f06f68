#pragma once

#include <memory>

#include "orvane/core/memory_stream.h"
#include "orvane/core/result.h"

namespace orvane_api {
class Configuration;
}  // namespace orvane_api

namespace orvane_parser {

/// Has style sheets make another text of a document, one after the other. The children of the option name
/// them: by a stream that is their user pointer and stays the caller's, else by the place that is their
/// value.
///
/// The document may take nothing from outside, as in a load. Style sheets are programs of the caller's own:
/// they read what they name, by way of the URI resolver. Answers the text from its start, or null when a step
/// failed, and then the result says why.
std::unique_ptr<orvane_api::MemoryStream> ApplyStyleSheets(orvane_api::Configuration& option,
                                                           orvane_api::Stream& document,
                                                           orvane_api::Result& result);

}  // namespace orvane_parser
