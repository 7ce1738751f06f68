#pragma once

#include <openssl/bio.h>
#include <signal.h>

#include <chrono>
#include <memory>
#include <string_view>

#include "orvane/core/internal/web/web_address.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// Blocks SIGPIPE on its thread while it lives: a write to a closed connection would end the process.
class BrokenPipeGuard {
 public:
  BrokenPipeGuard();
  BrokenPipeGuard(BrokenPipeGuard const&) = delete;
  BrokenPipeGuard& operator=(BrokenPipeGuard const&) = delete;
  ~BrokenPipeGuard();

 private:
  sigset_t previous_;
  bool wasPending_;
};

/// Throws an `Exception` with code 17, as for all failures on the web.
[[noreturn]] void FailOnWeb(String const& message);

/// A connection to the server of an address. For https it is encrypted, and the server must have a trusted
/// certificate for its host name. Failures throw an `Exception` with code 17.
class WebConnection {
 public:
  /// `timeout` is the timeout for connecting, and for each single transfer.
  explicit WebConnection(WebAddress const& address,
                         std::chrono::milliseconds timeout = std::chrono::seconds(60));

  void Send(std::string_view bytes);
  /// Returns the number of bytes received, 0 when the server has closed the connection.
  int Receive(char* buffer, int n);

 private:
  struct Free {
    void operator()(BIO* connection) const { BIO_free_all(connection); }
  };

  void Secure(std::string const& host);

  BrokenPipeGuard guard_;
  std::unique_ptr<BIO, Free> connection_;
};

}  // namespace orvane_api
