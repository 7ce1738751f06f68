#pragma once

#include <cstdint>
#include <span>

#include "orvane/core/allocator.h"

namespace orvane_api {

class Object;

/// The children of one list field, in order. Each child remembers its position, so taking one out costs no search,
/// and nothing at either end of the list moves the others.
class ElementList : public Allocator {
 public:
  std::span<Object* const> GetAll() const;
  std::uint32_t GetSize() const;

  void Append(Object* child);
  /// Answers false when the child isn't there.
  bool Remove(Object* child);
};

}  // namespace orvane_api
