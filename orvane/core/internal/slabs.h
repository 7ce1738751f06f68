#pragma once

#include <cstddef>

/// The small blocks that documents are made of, by the tens of millions. A slab holds blocks of one size side
/// by side, without headers: all slabs lie in one address range, so a block's address leads to its slab, and
/// the slab knows the size.
///
/// Blocks may be freed by any thread, also by one whose thread-local objects are gone. Each thread keeps
/// blocks at hand and exchanges them with the other threads in batches, so it rarely waits. A slab whose
/// blocks have all come back goes back to the system.
namespace orvane_api::slabs {

/// Answers null for a size above 8 KiB, and whenever the slabs can't serve: take the block elsewhere then.
void* Allocate(std::size_t size) noexcept;

/// The size of the block that serves a request; 0 for one that `Allocate` refuses by its size.
std::size_t GetBlockSize(std::size_t size) noexcept;

/// Answers false for a block that came from elsewhere, and leaves it alone.
bool Deallocate(void* block) noexcept;

/// The memory of empty slabs that the system gets back only later: the next documents take it first.
std::size_t GetKeptMemory() noexcept;

}  // namespace orvane_api::slabs
