/*
 * Keeps children in order behind one tagged pointer: null, a lone child, or a block of places.
 * `Remove` goes straight to the place that the child remembers and leaves a link onward there.
 * `GetAt` and `Append` later move children forward into such gaps, but not while a `PlaceKeeper`
 * exists. The block is freed with its last child, so a list never holds an empty one.
 */
#include "orvane/model/internal/element_list.h"

#include <algorithm>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/object_access_guard.h"

namespace orvane_api {

// Counted for each thread: a keeper doesn't stop another thread from closing gaps.
thread_local constinit int ElementList::PlaceKeeper::count_ = 0;

/// Lies in front of the places. An empty place tells from where on to look for the next child.
class ElementList::Block {
 public:
  static Block* Make(std::uint32_t capacity, Object* child);
  /// Makes a larger one of it.
  Block* Grow();

  std::uint32_t GetSize() const { return count_; }
  bool HasRoom() const { return end_ < capacity_; }
  bool IsSparse() const { return count_ <= capacity_ / 2; }
  bool Has(Object const* child) const;

  Object* Next(std::uint32_t& next);
  Object* GetAt(std::uint32_t index);
  void Append(Object* child);
  void RemoveAt(std::uint32_t place);

 private:
  // Child addresses are even, so the lowest bit tells a link from a child: a link to place 5 is
  // stored as 11.
  static bool IsEmpty(std::uintptr_t place) { return place & 1; }
  static std::uintptr_t MakeEmpty(std::uint32_t next) { return std::uintptr_t{next} << 1 | 1; }
  std::uintptr_t* GetPlaces() { return reinterpret_cast<std::uintptr_t*>(this + 1); }
  void Put(Object* child, std::uint32_t place);
  void CloseNext();

