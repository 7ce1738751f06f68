#pragma once

#include <sys/types.h>

#include <cstdint>
#include <vector>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/idle/store_keeper.h"

namespace orvane_api {

/// A file without a name for records below 16 MB. It reuses the room of freed ones. The system deletes the
/// file when the process ends, even by a crash.
class SpillFile : public StoreKeeper {
 public:
  /// An empty folder stands for the usual one. Throws `Exception` 527 when the file can't be made there.
  explicit SpillFile(String const& folder);
  SpillFile(SpillFile const&) = delete;
  SpillFile& operator=(SpillFile const&) = delete;
  ~SpillFile() override;

  /// When this fails, all other records stay as they are.
  bool Write(Place& place, std::span<char const> record) noexcept override;
  bool Read(Place place, std::span<char> record) override;
  void Free(Place place) noexcept override;

 private:
  static constexpr std::uint64_t kMostBytes = 1 << 24;
  static constexpr std::uint64_t kUnit = 1 << 10;
  static constexpr std::uint64_t kChunk = 1 << 8;  // so many units go back to the disk at once

  /// Returns 0 when the file can't take the record.
  Place WriteAnew(std::span<char const> record) noexcept;
  void GiveBack(std::uint64_t chunk) const noexcept;
  static std::uint64_t CountUnits(std::size_t bytes) { return (bytes + kUnit - 1) / kUnit; }

  int file_;
  pid_t const process_;
  std::uint64_t end_ = 0;  // in units
  using Places = VectorOf<std::uint64_t>;
  MapOf<std::uint64_t, Places> free_;     // the starts of free ranges, by their number of units
  VectorOf<std::uint64_t> freeInChunks_;  // how many units of each chunk
};

}  // namespace orvane_api
