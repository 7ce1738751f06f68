#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace orvane_api {

/// How UTF-8 holds a character beyond U+FFFF, which takes two units of UTF-16.
enum class SurrogatePairs {
  kCombined,  ///< As one sequence of four bytes: real UTF-8, for files and their names.
  kSeparate,  ///< As two sequences of three bytes, one for each unit: for the 8-bit copies of texts.
};

/// The number of units that the bytes decode to, or nothing when they aren't UTF-8. Both forms of a surrogate
/// pair are read, and so is a surrogate by itself.
std::optional<std::size_t> GetUtf16Length(std::string_view bytes);

/// Decodes bytes that `GetUtf16Length` accepted, and returns the end of the output.
char16_t* DecodeUtf8(std::string_view bytes, char16_t* out);

/// The exact number of bytes that `EncodeUtf8` writes.
std::size_t GetUtf8Length(std::u16string_view text, SurrogatePairs pairs);

/// Returns the end of the output. A surrogate without its partner is written by itself.
char* EncodeUtf8(std::u16string_view text, SurrogatePairs pairs, char* out);

/// Converts to real UTF-8, with combined pairs.
std::string ToUtf8(std::u16string_view text);

}  // namespace orvane_api
