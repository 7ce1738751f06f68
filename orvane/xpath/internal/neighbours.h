#pragma once

#include <cstddef>
#include <span>

#include "orvane/xpath/internal/expression.h"
#include "orvane/xpath/internal/node.h"
#include "orvane/xpath/internal/tree.h"

namespace orvane_xpath {

/// A node that lies before or behind others.
struct Neighbour {
  Node node;
  Extent extent;  ///< Among its siblings, or in the document.
};
/// In the order of the document.
using Neighbours = VectorOf<Neighbour>;

/// The part of some neighbours to which a step leads from one node.
struct SomeNeighbours {
  std::size_t GetSize() const;
  /// Answers false when it was stopped.
  bool VisitAll(Visit visit) const;

  /// Leaves those at the given positions.
  void Select(Positions const& positions, bool countsBackwards);
  /// Leaves those that are among others, too.
  void Intersect(Neighbours const& others);

  VectorOf<std::span<Neighbour const>> pieces;
};

}  // namespace orvane_xpath
