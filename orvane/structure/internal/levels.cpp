/*
 * Finds where a usage inherits from by trying its references in a fixed order, and ends the
 * caller's steps when none fits.
 */
#include "orvane/structure/internal/levels.h"

namespace orvane_api {

Object* GetLevelAbove(Steps& steps, Object* usage, ViewClass const& viewClass) {
  bool const isOccurrence = IsKindOf(usage, u"Occurrence");
  if (isOccurrence) {
    Targets const instances = steps.ResolveAll(usage, u"instanceRefs");
    // A last instance that isn't found leads on to the revision view, but one of a wrong class
    // fails.
    if (!instances.empty() && instances.back().isFound) {
      steps.Require(IsKindOf(instances.back().object, u"Instance"),
                    "Cannot find related Instance of Occurrence object.");
      return instances.back().object;
    }
  }
  Target view = steps.Resolve(usage, u"partRef");
  // Only a "partRef" that isn't found leads here; one with an unsuitable view fails below.
  if (!view.isFound) view = steps.Resolve(usage, u"instancedRef");
  if (viewClass.matches(view.object)) return view.object;
  steps.Fail(String::Format("Cannot find related %s%s of %s object.",
                            isOccurrence && !view.isFound ? "Instance or " : "", viewClass.name,
                            isOccurrence ? "Occurrence" : "Instance"));
}

}  // namespace orvane_api
