// Structures, their revisions and views, and the instances in them.

#include <algorithm>
#include <unordered_map>

#include "orvane/schema60/main.h"
#include "orvane/validation/internal/rules.h"

namespace orvane60::validation {
namespace {

/// The fields that lead from an instance to the object that it places.
constexpr std::initializer_list<Step> kInstanced = {u"instancedRef", u"partRef"};

// The steps are alternatives, not a chain: each starts from the original objects, and the results
// are joined.
ObjectSet FollowEach(ObjectSet const& objects, std::initializer_list<Step> steps) {
  ObjectSet reached;
  for (Step const step : steps) reached = std::move(reached) | objects.Follow(step);
  return reached;
}

/// The structures that views, revisions or revision views belong to.
ObjectSet GetStructures(ObjectSet const& instanced) {
  // A revision view gets to its structure through its revision or its structure view, while a
  // revision or a view has `masterRef` itself. The set may mix them, so all three ways are tried.
  // Placed objects that are structures themselves are not added; `CheckThreadTargets` does that.
  return instanced.Follow(u"revisionRef").Follow(u"masterRef") | instanced.Follow(u"masterRef") |
         instanced.Follow(u"structureViewRef").Follow(u"masterRef");
}

ObjectSet GetStructuresOfViews(ObjectSet const& views) {
  // Without the direct `masterRef` of `GetStructures`, because the callers pass revision views
  // only.
  return views.Follow(u"revisionRef").Follow(u"masterRef") |
         views.Follow(u"structureViewRef").Follow(u"masterRef");
}

/// The views that revision views show.
ObjectSet GetViews(ObjectSet const& revisionViews) {
  return revisionViews.Follow(u"viewRef") | revisionViews.Follow(u"structureViewRef").Follow(u"viewRef");
}

/// Objects around the instances of a thread, with the structures and views to which they belong.
struct Surroundings {
  ObjectSet objects, structures, views;
};

ObjectSet GetInstancesOfThread(Examination const& e, Object* thread) {
  // The reference runs from the instance to its thread, so the way back needs the index of
  // referrers.
  return e.referrers.Find(ReferringField::kThreadOfInstance, thread);
}

/// The objects that the instances place.
Surroundings GetTargets(Examination const& e, Object* thread) {
  ObjectSet targets = FollowEach(GetInstancesOfThread(e, thread), kInstanced);
  return {targets, GetStructures(targets), GetViews(targets)};
}

/// The revision views that list the instances.
Surroundings GetParents(Examination const& e, Object* thread) {
  // Two steps backwards: from the thread to its instances, then to the views whose `instanceRefs`
  // hold them. The other lists of instances are not consulted.
  ObjectSet parents = e.referrers.Find(ReferringField::kInstances, GetInstancesOfThread(e, thread));
  return {parents, GetStructuresOfViews(parents), GetViews(parents)};
}

// Looks up what surrounds the thread of a path. The result is cached by thread, not by path, so
// all paths with the same thread share one search. Only the first thread counts.
Surroundings const& AskThreadOfPath(Examination const& e,
                                    Surroundings (*question)(Examination const&, Object*), Object* path) {
  // Static because the function returns a reference. Its empty sets make the callers' comparisons
  // pass for a path without a thread.
  static Surroundings const kNothing;
  ObjectSet const thread = Follow(path, u"instanceThreadRef");
  return thread.IsEmpty() ? kNothing : e.Ask(question, thread[0]);
}

// An empty set means that nothing is known, which is no contradiction. {A} and {} do not differ,
// but {A} and {A, B} do.
bool Differ(ObjectSet const& first, ObjectSet const& second) {
  return !first.IsEmpty() && !second.IsEmpty() && !(first == second);
}

}  // namespace

// One step of the search for loops in `StructureRevisionView_2`: from a view through its instances
// to what they place. If view A has an instance that places view B, and B has one that places A,
// two steps lead back to A.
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
    // Leaves only the lambda, so every disallowed child gets a report of its own.
    if (!isDisallowed(child)) return;
    e.Report(u"Sub-element of <ORVANE> of disallowed type: ", child->GetClassName());
  });
}

void CheckDocumentHeaders(Examination const& e) {
  if (Follow(e.object, u"Header").GetSize() > 1) e.Report(u"More than one Header sub-element");
}

// --- Instances ---

void CheckViewsOfInstance(Examination const& e) {
  using enum ReferringField;
  Object const* first = nullptr;
  bool areSeveral = false;
  for (ReferringField const field : {kInstances, kGdeInstances, kConnectionInstances, kSignalInstances,
                                     kRouteInstances, kLocationInstances}) {
    for (Reference const& reference : e.referrers.Get(field, e.object)) {
      if (!first) first = reference.referrer;
      // Comparing with the first referrer is enough to notice a second one. A view that lists the
      // instance in both `instanceRefs` and `routeInstanceRefs` is the same referrer twice and
      // passes.
      areSeveral |= reference.referrer != first;
    }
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
  // The union counts different transforms, the sum below counts references. If both fields lead to
  // the same transform T, the union has 1 member and the sum is 2, which gives the warning. T1 in
  // one and T2 in the other make a union of 2, which is the error.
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
    // One allowed class has to cover all targets. Two targets that fit only different classes of
    // the list fail together, though each would pass alone.
    if (targets.AreAllKindOf(allowed)) return;
  }
  e.Report(u"must instance a Product, ProductRevision, ProductStructureView, or ProductRevisionView");
}

