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

/// The part of a list of neighbours to which a step leads from one node.
struct SomeNeighbours {
  std::size_t GetSize() const;
  /// Returns false when `visit` stopped it.
  bool VisitAll(Visit visit) const;

  /// Keeps only those at the given positions.
  void Select(Positions const& positions, bool countsBackwards);
  /// Keeps only those that are also among `others`.
  void Intersect(Neighbours const& others);

  VectorOf<std::span<Neighbour const>> pieces;
};

}  // namespace orvane_xpath
