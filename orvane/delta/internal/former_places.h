#pragma once

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/carried_elements.h"

namespace orvane_api {

/// The places of elements before operations detached them. An element without a new place goes back.
class FormerPlaces {
 public:
  explicit FormerPlaces(LooseElements& loose) : loose_(loose) {}

  /// Detaches an element from its owner. If that happens several times, only the first place is remembered.
  void TakeOut(Object* element);
  /// Whether the element was taken out, and hasn't gone back.
  bool Has(Object* element) const {
    auto const place = places_.find(element);
    return place != places_.end() && place->second.owner;
  }
  /// Puts an element back. If a moved one has taken its place, that goes back first; a new one is detached.
  void Return(Object* element, Result& result);
  /// Puts all elements back that have no owner, as far as there is memory.
  void ReturnAll() noexcept;

 private:
  Object* FindInTheWay(Place const& place, Object* element) const;

  LooseElements& loose_;
  HashMapOf<Object*, Place> places_;  // `owner` is null once the element is back
};

}  // namespace orvane_api
