#pragma once

#include "orvane/core/stream.h"

namespace orvane_api {

class HTTPStreamReader;

/// A read-only document on a web server. Reading fetches it in parts, each of them once, and keeps them. An
/// HTTPS server needs a trusted certificate. Every failure, also one while reading, throws an `Exception`
/// with code 17 and a message that begins with "Sockets: ".
class ORVANE_EXPORT HTTPStream : public Stream {
 public:
  /// Follows redirects with the status 302, and asks the server for the document's length. With a `mode`
  /// other than 0, it fetches the whole document at once: best for callers that read all of it.
  HTTPStream(String const& url, int mode);

  /// Sets `location` to the target of the redirect, or to an empty text if the server sends none. Returns 1.
  static int GetRedirect(String const& url, String& location);

  /// A position beyond the end also increases the length that `GetLength` gives.
  int Seek(unsigned long const& position) override;
  int Tell(unsigned long& position) const override;
  int GetLength(unsigned long& length) const override;
  int Flush() override { return 1; }

 protected:
  int ReadBytes(void* buffer, int n) override;
  int WriteBytes(void const*, int) override { return 0; }
  int PeekByte(char* out) override;

 private:
  HTTPStreamReader& Reader() const;
};

}  // namespace orvane_api
