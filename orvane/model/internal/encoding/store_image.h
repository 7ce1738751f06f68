#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

#include "orvane/core/internal/memory.h"

namespace orvane_api {

/// The bytes of stores that leave memory, as a stack: the blocks that a store owns are pushed before the
/// store itself, and popped after it. Each class whose instances lie in stores has a `MoveTo` and a
/// `MoveFrom` for that, which mirror each other.
///
/// `Fill` measures everything with the same functions before it moves anything, so `MoveTo` never runs out of
/// memory. `MoveFrom` can, halfway. A second `MoveTo` then pushes only the blocks that were popped.
class StoreImage {
 public:
  /// Larger blocks stay where they are.
  static constexpr std::size_t kLargestBlock = 16 << 10;

  StoreImage() = default;
  StoreImage(StoreImage&&) = default;
  StoreImage& operator=(StoreImage&&) = default;

  std::span<char> GetBytes() { return {bytes_.get(), size_}; }
  /// Makes room for `size` bytes, whose values are undefined. Returns false when there is no memory.
  bool Resize(std::size_t size) {
    if (size > capacity_) {
      AllocatedBlock larger = AllocateBlock(size + size / 2);
      if (!larger) return false;
      bytes_ = std::move(larger);
      capacity_ = size + size / 2;
    }
    size_ = size;
    return true;
  }

  /// Calls `move`, which pushes the stores, twice: first to measure them, then to move them. Returns false
  /// when there is no memory for the bytes: then nothing has moved.
  template <class Move>
  bool Fill(Move const& move) {
    isMeasuring_ = true;
    size_ = 0;
    move();
    isMeasuring_ = false;
    if (!Resize(size_)) return false;
    size_ = 0;
    move();
    return true;
  }
  /// Gives the bytes to the caller, who frees them. Their block has exactly their size if there is memory for
  /// a new one.
  char* Release() {
    AllocatedBlock exact = AllocateBlock(size_);
    if (exact) {
      std::memcpy(exact.get(), bytes_.get(), size_);
    } else {
      exact = std::move(bytes_);
      capacity_ = 0;
    }
    size_ = 0;
    return exact.release();
  }
  bool IsMeasuring() const { return isMeasuring_; }

  void Push(void const* data, std::size_t size) {
    if (!isMeasuring_) std::memcpy(bytes_.get() + size_, data, size);
    size_ += size;
  }
  void Pop(void* data, std::size_t size) {
    size_ -= size;
    std::memcpy(data, bytes_.get() + size_, size);
  }

  /// Pushes a block of `Allocator` and frees it. The pointer then holds the block's size instead of its
  /// address.
  template <class T>
  void PushBlock(T*& block, std::size_t size) {
    if (!block || size > kLargestBlock) return;
    Push(block, size);
    if (isMeasuring_) return;
    Allocator::deallocate(block);
    block = reinterpret_cast<T*>(size);
  }
  static bool IsMoved(void const* block) {
    return block && reinterpret_cast<std::size_t>(block) <= kLargestBlock;
  }
  template <class T>
  void PopBlock(T*& block) {
    if (!IsMoved(block)) return;
    auto const size = reinterpret_cast<std::size_t>(block);
    void* const moved = AllocateOrThrow(size);
    Pop(moved, size);
    block = static_cast<T*>(moved);
  }

 private:
  AllocatedBlock bytes_;
  std::size_t capacity_ = 0;
  std::size_t size_ = 0;
  bool isMeasuring_ = false;
};

}  // namespace orvane_api
