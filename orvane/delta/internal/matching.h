#pragma once

#include <cstdint>

#include "orvane/core/containers.h"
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

  /// Both return null for an element without a partner.
  Object* FindMaster(Object const* modified) const { return GetPair(byModified_, modified).master; }
  Object* FindModified(Object const* master) const { return GetPair(byMaster_, master).modified; }

  /// Returns false, and adds nothing, when `master` has a partner already.
  bool Add(Object* master, Object* modified);
  void Separate(Object const* modified);

  /// In the order in which they were added.
  std::size_t GetSize() const { return pairs_.size(); }
  Pair const& GetAt(std::size_t index) const { return pairs_[index]; }

 private:
  friend class PairWalk;

  /// A hash table that finds pairs by the address of one of their two objects.
  struct Index {
    Object* Pair::*side;
    VectorOf<std::uint32_t> slots = {};  // numbers of pairs from 1 on; 0 for a free slot
  };

  /// The slot where an object's pair is, or would be.
  std::size_t FindSlot(Index const& index, Object const* object) const;
  Pair GetPair(Index const& index, Object const* object) const;
  void Grow(Index& index) const;

  DequeOf<Pair> pairs_;
  Index byMaster_{&Pair::master};
  Index byModified_{&Pair::modified};
};

/// Finds partners during a walk through one of the trees. The next pair mostly follows the last one found.
class PairWalk {
 public:
  explicit PairWalk(Pairs const& pairs) : pairs_(pairs) {}

  /// Like the functions of `Pairs`. Each `PairWalk` serves only one of the two.
  Object* FindMaster(Object const* modified) { return Find(pairs_.byModified_, modified).master; }
  Object* FindModified(Object const* master) { return Find(pairs_.byMaster_, master).modified; }

 private:
  Pairs::Pair Find(Pairs::Index const& index, Object const* object);

  Pairs const& pairs_;
  // Two positions, since elements with labels were paired before the others.
  std::size_t next_[2] = {0, 0};
  int last_ = 0;
};

/// Pairs the elements of two trees: first those that share a label, wherever they lie. Then, below each pair,
/// it pairs the other children of the same kind in their order. Adds no pair when the two roots don't match.
/// With `hasNamedUserData`, user data is paired by its types and titles instead of its order.
void MatchTrees(Object* master, Object* modified, Labels& masterLabels, Pairs& pairs, bool hasNamedUserData);

}  // namespace orvane_api
