#pragma once

#include <jni.h>

#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>

namespace orvane_api {

/// A recursive mutex that lets nobody wait for ever: who has waited for a while gets it before those that
/// come after him. Else a thread that loads one document after the other would keep it for seconds.
class JavaLock {
 public:
  void lock() {
    if (!IsOwn()) {
      bool const isMine = waiting_ == 0 && (mutex_.try_lock() || mutex_.try_lock_for(kPatience));
      if (!isMine) WaitInLine();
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
  void WaitInLine() {
    ++waiting_;
    std::lock_guard const first(line_);
    mutex_.lock();
    --waiting_;
  }

  std::timed_mutex mutex_;
  std::mutex line_;
  std::atomic<int> waiting_ = 0;  // in the line
  std::atomic<std::thread::id> owner_;
  int depth_ = 0;
};

/// What all natives that touch objects hold. Java releases peers until the last moment of the process, so the
/// lock is never destroyed.
JavaLock& GetJavaLock();

/// The environment of the calling thread, null when that doesn't run Java.
JNIEnv* GetEnvironment();

/// The same, but a thread that doesn't run Java does so from now on, up to its end: to begin takes longer
/// than all that a single object needs of it. Null when there is no virtual machine any more.
JNIEnv* UseEnvironment();

}  // namespace orvane_api
