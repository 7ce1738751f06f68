// Occurrences, and the product views that hold them.

#include <algorithm>

#include "orvane/schema60/main.h"
#include "orvane/validation/internal/rules.h"

namespace orvane60::validation {
namespace {

// Takes an `Examination` it doesn't use, so that it can be passed to `Ask` as a question, like the
// two functions for views below.
ObjectSet GetPath(Examination const&, Object* occurrence) { return Follow(occurrence, u"instanceRefs"); }

ObjectSet GetInstances(ObjectSet const& views) {
  return views.Follow(u"instanceRefs") | views.Follow(u"gdeInstanceRefs") |
         views.Follow(u"connectionInstanceRefs");
}
ObjectSet GetInstancesOfView(Examination const&, Object* view) { return GetInstances(ObjectSet(view)); }
// The instances are not taken from the structure view itself but from the objects that refer to
// it.
ObjectSet GetInstancesOfStructureView(Examination const& e, Object* view) {
  return GetInstances(e.referrers.Find(ReferringField::kStructureView, view));
}

}  // namespace

/// Each instance must belong to a view that the instance before it places.
void CheckInstanceChain(Examination const& e) {
  // Compares neighbours only: for a, b, c it tests a with b, then b with c. A path of fewer than
  // two instances passes, and the first break ends the check.
  ObjectSet const instances = GetPath(e, e.object);
  for (std::size_t i = 0; i + 1 < instances.GetSize(); ++i) {
    ObjectSet const views = Follow(instances[i], u"partRef") | Follow(instances[i], u"instancedRef");
    // One view of another class is enough to put the plain question to all of them. With no views
    // at all the choice doesn't matter: `any_of` is then false and the break is reported.
    auto* const question =
        views.AreAllKindOf(orvaneClassStructureView) ? GetInstancesOfStructureView : GetInstancesOfView;
    auto const holdsNext = [&](Object* view) { return e.Ask(question, view).Contains(instances[i + 1]); };
    if (std::ranges::any_of(views, holdsNext)) continue;
    return e.Report(u"Instances do not form a valid chain at ", instances[i]->GetId(), u",",
                    instances[i + 1]->GetId());
  }
}

/// The path of each child must be the occurrence's own path and one more instance.
void CheckChildPaths(Examination const& e) {
  ObjectSet const path = GetPath(e, e.object);
  if (path.IsEmpty()) return;
  auto const isGoneOn = [&](ObjectSet const& childPath) {
    // For the path a, b the child path a, b, c passes, while a, b and a, c, b fail. The size must
    // be compared first, as `std::equal` reads as many elements of the child path as the parent
    // has.
    return childPath.IsEmpty() || (childPath.GetSize() == path.GetSize() + 1 &&
                                   std::equal(path.begin(), path.end(), childPath.begin()));
  };
  for (Object* child : Follow(e.object, u"occurrenceRefs")) {
    // Only the path of a child with several parents is needed again, and worth caching.
    bool const isShared = e.referrers.Get(ReferringField::kChildrenOfOccurrence, child).size() > 1;
    if (isShared ? isGoneOn(e.Ask(GetPath, child)) : isGoneOn(GetPath(e, child))) continue;
    return e.Report(u"instanceRefs of child Occurrence ", child->GetId(),
                    u" is not an extension of parent Occurrence's instanceRefs");
  }
}

// The declared roots must be exactly the occurrences and groups of the view that no other of their
// kind in it names as a child.
void CheckViewRoots(Examination const& e) {
  ObjectSet const occurrences = Follow(e.object, u"Occurrence");
  ObjectSet const groups = Follow(e.object, u"ConfiguredOccurrenceGroup");
  ObjectSet const primary = Follow(e.object, u"primaryOccurrenceRef"),
                  rootRefs = Follow(e.object, u"rootRefs");
  // `Contains` is true for an empty set, so a missing primary occurrence has to be ruled out
  // first.
  if (!primary.IsEmpty() && rootRefs.Contains(primary))
    e.Report(u"rootRefs and primaryOccurrenceRef should be distinct");
  ObjectSet const roots = primary | rootRefs;
  // The check goes on, so a view without roots may get the second report as well.
  if (roots.IsEmpty()) e.Report(u"No roots");
  // With occurrences A, B and C, where A refers to B, the roots must be A and C.
  ObjectSet const unreferenced =
      (occurrences - occurrences.Follow(u"occurrenceRefs")) | (groups - groups.Follow(u"childRefs"));
  // Contained both ways means equal in any order; `==` would also compare the order.
  if (!roots.Contains(unreferenced) || !unreferenced.Contains(roots)) {
    e.Report(u"roots are: ", e.JoinIds(roots),
             u", but unreferenced Occurrences and ConfiguredOccurrenceGroups are: ", e.JoinIds(unreferenced));
  }
}

// The first object found to hold the first instance of a path sets `origin`. Each further holder,
// of the same instance or of another occurrence's first instance, must be that same object.
void CheckViewOrigin(Examination const& e) {
  Object const* origin = nullptr;
  for (Object* occurrence : Follow(e.object, u"Occurrence")) {
    ObjectSet const instances = GetPath(e, occurrence);
    // Also keeps `instances[0]` within range.
    if (instances.IsEmpty()) continue;
    for (Reference const& reference : e.referrers.Get(ReferringField::kInstances, instances[0])) {
      if (!origin) origin = reference.referrer;
      if (reference.referrer != origin)
        return e.Report(
            u"All Occurrences in a ProductView should have the same 'root' StructureRevisionView");
    }
  }
}

// Only children named by the view's own occurrences count, and one shared child is reported even
// if there are more.
void CheckOccurrenceTree(Examination const& e) {
  Object const* const shared = FindSharedTarget(Follow(e.object, u"Occurrence"), u"occurrenceRefs");
  if (!shared) return;
  e.Report(u"Occurrences do not form a tree: ", shared->GetId(), u" is a child of two parents");
}

}  // namespace orvane60::validation
