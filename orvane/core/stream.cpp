/*
 * Gives streams their shared reading and writing on top of `ReadBytes` and `WriteBytes`, with
 * optional compressed blocks and swapping of byte order. `Write` puts a marker before a compressed
 * block and deflates the data only if that saves room; `Read` follows the marker back to raw or
 * deflated data. A block doesn't record its raw size, so the reader must ask for as many bytes as
 * were written. Mode and swapping live in a `StreamImpl` that is created on first need. The basic
 * operations here mostly report failure, for streams that don't support them.
 */
#include "orvane/core/stream.h"

#include <algorithm>
#include <array>
#include <bit>
#include <climits>
#include <cstdint>
#include <optional>

#include "orvane/core/compression.h"
#include "orvane/core/internal/living_streams.h"
#include "orvane/core/internal/memory.h"

namespace orvane_api {
namespace {

// A block starts with one of these; only `kDeflated` is followed by the length of the data and zlib's data.
constexpr char kRaw = 0;
constexpr char kDeflated = 1;
// Shorter data is written raw without a try. The limit also keeps the room in `WriteBlock`
// positive: 11 bytes leave 11 - 1 - 4 = 6, but 5 would leave none.
constexpr int kSmallestDeflated = 11;

static_assert(std::endian::native == std::endian::little, "lengths of blocks are written as they stand");
using BlockLength = std::uint32_t;

std::optional<int> ByteCount(int count, int size) {
  // Multiplies in 64 bits, as 70,000 items of 40,000 bytes would overflow an int. Such a product
  // gives no count, and neither does a negative one.
  long long const bytes = static_cast<long long>(count) * size;
  if (bytes < 0 || bytes > INT_MAX) return std::nullopt;
  return static_cast<int>(bytes);
}

// zlib's input pointer isn't const, but zlib only reads through it.
Bytef* ZlibBytes(void const* data) { return static_cast<Bytef*>(const_cast<void*>(data)); }

struct Deflated {
  int result;  // zlib's code: Z_STREAM_END if there was room for everything
  BlockLength length;
};

Deflated Deflate(void const* data, int n, char* out, int room) {
  z_stream zlib = {};
  if (int const started = zsys_deflateInit(&zlib, Z_DEFAULT_COMPRESSION); started != Z_OK)
    return {started, 0};
  zlib.next_in = ZlibBytes(data);
  zlib.avail_in = n;
  zlib.next_out = ZlibBytes(out);
  zlib.avail_out = room;
  // A single call has to finish the job. If the room runs out first, the result isn't Z_STREAM_END
  // and the output is incomplete.
  int const result = zsys_deflate(&zlib, Z_FINISH);
  zsys_deflateEnd(&zlib);
  return {result, static_cast<BlockLength>(zlib.total_out)};
}

// Inflates into a buffer that must be filled exactly.
class Inflater {
 public:
  Inflater(void* buffer, int n) {
    // zlib advances this pointer and count itself, so each call of `Feed` continues where the last
    // one stopped.
    zlib_.next_out = ZlibBytes(buffer);
    zlib_.avail_out = n;
    result_ = zsys_inflateInit(&zlib_);
  }
  // zlib's state points back to its `z_stream`, and a copy would also free that state twice.
  Inflater(Inflater const&) = delete;
  Inflater& operator=(Inflater const&) = delete;
  ~Inflater() { zsys_inflateEnd(&zlib_); }

  void Feed(void const* data, int n) {
    // After an error or the end of the data, further pieces are ignored, so the first outcome
    // stands.
    if (result_ != Z_OK) return;
    zlib_.next_in = ZlibBytes(data);
    zlib_.avail_in = n;
    result_ = zsys_inflate(&zlib_, Z_NO_FLUSH);
    // Input left over without an error means that the buffer is full but the data goes on.
    if (result_ == Z_OK && zlib_.avail_in) result_ = Z_DATA_ERROR;
  }
  // Needs both: the end shows that zlib's checksum matched, and no room left shows that the data
  // wasn't too short.
  bool IsComplete() const { return result_ == Z_STREAM_END && zlib_.avail_out == 0; }

