#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>

namespace orvane_api {

/// A recursive mutex for which nobody waits for long. Whoever comes while it is free takes it: to hand it on
/// in turn would have each small call wake up another thread. But who has waited for a while gets it before
/// all that come later. Else a thread that loads one document after the other would keep it for seconds.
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

  // Only a thread's own answer counts, and that it gave itself.
  bool IsOwn() const { return owner_.load(std::memory_order_relaxed) == std::this_thread::get_id(); }
  void SetOwner(std::thread::id owner) { owner_.store(owner, std::memory_order_relaxed); }
  void LockFirst() {
    ++impatient_;
    mutex_.lock();
    if (--impatient_ == 0) impatient_.notify_all();
  }

  std::timed_mutex mutex_;
  std::atomic<int> impatient_ = 0;  // all others wait for these
  std::atomic<std::thread::id> owner_;
  int depth_ = 0;
};

/// What all natives that touch objects hold. Java releases peers until the last moment of the process, so the
/// lock is never destroyed.
inline JavaLock& GetJavaLock() {
  static auto& lock = *new JavaLock;
  return lock;
}

}  // namespace orvane_api
