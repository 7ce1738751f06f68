#pragma once

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/carried_elements.h"

namespace orvane_api {

/// Where elements of a document lay before operations took them out: what finds no new place goes back.
class FormerPlaces {
 public:
  explicit FormerPlaces(LooseElements& loose) : loose_(loose) {}

  /// Takes an element out of its owner. Only the first time counts.
  void TakeOut(Object* element);
  /// Whether it was taken out, and didn't go back.
  bool Has(Object* element) const {
    auto const place = places_.find(element);
    return place != places_.end() && place->second.owner;
  }
  /// Puts an element back. What has come in its way since then goes back first; new elements get loose.
  void Return(Object* element, Result& result);
  /// Puts all elements back that have no owner, as far as there is memory.
  void ReturnAll() noexcept;

 private:
  Object* FindInTheWay(Place const& place, Object* element) const;

  LooseElements& loose_;
  HashMapOf<Object*, Place> places_;  // without an owner once the element went back
};

}  // namespace orvane_api
