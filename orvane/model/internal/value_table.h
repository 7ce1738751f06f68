#pragma once

#include <string_view>
#include <vector>

#include "orvane/core/array.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The texts that an enumeration field takes, in order. A table never changes.
class ValueTable {
 public:
  ValueTable() = default;
  explicit ValueTable(Array<String> texts);

  Array<String> const& GetTexts() const { return texts_; }
  /// The position of a text, or -1. One hash.
  int Find(std::u16string_view text) const;

 private:
  Array<String> texts_;
  std::vector<short, StandardAllocator<short>> slots_;  // positions, -1 for an empty slot; a power of two
};

}  // namespace orvane_api
