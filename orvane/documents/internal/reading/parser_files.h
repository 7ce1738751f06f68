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

/// The files that the XML parser asks for by itself: schemas by which it checks documents, and what style
/// sheets read. A resolver opens them. It knows files by their paths, while the parser has an address for
/// each, relative to which that file names others.
class ParserFiles {
 public:
  /// The resolver is the one that the options carry, or their root, else that of the thread's load.
  explicit ParserFiles(orvane_api::Configuration* options);

  /// Opens what the caller himself has named. Null when nothing is there, and the result says why.
  std::unique_ptr<orvane_api::Stream> Open(orvane_api::String const& location,
                                           orvane_api::Result& result) const;
  /// Opens what the file at an address names. Null when nothing is there, and when the resolver refuses it.
  std::unique_ptr<xercesc::InputSource> OpenNamed(XMLCh const* name, orvane_api::String const& namer) const;

 private:
  std::unique_ptr<orvane_api::Stream> Open(orvane_api::String location, unsigned mode,
                                           orvane_api::Result& result) const;

  orvane_api::URIResolverRef resolver_;
  orvane_api::Configuration* options_;
};

orvane_api::String GetAddress(orvane_api::String const& location);

/// Stands for a file that can't be had, which the parser reports as it does for others.
std::unique_ptr<xercesc::InputSource> MakeMissingSource(XMLCh const* name);

/// The bytes that are left of a stream. Throws `Exception` 2 when it fails.
std::string ReadAll(orvane_api::Stream& stream);

}  // namespace orvane_parser
