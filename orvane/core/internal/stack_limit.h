#pragma once

#include <cstdint>

namespace orvane_api {

/// The end of a thread's stack. Functions that recurse as deep as the caller's data is nested check it on the
/// way, and fail before the stack overflows.
class StackLimit {
 public:
  static StackLimit const& OfThread();

  /// Whether the rest of the stack is only enough for functions without deep recursion.
  [[gnu::always_inline]] bool IsNear() const {
    return reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0)) - end_ < reserve_;
  }

 private:
  StackLimit();

  std::uintptr_t end_ = 0;  // the stack grows down to it
  std::uintptr_t reserve_ = 0;
};

}  // namespace orvane_api
