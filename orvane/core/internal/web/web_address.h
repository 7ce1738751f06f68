#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvane_api {

/// The URL of a document, split into the parts that a request needs.
struct WebAddress {
  /// Nothing if the text isn't a complete http or https URL.
  static std::optional<WebAddress> Parse(std::string_view text);

  /// The target of a redirect, whose `location` may be relative to this address. Nothing if the target isn't
  /// an http or https URL, or if it leads from https to http.
  std::optional<WebAddress> Follow(std::string_view location) const;

  std::string text;  ///< The whole address as it was written.
  bool isSecure = false;
  std::string host;
  std::string port;
  std::string hostField;  ///< The value of the request's header "Host".
  std::string path;       ///< With the query, and percent-encoded.

 private:
  std::string Complete(std::string_view location) const;
};

}  // namespace orvane_api
