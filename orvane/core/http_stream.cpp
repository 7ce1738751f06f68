/*
 * Gives access to a web document by fetching parts of it and keeping them in memory by their
 * position. Construction sends HEAD requests until it has the final address and the length. A read
 * or a peek then looks for missing bytes, requests them with GET and copies from the kept parts,
 * while a seek just moves the position. The parts stay until the stream ends or a server sends the
 * whole document in their place, so memory grows with what was fetched.
 */
#include "orvane/core/http_stream.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/internal/web/http_exchange.h"

namespace orvane_api {
namespace {

constexpr int kOk = 200;
constexpr int kPartialContent = 206;
constexpr int kMostRedirects = 10;

// The least number of bytes to request after the first one, so that not every small read is a request.
constexpr std::uint64_t kReadAhead = 4000;

[[noreturn]] void FailOnStatus(int status) {
  FailOnWeb(String::Format("Sockets: unexpected HTTP response:%d", status));
}

WebAddress ParseAddress(String const& url) {
  std::optional<WebAddress> address = WebAddress::Parse(ToUtf8(url.View()));
  if (!address) FailOnWeb("Sockets: failed to resolve hostname");
  return *std::move(address);
}

}  // namespace

class HTTPStreamReader : public StreamImpl {
 public:
  explicit HTTPStreamReader(String const& url) : address_(ParseAddress(url)) { RequestHead(); }

  int ReadBytes(void* buffer, int n) override;
  int PeekByte(char* out) override;

  std::uint64_t GetSize() const { return size_; }
  std::uint64_t GetPosition() const { return position_; }
  void MoveTo(std::uint64_t position);
  /// Requests those of the next `n` bytes that weren't fetched yet, and reads ahead.
  void Fetch(std::uint64_t n);

 private:
  using Part = HttpExchange::Body;
  using Parts = MapOf<std::uint64_t, Part>;

  void RequestHead();
  void RequestPart(std::uint64_t start, std::uint64_t end);
  std::string_view GetFetched(std::uint64_t position) const;
  std::uint64_t FindMissing(std::uint64_t start, std::uint64_t end) const;

