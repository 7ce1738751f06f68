#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/idle/store_form.h"
#include "orvane/model/internal/idle/store_keeper.h"

namespace orvane_api {

/// The stores of a page while it is in memory. A slot without an object is empty.
struct PageStores {
  static constexpr std::uint8_t kMost = 63;  // a page of so many stores fills a block of 3 KiB

  std::uint32_t page;
  alignas(std::uint64_t) char memory[kMost * StoreForm::kSize];

  /// Throws `std::bad_alloc`.
  static AllocatedBlock Make(std::size_t capacity);
  /// The page that has `store` at `slot`.
  static PageStores& Of(ClassData* store, std::size_t slot) {
    return *reinterpret_cast<PageStores*>(reinterpret_cast<char*>(store) - slot * StoreForm::kSize -
                                          offsetof(PageStores, memory));
  }
  ClassData* Get(std::size_t slot) { return reinterpret_cast<ClassData*>(memory + slot * StoreForm::kSize); }
};

/// The state of a page, whether it is in memory or not.
struct Page {
  static constexpr std::int32_t kAway = 1 << 30;

  std::atomic<std::int32_t> uses;  // how many guards are open, minus `kAway` while it is seized or away
  std::atomic<std::uint8_t> alive;
  std::uint8_t made;
  std::uint8_t capacity;
  std::atomic<bool> takesMore;
  std::atomic<bool> wasUsed;
  std::uint32_t next;  // in the ring of pages in memory
  std::uint32_t previous;
  std::uint32_t size;  // of its record, while it is away
  PageStores* stores;  // null while it is away
  char* kept;          // its record, when the keeper couldn't take that
  StoreKeeper* keeper;
  StoreKeeper::Place place;
  std::uint64_t hash;  // of the record that the keeper has; 0 for none

  /// Reserves the page for the caller alone. Returns false while it is in use.
  bool Seize() {
    std::int32_t unused = 0;
    return uses.compare_exchange_strong(unused, -kAway, std::memory_order_acquire);
  }
  /// Ends the reservation. The page's stores must be in memory.
  void Return() { uses.fetch_add(kAway, std::memory_order_release); }
  bool IsOver() const { return alive == 0 && !takesMore; }
};

/// All pages. A `Page` never moves, so whoever has a ticket reads it without a lock.
///
/// The pages in memory form a ring. `IdleStores` goes round it to find pages that may leave.
class StorePages {
 public:
  Page& operator[](std::uint32_t index) { return chunks_[index / kChunk][index % kChunk]; }
  std::uint32_t GetCount() const { return count_; }
  std::uint32_t CountInMemory() const { return inMemory_; }
  /// How many stores the pages in memory have room for. Any thread may call this.
  std::size_t CountStoresInMemory() const { return stores_.load(std::memory_order_relaxed); }

  /// Adds an empty page in memory, and returns its index.
  std::uint32_t Add(std::uint8_t capacity);
  /// Removes a page that is in memory. A later one may get its index.
  void Remove(std::uint32_t index);

  void Enter(std::uint32_t index, AllocatedBlock stores);
  /// Frees the stores.
  void Leave(std::uint32_t index);
  /// Returns the next page of the ring. There must be one.
  std::uint32_t GetNext();

 private:
  static constexpr std::uint32_t kChunk = 4096;
  static constexpr std::uint32_t kNone = UINT32_MAX;

  std::uint32_t AddRecord();

  Page* chunks_[1 << 14] = {};
  std::uint32_t count_ = 0;
  std::uint32_t firstFree_ = kNone;
  std::uint32_t next_ = kNone;  // in the ring
  std::uint32_t inMemory_ = 0;
  std::atomic<std::size_t> stores_ = 0;
};

}  // namespace orvane_api
