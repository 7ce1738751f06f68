#pragma once

#include <cstddef>
#include <new>
#include <utility>

#include "orvane/core/allocator.h"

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

}  // namespace orvane_api
