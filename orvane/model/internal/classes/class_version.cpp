/*
 * Orders version texts piece by piece, with digit runs compared as numbers of any length, since
 * they are never converted to an integer.
 */
#include "orvane/model/internal/classes/class_version.h"

#include <algorithm>

namespace orvane_api {
namespace {

/// Removes the digits at the front of a text, and returns them without leading zeros.
std::u16string_view TakeDigits(std::u16string_view& text) {
  std::size_t const end = std::min(text.find_first_not_of(u"0123456789"), text.size());
  std::u16string_view digits = text.substr(0, end);
  text.remove_prefix(end);
  // A run of zeros becomes empty, so "0" equals "00".
  digits.remove_prefix(std::min(digits.find_first_not_of(u'0'), digits.size()));
  return digits;
}

}  // namespace

int CompareVersions(std::u16string_view a, std::u16string_view b) {
  auto const isDigit = [](char16_t unit) { return unit >= u'0' && unit <= u'9'; };
  while (!a.empty() && !b.empty()) {
    if (isDigit(a[0]) && isDigit(b[0])) {
      std::u16string_view const numberOfA = TakeDigits(a);
      std::u16string_view const numberOfB = TakeDigits(b);
      // Without leading zeros, the longer number is the larger one; equal lengths compare digit by
      // digit.
      if (numberOfA.size() != numberOfB.size()) return numberOfA.size() < numberOfB.size() ? -1 : 1;
      if (int const order = numberOfA.compare(numberOfB)) return order;
    } else {
      if (a[0] != b[0]) return a[0] - b[0];
      a.remove_prefix(1);
      b.remove_prefix(1);
    }
  }
  // The version with text left is newer: "1.10a" follows "1.10".
  return static_cast<int>(!a.empty()) - static_cast<int>(!b.empty());
}

}  // namespace orvane_api