namespace {

/// Calls the function for each object that a node of a graph refers to.
template <class Function>
void ForEachReferred(Object* node, Function function) {
  // Joins the fields of instances and of revision views, so that one call serves either kind of
  // node.
  ForEachReached(
      node,
      {u"instancedRef", u"instanceRefs", u"gdeInstanceRefs", u"connectionInstanceRefs", u"signalInstanceRefs",
       u"routeInstanceRefs", u"locationInstanceRefs", u"partRef", u"partRefs"},
      function);
}

// Has the signature that `Ask` expects, hence the unused examination.
ObjectSet GetReferred(Examination const&, Object* node) {
  ObjectSet referred;
  ForEachReferred(node, [&](Object* target) { referred.Add(target); });
  return referred;
}

/// The instances and revision views in a graph to which nothing refers: neither others in the graph nor the
/// objects that its instances place.
ObjectSet GetUnreferenced(Examination const& e, Object* graph) {
  ObjectSet const children = Follow(graph, u"Instance") | Follow(graph, u"StructureRevisionView");
  ObjectSet referenced, outside;
  // Targets outside the graph get into the set too, but have no effect, as only children and their
  // structure views are looked up in it.
  for (Object* child : children) ForEachReferred(child, [&](Object* target) { referenced.Add(target); });
  // Collects what the instances place outside the graph, since those objects may in turn refer to
  // members of the graph.
  ForEachReached(graph, u"Instance", [&](Object* instance) {
    ForEachReached(instance, kInstanced, [&](Object* target) {
      if (!children.Contains(target)) outside.Add(target);
    });
  });
  // Many graphs may place the same view, and it may refer to far more objects than each graph has. So the
  // loop goes through the smaller set.
  ObjectSet const concerned = outside.IsEmpty() ? outside : children | children.Follow(u"structureViewRef");
  // `concerned` includes the structure views of the children, because a reference from outside to
  // such a view has to be kept for the test at the end.
  for (Object* view : outside) {
    ObjectSet const& referred = e.Ask(GetReferred, view);
    // Both ways yield the objects that are in both sets; only the cost differs. For a view with
    // 50,000 references and a graph with 10 concerned objects, this takes 10 lookups instead of
    // 50,000.
    bool const isLong = referred.GetSize() > concerned.GetSize();
    for (Object* object : isLong ? concerned : referred) {
      if ((isLong ? referred : concerned).Contains(object)) referenced.Add(object);
    }
  }
  // A reference to a structure view counts as one to its revision views.
  auto const isReferenced = [&](Object* object) { return referenced.Contains(object); };
  ObjectSet unreferenced;
  for (Object* child : children) {
    if (!isReferenced(child) && std::ranges::none_of(Follow(child, u"structureViewRef"), isReferenced))
      unreferenced.Add(child);
  }
  return unreferenced;
}

}  // namespace

void CheckGraphRoots(Examination const& e) {
  ObjectSet const rootInstance = Follow(e.object, u"rootInstanceRef"),
                  rootRefs = Follow(e.object, u"rootRefs");
  if (!rootInstance.IsEmpty() && !rootRefs.IsEmpty())
    e.Report(u"rootRefs and rootInstanceRef should not both be set");
  // Even if both fields are set, their union is compared, so the object can get both reports.
  ObjectSet const roots = rootRefs | rootInstance, unreferenced = GetUnreferenced(e, e.object);
  // The sets are equal only if each contains the other. Roots {a} with unreferenced {a, b} fail
  // the first test, roots {a, b} with unreferenced {a} the second.
  if (!roots.Contains(unreferenced) || !unreferenced.Contains(roots)) {
    e.Report(u"roots are: ", e.JoinIds(roots), u", but unreferenced Instances/SRVs are: ",
             e.JoinIds(unreferenced));
  }
}

// --- Instance paths and threads ---

void CheckParentOfPath(Examination const& e) {
  // What the path's own instances place should be what holds the instances of its children, so
  // targets of this thread are compared with parents of each child's thread. The reference
  // survives the later calls of `Ask`, because the cache holds its results through shared
  // pointers.
  Surroundings const& targets = AskThreadOfPath(e, GetTargets, e.object);
  for (Object* child : Follow(e.object, u"childRefs")) {
    Surroundings const& parents = AskThreadOfPath(e, GetParents, child);
    if (Differ(targets.structures, parents.structures)) {
      return e.Report(u"parent and child InstanceThreads have mismatched Structures: (",
                      e.JoinIds(targets.structures), u") != (", e.JoinIds(parents.structures), u")");
    }
    if (Differ(targets.views, parents.views))
      return e.Report(u"parent and child InstanceThreads have mismatched Views");
  }
}

