#pragma once

#include <cstdint>
#include <memory>

#include "orvane/core/allocator.h"
#include "orvane/core/containers.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

class ClassData;
class Object;

/// Finds the objects of a tree by their ids. The tree's root keeps it.
///
/// Of several objects with one id, `Find` returns the one entered first, and the next when that is removed.
/// An entry is an object's address and a hash, twelve bytes: the id itself is read from the object.
class IdTable : public Allocator {
 public:
  IdTable();
  IdTable& operator=(IdTable&&);
  ~IdTable();

  /// The highest number of an id that is found by its text: ids with higher ones are stored as texts.
  static constexpr std::uint32_t kMaxNumber = 999'999'999;

  std::size_t GetSize() const;
  void GetMemoryUsage(MemoryUsage& usage) const;
  Object* Find(StoredId id) const;

  /// Whether several objects have one id.
  bool HasTwins() const;
  /// Whether `IsLost` may be true for any id.
  bool HasLostIds() const { return !givenUp_.empty(); }
  /// Whether an object has given up the id, so that it may mean another one now. Always true after too many
  /// ids were given up to remember them all.
  bool WasGivenUp(StoredId id) const;
  /// Whether an object has given up the id, and no other has it now.
  bool IsLost(StoredId id) const { return WasGivenUp(id) && !Find(id); }

  /// Returns whether no other object has that id.
  bool Insert(StoredId id, Object* object);
  /// Allocates the memory for one more entry, so that the next `Insert` of a new id can't fail.
  void PrepareToInsert() { Reserve(size_ + 1); }
  /// Does nothing when the object has no entry with that id.
  void Remove(StoredId id, Object const* object);
  /// Takes all entries of another table, which count as entered after those of this one, and leaves it empty.
  /// It costs what the smaller table costs.
  void Absorb(IdTable& later);
  /// Allocates the memory for `Absorb` and for one more entry.
  void PrepareToAbsorb(IdTable& later);

  /// The highest number of all ids that were ever entered, 0 for none.
  std::uint32_t GetHighestNumber() const { return highestNumber_; }
  void RaiseHighestNumber(std::uint32_t number);
  /// The number for the next id that the library generates: the highest number + 1 or, beyond `kMaxNumber`,
  /// one that no object has.
  std::uint32_t TakeFreeNumber();

  /// Whether `test` is true for any object that `Find` can return. The table must not change meanwhile.
  template <class Test>
  bool Any(Test test) const {
    for (std::uint32_t slot = 0; slot < GetCapacity(); ++slot) {
      if (HoldsObject(slot) && test(objects_[slot])) return true;
    }
    return false;
  }

 private:
  class Twins;
  enum class Place { kLast, kFirst };
  static constexpr std::size_t kMostGivenUp = 1 << 16;

  bool HoldsObject(std::uint32_t slot) const;
  std::uint32_t GetCapacity() const { return static_cast<std::uint32_t>(objects_.size()); }
  /// Where the search for a hash begins: in the order of hashes, so that growing runs through memory once.
  std::uint32_t GetHome(std::uint32_t hash) const;
  std::uint32_t GetNext(std::uint32_t slot) const { return ++slot == GetCapacity() ? 0 : slot; }
  std::uint32_t GetDistance(std::uint32_t from, std::uint32_t to) const {
    return to >= from ? to - from : to + GetCapacity() - from;
  }
  void Reserve(std::uint32_t size);
  void Rehash(std::uint32_t capacity);
  bool HasHash(std::uint32_t hash) const;
  void Clear(std::uint32_t hole);
  bool Put(std::uint32_t hash, Object* object, Place place);
  void PutAll(IdTable const& other, Place place);

  VectorOf<Object*> objects_;
  VectorOf<std::uint32_t> hashes_;                   // 0 where there is no entry
  std::unique_ptr<Twins> twins_;                     // the objects whose ids others had before them
  HashMapOf<std::uint32_t, std::uint16_t> givenUp_;  // ids given up: a bit each, by groups of hashes
  std::uint32_t size_ = 0;
  std::uint32_t highestNumber_ = 0;
  std::uint32_t lastSearched_ = 0;  // the last number that `TakeFreeNumber` has tried
};

/// Makes the table for a tree that has none, and enters the root's id. While only the root has an id, a tree
/// needs no table.
std::unique_ptr<IdTable> MakeIdTable(Object* root);
/// The table of the tree with this root, made when there is none.
IdTable& UseIdTable(Object* root);

/// The highest number of the ids that an object's references name, 0 for none. New ids get higher numbers:
/// otherwise a reference to a deleted element would lead to a new one.
std::uint32_t GetHighestNamed(ClassData const& referrer);

/// Gives an object of the tree that has no id the next free one.
void GenerateId(Object* object, Object* root);

}  // namespace orvane_api
