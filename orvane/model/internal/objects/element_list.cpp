#include "orvane/model/internal/objects/element_list.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <memory>
#include <utility>

#include "orvane/core/internal/long_list.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/encoding/store_image.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

namespace {

/// Whether there is a child that isn't destroyed.
bool IsThere(Object const* child) { return child && !ObjectAccessGuard::IsGone(child); }

}  // namespace

/// The header of a block, in front of the places for children. An empty place is null.
///
/// A child's number is its place, until the children move into another block without the gaps. They keep
/// their numbers, on which `Next` and `Previous` rely, so the new block stores these beside the children.
class ElementList::Block {
 public:
  /// Null when there is no memory.
  static Block* Make(std::uint32_t capacity, bool isNumbered);
  void GetMemoryUsage(MemoryUsage& usage) const {
    AddBlock(usage, GetBytes(capacity_, isNumbered_), GetBytes(count_, isNumbered_));
  }
  /// Replaces the block by one without gaps that has room for more children, and returns that. Null when
  /// there is no memory: then nothing has changed.
  Block* Rebuild();

  std::size_t GetBytes() const { return GetBytes(capacity_, isNumbered_); }
  std::uint32_t GetSize() const { return count_; }
  bool HasRoom() const { return end_ < capacity_; }
  /// Whether there are so many gaps that stepping through the block takes much longer.
  bool IsScattered() const { return end_ - begin_ > 4 * count_ + kLongList; }

  Object* GetAt(std::uint32_t index) const;
  /// The index of the child at a place.
  std::uint32_t GetIndex(std::uint32_t place) const;
  Object* GetFrom(std::uint32_t& place) const;
  Object* GetBefore(std::uint32_t& place) const;
  /// The place of the first child whose number is at least `number`.
  std::uint32_t FindPlace(std::uint32_t number) const;
  std::uint32_t GetNumber(std::uint32_t place) const { return isNumbered_ ? GetNumbers()[place] : place; }
  bool Has(Object const* child, std::uint32_t place) const {
    return place < end_ && GetPlaces()[place] == child;
  }

  void Append(Object* child);
  /// Removes one of several children: others must be left.
  void RemoveAt(std::uint32_t place);

  /// Null for a list so short that each search may start anew, and when there is no memory.
  ClassCounts* UseCounts();
  void DropCounts() { delete std::exchange(counts_, nullptr); }

 private:
  static constexpr std::uint32_t kChunk = 64;
  /// Beyond this number, a new block numbers its children from 0 again.
  static constexpr std::uint32_t kHighNumber = 1u << 31;

  static std::size_t GetBytes(std::uint32_t capacity, bool isNumbered);
  std::uint32_t CountChunks() const { return capacity_ / kChunk; }
  Object** GetPlaces() const { return reinterpret_cast<Object**>(const_cast<Block*>(this) + 1); }
  /// How many gaps there are between the first and the last child, as sums over chunks of places: a binary
  /// indexed tree.
  std::uint32_t* GetGaps() const { return reinterpret_cast<std::uint32_t*>(GetPlaces() + capacity_); }
  std::uint32_t* GetNumbers() const { return GetGaps() + CountChunks(); }

  std::uint32_t GetNextNumber() const { return end_ > 0 ? GetNumber(end_ - 1) + 1 : 0; }
  void Put(Object* child, std::uint32_t number);
  void CountGap(std::uint32_t place, int change);

  std::uint32_t capacity_ : 31;
  std::uint32_t isNumbered_ : 1;
  std::uint32_t begin_;  // the place of the first child
  std::uint32_t end_;    // behind the last child
  std::uint32_t count_;
  ClassCounts* counts_;  // null until a search needs it
};

// --- The list ---

ElementList::Iterator& ElementList::Iterator::operator++() {
  child_ = list_->IsBlock() ? list_->GetBlock()->GetFrom(place_)
           : place_++ == 0  ? list_->GetFirst()
                            : nullptr;
  return *this;
}

Object* ElementList::GetFirst() const {
  std::uint32_t place = 0;
  return IsBlock() ? GetBlock()->GetFrom(place) : IsThere(child_) ? child_ : nullptr;
}

Object* ElementList::GetAt(std::uint32_t index) const {
  if (ObjectAccessGuard::AreSomeGone()) {
    auto child = begin();
    while (*child && index-- > 0) ++child;
    return *child;
  }
  if (IsBlock()) return GetBlock()->GetAt(index);
  return index == 0 ? child_ : nullptr;
}

Object* ElementList::Next(std::uint32_t& next) const {
  if (!IsBlock()) return next++ == 0 ? GetFirst() : nullptr;
  std::uint32_t place = GetBlock()->FindPlace(next);
  Object* const child = GetBlock()->GetFrom(place);
  if (child) next = GetBlock()->GetNumber(place - 1) + 1;
  return child;
}

