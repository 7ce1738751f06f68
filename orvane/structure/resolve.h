#pragma once

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/core/transf.h"

/// Functions that find what applies to an object of a product structure: its own values, or those inherited
/// from its instance, its part and the levels above these. The returned objects belong to their documents.
namespace orvane_api {

class Configuration;
class Object;
class RepresentationsImpl;

/// Finds the property of a kind, like "Colour", that applies to an object. The first level that has one
/// counts: an occurrence, its instance, the revision view, the revision, the structure. Null when no level
/// has one; two at one level are an error.
///
/// The properties of a `RepresentationEntity` depend on `context`: an occurrence, an instance or the revision
/// view that owns the entity. Null stands for this view. For other objects `context` is ignored.
ORVANE_EXPORT Result ResolveProperty(Object* object, String const& name, Object* context, Object*& property,
                                     Configuration* configuration = nullptr);

/// Representations, each with its compounds that apply. This object only points to them: they belong to their
/// documents, so resolve them again after a document changes.
class ORVANE_EXPORT Representations {
 public:
  Representations();
  Representations(Representations const&) = delete;
  Representations& operator=(Representations const&) = delete;
  ~Representations();

  // Both replace the content of the array.
  Result GetRepresentations(Array<Object*>& representations) const;
  Result GetCompoundReps(Object* representation, Array<Object*>& compoundReps) const;

  RepresentationsImpl* GetImplementation() const { return impl_; }

 private:
  RepresentationsImpl* impl_;
};

/// Finds the representations of an occurrence, an instance or a product's revision view. The object's own
/// ones replace all inherited ones. But if some of them, or of their compounds, have a "baseRef", each of
/// these replaces only its base, and the others don't count.
ORVANE_EXPORT Result ResolveRepresentations(Object* object, Representations& reps,
                                            Configuration* configuration = nullptr);

/// Computes the transform of an occurrence, an instance, a representation or one of its compounds. If an
/// occurrence has its own `Transform`, nothing else counts. Otherwise the transforms of the instances on its
/// path are combined; that of its parent counts only if this path has a single instance.
ORVANE_EXPORT Result ResolveTransform(Object* object, Transf& transform,
                                      Configuration* configuration = nullptr);
/// The combined transform of a path of instances, the outermost first.
ORVANE_EXPORT Result ResolveTransform(Array<Object*> const& instances, Transf& transform,
                                      Configuration* configuration = nullptr);

}  // namespace orvane_api
