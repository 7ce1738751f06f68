#pragma once

#include <mutex>

#include "orvane/core/allocator.h"
#include "orvane/core/export.h"

namespace orvane_api {

/// A recursive mutex: the thread that holds it may lock it again, and must unlock it as often.
class ORVANE_EXPORT Mutex : public Allocator {
 public:
  void Lock() { mutex_.lock(); }
  void Unlock() { mutex_.unlock(); }

 private:
  std::recursive_mutex mutex_;
};

/// Holds the mutex as long as it lives; a null mutex guards nothing.
class ORVANE_EXPORT MutexLock {
 public:
  explicit MutexLock(Mutex* mutex) : mutex_(mutex) {
    if (mutex_) mutex_->Lock();
  }
  MutexLock(MutexLock const&) = delete;
  MutexLock& operator=(MutexLock const&) = delete;
  ~MutexLock() {
    if (mutex_) mutex_->Unlock();
  }

 private:
  Mutex* mutex_;
};

/// Mutexes that programs and their plug-ins may share, by index: 0 to 14, null for any other. The library
/// itself locks none of them. They are made at the first call, and never destroyed.
ORVANE_EXPORT Mutex* GetMutex(int index);

ORVANE_EXPORT void CreateMutexes();
/// Does nothing, since other threads may hold the mutexes.
ORVANE_EXPORT void DestroyMutexes();

}  // namespace orvane_api
