#pragma once

#include "orvane/core/containers.h"
#include "orvane/delta/internal/reference_repair.h"
#include "orvane/delta/internal/references.h"

namespace orvane_api {

/// The elements of the target tree that a delta's operations refer to. All are found before any operation
/// changes the tree.
struct Operations {
  /// A new or moved element, which an operation attaches to an owner.
  struct Arrival {
    Object* element;
    Object* owner;  // null when the new owner of a moved element isn't found
    String name;    // of the element below `owner`
    bool isNew;
    Object* replaced = nullptr;  // the element that this one replaces; it stays when this one is refused
  };
  struct Modification {
    orvane60::DeltaModify* modify;
    Object* element;
    VectorOf<Object*> valueTargets;
  };

  VectorOf<Arrival> arrivals;
  ElementSet deleted;   // only the elements that operations name, not their descendants
  ElementSet replaced;  // those of `deleted` that a new element replaces
  ElementSet moved;
  VectorOf<Modification> modifications;

  bool IsDeleted(Object* element) const;
  /// Whether an element of the target can stay in it: a replaced one does if the new one is refused.
  bool CanStay(Object* element) const;
};

Operations FindOperations(Object* target, orvane60::ORVANEDelta& delta, ReferenceReader& references,
                          Result& result);

}  // namespace orvane_api
