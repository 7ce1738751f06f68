#include "orvane/model/internal/objects/id_table.h"

#include <algorithm>
#include <new>
#include <random>
#include <utility>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

namespace {

constexpr std::uint32_t kGroup = 16;
constexpr std::uint32_t kSmallestCapacity = kGroup;

/// Documents number their elements in order, so 16 numbers in a row stay together: the hash keeps their last
/// four bits, and scatters the others. Never 0.
std::uint32_t GetHash(StoredId id) {
  // The secret keeps anybody from writing a document whose ids all collide.
  static std::uint32_t const secret = std::random_device()();
  std::uint32_t hash = id.Hash();
  std::uint32_t spread = ((hash ^ secret) / kGroup) * 0x9E3779B1u / kGroup * kGroup;
  return std::max(spread, kGroup) + hash % kGroup;
}

bool HasId(Object const* object, StoredId id) {
  return !ObjectAccessGuard::IsGone(object) && ObjectAccessGuard(object)->GetStoredId().Equals(id);
}

}  // namespace

/// The objects whose ids others have already, in order. Some documents give one id to all elements.
class IdTable::Twins : public Allocator {
 public:
  std::size_t GetSize() const { return waiting_.size(); }

  void Add(std::uint32_t hash, Object* object, Place place) {
    Turn const turn{hash, place == Place::kLast ? ++last_ : --first_};
    turns_.insert_or_assign(object, turn);
    waiting_.emplace(turn, object);
  }

  void Remove(Object const* object) {
    auto const turn = turns_.find(object);
    if (turn == turns_.end()) return;
    waiting_.erase(turn->second);
    turns_.erase(turn);
  }

  /// Removes and returns the next object with the id; null when there is none.
  Object* Take(std::uint32_t hash, StoredId id) {
    for (auto next = waiting_.lower_bound({hash, first_}); next != waiting_.end(); ++next) {
      if (next->first.first != hash) break;
      Object* const object = next->second;
      if (!HasId(object, id)) continue;
      Remove(object);
      return object;
    }
    return nullptr;
  }

  /// Enters all behind the objects of a table, or in front of them.
  void PutInto(IdTable& table, Place place) const {
    if (place == Place::kLast) {
      for (auto const& [turn, object] : waiting_) table.Put(turn.first, object, place);
    } else {
      for (auto next = waiting_.rbegin(); next != waiting_.rend(); ++next) {
        table.Put(next->first.first, next->second, place);
      }
    }
  }

 private:
  using Turn = std::pair<std::uint32_t, std::int64_t>;  // the hash of the id, and a number in order

  MapOf<Turn, Object*> waiting_;
  HashMapOf<Object const*, Turn> turns_;
  std::int64_t first_ = 0;
  std::int64_t last_ = 0;
};

IdTable::IdTable() = default;
IdTable& IdTable::operator=(IdTable&&) = default;
IdTable::~IdTable() = default;

bool IdTable::HasTwins() const { return twins_ && twins_->GetSize() > 0; }

std::size_t IdTable::GetSize() const { return size_ + (twins_ ? twins_->GetSize() : 0); }

void IdTable::GetMemoryUsage(MemoryUsage& usage) const {
  AddBlock(usage, sizeof *this, sizeof *this);
  AddBlock(usage, objects_.capacity() * sizeof objects_[0], size_ * sizeof objects_[0]);
  AddBlock(usage, hashes_.capacity() * sizeof hashes_[0], size_ * sizeof hashes_[0]);
  // Each object has a node in both containers of `Twins`.
  constexpr std::size_t kNode = 64;
  if (twins_) usage.AddMemory(2 * kNode * twins_->GetSize(), 2 * kNode * twins_->GetSize());
  usage.AddMemory(kNode / 2 * givenUp_.size(), kNode / 2 * givenUp_.size());
}

