#pragma once

#include "orvane/core/stream.h"

namespace orvane_api {

class HTTPStreamReader;

/// A document on a web server, to be read only. What is read is fetched in parts, each of them once, and
/// kept. Servers of secure addresses must prove who they are. Every failure, also one while reading, throws
/// an `Exception` with code 17 and a message that begins with "Sockets: ".
class ORVANE_EXPORT HTTPStream : public Stream {
 public:
  /// Asks the server for the document's length, at the place where its redirects lead. With a `mode` other
  /// than 0 the whole document is fetched at once, which suits whoever reads all of it.
  HTTPStream(String const& url, int mode);

  /// Answers 1 with the address that the server redirects to, or with an empty text when it does not.
  static int GetRedirect(String const& url, String& location);

  /// A position beyond the end makes the document seem that long.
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
