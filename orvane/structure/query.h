#pragma once

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"

/// Questions about product structures. Wrong arguments are reported with the code 19 and their names. The
/// objects answered belong to their documents.
///
/// `GetPMI` and `IsAssembly` look at one view; each of the others goes through the whole document. A program
/// that asks the same about many objects does better to follow all references once, and to remember where
/// they lead: the "instanceRefs" of a view to its instances, the "partRef" of an instance to its part.
namespace orvane_api {

class Configuration;
class Object;

// Each of these replaces what the array holds, but leaves it as it is after a failure.

/// The revisions of a structure.
ORVANE_EXPORT Result GetRevisions(Object* structure, Array<Object*>& revisions,
                                  Configuration* configuration = nullptr);
/// The views of a revision.
ORVANE_EXPORT Result GetRevisionViews(Object* structureRevision, Array<Object*>& views,
                                      Configuration* configuration = nullptr);
/// The revision views that use the given one as a part, in its own document and in those that this one leads
/// to. Each call goes through all of these: for many parts, see above. Throws `Exception` 2 for a view of a
/// kind that can't be used as one.
ORVANE_EXPORT Result GetStructureParents(Object* structureRevisionView, Array<Object*>& parents,
                                         Configuration* configuration = nullptr);
/// The revision views that no other one uses, also those of documents that this one refers to: of a library
/// that is each part that isn't used, and these may come first. An instance whose part can't be found, like
/// that of a missing document, fails the call for all. With the option "API/get_structure_roots/class_name",
/// like "ProductRevisionView", only views of that class count, as parts and as their users.
ORVANE_EXPORT Result GetStructureRoots(Object* document, Array<Object*>& roots,
                                       Configuration* configuration = nullptr);

// Each of these appends to the array, also before a failure.

/// The instances that place a revision view.
ORVANE_EXPORT Result GetStructureInstances(Object* structureRevisionView, Array<Object*>& instances,
                                           Configuration* configuration = nullptr);
/// The product, plant or process views that rest on a revision view: those of which it is the context
/// structure. One of the document's views that has no clear context fails the call for all.
ORVANE_EXPORT Result GetStructureViews(Object* structureRevisionView, Array<Object*>& views,
                                       Configuration* configuration = nullptr);
/// The annotation instances that a revision view lists, itself or in groups.
ORVANE_EXPORT Result GetPMI(Object* structureRevisionView, Array<Object*>& pmi,
                            Configuration* configuration = nullptr);

/// Whether a revision view uses others that make it an assembly.
ORVANE_EXPORT Result IsAssembly(Object* structureRevisionView, int& isAssembly,
                                Configuration* configuration = nullptr);

/// The revision view in which an instance, an occurrence or a configuration view stands: the first that lists
/// the instance, the one on which the topmost occurrence rests, or the one that all of a view's occurrences
/// share. It is null for a view without occurrences. Each call searches the document for the instance: for
/// many objects, see above.
ORVANE_EXPORT Result GetContextStructure(Object* object, Object*& structure,
                                         Configuration* configuration = nullptr);

}  // namespace orvane_api
