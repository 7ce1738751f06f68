/*
 * Builds a Result from a fixed code and severity, and a message pattern filled with two texts.
 */
#include "orvane/model/internal/value_errors.h"

namespace orvane_api {

Result ValueError::operator()(String const& first, String const& second) const {
  auto bytes = [](String const& text) { return text.IsEmpty() ? "" : static_cast<char const*>(text); };
  return Result(code, severity, String::Format(message, bytes(first), bytes(second)));
}

}  // namespace orvane_api
