/*
 * Fills and clears the hash table that `Any` searches, with colliding entries in the next free
 * slots. A new version drops all entries and starts the count of searches again.
 */
#include "orvane/model/internal/encoding/list_index.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "orvane/core/internal/long_list.h"
#include "orvane/core/internal/memory.h"

namespace orvane_api {

// Starts at 1, since `StoredList` answers 0 for a short list.
std::uint32_t ListIndex::MakeVersion() {
  static std::atomic<std::uint32_t> latest = 0;
  return ++latest;
}

bool ListIndex::CountSearch(std::uint32_t version) {
  constexpr std::uint32_t kEnough = kLongList / 2;  // so many searches cost as much as entering all items
  if (std::exchange(version_, version) != version) Clear();
  return searches_ == kEnough || ++searches_ == kEnough;
}

void ListIndex::Clear() {
  entries_ = {};
  used_ = count_ = searches_ = 0;
}

void ListIndex::Add(std::uint32_t hash, std::uint32_t item) {
  // At least half the slots stay empty, or searches would grow long and, in a full table, might
  // never end: the 129th entry turns 256 slots into 512.
  if (2 * std::size_t{used_} >= entries_.size()) {
    decltype(entries_) const former =
        std::exchange(entries_, decltype(entries_)(std::max<std::size_t>(256, 2 * entries_.size())));
    for (Entry const& entry : former) {
      if (entry.place) Put(entry);
    }
  }
  Put({hash, item + 1});
  ++used_;
}

void ListIndex::Put(Entry entry) {
  std::size_t slot = GetHome(entry.hash);
  while (entries_[slot].place) slot = GetNext(slot);
  entries_[slot] = entry;
}

void ListIndex::GetMemoryUsage(MemoryUsage& usage) const {
  AddBlock(usage, sizeof *this, sizeof *this);
  AddBlock(usage, entries_.capacity() * sizeof(Entry), used_ * sizeof(Entry));
}

}  // namespace orvane_api
