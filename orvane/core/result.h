#pragma once

#include <utility>

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

namespace severity {
/// Messages and warnings don't make a result fail; everything else does. The enumeration has a namespace of
/// its own instead of being an `enum class`, so that its values convert to numbers.
enum ErrorSeverity : int { Unset, Message, Warning, Error, Severe, Fatal, Multiple };
}  // namespace severity
using severity::ErrorSeverity;

class ORVANE_EXPORT Error {
 public:
  Error(int code = 1) : code_(code) {}
  Error(int code, String const& message) : code_(code), message_(message) {}
  Error(int code, ErrorSeverity severity) : code_(code), severity_(severity) {}
  /// The library never looks at `data`: it belongs to the caller.
  Error(int code, ErrorSeverity severity, String const& message, void* data = nullptr)
      : code_(code), severity_(severity), message_(message), data_(data) {}

  int GetCode() const { return code_; }
  ErrorSeverity GetSeverity() const { return severity_; }
  String const& GetMessage() const ORVANE_LENT { return message_; }
  void* GetData() const { return data_; }

  void SetCode(int code) { code_ = code; }
  void SetSeverity(ErrorSeverity severity) { severity_ = severity; }
  void SetMessage(String const& message) { message_ = message; }
  void SetData(void* data) { data_ = data; }
  void AddMessage(String const& text) { message_ += text; }

 private:
  int code_;
  ErrorSeverity severity_ = ErrorSeverity::Error;
  String message_;
  void* data_ = nullptr;
};

/// The result of an operation: a list of errors, empty for success. An error with code 0 is no error, and is
/// never added.
class ORVANE_EXPORT Result {
 public:
  Result() noexcept = default;
  Result(int code) : Result(Error(code)) {}
  Result(int code, String const& message) : Result(Error(code, message)) {}
  Result(int code, ErrorSeverity severity, String const& message, void* data = nullptr)
      : Result(Error(code, severity, message, data)) {}
  Result(Error const& error) { AddError(error); }
  Result(Result const& other) { Merge(other); }
  Result(Result&& other) noexcept : errors_(std::exchange(other.errors_, nullptr)) {}
  ~Result() {
    if (errors_) Free();
  }

  Result& operator=(Result const& other) {
    if (this != &other) *this = Result(other);
    return *this;
  }
  Result& operator=(Result&& other) noexcept {
    Result taken(std::move(other));
    std::swap(errors_, taken.errors_);
    return *this;
  }

  void AddError(Error const& error);
  void AddError(int code, String const& message) { AddError(Error(code, message)); }
  void AddError(int code, ErrorSeverity severity, String const& message, void* data = nullptr) {
    AddError(Error(code, severity, message, data));
  }
  void Merge(Result const& other);

  int Ok() const { return !errors_ || !HasFailure(); }
  int HasError() const { return !Ok(); }

  int NumberOfErrors() const;
  /// Null for an index out of range. The result owns the error. Valid until the result changes.
  Error* GetError(int index) const;
  /// 0 for success, the code of the only error, or 7 for several.
  int GetCode() const;
  /// The messages of all errors, a line each. Valid until the next change.
  String const& GetMessage() const ORVANE_LENT;

 private:
  struct ErrorList;

  bool HasFailure() const;
  void Free();

  ErrorList* errors_ = nullptr;
};

}  // namespace orvane_api
