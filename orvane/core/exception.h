#pragma once

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// Thrown by value for misuse and by operations that return a value and so can't return a `Result`.
class ORVANE_EXPORT Exception {
 public:
  /// The codes that mostly come without a message.
  enum Code : int { kOutOfRange = 16, kStreamFailed = 17, kDivisionByZero = 18 };

  Exception(int code) : code_(code) {}
  Exception(int code, String const& message) : code_(code), message_(message) {}

  int GetCode() const { return code_; }
  String const& GetMessage() const { return message_; }
  void SetCode(int code) { code_ = code; }
  void SetMessage(String const& message) { message_ = message; }

 private:
  int code_;
  String message_;
};

}  // namespace orvane_api
