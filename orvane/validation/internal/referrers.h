#pragma once

#include <array>
#include <span>

#include "orvane/validation/internal/object_set.h"

namespace orvane60::validation {

/// The fields about which rules ask who refers to an object through them. Of a view, if nothing else is said.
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

/// That one object refers to another.
struct Reference {
  Object const* target;
  Object* referrer;
  friend bool operator==(Reference const&, Reference const&) = default;
};

/// Who refers to an object.
class Referrers {
 public:
  /// Notes what an object refers to. All must have come before the first question.
  void Add(Object* object);
  void Complete();

  /// One for each object that refers to the target, in the order in which they came.
  std::span<Reference const> Get(ReferringField field, Object const* target) const;
  ObjectSet Find(ReferringField field, ObjectSet const& targets) const;
  ObjectSet Find(ReferringField field, Object* target) const { return Find(field, ObjectSet(target)); }

 private:
  ReferringField Identify(orvane_api::FieldDescriptor* field);

  std::array<VectorOf<Reference>, static_cast<std::size_t>(ReferringField::kCount)> references_;
  HashMapOf<orvane_api::FieldDescriptor*, ReferringField> fields_;  // `kCount` for those never asked for
};

}  // namespace orvane60::validation
