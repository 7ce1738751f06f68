#include "orvane/model/internal/id_table.h"

#include <algorithm>
#include <utility>

#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/object_access_guard.h"

namespace orvane_api {

namespace {

constexpr std::uint32_t kGroup = 16;
constexpr std::uint32_t kSmallestCapacity = kGroup;

/// Documents number their elements in order, so 16 numbers in a row stay together: the last four bits are
/// their order, the others are spread. Never 0.
std::uint32_t GetHash(StoredId id) {
  std::uint32_t hash = id.Hash();
  std::uint32_t spread = (hash / kGroup) * 0x9E3779B1u / kGroup * kGroup;
  return std::max(spread, kGroup) + hash % kGroup;
}

}  // namespace

Object* IdTable::Find(StoredId id) const {
  if (size_ == 0) return nullptr;
  std::uint32_t hash = GetHash(id);
  for (std::uint32_t slot = GetHome(hash); hashes_[slot]; slot = GetNext(slot)) {
    if (hashes_[slot] == hash && ObjectAccessGuard(objects_[slot])->GetStoredId().Equals(id))
      return objects_[slot];
  }
  return nullptr;
}

void IdTable::Insert(StoredId id, Object* object) {
  Reserve(size_ + 1);
  Put(GetHash(id), object, Place::kLast);
  if (id.IsNumber()) RaiseHighestNumber(id.GetNumber());
}

void IdTable::Remove(StoredId id, Object const* object) {
  if (size_ == 0) return;
  std::uint32_t hash = GetHash(id);
  std::uint32_t hole = GetHome(hash);
  while (hashes_[hole] != hash || objects_[hole] != object) {
    if (!hashes_[hole]) return;
    hole = GetNext(hole);
  }
  --size_;

  // The entries behind move up unless that would take them in front of their home. Equal ids keep their
  // order.
  for (std::uint32_t slot = GetNext(hole); hashes_[slot]; slot = GetNext(slot)) {
    if (GetDistance(GetHome(hashes_[slot]), slot) < GetDistance(hole, slot)) continue;
    objects_[hole] = objects_[slot];
    hashes_[hole] = hashes_[slot];
    hole = slot;
  }
  hashes_[hole] = 0;

  // What runs through the table must not pay for entries long gone.
  if (GetCapacity() > kSmallestCapacity && size_ < GetCapacity() / 8)
    Rehash(std::max(kSmallestCapacity, 2 * size_));
}

void IdTable::Absorb(IdTable& later) {
  RaiseHighestNumber(later.highestNumber_);
  bool isLarger = later.size_ > size_;
  if (isLarger) Swap(later);
  Reserve(size_ + later.size_);
  PutAll(later, isLarger ? Place::kFirst : Place::kLast);
  later = IdTable();
}

void IdTable::RaiseHighestNumber(std::uint32_t number) {
  if (number <= kMaxNumber) highestNumber_ = std::max(highestNumber_, number);
}

std::uint32_t IdTable::TakeFreeNumber() {
  if (highestNumber_ < kMaxNumber) return highestNumber_ + 1;
  do {
    lastSearched_ = lastSearched_ % kMaxNumber + 1;
  } while (Find(StoredId::FromNumber(lastSearched_, false)));
  return lastSearched_;
}

void IdTable::Reserve(std::uint32_t size) {
  std::uint32_t capacity = GetCapacity();
  if (size <= capacity - capacity / 5) return;
  Rehash(std::max({kSmallestCapacity, capacity + capacity / 2, size + size / 3}));
}

void IdTable::Rehash(std::uint32_t capacity) {
  IdTable former;
  Swap(former);
  objects_.resize(capacity);
  hashes_.resize(capacity);
  PutAll(former, Place::kLast);
}

std::uint32_t IdTable::GetHome(std::uint32_t hash) const {
  std::uint64_t home = (std::uint64_t{hash / kGroup * kGroup} * GetCapacity() >> 32) + hash % kGroup;
  return static_cast<std::uint32_t>(home < GetCapacity() ? home : home - GetCapacity());
}

/// Enters an object behind all others with its hash, or in front of them.
void IdTable::Put(std::uint32_t hash, Object* object, Place place) {
  std::uint32_t slot = GetHome(hash);
  for (; hashes_[slot]; slot = GetNext(slot)) {
    if (place == Place::kFirst && hashes_[slot] == hash) std::swap(object, objects_[slot]);
  }
  objects_[slot] = object;
  hashes_[slot] = hash;
  ++size_;
}

/// Enters all objects of a table for which there is room.
void IdTable::PutAll(IdTable const& other, Place place) {
  if (other.size_ == 0) return;
  // From behind an empty slot on, objects with equal ids follow each other as they were entered.
  std::uint32_t slot = 0;
  while (other.hashes_[slot]) ++slot;

  for (std::uint32_t rest = other.GetCapacity() - 1; rest > 0; --rest) {
    if (place == Place::kLast) {
      slot = other.GetNext(slot);
    } else {
      slot = (slot == 0 ? other.GetCapacity() : slot) - 1;
    }
    if (other.hashes_[slot]) Put(other.hashes_[slot], other.objects_[slot], place);
  }
}

void IdTable::Swap(IdTable& other) {
  objects_.swap(other.objects_);
  hashes_.swap(other.hashes_);
  std::swap(size_, other.size_);
}

}  // namespace orvane_api
