#pragma once

#include <xercesc/sax/InputSource.hpp>
#include <xercesc/util/BinInputStream.hpp>

#include "orvane/core/stream.h"

namespace orvane_parser {

/// What is wrong with the bytes of some documents and is mended on the way to the parser.
struct SourceOptions {
  bool blanksControls = false;  ///< Control characters, which XML forbids, become blanks.
};

/// Lets the XML parser read a stream.
class StreamSource : public xercesc::InputSource {
 public:
  StreamSource(orvane_api::Stream& stream, SourceOptions options);
  xercesc::BinInputStream* makeStream() const override;

 private:
  orvane_api::Stream& stream_;
  SourceOptions options_;
};

}  // namespace orvane_parser
