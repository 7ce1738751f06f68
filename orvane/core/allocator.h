#pragma once

#include <cstddef>

#include "orvane/core/export.h"

namespace orvane_api {

/// Allocates memory in place of the library's own heap. A program derives from it and passes an instance to
/// `Initialise`, together with the `DeAllocatorBase` that frees the blocks. Both must be thread-safe. The
/// library uses them until they are destroyed. Blocks that it frees later, as at process exit, are leaked.
class ORVANE_EXPORT AllocatorBase {
 public:
  virtual ~AllocatorBase();
  virtual void* allocate(std::size_t size) = 0;
};

/// Frees the blocks that its `AllocatorBase` allocated. `deallocate` must accept null.
class ORVANE_EXPORT DeAllocatorBase {
 public:
  virtual ~DeAllocatorBase();
  virtual void deallocate(void* block) = 0;
};

/// Allocates the library's memory, and is the base of the classes whose instances live in that memory.
class ORVANE_EXPORT Allocator {
 public:
  /// The handlers stay registered until they are destroyed or replaced. `deallocator` also gets the blocks of
  /// earlier handlers, but never those of the library's own heap.
  static void RegisterHandlers(AllocatorBase* allocator, DeAllocatorBase* deallocator);
  static AllocatorBase* GetAllocator();
  static DeAllocatorBase* GetDeAllocator();

  /// Returns null when there is no memory.
  static void* allocate(std::size_t size) noexcept;
  static void deallocate(void* block) noexcept;

  static void set(void* block, int value, std::size_t size);
  static void copy(void* to, void const* from, std::size_t size);
  static void move(void* to, void const* from, std::size_t size);
  static int compare(void const* a, void const* b, std::size_t size);

  static void* operator new(std::size_t size) noexcept { return allocate(size); }
  static void* operator new[](std::size_t size) noexcept { return allocate(size); }
  static void* operator new(std::size_t, void* place) noexcept { return place; }
  static void operator delete(void* block) noexcept { deallocate(block); }
  static void operator delete[](void* block) noexcept { deallocate(block); }
  static void operator delete(void*, void*) noexcept {}
};

}  // namespace orvane_api
