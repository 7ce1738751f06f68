#pragma once

#include <cstdint>

#include "orvane/model/internal/objects/class_counts.h"

namespace orvane_api {

class MemoryUsage;
class Object;
class StoreImage;

/// The children of a field, in order. Each child remembers its number, so that removing it needs no search
/// and moves no other child. That leaves gaps, which only later changes of the list close: any number of
/// threads may read it at the same time.
///
/// Trivially copyable and eight bytes long, to fit into the slot of a value: a single child lies in the list
/// itself, several lie in a block. The holder calls `Free` in the end.
class ElementList {
 public:
  /// Steps through the children; the list must not change meanwhile.
  class Iterator {
   public:
    Iterator() = default;
    explicit Iterator(ElementList const& list) : list_(&list) { ++*this; }
    Object* operator*() const { return child_; }
    Iterator& operator++();
    bool operator!=(Iterator const& other) const { return child_ != other.child_; }

   private:
    ElementList const* list_ = nullptr;
    Object* child_ = nullptr;
    std::uint32_t place_ = 0;  // behind the child
  };

  ElementList() = default;
  /// A list of one child; null for none.
  explicit ElementList(Object* child) : child_(child) {}

  bool IsEmpty() const { return !child_ || !GetFirst(); }
  std::uint32_t GetSize() const;
  Object* GetFirst() const;
  /// Null for an index outside the list.
  Object* GetAt(std::uint32_t index) const;
  Iterator begin() const { return Iterator(*this); }
  Iterator end() const { return Iterator(); }
  /// Steps through the list while it may change: returns the first child whose number is at least `next`, and
  /// makes `next` the number behind it. Null at the end.
  Object* Next(std::uint32_t& next) const;
  /// The same backwards: returns the last child whose number is below `end`, and makes `end` its number.
  Object* Previous(std::uint32_t& end) const;
  /// The number of a child of this list.
  std::uint32_t GetNumber(Object const* child) const;
  /// Returns child `number` of those that pass the filter. When there are fewer, returns null and subtracts
  /// their count from `number`. A loop over all numbers takes linear time.
  Object* FindOfClass(ClassFilter filter, std::uint32_t& number) const;

  bool Contains(Object const* child) const;
  /// Without the children.
  void GetMemoryUsage(MemoryUsage& usage) const;

  void Append(Object* child);
  /// Returns false when the child isn't in this list.
  bool Remove(Object* child);
  /// Removes and returns the first child; null when there is none.
  Object* TakeFirst();
  /// Gives the memory back and leaves an empty list. The children stay.
  void Free();

  void MoveTo(StoreImage& image);
  void MoveFrom(StoreImage& image);

 private:
  class Block;

  static constexpr std::uintptr_t kIsBlock = 1;

  bool IsBlock() const { return reinterpret_cast<std::uintptr_t>(child_) & kIsBlock; }
  Block* GetBlock() const {
    return reinterpret_cast<Block*>(reinterpret_cast<std::uintptr_t>(child_) - kIsBlock);
  }

  void SetBlock(Block* block) {
    child_ = reinterpret_cast<Object*>(reinterpret_cast<std::uintptr_t>(block) + kIsBlock);
  }
  /// The place in the block at which a child must be if the list has it.
  std::uint32_t FindPlace(Object const* child) const;
  void RemoveAt(std::uint32_t place);

  Object* child_ = nullptr;  // the only child, or the address of a block with the lowest bit set
};
static_assert(sizeof(ElementList) == 8);

}  // namespace orvane_api
