/*
 * Works out where an object stands by multiplying the contents of the `Transform` objects that
 * place it. Both public functions run inside `Steps::Run` and pick a helper by the kind of object.
 * The helpers find the `Transform` first, then read it, and a missing one counts as the identity.
 * In each product the outer place is on the left, so factors must not be swapped.
 */
#include "orvane/structure/internal/steps.h"
#include "orvane/structure/resolve.h"

namespace orvane_api {
namespace {

/// The `Transform` that places an object; null when it has none.
Object* FindTransform(Steps& steps, Object* object) {
  // An own sub-element wins: `transformRef` is looked at only when there is none. A reference that
  // is not set gives null, while one that leads to anything but a `Transform` is an error.
  Array<Object*> own;
  steps.Check(object->GetElementsByClass("Transform", own));
  steps.Require(own.GetSize() < 2, "pObject has more than one Transform sub-element.");
  if (own.GetSize() == 1) return own[0];
  Target const referred = steps.Resolve(object, u"transformRef");
  steps.Require(!referred.isFound || Is(referred.object, u"Transform"),
                "pObject does not have a valid Transform.");
  return referred.object;
}

/// The content of a `Transform`: the identity for null or an empty one.
Transf Read(Steps& steps, Object const* transform) {
  Transf content;
  if (transform) steps.Check(transform->GetContent(content));
  return content;
}

Transf GetPlace(Steps& steps, Object* object) { return Read(steps, FindTransform(steps, object)); }

Transf GetPlaceOfCompound(Steps& steps, Object* compound) {
  Object* const representation = compound->GetOwner();
  steps.Require(Is(representation, u"Representation"), "object does not have a parent Representation.");
  Object const* const outer = FindTransform(steps, representation);
  Object const* const inner = FindTransform(steps, compound);
  Transf const place = Read(steps, outer);
  return place * Read(steps, inner);
}

// The instances are ordered from the root down: a, b, c give A * B * C, and an empty array gives
// the identity.
Transf GetPlaceOfPath(Steps& steps, Array<Object*> const& instances) {
  Transf place;
  for (Object* const instance : instances) {
    steps.Require(IsKindOf(instance, u"Instance"), "instances does not contain an Instance.");
    place *= GetPlace(steps, instance);
  }
  return place;
}

/// Goes up from an occurrence to one that has its own `Transform` or no parent. A loop, as a document may
/// chain too many occurrences for recursion.
Transf GetPlaceOfOccurrence(Steps& steps, Object* occurrence) {
  // Holds the place of the first occurrence relative to the current one, so each level is
  // multiplied on from the left. If C has instance c, its parent B has instance b, and B's parent
  // A has a `Transform` T, the rounds give c, b * c and T * (b * c).
  Transf place;
  HashSetOf<Object const*> passed;
  while (occurrence) {
    // Without this check, a `parentRef` that leads back to a passed occurrence would keep the loop
    // going forever.
    steps.Require(passed.insert(occurrence).second, "The references form a loop.");
    // An own `Transform` stands for the whole way from the root, so neither the instances here nor
    // the parents are consulted.
    if (Object const* const own = FindTransform(steps, occurrence)) return Read(steps, own) * place;

    Array<Object*> instances;
    for (Target const& instance : steps.ResolveAll(occurrence, u"instanceRefs")) {
      steps.Require(IsKindOf(instance.object, u"Instance"),
                    "instanceRefs attribute of object does not reference an Instance.");
      instances.Add(instance.object);
    }
    // Without an instance the climb ends here, even if there is a `parentRef`.
    if (instances.GetSize() == 0) return place;
    place = GetPlaceOfPath(steps, instances) * place;
    if (instances.GetSize() > 1) return place;  // several instances are the whole path from the root

    Target const parent = steps.Resolve(occurrence, u"parentRef");
    steps.Require(!parent.isFound || IsKindOf(parent.object, u"Occurrence"),
                  "parentRef attribute of object does not reference an Occurrence.");
    occurrence = parent.object;
  }
  return place;
}

}  // namespace

Result ResolveTransform(Object* object, Transf& transform, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"object", object != nullptr}});
    // The result is assigned only once it is complete, so a later failure leaves this reset value.
    transform.Initialise();
    if (Is(object, u"CompoundRep")) {
      transform = GetPlaceOfCompound(steps, object);
    } else if (IsKindOf(object, u"Occurrence")) {
      transform = GetPlaceOfOccurrence(steps, object);
    } else if (Is(object, u"Representation") || IsKindOf(object, u"Instance")) {
      transform = GetPlace(steps, object);
    } else {
      steps.Fail("object", kWrongArgument);
    }
  });
}

Result ResolveTransform(Array<Object*> const& instances, Transf& transform, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    // An empty path is refused here, although the helper would give the identity for it.
    steps.CheckArguments({{"instances", instances.GetSize() > 0}});
    transform.Initialise();
    transform = GetPlaceOfPath(steps, instances);
  });
}

}  // namespace orvane_api
