#include "orvane/core/internal/slabs.h"

#include <sys/mman.h>
#include <sys/resource.h>

#include <array>
#include <cstdint>
#include <mutex>
#include <new>
#include <utility>

namespace orvane_api::slabs {
namespace {

// The range of addresses is divided into chunks, a chunk into slabs, a slab into blocks of one size. A chunk
// is one huge page, where the system has them: it is taken from the system and given back as a whole, since
// small pages would cost more time than everything else here.
constexpr std::size_t kSlabSize = 64 << 10;
constexpr std::size_t kChunkSize = 2 << 20;
constexpr std::size_t kRangeSize = std::size_t{64} << 30;
constexpr int kSlabsInChunk = kChunkSize / kSlabSize;

// The number of chunks that one `mprotect` makes accessible. There are many, since page faults of all threads
// wait for each such call.
constexpr int kChunksInStep = 32;
static_assert(kRangeSize % (kChunksInStep * kChunkSize) == 0);

// The number of empty slabs that keep their memory for the next document.
constexpr std::size_t kKeptSlabs = (48 << 20) / kSlabSize;

// A thread that frees this many blocks more than it allocates returns all that it has cached: a few blocks
// from all over a document would keep most of its chunks in use.
constexpr int kRoom = 256;

// Block sizes rise by 16 up to 512, then in four steps for each doubling.
constexpr auto kBlockSizes = [] {
  std::array<std::uint16_t, 48> sizes{};
  std::size_t size = 0, step = 16;
  for (auto& entry : sizes) {
    if (size >= 512 && (size & (size - 1)) == 0) step = size / 4;
    entry = size += step;
  }
  return sizes;
}();
constexpr std::size_t kLargestBlock = kBlockSizes.back();

// The size class for each multiple of 16 bytes.
constexpr auto kSizeClasses = [] {
  std::array<std::uint8_t, kLargestBlock / 16 + 1> classes{};
  for (std::size_t i = 0, sizeClass = 0; i < classes.size(); ++i) {
    if (i * 16 > kBlockSizes[sizeClass]) ++sizeClass;
    classes[i] = sizeClass;
  }
  return classes;
}();

struct Block {
  Block* next;
};

/// Free blocks: first come the returned ones, then those never used.
struct Supply {
  Block* returned;
  char* unused;
  char* end;

  bool IsEmpty() const { return !returned && unused == end; }

  void* Take(std::size_t blockSize) {
    if (returned) return std::exchange(returned, returned->next);
    return std::exchange(unused, unused + blockSize);
  }
};

struct Slab {
  Supply supply;
  Slab* next;
  Slab* previous;
  std::uint32_t blocksOut;  // in use, or in a thread's cache
  std::uint32_t sizeClass;
};

struct Chunk {
  Slab* empty;
  int emptyCount;
  Chunk* next;
  Chunk* previous;
};

template <class T>
struct List {
  T* first = nullptr;

  void Add(T* item) {
    item->previous = nullptr;
    item->next = first;
    if (first) first->previous = item;
    first = item;
  }
  void Remove(T* item) {
    (item->previous ? item->previous->next : first) = item->next;
    if (item->next) item->next->previous = item->previous;
  }
};

extern "C" [[gnu::weak]] void __asan_init();

/// The addresses of all slabs, reserved for the life of the process. Empty if the system refuses them, and
/// under AddressSanitizer, which checks only the blocks of malloc.
struct Range {
  std::uintptr_t begin = 0;
  std::uintptr_t end = 0;

  Range() {
    if (&__asan_init) return;
    // If the process's address space is limited, at most an eighth of it is reserved: the program needs the
    // rest. Once the range is full, blocks come from malloc.
    rlimit limit{};
    std::size_t size = kRangeSize;
    if (getrlimit(RLIMIT_AS, &limit) == 0 && limit.rlim_cur != RLIM_INFINITY) {
      while (size > limit.rlim_cur / 8) size /= 2;
      if (size < kChunksInStep * kChunkSize) return;
    }
    void* reserved =
        mmap(nullptr, size + kChunkSize, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (reserved == MAP_FAILED) return;
    begin = (reinterpret_cast<std::uintptr_t>(reserved) / kChunkSize + 1) * kChunkSize;
    end = begin + size;
    madvise(reserved, size + kChunkSize, MADV_HUGEPAGE);
  }
};

// Constructed before the other global objects, whose constructors allocate.
[[gnu::init_priority(101)]] Range const range;

// The state of each chunk and slab in the range. The system provides the pages as they are used.
Chunk chunks[kRangeSize / kChunkSize];
Slab slabs[kRangeSize / kSlabSize];

Slab* SlabOf(void const* block) {
  return slabs + (reinterpret_cast<std::uintptr_t>(block) - range.begin) / kSlabSize;
}

char* MemoryOf(Slab const* slab) { return reinterpret_cast<char*>(range.begin + (slab - slabs) * kSlabSize); }
char* MemoryOf(Chunk const* chunk) {
  return reinterpret_cast<char*>(range.begin + (chunk - chunks) * kChunkSize);
}

/// The slabs without blocks in use.
class EmptySlabs {
 public:
  /// Returns all empty slabs of one chunk, so that what a thread builds lies close together.
  Slab* Take() {
    std::lock_guard lock(mutex_);
    if (Chunk* chunk = warm_.first) {
      warm_.Remove(chunk);
      warmSlabs_ -= chunk->emptyCount;
      return HandOver(chunk);
    }
    if (!cold_.first && !AddChunks()) return nullptr;
    Chunk* chunk = cold_.first;
    cold_.Remove(chunk);
    return HandOver(chunk);
  }

