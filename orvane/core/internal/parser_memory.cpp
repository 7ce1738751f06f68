/*
 * The parser's memory comes from `Allocator` or, when that has none and `isLending_` is set, from
 * malloc, whose blocks are kept in a list so that `deallocate` knows which of the two must free a
 * block.
 */
#include "orvane/core/internal/parser_memory.h"

#include <cstddef>
#include <cstdlib>
#include <new>
#include <utility>

#include "orvane/core/allocator.h"

namespace orvane_parser {

/// The header of a block from malloc.
struct alignas(std::max_align_t) ParserMemory::Lent {
  Lent* next;
};

void* ParserMemory::allocate(XMLSize_t size) {
  void* block = orvane_api::Allocator::allocate(size);
  if (!block && isLending_) block = Lend(size);
  if (!block) throw std::bad_alloc();  // after its own exception for this, the parser wouldn't clean up
  return block;
}

void ParserMemory::deallocate(void* block) {
  if (block && !TakeBack(block)) orvane_api::Allocator::deallocate(block);
}

void* ParserMemory::Lend(XMLSize_t size) {
  void* const block = std::malloc(sizeof(Lent) + size);
  if (!block) return nullptr;
  lent_ = new (block) Lent{lent_};
  // The parser gets the address just after the header, which `TakeBack` later looks for.
  return lent_ + 1;
}

bool ParserMemory::TakeBack(void* block) {
  for (Lent** lent = &lent_; *lent; lent = &(*lent)->next) {
    if (*lent + 1 != block) continue;
    std::free(std::exchange(*lent, (*lent)->next));
    return true;
  }
  return false;
}

}  // namespace orvane_parser
