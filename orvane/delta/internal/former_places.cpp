#include "orvane/delta/internal/former_places.h"

#include <vector>

#include "orvane/delta/internal/carried_elements.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/trees/children.h"

namespace orvane_api {

void FormerPlaces::TakeOut(Object* element) {
  Object* const owner = element->GetOwner();
  if (!owner) return;
  places_.try_emplace(
      element, Place{owner, FindFieldOf(owner, element), ObjectAccessGuard(element)->GetElementName()});
  element->SetOwner(nullptr);
}

void FormerPlaces::Return(Object* element, Result& result) {
  std::vector<Object*> leaving = {element};
  while (!leaving.empty()) {
    Object* const next = leaving.back();
    Place const place = places_.at(next);
    if (Object* const other = FindInTheWay(place, next)) {
      bool const isNew = !Has(other);
      if (isNew) result.Merge(DoesNotTake(place.owner, other));
      other->SetOwner(nullptr);
      isNew ? loose_.Add(other) : leaving.push_back(other);
      continue;
    }
    AttachAsItIs(next, place.owner, place.field);
    ObjectAccessGuard(next)->SetElementName(place.name);
    places_.erase(next);
    leaving.pop_back();
  }
}

/// What was moved to a place below the element together with its former owner, or has come into the only
/// place there. Null when nothing has.
Object* FormerPlaces::FindInTheWay(Place const& place, Object* element) const {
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
