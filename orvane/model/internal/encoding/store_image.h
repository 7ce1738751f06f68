#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

#include "orvane/core/internal/memory.h"

namespace orvane_api {

/// The bytes of stores that leave memory, as a stack: what a store owns is moved in before the store itself,
/// and comes out in the reverse order. Each class whose instances lie in stores has a `MoveTo` and a
/// `MoveFrom` for that, which mirror each other.
///
/// Memory is never needed once something has moved: everything is measured before, by the same functions. On
/// the way back it can run out in the middle. `MoveTo` passes over what is still in the image, so it puts the
/// rest there again.
class StoreImage {
 public:
  /// Larger blocks stay where they are.
  static constexpr std::size_t kLargestBlock = 16 << 10;

  StoreImage() = default;
  StoreImage(StoreImage&&) = default;
  StoreImage& operator=(StoreImage&&) = default;

  std::span<char> GetBytes() { return {bytes_.get(), size_}; }
  /// Makes room for so many bytes, in no defined state. Answers false when there is no memory.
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

  /// Calls `move`, which moves things in, twice: at first nothing moves. Answers false when there is no
  /// memory for them: then all stays where it was.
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
  /// Hands the bytes over to whoever frees them, in a block of their size if there is memory for one.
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

  /// Moves a block that `Allocator` gave out. Its size is left in place of its address.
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
