/*
 * Remembers where elements lay before they were detached, and can put them back there. `TakeOut`
 * records a place, `Return` restores one element together with the moved ones that block it, and
 * `ReturnAll` does this for those still without an owner. An entry stays in the map after a
 * return, but its `owner` is null then.
 */
#include "orvane/delta/internal/former_places.h"

#include <new>
#include <utility>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/trees/ownership.h"

namespace orvane_api {

void FormerPlaces::TakeOut(Object* element) {
  if (!element->GetOwner()) return;
  // An entry left from an earlier return is overwritten; one that still has its owner is kept, as
  // it holds the first place.
  if (!Has(element)) places_.insert_or_assign(element, Place(element));
  loose_.TakeOut(element);
}

void FormerPlaces::Return(Object* element, Result& result) {
  loose_.TakeOut(element);
  // Elements that wait for a blocking one to go back first. If B blocks A and C blocks B, then C
  // returns, then B, then A, and each is checked again before it does.
  VectorOf<Object*> waiting;
  while (element) {
    Place& place = places_.at(element);
    if (Object* const other = FindInTheWay(place, element)) {
      result.Merge(HasNoPlaceFor(other, place.owner));
      loose_.TakeOut(other);
      if (Has(other)) waiting.push_back(std::exchange(element, other));
      continue;
    }
    place.Take(element);
    place.owner = nullptr;
    element = waiting.empty() ? nullptr : waiting.back();
    if (element) waiting.pop_back();
  }
}

void FormerPlaces::ReturnAll() noexcept {
  for (auto const& [element, place] : places_) {
    // An element that has an owner by now keeps its new place.
    if (element->GetOwner() || !place.owner) continue;
    try {
      Result ignored;
      Return(element, ignored);
    } catch (std::bad_alloc const&) {
    }
  }
}

/// The element that blocks the way back: it was moved below `element` and has the former owner in it, or it
/// has taken the only place there. Null when nothing does.
Object* FormerPlaces::FindInTheWay(Place const& place, Object* element) const {
  // The former owner now lies inside the element, so putting it back would close a circle. The
  // nearest recorded element on the way up is what carried the owner there.
  if (place.owner->GetRoot() == element) {
    Object* carrier = place.owner;
    while (!Has(carrier)) carrier = carrier->GetOwner();
    return carrier;
  }
  if (place.field->GetValueForm() != ValueForm::kElement) return nullptr;
  ObjectAccessGuard const owner(place.owner);
  FieldData const* const value = owner->FindValue(place.field);
  return value && value->HoldsElements() ? value->GetElements().GetFirst() : nullptr;
}

}  // namespace orvane_api
