#pragma once

#include <cstdint>

#include "orvane/model/internal/objects/class_counts.h"

namespace orvane_api {

class MemoryUsage;
class Object;
class StoreImage;

/// The children that a field holds, in order. Each child remembers its number, so that taking one out costs
/// no search and moves no other. Only changes of the list close the gaps that such children leave: any number
/// of threads may read it at the same time.
///
/// It is plain memory of eight bytes, made to lie in the slot of a value: a single child lies in the list
/// itself, several lie in a block. Whoever holds the list calls `Free` in the end.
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
  /// Steps through the list while it may change: answers the first child whose number is at least `next`, and
  /// makes `next` the number behind it. Null at the end.
  Object* Next(std::uint32_t& next) const;
  /// The same backwards: answers the last child whose number is below `end`, and makes `end` its number.
  Object* Previous(std::uint32_t& end) const;
  /// Of a child of this list.
  std::uint32_t GetNumber(Object const* child) const;
  /// The child of that number among those that the filter takes. Null when there are fewer: then so many are
  /// taken off the number. Loops cost as much for each child in long lists as in short ones.
  Object* FindOfClass(ClassFilter filter, std::uint32_t& number) const;

  bool Contains(Object const* child) const;
  /// Without the children.
  void GetMemoryUsage(MemoryUsage& usage) const;

  void Append(Object* child);
  /// Answers false when the child isn't in this list.
  bool Remove(Object* child);
  /// Null when there is none.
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
  /// Where a child of a block must be if it is there.
  std::uint32_t FindPlace(Object const* child) const;
  void RemoveAt(std::uint32_t place);

  Object* child_ = nullptr;  // the only child, or the address of a block with the lowest bit set
};
static_assert(sizeof(ElementList) == 8);

}  // namespace orvane_api
