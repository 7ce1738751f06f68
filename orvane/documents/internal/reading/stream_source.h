#pragma once

#include <functional>
#include <string>
#include <utility>
#include <xercesc/sax/InputSource.hpp>
#include <xercesc/util/BinInputStream.hpp>

#include "orvane/core/stream.h"

namespace orvane_parser {

/// Corrections of a document's bytes on the way to the parser.
struct SourceOptions {
  bool blanksControls = false;  ///< Control characters, which XML forbids, become blanks.
};

/// Lets the XML parser read a stream.
class StreamSource : public xercesc::InputSource {
 public:
  StreamSource(orvane_api::Stream& stream, SourceOptions options);
  xercesc::BinInputStream* makeStream() const override;

  /// Calls the function for each block that the parser reads.
  void OnRead(std::function<void()> function) { onRead_ = std::move(function); }

  /// Returns false only if the document certainly has no document type, and so no entities or default
  /// attributes.
  bool MayHaveDocumentType() const;

 private:
  orvane_api::Stream& stream_;
  SourceOptions options_;
  std::string head_;  // the first bytes, which were read from the stream already
  std::function<void()> onRead_;
};

}  // namespace orvane_parser