 private:
  z_stream zlib_ = {};
  int result_;
};

}  // namespace

// Defaults for an implementation without data of its own: opening and closing succeed, everything
// else fails. A failed read gives -1, since 0 bytes can be a valid answer.
int StreamImpl::ReadBytes(void*, int) { return -1; }
int StreamImpl::WriteBytes(void const*, int) { return 0; }
int StreamImpl::PeekByte(char*) { return 0; }
int StreamImpl::Open() { return 1; }
int StreamImpl::Close() { return 1; }
int StreamImpl::Seek(unsigned long long) { return 0; }
int StreamImpl::Tell(unsigned long long&) { return 0; }
int StreamImpl::GetLength(unsigned long long&) { return 0; }
int StreamImpl::SetLength(unsigned long long) { return 0; }

void StreamImpl::SwapBytes(void* data, int size) const {
  char* const bytes = static_cast<char*>(data);
  if (swap_) std::reverse(bytes, bytes + size);
}

Stream::Stream() { LivingStreams::Add(this); }
Stream::~Stream() { LivingStreams::Remove(this); }

unsigned int Stream::GetMode() const { return GetImplementation()->GetMode(); }
void Stream::SetMode(unsigned int mode) { GetImplementation()->SetMode(mode); }

int Stream::Read(void* buffer, int count, int size, int compressed) {
  std::optional<int> const n = ByteCount(count, size);
  if (!n) return 0;
  int const read = compressed ? ReadBlock(buffer, *n) : ReadBytes(buffer, *n);
  if (size > 1 && GetImplementation()->GetSwap()) {
    char* item = static_cast<char*>(buffer);
    // Swaps whole items only. With a size of 4 and 10 bytes read, two items are swapped and the
    // last two bytes stay as they are; a result of -1 swaps nothing.
    for (int whole = read / size; whole > 0; --whole, item += size)
      GetImplementation()->SwapBytes(item, size);
  }
  return read;
}

int Stream::ReadBlock(void* buffer, int n) {
  char marker;
  if (ReadBytes(&marker, 1) != 1) return 0;
  // Any marker other than `kDeflated` counts as raw.
  return marker == kDeflated ? ReadDeflated(buffer, n) : ReadBytes(buffer, n);
}

int Stream::ReadDeflated(void* buffer, int n) {
  BlockLength length;
  if (ReadBytes(&length, sizeof length) != static_cast<int>(sizeof length)) return 0;
  GetImplementation()->SwapBytes(&length, sizeof length);

  // The length may be wrong, so no block of that size is allocated.
  std::array<char, 16384> piece;
  Inflater inflater(buffer, n);
  // Reads on even when the inflater has failed or finished, so the stream ends up behind the
  // block. A length of 40,000 takes pieces of 16,384, 16,384 and 7,232 bytes.
  while (length > 0) {
    int const wanted = std::min<BlockLength>(length, piece.size());
    if (ReadBytes(piece.data(), wanted) != wanted) return 0;
    inflater.Feed(piece.data(), wanted);
    length -= wanted;
  }
  // Gives all or nothing; on 0 the buffer may still have been partly overwritten.
  return inflater.IsComplete() ? n : 0;
}

int Stream::Peek(char* out) { return PeekByte(out); }

int Stream::Write(void const* buffer, int count, int size, int compressed) {
  std::optional<int> const n = ByteCount(count, size);
  if (!n) return 0;
  return compressed ? WriteBlock(buffer, *n) : WriteBytes(buffer, *n);
}

int Stream::WriteBlock(void const* buffer, int n) {
  if (n >= kSmallestDeflated) {
    // There is less room than the raw bytes take, so deflated data that fits is worth writing.
    int const room = n - 1 - static_cast<int>(sizeof(BlockLength));
    AllocatedBlock const block = AllocateBlock(room);
    if (!block) return 0;
    auto const [result, length] = Deflate(buffer, n, block.get(), room);
    if (result < 0) return 0;
    // Without Z_STREAM_END the data didn't fit, and the raw form below is used. Nothing has been
    // written up to here.
    if (result == Z_STREAM_END) {
      return WriteBytes(&kDeflated, 1) && WriteBytes(&length, sizeof length) &&
             WriteBytes(block.get(), length);
    }
  }
  return WriteBytes(&kRaw, 1) && WriteBytes(buffer, n);
}

int Stream::Seek(unsigned long const&) { return 0; }
int Stream::Tell(unsigned long&) const { return 0; }
// With the `Seek` above this returns 0, so a stream that can't seek can't hold a storage with data
// either.
int Stream::Rewind() { return Seek(0); }
int Stream::GetLength(unsigned long&) const { return 0; }
int Stream::SetLength(unsigned long) { return 0; }
int Stream::Flush() { return 0; }
int Stream::Close() { return 1; }
int Stream::Open() { return 1; }

StreamImpl* Stream::GetImplementation() const {
  // Created on first use, even from const methods such as `GetMode`.
  if (!implementation_) implementation_ = std::make_unique<StreamImpl>();
  return implementation_.get();
}

int Stream::Seek64(unsigned long long position) {
  // No implementation is created just to ask it, since a plain `StreamImpl` would answer 0 as
  // well.
  return implementation_ ? implementation_->Seek(position) : 0;
}
int Stream::Tell64(unsigned long long& position) const {
  return implementation_ ? implementation_->Tell(position) : 0;
}
int Stream::GetLength64(unsigned long long& length) const {
  return implementation_ ? implementation_->GetLength(length) : 0;
}
int Stream::SetLength64(unsigned long long length) {
  return implementation_ ? implementation_->SetLength(length) : 0;
}

}  // namespace orvane_api
