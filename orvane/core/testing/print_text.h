#pragma once

#include <ostream>

#include "orvane/core/string.h"

namespace orvane_api {

/// Lets a failed expectation show the text.
inline void PrintTo(String const& text, std::ostream* out) {
  char const* bytes = text;
  *out << '"' << (bytes ? bytes : "") << '"';
}

}  // namespace orvane_api
