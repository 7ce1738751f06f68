/*
 * Tests `Allocator` from outside: the alignment and separation of blocks, blocks freed by other
 * threads, memory given back to the system, threads that are ending, and handlers that replace it.
 * Several tests allocate `MarkedBlock`s, each filled with a byte that depends on its address and
 * size, and pass them to `Free`, which checks the marks before it frees. Tests that make sense
 * just with slabs ask `HasSlabs` first and skip otherwise. Registered handlers are shared by all
 * later calls, so a test that registers some has to end their use before it finishes.
 */
#include "orvane/core/allocator.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <set>
#include <thread>
#include <vector>

#include "orvane/core/internal/slabs.h"

namespace orvane_api {
namespace {

constexpr std::size_t kMiB = 1 << 20;

/// A block filled with a mark of its own, to see whether others write into it.
struct MarkedBlock {
  explicit MarkedBlock(std::size_t size) : size(size), bytes(static_cast<char*>(Allocator::allocate(size))) {
    Allocator::set(bytes, Mark(), size);
  }
  // Dividing by 16 drops the address bits that are zero in an aligned block, so neighbours of
  // equal size get different marks. With size 16, a block at 0x1000 gets 256 * 31 + 16, whose low
  // byte is 16, and one at 0x1010 gets 47.
  char Mark() const { return static_cast<char>(reinterpret_cast<std::uintptr_t>(bytes) / 16 * 31 + size); }
  bool IsIntact() const {
    return std::count(bytes, bytes + size, Mark()) == static_cast<std::ptrdiff_t>(size);
  }

