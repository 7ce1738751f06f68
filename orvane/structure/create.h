#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

/// Functions that make the parts of a product structure, and tie them together, with one call each.
///
/// Of wrong arguments each is reported with the code 19 and its name; the call does nothing then. Afterwards
/// the first step that fails ends a call: what it has attached by then stays. New objects belong to their
/// owners in the document. Options are read from the given configuration alone, never from the active one.
namespace orvane_api {

class Configuration;
class Object;

/// Makes a `ProductRevisionView` of a product's revision. The product and its revision are made unless the
/// document, or one that it refers to, has them.
///
/// The view lies in the document or, with the option "API/create_product/use_instance_graph", in the first
/// instance graph of its first `ProductDef`, as one of the roots. When it can't be placed it is deleted, and
/// the output is null.
///
/// Any number of products can be made by their ids, at the same cost for each. Only in a document that refers
/// to others does each call search them all: there, programs that make thousands keep the `ProductRevision`
/// objects and start from these.
ORVANE_EXPORT Result CreateProduct(Object* document, String const& productId, String const& revision,
                                   Object*& productRevisionView, Configuration* configuration = nullptr);
ORVANE_EXPORT Result CreateProduct(Object* product, String const& revision, Object*& productRevisionView,
                                   Configuration* configuration = nullptr);
ORVANE_EXPORT Result CreateProduct(Object* productRevision, Object*& productRevisionView,
                                   Configuration* configuration = nullptr);

/// The same for structures of every kind: "Product", "Plant", "Process", "Connection", "Drawing", and any
/// other class derived from `Structure` whose revisions and views have its name in front. Only a product's id
/// is its "productId"; the others have a "catalogueId".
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

/// Puts a part into an assembly: makes an instance that places the part's view, and lists it in the view of
/// the assembly. It lies beside the part's view, which is no longer a root of its instance graph. Both views
/// must be in one document. When the call fails there is no instance, and the output is null. Give it a
/// quantity, or a `Transform` that says where the part is: a valid instance doesn't have both.
///
/// For a part of another document, add a `ProductInstance` to the assembly's own instance graph, have it lead
/// to the part by `SetPartURI`, and list it by the assembly's `AddInstanceRef`.
///
/// To exchange a part, give the instance another one by `SetPartURI`. To remove it, take the instance out of
/// the assembly by `RemoveInstanceRef`, and then delete it. The document is valid as long as the "rootRefs"
/// of its instance graph name all views that nothing there places, and no others: so a part that lost its
/// last instance is deleted or becomes a root by `AddRootRef`, and one that got its first goes by
/// `RemoveRootRef`.
ORVANE_EXPORT Result CreateStructureInstance(Object* structureRevisionView, Object* assyStructureRevisionView,
                                             Object*& instance, Configuration* configuration = nullptr);

/// Makes an arrangement of a product: a `ProductView`, with one occurrence for the product, that lies in the
/// product's `ProductDef` or document. After a failure, `productView` may be an object without an owner,
/// which is the caller's to delete.
ORVANE_EXPORT Result CreateArrangement(String const& name, Object* productRevisionView, Object*& productView,
                                       Configuration* configuration = nullptr);

/// Says which arrangement of a sub-assembly an arrangement of its assembly uses, for the instance that places
/// the sub-assembly there. Answers the occurrence that says so, which is made on the first call for the
/// instance. After a failure it may have no owner, like the view above.
ORVANE_EXPORT Result SetInstanceArrangement(Object* assyArrangement, Object* instance,
                                            Object* subAssyArrangement, Object*& occurrence,
                                            Configuration* configuration = nullptr);

/// Puts an annotation into a structure: makes an `Ann3DInstance` for it and its display. The owner is the
/// revision view that lists the instance, or an `Ann3DInstanceGroup` that holds it. Of the annotation and its
/// display one may be null, and is made. After a failure `ann3DInstance` may have no owner, as above.
///
/// With the option "API/create_pmi/use_ann3d_instance_group", each instance of a view lies in a new group,
/// which the view lists in its place.
ORVANE_EXPORT Result CreatePMI(Object*& ann3D, Object*& ann3DDisplay, Object* owner, Object*& ann3DInstance,
                               Configuration* configuration = nullptr);
/// Makes the annotation, of a class like "Note", and its display as well.
ORVANE_EXPORT Result CreatePMI(String const& subClass, Object* owner, Object*& ann3DInstance,
                               Configuration* configuration = nullptr);

}  // namespace orvane_api
