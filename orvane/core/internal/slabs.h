#pragma once

#include <cstddef>

/// The small blocks that documents are made of, by the tens of millions. A slab holds blocks of one size side
/// by side, without headers: all slabs lie in one address range, so a block's address leads to its slab, and
/// the slab knows the size.
///
/// Any thread may free blocks, even while it ends and its thread-local objects are destroyed. Each thread has
/// a cache of free blocks, and exchanges them with other threads in batches, so it rarely waits for a lock.
/// Slabs without blocks in use are kept for the next documents, or their memory goes back to the system.
namespace orvane_api::slabs {

/// Returns null for a size above 8 KiB, and when the slabs have no memory: allocate the block elsewhere then.
void* Allocate(std::size_t size) noexcept;

/// The size of the block that is allocated for a request of `size` bytes; 0 if that is above 8 KiB.
std::size_t GetBlockSize(std::size_t size) noexcept;

/// Returns false for a block that lies in no slab, and does nothing then.
bool Deallocate(void* block) noexcept;

/// The memory of empty slabs that is kept for the next documents instead of going back to the system.
std::size_t GetKeptMemory() noexcept;

}  // namespace orvane_api::slabs
