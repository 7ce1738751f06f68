#pragma once

#include <cstddef>

#include "orvane/core/export.h"

namespace orvane_api {

/// Gives out memory in place of the library's own heap. A caller derives from it and hands an instance to
/// `Initialise`, together with the `DeAllocatorBase` that takes the blocks back. Both must be safe to call
/// from every thread that uses the library. They serve it until they are destroyed: what it frees later, as
/// when the process ends, stays.
class ORVANE_EXPORT AllocatorBase {
 public:
  virtual ~AllocatorBase();
  virtual void* allocate(std::size_t size) = 0;
};

/// Takes back the blocks that its `AllocatorBase` gave out. It is asked for null blocks too.
class ORVANE_EXPORT DeAllocatorBase {
 public:
  virtual ~DeAllocatorBase();
  virtual void deallocate(void* block) = 0;
};

/// The one road to memory for everything in the library, and the base of the classes whose instances live
/// in that memory.
class ORVANE_EXPORT Allocator {
 public:
  /// The handlers stay for the rest of their lives. A block taken before goes back to where it came from.
  static void RegisterHandlers(AllocatorBase* allocator, DeAllocatorBase* deallocator);
  static AllocatorBase* GetAllocator();
  static DeAllocatorBase* GetDeAllocator();

  /// Answers null when there is no memory: it never throws.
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
