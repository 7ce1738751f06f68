#pragma once

#include <memory>

#include "orvane/core/allocator.h"

namespace orvane_api {

struct Deallocate {
  void operator()(void* block) const { Allocator::deallocate(block); }
};

/// Plain bytes that `Allocator` gave out, in no defined state.
using AllocatedBlock = std::unique_ptr<char[], Deallocate>;

/// Answers null when there is no memory.
inline AllocatedBlock AllocateBlock(std::size_t size) {
  return AllocatedBlock(static_cast<char*>(Allocator::allocate(size)));
}

}  // namespace orvane_api