  std::size_t size;
  char* bytes;
};

/// Frees the blocks and returns how many were damaged.
int Free(std::vector<MarkedBlock> const& blocks) {
  int damaged = 0;
  for (MarkedBlock const& block : blocks) {
    // Blocks are checked and freed in turn, so a deallocation that writes into a block still in
    // use shows up as damage when that block's turn comes.
    damaged += !block.IsIntact();
    Allocator::deallocate(block.bytes);
  }
  return damaged;
}

std::size_t ResidentMemory() {
  std::size_t total = 0, resident = 0;
  // The first two numbers in `statm` are the total and the resident size, both in pages; the
  // result takes a page to have 4096 bytes.
  std::ifstream("/proc/self/statm") >> total >> resident;
  return resident * 4096;
}

// Finds out by trial: the slabs must both hand out a small block and recognise it when it comes
// back.
bool HasSlabs() {
  void* block = slabs::Allocate(16);
  return block && slabs::Deallocate(block);
}

TEST(Allocator, ComparesBytesAsUnsigned) {
  // As a signed char, 0x80 would be -128 and so compare below 1.
  unsigned char const high[] = {0x80}, low[] = {0x01};
  EXPECT_GT(Allocator::compare(high, low, 1), 0);
}

TEST(Allocator, GivesDistinctAlignedBlocksOfEverySize) {
  std::vector<MarkedBlock> blocks;
  // Blocks of all rounds stay allocated together, so that equal sizes also have to lie apart. Each
  // size up to 1100 occurs, then every 61st.
  for (int round = 0; round < 3; ++round) {
    for (std::size_t size = 0; size < 9000; size += size < 1100 ? 1 : 61) blocks.emplace_back(size);
    for (std::size_t size : {8191, 8192, 8193, 70000, 3000000}) blocks.emplace_back(size);
  }
  for (MarkedBlock const& block : blocks) ASSERT_EQ(reinterpret_cast<std::uintptr_t>(block.bytes) % 16, 0u);
  EXPECT_EQ(Free(blocks), 0);
}

TEST(Allocator, TakesBlocksBackOnOtherThreads) {
  constexpr int kThreads = 8;
  std::vector<std::vector<MarkedBlock>> blocks(kThreads);
  std::atomic<int> damaged = 0;
  for (int round = 0; round < 4; ++round) {
    std::vector<std::thread> threads;
    // Thread `i` touches no element of `blocks` but its own, so they need no lock. The threads
    // share `damaged`, which is therefore atomic.
    for (int i = 0; i < kThreads; ++i) {
      threads.emplace_back([&, i] {
        // Frees the blocks that another thread kept in the round before, while it allocates new ones.
        std::vector<MarkedBlock> inherited = std::move(blocks[i]), kept;
        for (std::size_t k = 0; k < 20000; ++k) {
          // As 7 and 400 have no common factor, each run of 400 steps goes through all sizes from
          // 0 to 399 in mixed order: 0, 7, 14 and so on to 399, then 6.
          kept.emplace_back(k * 7 % 400);
          // Empty in the first round and 10000 blocks long afterwards, so deallocations alternate
          // with allocations in the first half of the loop.
          if (k < inherited.size()) damaged += Free({inherited[k]});
        }
        // Copies of a `MarkedBlock` share its memory and don't free it. The freed half must
        // therefore leave `kept`, or the next thread would free it again.
        damaged += Free({kept.begin(), kept.begin() + 10000});
        kept.erase(kept.begin(), kept.begin() + 10000);
        blocks[i] = std::move(kept);
      });
    }
    for (std::thread& thread : threads) thread.join();
    // Thread `i` now inherits what thread `i + 1` kept, and the last thread what the first one
    // kept.
    std::rotate(blocks.begin(), blocks.begin() + 1, blocks.end());
  }
  for (auto const& rest : blocks) damaged += Free(rest);
  EXPECT_EQ(damaged, 0);
}

TEST(Allocator, GivesTheMemoryOfManyBlocksBackToTheSystem) {
  if (!HasSlabs()) GTEST_SKIP();
  std::vector<void*> blocks(300000);
  // Writing to the blocks makes their pages resident. Together they hold 300 MB, about 286 MiB, of
  // which at least 200 MiB must be gone at the end.
  for (void*& block : blocks) Allocator::set(block = Allocator::allocate(1000), 1, 1000);
  std::size_t full = ResidentMemory();
  // Frees a few blocks from all over first: the thread's cache mustn't keep them.
  for (std::size_t i = 0; i < blocks.size(); i += 2000) {
    Allocator::deallocate(std::exchange(blocks[i], nullptr));
  }
  // The 150 blocks freed above are null by now, so none is freed twice.
  for (void* block : blocks) Allocator::deallocate(block);
  EXPECT_LT(ResidentMemory(), full - 200 * kMiB);
}

TEST(Allocator, UsesTheMemoryOfEndedThreadsAgain) {
  if (!HasSlabs()) GTEST_SKIP();
  std::size_t before = ResidentMemory();
  // Each round fills 1 MB in one thread and frees it in another after the first has ended. Without
  // reuse, 150 rounds would add about 143 MiB, well over the limit of 60.
  for (int i = 0; i < 150; ++i) {
    std::vector<void*> blocks(10000);
    std::thread([&] {
      for (void*& block : blocks) Allocator::set(block = Allocator::allocate(100), 1, 100);
    }).join();
    std::thread([&] {
      for (void* block : blocks) Allocator::deallocate(block);
    }).join();
  }
  EXPECT_LT(ResidentMemory(), before + 60 * kMiB);
}

TEST(Allocator, HasSlabsAlsoWhereAddressesAreLimited) {
  constexpr char kIsLimited[] = "ORVANE_TEST_IS_LIMITED";
  // The test starts its own program again with this variable set. That second process ends here
  // and reports through its exit code whether it has slabs.
  if (std::getenv(kIsLimited)) _exit(HasSlabs() ? 0 : 1);
  if (!HasSlabs()) GTEST_SKIP();
  pid_t const child = fork();
  if (child == 0) {
    // The limit of 8 GiB and the environment survive `execl`, so the new program sets up its
    // memory under the limit from the start. A mere fork would inherit the address space that this
    // process already has.
    rlimit const limit = {std::size_t{8} << 30, std::size_t{8} << 30};
    setrlimit(RLIMIT_AS, &limit);
    setenv(kIsLimited, "", 1);
    execl("/proc/self/exe", "test", "--gtest_filter=*.HasSlabsAlsoWhereAddressesAreLimited", nullptr);
    // Reached only if `execl` fails. The child must not return into the test run of its parent.
    _exit(2);
  }
  int status = -1;
  ASSERT_EQ(waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0);
}

// Expects nothing explicitly: the test fails by crashing if an allocation or a deallocation can't
// cope with a thread whose cache is gone.
TEST(Allocator, ServesThreadsThatAreEnding) {
  // Constructed before the thread's first allocation, so destroyed after the thread's cache.
  struct Late {
    void* block = nullptr;
    ~Late() {
      Allocator::deallocate(block);
      Allocator::deallocate(Allocator::allocate(64));
    }
  };
  std::thread([] {
    thread_local Late late;
    late.block = nullptr;
    late.block = Allocator::allocate(64);
  }).join();
}

// Registers itself as both handlers and records what reaches it: the sizes in order, the blocks
// still in use, the frees of blocks that it never gave, and the frees of null.
class AllocatorHandlers : public testing::Test, public AllocatorBase, public DeAllocatorBase {
 protected:
  // Runs before `sizes` and `given` are destroyed, which a later request would otherwise still
  // use.
  ~AllocatorHandlers() override { Allocator::RegisterHandlers(nullptr, nullptr); }

