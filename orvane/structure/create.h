#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

/// Functions that make the parts of a product structure, and tie them together, with one call each.
///
/// Wrong arguments are reported with the code 19 and their names; the call then does nothing. Otherwise the
/// first step that fails ends the call, and what is attached by then stays. New objects belong to their
/// owners in the document. Options are read only from the given configuration, never from the active one.
namespace orvane_api {

class Configuration;
class Object;

/// Makes a `ProductRevisionView` of a product's revision, and also the product and the revision unless the
/// document, or one that it refers to, already has them.
///
/// The view lies in the document or, with the option "API/create_product/use_instance_graph", in the first
/// instance graph of its first `ProductDef`, as one of the roots. When it can't be placed it is deleted, and
/// the output is null.
///
/// Objects of derived classes, like `RealisedProductRevision`, are refused: add a `ProductRevisionView` to
/// the instance graph yourself, call its `SetRevisionURI`, and make it a root by `AddRootRef`.
///
/// Making a product by its id takes the same time however many there are. But when the document refers to
/// others, each call searches all of them: programs that make thousands there keep the `ProductRevision`
/// objects and pass these.
ORVANE_EXPORT Result CreateProduct(Object* document, String const& productId, String const& revision,
                                   Object*& productRevisionView, Configuration* configuration = nullptr);
ORVANE_EXPORT Result CreateProduct(Object* product, String const& revision, Object*& productRevisionView,
                                   Configuration* configuration = nullptr);
ORVANE_EXPORT Result CreateProduct(Object* productRevision, Object*& productRevisionView,
                                   Configuration* configuration = nullptr);

/// The same for structures of every kind: "Product", "Plant", "Process", "Connection", "Drawing", and any
/// other class derived from `Structure` whose revision and view classes start with its name. The id of a
/// product is its "productId", that of any other structure its "catalogueId".
///
/// With the option "API/create_structure/use_instance_graph" the view lies in an instance graph: that of the
/// first `PlantDef` or `ProcessDef` for plants and processes, else that of the first `ProductDef`.
ORVANE_EXPORT Result CreateStructure(Object* document, String const& subClass, String const& structureId,
                                     String const& revision, Object*& revisionView,
                                     Configuration* configuration = nullptr);
ORVANE_EXPORT Result CreateStructure(Object* structure, String const& revision, Object*& revisionView,
                                     Configuration* configuration = nullptr);
ORVANE_EXPORT Result CreateStructure(Object* structureRevision, Object*& revisionView,
                                     Configuration* configuration = nullptr);

/// Puts a part into an assembly: makes an instance that places the part's view, and lists the instance in the
/// assembly's view. The instance gets the same owner as the part's view, and this view is no longer a root of
/// its instance graph. Both views must be in one document. After a failure there is no instance, and the
/// output is null.
/// Give the instance a quantity or a `Transform`: a valid one doesn't have both.
///
/// For a part of another document, add a `ProductInstance` to the assembly's own instance graph, set its part
/// by `SetPartURI`, and list it by the assembly's `AddInstanceRef`.
///
/// To exchange the part, call the instance's `SetPartURI`. To remove it, take the instance out of the
/// assembly by `RemoveInstanceRef`, then delete the instance. In a valid document, the "rootRefs" of an
/// instance graph list exactly the views that no instance there places. So delete a part that lost its last
/// instance, or make it a root by `AddRootRef`; take a part that got its first instance out of the roots by
/// `RemoveRootRef`.
ORVANE_EXPORT Result CreateStructureInstance(Object* structureRevisionView, Object* assyStructureRevisionView,
                                             Object*& instance, Configuration* configuration = nullptr);

/// Makes an arrangement of a product: a `ProductView`, with one occurrence for the product, that lies in the
/// product's `ProductDef` or document. After a failure, `productView` may be an object without an owner,
/// which the caller must delete.
ORVANE_EXPORT Result CreateArrangement(String const& name, Object* productRevisionView, Object*& productView,
                                       Configuration* configuration = nullptr);

/// Sets which arrangement of a sub-assembly the assembly's arrangement uses for `instance`, which places the
/// sub-assembly. Returns the `occurrence` that stores this choice; the first call for an instance makes it.
/// After a failure it may have no owner, like `productView` above.
ORVANE_EXPORT Result SetInstanceArrangement(Object* assyArrangement, Object* instance,
                                            Object* subAssyArrangement, Object*& occurrence,
                                            Configuration* configuration = nullptr);

/// Puts an annotation into a structure: makes an `Ann3DInstance` for it and its display. `owner` is the
/// revision view that lists the instance, or an `Ann3DInstanceGroup` that owns it. Either `ann3D` or
/// `ann3DDisplay` may be null, and is made then. After a failure `ann3DInstance` may have no owner, as above.
///
/// With the option "API/create_pmi/use_ann3d_instance_group" and a view as `owner`, the instance lies in a
/// new group, and the view lists the group instead.
ORVANE_EXPORT Result CreatePMI(Object*& ann3D, Object*& ann3DDisplay, Object* owner, Object*& ann3DInstance,
                               Configuration* configuration = nullptr);
/// Makes the annotation, of a class like "Note", and its display as well.
ORVANE_EXPORT Result CreatePMI(String const& subClass, Object* owner, Object*& ann3DInstance,
                               Configuration* configuration = nullptr);

}  // namespace orvane_api
