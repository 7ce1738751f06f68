/*
 * Feeds a stream to Xerces as an input source and, if asked, turns forbidden control characters
 * into blanks on the way. The parser calls makeStream and then reads through a StreamReader, which
 * refers to the stream, so the stream must outlive both.
 */
#include "orvane/documents/internal/stream_source.h"

#include <algorithm>
#include <climits>

#include "orvane/core/exception.h"
#include "orvane/documents/internal/load_driver.h"

namespace orvane_parser {
namespace {

using orvane_api::Exception;
using orvane_api::Stream;

bool IsForbidden(unsigned unit) {
  return unit > 0 && unit < 32 && unit != '\t' && unit != '\n' && unit != '\r';
}

class StreamReader : public xercesc::BinInputStream {
 public:
  StreamReader(Stream& stream, SourceOptions options) : stream_(stream), options_(options) {}

  XMLFilePos curPos() const override { return position_; }
  XMLCh const* getContentType() const override { return nullptr; }

  XMLSize_t readBytes(XMLByte* buffer, XMLSize_t size) override {
    int count = stream_.Read(buffer, static_cast<int>(std::min<XMLSize_t>(size, INT_MAX)), 1, 0);
    if (count < 0) throw Exception(520, "Unable to read from stream: \"" + stream_.GetName() + "\".");
    // This has to precede the change of position_, by which BlankControls knows the first bytes.
    if (options_.blanksControls) BlankControls(buffer, count);
    position_ += count;
    return count;
  }

 private:
  /// In UTF-16 such a byte is mostly one half of a good character, so there the whole unit counts.
  void BlankControls(XMLByte* bytes, int count) {
    if (position_ == 0 && count > 1) {
      // Text such as "<" has a zero byte in UTF-16, and the byte order marks FE FF and FF FE both
      // give 1 here. The result holds for all later reads.
      isUtf16_ = bytes[0] == 0 || bytes[1] == 0 || (bytes[0] ^ bytes[1]) == (0xfe ^ 0xff);
    }
    if (!isUtf16_) {
      std::replace_if(bytes, bytes + count, IsForbidden, ' ');
      return;
    }
    for (int i = 0; i + 1 < count; i += 2) {
      XMLByte& low = bytes[i] == 0 ? bytes[i + 1] : bytes[i];
      // In little-endian order 01 00 becomes 20 00, a blank, while 41 01 has no zero half and
      // stays.
      if ((bytes[i] == 0 || bytes[i + 1] == 0) && IsForbidden(low)) low = ' ';
    }
  }

  Stream& stream_;
  SourceOptions options_;
  XMLFilePos position_ = 0;
  bool isUtf16_ = false;
};

}  // namespace

StreamSource::StreamSource(Stream& stream, SourceOptions options) : stream_(stream), options_(options) {
  if (stream.GetMode() & orvane_api::kUtf8TextMode) setEncoding(u"UTF-8");
}

xercesc::BinInputStream* StreamSource::makeStream() const {
  return new (getMemoryManager()) StreamReader(stream_, options_);
}

}  // namespace orvane_parser
