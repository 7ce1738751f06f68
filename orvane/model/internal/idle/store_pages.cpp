/*
 * Hands out page records and keeps those with stores in memory in a doubly linked ring. `Add`
 * takes a zeroed block and a record and joins them through `Enter`; `Leave` frees the block and
 * unlinks the page, after which `Remove` puts the record in the free list. Ring and free list
 * share the field `next`, so a record can be in only one of them.
 */
#include "orvane/model/internal/idle/store_pages.h"

#include <cstring>
#include <iterator>
#include <new>
#include <utility>

namespace orvane_api {

AllocatedBlock PageStores::Make(std::size_t capacity) {
  // A full page takes 8 + 63 * 48 = 3032 bytes.
  std::size_t const bytes = offsetof(PageStores, memory) + capacity * StoreForm::kSize;
  AllocatedBlock stores(static_cast<char*>(AllocateOrThrow(bytes)));
  std::memset(stores.get(), 0, bytes);
  return stores;
}

std::uint32_t StorePages::AddRecord() {
  if (firstFree_ != kNone) return std::exchange(firstFree_, (*this)[firstFree_].next);
  if (count_ / kChunk == std::size(chunks_)) throw std::bad_alloc();
  if (!chunks_[count_ / kChunk]) {
    chunks_[count_ / kChunk] = static_cast<Page*>(AllocateOrThrow(kChunk * sizeof(Page)));
  }
  new (&(*this)[count_]) Page{};
  return count_++;
}

std::uint32_t StorePages::Add(std::uint8_t capacity) {
  // Comes before `AddRecord`, so that a failed allocation here uses up no record.
  AllocatedBlock stores = PageStores::Make(capacity);
  std::uint32_t const index = AddRecord();
  Page& page = (*this)[index];
  page.made = 0;
  page.capacity = capacity;
  page.place = 0;
  page.hash = 0;
  Enter(index, std::move(stores));
  return index;
}

void StorePages::Remove(std::uint32_t index) {
  Leave(index);
  (*this)[index].next = std::exchange(firstFree_, index);
}

void StorePages::Enter(std::uint32_t index, AllocatedBlock stores) {
  Page& page = (*this)[index];
  page.stores = reinterpret_cast<PageStores*>(stores.release());
  page.stores->page = index;
  if (next_ == kNone) {
    next_ = page.next = page.previous = index;
  } else {
    page.next = next_;
    // The page goes in just before `next_`, so `GetNext` comes to it last.
    page.previous = (*this)[next_].previous;
    (*this)[page.previous].next = (*this)[next_].previous = index;
  }
  stores_ += page.capacity;
  ++inMemory_;
}

void StorePages::Leave(std::uint32_t index) {
  Page& page = (*this)[index];
  Allocator::deallocate(page.stores);
  page.stores = nullptr;
  (*this)[page.previous].next = page.next;
  (*this)[page.next].previous = page.previous;
  // A page that is its own successor was alone, so the ring is now empty.
  if (next_ == index) next_ = page.next == index ? kNone : page.next;
  stores_ -= page.capacity;
  --inMemory_;
}

std::uint32_t StorePages::GetNext() { return std::exchange(next_, (*this)[next_].next); }

}  // namespace orvane_api
