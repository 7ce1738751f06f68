#include "orvane/core/internal/web/web_address.h"

#include <strings.h>

#include <algorithm>
#include <cstdio>
#include <vector>

namespace orvane_api {
namespace {

bool IsPrintable(unsigned char c) { return c > ' ' && c < 0x7F; }

bool TakePrefix(std::string_view& text, std::string_view prefix) {
  if (text.size() < prefix.size() || strncasecmp(text.data(), prefix.data(), prefix.size()) != 0)
    return false;
  text.remove_prefix(prefix.size());
  return true;
}

bool HasScheme(std::string_view text) {
  std::size_t const end = text.find_first_of(":/?#");
  return end != std::string_view::npos && text[end] == ':';
}

std::string Encode(std::string_view path) {
  std::string encoded;
  for (unsigned char const c : path) {
    if (IsPrintable(c)) {
      encoded += c;
    } else {
      char code[4];
      std::snprintf(code, sizeof code, "%%%02X", c);
      encoded += code;
    }
  }
  return encoded;
}

// Resolves the segments "." and ".." of a path that begins with "/".
std::string RemoveDots(std::string_view path) {
  std::vector<std::string_view> kept;
  while (!path.empty()) {
    std::size_t const end = std::min(path.find('/', 1), path.size());
    std::string_view const segment = path.substr(0, end);
    path.remove_prefix(end);
    bool const goesUp = segment == "/..";
    if (goesUp && !kept.empty()) kept.pop_back();
    if (!goesUp && segment != "/.") {
      kept.push_back(segment);
    } else if (path.empty()) {
      kept.push_back("/");
    }
  }
  std::string joined;
  for (std::string_view const segment : kept) joined += segment;
  return joined;
}

}  // namespace

std::optional<WebAddress> WebAddress::Parse(std::string_view text) {
  WebAddress address;
  address.text = text;
  std::string_view rest = text.substr(0, text.find('#'));
  address.isSecure = TakePrefix(rest, "https://");
  if (!address.isSecure && !TakePrefix(rest, "http://")) return std::nullopt;

  std::string_view authority = rest.substr(0, rest.find_first_of("/?"));
  rest.remove_prefix(authority.size());
  address.path = (rest.starts_with('/') ? "" : "/") + Encode(rest);

  // A user name and a password may stand before the host. This client doesn't send them.
  if (std::size_t const user = authority.rfind('@'); user != std::string_view::npos) {
    authority.remove_prefix(user + 1);
  }
  bool const isNumeric = authority.starts_with('[');  // an IPv6 address, whose own colons don't start a port
  std::size_t const colon =
      authority.find(':', isNumeric ? std::min(authority.find(']'), authority.size()) : 0);
  std::string_view const host = authority.substr(0, colon);
  std::string_view const port = colon == std::string_view::npos ? "" : authority.substr(colon + 1);
  if (host.empty() || !std::all_of(host.begin(), host.end(), IsPrintable)) return std::nullopt;
  if (isNumeric && !host.ends_with(']')) return std::nullopt;
  if (port.size() > 5 || port.find_first_not_of("0123456789") != std::string_view::npos) return std::nullopt;

  std::string_view const defaultPort = address.isSecure ? "443" : "80";
  address.host = isNumeric ? host.substr(1, host.size() - 2) : host;
  address.port = port.empty() ? defaultPort : port;
  address.hostField = host;
  if (address.port != defaultPort) address.hostField += ":" + address.port;
  return address;
}

std::optional<WebAddress> WebAddress::Follow(std::string_view location) const {
  std::optional<WebAddress> next = Parse(Complete(location));
  if (next && isSecure && !next->isSecure) next.reset();
  return next;
}

std::string WebAddress::Complete(std::string_view location) const {
  std::string const scheme = isSecure ? "https:" : "http:";
  if (HasScheme(location)) return std::string(location);
  if (location.starts_with("//")) return scheme + std::string(location);

  std::string_view const own = std::string_view(path).substr(0, path.find('?'));
  std::string target(location.substr(0, location.find_first_of("?#")));
  std::string const behind(location.substr(target.size()));
  if (target.empty()) {
    target = own;
  } else if (target.front() != '/') {
    target.insert(0, own.substr(0, own.rfind('/') + 1));
  }
  return scheme + "//" + hostField + RemoveDots(target) + behind;
}

}  // namespace orvane_api
