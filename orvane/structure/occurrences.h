#pragma once

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"

namespace orvane_api {

class Configuration;
class Object;

/// Turns a structure of instances into occurrences: one for each path of instances that leads from a root to
/// a part. The roots are the given revision view, or those of the given instance graph. An instance with the
/// quantity 8 has one occurrence, too: whoever counts parts multiplies the quantities along the path.
///
/// Appends what the option "API/structure_conversion/occurrence_set" says: the occurrences of parts without
/// instances of their own ("list", the default), those of the roots, which lead to all others by their
/// "occurrenceRefs" ("tree"), or one `ProductView` that owns all occurrences ("product_view"). None of these
/// has an owner: they are the caller's, and so are all occurrences of a tree.
///
/// An instance with a `VariantCondition` has only the occurrence whose path from the root `PathIs` names, the
/// instance itself last; with `Not` around that, all others. No other condition leaves any out. Revision
/// views may hold occurrences whose values replace those of the new ones.
/// "API/structure_conversion/overrides" says what counts: "all", the default, "structure" for the conditions
/// alone, "property" for the values alone, or "none". A new occurrence that got such values has the user
/// pointer 1.
ORVANE_EXPORT Result CreateOccurrenceSet(Object* instanceStructure, Array<Object*>& occurrences,
                                         Configuration* configuration = nullptr);

}  // namespace orvane_api
