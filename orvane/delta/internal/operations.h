#pragma once

#include "orvane/core/containers.h"
#include "orvane/delta/internal/reference_repair.h"
#include "orvane/delta/internal/references.h"

namespace orvane_api {

/// What the operations of a delta mean in the tree that it is applied to. They are found before any of them
/// changes something there.
struct Operations {
  /// An element that comes to lie below another one.
  struct Arrival {
    Object* element;
    Object* owner;  // null when a moved one has lost it
    String name;    // of the element there
    bool isNew;
    Object* replaced = nullptr;  // stays when the element is refused
  };
  struct Modification {
    orvane60::DeltaModify* modify;
    Object* element;
    VectorOf<Object*> valueTargets;
  };

  VectorOf<Arrival> arrivals;
  ElementSet deleted;   // the tops alone
  ElementSet replaced;  // of these, those that have a successor
  ElementSet moved;
  VectorOf<Modification> modifications;

  bool IsDeleted(Object* element) const;
  /// Whether an element of the target can still be there: a new one may not be able to replace it.
  bool CanStay(Object* element) const;
};

Operations FindOperations(Object* target, orvane60::ORVANEDelta& delta, ReferenceReader& references,
                          Result& result);

}  // namespace orvane_api
