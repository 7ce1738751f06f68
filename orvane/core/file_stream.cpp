/*
 * Forwards the operations of a file stream to a `FileStreamImpl`, which does the work on the file.
 * It is made on first use, so even a stream that was never opened has one to ask. Positions and
 * lengths come back from it in 64 bits, and the forms here narrow them, with a failure in place of
 * a truncated number.
 */
#include "orvane/core/file_stream.h"

#include "orvane/core/exception.h"
#include "orvane/core/internal/file_stream_impl.h"

namespace orvane_api {
namespace {

// The result of the 32-bit forms: 0, also in `out`, if the 64-bit form failed or `value` is too large.
int Narrow(int succeeded, unsigned long long value, unsigned long& out) {
  // 0xFFFFFFFF still fits and 0x100000000 doesn't, even where `unsigned long` itself has 64 bits.
  bool const fits = succeeded && value <= 0xFFFFFFFF;
  out = fits ? value : 0;
  return fits;
}

}  // namespace

FileStream::FileStream(String const& path, int mode) {
  if (!FileStream::Open(path, mode)) throw Exception(Exception::kStreamFailed);
}

FileStream::~FileStream() = default;

FileStreamImpl& FileStream::File() const {
  return static_cast<FileStreamImpl&>(*FileStream::GetImplementation());
}

StreamImpl* FileStream::GetImplementation() const {
  if (!implementation_) implementation_ = std::make_unique<FileStreamImpl>();
  return implementation_.get();
}

int FileStream::Open(String const& path, int mode) {
  // Checked before the name and the mode are set, so that a refused call leaves those of the open
  // file alone.
  if (File().IsOpen()) return 0;
  File().SetName(path);
  File().SetMode(mode);
  return Open();
}

int FileStream::Open() { return File().Open(); }
int FileStream::ReadBytes(void* buffer, int n) { return File().ReadBytes(buffer, n); }
int FileStream::WriteBytes(void const* buffer, int n) { return File().WriteBytes(buffer, n); }
int FileStream::PeekByte(char* out) { return File().PeekByte(out); }
int FileStream::Seek(unsigned long const& position) { return File().Seek(position); }
int FileStream::SetLength(unsigned long length) { return File().SetLength(length); }
int FileStream::Flush() { return File().Flush(); }
// Without an implementation nothing was ever opened, so closing succeeds and doesn't make one.
int FileStream::Close() { return implementation_ ? File().Close() : 1; }

int FileStream::Tell(unsigned long& position) const {
  unsigned long long value = 0;
  int const succeeded = File().Tell(value);
  return Narrow(succeeded, value, position);
}

int FileStream::GetLength(unsigned long& length) const {
  unsigned long long value = 0;
  int const succeeded = File().GetLength(value);
  return Narrow(succeeded, value, length);
}

}  // namespace orvane_api
