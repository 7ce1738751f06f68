#pragma once

#include "orvane/core/stream.h"

namespace orvane_api {

/// A block of memory that grows with what is written to it.
class ORVANE_EXPORT MemoryStream : public Stream {
 public:
  MemoryStream() = default;
  /// Uses the caller's block, whose first `length` bytes hold data. The block must outlive the stream. Once
  /// it is too small, the stream copies the data to a block of its own.
  MemoryStream(void* block, int length, int capacity);

  /// The data; null before the first byte. Valid until the stream grows.
  virtual void* GetBuffer() const ORVANE_LENT;

  /// Fails beyond the end of the data.
  int Seek(unsigned long const& position) override;
  int Tell(unsigned long& position) const override;
  int GetLength(unsigned long& length) const override;
  int SetLength(unsigned long length) override;
  int Flush() override { return 1; }
  int Close() override { return 1; }
  StreamImpl* GetImplementation() const override;

 protected:
  /// Makes room for more than `size` bytes, filled with 0. Fails when there is that much room already.
  virtual int GrowFile(unsigned long size);

  int ReadBytes(void* buffer, int n) override;
  int WriteBytes(void const* buffer, int n) override;
  int PeekByte(char* out) override;
};

}  // namespace orvane_api