  void Give(Slab* slab) {
    std::unique_lock lock(mutex_);
    Chunk* chunk = chunks + (slab - slabs) / kSlabsInChunk;
    if (!chunk->empty) warm_.Add(chunk);
    Add(slab, chunk);
    ++warmSlabs_;
    if (chunk->emptyCount < kSlabsInChunk || warmSlabs_ <= kKeptSlabs) return;
    warm_.Remove(chunk);
    warmSlabs_ -= kSlabsInChunk;
    lock.unlock();
    madvise(MemoryOf(chunk), kChunkSize, MADV_DONTNEED);
    lock.lock();
    cold_.Add(chunk);
  }

  std::size_t GetKeptMemory() {
    std::lock_guard lock(mutex_);
    return warmSlabs_ * kSlabSize;
  }

 private:
  static void Add(Slab* slab, Chunk* chunk) {
    slab->next = std::exchange(chunk->empty, slab);
    ++chunk->emptyCount;
  }

  static Slab* HandOver(Chunk* chunk) {
    chunk->emptyCount = 0;
    return std::exchange(chunk->empty, nullptr);
  }

  bool AddChunks() {
    if (range.begin + chunkCount_ * kChunkSize == range.end) return false;
    Chunk* const added = chunks + chunkCount_;
    if (mprotect(MemoryOf(added), kChunksInStep * kChunkSize, PROT_READ | PROT_WRITE) != 0) return false;
    for (int i = kChunksInStep; i-- > 0;) {
      for (int j = kSlabsInChunk; j-- > 0;) Add(slabs + (chunkCount_ + i) * kSlabsInChunk + j, added + i);
      cold_.Add(added + i);
    }
    chunkCount_ += kChunksInStep;
    return true;
  }

  std::mutex mutex_;
  List<Chunk> warm_;  // their empty slabs still have memory
  List<Chunk> cold_;  // without memory
  std::size_t chunkCount_ = 0;
  std::size_t warmSlabs_ = 0;
};
constinit EmptySlabs emptySlabs;

/// The slabs of one block size that have free blocks.
class alignas(64) Store {
 public:
  /// Returns all free blocks of one slab.
  Supply Take() {
    std::lock_guard lock(mutex_);
    Slab* slab = slabs_.first;
    if (!slab) return {};
    slabs_.Remove(slab);
    slab->blocksOut = kSlabSize / kBlockSizes[slab->sizeClass];
    return std::exchange(slab->supply, {});
  }

  /// Takes back a list of blocks.
  [[gnu::noinline]] void Give(Block* blocks) {
    Slab* emptied = nullptr;
    {
      std::lock_guard lock(mutex_);
      while (blocks) {
        Block* block = std::exchange(blocks, blocks->next);
        Slab* slab = Reopen(block);
        block->next = std::exchange(slab->supply.returned, block);
        if (!KeepsBlocksOut(slab, 1)) slab->next = std::exchange(emptied, slab);
      }
    }
    while (emptied) emptySlabs.Give(std::exchange(emptied, emptied->next));
  }

  /// Takes back blocks that were never used, without touching them.
  void GiveUnused(char* unused, char* end) {
    Slab* slab = nullptr;
    {
      std::lock_guard lock(mutex_);
      slab = Reopen(unused);
      slab->supply.unused = unused;
      slab->supply.end = end;
      if (KeepsBlocksOut(slab, (end - unused) / kBlockSizes[slab->sizeClass])) return;
    }
    emptySlabs.Give(slab);
  }

 private:
  Slab* Reopen(void* block) {
    Slab* slab = SlabOf(block);
    if (slab->supply.IsEmpty()) slabs_.Add(slab);
    return slab;
  }

