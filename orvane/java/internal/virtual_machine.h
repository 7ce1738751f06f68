#pragma once

#include <jni.h>

#include <mutex>

namespace orvane_api {

/// What all natives that touch objects hold. The finaliser releases peers until the last moment of the
/// process, so the lock is never destroyed.
std::recursive_mutex& GetJavaLock();

/// The environment of the calling thread, null when that doesn't run Java.
JNIEnv* GetEnvironment();

/// The same, but a thread that doesn't run Java does so for as long as this lives. Null when there is no
/// virtual machine any more.
class ThreadEnvironment {
 public:
  ThreadEnvironment();
  ThreadEnvironment(ThreadEnvironment const&) = delete;
  ThreadEnvironment& operator=(ThreadEnvironment const&) = delete;
  ~ThreadEnvironment();

  JNIEnv* Get() const { return env_; }

 private:
  JNIEnv* env_;
  bool isAttached_ = false;
};

}  // namespace orvane_api
