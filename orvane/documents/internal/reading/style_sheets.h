#pragma once

#include <memory>

#include "orvane/core/memory_stream.h"
#include "orvane/core/result.h"

namespace orvane_api {
class Configuration;
}  // namespace orvane_api

namespace orvane_parser {

/// Transforms a document with style sheets, one after the other. Each child of `option` gives one: its user
/// pointer is a `Stream` with the style sheet, which the caller owns, or else its value is the path or URL.
///
/// As in a load, the document can't open other files. The style sheets are trusted, and read the files that
/// they name by way of the URI resolver. Returns a stream at the start of the new text, or null when a step
/// failed; `result` tells why.
std::unique_ptr<orvane_api::MemoryStream> ApplyStyleSheets(orvane_api::Configuration& option,
                                                           orvane_api::Stream& document,
                                                           orvane_api::Result& result);

}  // namespace orvane_parser
