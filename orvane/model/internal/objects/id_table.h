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
/// Of several objects with one id the first entered answers, and when that goes the next does. An entry is
/// the object's address and a hash, twelve bytes: the id itself is read from the object.
class IdTable : public Allocator {
 public:
  IdTable();
  IdTable& operator=(IdTable&&);
  ~IdTable();

  /// The longest number that an id can have and still be found by its text.
  static constexpr std::uint32_t kMaxNumber = 999'999'999;

  std::size_t GetSize() const;
  void GetMemoryUsage(MemoryUsage& usage) const;
  Object* Find(StoredId id) const;

  /// Whether several objects have one id.
  bool HasTwins() const;
  /// Whether any ids may be lost.
  bool HasLostIds() const { return !lost_.empty(); }
  /// Whether an object has given up the id, so that it may mean another one now. Once too many ids were given
  /// up to remember them all, any may be one of them.
  bool WasGivenUp(StoredId id) const;
  /// Whether that is so, and no object has the id now.
  bool IsLost(StoredId id) const { return WasGivenUp(id) && !Find(id); }

  /// Answers whether no other object had that id before.
  bool Insert(StoredId id, Object* object);
  /// Takes the memory for one more entry, so that the next `Insert` can't lack it.
  void PrepareToInsert() { Reserve(size_ + 1); }
  /// An object that isn't there under that id is passed over.
  void Remove(StoredId id, Object const* object);
  /// Takes all entries of another table, which count as entered after those of this one, and leaves it empty.
  /// It costs what the smaller table costs.
  void Absorb(IdTable& later);
  /// Takes the memory for that and for one more entry.
  void PrepareToAbsorb(IdTable& later);

  /// The highest number of all ids that were ever entered, 0 for none.
  std::uint32_t GetHighestNumber() const { return highestNumber_; }
  void RaiseHighestNumber(std::uint32_t number);
  /// The number for the next id that the library gives by itself: the one behind the highest, while ids can
  /// have it, else one that no object has.
  std::uint32_t TakeFreeNumber();

  /// Whether the test holds for an object with some id. The table must not change meanwhile.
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
  static constexpr std::size_t kMostLost = 1 << 16;

  bool HoldsObject(std::uint32_t slot) const;
  std::uint32_t GetCapacity() const { return static_cast<std::uint32_t>(objects_.size()); }
  /// Where the search for a hash begins. Hashes keep their order, so that growing runs through memory once.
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
  VectorOf<std::uint32_t> hashes_;                // 0 where there is no entry
  std::unique_ptr<Twins> twins_;                  // the objects whose ids others had before them
  HashMapOf<std::uint32_t, std::uint16_t> lost_;  // ids given up: a bit each, by groups of hashes
  std::uint32_t size_ = 0;
  std::uint32_t highestNumber_ = 0;
  std::uint32_t lastSearched_ = 0;  // where the search for a free number stands
};

/// A table for the tree of an object that has none: the object's own id needs none as long as it is the only
/// one.
std::unique_ptr<IdTable> MakeIdTable(Object* root);
/// The table of the tree with this root, made when there is none.
IdTable& UseIdTable(Object* root);

/// The highest number that an object's references name, 0 for none. New ids come behind it: what they name
/// may be gone, and must not be replaced by something new.
std::uint32_t GetHighestNamed(ClassData const& referrer);

/// Gives an object of the tree that has no id the next free one.
void GenerateId(Object* object, Object* root);

}  // namespace orvane_api