Object* IdTable::Find(StoredId id) const {
  if (size_ == 0) return nullptr;
  std::uint32_t hash = GetHash(id);
  for (std::uint32_t slot = GetHome(hash); hashes_[slot]; slot = GetNext(slot)) {
    if (hashes_[slot] == hash && HasId(objects_[slot], id)) return objects_[slot];
  }
  return nullptr;
}

bool IdTable::WasGivenUp(StoredId id) const {
  std::uint32_t const hash = GetHash(id);
  auto const group = givenUp_.find(hash / kGroup);
  return (group != givenUp_.end() && group->second >> hash % kGroup & 1) || givenUp_.size() >= kMostGivenUp;
}

bool IdTable::Insert(StoredId id, Object* object) {
  Reserve(size_ + 1);
  if (id.IsNumber()) RaiseHighestNumber(id.GetNumber());
  return Put(GetHash(id), object, Place::kLast);
}

void IdTable::Remove(StoredId id, Object const* object) {
  if (size_ == 0) return;
  std::uint32_t hash = GetHash(id);
  std::uint32_t hole = GetHome(hash);
  while (hashes_[hole] != hash || objects_[hole] != object) {
    if (!hashes_[hole]) return twins_ ? twins_->Remove(object) : void();
    hole = GetNext(hole);
  }
  if (Object* const next = twins_ ? twins_->Take(hash, id) : nullptr) {
    objects_[hole] = next;
  } else {
    Clear(hole);
  }

  try {
    if (givenUp_.size() < kMostGivenUp) givenUp_[hash / kGroup] |= 1 << hash % kGroup;
    // Shrinks the table, so that loops over it don't pay for entries long removed.
    bool const isLarge = GetCapacity() > kSmallestCapacity && size_ < GetCapacity() / 8;
    if (isLarge) Rehash(std::max(kSmallestCapacity, 2 * size_));
  } catch (std::bad_alloc const&) {
    // Neither step is necessary, and removing an object must not fail.
  }
}

bool IdTable::HasHash(std::uint32_t hash) const {
  if (size_ == 0) return false;
  std::uint32_t slot = GetHome(hash);
  while (hashes_[slot] && hashes_[slot] != hash) slot = GetNext(slot);
  return hashes_[slot] != 0;
}

void IdTable::Clear(std::uint32_t hole) {
  --size_;

  // The entries behind move up unless that would take them in front of their home.
  for (std::uint32_t slot = GetNext(hole); hashes_[slot]; slot = GetNext(slot)) {
    if (GetDistance(GetHome(hashes_[slot]), slot) < GetDistance(hole, slot)) continue;
    objects_[hole] = objects_[slot];
    hashes_[hole] = hashes_[slot];
    hole = slot;
  }
  hashes_[hole] = 0;
}

void IdTable::PrepareToAbsorb(IdTable& later) {
  (later.size_ > size_ ? later : *this).Reserve(size_ + later.size_ + 1);
  if (givenUp_.size() >= kMostGivenUp) return;
  for (auto const& [group, bits] : later.givenUp_) {
    for (std::uint32_t i = 0; i < kGroup; ++i) {
      // An id that an object of this table still has doesn't count as given up.
      if (bits >> i & 1 && !HasHash(group * kGroup + i)) givenUp_[group] |= 1 << i;
    }
  }
}