  std::uint32_t capacity_;
  std::uint32_t end_;  // behind the last child
  std::uint32_t count_;
  std::uint32_t closed_;  // so many children from the front have no empty place between them
};

// --- The list ---

Object* ElementList::GetFirst() const {
  std::uint32_t next = 0;
  return Next(next);
}

Object* ElementList::GetAt(std::uint32_t index) const {
  if (IsBlock()) return GetBlock()->GetAt(index);
  return index == 0 ? child_ : nullptr;
}

// A lone child counts as place 0, which is also where `Block::Make` puts it, so `next` stays right
// if the list turns into a block during a walk.
Object* ElementList::Next(std::uint32_t& next) const {
  if (IsBlock()) return GetBlock()->Next(next);
  return next++ == 0 ? child_ : nullptr;
}

std::uint32_t ElementList::GetSize() const { return IsBlock() ? GetBlock()->GetSize() : child_ != nullptr; }

bool ElementList::Contains(Object const* child) const {
  return IsBlock() ? GetBlock()->Has(child) : child && child_ == child;
}

void ElementList::Append(Object* child) {
  if (IsEmpty()) {
    child_ = child;
    return;
  }
  Block* block = IsBlock() ? GetBlock() : Block::Make(3, child_);
  if (!block->HasRoom()) {
    // Only a list with many empty places is closed: so each child moves seldom, however the list is used.
    if (block->IsSparse() && !PlaceKeeper::Exists()) {
      // Asking for the last child closes all gaps and so lowers `end_` to the number of children:
      // with capacity 7 and 3 children, places 3 to 6 become free.
      block->GetAt(block->GetSize() - 1);
    } else {
      block = block->Grow();
    }
  }
  block->Append(child);
  child_ = reinterpret_cast<Object*>(reinterpret_cast<std::uintptr_t>(block) + kIsBlock);
}

bool ElementList::Remove(Object* child) {
  if (!Contains(child)) return false;
  // The last child may lie in the list itself or in a block. `Free` handles both, and a lone child
  // has no position to go by.
  if (GetSize() == 1) {
    Free();
  } else {
    GetBlock()->RemoveAt(ObjectAccessGuard(child)->GetPosition());
  }
  return true;
}

Object* ElementList::TakeFirst() {
  std::uint32_t next = 0;
  Object* const first = Next(next);
  if (GetSize() <= 1) {
    Free();
  } else {
    GetBlock()->RemoveAt(next - 1);
  }
  return first;
}

void ElementList::Free() {
  if (IsBlock()) Allocator::deallocate(GetBlock());
  child_ = nullptr;
}

// --- Several children ---

ElementList::Block* ElementList::Block::Make(std::uint32_t capacity, Object* child) {
  auto* made = static_cast<Block*>(AllocateOrThrow(sizeof(Block) + capacity * sizeof(Object*)));
  made->capacity_ = capacity;
  made->end_ = made->count_ = made->closed_ = 0;
  made->Append(child);
  return made;
}

// Copies the gaps as well, so the children keep their places even under a `PlaceKeeper`.
// Capacities run 3, 7, 15.
ElementList::Block* ElementList::Block::Grow() {
  // With the four numbers in front, odd capacities fill the heap's steps of 16 bytes.
  std::uint32_t const capacity = 2 * capacity_ + 1;
  auto* grown = static_cast<Block*>(AllocateOrThrow(sizeof(Block) + capacity * sizeof(Object*)));
  *grown = *this;
  grown->capacity_ = capacity;
  std::copy_n(GetPlaces(), end_, grown->GetPlaces());
  Allocator::deallocate(this);
  return grown;
}

// The position may stem from another list, so it counts only if that place really holds this
// child.
bool ElementList::Block::Has(Object const* child) const {
  std::uint32_t const place = ObjectAccessGuard(child)->GetPosition();
  return place < end_ &&
         const_cast<Block*>(this)->GetPlaces()[place] == reinterpret_cast<std::uintptr_t>(child);
}

Object* ElementList::Block::Next(std::uint32_t& next) {
  std::uintptr_t* const places = GetPlaces();
  std::uint32_t const first = next;
  while (next < end_ && IsEmpty(places[next])) next = static_cast<std::uint32_t>(places[next] >> 1);
  if (next >= end_) return nullptr;
  if (next != first) places[first] = MakeEmpty(next);  // the short way from now on
  return reinterpret_cast<Object*>(places[next++]);
}

Object* ElementList::Block::GetAt(std::uint32_t index) {
  if (index >= count_) return nullptr;
  if (index >= closed_ && PlaceKeeper::Exists()) {
    std::uint32_t next = closed_;
    for (std::uint32_t i = closed_; i < index; ++i) Next(next);
    return Next(next);
  }
  while (index >= closed_) CloseNext();
  return reinterpret_cast<Object*>(GetPlaces()[index]);
}

/// Moves the next child up to those that are closed.
void ElementList::Block::CloseNext() {
  // With children at places 0, 3 and 4 and `closed_` at 1, the child from 3 goes to 1, and places
  // 2 and 3 then link to 4. The next call moves the child from 4 to 2, and `end_` becomes 3.
  std::uint32_t next = closed_;
  Object* child = Next(next);
  if (next - 1 != closed_) {
    Put(child, closed_);
    GetPlaces()[closed_ + 1] = GetPlaces()[next - 1] = MakeEmpty(next);
  }
  if (++closed_ == count_) end_ = closed_;
}

void ElementList::Block::Append(Object* child) {
  Put(child, end_);
  if (closed_ == end_) ++closed_;
  ++end_;
  ++count_;
}

// Empty places at the end are dropped, so the place before `end_` holds a child and `Append` can
// use the rest again.
void ElementList::Block::RemoveAt(std::uint32_t place) {
  GetPlaces()[place] = MakeEmpty(place + 1);
  closed_ = std::min(closed_, place);
  --count_;
  while (end_ > 0 && IsEmpty(GetPlaces()[end_ - 1])) --end_;
}

void ElementList::Block::Put(Object* child, std::uint32_t place) {
  GetPlaces()[place] = reinterpret_cast<std::uintptr_t>(child);
  ObjectAccessGuard(child)->SetPosition(place);
}

}  // namespace orvane_api
