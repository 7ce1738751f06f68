#include "orvane/core/internal/storage/sector_table.h"

#include <algorithm>
#include <utility>

namespace orvane_api {

std::optional<SectorTable::Chain> SectorTable::GetChain(Sector first) const {
  Chain chain;
  for (Sector sector = first; sector != kEnd; sector = next_[sector]) {
    if (sector >= next_.size() || chain.size() == next_.size()) return std::nullopt;
    chain.push_back(sector);
  }
  return chain;
}

void SectorTable::Claim(Sector first) {
  isClaimed_.resize(next_.size());
  isContested_.resize(next_.size());
  // All sectors behind a contested one are contested already, so the loop ends there: even many claims of
  // the same chain don't take long.
  for (Sector sector = first; sector < next_.size() && !isContested_[sector]; sector = next_[sector]) {
    if (next_[sector] == kFree) next_[sector] = kEnd;
    if (isClaimed_[sector]) isContested_[sector] = true;
    isClaimed_[sector] = true;
  }
}

SectorTable::Sector SectorTable::Take() {
  firstFree_ = std::find(next_.begin() + firstFree_, next_.end(), kFree) - next_.begin();
  if (firstFree_ == next_.size()) next_.push_back(kFree);
  next_[firstFree_] = kEnd;
  return static_cast<Sector>(firstFree_++);
}

void SectorTable::Extend(Chain& chain, std::size_t count) {
  for (; count > 0; --count) {
    Sector const sector = Take();
    if (!chain.empty()) next_[chain.back()] = sector;
    chain.push_back(sector);
  }
}

void SectorTable::Free(Chain const& chain) {
  for (Sector const sector : chain) {
    if (IsContested(sector)) continue;
    next_[sector] = kFree;
    firstFree_ = std::min<std::size_t>(firstFree_, sector);
  }
}

void SectorTable::FreeFrom(Sector first) {
  // Stops at a contested sector: all behind it are contested, too, and so are those of an endless loop.
  for (Sector sector = first; sector < next_.size() && !IsContested(sector);) {
    firstFree_ = std::min<std::size_t>(firstFree_, sector);
    sector = std::exchange(next_[sector], kFree);
  }
}

void SectorTable::Shorten(Chain& chain, std::size_t count) {
  if (count >= chain.size()) return;
  Free({chain.begin() + count, chain.end()});
  chain.resize(count);
  if (count > 0) next_[chain.back()] = kEnd;
}

void SectorTable::Trim() {
  while (!next_.empty() && next_.back() == kFree) next_.pop_back();
  firstFree_ = std::min(firstFree_, next_.size());
}

}  // namespace orvane_api
