#pragma once

#include <atomic>
#include <cstdint>

namespace orvane_api {

/// Tells threads whether their cached results are still valid. Code that invalidates results calls `End`: it
/// needn't know the threads, and pays nothing while none has cached anything.
class Generation {
 public:
  /// Belongs to a cached result. It is valid as long as `Take` returns an equal stamp.
  class Stamp {
   public:
    Stamp() = default;
    bool operator==(Stamp const& other) const { return current_ == other.current_; }

   private:
    friend class Generation;
    std::uint64_t seen_ = 0;
    std::uint64_t current_ = 0;
  };

  /// Must be called before the thread works out the result.
  Stamp Take() const {
    Stamp stamp;
    stamp.seen_ = number_.load(std::memory_order_relaxed);
    stamp.current_ = stamp.seen_ | 1;
    return stamp;
  }
  /// Must be called once the thread has the result. Returns false when the thread must not cache it.
  bool Keep(Stamp const& stamp) {
    // Another thread may have changed its own tree meanwhile, which changes the number, too.
    if (stamp.seen_ == stamp.current_) return number_.load(std::memory_order_relaxed) == stamp.current_;
    std::uint64_t expected = stamp.seen_;
    return number_.compare_exchange_strong(expected, stamp.current_, std::memory_order_relaxed);
  }
  /// Must be called before any change that makes cached results invalid.
  void End() {
    if (number_.load(std::memory_order_relaxed) & 1) number_.fetch_add(1, std::memory_order_relaxed);
  }

 private:
  std::atomic<std::uint64_t> number_ = 0;  // odd while a thread may have cached something
};

}  // namespace orvane_api
