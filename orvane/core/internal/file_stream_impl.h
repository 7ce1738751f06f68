#pragma once

#include <cstdio>

#include "orvane/core/stream.h"

namespace orvane_api {

/// A file of the C library. Its name is the path, its mode says how `Open` opens it.
class FileStreamImpl : public StreamImpl {
 public:
  FileStreamImpl() = default;
  ~FileStreamImpl() override;

  int ReadBytes(void* buffer, int n) override;
  int WriteBytes(void const* buffer, int n) override;
  int PeekByte(char* out) override;
  int Open() override;
  int Close() override;
  int Seek(unsigned long long position) override;
  int Tell(unsigned long long& position) override;
  int GetLength(unsigned long long& length) override;
  int SetLength(unsigned long long length) override;
  int Flush();
  bool IsOpen() const { return file_; }

 protected:
  /// Opens the file that has the stream's name, as its mode says. Returns null on failure.
  virtual std::FILE* OpenFile();

  std::FILE* file_ = nullptr;

 private:
  enum class Transfer { kNone, kRead, kWrite };
  void Begin(Transfer next);

  Transfer last_ = Transfer::kNone;
};

}  // namespace orvane_api
