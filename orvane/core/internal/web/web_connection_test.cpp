#include "orvane/core/internal/web/web_connection.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>

#include "orvane/core/exception.h"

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

TEST(WebConnection, GivesUpOnServersThatStaySilent) {
  int const listener = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in place = {};
  place.sin_family = AF_INET;
  place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof place;
  ASSERT_EQ(0, bind(listener, reinterpret_cast<sockaddr*>(&place), size));
  ASSERT_EQ(0, getsockname(listener, reinterpret_cast<sockaddr*>(&place), &size));
  ASSERT_EQ(0, listen(listener, 1));

  WebAddress address;
  address.host = "127.0.0.1";
  address.port = std::to_string(ntohs(place.sin_port));
  WebConnection connection(address, std::chrono::milliseconds(50));
  connection.Send("GET / HTTP/1.0\r\n\r\n");
  char byte;
  try {
    connection.Receive(&byte, 1);
    ADD_FAILURE();
  } catch (Exception const& exception) {
    EXPECT_EQ(exception.GetMessage(), "Sockets: RECV failed");
  }
  close(listener);
}

}  // namespace
}  // namespace orvane_api
