#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/internal/web/web_address.h"
#include "orvane/core/internal/web/web_connection.h"

namespace orvane_api {

/// One request to a web server and its response, on a connection of their own. Failures throw an `Exception`
/// with code 17.
class HttpExchange {
 public:
  using Body = VectorOf<char>;

  /// Sends the request and reads the head of the response. `fields` are further header lines of the request,
  /// each with its line end.
  HttpExchange(WebAddress const& address, std::string_view method, std::string_view fields = "");

  int GetStatus() const;
  /// The value of a header of the response. The case of its name makes no difference.
  std::optional<std::string_view> GetField(std::string_view name) const;
  /// Nothing if the header is missing, or isn't a number.
  std::optional<std::uint64_t> GetContentLength() const;
  /// The target of a redirect with the status 302; nothing for any other response.
  std::optional<WebAddress> GetRedirect() const;
  /// Reads the body, up to `limit` bytes. Can be called once. Fails for a chunked body, which a server must
  /// not send in response to an HTTP/1.0 request.
  Body ReadBody(std::uint64_t limit);

 private:
  void ReadHead();

  WebAddress const address_;
  WebConnection connection_;
  std::string head_;
  std::string bodyStart_;  // the part of the body that arrived together with the head
};

}  // namespace orvane_api