  /// Returns whether blocks are still out after `cameBack` were returned. If not, the slab leaves the store.
  bool KeepsBlocksOut(Slab* slab, std::uint32_t cameBack) {
    slab->blocksOut -= cameBack;
    if (slab->blocksOut == 0) slabs_.Remove(slab);
    return slab->blocksOut > 0;
  }

  std::mutex mutex_;
  List<Slab> slabs_;
};
constinit std::array<Store, kBlockSizes.size()> stores;

/// The free blocks of one thread, so that it seldom needs a lock. Functions that it seldom calls aren't
/// inlined, which keeps the usual path at some ten instructions.
class ThreadCache {
 public:
  ~ThreadCache() {
    for (std::size_t sizeClass = 0; sizeClass < shelves_.size(); ++sizeClass) {
      auto [returned, unused, end] = shelves_[sizeClass].supply;
      if (unused != end) stores[sizeClass].GiveUnused(unused, end);
      stores[sizeClass].Give(returned);
    }
    while (slabs_) emptySlabs.Give(std::exchange(slabs_, slabs_->next));
  }

  void* Allocate(int sizeClass) {
    Shelf& shelf = shelves_[sizeClass];
    if (shelf.supply.IsEmpty()) return Restock(sizeClass);
    ++shelf.room;
    return shelf.supply.Take(kBlockSizes[sizeClass]);
  }

  void Deallocate(Block* block, int sizeClass) {
    Shelf& shelf = shelves_[sizeClass];
    block->next = std::exchange(shelf.supply.returned, block);
    if (--shelf.room > 0) return;
    stores[sizeClass].Give(std::exchange(shelf.supply.returned, nullptr));
    shelf.room = kRoom;
  }

 private:
  struct Shelf {
    Supply supply{};
    int room = kRoom;  // for freed blocks; without room, all go to the store
  };

  [[gnu::noinline]] void* Restock(int sizeClass) {
    shelves_[sizeClass] = {FindSupply(sizeClass)};
    return shelves_[sizeClass].supply.IsEmpty() ? nullptr : Allocate(sizeClass);
  }

  Supply FindSupply(int sizeClass) {
    Supply supply = stores[sizeClass].Take();
    if (!supply.IsEmpty()) return supply;
    if (!slabs_) slabs_ = emptySlabs.Take();
    if (!slabs_) return {};
    Slab* slab = std::exchange(slabs_, slabs_->next);
    slab->supply = {};
    slab->sizeClass = sizeClass;
    slab->blocksOut = kSlabSize / kBlockSizes[sizeClass];
    char* memory = MemoryOf(slab);
    return {nullptr, memory, memory + slab->blocksOut * kBlockSizes[sizeClass]};
  }

  std::array<Shelf, kBlockSizes.size()> shelves_;
  Slab* slabs_ = nullptr;
};

// This TLS model makes access one instruction, but a library that is loaded by `dlopen` gets only a few bytes
// of it. So these variables are small, and the cache itself lies on the heap.
[[gnu::tls_model("initial-exec")]] constinit thread_local ThreadCache* threadCache = nullptr;
[[gnu::tls_model("initial-exec")]] constinit thread_local bool threadEnds = false;

[[gnu::noinline]] ThreadCache* MakeThreadCache() {
  struct Owner {
    Owner() { threadCache = new (std::nothrow) ThreadCache; }
    ~Owner() {
      threadEnds = true;
      delete std::exchange(threadCache, nullptr);
    }
  };
  if (threadEnds) return nullptr;
  thread_local Owner owner;
  return threadCache;
}

ThreadCache* GetThreadCache() { return threadCache ? threadCache : MakeThreadCache(); }

}  // namespace

void* Allocate(std::size_t size) noexcept {
  if (size > kLargestBlock) return nullptr;
  ThreadCache* cache = GetThreadCache();
  return cache ? cache->Allocate(kSizeClasses[(size + 15) / 16]) : nullptr;
}

std::size_t GetBlockSize(std::size_t size) noexcept {
  return size > kLargestBlock ? 0 : kBlockSizes[kSizeClasses[(size + 15) / 16]];
}

bool Deallocate(void* memory) noexcept {
  auto address = reinterpret_cast<std::uintptr_t>(memory);
  if (address < range.begin || address >= range.end) return false;
  auto block = static_cast<Block*>(memory);
  int sizeClass = SlabOf(block)->sizeClass;
  if (ThreadCache* cache = GetThreadCache()) {
    cache->Deallocate(block, sizeClass);
  } else {
    block->next = nullptr;
    stores[sizeClass].Give(block);
  }
  return true;
}

std::size_t GetKeptMemory() noexcept { return emptySlabs.GetKeptMemory(); }

}  // namespace orvane_api::slabs
