/*
 * Walks a tree of objects without recursion, by a stack of places, each of them an object, one of
 * its fields and a position in that field. `Enter` pushes a place for each field to follow; `Next`
 * takes an object from the top place and drops places that are used up. A caller that enters each
 * object it gets thus goes depth first.
 */
#include "orvane/model/internal/objects/tree_walker.h"

#include <algorithm>

#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

namespace {

bool HoldsReferences(FieldData const& value) {
  return value.HasValue() &&
         (value.GetValueForm() == ValueForm::kUri || value.GetValueForm() == ValueForm::kUris);
}

bool LeadsAway(FieldData const& value, Object const* owner) {
  return std::ranges::any_of(value.GetURIs(), [&](ExternalRep const* uri) {
    // Without an owner there are no siblings, so one reference that resolves is enough. Unresolved
    // ones don't count.
    Object const* const target = uri->GetObject();
    return target && (!owner || ObjectAccessGuard(target)->GetOwner() != owner);
  });
}

Object* GetNext(FieldData const& value, std::uint32_t& next) {
  if (value.HoldsElements()) return value.GetElements().Next(next);
  if (!HoldsReferences(value)) return nullptr;
  auto references = value.GetURIs();
  while (next < references.size()) {
    if (Object* target = references[next++]->GetObject()) return target;
  }
  return nullptr;
}

}  // namespace

void TreeWalker::Enter(Object* object) {
  ObjectAccessGuard store(object);
  std::size_t first = places_.size();
  for (FieldData const& value : store->GetValues()) {
    bool const isFollowed = targets_ != Targets::kNone && HoldsReferences(value) &&
                            (targets_ == Targets::kAll || LeadsAway(value, store->GetOwner()));
    if (value.HoldsElements() || isFollowed) places_.push_back({object, value.GetField(), 0});
  }
  if (places_.size() - first < 2) return;

  // `Next` starts with the last place, so the order is reversed.
  ClassDescriptorImpl* objectClass = store->GetClass();
  if (!objectClass) return;
  auto const& fields = objectClass->GetAllFields();
  // A field outside the list ranks behind all others. With the fields A, B, C and values in A and
  // C, the ranks 0 and 2 put A on top of the stack, so its children come first.
  auto getRank = [&](Place const& place) { return std::find(fields.begin(), fields.end(), place.field); };
  std::sort(places_.begin() + first, places_.end(),
            [&](Place const& a, Place const& b) { return getRank(a) > getRank(b); });
}

Object* TreeWalker::Next() {
  while (!places_.empty()) {
    Place& place = places_.back();
    ObjectAccessGuard holder(place.holder);
    // Looked up afresh on each step: a pointer to the value, kept from an earlier step, might no
    // longer be valid.
    FieldData const* value = holder->FindValue(place.field);
    if (Object* next = value ? GetNext(*value, place.next) : nullptr) return next;
    places_.pop_back();
  }
  return nullptr;
}

bool TreeWalker::IsReferenceTarget() const { return !GetField()->IsElement(); }

}  // namespace orvane_api
