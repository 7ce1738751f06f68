// Structures, their revisions and views, and the instances in them.

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "orvane/schema60/main.h"
#include "orvane/validation/internal/rules.h"

namespace orvane60::validation {
namespace {

/// What an instance stands for.
constexpr std::initializer_list<Step> kInstanced = {u"instancedRef", u"partRef"};

ObjectSet FollowEach(ObjectSet const& objects, std::initializer_list<Step> steps) {
  ObjectSet reached;
  for (Step const step : steps) reached = std::move(reached) | objects.Follow(step);
  return reached;
}

/// The structures that views, revisions or revision views belong to.
ObjectSet GetStructures(ObjectSet const& instanced) {
  return instanced.Follow(u"revisionRef").Follow(u"masterRef") | instanced.Follow(u"masterRef") |
         instanced.Follow(u"structureViewRef").Follow(u"masterRef");
}

ObjectSet GetStructuresOfViews(ObjectSet const& views) {
  return views.Follow(u"revisionRef").Follow(u"masterRef") |
         views.Follow(u"structureViewRef").Follow(u"masterRef");
}

/// The views that revision views show.
ObjectSet GetViews(ObjectSet const& revisionViews) {
  return revisionViews.Follow(u"viewRef") | revisionViews.Follow(u"structureViewRef").Follow(u"viewRef");
}

ObjectSet GetInstancesOfThreads(Examination const& e, ObjectSet const& threads) {
  return e.referrers.Find(ReferringField::kThreadOfInstance, threads);
}

/// The revision views that list an instance of the threads.
ObjectSet GetParentsOfThreads(Examination const& e, ObjectSet const& threads) {
  return e.referrers.Find(ReferringField::kInstances, GetInstancesOfThreads(e, threads));
}

bool Differ(ObjectSet const& first, ObjectSet const& second) {
  return !first.IsEmpty() && !second.IsEmpty() && !(first == second);
}

}  // namespace

ObjectSet GetInstancedObjects(Object* view) {
  ObjectSet instanced;
  ForEachReached(view,
                 {u"instanceRefs", u"gdeInstanceRefs", u"connectionInstanceRefs", u"signalInstanceRefs",
                  u"locationInstanceRefs"},
                 [&](Object* instance) {
                   ForEachReached(instance, kInstanced, [&](Object* target) { instanced.Add(target); });
                 });
  return instanced;
}

// --- Documents ---

void CheckDocumentChildren(Examination const& e) {
  auto const isDisallowed = [](Object* child) {
    return IsKindOf(child, orvaneClassOccurrence) ||
           (IsKindOf(child, orvaneClassPropertyGroup) &&
            !IsKindOf(child, orvaneClassValidationPropertyGroup)) ||
           IsKindOf(child, orvaneClassConfiguredOccurrenceGroup);
  };
  ForEachReached(e.object, u"AttribOwner", [&](Object* child) {
    if (!isDisallowed(child)) return;
    e.Report(u"Sub-element of <ORVANE> of disallowed type: " + std::u16string(child->GetClassName().View()));
  });
}

void CheckDocumentHeaders(Examination const& e) {
  if (Follow(e.object, u"Header").GetSize() > 1) e.Report(u"More than one Header sub-element");
}

// --- Instances ---

void CheckViewsOfInstance(Examination const& e) {
  using enum ReferringField;
  Object* first = nullptr;
  bool areSeveral = false;
  for (ReferringField const field : {kInstances, kGdeInstances, kConnectionInstances, kSignalInstances,
                                     kRouteInstances, kLocationInstances}) {
    e.referrers.ForEach(field, e.object, [&](Object* view) {
      if (!first) first = view;
      areSeveral |= view != first;
    });
  }
  if (areSeveral) e.Report(u"Instances can be referenced by at most one StructureRevisionView");
}

void CheckQuantityAndTransform(Examination const& e) {
  if (!HasValue(e.object, u"quantity")) return;
  if (!Follow(e.object, u"Transform").IsEmpty() || !Follow(e.object, u"transformRef").IsEmpty())
    e.Report(u"An Instance should not have both quantity and Transform");
}

void CheckTransforms(Examination const& e) {
  ObjectSet const referred = Follow(e.object, u"transformRef"), own = Follow(e.object, u"Transform");
  if ((referred | own).GetSize() > 1) {
    e.Report(u"Cannot have transformRef and Transform at the same time if they are different");
  } else if (referred.GetSize() + own.GetSize() > 1) {
    e.Warn(u"Using transformRef and Transform at the same time is deprecated");
  }
}

void CheckInstancedClass(Examination const& e) {
  ObjectSet targets;
  ForEachReached(e.object, kInstanced, [&](Object* target) { targets.Add(target); });
  for (short const allowed : {orvaneClassProduct, orvaneClassProductRevision, orvaneClassProductStructureView,
                              orvaneClassProductRevisionView}) {
    if (targets.AreAllKindOf(allowed)) return;
  }
  e.Report(u"must instance a Product, ProductRevision, ProductStructureView, or ProductRevisionView");
}

void CheckGraphRoots(Examination const& e) {
  ObjectSet referenced, instanced;
  auto const follow = [&](Object* node) {
    ForEachReached(
        node,
        {u"instancedRef", u"instanceRefs", u"gdeInstanceRefs", u"connectionInstanceRefs",
         u"signalInstanceRefs", u"routeInstanceRefs", u"locationInstanceRefs", u"partRef", u"partRefs"},
        [&](Object* target) { referenced.Add(target); });
  };
  ForEachReached(e.object, u"Instance", [&](Object* instance) {
    follow(instance);
    ForEachReached(instance, kInstanced, [&](Object* target) { instanced.Add(target); });
  });
  ForEachReached(e.object, u"StructureRevisionView", follow);
  std::ranges::for_each(instanced, follow);
  for (std::size_t i = 0, end = referenced.GetSize(); i < end; ++i) {
    e.referrers.ForEach(ReferringField::kStructureView, referenced[i],
                        [&](Object* view) { referenced.Add(view); });
  }
  ObjectSet unreferenced;
  for (Step const children : {u"Instance", u"StructureRevisionView"}) {
    ForEachReached(e.object, children, [&](Object* child) {
      if (!referenced.Contains(child)) unreferenced.Add(child);
    });
  }

  ObjectSet const rootInstance = Follow(e.object, u"rootInstanceRef"),
                  rootRefs = Follow(e.object, u"rootRefs");
  if (!rootInstance.IsEmpty() && !rootRefs.IsEmpty())
    e.Report(u"rootRefs and rootInstanceRef should not both be set");
  ObjectSet const roots = rootRefs | rootInstance;
  if (!roots.Contains(unreferenced) || !unreferenced.Contains(roots)) {
    e.Report(u"roots are: " + JoinIds(roots) + u", but unreferenced Instances/SRVs are: " +
             JoinIds(unreferenced));
  }
}

// --- Instance paths and threads ---

void CheckParentOfPath(Examination const& e) {
  ObjectSet const instances = GetInstancesOfThreads(e, Follow(e.object, u"instanceThreadRef"));
  ObjectSet const targets = FollowEach(instances, {u"instancedRef", u"partRef"});
  ObjectSet const structures = GetStructures(targets), views = GetViews(targets);
  for (Object* child : Follow(e.object, u"childRefs")) {
    ObjectSet const parents = GetParentsOfThreads(e, Follow(child, u"instanceThreadRef"));
    ObjectSet const childStructures = GetStructuresOfViews(parents);
    if (Differ(structures, childStructures)) {
      return e.Report(u"parent and child InstanceThreads have mismatched Structures: (" +
                      JoinIds(structures) + u") != (" + JoinIds(childStructures) + u")");
    }
    if (Differ(views, GetViews(parents)))
      return e.Report(u"parent and child InstanceThreads have mismatched Views");
  }
}

void CheckRootOfPath(Examination const& e) {
  bool const isTop = e.referrers.Find(ReferringField::kChildrenOfPath, e.object).IsEmpty();
  ObjectSet const rootViews = Follow(e.object, u"instancePathRootRef").Follow(u"structureViewRef");
  if (!isTop || rootViews.IsEmpty()) return;
  ObjectSet const parents = GetParentsOfThreads(e, Follow(e.object, u"instanceThreadRef"));
  ObjectSet const structures = GetStructuresOfViews(parents), views = GetViews(parents);
  if (!structures.IsEmpty() && !structures.Contains(rootViews.Follow(u"masterRef")))
    e.Report(u"parent Structure of Instance does not correspond to structureViewRef");
  if (!views.IsEmpty() && !views.Contains(rootViews.Follow(u"viewRef")))
    e.Report(u"parent View of Instance does not correspond to structureViewRef");
}

void CheckThreadTargets(Examination const& e) {
  ObjectSet const targets =
      FollowEach(GetInstancesOfThreads(e, ObjectSet(e.object)), {u"instancedRef", u"partRef"});
  ObjectSet const structures = targets.Select(orvaneClassStructure) | GetStructures(targets);
  if (structures.GetSize() > 1)
    e.Report(u"Instances in InstanceThread instance >1 Structure: " + JoinIds(structures));
  ObjectSet const views = GetViews(targets);
  if (views.GetSize() > 1) e.Report(u"Instances in InstanceThread instance >1 View: " + JoinIds(views));
}

void CheckThreadParents(Examination const& e) {
  ObjectSet const parents = GetParentsOfThreads(e, ObjectSet(e.object));
  ObjectSet const structures = GetStructuresOfViews(parents), views = GetViews(parents);
  if (structures.GetSize() > 1)
    e.Report(u"Instances in InstanceThread have > 1 parent Structure: " + JoinIds(structures));
  if (views.GetSize() > 1) e.Report(u"Instances in InstanceThread have > 1 parent View: " + JoinIds(views));
  if (FindSharedTarget(parents, u"revisionRef"))
    e.Report(u"Instances in an InstanceThread should be from different revisions of the parent Structure");
}

// --- Structures, their revisions and views ---

void CheckRevisionTexts(Examination const& e) {
  std::vector<String> texts;
  std::unordered_map<std::u16string_view, int> counts;
  for (Object* revision : e.referrers.Find(ReferringField::kMasterOfRevision, e.object))
    texts.push_back(GetText(revision, u"revision"));
  for (String const& text : texts) ++counts[text.View()];
  for (String const& text : texts) {
    if (text.IsEmpty() || counts[text.View()] == 1) continue;
    return e.Report(u"StructureRevisions have duplicate revisions: " + std::u16string(text.View()));
  }
}

void CheckDefaultView(Examination const& e) {
  if (!ObjectSet(e.object).Contains(Follow(e.object, u"defaultProductViewRef").GetOwners()))
    e.Report(u"defaultProductView should be a sub-element of this StructureDef");
}

void CheckViewsOfRevision(Examination const& e) {
  std::unordered_set<Object const*> shown;  // null for revision views that show none
  for (Object* revisionView : e.referrers.Find(ReferringField::kRevision, e.object)) {
    ObjectSet const views = Follow(revisionView, u"viewRef");
    if (!shown.insert(views.IsEmpty() ? nullptr : views[0]).second)
      return e.Report(u"More than one referencing StructureRevisionView with the same View");
  }
}

void CheckMasterOfView(Examination const& e) {
  ObjectSet const ofRevision = Follow(e.object, u"revisionRef").Follow(u"masterRef");
  ObjectSet const ofView = Follow(e.object, u"structureViewRef").Follow(u"masterRef");
  if (Differ(ofRevision, ofView))
    e.Report(u"SRV->revisionRef->masterRef != SRV->structureViewRef->masterRef");
}

}  // namespace orvane60::validation
