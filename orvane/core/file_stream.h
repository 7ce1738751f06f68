#pragma once

#include "orvane/core/stream.h"

namespace orvane_api {

class FileStreamImpl;

/// A file. The mode combines the bits in stream.h: reading needs an existing file, writing creates or
/// truncates one, both together change an existing one, and appending writes at its end.
class ORVANE_EXPORT FileStream : public Stream {
 public:
  FileStream() = default;
  /// Throws an `Exception` with code 17 when the file can't be opened.
  FileStream(String const& path, int mode);
  ~FileStream() override;

  /// Fails while a file is open. After `Close` the stream can be opened again.
  virtual int Open(String const& path, int mode);

  int Seek(unsigned long const& position) override;
  /// Beyond 4 GiB these two fail and set the argument to 0: use `Tell64` and `GetLength64`.
  int Tell(unsigned long& position) const override;
  int GetLength(unsigned long& length) const override;
  /// If the file grows, the position moves to its new end.
  int SetLength(unsigned long length) override;
  int Flush() override;
  int Close() override;
  StreamImpl* GetImplementation() const override;

 protected:
  int Open() override;
  int ReadBytes(void* buffer, int n) override;
  int WriteBytes(void const* buffer, int n) override;
  int PeekByte(char* out) override;

 private:
  FileStreamImpl& File() const;
};

}  // namespace orvane_api
