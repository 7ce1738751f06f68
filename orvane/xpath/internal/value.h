#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "orvane/xpath/internal/node.h"

namespace orvane_xpath {

/// The result of an expression. Texts are in UTF-8.
using Value = std::variant<NodeSet, double, std::string, bool>;

/// NaN unless the text is a number without a leading "+". Exponents are allowed, unlike in XPath, as
/// documents have such numbers.
double ToNumber(std::string_view text);
/// Without an exponent, and with as many digits as it takes to read the same number again.
std::string ToText(double number);
inline std::string ToText(bool value) { return value ? "true" : "false"; }
inline bool ToLogical(double number) { return number < 0 || number > 0; }

/// A text without the white space that XPath doesn't count.
std::string_view TrimSpace(std::string_view text);
inline bool IsSpace(char16_t unit) { return unit == u' ' || unit == u'\t' || unit == u'\n' || unit == u'\r'; }

}  // namespace orvane_xpath
