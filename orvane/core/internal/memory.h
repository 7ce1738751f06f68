#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>

#include "orvane/core/allocator.h"
#include "orvane/core/memory_usage.h"

namespace orvane_api {

inline void* AllocateOrThrow(std::size_t size) {
  void* block = Allocator::allocate(size);
  if (!block) throw std::bad_alloc();
  return block;
}

/// Throws when there is no memory. For classes that derive from `Allocator`: their `new` returns null then.
template <class T, class... Arguments>
T* New(Arguments&&... arguments) {
  T* made = new T(std::forward<Arguments>(arguments)...);
  if (!made) throw std::bad_alloc();
  return made;
}

/// When the calling thread frees `block` next, `take` gets the block instead of `Allocator`. For destructors
/// that find out that something still refers to their object.
void RedirectNextFree(void (*take)(void* block), void* block) noexcept;

struct Deallocate {
  void operator()(void* block) const { Allocator::deallocate(block); }
};

/// The size of the block that is allocated for a request of `size` bytes.
std::size_t GetBlockSize(std::size_t size);

/// Adds the share that one of `holders` owners has in a block.
inline void AddBlock(MemoryUsage& usage, std::size_t size, std::size_t used, std::size_t holders = 1) {
  usage.AddMemory(GetBlockSize(size) / holders, used / holders);
}

/// Uninitialised bytes from `Allocator`.
using AllocatedBlock = std::unique_ptr<char[], Deallocate>;

/// Returns null when there is no memory.
inline AllocatedBlock AllocateBlock(std::size_t size) {
  return AllocatedBlock(static_cast<char*>(Allocator::allocate(size)));
}

}  // namespace orvane_api
