#pragma once

#include <array>
#include <unordered_map>
#include <vector>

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
  kCount,
};

/// Who refers to an object.
class Referrers {
 public:
  /// Notes what an object refers to. All must have come before the first question.
  void Add(Object* object);
  void Complete();

  /// Calls the function for each object that refers to the target, in the order in which they came. One that
  /// names the target twice may come twice.
  template <class Function>
  void ForEach(ReferringField field, Object const* target, Function function) const {
    auto const& references = references_[static_cast<std::size_t>(field)];
    auto reference = std::ranges::lower_bound(references, target, {}, &Reference::target);
    for (; reference != references.end() && reference->target == target; ++reference)
      function(reference->referrer);
  }
  ObjectSet Find(ReferringField field, ObjectSet const& targets) const;
  ObjectSet Find(ReferringField field, Object* target) const { return Find(field, ObjectSet(target)); }

 private:
  struct Reference {
    Object const* target;
    Object* referrer;
  };

  ReferringField Identify(orvane_api::FieldDescriptor* field);

  std::array<std::vector<Reference>, static_cast<std::size_t>(ReferringField::kCount)> references_;
  std::unordered_map<orvane_api::FieldDescriptor*, ReferringField>
      fields_;  // `kCount` for those never asked for
};

}  // namespace orvane60::validation