void CheckRootOfPath(Examination const& e) {
  // Only a path that is no other path's child is compared with the root; `CheckParentOfPath`
  // compares the others with their parent.
  bool const isTop = e.referrers.Get(ReferringField::kChildrenOfPath, e.object).empty();
  ObjectSet const rootViews = Follow(e.object, u"instancePathRootRef").Follow(u"structureViewRef");
  if (!isTop || rootViews.IsEmpty()) return;
  Surroundings const& parents = AskThreadOfPath(e, GetParents, e.object);
  // Parents that are not known pass, as does a root view without a `masterRef`, since an empty set
  // is contained in any other.
  if (!parents.structures.IsEmpty() && !parents.structures.Contains(rootViews.Follow(u"masterRef")))
    e.Report(u"parent Structure of Instance does not correspond to structureViewRef");
  if (!parents.views.IsEmpty() && !parents.views.Contains(rootViews.Follow(u"viewRef")))
    e.Report(u"parent View of Instance does not correspond to structureViewRef");
}

void CheckThreadTargets(Examination const& e) {
  Surroundings const targets = GetTargets(e, e.object);
  // Adds structures that are placed directly. If one instance places structure S and another a
  // revision of S, both lead to S, the union has one member, and the rule holds.
  ObjectSet const structures = targets.objects.Select(orvaneClassStructure) | targets.structures;
  if (structures.GetSize() > 1)
    e.Report(u"Instances in InstanceThread instance >1 Structure: ", e.JoinIds(structures));
  if (targets.views.GetSize() > 1)
    e.Report(u"Instances in InstanceThread instance >1 View: ", e.JoinIds(targets.views));
}

void CheckThreadParents(Examination const& e) {
  Surroundings const parents = GetParents(e, e.object);
  if (parents.structures.GetSize() > 1)
    e.Report(u"Instances in InstanceThread have > 1 parent Structure: ", e.JoinIds(parents.structures));
  if (parents.views.GetSize() > 1)
    e.Report(u"Instances in InstanceThread have > 1 parent View: ", e.JoinIds(parents.views));
  // The parents may belong to one structure, but no two of them to the same revision.
  if (FindSharedTarget(parents.objects, u"revisionRef"))
    e.Report(u"Instances in an InstanceThread should be from different revisions of the parent Structure");
}

// --- Structures, their revisions and views ---

void CheckRevisionTexts(Examination const& e) {
  VectorOf<String> texts;
  std::unordered_map<std::u16string_view, int> counts;
  for (Object* revision : e.referrers.Find(ReferringField::kMasterOfRevision, e.object))
    texts.push_back(GetText(revision, u"revision"));
  // The keys are views into the strings of `texts`, so counting starts only when the vector is
  // complete; growing it could move the strings and leave the keys dangling.
  for (String const& text : texts) ++counts[text.View()];
  // Goes through the texts, not the map, so that the report names the first duplicate in a fixed
  // order. For "A", "B", "A" the count of "A" is 2, and it is reported once. Empty texts are not
  // compared.
  for (String const& text : texts) {
    if (text.IsEmpty() || counts[text.View()] == 1) continue;
    return e.Report(u"StructureRevisions have duplicate revisions: ", text);
  }
}

void CheckDefaultView(Examination const& e) {
  // Without a default view the set of owners is empty, and the rule holds.
  if (!ObjectSet(e.object).Contains(Follow(e.object, u"defaultProductViewRef").GetOwners()))
    e.Report(u"defaultProductView should be a sub-element of this StructureDef");
}

void CheckViewsOfRevision(Examination const& e) {
  HashSetOf<Object const*> shown;  // null for a revision view without a view
  for (Object* revisionView : e.referrers.Find(ReferringField::kRevision, e.object)) {
    ObjectSet const views = Follow(revisionView, u"viewRef");
    // The insertion fails for a view already seen. Two revision views without a view both insert
    // null, so they count as having the same one.
    if (!shown.insert(views.IsEmpty() ? nullptr : views[0]).second)
      return e.Report(u"More than one referencing StructureRevisionView with the same View");
  }
}

void CheckMasterOfView(Examination const& e) {
  ObjectSet const ofRevision = Follow(e.object, u"revisionRef").Follow(u"masterRef");
  ObjectSet const ofView = Follow(e.object, u"structureViewRef").Follow(u"masterRef");
  // Reported only if both ways lead to a structure, so a revision view may lack either reference.
  if (Differ(ofRevision, ofView))
    e.Report(u"SRV->revisionRef->masterRef != SRV->structureViewRef->masterRef");
}

}  // namespace orvane60::validation
