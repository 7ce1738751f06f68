// Occurrences, and the product views that hold them.

#include <algorithm>

#include "orvane/schema60/main.h"
#include "orvane/validation/internal/rules.h"

namespace orvane60::validation {

/// Each next instance belongs to what the one before stands for.
void CheckInstanceChain(Examination const& e) {
  ObjectSet const instances = Follow(e.object, u"instanceRefs");
  for (std::size_t i = 0; i + 1 < instances.GetSize(); ++i) {
    ObjectSet views = Follow(instances[i], u"partRef") | Follow(instances[i], u"instancedRef");
    if (views.AreAllKindOf(orvaneClassStructureView))
      views = e.referrers.Find(ReferringField::kStructureView, views);
    ObjectSet const next = views.Follow(u"instanceRefs") | views.Follow(u"gdeInstanceRefs") |
                           views.Follow(u"connectionInstanceRefs");
    if (next.Contains(instances[i + 1])) continue;
    return e.Report(u"Instances do not form a valid chain at " +
                    std::u16string(instances[i]->GetId().View()) + u"," +
                    std::u16string(instances[i + 1]->GetId().View()));
  }
}

/// The path of each child goes on by one instance.
void CheckChildPaths(Examination const& e) {
  ObjectSet const path = Follow(e.object, u"instanceRefs");
  if (path.IsEmpty()) return;
  for (Object* child : Follow(e.object, u"occurrenceRefs")) {
    ObjectSet const childPath = Follow(child, u"instanceRefs");
    if (childPath.IsEmpty()) continue;
    if (childPath.GetSize() == path.GetSize() + 1 && std::equal(path.begin(), path.end(), childPath.begin()))
      continue;
    return e.Report(u"instanceRefs of child Occurrence " + std::u16string(child->GetId().View()) +
                    u" is not an extension of parent Occurrence's instanceRefs");
  }
}

void CheckViewRoots(Examination const& e) {
  ObjectSet const occurrences = Follow(e.object, u"Occurrence");
  ObjectSet const groups = Follow(e.object, u"ConfiguredOccurrenceGroup");
  ObjectSet const primary = Follow(e.object, u"primaryOccurrenceRef"),
                  rootRefs = Follow(e.object, u"rootRefs");
  if (!primary.IsEmpty() && rootRefs.Contains(primary))
    e.Report(u"rootRefs and primaryOccurrenceRef should be distinct");
  ObjectSet const roots = primary | rootRefs;
  if (roots.IsEmpty()) e.Report(u"No roots");
  ObjectSet const unreferenced =
      (occurrences - occurrences.Follow(u"occurrenceRefs")) | (groups - groups.Follow(u"childRefs"));
  if (!roots.Contains(unreferenced) || !unreferenced.Contains(roots)) {
    e.Report(u"roots are: " + JoinIds(roots) +
             u", but unreferenced Occurrences and ConfiguredOccurrenceGroups are: " + JoinIds(unreferenced));
  }
}

void CheckViewOrigin(Examination const& e) {
  ObjectSet first;
  for (Object* occurrence : Follow(e.object, u"Occurrence")) {
    ObjectSet const instances = Follow(occurrence, u"instanceRefs");
    if (!instances.IsEmpty()) first.Add(instances[0]);
  }
  if (e.referrers.Find(ReferringField::kInstances, first).GetSize() > 1)
    e.Report(u"All Occurrences in a ProductView should have the same 'root' StructureRevisionView");
}

void CheckOccurrenceTree(Examination const& e) {
  Object const* const shared = FindSharedTarget(Follow(e.object, u"Occurrence"), u"occurrenceRefs");
  if (!shared) return;
  e.Report(u"Occurrences do not form a tree: " + std::u16string(shared->GetId().View()) +
           u" is a child of two parents");
}

}  // namespace orvane60::validation
