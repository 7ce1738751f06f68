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

/// For the classes whose own `new` answers null when there is no memory.
template <class T, class... Arguments>
T* New(Arguments&&... arguments) {
  T* made = new T(std::forward<Arguments>(arguments)...);
  if (!made) throw std::bad_alloc();
  return made;
}

/// Has this function take a block that the calling thread is about to give back to `Allocator`: for
/// destructors that find out that something still leads to their object.
void LeaveTo(void (*take)(void* block), void* block) noexcept;

struct Deallocate {
  void operator()(void* block) const { Allocator::deallocate(block); }
};

/// The size of the block that the heap gives out for a request.
std::size_t GetBlockSize(std::size_t size);

/// Counts a block that several may share, as far as one of its holders has it.
inline void AddBlock(MemoryUsage& usage, std::size_t size, std::size_t used, std::size_t holders = 1) {
  usage.AddMemory(GetBlockSize(size) / holders, used / holders);
}

/// Plain bytes that `Allocator` gave out, in no defined state.
using AllocatedBlock = std::unique_ptr<char[], Deallocate>;

/// Answers null when there is no memory.
inline AllocatedBlock AllocateBlock(std::size_t size) {
  return AllocatedBlock(static_cast<char*>(Allocator::allocate(size)));
}

}  // namespace orvane_api
