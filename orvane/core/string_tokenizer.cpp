/*
 * Walks through a text by position, skipping delimiters and copying each token into a member.
 */
#include "orvane/core/string_tokenizer.h"

#include <algorithm>

namespace orvane_api {

StringTokenizer::StringTokenizer(char16_t const* text, char16_t const* delimiters)
    : text_(text, String::GetStringLength(text)),
      delimiters_(delimiters, String::GetStringLength(delimiters)) {}

char16_t const* StringTokenizer::NextToken() {
  std::size_t start = text_.find_first_not_of(delimiters_, position_);
  // Without a token, `start` is `npos`, and so is this search; the minimum moves the position to
  // the end, where later calls find nothing either.
  position_ = std::min(text_.find_first_of(delimiters_, start), text_.size());
  if (start == text_.npos) return nullptr;
  token_.Set(text_.data() + start, static_cast<int>(position_ - start));
  return token_;
}

int StringTokenizer::HasMoreTokens() const {
  return text_.find_first_not_of(delimiters_, position_) != text_.npos;
}

}  // namespace orvane_api
