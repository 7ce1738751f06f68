#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/internal/web/web_address.h"
#include "orvane/core/internal/web/web_connection.h"

namespace orvane_api {

/// One request to a web server and its answer, on a connection of their own. Failures throw an `Exception`
/// with code 17.
class HttpExchange {
 public:
  using Body = VectorOf<char>;

  /// Sends the request and reads the head of the answer. `fields` are further lines of the request, each with
  /// its line end.
  HttpExchange(WebAddress const& address, std::string_view method, std::string_view fields = "");

  int GetStatus() const;
  /// The value of a field of the head, whatever the case of its name.
  std::optional<std::string_view> GetField(std::string_view name) const;
  /// Nothing when the head doesn't state it as a number.
  std::optional<std::uint64_t> GetContentLength() const;
  /// Where a redirect leads; nothing for another answer.
  std::optional<WebAddress> GetRedirect() const;
  /// What arrives of the body, up to `limit` bytes. Can be called once. A body in chunks, for which nobody
  /// asked, is a failure.
  Body ReadBody(std::uint64_t limit);

 private:
  void ReadHead();

  WebAddress const address_;
  WebConnection connection_;
  std::string head_;
  std::string bodyStart_;  // what arrived together with the head
};

}  // namespace orvane_api
