/*
 * Copies text into one buffer, replaces what XML doesn't allow as it stands, and hands full
 * buffers to the stream. A table gives each byte its reasons to stop, and a mask chooses those
 * that count in content or in attribute values, so plain runs are copied without a closer look.
 * The end of a text stays in the buffer until `Flush` is called.
 */
#include "orvane/documents/internal/writing/xml_output.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/writing.h"
#include "orvane/core/stream.h"

namespace orvane_api {
namespace {

// `WriteItem` reserves room by this length, so no replacement of a single byte may be longer.
constexpr std::size_t kLongestEscape = std::string_view("&quot;").size();

/// Why a byte may not be copied as it is.
enum Escape : unsigned char {
  kMarkup = 1,
  kLineBreak = 2,
  kReturn = 4,
  kGreater = 8,
  kForbidden = 16,  // or the first byte of a character that may be
};

constexpr std::array<unsigned char, 256> kEscapes = [] {
  std::array<unsigned char, 256> escapes{};
  std::fill_n(escapes.begin(), 0x20, kForbidden);
  escapes['\t'] = escapes['\n'] = kLineBreak;
  escapes['\r'] = kReturn;
  escapes['&'] = escapes['<'] = escapes['"'] = kMarkup;
  escapes['>'] = kGreater;
  // Surrogates begin with the first byte, as in ED A0 80, and U+FFFE and U+FFFF with the second,
  // as in EF BF BE. Most characters that begin so are allowed, which `IsForbiddenSequence` finds
  // out.
  escapes[0xed] = escapes[0xef] = kForbidden;
  return escapes;
}();

/// Whether the character at the beginning of the text is half of a surrogate pair, U+FFFE or U+FFFF.
bool IsForbiddenSequence(std::string_view text) {
  if (text.size() < 3) return false;
  auto const second = static_cast<unsigned char>(text[1]);
  auto const third = static_cast<unsigned char>(text[2]);
  return text[0] == '\xed' ? second >= 0xa0 : second == 0xbf && third >= 0xbe;
}

}  // namespace

// In content, ">" has to stop the copying because "]]>" may not stand there. Tabs and line breaks
// stop it only in attribute values, where a parser would turn them into blanks.
XmlOutput::XmlOutput(Stream* stream, Options const& options)
    : stream_(stream),
      options_(options),
      contentEscapes_(kMarkup | kReturn | kGreater | kForbidden),
      attributeEscapes_(kMarkup | kReturn | kLineBreak | kForbidden |
                        (options.escapesGreater ? kGreater : 0)),
      buffer_(static_cast<char*>(AllocateOrThrow(kSize))),
      next_(buffer_.get()) {}

void XmlOutput::WriteInPieces(std::string_view markup) {
  while (!markup.empty()) {
    if (GetRoom() == 0) Flush();
    std::string_view const piece = markup.substr(0, GetRoom());
    Write(piece);
    markup.remove_prefix(piece.size());
  }
}

void XmlOutput::WriteEscaped(std::string_view text, unsigned char escapes) {
  std::size_t position = 0;
  while (position < text.size()) {
    if (GetRoom() == 0) Flush();
    char* out = next_;
    // The end is limited by the room as well, so the loop below needs no check of the buffer.
    std::size_t const end = std::min(text.size(), position + GetRoom());
    while (position < end && !(kEscapes[static_cast<unsigned char>(text[position])] & escapes)) {
      *out++ = text[position++];
    }
    // This must be stored before `WriteSpecial`, which goes on writing at `next_`.
    next_ = out;
    if (position < end) position = WriteSpecial(text, position);
  }
}

/// Returns the position behind the character.
std::size_t XmlOutput::WriteSpecial(std::string_view text, std::size_t position) {
  char const byte = text[position];
  switch (byte) {
    case '&':
      Write("&amp;");
      break;
    case '<':
      Write("&lt;");
      break;
    case '"':
      Write("&quot;");
      break;
    case '\t':
      Write("&#x9;");
      break;
    case '\n':
      Write("&#xA;");
      break;
    case '\r':
      Write("&#xD;");
      break;
    case '>': {
      // "a]]>" becomes "a]]&gt;", while "a>b" stays as it is unless the option asks for more.
      bool const endsSection = text.substr(0, position).ends_with("]]");
      Write(options_.escapesGreater || endsSection ? "&gt;" : ">");
      break;
    }
    case '\xed':
    case '\xef':
      if (IsForbiddenSequence(text.substr(position))) {
        WriteReplacement();
        // All three bytes are skipped, or the last two would be copied without their first.
        return position + 3;
      }
      Write(byte);
      break;
    default:
      WriteReplacement();
  }
  return position + 1;
}

void XmlOutput::WriteReplacement() {
  hasReplaced_ = true;
  Write(options_.filtersControls ? " " : "\xef\xbf\xbd");
}

void XmlOutput::WriteList(std::string_view text) {
  if (options_.lineWidth <= 0) return WriteAttributeValue(text);
  std::size_t blank = text.find(' ');
  WriteAttributeValue(text.substr(0, blank));
  while (blank != text.npos) {
    std::size_t const next = text.find(' ', blank + 1);
    // "a b c" is written as "a", " b" and " c". For the last item `next` is `npos`, and `substr`
    // stops at the end of the text.
    WriteItem(text.substr(blank, next - blank));
    blank = next;
  }
}

/// An item with the blank before it. It goes to a new line when it would end behind the line's width.
void XmlOutput::WriteItem(std::string_view item) {
  // One byte more is for the line break. With this room made beforehand, writing the item can't
  // flush, so `start` stays valid. Items from 43691 bytes on could exceed the buffer and are
  // written without a break.
  std::size_t const longest = item.size() * kLongestEscape + 1;
  if (longest > kSize) return WriteAttributeValue(item);
  if (GetRoom() < longest) Flush();
  char* const start = next_;
  WriteAttributeValue(item);
  if (GetColumn() <= static_cast<std::size_t>(options_.lineWidth)) return;
  // The blank is kept behind the new line break, so the item moves by one byte.
  std::memmove(start + 1, start, next_ - start);
  *start = '\n';
  ++next_;
}

std::size_t XmlOutput::GetColumn() const {
  std::string_view const written(buffer_.get(), next_ - buffer_.get());
  std::size_t const lineBreak = written.rfind('\n');
  return lineBreak == written.npos ? flushedColumn_ + written.size() : written.size() - lineBreak - 1;
}

void XmlOutput::Flush() {
  // The column has to be taken before `next_` is reset, since it is counted from the buffer's
  // text.
  if (options_.lineWidth > 0) flushedColumn_ = GetColumn();
  auto const size = static_cast<int>(next_ - buffer_.get());
  // The buffer is emptied before the write, so bytes that the stream refused aren't sent again by
  // a later flush.
  next_ = buffer_.get();
  if (!stream_ || size == 0) return;
  if (stream_->Write(buffer_.get(), size, 1, 0) <= 0) FailToWrite();
}

}  // namespace orvane_api
