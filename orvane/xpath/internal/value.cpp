/*
 * Converts between texts and numbers for expressions with from_chars and to_chars, which ignore
 * the locale.
 */
#include "orvane/xpath/internal/value.h"

#include <charconv>
#include <cmath>
#include <limits>

namespace orvane_xpath {

std::string_view TrimSpace(std::string_view text) {
  while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsSpace(text.back())) text.remove_suffix(1);
  return text;
}

double ToNumber(std::string_view text) {
  constexpr double kNotANumber = std::numeric_limits<double>::quiet_NaN();
  text = TrimSpace(text);
  bool const isNegative = text.starts_with('-');
  std::string_view const digits = text.substr(isNegative);
  // from_chars would also take "inf", "nan" and a second minus, so the first character must be a
  // digit or a point.
  if (digits.empty() || !(digits[0] == '.' || (digits[0] >= '0' && digits[0] <= '9'))) return kNotANumber;

  double number = 0;
  auto const [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (end != digits.data() + digits.size()) return kNotANumber;
  if (error == std::errc::result_out_of_range) {
    // The same error reports numbers too large and too small, and leaves `number` unchanged. The
    // spelling decides: "1e999" gives infinity, while "1e-999" gives 0.
    bool const isSmall = digits.find_first_not_of('0') == digits.find('.') || digits.find('-') != digits.npos;
    number = isSmall ? 0 : std::numeric_limits<double>::infinity();
  }
  return isNegative ? -number : number;
}

std::string ToText(double number) {
  if (std::isnan(number)) return "NaN";
  if (std::isinf(number)) return number > 0 ? "Infinity" : "-Infinity";
  // Negative zero also ends here and loses its sign.
  if (number == 0) return "0";
  char digits[400];  // the smallest number has 343
  char* const end = std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr;
  return std::string(digits, end);
}

}  // namespace orvane_xpath
