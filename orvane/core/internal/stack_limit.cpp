/*
 * Asks the system once per thread where its stack ends, and keeps a quarter of the stack, at most
 * 64 KiB, as reserve; if that fails, both stay 0 and IsNear returns false.
 */
#include "orvane/core/internal/stack_limit.h"

#include <pthread.h>

#include <algorithm>

namespace orvane_api {

StackLimit const& StackLimit::OfThread() {
  thread_local StackLimit const limit;
  return limit;
}

StackLimit::StackLimit() {
  pthread_attr_t attributes;
  if (pthread_getattr_np(pthread_self(), &attributes) != 0) return;
  void* end = nullptr;
  std::size_t size = 0;
  if (pthread_attr_getstack(&attributes, &end, &size) == 0) {
    end_ = reinterpret_cast<std::uintptr_t>(end);
    reserve_ = std::min<std::size_t>(size / 4, 64 * 1024);
  }
  pthread_attr_destroy(&attributes);
}

}  // namespace orvane_api
