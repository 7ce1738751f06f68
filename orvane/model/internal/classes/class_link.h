#pragma once

#include <atomic>
#include <cstdint>

namespace orvane_api {

class ClassDescriptorImpl;

/// All classes by their values, and a count of changes. It grows when a class is added, removed or renamed,
/// and when a newer description changes its fields.
struct ClassValues {
  static constexpr short kHighest = 32760;

  static ClassDescriptorImpl* Find(short value) {
    return value > 0 ? classes[value].load(std::memory_order_acquire) : nullptr;
  }
  /// 0 for null.
  static short GetValue(ClassDescriptorImpl const* found);

  static inline std::atomic<ClassDescriptorImpl*> classes[INT16_MAX + 1];
  static inline std::atomic<std::uint64_t> changes = 1;
};

/// Caches the class that a search has found, until `ClassValues::changes` grows.
class ClassLink {
 public:
  template <class Search>
  ClassDescriptorImpl* Get(Search search) {
    std::uint64_t now = ClassValues::changes.load(std::memory_order_acquire);
    std::uint64_t known = known_.load(std::memory_order_relaxed);
    if (known >> 16 == now) return ClassValues::Find(static_cast<short>(known & 0xffff));
    ClassDescriptorImpl* found = search();
    known_.store(now << 16 | static_cast<std::uint16_t>(ClassValues::GetValue(found)),
                 std::memory_order_relaxed);
    return found;
  }

  void Forget() { known_ = 0; }

 private:
  std::atomic<std::uint64_t> known_ = 0;  // the count of changes, and in the lowest 16 bits the class value
};

}  // namespace orvane_api
