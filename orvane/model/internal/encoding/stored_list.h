#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <type_traits>
#include <utility>

#include "orvane/core/internal/long_list.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/encoding/list_index.h"
#include "orvane/model/internal/encoding/store_image.h"

namespace orvane_api {

/// A list as the field store holds it: eight bytes that point to one block, null for an empty list. Trivially
/// copyable: the holder calls `Free` in the end, and frees what the items own.
template <class T>
class StoredList {
  static_assert(std::is_trivially_copyable_v<T> && sizeof(T) == sizeof(void*));

 public:
  std::span<T const> GetAll() const { return GetItems(); }
  /// The items, to be changed. A long list gets a new version.
  std::span<T> EditAll() {
    if (IsLong()) {
      GetTail().version = ListIndex::MakeVersion();
      if (GetIndex()) GetIndex()->Clear();
    }
    return GetItems();
  }
  std::uint32_t GetSize() const { return block_ ? block_->size : 0; }
  /// The version of a long list, which changes when items are changed or removed, but not when some are
  /// appended. 0 for a short list.
  std::uint32_t GetVersion() const { return IsLong() ? GetTail().version : 0; }

  /// Makes room for `capacity` items in all. A new block has exactly that size.
  void Reserve(std::size_t capacity) {
    if (capacity <= GetCapacity()) {
      if (GetStart() + capacity > GetCapacity()) MoveToStart();
      return;
    }
    auto* const block = static_cast<Block*>(AllocateOrThrow(GetBytes(capacity)));
    block->size = GetSize();
    block->capacity = static_cast<std::uint32_t>(capacity);
    std::ranges::copy(GetItems(), reinterpret_cast<T*>(block + 1));
    Tail const tail = IsLong() ? GetTail() : Tail{nullptr, ListIndex::MakeVersion(), 0};
    if (block_) Allocator::deallocate(block_);
    block_ = block;
    if (IsLong()) GetTail() = {tail.index, tail.version, 0};
  }
  void Append(T item) {
    if (GetStart() + GetSize() == GetCapacity()) {
      bool const isHalfEmpty = GetStart() > 0 && GetStart() >= GetSize() / 2;
      isHalfEmpty ? MoveToStart() : Reserve(GetSize() + GetSize() / 2 + 1);
    }
    ++block_->size;
    GetItems().back() = item;
  }
  /// In a long list, moves the items before the removed one or those behind it, whichever are fewer.
  void RemoveAt(std::size_t index) {
    std::span<T> const items = EditAll();
    auto const item = items.begin() + index;
    if (IsLong() && index < items.size() / 2) {
      std::copy_backward(items.begin(), item, item + 1);
      ++GetTail().start;
    } else {
      std::copy(item + 1, items.end(), item);
    }
    --block_->size;
  }

  /// The index, which the caller fills and searches. It is cleared when an item is changed or removed, and
  /// when `version` isn't that of the last call: pass a count of changes if items can change without
  /// `EditAll`. Null when a plain search is as fast, and when there is no memory.
  ListIndex* UseIndex(std::uint32_t version = 0) {
    if (!block_ || !IsLong()) return nullptr;
    if (!GetIndex()) GetIndex() = new ListIndex;
    return GetIndex() && GetIndex()->CountSearch(version) ? GetIndex() : nullptr;
  }

  /// Without what the items own.
  void GetMemoryUsage(MemoryUsage& usage) const {
    if (block_) AddBlock(usage, GetBytes(GetCapacity()), GetBytes(GetSize()));
    if (ListIndex const* const index = IsLong() ? GetIndex() : nullptr) index->GetMemoryUsage(usage);
  }
  /// `moveItem` moves what an item owns.
  template <class MoveItem>
  void MoveTo(StoreImage& image, MoveItem moveItem) {
    if (image.IsMoved(block_)) return;
    for (T& item : GetItems()) moveItem(item);
    std::size_t const bytes = GetBytes(GetCapacity());
    if (bytes <= StoreImage::kLargestBlock) DropIndex();
    image.PushBlock(block_, bytes);
  }
  template <class MoveItem>
  void MoveFrom(StoreImage& image, MoveItem moveItem) {
    image.PopBlock(block_);
    for (std::size_t i = GetSize(); i-- > 0;) moveItem(GetItems()[i]);
  }
  void Free() {
    DropIndex();
    if (block_) Allocator::deallocate(block_);
    block_ = nullptr;
  }

 private:
  struct Block {
    std::uint32_t size;
    std::uint32_t capacity;
  };

  /// What lies behind the items of a long list.
  struct Tail {
    ListIndex* index;
    std::uint32_t version;
    std::uint32_t start;  // so many places before the first item are free
  };

  static std::size_t GetBytes(std::size_t capacity) {
    return sizeof(Block) + capacity * sizeof(T) + (capacity >= kLongList ? sizeof(Tail) : 0);
  }
  std::uint32_t GetCapacity() const { return block_ ? block_->capacity : 0; }
  std::span<T> GetItems() const {
    return block_ ? std::span<T>(GetPlaces() + GetStart(), block_->size) : std::span<T>();
  }

  bool IsLong() const { return GetCapacity() >= kLongList; }
  T* GetPlaces() const { return reinterpret_cast<T*>(block_ + 1); }
  Tail& GetTail() const { return *reinterpret_cast<Tail*>(GetPlaces() + GetCapacity()); }
  ListIndex*& GetIndex() const { return GetTail().index; }
  std::uint32_t GetStart() const { return IsLong() ? GetTail().start : 0; }
  void MoveToStart() {
    std::ranges::copy(GetItems(), GetPlaces());
    GetTail().start = 0;
  }
  void DropIndex() {
    if (IsLong()) delete std::exchange(GetIndex(), nullptr);
  }

  Block* block_ = nullptr;
};

}  // namespace orvane_api
