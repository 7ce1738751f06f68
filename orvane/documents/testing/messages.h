#pragma once

#include <string>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/result.h"

namespace orvane_api {

/// All messages of a result with their codes, errors with "!" in front: "!513 Duplicate id: id1|520 ...".
inline std::string JoinMessages(Result const& result) {
  std::string messages;
  for (int i = 0; i < result.NumberOfErrors(); ++i) {
    Error const& error = *result.GetError(i);
    if (i > 0) messages += "|";
    if (error.GetSeverity() == ErrorSeverity::Error) messages += "!";
    messages += std::to_string(error.GetCode()) + " " + ToUtf8(error.GetMessage().View());
  }
  return messages;
}

}  // namespace orvane_api
