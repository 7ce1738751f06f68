#pragma once

#include <array>
#include <span>

#include "orvane/validation/internal/object_set.h"

namespace orvane60::validation {

/// The reference fields whose referrers rules need: of revision views, unless the name says otherwise.
enum class ReferringField {
  kInstances,
  kGdeInstances,
  kConnectionInstances,
  kSignalInstances,
  kRouteInstances,
  kLocationInstances,
  kStructureView,
  kRevision,
  kThreadOfInstance,
  kChildrenOfPath,
  kMasterOfRevision,
  kChildrenOfOccurrence,
  kPathsOfOccurrence,
  kCount,
};

/// A reference from one object to another.
struct Reference {
  Object const* target;
  Object* referrer;
  friend bool operator==(Reference const&, Reference const&) = default;
};

/// Finds the objects that refer to an object.
class Referrers {
 public:
  /// Adds the references of an object. Call `Complete` after the last one, and before the first query.
  void Add(Object* object);
  void Complete();

  /// One reference for each object that refers to the target, in the order in which they were added.
  std::span<Reference const> Get(ReferringField field, Object const* target) const;
  ObjectSet Find(ReferringField field, ObjectSet const& targets) const;
  ObjectSet Find(ReferringField field, Object* target) const { return Find(field, ObjectSet(target)); }

 private:
  ReferringField Identify(orvane_api::FieldDescriptor* field);

  std::array<VectorOf<Reference>, static_cast<std::size_t>(ReferringField::kCount)> references_;
  HashMapOf<orvane_api::FieldDescriptor*, ReferringField> fields_;  // `kCount` for fields that no rule needs
};

}  // namespace orvane60::validation
