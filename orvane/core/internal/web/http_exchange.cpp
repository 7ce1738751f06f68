#include "orvane/core/internal/web/http_exchange.h"

#include <strings.h>

#include <algorithm>
#include <array>
#include <charconv>

namespace orvane_api {
namespace {

// Far more than any server sends, but small enough to keep in memory.
constexpr std::size_t kLongestHead = 1 << 20;

// The position behind the blank line that ends a head, looked for from `start`.
std::optional<std::size_t> FindBodyStart(std::string_view answer, std::size_t start) {
  for (std::size_t i = answer.find('\n', start); i != std::string_view::npos; i = answer.find('\n', i + 1)) {
    std::string_view const next = answer.substr(i + 1);
    if (next.starts_with('\n')) return i + 2;
    if (next.starts_with("\r\n")) return i + 3;
  }
  return std::nullopt;
}

std::string_view Trim(std::string_view text) {
  char const* const blanks = " \t\r";
  std::size_t const start = text.find_first_not_of(blanks);
  if (start == std::string_view::npos) return {};
  return text.substr(start, text.find_last_not_of(blanks) - start + 1);
}

}  // namespace

HttpExchange::HttpExchange(WebAddress const& address, std::string_view method, std::string_view fields)
    : address_(address), connection_(address) {
  std::string request(method);
  request += " " + address.path + " HTTP/1.0\r\nHost: " + address.hostField + "\r\n";
  request += fields;
  request += "\r\n";
  connection_.Send(request);
  ReadHead();
}

void HttpExchange::ReadHead() {
  std::array<char, 4096> piece;
  std::optional<std::size_t> bodyStart;
  while (!bodyStart) {
    int const received = connection_.Receive(piece.data(), piece.size());
    if (received == 0) return;
    // The blank line may have begun in the piece before.
    std::size_t const searched = head_.size() - std::min<std::size_t>(head_.size(), 3);
    head_.append(piece.data(), received);
    bodyStart = FindBodyStart(head_, searched);
    if (!bodyStart && head_.size() > kLongestHead) FailOnWeb("Sockets: RECV failed");
  }
  bodyStart_ = head_.substr(*bodyStart);
  head_.resize(*bodyStart);
}

int HttpExchange::GetStatus() const {
  std::size_t const protocol = head_.find("HTTP");
  if (protocol == std::string::npos) FailOnWeb("Sockets: \"HTTP\" not in response");
  std::size_t const space = head_.find(' ', protocol);
  if (space == std::string::npos) FailOnWeb("Sockets: HTTP response code not found");
  int status = 0;
  std::from_chars(head_.data() + space + 1, head_.data() + head_.size(), status);
  return status;
}

std::optional<std::string_view> HttpExchange::GetField(std::string_view name) const {
  std::string_view rest = head_;
  while (!rest.empty()) {
    std::string_view const line = rest.substr(0, rest.find('\n'));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (line.size() > name.size() && line[name.size()] == ':' &&
        strncasecmp(line.data(), name.data(), name.size()) == 0) {
      return Trim(line.substr(name.size() + 1));
    }
  }
  return std::nullopt;
}

std::optional<std::uint64_t> HttpExchange::GetContentLength() const {
  std::string_view const text = GetField("Content-Length").value_or("");
  std::uint64_t length;
  if (std::from_chars(text.data(), text.data() + text.size(), length).ec != std::errc()) return std::nullopt;
  return length;
}

std::optional<WebAddress> HttpExchange::GetRedirect() const {
  if (GetStatus() != 302) return std::nullopt;
  std::optional<std::string_view> const location = GetField("Location");
  if (!location) FailOnWeb("Sockets: Location not in HTTP response for 302 redirection.");
  std::optional<WebAddress> next;
  if (!location->empty()) next = address_.Follow(location->substr(0, location->find_first_of(" \t")));
  if (!next) FailOnWeb("Sockets: Redirection failed.");
  return next;
}

HttpExchange::Body HttpExchange::ReadBody(std::uint64_t limit) {
  std::string const coding(GetField("Transfer-Encoding").value_or("identity"));
  if (strcasecmp(coding.c_str(), "identity") != 0) FailOnWeb("Sockets: RECV failed");
  if (std::optional<std::uint64_t> const stated = GetContentLength()) limit = std::min(limit, *stated);
  Body body(bodyStart_.begin(), bodyStart_.begin() + std::min<std::uint64_t>(limit, bodyStart_.size()));
  std::array<char, 16384> piece;
  while (body.size() < limit) {
    int const wanted = std::min<std::uint64_t>(limit - body.size(), piece.size());
    int const received = connection_.Receive(piece.data(), wanted);
    if (received == 0) break;
    body.insert(body.end(), piece.begin(), piece.begin() + received);
  }
  return body;
}

}  // namespace orvane_api
