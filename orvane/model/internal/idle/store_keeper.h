#pragma once

#include <cstdint>
#include <span>

namespace orvane_api {

/// Takes the records of idle stores that leave memory.
class StoreKeeper {
 public:
  /// Where a record lies, in the keeper's own terms; 0 for nowhere.
  using Place = std::uint64_t;

  virtual ~StoreKeeper() = default;

  /// Replaces the record of a place, which can change with that. Answers false when it can't.
  virtual bool Write(Place& place, std::span<char const> record) noexcept = 0;
  /// Fills a buffer of the record's size, and answers whether the record stays here as well. Throws
  /// `Exception` 527 when it can't be read.
  virtual bool Read(Place place, std::span<char> record) = 0;
  virtual void Free(Place place) noexcept = 0;
};

}  // namespace orvane_api
