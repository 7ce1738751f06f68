#include "orvane/core/internal/web_connection.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace orvane_api {
namespace {

TEST(BrokenPipeGuard, KeepsTheProcessAliveAndNoSignalBehind) {
  int ends[2];
  ASSERT_EQ(0, pipe(ends));
  close(ends[0]);
  {
    BrokenPipeGuard guard;
    EXPECT_EQ(-1, write(ends[1], "x", 1));
  }
  close(ends[1]);
  sigset_t blocked;
  pthread_sigmask(SIG_SETMASK, nullptr, &blocked);
  EXPECT_FALSE(sigismember(&blocked, SIGPIPE));
}

}  // namespace
}  // namespace orvane_api
