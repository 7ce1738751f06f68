#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/encoding/store_image.h"

namespace orvane_api {

/// A list in one block, as the field store holds it: eight bytes, null for an empty list. Plain memory:
/// whoever holds one calls `Free` in the end, and sees to what the items own.
template <class T>
class StoredList {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  std::span<T> GetAll() const { return block_ ? std::span<T>(GetItems(), block_->size) : std::span<T>(); }
  std::uint32_t GetSize() const { return block_ ? block_->size : 0; }

  /// Makes room for exactly so many items in all.
  void Reserve(std::size_t capacity) {
    if (capacity <= GetCapacity()) return;
    auto* block = static_cast<Block*>(AllocateOrThrow(sizeof(Block) + capacity * sizeof(T)));
    block->size = GetSize();
    block->capacity = static_cast<std::uint32_t>(capacity);
    if (block_) std::memcpy(static_cast<void*>(block + 1), GetItems(), block->size * sizeof(T));
    Allocator::deallocate(block_);
    block_ = block;
  }
  void Append(T item) {
    if (GetSize() == GetCapacity()) Reserve(GetSize() + GetSize() / 2 + 1);
    GetItems()[block_->size++] = item;
  }
  void RemoveAt(std::size_t index) {
    std::span<T> items = GetAll();
    std::copy(items.begin() + index + 1, items.end(), items.begin() + index);
    --block_->size;
  }
  /// Without what the items own.
  void GetMemoryUsage(MemoryUsage& usage) const {
    if (block_)
      AddBlock(usage, sizeof(Block) + GetCapacity() * sizeof(T), sizeof(Block) + GetSize() * sizeof(T));
  }
  /// `moveItem` moves what an item owns.
  template <class MoveItem>
  void MoveTo(StoreImage& image, MoveItem moveItem) {
    if (image.IsMoved(block_)) return;
    for (T& item : GetAll()) moveItem(item);
    image.PushBlock(block_, sizeof(Block) + GetCapacity() * sizeof(T));
  }
  template <class MoveItem>
  void MoveFrom(StoreImage& image, MoveItem moveItem) {
    image.PopBlock(block_);
    for (std::size_t i = GetSize(); i-- > 0;) moveItem(GetAll()[i]);
  }
  void Free() {
    if (block_) Allocator::deallocate(block_);
    block_ = nullptr;
  }

 private:
  struct Block {
    std::uint32_t size;
    std::uint32_t capacity;
  };

  std::uint32_t GetCapacity() const { return block_ ? block_->capacity : 0; }
  T* GetItems() const { return reinterpret_cast<T*>(block_ + 1); }

  Block* block_ = nullptr;
};

}  // namespace orvane_api
