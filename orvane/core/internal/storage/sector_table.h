#pragma once

#include <cstdint>
#include <optional>

#include "orvane/core/containers.h"

namespace orvane_api {

/// Says for each sector of a container which one follows it. The members of a container are chains of
/// sectors.
class SectorTable {
 public:
  using Sector = std::uint32_t;
  using Chain = VectorOf<Sector>;

  // The values that aren't the number of a next sector.
  static constexpr Sector kFree = 0xFFFFFFFF;
  static constexpr Sector kEnd = 0xFFFFFFFE;
  static constexpr Sector kTable = 0xFFFFFFFD;         // holds a part of this table
  static constexpr Sector kTableOfTable = 0xFFFFFFFC;  // tells where the parts of this table are

  SectorTable() = default;
  explicit SectorTable(VectorOf<Sector> next) : next_(std::move(next)) {}

  std::size_t GetSize() const { return next_.size(); }
  VectorOf<Sector> const& GetNext() const { return next_; }

  /// The chain that starts with `first`. Nothing if it leaves the table, has a free sector or never ends.
  std::optional<Chain> GetChain(Sector first) const;

  /// Notes that the chain from `first` on is in use. In a damaged container, chains may share sectors: such a
  /// sector is contested, and never freed.
  void Claim(Sector first);

  /// Allocates a free sector, or adds one at the end of the table. It becomes the end of a chain.
  Sector Take();
  /// Appends `count` sectors to a chain.
  void Extend(Chain& chain, std::size_t count);
  void Free(Chain const& chain);
  /// Frees the chain from `first` on. Never allocates.
  void FreeFrom(Sector first);
  /// Frees all but the first `count` sectors of a chain.
  void Shorten(Chain& chain, std::size_t count);
  void Mark(Sector sector, Sector use) { next_[sector] = use; }
  /// Removes the free sectors at the end.
  void Trim();

 private:
  bool IsContested(Sector sector) const { return sector < isContested_.size() && isContested_[sector]; }

  VectorOf<Sector> next_;
  std::size_t firstFree_ = 0;  // no sector before it is free
  VectorOf<bool> isClaimed_;
  VectorOf<bool> isContested_;
};

}  // namespace orvane_api
