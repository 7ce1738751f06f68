/*
 * Turns forward references into a lookup by target. Adding an object files a target and referrer
 * pair under each field that rules ask about; completing sorts every list by target and removes
 * repeats; queries then find a target's range by binary search. That is why the order of calls
 * matters: a search in a list that is not yet sorted returns a wrong range.
 */
#include "orvane/validation/internal/referrers.h"

#include <algorithm>

#include "orvane/schema60/main.h"

namespace orvane60::validation {
namespace {

constexpr std::size_t kFields = static_cast<std::size_t>(ReferringField::kCount);

/// In the order of `ReferringField`.
struct {
  // Bound to the class variable itself, so `Identify` reads the value at the time of the call, not
  // at the time the table is built.
  short const& classValue;
  Step name;
} const kReferringFields[kFields] = {
    {orvaneClassStructureRevisionView, u"instanceRefs"},
    {orvaneClassStructureRevisionView, u"gdeInstanceRefs"},
    {orvaneClassStructureRevisionView, u"connectionInstanceRefs"},
    {orvaneClassStructureRevisionView, u"signalInstanceRefs"},
    {orvaneClassStructureRevisionView, u"routeInstanceRefs"},
    {orvaneClassStructureRevisionView, u"locationInstanceRefs"},
    {orvaneClassStructureRevisionView, u"structureViewRef"},
    {orvaneClassStructureRevisionView, u"revisionRef"},
    {orvaneClassInstance, u"instanceThreadRef"},
    {orvaneClassInstancePath, u"childRefs"},
    {orvaneClassStructureRevision, u"masterRef"},
    {orvane_api::orvaneClassObject, u"occurrenceRefs"},
    {orvane_api::orvaneClassObject, u"instancePathRefs"},
};

}  // namespace

ReferringField Referrers::Identify(orvane_api::FieldDescriptor* field) {
  // Storing `kCount` first also remembers fields that match no row, so the table is searched once
  // per descriptor.
  auto const [known, isNew] = fields_.try_emplace(field, ReferringField::kCount);
  if (!isNew || !field->GetOwner()) return known->second;
  for (std::size_t i = 0; i < kFields; ++i) {
    auto const& [classValue, name] = kReferringFields[i];
    // The name alone is not enough: a `masterRef` whose owner fails the class test stays `kCount`.
    // The names in the table are all different, so at most one row matches.
    if (field->GetName().View() == name && field->GetOwner()->IsSubClass(classValue))
      known->second = static_cast<ReferringField>(i);
  }
  return known->second;
}

void Referrers::Add(Object* object) {
  ObjectAccessGuard const store(object);
  for (FieldData const& value : store->GetValues()) {
    if (!value.HoldsIds() && !value.HoldsURIs()) continue;
    ReferringField const field = Identify(value.GetField());
    if (field == ReferringField::kCount) continue;
    ForEachReached(object, value.GetField()->GetName().View(), [&](Object* target) {
      references_[static_cast<std::size_t>(field)].push_back({target, object});
    });
  }
}

void Referrers::Complete() {
  for (auto& references : references_) {
    // Sorting by target alone keeps equal targets in the order of addition. An object that lists
    // one target twice leaves two equal neighbours, which `unique` reduces to one.
    std::ranges::stable_sort(references, {}, &Reference::target);
    references.erase(std::unique(references.begin(), references.end()), references.end());
  }
}

std::span<Reference const> Referrers::Get(ReferringField field, Object const* target) const {
  auto const& references = references_[static_cast<std::size_t>(field)];
  // For a target without referrers both bounds meet, and the span is empty.
  auto const first = std::ranges::lower_bound(references, target, {}, &Reference::target);
  auto const end = std::ranges::upper_bound(first, references.end(), target, {}, &Reference::target);
  return {first, end};
}

ObjectSet Referrers::Find(ReferringField field, ObjectSet const& targets) const {
  ObjectSet referrers;
  for (Object const* target : targets) {
    for (Reference const& reference : Get(field, target)) referrers.Add(reference.referrer);
  }
  return referrers;
}

}  // namespace orvane60::validation
