/*
 * Checks the bounds and lasting addresses of the shared mutexes, and that nested locks keep other
 * threads out.
 */
#include "orvane/core/mutex.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace orvane_api {
namespace {

TEST(MutexPool, HasFifteenLocksThatLast) {
  EXPECT_EQ(GetMutex(-1), nullptr);
  EXPECT_EQ(GetMutex(15), nullptr);
  Mutex* last = GetMutex(14);
  ASSERT_NE(last, nullptr);
  DestroyMutexes();
  CreateMutexes();
  EXPECT_EQ(GetMutex(14), last);
}

TEST(MutexLock, KeepsOtherThreadsOutUntilTheOutermostEnds) {
  int count = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&count] {
      for (int k = 0; k < 20000; ++k) {
        MutexLock outer(GetMutex(8));
        { MutexLock inner(GetMutex(8)); }
        MutexLock none(nullptr);
        // A plain int, guarded by mutex 8 alone. If the end of the inner lock released it,
        // additions could be lost and the sum fall short of 4 * 20000.
        ++count;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(count, 80000);
}

}  // namespace
}  // namespace orvane_api
