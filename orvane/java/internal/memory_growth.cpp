#include "orvane/java/internal/memory_growth.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <mutex>

#include "orvane/core/internal/slabs.h"
#include "orvane/java/internal/collection.h"
#include "orvane/java/internal/java_members.h"

namespace orvane_api {
namespace {

/// The memory that the process uses, in bytes; 0 if the system doesn't tell.
std::size_t GetMemoryInUse() {
  static int const file = open("/proc/self/statm", O_RDONLY | O_CLOEXEC);
  char text[128] = "";
  std::size_t pages = 0;
  if (pread(file, text, sizeof text - 1, 0) > 0) std::sscanf(text, "%*u %zu", &pages);
  std::size_t const resident = pages * sysconf(_SC_PAGESIZE);
  return resident - std::min(resident, slabs::GetKeptMemory());
}

}  // namespace

void CollectGarbageAfterGrowth(JNIEnv* env) {
  constexpr std::size_t kUnnoticed = std::size_t{256} << 20;
  static std::mutex mutex;
  static std::size_t least = SIZE_MAX;  // since the last collection, whose garbage may be freed later
  std::lock_guard const lock(mutex);
  std::size_t const current = GetMemoryInUse();
  least = std::min(least, current);
  if (current - least < std::max(kUnnoticed, least / 2)) return;
  java::collectGarbage.Call(env);
  ReleaseCollectedPeers(env);
  least = current;
}

}  // namespace orvane_api
