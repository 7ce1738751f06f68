#pragma once

#include <cstddef>
#include <string_view>

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// Splits a text into tokens, which have one or more delimiters between them. Both texts must outlive the
/// tokenizer.
class ORVANE_EXPORT StringTokenizer {
 public:
  StringTokenizer(char16_t const* text, char16_t const* delimiters);

  /// Null when no token is left. Valid until the next call.
  char16_t const* NextToken();
  int HasMoreTokens() const;

 private:
  std::u16string_view text_;
  std::u16string_view delimiters_;
  std::size_t position_ = 0;
  String token_;
};

}  // namespace orvane_api
