/*
 * Feeds a stream to the parser in two parts: a head, which the constructor of StreamSource reads
 * ahead, and then whatever the stream still holds. The head lets MayHaveDocumentType look at the
 * start of the document without seeking back. The reader that makeStream returns refers to the
 * source's head and callback and to the stream, so both objects must outlive it. One source serves
 * one parse, since a second reader would get the head again but not the rest.
 */
#include "orvane/documents/internal/reading/stream_source.h"

#include <algorithm>
#include <climits>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/reading/load_driver.h"

namespace orvane_parser {
namespace {

using orvane_api::Exception;
using orvane_api::kUnfitContent;
using orvane_api::Stream;

constexpr std::size_t kHeadSize = 4096;

bool IsForbidden(unsigned unit) {
  return unit > 0 && unit < 32 && unit != '\t' && unit != '\n' && unit != '\r';
}

/// Fills the buffer unless the stream ends: a shorter piece could end in the middle of a UTF-16 unit.
int Read(Stream& stream, void* buffer, XMLSize_t size) {
  // The stream counts in int, so a larger request is cut; the parser asks again for what is left.
  int const wanted = static_cast<int>(std::min<XMLSize_t>(size, INT_MAX));
  int read = 0;
  while (read < wanted) {
    int const count = stream.Read(static_cast<char*>(buffer) + read, wanted - read, 1, 0);
    if (count < 0)
      throw Exception(kUnfitContent, "Unable to read from stream: \"" + stream.GetName() + "\".");
    if (count == 0) break;
    read += count;
  }
  return read;
}

/// Gives the parser the head and then the rest of a stream.
class StreamReader : public xercesc::BinInputStream {
 public:
  StreamReader(std::string const& head, Stream& stream, SourceOptions options,
               std::function<void()> const& onRead)
      : head_(head), stream_(stream), options_(options), onRead_(onRead) {}

  XMLFilePos curPos() const override { return position_; }
  XMLCh const* getContentType() const override { return nullptr; }

  XMLSize_t readBytes(XMLByte* buffer, XMLSize_t size) override {
    // With a full head of 4096 bytes and requests for 3000, the calls give 3000 bytes, then the
    // 1096 left in the head, and only then bytes of the stream.
    bool isInHead = position_ < head_.size();
    int count = static_cast<int>(isInHead ? head_.copy(reinterpret_cast<char*>(buffer), size, position_)
                                          : Read(stream_, buffer, size));
    // This must come before `position_` moves on, because the encoding is detected while it is
    // still 0.
    if (options_.blanksControls) BlankControls(buffer, count);
    position_ += count;
    if (onRead_) onRead_();
    return count;
  }

 private:
  /// In UTF-16, such a byte is mostly one half of an allowed character, so whole units are checked there.
  void BlankControls(XMLByte* bytes, int count) {
    if (position_ == 0 && count > 1) {
      isUtf16_ = bytes[0] == 0 || bytes[1] == 0 || (bytes[0] ^ bytes[1]) == (0xfe ^ 0xff);
    }
    if (!isUtf16_) {
      std::replace_if(bytes, bytes + count, IsForbidden, ' ');
      return;
    }
    for (int i = 0; i + 1 < count; i += 2) {
      XMLByte& low = bytes[i] == 0 ? bytes[i + 1] : bytes[i];
      if ((bytes[i] == 0 || bytes[i + 1] == 0) && IsForbidden(low)) low = ' ';
    }
  }

  std::string const& head_;
  Stream& stream_;
  SourceOptions options_;
  std::function<void()> const& onRead_;
  XMLFilePos position_ = 0;
  bool isUtf16_ = false;
};

}  // namespace

StreamSource::StreamSource(Stream& stream, SourceOptions options)
    : stream_(stream), options_(options), head_(kHeadSize, '\0') {
  if (stream.GetMode() & orvane_api::kUtf8TextMode) setEncoding(u"UTF-8");
  // Cuts the head to what was read; otherwise the zeros that pad a short document would reach the
  // parser.
  head_.resize(Read(stream, head_.data(), kHeadSize));
}

xercesc::BinInputStream* StreamSource::makeStream() const {
  return new (getMemoryManager()) StreamReader(head_, stream_, options_, onRead_);
}

bool StreamSource::MayHaveDocumentType() const {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  std::string_view rest = head_;
  if (rest.starts_with(kByteOrderMark)) rest.remove_prefix(kByteOrderMark.size());
  while (true) {
    // If nothing but blanks is left, the search gives npos, and the minimum removes just what
    // there is.
    rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r\n"), rest.size()));
    std::string_view end = rest.starts_with("<?") ? "?>" : rest.starts_with("<!--") ? "-->" : "";
    // The first thing that is no blank, comment or instruction decides: "<r" gives false, "<!"
    // true. UTF-16 also gives true, by the zero byte beside its "<", and so does a head that ends
    // here.
    if (end.empty()) return rest.size() < 2 || rest[0] != '<' || rest[1] == '!' || rest[1] == '\0';
    // The search starts behind the opening characters, so the dashes of "<!--" can't count as part
    // of "-->".
    std::size_t found = rest.find(end, end.size() + 1);
    // The end may lie beyond the head, so the answer has to be the cautious one.
    if (found == rest.npos) return true;
    rest.remove_prefix(found + end.size());
  }
}

}  // namespace orvane_parser
