/*
 * Keeps the errors of a result in a heap list that exists only after a real error, so success is a
 * null pointer. Code and message depend on the count: none, the only error's own, or a combined
 * value.
 */
#include "orvane/core/result.h"

#include <algorithm>
#include <mutex>

#include "orvane/core/containers.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"

namespace orvane_api {

struct Result::ErrorList : Allocator {
  VectorOf<Error> errors;
  String joined;
};

void Result::AddError(Error const& error) {
  // Dropped before the list is made, so code 0 leaves a success without one.
  if (error.GetCode() == 0) return;
  if (!errors_) errors_ = New<ErrorList>();
  errors_->errors.push_back(error);
}

void Result::Merge(Result const& other) {
  // Merging a result into itself would grow the vector while the loop walks through it.
  if (!other.errors_ || this == &other) return;
  for (Error const& error : other.errors_->errors) AddError(error);
}

int Result::NumberOfErrors() const { return errors_ ? static_cast<int>(errors_->errors.size()) : 0; }

Error* Result::GetError(int index) const {
  return index >= 0 && index < NumberOfErrors() ? &errors_->errors[index] : nullptr;
}

int Result::GetCode() const {
  int count = NumberOfErrors();
  if (count == 0) return 0;
  return count == 1 ? errors_->errors.front().GetCode() : kSeveralErrors;
}

String const& Result::GetMessage() const {
  int count = NumberOfErrors();
  if (count == 0) return String::EmptyString();
  if (count == 1) return errors_->errors.front().GetMessage();

  // Built in a local string first, so the stored text is touched only if it differs.
  String joined = errors_->errors.front().GetMessage();
  for (int i = 1; i < count; ++i) {
    joined += u'\n';
    joined += errors_->errors[i].GetMessage();
  }
  // The errors may have changed since the last call. If not, the old text must stay: another thread may be
  // reading it.
  static std::mutex replacing;
  std::lock_guard lock(replacing);
  if (errors_->joined != joined) errors_->joined = std::move(joined);
  return errors_->joined;
}

// Needs a list, which `Ok` checks first. An `Unset` severity counts as a failure.
bool Result::HasFailure() const {
  return std::any_of(errors_->errors.begin(), errors_->errors.end(), [](Error const& error) {
    return error.GetSeverity() != ErrorSeverity::Message && error.GetSeverity() != ErrorSeverity::Warning;
  });
}

void Result::Free() { delete errors_; }

}  // namespace orvane_api
