#include "orvane/core/allocator.h"

#include <sys/mman.h>

#include <array>
#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <new>
#include <unordered_set>
#include <utility>

#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/slabs.h"

namespace orvane_api {
namespace {

constexpr std::size_t kHugePage = 2 << 20;

std::size_t RoundUp(std::size_t size, std::size_t step) { return (size + step - 1) / step * step; }

/// Puts large blocks on huge pages, where the system has them: a page fault for each small page would cost
/// more than filling it. The block itself isn't aligned to huge pages: malloc hardly ever finds room for an
/// aligned block in freed memory, so the heap would grow with each document.
void* AllocateFromHeap(std::size_t size) {
  void* const block = std::malloc(size);
  auto const begin = reinterpret_cast<std::uintptr_t>(block);
  std::uintptr_t const first = RoundUp(begin, kHugePage), end = (begin + size) / kHugePage * kHugePage;
  if (block && first < end) madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
  return block;
}

/// The blocks that came from malloc. Handlers that are registered later must never see them.
class HeapBlocks {
 public:
  [[gnu::noinline]] void* Allocate(std::size_t size) {
    void* block = AllocateFromHeap(size);
    if (!block) return nullptr;
    Shard& shard = ShardOf(block);
    std::lock_guard lock(shard.mutex);
    try {
      shard.blocks.insert(Hide(block));
    } catch (std::bad_alloc const&) {
      std::free(block);
      return nullptr;
    }
    return block;
  }

  /// Returns whether the block came from malloc.
  bool Remove(void* block) {
    Shard& shard = ShardOf(block);
    std::lock_guard lock(shard.mutex);
    return shard.blocks.erase(Hide(block)) != 0;
  }

 private:
  struct Shard {
    std::mutex mutex;
    std::unordered_set<std::uintptr_t> blocks;
  };

  // A leak checker that found the plain address here would take the block for one in use.
  static std::uintptr_t Hide(void* block) { return ~reinterpret_cast<std::uintptr_t>(block); }

  Shard& ShardOf(void* block) {
    return shards_[reinterpret_cast<std::uintptr_t>(block) / 4096 % shards_.size()];
  }

  std::array<Shard, 61> shards_;
};

HeapBlocks& GetHeapBlocks() {
  static auto& blocks = *new HeapBlocks;  // never destroyed: other global objects free their blocks at exit
  return blocks;
}

constinit std::atomic<AllocatorBase*> registeredAllocator = nullptr;
constinit std::atomic<DeAllocatorBase*> registeredDeallocator = nullptr;
constinit std::atomic<bool> hasHadDeallocator = false;

[[gnu::noinline]] void DeallocateElsewhere(void* block, DeAllocatorBase* deallocator) {
  bool fromHeap = block && GetHeapBlocks().Remove(block);
  if (deallocator && !fromHeap) return deallocator->deallocate(block);
  if (fromHeap || !hasHadDeallocator) std::free(block);  // blocks of destroyed handlers are leaked
}

/// The block that the thread frees next, and the function that gets it instead of the heap: see
/// `RedirectNextFree`.
struct RedirectedBlock {
  void* block;
  void (*take)(void* block);
};
[[gnu::tls_model("initial-exec")]] constinit thread_local RedirectedBlock redirectedBlock = {};

}  // namespace

AllocatorBase::~AllocatorBase() {
  if (registeredAllocator == this) registeredAllocator = nullptr;
}

DeAllocatorBase::~DeAllocatorBase() {
  if (registeredDeallocator == this) registeredDeallocator = nullptr;
}

void Allocator::RegisterHandlers(AllocatorBase* allocator, DeAllocatorBase* deallocator) {
  if (deallocator) hasHadDeallocator = true;
  registeredDeallocator = deallocator;  // first: other threads may free blocks of the new allocator at once
  registeredAllocator = allocator;
}

AllocatorBase* Allocator::GetAllocator() { return registeredAllocator; }
DeAllocatorBase* Allocator::GetDeAllocator() { return registeredDeallocator; }

void* Allocator::allocate(std::size_t size) noexcept {
  if (AllocatorBase* allocator = registeredAllocator) return allocator->allocate(size);
  if (void* block = slabs::Allocate(size)) return block;
  return GetHeapBlocks().Allocate(size);
}

void Allocator::deallocate(void* block) noexcept {
  if (block && block == redirectedBlock.block) return std::exchange(redirectedBlock, {}).take(block);
  if (!slabs::Deallocate(block)) DeallocateElsewhere(block, registeredDeallocator);
}

void RedirectNextFree(void (*take)(void* block), void* block) noexcept { redirectedBlock = {block, take}; }

std::size_t GetBlockSize(std::size_t size) {
  if (std::size_t const block = slabs::GetBlockSize(size)) return block;
  return RoundUp(size + sizeof(std::size_t), 16);
}

void Allocator::set(void* block, int value, std::size_t size) { std::memset(block, value, size); }
void Allocator::copy(void* to, void const* from, std::size_t size) { std::memcpy(to, from, size); }
void Allocator::move(void* to, void const* from, std::size_t size) { std::memmove(to, from, size); }
int Allocator::compare(void const* a, void const* b, std::size_t size) { return std::memcmp(a, b, size); }

}  // namespace orvane_api
