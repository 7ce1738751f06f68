#pragma once

#include <cstdint>
#include <span>

namespace orvane_api {

class Object;

/// The children that a field holds, in order. Each child remembers its place, so that taking one out costs no
/// search and moves no other; the places left empty are closed when the list is next read as a whole, or
/// needs room.
///
/// It is plain memory of eight bytes, made to lie in the slot of a value: a single child lies in the list
/// itself, several lie in a block. Whoever holds the list calls `Free` in the end.
class ElementList {
 public:
  ElementList() = default;
  /// A list of one child; null for none.
  explicit ElementList(Object* child) : child_(child) {}

  bool IsEmpty() const { return !child_; }
  std::uint32_t GetSize() const { return IsBlock() ? GetBlock()->count : child_ != nullptr; }
  Object* GetFirst() const;
  /// Valid until the list changes.
  std::span<Object* const> GetAll() const;
  /// Steps through the list while it may lose children: answers the next child from the place `next` on, and
  /// moves `next` behind it. Null at the end.
  Object* Next(std::uint32_t& next) const;

  bool Contains(Object const* child) const;

  void Append(Object* child);
  /// Answers false when the child isn't in this list.
  bool Remove(Object* child);
  /// Gives the memory back and leaves an empty list. The children stay.
  void Free();

 private:
  struct Block {
    std::uint32_t capacity;
    std::uint32_t first;  // where the first child lies
    std::uint32_t end;    // behind the last child
    std::uint32_t count;  // fewer than end - first when places between them are empty

    Object** GetItems() { return reinterpret_cast<Object**>(this + 1); }
    Object* Next(std::uint32_t& next);
  };

  static constexpr std::uintptr_t kIsBlock = 1;

  bool IsBlock() const { return reinterpret_cast<std::uintptr_t>(child_) & kIsBlock; }
  Block* GetBlock() const {
    return reinterpret_cast<Block*>(reinterpret_cast<std::uintptr_t>(child_) - kIsBlock);
  }
  void MakeRoom();
  static void Close(Block& block);

  Object* child_ = nullptr;  // the only child, or the address of a block with the lowest bit set
};
static_assert(sizeof(ElementList) == 8);

}  // namespace orvane_api
