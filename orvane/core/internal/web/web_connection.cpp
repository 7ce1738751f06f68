#include "orvane/core/internal/web/web_connection.h"

#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <time.h>

#include <cerrno>

#include "orvane/core/exception.h"

namespace orvane_api {
namespace {

sigset_t BrokenPipe() {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGPIPE);
  return signals;
}

bool IsBrokenPipePending() {
  sigset_t pending;
  return sigpending(&pending) == 0 && sigismember(&pending, SIGPIPE) == 1;
}

using Addresses = std::unique_ptr<BIO_ADDRINFO, decltype(&BIO_ADDRINFO_free)>;

Addresses Resolve(WebAddress const& address) {
  BIO_ADDRINFO* found = nullptr;
  if (!BIO_lookup_ex(address.host.c_str(), address.port.c_str(), BIO_LOOKUP_CLIENT, AF_UNSPEC, SOCK_STREAM, 0,
                     &found)) {
    FailOnWeb("Sockets: failed to resolve hostname");
  }
  return {found, BIO_ADDRINFO_free};
}

void LimitWaits(int socket, std::chrono::milliseconds timeout) {
  timeval const limit = {.tv_sec = timeout.count() / 1000, .tv_usec = timeout.count() % 1000 * 1000};
  setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
  setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);  // limits `connect`, too
}

/// Whether a transfer was only interrupted by a signal or a TLS message, and didn't time out.
bool IsToBeRepeated(BIO* connection) {
  return BIO_should_retry(connection) && errno != EAGAIN && errno != EWOULDBLOCK;
}

// Tries every address of the host, since some may not be reachable from this machine.
int Connect(BIO_ADDRINFO const* candidate, std::chrono::milliseconds timeout) {
  char const* failure = "Sockets: failed to resolve hostname";
  for (; candidate; candidate = BIO_ADDRINFO_next(candidate)) {
    int const socket = BIO_socket(BIO_ADDRINFO_family(candidate), SOCK_STREAM, 0, 0);
    if (socket < 0) {
      failure = "Sockets: failed to create socket";
      continue;
    }
    LimitWaits(socket, timeout);
    if (BIO_connect(socket, BIO_ADDRINFO_address(candidate), BIO_SOCK_NODELAY)) return socket;
    BIO_closesocket(socket);
    failure = "Sockets: failed to connect socket";
  }
  FailOnWeb(failure);
}

// One for the process, since it takes long to read the certificates that the system trusts.
SSL_CTX* SecureSettings() {
  static SSL_CTX* const settings = [] {
    SSL_CTX* const made = SSL_CTX_new(TLS_client_method());
    if (!made) return made;
    SSL_CTX_set_min_proto_version(made, TLS1_2_VERSION);
    SSL_CTX_set_default_verify_paths(made);
    SSL_CTX_set_verify(made, SSL_VERIFY_PEER, nullptr);
    return made;
  }();
  return settings;
}

bool IsNumeric(std::string const& host) {
  ASN1_OCTET_STRING* const address = a2i_IPADDRESS(host.c_str());
  ASN1_OCTET_STRING_free(address);
  return address;
}

}  // namespace

void FailOnWeb(String const& message) {
  ERR_clear_error();
  throw Exception(Exception::kStreamFailed, message);
}

BrokenPipeGuard::BrokenPipeGuard() : wasPending_(IsBrokenPipePending()) {
  sigset_t const signals = BrokenPipe();
  pthread_sigmask(SIG_BLOCK, &signals, &previous_);
}

BrokenPipeGuard::~BrokenPipeGuard() {
  sigset_t const signals = BrokenPipe();
  timespec const now = {};
  if (!wasPending_ && IsBrokenPipePending()) sigtimedwait(&signals, nullptr, &now);
  pthread_sigmask(SIG_SETMASK, &previous_, nullptr);
}

WebConnection::WebConnection(WebAddress const& address, std::chrono::milliseconds timeout) {
  int const socket = Connect(Resolve(address).get(), timeout);
  connection_.reset(BIO_new_socket(socket, BIO_CLOSE));
  if (address.isSecure) Secure(address.host);
}

void WebConnection::Secure(std::string const& host) {
  BIO* const secure = BIO_new_ssl(SecureSettings(), 1);
  if (!secure) FailOnWeb("Sockets: failed to secure connection");
  connection_.reset(BIO_push(secure, connection_.release()));

  SSL* ssl = nullptr;
  BIO_get_ssl(secure, &ssl);
  if (!IsNumeric(host)) SSL_set_tlsext_host_name(ssl, host.c_str());
  if (!SSL_set1_host(ssl, host.c_str()) || BIO_do_handshake(secure) != 1) {
    std::string message = "Sockets: failed to secure connection";
    long const refusal = SSL_get_verify_result(ssl);
    if (refusal != X509_V_OK) message += std::string(": ") + X509_verify_cert_error_string(refusal);
    FailOnWeb(message.c_str());
  }
}

void WebConnection::Send(std::string_view bytes) {
  while (!bytes.empty()) {
    errno = 0;
    int const sent = BIO_write(connection_.get(), bytes.data(), bytes.size());
    if (sent > 0) {
      bytes.remove_prefix(sent);
    } else if (!IsToBeRepeated(connection_.get())) {
      FailOnWeb("Sockets: SEND failed");
    }
  }
}

int WebConnection::Receive(char* buffer, int n) {
  int received;
  do {
    errno = 0;
    received = BIO_read(connection_.get(), buffer, n);
  } while (received <= 0 && IsToBeRepeated(connection_.get()));
  if (received < 0) FailOnWeb("Sockets: RECV failed");
  return received;
}

}  // namespace orvane_api
