#include "orvane/model/internal/encoding/value_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <iterator>

#include "orvane/core/internal/unicode.h"

namespace orvane_api {
namespace {

// Between these, doubles whose first digit is below 5 lie so close together that the shortest text which
// reads back has the same digits as that of `WriteDigits`.
constexpr double kSmallestClose = 5e-4;
constexpr double kFirstWithExponent = 1e16;

/// Reads numbers from a text, which it holds as single bytes for `std::from_chars`. A character beyond ASCII
/// becomes a "?", which is no part of a number.
class NumberReader {
 public:
  explicit NumberReader(std::u16string_view text) {
    char* out = buffer_;
    if (text.size() > sizeof(buffer_)) {
      long_.resize(text.size());
      out = long_.data();
    }
    next_ = out;
    for (char16_t unit : text) *out++ = unit < 0x80 ? static_cast<char>(unit) : '?';
    end_ = out;
  }
  NumberReader(NumberReader const&) = delete;
  NumberReader& operator=(NumberReader const&) = delete;

  bool IsAtEnd() const { return next_ == end_; }
  void Skip() { next_ += !IsAtEnd(); }

  enum Outcome { kNumber, kNoNumber, kTooLarge };
  /// Reads the number that begins here or behind white space; without one it stays where it is and gives 0.
  template <class Number>
  Outcome Read(Number& value) {
    if (IsSingleDigit()) {
      value = *next_++ - '0';
      return kNumber;
    }
    value = 0;
    char const* start = next_;
    while (start != end_ && (*start == ' ' || (*start >= '\t' && *start <= '\r'))) ++start;
    if (end_ - start > 1 && start[0] == '+' && start[1] != '-') ++start;
    auto const [end, error] = std::from_chars(start, end_, value);
    if (error == std::errc::invalid_argument) return kNoNumber;
    next_ = end;
    if (error == std::errc()) return kNumber;
    if constexpr (std::is_floating_point_v<Number>) value = GetLimit({start, end});
    return kTooLarge;
  }

 private:
  /// A shortcut: transforms and flags are full of single digits.
  bool IsSingleDigit() const {
    return end_ - next_ > 1 && next_[0] >= '0' && next_[0] <= '9' && (next_[1] == ' ' || next_[1] == ',');
  }

  /// The value for a number that a double can't hold: 0 if it is too small, infinity if it is too large.
  static double GetLimit(std::string_view text) {
    std::size_t const exponent = text.find_first_of("eE");
    bool const isSmall =
        exponent != text.npos ? text[exponent + 1] == '-' : text.starts_with("0.") || text.starts_with("-0.");
    double const limit = isSmall ? 0 : HUGE_VAL;
    return text[0] == '-' ? -limit : limit;
  }

  char const* next_;
  char const* end_;
  char buffer_[256];
  TextOf<char> long_;
};

/// Writes 16 digits, or 17 where 16 don't read back the same.
char* WriteDigits(double value, char (&buffer)[32]) {
  char* const end = std::to_chars(buffer, std::end(buffer), value, std::chars_format::general, 16).ptr;
  double read = 0;
  std::from_chars(buffer, end, read);
  if (read == value) return end;
  return std::to_chars(buffer, std::end(buffer), value, std::chars_format::general, 17).ptr;
}

}  // namespace

void AppendNumber(int value, TextBuffer& out) {
  char buffer[16];
  out.append(buffer, std::to_chars(buffer, std::end(buffer), value).ptr);
}

void AppendNumber(double value, TextBuffer& out) {
  double const size = std::abs(value);
  if (size < INT32_MAX && value == static_cast<int>(value) && !std::signbit(value)) {
    return AppendNumber(static_cast<int>(value), out);  // the same digits, found faster
  }
  char buffer[32];
  char* end = buffer;
  if (size >= kSmallestClose && size < kFirstWithExponent) {
    end = std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed).ptr;
  }
  // `WriteDigits` is slower, so it is only called where its digits may differ.
  char const* const first = std::find_if(buffer, end, [](char c) { return c >= '1' && c <= '9'; });
  if (first == end || *first >= '5') end = WriteDigits(value, buffer);
  out.append(buffer, end);
}

void AppendUTF16(std::u16string_view text, TextBuffer& out) {
  std::size_t const size = out.size();
  out.resize(size + GetUtf8Length(text, SurrogatePairs::kCombined));
  EncodeUtf8(text, SurrogatePairs::kCombined, out.data() + size);
}

void AppendLogicals(std::span<int const> values, TextBuffer& out) {
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (i > 0) out.push_back(' ');
    out.append(values[i] ? "true" : "false");
  }
}

bool ParseNumbers(std::u16string_view text, std::span<int> values) {
  NumberReader reader(text);
  for (int& value : values) {
    if (reader.Read(value) == NumberReader::kTooLarge) return false;
    reader.Skip();
  }
  return true;
}

bool ParseNumbers(std::u16string_view text, std::span<double> values) {
  NumberReader reader(text);
  for (double& value : values) {
    reader.Read(value);
    reader.Skip();
  }
  return true;
}

bool ParseNumberList(std::u16string_view text, NumberList<int>& values) {
  bool fits = true;
  ForEachToken(text, u" \t\n\r\v\f", [&](std::u16string_view token) {
    int value = 0;
    fits = fits && NumberReader(token).Read(value) != NumberReader::kTooLarge;
    values.push_back(value);
  });
  return fits;
}

bool ParseNumberList(std::u16string_view text, NumberList<double>& values) {
  NumberReader reader(text);
  double value;
  while (!reader.IsAtEnd() && reader.Read(value) != NumberReader::kNoNumber) {
    values.push_back(value);
    reader.Skip();
  }
  return true;
}

std::size_t ParseLogicals(std::u16string_view text, std::span<int> values) {
  std::size_t count = 0;
  ForEachToken(text, kBlankOrComma, [&](std::u16string_view word) {
    if (count < values.size()) values[count] = word != u"false" && word != u"0";
    ++count;
  });
  return count;
}

}  // namespace orvane_api
