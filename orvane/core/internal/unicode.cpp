/*
 * Converts between UTF-8 and UTF-16 in two passes: one function measures the output exactly, and
 * its partner writes it into a buffer that the caller has sized. For decoding, the measuring pass
 * also does all validation, and `DecodeUtf8` relies on it. Runs of ASCII are skipped or copied
 * whole, and only the other characters are taken apart.
 */
#include "orvane/core/internal/unicode.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace orvane_api {
namespace {

constexpr std::size_t kWord = sizeof(std::uint64_t);

/// The number of ASCII bytes at the start. Most texts are all ASCII, so it checks a word at a time.
std::size_t CountAscii(char const* from, char const* end) {
  char const* at = from;
  for (std::uint64_t word; end - at >= static_cast<std::ptrdiff_t>(kWord); at += kWord) {
    // Copied rather than cast, since `at` may not be aligned.
    std::memcpy(&word, at, kWord);
    // One of the eight bytes has its top bit set. The loop below finds which.
    if (word & 0x8080808080808080) break;
  }
  while (at != end && static_cast<unsigned char>(*at) < 0x80) ++at;
  return at - from;
}

/// The length of the well-formed multi-byte sequence at the start of the bytes, or 0.
int GetSequenceLength(unsigned char const* bytes, std::ptrdiff_t available) {
  unsigned char lead = bytes[0];
  // 0x80 to 0xBF only continue a sequence, 0xC0 and 0xC1 could only start one that is too long,
  // and from 0xF5 on the character would be beyond U+10FFFF. Surrogates, which start with 0xED,
  // pass.
  int length = lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
  // Checked before any further byte is read, since the sequence may be cut off by the end.
  if (length == 0 || available < length) return 0;
  for (int i = 1; i < length; ++i) {
    if ((bytes[i] & 0xC0) != 0x80) return 0;
  }
  // Longer than the character needs, or beyond U+10FFFF.
  if ((lead == 0xE0 && bytes[1] < 0xA0) || (lead == 0xF0 && bytes[1] < 0x90) ||
      (lead == 0xF4 && bytes[1] >= 0x90)) {
    return 0;
  }
  return length;
}

bool IsPair(std::u16string_view text, std::size_t index) {
  return (text[index] & 0xFC00) == 0xD800 && index + 1 < text.size() && (text[index + 1] & 0xFC00) == 0xDC00;
}

}  // namespace

std::optional<std::size_t> GetUtf16Length(std::string_view bytes) {
  char const* at = bytes.data();
  char const* end = at + bytes.size();
  std::size_t count = 0;
  while (true) {
    std::size_t ascii = CountAscii(at, end);
    at += ascii;
    count += ascii;
    if (at == end) return count;
    int length = GetSequenceLength(reinterpret_cast<unsigned char const*>(at), end - at);
    if (length == 0) return std::nullopt;
    at += length;
    // Four bytes hold a character beyond U+FFFF, which takes two units.
    count += length == 4 ? 2 : 1;
  }
}

char16_t* DecodeUtf8(std::string_view bytes, char16_t* out) {
  char const* at = bytes.data();
  char const* end = at + bytes.size();
  // The six bits that a continuation byte carries.
  auto rest = [&at](int index) { return static_cast<unsigned char>(at[index]) & 0x3F; };
  while (true) {
    std::size_t ascii = CountAscii(at, end);
    out = std::copy_n(at, ascii, out);
    at += ascii;
    if (at == end) return out;

    unsigned char lead = *at;
    if (lead < 0xE0) {
      *out++ = (lead & 0x1F) << 6 | rest(1);
      at += 2;
    } else if (lead < 0xF0) {
      *out++ = (lead & 0x0F) << 12 | rest(1) << 6 | rest(2);
      at += 3;
    } else {
      // For U+1F600, `beyond` is 0xF600. Its upper ten bits, 0x3D, give the unit 0xD83D, and its
      // lower ten, 0x200, give 0xDE00.
      int beyond = ((lead & 0x07) << 18 | rest(1) << 12 | rest(2) << 6 | rest(3)) - 0x10000;
      *out++ = 0xD800 + (beyond >> 10);
      *out++ = 0xDC00 + (beyond & 0x3FF);
      at += 4;
    }
  }
}

std::size_t GetUtf8Length(std::u16string_view text, SurrogatePairs pairs) {
  std::size_t count = 0;
  for (char16_t unit : text) count += unit < 0x80 ? 1 : unit < 0x800 ? 2 : 3;
  if (pairs == SurrogatePairs::kSeparate) return count;
  // The loop above counted three bytes for each half of a pair, six in all, but the combined form
  // has four.
  for (std::size_t i = 0; i < text.size(); ++i) count -= IsPair(text, i) ? 2 : 0;
  return count;
}

char* EncodeUtf8(std::u16string_view text, SurrogatePairs pairs, char* out) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    char16_t unit = text[i];
    if (unit < 0x80) {
      *out++ = unit;
    } else if (unit < 0x800) {
      *out++ = 0xC0 | unit >> 6;
      *out++ = 0x80 | (unit & 0x3F);
    } else if (pairs == SurrogatePairs::kCombined && IsPair(text, i)) {
      // `++i` also consumes the second unit, so that the loop doesn't write it again by itself.
      int character = 0x10000 + ((unit & 0x3FF) << 10 | (text[++i] & 0x3FF));
      *out++ = 0xF0 | character >> 18;
      *out++ = 0x80 | (character >> 12 & 0x3F);
      *out++ = 0x80 | (character >> 6 & 0x3F);
      *out++ = 0x80 | (character & 0x3F);
    } else {
      *out++ = 0xE0 | unit >> 12;
      *out++ = 0x80 | (unit >> 6 & 0x3F);
      *out++ = 0x80 | (unit & 0x3F);
    }
  }
  return out;
}

std::string ToUtf8(std::u16string_view text) {
  std::string bytes(GetUtf8Length(text, SurrogatePairs::kCombined), '\0');
  EncodeUtf8(text, SurrogatePairs::kCombined, bytes.data());
  return bytes;
}

}  // namespace orvane_api
