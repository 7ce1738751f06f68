#pragma once

#include <new>

#include "orvane/core/allocator.h"

namespace orvane_api {

/// Lets the standard containers inside the library take their memory through `Allocator`.
template <class T>
struct StandardAllocator {
  using value_type = T;

  StandardAllocator() = default;
  template <class U>
  StandardAllocator(StandardAllocator<U> const&) {}

  T* allocate(std::size_t count) {
    void* block = Allocator::allocate(count * sizeof(T));
    if (!block) throw std::bad_alloc();
    return static_cast<T*>(block);
  }
  void deallocate(T* block, std::size_t) { Allocator::deallocate(block); }

  template <class U>
  bool operator==(StandardAllocator<U> const&) const {
    return true;
  }
};

}  // namespace orvane_api
