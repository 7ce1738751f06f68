#pragma once

#include <sys/types.h>

#include <cstdint>
#include <vector>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/idle/store_keeper.h"

namespace orvane_api {

/// A file without a name, in which records of any size find room and give it back. It ends with the process,
/// however that ends.
class SpillFile : public StoreKeeper {
 public:
  /// Throws `Exception` 527 when the folder can't take the file; empty stands for the usual one.
  explicit SpillFile(String const& folder);
  SpillFile(SpillFile const&) = delete;
  SpillFile& operator=(SpillFile const&) = delete;
  ~SpillFile() override;

  /// What it refuses leaves all other records as they are.
  bool Write(Place& place, std::span<char const> record) noexcept override;
  bool Read(Place place, std::span<char> record) override;
  void Free(Place place) noexcept override;

 private:
  static constexpr std::uint64_t kMostBytes = 1 << 24;
  static constexpr std::uint64_t kUnit = 1 << 10;
  static constexpr std::uint64_t kChunk = 1 << 8;  // so many units go back to the disk at once

  /// Answers 0 when the file can't take the record.
  Place WriteAnew(std::span<char const> record) noexcept;
  void GiveBack(std::uint64_t chunk) const noexcept;
  static std::uint64_t CountUnits(std::size_t bytes) { return (bytes + kUnit - 1) / kUnit; }

  int file_;
  pid_t const process_;
  std::uint64_t end_ = 0;  // in units
  using Places = VectorOf<std::uint64_t>;
  MapOf<std::uint64_t, Places> free_;     // by their number of units
  VectorOf<std::uint64_t> freeInChunks_;  // how many units of each chunk
};

}  // namespace orvane_api