Object* ElementList::FindOfClass(ClassFilter filter, std::uint32_t& number) const {
  bool const isCounted = IsBlock() && !ObjectAccessGuard::AreSomeGone();
  ClassCounts* const counts = isCounted ? GetBlock()->UseCounts() : nullptr;
  if (counts) return counts->Find(*this, filter, number);
  ClassCount count(filter);
  Object* const found = count.Seek(*this, number);
  if (!found) number -= count.GetTaken();
  return found;
}

Object* ElementList::Previous(std::uint32_t& end) const {
  if (!IsBlock()) return std::exchange(end, 0) > 0 ? GetFirst() : nullptr;
  std::uint32_t place = GetBlock()->FindPlace(end);
  Object* const child = GetBlock()->GetBefore(place);
  if (child) end = GetBlock()->GetNumber(place);
  return child;
}

std::uint32_t ElementList::GetNumber(Object const* child) const {
  return IsBlock() ? ObjectAccessGuard(child)->GetPosition() : 0;
}

std::uint32_t ElementList::GetSize() const {
  std::uint32_t size = IsBlock() ? GetBlock()->GetSize() : child_ != nullptr;
  if (ObjectAccessGuard::AreSomeGone()) {
    size = 0;
    for (auto child = begin(); *child; ++child) ++size;
  }
  return size;
}

std::uint32_t ElementList::FindPlace(Object const* child) const {
  return GetBlock()->FindPlace(GetNumber(child));
}

bool ElementList::Contains(Object const* child) const {
  return IsBlock() ? GetBlock()->Has(child, FindPlace(child)) : child && child_ == child;
}

void ElementList::Append(Object* child) {
  if (IsEmpty()) {
    Free();
    child_ = child;
    return;
  }
  Block* block = IsBlock() ? GetBlock() : nullptr;
  if (!block || !block->HasRoom()) {
    block = block ? block->Rebuild() : Block::Make(3, false);
    if (!block) throw std::bad_alloc();
    if (!IsBlock()) block->Append(child_);
    SetBlock(block);
  }
  block->Append(child);
}

bool ElementList::Remove(Object* child) {
  if (!IsBlock()) {
    if (!child || child_ != child) return false;
    Free();
    return true;
  }
  std::uint32_t const place = FindPlace(child);
  if (!GetBlock()->Has(child, place)) return false;
  RemoveAt(place);
  return true;
}

void ElementList::GetMemoryUsage(MemoryUsage& usage) const {
  if (IsBlock()) GetBlock()->GetMemoryUsage(usage);
}

Object* ElementList::TakeFirst() {
  std::uint32_t place = 0;
  if (IsBlock()) {
    Object* const first = GetBlock()->GetFrom(place);
    GetBlock()->DropCounts();
    first ? RemoveAt(place - 1) : Free();
    return first;
  }
  Object* const only = GetFirst();
  child_ = nullptr;
  return only;
}

void ElementList::RemoveAt(std::uint32_t place) {
  if (GetBlock()->GetSize() == 1) return Free();
  GetBlock()->RemoveAt(place);
  Block* const denser = GetBlock()->IsScattered() ? GetBlock()->Rebuild() : nullptr;
  if (denser) SetBlock(denser);
}

void ElementList::Free() {
  if (IsBlock()) {
    GetBlock()->DropCounts();
    Allocator::deallocate(GetBlock());
  }
  child_ = nullptr;
}

void ElementList::MoveTo(StoreImage& image) {
  if (!IsBlock() || image.IsMoved(GetBlock())) return;
  Block* block = GetBlock();
  block->DropCounts();
  image.PushBlock(block, block->GetBytes());
  SetBlock(block);
}

void ElementList::MoveFrom(StoreImage& image) {
  if (!IsBlock()) return;
  Block* block = GetBlock();
  image.PopBlock(block);
  SetBlock(block);
}

// --- Several children ---

/// The size of a block for `capacity` children, including its header.
std::size_t ElementList::Block::GetBytes(std::uint32_t capacity, bool isNumbered) {
  std::size_t const counts = capacity / kChunk + (isNumbered ? capacity : 0);
  return sizeof(Block) + capacity * sizeof(Object*) + counts * sizeof(std::uint32_t);
}

ElementList::Block* ElementList::Block::Make(std::uint32_t capacity, bool isNumbered) {
  auto* const made = static_cast<Block*>(Allocator::allocate(GetBytes(capacity, isNumbered)));
  if (!made) return nullptr;
  made->capacity_ = capacity;
  made->isNumbered_ = isNumbered;
  made->begin_ = made->end_ = made->count_ = 0;
  made->counts_ = nullptr;
  std::fill_n(made->GetGaps(), made->CountChunks(), 0);
  return made;
}

