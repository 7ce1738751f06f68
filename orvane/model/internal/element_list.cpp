#include "orvane/model/internal/element_list.h"

#include <algorithm>

#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/memory.h"
#include "orvane/model/internal/object_access_guard.h"

namespace orvane_api {

namespace {

void SetPosition(Object* child, std::uint32_t position) { ObjectAccessGuard(child)->SetPosition(position); }

}  // namespace

Object* ElementList::Block::Next(std::uint32_t& next) {
  next = std::max(next, first);
  while (next < end) {
    if (Object* child = GetItems()[next++]) return child;
  }
  return nullptr;
}

Object* ElementList::GetFirst() const { return IsBlock() ? GetBlock()->GetItems()[GetBlock()->first] : child_; }

std::span<Object* const> ElementList::GetAll() const {
  if (!IsBlock()) return {&child_, GetSize()};
  Block& block = *GetBlock();
  if (block.end - block.first != block.count) Close(block);
  return {block.GetItems() + block.first, block.count};
}

Object* ElementList::Next(std::uint32_t& next) const {
  if (IsBlock()) return GetBlock()->Next(next);
  return next++ == 0 ? child_ : nullptr;
}

bool ElementList::Contains(Object const* child) const {
  if (!IsBlock()) return child && child_ == child;
  Block& block = *GetBlock();
  std::uint32_t position = ObjectAccessGuard(child)->GetPosition();
  return position >= block.first && position < block.end && block.GetItems()[position] == child;
}

void ElementList::Append(Object* child) {
  if (IsEmpty()) {
    child_ = child;
    SetPosition(child, 0);
    return;
  }
  MakeRoom();
  Block& block = *GetBlock();
  block.GetItems()[block.end] = child;
  SetPosition(child, block.end++);
  ++block.count;
}

bool ElementList::Remove(Object* child) {
  if (!Contains(child)) return false;
  if (!IsBlock()) {
    child_ = nullptr;
    return true;
  }
  Block& block = *GetBlock();
  Object** items = block.GetItems();
  items[ObjectAccessGuard(child)->GetPosition()] = nullptr;
  if (--block.count == 0) {
    Free();
    return true;
  }
  while (!items[block.first]) ++block.first;
  while (!items[block.end - 1]) --block.end;
  return true;
}

void ElementList::Free() {
  if (IsBlock()) Allocator::deallocate(GetBlock());
  child_ = nullptr;
}

/// Makes sure that a child can go behind the last one.
void ElementList::MakeRoom() {
  if (IsBlock()) {
    Block& block = *GetBlock();
    if (block.end < block.capacity) return;
    // Only a list with many empty places is closed: so each child moves seldom, however the list is used.
    if (block.count <= block.capacity / 2) return Close(block);
  }

  // With the four numbers in front, odd capacities fill the heap's steps of 16 bytes.
  std::uint32_t capacity = IsBlock() ? 2 * GetBlock()->capacity + 1 : 3;
  auto* grown = static_cast<Block*>(AllocateOrThrow(sizeof(Block) + capacity * sizeof(Object*)));
  if (IsBlock()) {
    Block& block = *GetBlock();
    *grown = {capacity, block.first, block.end, block.count};
    std::copy(block.GetItems() + block.first, block.GetItems() + block.end, grown->GetItems() + block.first);
    Allocator::deallocate(&block);
  } else {
    *grown = {capacity, 0, 1, 1};
    grown->GetItems()[0] = child_;
  }
  child_ = reinterpret_cast<Object*>(reinterpret_cast<std::uintptr_t>(grown) + kIsBlock);
}

/// Moves the children together at the front.
void ElementList::Close(Block& block) {
  std::uint32_t next = 0;
  std::uint32_t closed = 0;
  while (Object* child = block.Next(next)) {
    block.GetItems()[closed] = child;
    SetPosition(child, closed++);
  }
  block.first = 0;
  block.end = closed;
}

}  // namespace orvane_api
