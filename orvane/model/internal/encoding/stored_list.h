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

/// A list in one block, as the field store holds it: eight bytes, null for an empty list. Plain memory:
/// whoever holds one calls `Free` in the end, and sees to what the items own.
template <class T>
class StoredList {
  static_assert(std::is_trivially_copyable_v<T> && sizeof(T) == sizeof(void*));

 public:
  std::span<T const> GetAll() const { return GetItems(); }
  /// For changes of the items.
  std::span<T> EditAll() {
    if (IsLong()) {
      GetTail().version = ListIndex::MakeVersion();
      if (GetIndex()) GetIndex()->Clear();
    }
    return GetItems();
  }
  std::uint32_t GetSize() const { return block_ ? block_->size : 0; }
  /// Another one, for a long list, whenever items have changed or gone, but not when some were appended.
  std::uint32_t GetVersion() const { return IsLong() ? GetTail().version : 0; }

  /// Makes room for exactly so many items in all.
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
  /// Moves whatever is less, the items before that one or those behind it.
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

  /// What finds the items that it was told of, until one of them changes or goes. Where items may change by
  /// themselves, another version tells that. Null for a list that is searched as fast without, and when there
  /// is no memory.
  ListIndex* UseIndex(std::uint32_t version = 0) {
    if (!block_ || !IsLong()) return nullptr;
    if (!GetIndex()) GetIndex() = new ListIndex;
    return GetIndex() && GetIndex()->Pays(version) ? GetIndex() : nullptr;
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