ElementList::Block* ElementList::Block::Rebuild() {
  bool const startsAnew = GetNextNumber() > kHighNumber;
  bool const keepsNumbers = !startsAnew && (isNumbered_ || count_ < end_);
  // The header has three words, so odd capacities fill the heap's steps of 16 bytes.
  Block* const made = Make(2 * count_ + 1, keepsNumbers);
  if (!made) return nullptr;
  if (startsAnew) DropCounts();
  made->counts_ = counts_;
  for (std::uint32_t place = begin_; Object* child = GetFrom(place);) {
    startsAnew ? made->Append(child) : made->Put(child, GetNumber(place - 1));
  }
  Allocator::deallocate(this);
  return made;
}

Object* ElementList::Block::GetFrom(std::uint32_t& place) const {
  place = std::max(place, begin_);
  while (place < end_) {
    if (Object* const child = GetPlaces()[place++]; IsThere(child)) return child;
  }
  return nullptr;
}

/// Returns the last child in front of `place`, and makes `place` that of the child.
Object* ElementList::Block::GetBefore(std::uint32_t& place) const {
  place = std::min(place, end_);
  while (place > begin_) {
    if (Object* const child = GetPlaces()[--place]; IsThere(child)) return child;
  }
  return nullptr;
}

std::uint32_t ElementList::Block::FindPlace(std::uint32_t number) const {
  if (!isNumbered_) return std::max(number, begin_);
  std::uint32_t const* const numbers = GetNumbers();
  return static_cast<std::uint32_t>(std::lower_bound(numbers + begin_, numbers + end_, number) - numbers);
}

Object* ElementList::Block::GetAt(std::uint32_t index) const {
  if (index >= count_) return nullptr;
  std::uint32_t place = 0;
  std::uint32_t before = begin_ + index;  // as if the places in front of the first child had children, too
  if (count_ == end_ - begin_) return GetPlaces()[before];
  for (std::uint32_t step = std::bit_floor(CountChunks()); step > 0; step /= 2) {
    std::uint32_t const chunk = place / kChunk + step;
    if (chunk > CountChunks()) continue;
    std::uint32_t const children = step * kChunk - GetGaps()[chunk - 1];
    if (children > before) continue;
    before -= children;
    place = chunk * kChunk;
  }
  if (place < begin_) {
    before -= begin_ - place;
    place = begin_;
  }
  while (before > 0 || !GetPlaces()[place]) before -= GetPlaces()[place++] != nullptr;
  return GetPlaces()[place];
}

std::uint32_t ElementList::Block::GetIndex(std::uint32_t place) const {
  std::uint32_t index = place - begin_;
  if (count_ == end_ - begin_) return index;
  for (std::uint32_t chunk = place / kChunk; chunk > 0; chunk &= chunk - 1) index -= GetGaps()[chunk - 1];
  Object* const* const places = GetPlaces();
  std::uint32_t const chunkBegin = std::max(begin_, place / kChunk * kChunk);
  return index - static_cast<std::uint32_t>(std::count(places + chunkBegin, places + place, nullptr));
}

void ElementList::Block::Append(Object* child) {
  std::uint32_t const number = GetNextNumber();
  Put(child, number);
  ObjectAccessGuard(child)->SetPosition(number);
}

void ElementList::Block::Put(Object* child, std::uint32_t number) {
  GetPlaces()[end_] = child;
  if (isNumbered_) GetNumbers()[end_] = number;
  ++end_;
  ++count_;
}

void ElementList::Block::RemoveAt(std::uint32_t place) {
  Object* const* const places = GetPlaces();
  if (counts_) counts_->Remove(*places[place], GetIndex(place));
  GetPlaces()[place] = nullptr;
  --count_;
  if (place == begin_) {
    while (!places[++begin_]) CountGap(begin_, -1);
  } else if (place == end_ - 1) {
    while (!places[--end_ - 1]) CountGap(end_ - 1, -1);
  } else {
    CountGap(place, 1);
  }
}

ClassCounts* ElementList::Block::UseCounts() {
  std::atomic_ref const shared(counts_);
  ClassCounts* known = shared;
  if (known || count_ <= kLongList) return known;
  std::unique_ptr<ClassCounts> made(new ClassCounts);
  return shared.compare_exchange_strong(known, made.get()) ? made.release() : known;
}

void ElementList::Block::CountGap(std::uint32_t place, int change) {
  for (std::uint32_t i = place / kChunk + 1; i <= CountChunks(); i += i & -i) GetGaps()[i - 1] += change;
}

}  // namespace orvane_api
