#pragma once

#include <cstdint>

#include "orvane/core/containers.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// The occurrence that a path of instances will have.
struct PlannedOccurrence {
  static constexpr std::uint32_t kNone = UINT32_MAX;

  Object* instance;      // the last of its path; null for a revision view at the top
  Object* view;          // that it stands for
  std::uint32_t parent;  // its index, kNone at the top
  std::uint32_t end;     // the index behind all below it
  bool isBelowInstance;  // that stands at the top: no conditions or overrides are for these
  bool isLeftOut;
  Object* override;  // the occurrence whose values it takes over; null for none
};

/// Occurrences before those below them.
using OccurrenceTree = VectorOf<PlannedOccurrence>;

VectorOf<Object*> GetPath(OccurrenceTree const& tree, std::uint32_t index);

// Both throw `Exception` for what they can't make out.

/// Leaves out what the conditions of the instances exclude, with all below it.
void ApplyConditions(OccurrenceTree& tree);
/// Finds the occurrences that the revision views hold for others. Those of the lowest view count.
void FindOverrides(OccurrenceTree& tree);

/// Gives an occurrence without an owner the values that another one has of its own, with copies of its
/// children.
void TakeOverValues(Object* occurrence, Object const* override);

}  // namespace orvane_api
