#pragma once

#include <openssl/bio.h>
#include <signal.h>

#include <chrono>
#include <memory>
#include <string_view>

#include "orvane/core/internal/web/web_address.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// Keeps a write to a closed connection from ending the process, on the thread that it lives on.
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

/// Throws the `Exception` with which everything on the web fails.
[[noreturn]] void FailOnWeb(String const& message);

/// A connection to the server of an address, encrypted for a secure one after its certificate has proved to
/// be valid and the host's own. Failures throw an `Exception` with code 17.
class WebConnection {
 public:
  /// A server that sends nothing and takes nothing for as long as `patience` has failed.
  explicit WebConnection(WebAddress const& address,
                         std::chrono::milliseconds patience = std::chrono::seconds(60));

  void Send(std::string_view bytes);
  /// Answers the number of bytes received, 0 when the server has closed the connection.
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
