#pragma once

#include <netinet/in.h>
#include <openssl/ssl.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "orvane/core/internal/web/web_connection.h"

namespace orvane_api {

/// A local web server for one test. It answers one request per connection, and uses TLS if it gets settings
/// for that.
class WebServer {
 public:
  /// Returns the whole response to a request.
  using Answer = std::function<std::string(std::string const& request)>;

  explicit WebServer(Answer answer, SSL_CTX* secure = nullptr)
      : answer_(std::move(answer)), secure_(secure), listener_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = std::to_string(ntohs(address.sin_port));
    listen(listener_, 16);
    thread_ = std::thread([this] { Serve(); });
  }
  WebServer(WebServer const&) = delete;
  WebServer& operator=(WebServer const&) = delete;
  ~WebServer() {
    shutdown(listener_, SHUT_RDWR);
    thread_.join();
    close(listener_);
  }

  std::string const& GetPort() const { return port_; }
  std::string GetUrl(std::string const& path) const { return "http://127.0.0.1:" + port_ + path; }

  /// The requests since the last call. Call it only when no request is running.
  std::vector<std::string> TakeRequests() { return std::exchange(requests_, {}); }

 private:
  void Serve() {
    BrokenPipeGuard const guard;  // a client may disconnect before the end of a response
    for (int client; (client = accept(listener_, nullptr, nullptr)) >= 0;) {
      timeval const patience = {5, 0};
      setsockopt(client, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
      setsockopt(client, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
      std::unique_ptr<BIO, decltype(&BIO_free_all)> connection(BIO_new_socket(client, BIO_CLOSE),
                                                               BIO_free_all);
      if (secure_) connection.reset(BIO_push(BIO_new_ssl(secure_, 0), connection.release()));
      Serve(connection.get());
    }
  }

  void Serve(BIO* connection) {
    std::string request;
    while (!request.ends_with("\r\n\r\n")) {
      char piece[1000];
      int const received = BIO_read(connection, piece, sizeof piece);
      if (received <= 0) return;
      request.append(piece, received);
    }
    std::string const answer = answer_(request);
    requests_.push_back(std::move(request));
    BIO_write(connection, answer.data(), answer.size());
  }

  Answer const answer_;
  SSL_CTX* const secure_;
  int const listener_;
  std::string port_;
  std::vector<std::string> requests_;
  std::thread thread_;
};

}  // namespace orvane_api
