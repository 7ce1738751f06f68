#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvane_api {

/// Where a document lies on the web, in the parts that a request needs.
struct WebAddress {
  /// Nothing for what isn't a complete address of the scheme http or https.
  static std::optional<WebAddress> Parse(std::string_view text);

  /// The address that a redirect names, which may be relative to this one. Nothing when it leads away from
  /// the web, or from a secure address to one that isn't.
  std::optional<WebAddress> Follow(std::string_view location) const;

  std::string text;  ///< The whole address as it was written.
  bool isSecure = false;
  std::string host;
  std::string port;
  std::string hostField;  ///< What a request says in its field "Host".
  std::string path;       ///< With the query, encoded to be sent.

 private:
  std::string Complete(std::string_view location) const;
};

}  // namespace orvane_api