  // After the redirects, this is the final address, so requests for parts go straight there.
  WebAddress address_;
  std::uint64_t size_ = 0;
  std::uint64_t position_ = 0;
  Parts parts_;  // the fetched parts by their position in the document; they don't overlap
};

void HTTPStreamReader::RequestHead() {
  // Follows ten redirects, which makes eleven requests at most; a redirect in the eleventh answer
  // leads to the failure below.
  for (int redirects = 0; redirects <= kMostRedirects; ++redirects) {
    HttpExchange const exchange(address_, "HEAD");
    if (std::optional<WebAddress> next = exchange.GetRedirect()) {
      address_ = *std::move(next);
      continue;
    }
    if (exchange.GetStatus() != kOk) FailOnStatus(exchange.GetStatus());
    // Checked apart from the value, so that a missing field and an unusable one get different
    // messages.
    if (!exchange.GetField("Content-Length")) FailOnWeb("Sockets: Content-Length not in HTTP response");
    std::optional<std::uint64_t> const length = exchange.GetContentLength();
    if (!length) FailOnWeb("Sockets: Invalid Content-Length not in HTTP response");
    size_ = *length;
    return;
  }
  FailOnWeb("Sockets: Redirection failed.");
}

// Requests the bytes from `start` up to but not including `end`, which must be greater. A range in
// HTTP includes its last byte, so 0 and 4001 become "bytes=0-4000".
void HTTPStreamReader::RequestPart(std::uint64_t start, std::uint64_t end) {
  std::string const from = std::to_string(start) + "-";
  HttpExchange exchange(address_, "GET", "Range: bytes=" + from + std::to_string(end - 1) + "\r\n");
  int const status = exchange.GetStatus();
  if (status == kOk) {
    // The server doesn't support ranges, and sends the whole document.
    parts_.clear();
    parts_[0] = exchange.ReadBody(size_);
  } else if (status == kPartialContent) {
    std::optional<std::string_view> const range = exchange.GetField("Content-Range");
    // Bytes from elsewhere would be kept under the wrong position. The dash in `from` keeps 7 from
    // matching 70. An answer without the field is accepted.
    if (range && !range->starts_with("bytes " + from)) FailOnWeb("Sockets: RECV failed");
    parts_[start] = exchange.ReadBody(end - start);
  } else {
    FailOnStatus(status);
  }
  // Without a byte at `start`, `Fetch` would find the same gap again and never end.
  if (GetFetched(start).empty()) FailOnWeb("Sockets: RECV failed");
}

void HTTPStreamReader::Fetch(std::uint64_t n) {
  if (position_ >= size_) return;
  std::uint64_t const left = size_ - position_;
  std::uint64_t const wanted = position_ + std::min(n, left);
  if (FindMissing(position_, wanted) == wanted) return;

  // In a document of 10000 bytes, a first read of 10 requests max(10, 4000) + 1 = 4001 bytes. At
  // 9995 just 5 are left, and `left` keeps the end within the document.
  std::uint64_t const end = position_ + std::min(left, std::max(n, kReadAhead) + 1);
  // Each round requests one gap, up to the next kept part or `end`. The part is looked up anew
  // each time, because `RequestPart` changes the map and may even clear it.
  for (std::uint64_t start; (start = FindMissing(position_, end)) < end;) {
    auto const next = parts_.upper_bound(start);
    RequestPart(start, next == parts_.end() ? end : std::min(end, next->first));
  }
}

// The fetched bytes from a position to the end of their part; empty if there are none.
std::string_view HTTPStreamReader::GetFetched(std::uint64_t position) const {
  // Finds the first part that begins after the position. As parts don't overlap, just the one
  // before it can hold the position.
  auto part = parts_.upper_bound(position);
  if (part == parts_.begin()) return {};
  --part;
  std::string_view const bytes(part->second.data(), part->second.size());
  // Behind the end of the part, the minimum gives an empty result, where `substr` would throw on a
  // larger offset.
  return bytes.substr(std::min(position - part->first, bytes.size()));
}

// The first position that wasn't fetched, or the end.
std::uint64_t HTTPStreamReader::FindMissing(std::uint64_t start, std::uint64_t end) const {
  while (start < end) {
    std::size_t const fetched = GetFetched(start).size();
    if (fetched == 0) return start;
    start += fetched;
  }
  return end;
}

int HTTPStreamReader::ReadBytes(void* buffer, int n) {
  // Also keeps a negative number from becoming a huge unsigned one in `Fetch`.
  if (n < 1) return 0;
  Fetch(n);
  int read = 0;
  // Takes from one part per round: 20 bytes at 3990 are 11 from a part that ends with byte 4000,
  // and 9 from the next.
  while (read < n) {
    std::string_view const bytes = GetFetched(position_).substr(0, n - read);
    if (bytes.empty()) break;
    std::memcpy(static_cast<char*>(buffer) + read, bytes.data(), bytes.size());
    read += bytes.size();
    position_ += bytes.size();
  }
  return read;
}

int HTTPStreamReader::PeekByte(char* out) {
  // Reads ahead as a read of one byte would, but the position stays.
  Fetch(1);
  std::string_view const bytes = GetFetched(position_);
  if (bytes.empty()) return 0;
  *out = bytes.front();
  return 1;
}

void HTTPStreamReader::MoveTo(std::uint64_t position) {
  // Moving to 500 in a document of 100 bytes makes the size 501; moving exactly to the end changes
  // nothing.
  if (size_ < position) size_ = position + 1;
  position_ = position;
}

HTTPStream::HTTPStream(String const& url, int mode) {
  implementation_ = std::make_unique<HTTPStreamReader>(url);
  SetName(url);
  // The position is still 0, so this covers the whole document, and later reads find it in memory.
  if (mode) Reader().Fetch(Reader().GetSize());
}

int HTTPStream::GetRedirect(String const& url, String& location) {
  HttpExchange const exchange(ParseAddress(url), "HEAD");
  if (std::optional<WebAddress> const next = exchange.GetRedirect()) {
    // `location` may be the same object as `url`, which isn't used any more at this point. The
    // target isn't followed, and may redirect again.
    location = next->text.c_str();
    return 1;
  }
  if (exchange.GetStatus() != kOk) FailOnStatus(exchange.GetStatus());
  location.Empty();
  return 1;
}

HTTPStreamReader& HTTPStream::Reader() const { return static_cast<HTTPStreamReader&>(*implementation_); }

int HTTPStream::ReadBytes(void* buffer, int n) { return Reader().ReadBytes(buffer, n); }
int HTTPStream::PeekByte(char* out) { return Reader().PeekByte(out); }

int HTTPStream::Seek(unsigned long const& position) {
  Reader().MoveTo(position);
  return 1;
}

int HTTPStream::Tell(unsigned long& position) const {
  position = Reader().GetPosition();
  return 1;
}

int HTTPStream::GetLength(unsigned long& length) const {
  length = Reader().GetSize();
  return 1;
}

}  // namespace orvane_api
