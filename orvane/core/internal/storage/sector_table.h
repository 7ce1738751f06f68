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

  // What isn't the number of the next sector.
  static constexpr Sector kFree = 0xFFFFFFFF;
  static constexpr Sector kEnd = 0xFFFFFFFE;
  static constexpr Sector kTable = 0xFFFFFFFD;         // holds a part of this table
  static constexpr Sector kTableOfTable = 0xFFFFFFFC;  // tells where the parts of this table are

  SectorTable() = default;
  explicit SectorTable(VectorOf<Sector> next) : next_(std::move(next)) {}

  std::size_t GetSize() const { return next_.size(); }
  VectorOf<Sector> const& GetNext() const { return next_; }

  /// The chain from a sector on. Nothing when it leaves the table, runs into a free sector or never ends.
  std::optional<Chain> GetChain(Sector first) const;

  /// Notes that something lies from a sector on. In a damaged container several may claim a sector: it is
  /// never freed.
  void Claim(Sector first);

  /// Takes a sector that nobody uses, the last one if need be, for the end of a chain.
  Sector Take();
  /// Appends so many sectors to a chain.
  void Extend(Chain& chain, std::size_t count);
  void Free(Chain const& chain);
  /// Frees what follows from a sector on, and asks for no memory.
  void FreeFrom(Sector first);
  /// Leaves so many sectors of a chain.
  void Shorten(Chain& chain, std::size_t count);
  void Mark(Sector sector, Sector use) { next_[sector] = use; }
  /// Forgets the free sectors at the end.
  void Trim();

 private:
  bool IsContested(Sector sector) const { return sector < isContested_.size() && isContested_[sector]; }

  VectorOf<Sector> next_;
  std::size_t firstFree_ = 0;  // none before it is free
  VectorOf<bool> isClaimed_;
  VectorOf<bool> isContested_;
};

}  // namespace orvane_api