  void* allocate(std::size_t size) override {
    sizes.push_back(size);
    void* block = std::malloc(size);
    given.insert(block);
    return block;
  }
  void deallocate(void* block) override {
    // `erase` returns 1 for a block given here and 0 for another, so `foreign` counts just the
    // unknown ones.
    block ? foreign += !given.erase(block) : ++nulls;
    std::free(block);
  }

  std::vector<std::size_t> sizes;
  std::set<void*> given;
  int foreign = 0;
  int nulls = 0;
};

TEST_F(AllocatorHandlers, GetEveryRequestOnceRegisteredAndNoBlockFromBefore) {
  std::vector<MarkedBlock> before;
  for (std::size_t size : {0, 16, 300, 8192, 8193, 1000000}) before.emplace_back(size);

  Allocator::RegisterHandlers(this, this);
  std::vector<void*> blocks;
  for (std::size_t size : {0, 1, 300, 100000}) blocks.push_back(Allocator::allocate(size));
  EXPECT_THAT(sizes, testing::ElementsAre(0, 1, 300, 100000));

  // These blocks are older than the handlers, so they must go back to where they came from
  // although handlers are registered now.
  EXPECT_EQ(Free(before), 0);
  EXPECT_EQ(foreign, 0);
  EXPECT_EQ(given.size(), 4u);
  for (void* block : blocks) Allocator::deallocate(block);
  Allocator::deallocate(nullptr);
  EXPECT_THAT(given, testing::IsEmpty());
  EXPECT_EQ(nulls, 1);
}

TEST(Allocator, DoesWithoutHandlersThatAreGone) {
  alignas(16) static char memory[64];  // the heap would abort if it got this
  struct Handlers : AllocatorBase, DeAllocatorBase {
    void* allocate(std::size_t) override { return memory; }
    void deallocate(void*) override {}
  };
  // The handlers' use ends in two ways: by their destruction alone, or by unregistering them
  // first.
  for (bool const isEndedBefore : {false, true}) {
    {
      Handlers handlers;
      Allocator::RegisterHandlers(&handlers, &handlers);
      { Handlers const unused; }
      // `unused` was never registered, so its destruction must leave the registered handlers in
      // place.
      EXPECT_EQ(Allocator::allocate(64), memory);
      if (isEndedBefore) Allocator::RegisterHandlers(nullptr, nullptr);
    }
    // The handlers that gave this block no longer exist, and the block must not reach the heap in
    // their stead.
    Allocator::deallocate(memory);
    EXPECT_EQ(Free({MarkedBlock(64), MarkedBlock(100000)}), 0);
  }
}

}  // namespace
}  // namespace orvane_api
