#include "orvane/core/allocator.h"

#include <cstdlib>
#include <cstring>

namespace orvane_api {

AllocatorBase* Allocator::pAllocatorBase = nullptr;
DeAllocatorBase* Allocator::pDeAllocatorBase = nullptr;

void Allocator::RegisterHandlers(AllocatorBase* allocator, DeAllocatorBase* deallocator) {
  pAllocatorBase = allocator;
  pDeAllocatorBase = deallocator;
}

void* Allocator::allocate(std::size_t size) noexcept {
  return pAllocatorBase ? pAllocatorBase->allocate(size) : std::malloc(size);
}

void Allocator::deallocate(void* block) noexcept {
  if (pDeAllocatorBase) return pDeAllocatorBase->deallocate(block);
  std::free(block);
}

void Allocator::set(void* block, int value, std::size_t size) { std::memset(block, value, size); }
void Allocator::copy(void* to, void const* from, std::size_t size) { std::memcpy(to, from, size); }
void Allocator::move(void* to, void const* from, std::size_t size) { std::memmove(to, from, size); }
int Allocator::compare(void const* a, void const* b, std::size_t size) { return std::memcmp(a, b, size); }

}  // namespace orvane_api
