#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "orvane/core/standard_allocator.h"
#include "orvane/delta/internal/labels.h"

namespace orvane_api {

/// Which elements of two versions, the master and the modified one, are the same. It takes some thirty bytes
/// for each pair.
class Pairs {
 public:
  struct Pair {
    Object* master;  // null once the two were separated
    Object* modified;
  };

  /// Each answers null for an element without a partner.
  Object* FindMaster(Object const* modified) const {
    return Find(modified, &Pair::modified, byModified_).master;
  }
  Object* FindModified(Object const* master) const { return Find(master, &Pair::master, byMaster_).modified; }

  void Add(Object* master, Object* modified);
  void Separate(Object const* modified);

  /// In the order in which they were added.
  std::size_t GetSize() const { return pairs_.size(); }
  Pair const& GetAt(std::size_t index) const { return pairs_[index]; }

 private:
  /// The numbers of pairs, counted from 1, in the places that their objects' addresses choose.
  using Places = std::vector<std::uint32_t, StandardAllocator<std::uint32_t>>;

  Pair Find(Object const* object, Object* Pair::*side, Places const& places) const;
  void Enter(std::uint32_t number, Object* Pair::*side, Places& places) const;
  std::size_t GetHome(Object const* object) const;

  std::deque<Pair, StandardAllocator<Pair>> pairs_;
  Places byMaster_;
  Places byModified_;
};

/// Whether two elements have the same class and stand under the same name: others are never the same element.
bool IsSameKind(Object const* a, Object const* b);

/// Pairs the elements of two trees: first those that their labels name, wherever they lie. The others pair
/// below each pair, the first of a kind with the first, the second with the second. No pair is added when the
/// two trees themselves don't match.
void MatchTrees(Object* master, Object* modified, Labels& masterLabels, Pairs& pairs);

}  // namespace orvane_api
