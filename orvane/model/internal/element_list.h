#pragma once

#include <cstdint>

namespace orvane_api {

class Object;

/// The children that a field holds, in order. Each child remembers its place, so that taking one out costs no
/// search and moves no other. The places left empty are closed bit by bit, as far as somebody asks for
/// children by number.
///
/// It is plain memory of eight bytes, made to lie in the slot of a value: a single child lies in the list
/// itself, several lie in a block. Whoever holds the list calls `Free` in the end.
class ElementList {
 public:
  /// Has the children of all lists keep their places for as long as it lives. Walks need it: `Next` counts by
  /// places.
  class PlaceKeeper {
   public:
    PlaceKeeper() { ++count_; }
    PlaceKeeper(PlaceKeeper const&) : PlaceKeeper() {}
    PlaceKeeper& operator=(PlaceKeeper const&) = default;
    ~PlaceKeeper() { --count_; }
    static bool Exists() { return count_ > 0; }

   private:
    static thread_local constinit int count_;
  };

  /// Steps through the children; the list must not change meanwhile.
  class Iterator {
   public:
    Iterator() = default;
    explicit Iterator(ElementList const& list) : list_(&list) { ++*this; }
    Object* operator*() const { return child_; }
    Iterator& operator++() {
      child_ = list_->Next(next_);
      return *this;
    }
    bool operator!=(Iterator const& other) const { return child_ != other.child_; }

   private:
    ElementList const* list_ = nullptr;
    Object* child_ = nullptr;
    std::uint32_t next_ = 0;
  };

  ElementList() = default;
  /// A list of one child; null for none.
  explicit ElementList(Object* child) : child_(child) {}

  bool IsEmpty() const { return !child_; }
  std::uint32_t GetSize() const;
  Object* GetFirst() const;
  /// Null for an index outside the list.
  Object* GetAt(std::uint32_t index) const;
  Iterator begin() const { return Iterator(*this); }
  Iterator end() const { return Iterator(); }
  /// Steps through the list while it may lose children: answers the next child from the place `next` on, and
  /// moves `next` behind it. Null at the end.
  Object* Next(std::uint32_t& next) const;

  bool Contains(Object const* child) const;

  void Append(Object* child);
  /// Answers false when the child isn't in this list.
  bool Remove(Object* child);
  /// Null when there is none.
  Object* TakeFirst();
  /// Gives the memory back and leaves an empty list. The children stay.
  void Free();

 private:
  class Block;

  static constexpr std::uintptr_t kIsBlock = 1;

  bool IsBlock() const { return reinterpret_cast<std::uintptr_t>(child_) & kIsBlock; }
  Block* GetBlock() const {
    return reinterpret_cast<Block*>(reinterpret_cast<std::uintptr_t>(child_) - kIsBlock);
  }

  Object* child_ = nullptr;  // the only child, or the address of a block with the lowest bit set
};
static_assert(sizeof(ElementList) == 8);

}  // namespace orvane_api
