#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>

namespace orvane_api {

/// A recursive mutex for which no thread waits long. When it is free, any thread may take it: a queue would
/// make each short call wake up another thread. But a thread that has waited for a while gets it before all
/// later ones. Otherwise a thread that loads one document after the other would keep it for seconds.
class JavaLock {
 public:
  void lock() {
    if (!IsOwn()) {
      while (int const impatient = impatient_) impatient_.wait(impatient);
      if (!mutex_.try_lock() && !mutex_.try_lock_for(kPatience)) LockFirst();
      SetOwner(std::this_thread::get_id());
    }
    ++depth_;
  }
  bool try_lock() {
    if (!IsOwn()) {
      if (!mutex_.try_lock()) return false;
      SetOwner(std::this_thread::get_id());
    }
    ++depth_;
    return true;
  }
  void unlock() {
    if (--depth_ > 0) return;
    SetOwner({});
    mutex_.unlock();
  }

 private:
  static constexpr std::chrono::milliseconds kPatience{20};

  // Relaxed order is enough: a thread only looks for its own id, which it has stored itself.
  bool IsOwn() const { return owner_.load(std::memory_order_relaxed) == std::this_thread::get_id(); }
  void SetOwner(std::thread::id owner) { owner_.store(owner, std::memory_order_relaxed); }
  void LockFirst() {
    ++impatient_;
    mutex_.lock();
    if (--impatient_ == 0) impatient_.notify_all();
  }

  std::timed_mutex mutex_;
  std::atomic<int> impatient_ = 0;  // threads that have waited for a while; others let them go first
  std::atomic<std::thread::id> owner_;
  int depth_ = 0;
};

/// The lock that native methods hold while they use objects. It is never destroyed, since Java releases peers
/// until the process ends.
inline JavaLock& GetJavaLock() {
  static auto& lock = *new JavaLock;
  return lock;
}

}  // namespace orvane_api
