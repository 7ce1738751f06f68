#pragma once

#include <cstdint>

#include "orvane/core/containers.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// The occurrence that a path of instances will have.
struct PlannedOccurrence {
  static constexpr std::uint32_t kNone = UINT32_MAX;

  Object* instance;       // the last of its path; null for a revision view at the top
  Object* view;           // the revision view that the occurrence stands for
  std::uint32_t parent;   // its index, kNone at the top
  std::uint32_t end;      // the index after the last one below it
  bool startsAtInstance;  // its path begins with an instance: conditions and overrides don't apply
  bool isLeftOut;
  Object* override;  // the occurrence whose values it takes over; null for none
};

/// Each occurrence comes before those below it.
using OccurrenceTree = VectorOf<PlannedOccurrence>;

VectorOf<Object*> GetPath(OccurrenceTree const& tree, std::uint32_t index);

// Both throw `Exception` when a condition or an override has wrong references.

/// Marks the occurrences that conditions exclude, and all below them, as left out.
void ApplyConditions(OccurrenceTree& tree);
/// Finds the overrides that revision views hold. For one occurrence, that of the lowest view counts.
void FindOverrides(OccurrenceTree& tree);

/// Copies the values and children that `override` itself has to an occurrence without an owner.
void TakeOverValues(Object* occurrence, Object const* override);

}  // namespace orvane_api
