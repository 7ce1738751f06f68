#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "orvane/core/containers.h"

/// How documents write values as text. Numbers never depend on the locale.
namespace orvane_api {

using TextBuffer = TextOf<char>;
template <class Number>
using NumberList = VectorOf<Number>;

void AppendNumber(int value, TextBuffer& out);
/// In the form of printf's "%.16g", or with a 17th digit where 16 don't read back the same number.
void AppendNumber(double value, TextBuffer& out);
template <class Number>
void AppendNumbers(std::span<Number const> values, TextBuffer& out) {
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (i > 0) out.push_back(' ');
    AppendNumber(values[i], out);
  }
}
void AppendUTF16(std::u16string_view text, TextBuffer& out);
/// As "true" and "false".
void AppendLogicals(std::span<int const> values, TextBuffer& out);

// Parsing is lenient: a text without a number is 0, and 12px is 12. Only an integer beyond 32 bits is
// refused.

/// Fills `values` with numbers that have any one character between them; missing ones are 0. Returns false
/// when an integer is too large, and then leaves the places behind it unchanged.
bool ParseNumbers(std::u16string_view text, std::span<int> values);
bool ParseNumbers(std::u16string_view text, std::span<double> values);
/// Reads a list of any length. White space separates integers; doubles may also have one other character
/// between them, like a comma.
bool ParseNumberList(std::u16string_view text, NumberList<int>& values);
bool ParseNumberList(std::u16string_view text, NumberList<double>& values);

/// Reads words between blanks and commas: "false" and "0" give 0, all others 1. Returns the number of words,
/// even if `values` takes only the first of them. Places without a word stay unchanged.
std::size_t ParseLogicals(std::u16string_view text, std::span<int> values);

/// In a default, only the words "true" and "1" are 1.
inline int ParseLogicalDefault(std::u16string_view word) { return word == u"true" || word == u"1"; }

/// Calls `use` for each run of units that aren't separators.
template <class Use>
void ForEachToken(std::u16string_view text, std::u16string_view separators, Use use) {
  std::size_t end = 0;
  while (true) {
    std::size_t const start = text.find_first_not_of(separators, end);
    if (start == text.npos) return;
    end = std::min(text.find_first_of(separators, start), text.size());
    use(text.substr(start, end - start));
  }
}

inline constexpr std::u16string_view kWhiteSpace = u" \t\r\n";
inline constexpr std::u16string_view kBlankOrComma = u" ,";

}  // namespace orvane_api
