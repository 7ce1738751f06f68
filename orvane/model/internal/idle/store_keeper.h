#pragma once

#include <cstdint>
#include <span>

namespace orvane_api {

/// Keeps records: the bytes of idle stores that have left memory.
class StoreKeeper {
 public:
  /// Where a record lies, in the keeper's own terms; 0 for nowhere.
  using Place = std::uint64_t;

  virtual ~StoreKeeper() = default;

  /// Writes a record in place of the one at `place`, and may change `place`. Returns false on failure.
  virtual bool Write(Place& place, std::span<char const> record) noexcept = 0;
  /// Reads a record into a buffer of its size. Returns whether the record is still kept here afterwards.
  /// Throws `Exception` 527 when it can't be read.
  virtual bool Read(Place place, std::span<char> record) = 0;
  virtual void Free(Place place) noexcept = 0;
};

}  // namespace orvane_api
