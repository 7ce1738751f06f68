#pragma once

#include <atomic>
#include <cstdint>

namespace orvane_api {

/// Tells threads whether what they remember still holds. Nobody who changes that has to know them, and it
/// costs nothing as long as they remember nothing.
class Generation {
 public:
  /// Marks what a thread remembers. It holds as long as `Take` gives the same.
  class Stamp {
   public:
    Stamp() = default;
    bool operator==(Stamp const& other) const { return current_ == other.current_; }

   private:
    friend class Generation;
    std::uint64_t seen_ = 0;
    std::uint64_t current_ = 0;
  };

  /// To be taken before the thread looks.
  Stamp Take() const {
    Stamp stamp;
    stamp.seen_ = number_.load(std::memory_order_relaxed);
    stamp.current_ = stamp.seen_ | 1;
    return stamp;
  }
  /// To be asked when it has looked: false when it must not remember what it found.
  bool Keep(Stamp const& stamp) {
    // Another thread may have changed its own tree meanwhile, and taken the number with it.
    if (stamp.seen_ == stamp.current_) return number_.load(std::memory_order_relaxed) == stamp.current_;
    std::uint64_t expected = stamp.seen_;
    return number_.compare_exchange_strong(expected, stamp.current_, std::memory_order_relaxed);
  }
  /// Must be called before anything changes that may be remembered.
  void End() {
    if (number_.load(std::memory_order_relaxed) & 1) number_.fetch_add(1, std::memory_order_relaxed);
  }

 private:
  std::atomic<std::uint64_t> number_ = 0;  // odd while some thread may remember something
};

}  // namespace orvane_api
