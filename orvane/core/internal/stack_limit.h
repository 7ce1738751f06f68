#pragma once

#include <cstdint>

namespace orvane_api {

/// How far the stack of a thread reaches. Functions that call themselves as deep as what a caller gives them
/// is nested ask it on the way, and fail before the stack ends.
class StackLimit {
 public:
  static StackLimit const& OfThread();

  /// Whether what is left is only enough for functions that don't go deep.
  [[gnu::always_inline]] bool IsNear() const {
    return reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0)) - end_ < reserve_;
  }

 private:
  StackLimit();

  std::uintptr_t end_ = 0;  // the stack grows down to it
  std::uintptr_t reserve_ = 0;
};

}  // namespace orvane_api
