#pragma once

#include <cstddef>
#include <new>

#include "orvane/core/allocator.h"

namespace orvane_api {

inline void* AllocateOrThrow(std::size_t size) {
  void* block = Allocator::allocate(size);
  if (!block) throw std::bad_alloc();
  return block;
}

}  // namespace orvane_api
