#pragma once

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"

/// Questions about product structures. Wrong arguments are reported with the code 19 and their names. The
/// returned objects belong to their documents.
///
/// `GetPMI` and `IsAssembly` read one view; all others search the whole document on each call. To ask the
/// same about many objects, follow all references once instead and keep the results: "instanceRefs" lead from
/// a view to its instances, "partRef" leads from an instance to its part.
namespace orvane_api {

class Configuration;
class Object;

// Each of these replaces the content of the array, but leaves it unchanged after a failure.

/// The revisions of a structure.
ORVANE_EXPORT Result GetRevisions(Object* structure, Array<Object*>& revisions,
                                  Configuration* configuration = nullptr);
/// The views of a revision.
ORVANE_EXPORT Result GetRevisionViews(Object* structureRevision, Array<Object*>& views,
                                      Configuration* configuration = nullptr);
/// The revision views that use the given view as a part, in its own document and in those that this document
/// refers to. Each call searches all of these: for many parts, see above. Throws `Exception` 2 for a view of
/// a class that can't be a part.
ORVANE_EXPORT Result GetStructureParents(Object* structureRevisionView, Array<Object*>& parents,
                                         Configuration* configuration = nullptr);
/// The revision views that no other view uses, including those of documents that this one refers to: each
/// unused part of a parts library is a root, too, and may come first. An instance whose part can't be found,
/// as in a missing document, fails the whole call. With the option "API/get_structure_roots/class_name", like
/// "ProductRevisionView", only views of that class count, as parts and as their users.
ORVANE_EXPORT Result GetStructureRoots(Object* document, Array<Object*>& roots,
                                       Configuration* configuration = nullptr);

// Each of these appends to the array, and may have done so before a failure.

/// The instances that place a revision view.
ORVANE_EXPORT Result GetStructureInstances(Object* structureRevisionView, Array<Object*>& instances,
                                           Configuration* configuration = nullptr);
/// The product, plant or process views whose context structure is the given revision view. The whole call
/// fails when one such view in the document has no clear context.
ORVANE_EXPORT Result GetStructureViews(Object* structureRevisionView, Array<Object*>& views,
                                       Configuration* configuration = nullptr);
/// The annotation instances that a revision view lists, directly or in groups.
ORVANE_EXPORT Result GetPMI(Object* structureRevisionView, Array<Object*>& pmi,
                            Configuration* configuration = nullptr);

/// Whether a revision view uses others that make it an assembly.
ORVANE_EXPORT Result IsAssembly(Object* structureRevisionView, int& isAssembly,
                                Configuration* configuration = nullptr);

/// The context structure of an instance, an occurrence or a configuration view: the first revision view that
/// lists the instance (or else the one that it places), the view to which the topmost occurrence leads, or
/// the one that all root occurrences of the view share. Null for a view without occurrences. Each call
/// searches the document for the instance: for many objects, see above.
ORVANE_EXPORT Result GetContextStructure(Object* object, Object*& structure,
                                         Configuration* configuration = nullptr);

}  // namespace orvane_api
