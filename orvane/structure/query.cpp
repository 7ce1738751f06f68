/*
 * Answers how structures, revisions, views and instances in a document are connected. The
 * references followed here lead from a revision to its structure, from a view to its revision, and
 * from a view through its instances to the views they place, so the opposite direction takes a
 * search of the document. FindReferring does this for the first two; the other queries resolve
 * instances and compare what they place. The entry points check their arguments first and work
 * within Steps::Run.
 */
#include "orvane/structure/query.h"

#include <algorithm>

#include "orvane/core/exception.h"
#include "orvane/documents/configuration.h"
#include "orvane/structure/internal/kinds.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {
namespace {

/// Finds objects of exactly this class that refer to `target`, up to the first that refers to nothing.
void FindReferring(Steps& steps, Object* target, String const& className, char16_t const* attribute,
                   Array<Object*>& output) {
  // An unknown class name is no error: no object matches then, and nothing is found.
  ClassDescriptor const* const referringClass = ClassDescriptor::FindByName(className);
  FoundObjects found;
  Search(steps.GetDocument(target), [&](Object* object) {
    if (!referringClass || !object->Is(referringClass->GetClass())) return true;
    Object const* const referred = steps.Resolve(object, attribute).object;
    if (referred == target) found.Add(object);
    // If three objects of the class refer to the target, to nothing and to the target again, only
    // the first is found.
    return referred != nullptr;
  });
  found.MoveTo(output);
  steps.DropWarnings();
}

constexpr char kNoInstance[] =
    "Could not get Instance via the instanceRefs attribute of the StructureRevisionView.";
constexpr char kNoView[] =
    "Could not get StructureRevisionView via the instancedRef attribute of the Instance.";

/// The revision view that an instance places. Fails when there is none.
Object* GetPlaced(Steps& steps, Object* instance) {
  Object* const placed = steps.ResolvePlaced(instance);
  steps.Require(placed, kNoView);
  return placed;
}

bool Uses(Steps& steps, Object* user, Object const* part) {
  bool isUsed = false;
  for (Target const& instance : steps.ResolveAll(user, u"instanceRefs")) {
    steps.Require(instance.object, kNoInstance);
    // Goes on after a match, so that a broken reference in a later instance fails wherever the
    // part was found.
    isUsed |= GetPlaced(steps, instance.object) == part;
  }
  return isUsed;
}

}  // namespace

Result GetRevisions(Object* structure, Array<Object*>& revisions, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"structure", IsKindOf(structure, u"Structure")}});
    FindReferring(steps, structure, structure->GetClassName() + "Revision", u"masterRef", revisions);
  });
}

Result GetRevisionViews(Object* structureRevision, Array<Object*>& views, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"structureRevision", IsKindOf(structureRevision, u"StructureRevision")}});
    // The only class treated apart; otherwise the name is extended, as from ProductRevision to
    // ProductRevisionView.
    bool const isPlant = Is(structureRevision, u"WorkAreaRevision");
    String const className = isPlant ? "PlantRevisionView" : structureRevision->GetClassName() + "View";
    FindReferring(steps, structureRevision, className, u"revisionRef", views);
  });
}

Result GetStructureParents(Object* structureRevisionView, Array<Object*>& parents, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    Object* const part = structureRevisionView;
    steps.CheckArguments({{"structureRevisionView", IsKindOf(part, u"StructureRevisionView")}});
    Object* const document = steps.GetDocument(part);
    Kind const* const partKind = FindKindOfView(part);
    if (!partKind) throw Exception(kFailure, "Could not construct a \"TCGetUsingStructures\" object.");

    FoundObjects found;
    Search(document, [&](Object* object) {
      Kind const* const kind = FindKindOfView(object);
      // The kinds are compared first, so the instances of views that cannot use the part are not
      // resolved, and broken references there don't fail the query.
      if (kind && CanUse(*kind, *partKind) && Uses(steps, object, part)) found.Add(object);
      return true;
    });
    found.MoveTo(parents);
    steps.DropWarnings();
  });
}

Result GetStructureRoots(Object* document, Array<Object*>& roots, Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"document", Is(document, u"Document")}});
    String className;
    bool const isLimited =
        configuration && configuration->Get("API/get_structure_roots/class_name", className);
    steps.Require(!isLimited || FindKindOfView(className.View()), "Unknown class name in options.");

    // Collects the views before looking at their uses, as a view may be used by one that comes
    // later in the document. Views that use each other in a ring are all used, so none of them is
    // a root.
    VectorOf<Object*> views;
    Search(document, [&](Object* object) {
      // With a limit, uses by views of other classes aren't seen, so a view that only those use
      // counts as a root.
      if (isLimited ? object->GetClassName() == className : IsKindOf(object, u"StructureRevisionView")) {
        views.push_back(object);
      }
      return true;
    });
    HashSetOf<Object const*> used;
    for (Object* const view : views) {
      for (Target const& instance : steps.ResolveAll(view, u"instanceRefs")) {
        steps.Require(IsKindOf(instance.object, u"Instance"), kNoInstance);
        Object const* const placed = GetPlaced(steps, instance.object);
        steps.Require(IsKindOf(placed, u"StructureRevisionView"), kNoView);
        used.insert(placed);
      }
    }
    // The caller's list is touched only now, so a failure above leaves it as it was.
    roots.RemoveAll();
    for (Object* const view : views) {
      if (!used.contains(view)) roots.Add(view);
    }
  });
}

Result GetStructureInstances(Object* structureRevisionView, Array<Object*>& instances, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    Object* const part = structureRevisionView;
    steps.CheckArguments({{"structureRevisionView", IsKindOf(part, u"StructureRevisionView")}});
    Object* const document = steps.GetDocument(part);
    Kind const* const kind = FindKindOfView(part);
    steps.Require(kind, "Unknown sub-class of structureRevisionView.");

    String const instanceClass(kind->instance);
    VectorOf<Object*> candidates = steps.SelectBelow(document, instanceClass);
    if (instanceClass == u"ProductInstance") {  // plain instances place products, too
      std::ranges::copy(steps.SelectBelow(document, "Instance"), std::back_inserter(candidates));
    }
    // A candidate that places nothing fails the query, even if it has nothing to do with this
    // view.
    for (Object* const candidate : candidates) {
      if (GetPlaced(steps, candidate) == part) instances.Add(candidate);
    }
  });
}

Result IsAssembly(Object* structureRevisionView, int& isAssembly, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    Object* const view = structureRevisionView;
    steps.CheckArguments({{"structureRevisionView", IsKindOf(view, u"StructureRevisionView")}});
    Targets const instances = steps.ResolveAll(view, u"instanceRefs");
    // Stays 0 for a view without instances or with none that makes an assembly.
    isAssembly = 0;
    Kind const* const kind = FindKindOfView(view);
    for (Target const& instance : instances) {
      steps.Require(IsKindOf(instance.object, u"Instance"),
                    "Could not get Instance via the instanceRefs attribute of structureRevisionView.");
      // Unlike in GetPlaced, a missing part is no failure here; the instance just doesn't count.
      Object const* const part = steps.ResolvePlaced(instance.object);
      Kind const* const partKind = part ? FindKindOfView(part) : nullptr;
      if (!kind || !partKind || !MakesAssembly(*kind, *partKind)) continue;
      // One such instance settles the answer, so later ones are not checked.
      isAssembly = 1;
      return;
    }
  });
}

}  // namespace orvane_api
