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

  /// Each answers null for an element without a partner.
  Object* FindMaster(Object const* modified) const { return GetPair(byModified_, modified).master; }
  Object* FindModified(Object const* master) const { return GetPair(byMaster_, master).modified; }

  /// Answers false, and adds nothing, when the first has a partner already.
  bool Add(Object* master, Object* modified);
  void Separate(Object const* modified);

  /// In the order in which they were added.
  std::size_t GetSize() const { return pairs_.size(); }
  Pair const& GetAt(std::size_t index) const { return pairs_[index]; }

 private:
  friend class PairWalk;

  /// Finds the pairs by one of their two objects, whose address chooses the place.
  struct Index {
    Object* Pair::*side;
    VectorOf<std::uint32_t> places = {};  // numbers of pairs from 1 on
  };

  /// The place where an object's pair is, or would be.
  std::size_t FindPlace(Index const& index, Object const* object) const;
  Pair GetPair(Index const& index, Object const* object) const;
  void Grow(Index& index) const;

  DequeOf<Pair> pairs_;
  Index byMaster_{&Pair::master};
  Index byModified_{&Pair::modified};
};

/// Finds partners in the course of a walk through one of the trees: they are mostly beside those found last.
class PairWalk {
 public:
  explicit PairWalk(Pairs const& pairs) : pairs_(pairs) {}

  /// As `Pairs` answers them. One walk is for one of the two.
  Object* FindMaster(Object const* modified) { return Find(pairs_.byModified_, modified).master; }
  Object* FindModified(Object const* master) { return Find(pairs_.byMaster_, master).modified; }

 private:
  Pairs::Pair Find(Pairs::Index const& index, Object const* object);

  Pairs const& pairs_;
  // Labelled elements and others were paired separately, so each has a place of its own.
  std::size_t next_[2] = {0, 0};
  int last_ = 0;
};

/// Pairs the elements of two trees: first those that their labels name, wherever they lie. The others pair
/// below each pair, the first of a kind with the first, the second with the second. No pair is added when the
/// two trees themselves don't match. User data can go by its types and titles instead of its places.
void MatchTrees(Object* master, Object* modified, Labels& masterLabels, Pairs& pairs, bool hasNamedUserData);

}  // namespace orvane_api