void IdTable::Absorb(IdTable& later) {
  PrepareToAbsorb(later);
  RaiseHighestNumber(later.highestNumber_);
  if (later.size_ > size_) {
    objects_.swap(later.objects_);
    hashes_.swap(later.hashes_);
    twins_.swap(later.twins_);
    std::swap(size_, later.size_);
    if (later.twins_) later.twins_->PutInto(*this, Place::kFirst);
    PutAll(later, Place::kFirst);
  } else {
    PutAll(later, Place::kLast);
    if (later.twins_) later.twins_->PutInto(*this, Place::kLast);
  }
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

bool IdTable::HoldsObject(std::uint32_t slot) const {
  return hashes_[slot] && !ObjectAccessGuard::IsGone(objects_[slot]);
}

void IdTable::Reserve(std::uint32_t size) {
  std::uint32_t capacity = GetCapacity();
  if (size <= capacity - capacity / 5) return;
  Rehash(std::max({kSmallestCapacity, capacity + capacity / 2, size + size / 3}));
}

void IdTable::Rehash(std::uint32_t capacity) {
  decltype(objects_) objects(capacity);
  decltype(hashes_) hashes(capacity);
  objects.swap(objects_);
  hashes.swap(hashes_);
  for (std::size_t former = 0; former < hashes.size(); ++former) {
    if (!hashes[former]) continue;
    std::uint32_t slot = GetHome(hashes[former]);
    while (hashes_[slot]) slot = GetNext(slot);
    objects_[slot] = objects[former];
    hashes_[slot] = hashes[former];
  }
}

std::uint32_t IdTable::GetHome(std::uint32_t hash) const {
  std::uint64_t home = (std::uint64_t{hash / kGroup * kGroup} * GetCapacity() >> 32) + hash % kGroup;
  return static_cast<std::uint32_t>(home < GetCapacity() ? home : home - GetCapacity());
}

/// Enters an object behind all others with its id, or in front of them. Returns whether there were none.
bool IdTable::Put(std::uint32_t hash, Object* object, Place place) {
  std::uint32_t slot = GetHome(hash);
  ObjectAccessGuard const store(object);
  for (; hashes_[slot]; slot = GetNext(slot)) {
    if (hashes_[slot] != hash || !HasId(objects_[slot], store->GetStoredId())) continue;
    if (!twins_) twins_.reset(New<Twins>());
    bool const isFirst = place == Place::kFirst;
    twins_->Add(hash, isFirst ? objects_[slot] : object, place);
    if (isFirst) objects_[slot] = object;
    return false;
  }
  objects_[slot] = object;
  hashes_[slot] = hash;
  ++size_;
  return true;
}

/// Enters all objects of a table except its twins. There must be room for them.
void IdTable::PutAll(IdTable const& other, Place place) {
  for (std::uint32_t slot = 0; slot < other.GetCapacity(); ++slot) {
    if (other.HoldsObject(slot)) Put(other.hashes_[slot], other.objects_[slot], place);
  }
}

std::unique_ptr<IdTable> MakeIdTable(Object* root) {
  std::unique_ptr<IdTable> ids(New<IdTable>());
  ObjectAccessGuard const store(root);
  if (!store->GetStoredId().IsEmpty()) ids->Insert(store->GetStoredId(), root);
  return ids;
}

IdTable& UseIdTable(Object* root) {
  ObjectAccessGuard const store(root);
  if (IdTable* ids = store->GetIdTable()) return *ids;
  return *store->AddExtension(ClassData::kIdTable, MakeIdTable(root));
}

std::uint32_t GetHighestNamed(ClassData const& referrer) {
  std::uint32_t highest = 0;
  auto const count = [&](StoredId id) {
    if (id.IsNumber() && id.GetNumber() <= IdTable::kMaxNumber) highest = std::max(highest, id.GetNumber());
  };
  for (FieldData const& value : referrer.GetValues()) {
    if (value.HoldsIds()) {
      std::ranges::for_each(value.GetIds(), count);
    } else if (value.HoldsURIs()) {
      for (ExternalRep const* uri : value.GetURIs()) count(uri->GetFragment(referrer.GetObject()));
    }
  }
  return highest;
}

void GenerateId(Object* object, Object* root) {
  IdTable& ids = UseIdTable(root);
  ids.PrepareToInsert();
  StoredId const id = StoredId::FromNumber(ids.TakeFreeNumber(), true);
  ObjectAccessGuard(object)->SetIdAlone(id);
  ids.Insert(id, object);
  ObjectAccessGuard(root)->MarkRootChanged();
}

}  // namespace orvane_api
