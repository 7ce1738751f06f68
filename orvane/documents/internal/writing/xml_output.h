#pragma once

#include <cstddef>
#include <cstring>
#include <string_view>

#include "orvane/core/internal/memory.h"

namespace orvane_api {

class Stream;

/// Escapes the parts of an XML text and buffers them for a stream. All texts are UTF-8.
///
/// Each call may flush the buffer, and throws `Exception` 258 when the stream refuses it.
class XmlOutput {
 public:
  struct Options {
    bool escapesGreater = false;   // ">" everywhere, not only where XML asks for it
    bool filtersControls = false;  // blanks in place of characters that XML forbids, rather than U+FFFD
    int lineWidth = 0;             // where lists go on in a new line; 0 for never
  };

  /// Without a stream nothing is written.
  XmlOutput(Stream* stream, Options const& options);
  XmlOutput(XmlOutput const&) = delete;
  XmlOutput& operator=(XmlOutput const&) = delete;

  /// Writes markup, as it is.
  void Write(char byte) {
    if (GetRoom() == 0) Flush();
    *next_++ = byte;
  }
  void Write(std::string_view markup) {
    if (markup.size() > GetRoom()) return WriteInPieces(markup);
    std::memcpy(next_, markup.data(), markup.size());
    next_ += markup.size();
  }

  void WriteContent(std::string_view text) { WriteEscaped(text, contentEscapes_); }
  void WriteAttributeValue(std::string_view text) { WriteEscaped(text, attributeEscapes_); }

  /// Writes an attribute's value, with line breaks before its blanks where `lineWidth` asks for them.
  void WriteList(std::string_view text);

  void Flush();

  /// Whether the text had characters that XML forbids.
  bool HasReplaced() const { return hasReplaced_; }

 private:
  static constexpr std::size_t kSize = 1 << 18;  // a few large writes are faster than many small ones

  std::size_t GetRoom() const { return buffer_.get() + kSize - next_; }
  std::size_t GetColumn() const;
  void WriteInPieces(std::string_view markup);
  void WriteEscaped(std::string_view text, unsigned char escapes);
  std::size_t WriteSpecial(std::string_view text, std::size_t position);
  void WriteReplacement();
  void WriteItem(std::string_view item);

  Stream* stream_;
  Options options_;
  unsigned char contentEscapes_;
  unsigned char attributeEscapes_;
  bool hasReplaced_ = false;
  AllocatedBlock buffer_;
  char* next_;
  std::size_t flushedColumn_ = 0;  // where the buffer's first byte stands in its line
};

}  // namespace orvane_api
