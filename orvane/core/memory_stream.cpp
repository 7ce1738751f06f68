#include "orvane/core/memory_stream.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "orvane/core/internal/memory.h"

namespace orvane_api {
namespace {

constexpr std::size_t kLargestCapacity = PTRDIFF_MAX - 1;

class MemoryStreamImpl : public StreamImpl {
 public:
  MemoryStreamImpl() : StreamImpl(kReadMode | kWriteMode) {}
  MemoryStreamImpl(void* block, int length, int capacity)
      : StreamImpl(kReadMode | kWriteMode),
        block_(static_cast<char*>(block)),
        capacity_(std::max(capacity, 0)),
        length_(std::max(length, 0)) {}

  int ReadBytes(void* buffer, int n) override;
  int WriteBytes(void const* buffer, int n) override;
  int PeekByte(char* out) override;
  int Seek(unsigned long long position) override;
  int Tell(unsigned long long& position) override;
  int GetLength(unsigned long long& length) override;

  void* GetBlock() const { return block_; }
  bool Resize(std::size_t length);
  bool GrowCleared(std::size_t size);

 private:
  bool Grow(std::size_t size);
  bool Reserve(std::size_t capacity);
  void Define(std::size_t end);

  AllocatedBlock owned_;  // null while the block is the caller's
  char* block_ = nullptr;
  std::size_t capacity_ = 0;  // a block of its own has one byte more, for a 0 behind the data
  std::size_t defined_ = 0;   // bytes of an own block that hold data or 0: the rest is cleared when needed
  std::size_t length_ = 0;
  std::size_t position_ = 0;
};

int MemoryStreamImpl::ReadBytes(void* buffer, int n) {
  if (n < 1 || position_ == length_) return 0;
  std::size_t const count = std::min<std::size_t>(n, length_ - position_);
  std::memcpy(buffer, block_ + position_, count);
  position_ += count;
  return count;
}

int MemoryStreamImpl::WriteBytes(void const* buffer, int n) {
  if (n < 1) return 1;
  std::size_t const end = position_ + n;
  AllocatedBlock outgrown;  // kept for now, since the bytes to write may lie in it
  if (end > capacity_) {
    outgrown.swap(owned_);
    if (!Grow(end)) {
      outgrown.swap(owned_);
      return 0;
    }
  }
  std::memmove(block_ + position_, buffer, n);
  position_ = end;
  length_ = std::max(length_, end);
  defined_ = std::max(defined_, end);
  Define(end + 1);
  return 1;
}

int MemoryStreamImpl::PeekByte(char* out) {
  if (position_ == length_) return 0;
  *out = block_[position_];
  return 1;
}

int MemoryStreamImpl::Seek(unsigned long long position) {
  if (position > length_) return 0;
  position_ = position;
  return 1;
}

int MemoryStreamImpl::Tell(unsigned long long& position) {
  position = position_;
  return 1;
}

int MemoryStreamImpl::GetLength(unsigned long long& length) {
  length = length_;
  return 1;
}

bool MemoryStreamImpl::Resize(std::size_t length) {
  // A block that had to grow once is likely to grow again.
  if (length > capacity_ && !(owned_ && Grow(length)) && !Reserve(length)) return false;
  Define(length + 1);
  length_ = length;
  position_ = std::min(position_, length);
  return true;
}

// Doubles the room, so that a document written in small pieces is copied a few times only.
bool MemoryStreamImpl::Grow(std::size_t size) { return size <= kLargestCapacity / 2 && Reserve(2 * size); }

bool MemoryStreamImpl::GrowCleared(std::size_t size) {
  if (size <= capacity_ || !Grow(size)) return false;
  Define(capacity_ + 1);
  return true;
}

bool MemoryStreamImpl::Reserve(std::size_t capacity) {
  capacity = std::max(capacity, length_);
  if (capacity > kLargestCapacity) return false;
  AllocatedBlock block = AllocateBlock(capacity + 1);
  if (!block) return false;
  if (length_ > 0) std::memcpy(block.get(), block_, length_);
  owned_ = std::move(block);
  block_ = owned_.get();
  capacity_ = capacity;
  defined_ = length_;
  return true;
}

void MemoryStreamImpl::Define(std::size_t end) {
  if (!owned_ || end <= defined_) return;
  std::memset(block_ + defined_, 0, end - defined_);
  defined_ = end;
}

MemoryStreamImpl& Memory(MemoryStream const& stream) {
  return static_cast<MemoryStreamImpl&>(*stream.MemoryStream::GetImplementation());
}

}  // namespace

MemoryStream::MemoryStream(void* block, int length, int capacity) {
  implementation_ = std::make_unique<MemoryStreamImpl>(block, length, capacity);
}

StreamImpl* MemoryStream::GetImplementation() const {
  if (!implementation_) implementation_ = std::make_unique<MemoryStreamImpl>();
  return implementation_.get();
}

void* MemoryStream::GetBuffer() const { return Memory(*this).GetBlock(); }

int MemoryStream::GrowFile(unsigned long size) { return Memory(*this).GrowCleared(size); }

int MemoryStream::ReadBytes(void* buffer, int n) { return Memory(*this).ReadBytes(buffer, n); }
int MemoryStream::WriteBytes(void const* buffer, int n) { return Memory(*this).WriteBytes(buffer, n); }
int MemoryStream::PeekByte(char* out) { return Memory(*this).PeekByte(out); }
int MemoryStream::Seek(unsigned long const& position) { return Memory(*this).Seek(position); }
int MemoryStream::SetLength(unsigned long length) { return Memory(*this).Resize(length); }

int MemoryStream::Tell(unsigned long& position) const {
  unsigned long long value = 0;
  Memory(*this).Tell(value);
  position = value;
  return 1;
}

int MemoryStream::GetLength(unsigned long& length) const {
  unsigned long long value = 0;
  Memory(*this).GetLength(value);
  length = value;
  return 1;
}

}  // namespace orvane_api
