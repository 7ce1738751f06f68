#pragma once

#include <memory>
#include <string>
#include <xercesc/sax/InputSource.hpp>

#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/core/string.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {
class Configuration;
}  // namespace orvane_api

namespace orvane_parser {

/// Opens the files that the XML parser asks for by itself: schemas for the validation of documents, and files
/// that style sheets read. A resolver opens them by their paths. The parser knows each file by a URL, to
/// which names in the file are relative.
class ParserFiles {
 public:
  /// Uses the resolver that is attached to the options, or to their root, else the one that this thread uses.
  explicit ParserFiles(orvane_api::Configuration* options);

  /// Opens a file that the caller has named. Null when that fails; `result` may tell why.
  std::unique_ptr<orvane_api::Stream> Open(orvane_api::String const& location,
                                           orvane_api::Result& result) const;
  /// Opens the file `name` for the one with the URL `namer`. Null when it is missing or the resolver refuses.
  std::unique_ptr<xercesc::InputSource> OpenNamed(XMLCh const* name, orvane_api::String const& namer) const;

 private:
  std::unique_ptr<orvane_api::Stream> Open(orvane_api::String location, unsigned mode,
                                           orvane_api::Result& result) const;

  orvane_api::URIResolverRef resolver_;
  orvane_api::Configuration* options_;
};

orvane_api::String GetAddress(orvane_api::String const& location);

/// Stands for a file that can't be opened, so that the parser reports it like any other missing one.
std::unique_ptr<xercesc::InputSource> MakeMissingSource(XMLCh const* name);

/// Reads the rest of a stream. Throws `Exception` 2 when it fails.
std::string ReadAll(orvane_api::Stream& stream);

}  // namespace orvane_parser
