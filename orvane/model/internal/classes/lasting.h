#pragma once

#include <atomic>
#include <mutex>
#include <new>
#include <utility>

#include "orvane/core/allocator.h"

namespace orvane_api {

/// A value that can be replaced while other threads read it without a lock. References to former values stay
/// valid as long as this object lives. Writers need a lock of their own.
template <class T>
class Lasting {
 public:
  Lasting() = default;
  Lasting(Lasting const&) = delete;
  Lasting& operator=(Lasting const&) = delete;
  ~Lasting() {
    for (Shown* shown = latest_; shown;) delete std::exchange(shown, shown->older);
  }

  /// Null before the first `Set` and after `Clear`.
  T* Get() const {
    Shown* shown = latest_.load(std::memory_order_acquire);
    return shown && !shown->isCleared.load(std::memory_order_relaxed) ? &shown->value : nullptr;
  }

  /// Makes the value when there is none. `mutex` is the writers' lock.
  template <class Mutex, class Make>
  T& GetOrMake(Mutex& mutex, Make make) {
    if (T* value = Get()) return *value;
    std::lock_guard lock(mutex);
    if (T* value = Get()) return *value;
    return Set(make());
  }

  T& Set(T value) {
    auto* shown = new Shown{{}, std::move(value), latest_.load(std::memory_order_relaxed), false};
    if (!shown) throw std::bad_alloc();
    latest_.store(shown, std::memory_order_release);
    return shown->value;
  }

  void Clear() {
    if (Shown* shown = latest_.load(std::memory_order_relaxed)) shown->isCleared = true;
  }

 private:
  struct Shown : Allocator {
    T value;
    Shown* older;
    std::atomic<bool> isCleared;
  };

  std::atomic<Shown*> latest_ = nullptr;
};

}  // namespace orvane_api
