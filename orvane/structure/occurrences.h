#pragma once

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/result.h"

namespace orvane_api {

class Configuration;
class Object;

/// Turns a structure of instances into occurrences: one for each path of instances that leads from a root to
/// a part. The roots are the given revision view, or those of the given instance graph. An instance with the
/// quantity 8 has only one occurrence: to count parts, multiply the quantities along the path.
///
/// Appends what the option "API/structure_conversion/occurrence_set" selects: the occurrences of parts
/// without instances of their own ("list", the default), the root occurrences, which refer to all others by
/// their "occurrenceRefs" ("tree"), or one `ProductView` that owns all occurrences ("product_view"). The
/// caller owns the appended objects, and all occurrences of a tree.
///
/// An instance with a `VariantCondition` gets only the occurrence whose path from the root is that of the
/// condition's `PathIs`, which ends with the instance itself. With `Not` around `PathIs` it gets all others.
/// Other conditions are ignored. Occurrences that revision views hold are overrides: their values replace
/// those of the new ones. The option "API/structure_conversion/overrides" selects what applies: "all" (the
/// default), "structure" (only conditions), "property" (only values) or "none". A new occurrence with
/// overridden values has the user pointer 1.
///
/// To override the values of a single occurrence, add an `Occurrence` to a revision view, and set its
/// `instanceRefs` to the whole path of instances from this view. If the path leads to no new occurrence, the
/// call fails. `Validate` names the overrides whose instances the program has deleted; if a delta deletes
/// them, only its `Apply` does. The `Transform` of an override is the place in the whole result, also where
/// another assembly uses the view. Parts below don't move with it.
ORVANE_EXPORT Result CreateOccurrenceSet(Object* instanceStructure, Array<Object*>& occurrences,
                                         Configuration* configuration = nullptr);

}  // namespace orvane_api
