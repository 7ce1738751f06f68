#pragma once

#include <cstdint>

#include "orvane/core/allocator.h"
#include "orvane/core/containers.h"
#include "orvane/core/memory_usage.h"

namespace orvane_api {

/// Finds the items of a long list by their hashes. An item may have several.
class ListIndex : public Allocator {
 public:
  /// Returns a version number that no list has had yet.
  static std::uint32_t MakeVersion();

  /// Counts a search, and returns whether the list is searched so often between changes that it pays to enter
  /// its items. Clears the index first if `version` isn't that of the last call.
  bool CountSearch(std::uint32_t version);
  void Clear();

  /// How many items, from the first on, have been entered.
  std::uint32_t GetCount() const { return count_; }
  void SetCount(std::uint32_t count) { count_ = count; }

  void Add(std::uint32_t hash, std::uint32_t item);
  /// Whether the test holds for an item that has the hash.
  template <class Test>
  bool Any(std::uint32_t hash, Test test) const {
    if (entries_.empty()) return false;
    for (std::size_t slot = GetHome(hash); entries_[slot].place; slot = GetNext(slot)) {
      if (entries_[slot].hash == hash && test(entries_[slot].place - 1)) return true;
    }
    return false;
  }
  void GetMemoryUsage(MemoryUsage& usage) const;

 private:
  struct Entry {
    std::uint32_t hash = 0;
    std::uint32_t place = 0;  // the item's index + 1; 0 for an empty entry
  };

  std::size_t GetHome(std::uint32_t hash) const {
    return hash * std::uint64_t{0x9E3779B97F4A7C15u} >> 32 & (entries_.size() - 1);
  }
  std::size_t GetNext(std::size_t slot) const { return (slot + 1) & (entries_.size() - 1); }
  void Put(Entry entry);

  VectorOf<Entry> entries_;  // a hash table, its size a power of two
  std::uint32_t used_ = 0;
  std::uint32_t count_ = 0;
  std::uint32_t version_ = 0;
  std::uint32_t searches_ = 0;  // since the items were forgotten
};

}  // namespace orvane_api
