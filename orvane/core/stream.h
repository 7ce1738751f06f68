#pragma once

#include <memory>

#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The bits of a stream's mode; others are kept, but ignored. `kCreateMode` is added to reading and writing,
/// to start with an empty file instead of an existing one.
inline constexpr int kReadMode = 1;
inline constexpr int kWriteMode = 2;
inline constexpr int kAppendMode = 4;
inline constexpr int kCreateMode = 16;

/// Does the input and output of the `Stream` that owns it. Functions return 1 for success and 0 for failure,
/// except where a comment says otherwise. This base class can only be opened and closed.
class ORVANE_EXPORT StreamImpl {
 public:
  explicit StreamImpl(unsigned int mode = kReadMode) : mode_(mode) {}
  StreamImpl(StreamImpl const&) = delete;
  StreamImpl& operator=(StreamImpl const&) = delete;
  virtual ~StreamImpl() = default;

  /// Returns the number of bytes read, which is less than `n` only at the end of the data; -1 on failure.
  virtual int ReadBytes(void* buffer, int n);
  virtual int WriteBytes(void const* buffer, int n);
  /// Gives the next byte without moving the position.
  virtual int PeekByte(char* out);
  virtual int Open();
  virtual int Close();
  virtual int Seek(unsigned long long position);
  virtual int Tell(unsigned long long& position);
  virtual int GetLength(unsigned long long& length);
  virtual int SetLength(unsigned long long length);

  /// Set this flag if the data has the opposite byte order to this machine's.
  void SetSwap(int swap) { swap_ = swap; }
  int GetSwap() const { return swap_; }
  /// Reverses the bytes of one item when the flag is set.
  void SwapBytes(void* data, int size) const;

  unsigned int GetMode() const { return mode_; }
  void SetMode(unsigned int mode) { mode_ = mode; }
  String const& GetName() const { return name_; }
  void SetName(String const& name) { name_ = name; }

 private:
  String name_;
  unsigned int mode_;
  int swap_ = 0;
};

/// Bytes that are read and written in order. A program's own stream derives from this class and overrides
/// `ReadBytes`, `WriteBytes` and `PeekByte`, and the other functions that it supports, by the rules of
/// `StreamImpl`. Only one thread at a time may use a stream.
class ORVANE_EXPORT Stream {
 public:
  Stream();
  Stream(Stream const&) = delete;
  Stream& operator=(Stream const&) = delete;
  virtual ~Stream();

  virtual unsigned int GetMode() const;
  virtual void SetMode(unsigned int mode);

  /// Reads `count` items of `size` bytes. Returns the number of bytes read, or a negative number on failure.
  /// With `compressed` set, it reads one block that `Write` wrote with the same `count` and `size`, and
  /// returns 0 if the block is damaged.
  virtual int Read(void* buffer, int count, int size, int compressed);
  virtual int Peek(char* out);
  /// Writes `count` items of `size` bytes; with `compressed` set as a block that is deflated where that
  /// saves room.
  virtual int Write(void const* buffer, int count, int size, int compressed);

  virtual int Seek(unsigned long const& position);
  virtual int Tell(unsigned long& position) const;
  virtual int Rewind();
  virtual int GetLength(unsigned long& length) const;
  virtual int SetLength(unsigned long length);
  virtual int Flush();
  virtual int Close();
  /// Made at the first call. The stream owns it.
  virtual StreamImpl* GetImplementation() const;

  String const& GetName() const { return GetImplementation()->GetName(); }
  void SetName(String const& name) { GetImplementation()->SetName(name); }

  /// The 64-bit forms, which call the implementation directly, without the limits of the functions above.
  /// They fail while there is no implementation.
  int Seek64(unsigned long long position);
  int Tell64(unsigned long long& position) const;
  int GetLength64(unsigned long long& length) const;
  int SetLength64(unsigned long long length);

 protected:
  virtual int Open();
  virtual int ReadBytes(void* buffer, int n) = 0;
  virtual int WriteBytes(void const* buffer, int n) = 0;
  virtual int PeekByte(char* out) = 0;

  mutable std::unique_ptr<StreamImpl> implementation_;

 private:
  int ReadBlock(void* buffer, int n);
  int ReadDeflated(void* buffer, int n);
  int WriteBlock(void const* buffer, int n);
};

}  // namespace orvane_api
