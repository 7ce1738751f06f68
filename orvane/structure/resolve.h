#pragma once

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/core/transf.h"

/// What holds for an object of a product structure: its own, or what it takes over from the instance, the
/// part and the other levels that it rests on. The objects answered belong to their documents.
namespace orvane_api {

class Configuration;
class Object;
class RepresentationsImpl;

/// Finds the one property of a kind, like "Colour", that holds for an object: that of an occurrence before
/// that of its instance, then those of the revision view, the revision and the structure. Null when no level
/// has one; two at one level are an error.
///
/// What a `RepresentationEntity` has depends on where it is seen: the context is an occurrence, an instance
/// or the revision view that holds it, which null stands for. For other objects the context doesn't matter.
ORVANE_EXPORT Result ResolveProperty(Object* object, String const& name, Object* context, Object*& property,
                                     Configuration* configuration = nullptr);

/// Representations, and the compounds that count of each. They belong to their documents, and aren't known to
/// this object any more when these change.
class ORVANE_EXPORT Representations {
 public:
  Representations();
  Representations(Representations const&) = delete;
  Representations& operator=(Representations const&) = delete;
  ~Representations();

  // Both replace what the array holds.
  Result GetRepresentations(Array<Object*>& representations) const;
  Result GetCompoundReps(Object* representation, Array<Object*>& compoundReps) const;

  RepresentationsImpl* GetImplementation() const { return impl_; }

 private:
  RepresentationsImpl* impl_;
};

/// Finds the representations of an occurrence, an instance or a product's revision view. Those of an instance
/// replace what it takes over from its part, as a whole or, where they name it as their base, one by one.
ORVANE_EXPORT Result ResolveRepresentations(Object* object, Representations& reps,
                                            Configuration* configuration = nullptr);

/// Finds the place of an occurrence, an instance, a representation or a compound of one. An occurrence
/// without a transform of its own has that of its parent with that of its instance.
ORVANE_EXPORT Result ResolveTransform(Object* object, Transf& transform,
                                      Configuration* configuration = nullptr);
/// The place to which a path of instances leads, the outermost first.
ORVANE_EXPORT Result ResolveTransform(Array<Object*> const& instances, Transf& transform,
                                      Configuration* configuration = nullptr);

}  // namespace orvane_api
