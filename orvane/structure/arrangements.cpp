/*
 * Creates arrangements of an assembly and sets which arrangement a subassembly takes within one.
 * An arrangement is a `ProductView` whose `rootRefs` leads to an `Occurrence`, whose `partRef`
 * leads to the revision view that it arranges. `CreateArrangement` builds this path and
 * `GetArrangedView` follows it back. `SetInstanceArrangement` adds one occurrence for an instance
 * below the root and refers from there to the other arrangement.
 */
#include "orvane/structure/create.h"
#include "orvane/structure/internal/long_lists.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {
namespace {

/// Fails unless a `ProductView` is an arrangement.
void CheckArrangement(Steps& steps, Object const* view, char const* argument) {
  // Both texts must be the ones that `CreateArrangement` writes, so a change there is needed here
  // too. `argument` is the name of the caller's parameter, for the message.
  if (steps.GetText(view, u"usage") != u"arrangement") steps.Fail(argument, kWrongArgument);
  if (steps.GetText(view, u"definition") != u"overlay") steps.Fail(argument, kWrongArgument);
}

/// The revision view whose instances an arrangement arranges.
Object* GetArrangedView(Steps& steps, Object* arrangement) {
  // Takes the first root and ignores others. The list must be checked before `roots[0]`, which
  // doesn't exist in an empty one.
  Targets const roots = steps.ResolveAll(arrangement, u"rootRefs");
  steps.Require(!roots.empty(), "rootRefs attribute of arrangement is not set.");
  steps.Require(roots[0].object, "Could not get Occurrence referenced by rootRefs attribute of arrangement.");
  Object* const view = steps.Resolve(roots[0].object, u"partRef").object;
  steps.Require(view, "Could not get ProductRevisionView referenced by partRef attribute of Occurrence.");
  return view;
}

/// The object that owns the arrangements of a revision view.
Object* FindPlace(Steps& steps, Object* revisionView) {
  Object* const owner = revisionView->GetOwner();
  steps.Require(owner, "Could not get the owner of productRevisionView.");
  // A view directly in the document has its arrangements beside it. One in an `InstanceGraph` has
  // them a level higher, in the `ProductDef` that owns the graph.
  if (Is(owner, u"Document")) return owner;
  steps.Require(Is(owner, u"InstanceGraph"), "Could not find an InstanceGraph.");
  steps.Require(Is(owner->GetOwner(), u"ProductDef"), "Could not get the owner of InstanceGraph.");
  return owner->GetOwner();
}

void RequireInstance(Steps& steps, Object* arrangement, Object const* instance) {
  Object* const assembly = GetArrangedView(steps, arrangement);
  // `LongLists` stores its index in the document: not in another one, which other threads may be reading.
  bool const isHere = assembly->GetRoot() == arrangement->GetRoot();
  // A shortcut for long lists only. If it finds nothing, the full list is still resolved below,
  // which also tells an empty list from one without this instance.
  if (isHere && LongLists::Find(assembly, u"instanceRefs", instance)) return;
  Targets const instances = steps.ResolveAll(assembly, u"instanceRefs");
  steps.Require(!instances.empty(), "instanceRefs attribute of Occurrence is not set.");
  steps.Require(Contains(instances, instance), "instance is not instanced in assyArrangement.");
}

}  // namespace

Result CreateArrangement(String const& name, Object* productRevisionView, Object*& productView,
                         Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"name", !name.IsEmpty()},
                          {"productRevisionView", Is(productRevisionView, u"ProductRevisionView")}});
    // Clears what the caller passed in, so that a failure of `Make` doesn't leave an old pointer
    // there.
    productView = nullptr;
    productView = steps.Make("ProductView").release();
    steps.SetText(productView, u"usage", "arrangement");
    steps.SetText(productView, u"definition", "overlay");
    steps.SetText(productView, u"name", name);
    // The view owns its root, so both get into the tree together when the view is attached below.
    Object* const root = steps.Attach(steps.Make("Occurrence", "an"), productView);

    steps.Attach(productView, FindPlace(steps, productRevisionView));
    // These two references make the path that `GetArrangedView` needs. Without either of them
    // `SetInstanceArrangement` refuses the arrangement.
    steps.AddReference(root, u"partRef", productRevisionView);
    steps.AddReference(productView, u"rootRefs", root);
  });
}

Result SetInstanceArrangement(Object* assyArrangement, Object* instance, Object* subAssyArrangement,
                              Object*& occurrence, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"assyArrangement", Is(assyArrangement, u"ProductView")},
                          {"instance", Is(instance, u"Instance") || Is(instance, u"ProductInstance")},
                          {"subAssyArrangement", Is(subAssyArrangement, u"ProductView")}});
    CheckArrangement(steps, assyArrangement, "assyArrangement");
    // The instance must belong to the assembly that the outer arrangement arranges, directly in
    // its `instanceRefs`. One from deeper in the structure is refused.
    RequireInstance(steps, assyArrangement, instance);

    Object* const subAssembly = GetArrangedView(steps, subAssyArrangement);
    Object* const placed = steps.ResolvePlaced(instance);
    steps.Require(
        placed,
        "Could not get ProductRevisionView referenced by partRef or instanceRef attribute of Instance.");
    // Compares the objects themselves. If the instance places revision view A, an arrangement of
    // view B is refused, even if both views look alike.
    steps.Require(placed == subAssembly, "instance is not an Instance of subAssyArrangement.");
    CheckArrangement(steps, subAssyArrangement, "subAssyArrangement");

    Targets const roots = steps.ResolveAll(assyArrangement, u"rootRefs");
    // Stricter than `GetArrangedView`, which accepts several roots: with more than one it would be
    // open which of them gets the occurrence.
    steps.Require(roots.size() == 1 && roots[0].object,
                  "rootRefs attribute of assyArrangement is set incorrectly.");
    Object* const root = roots[0].object;
    // Searches by the instance that an occurrence stands for, not by the occurrence itself. A
    // second call for the same instance thus returns the known one and makes no other.
    if (Object* const known = LongLists::Find(root, u"occurrenceRefs", instance, LongLists::By::kInstance)) {
      occurrence = known;
    } else {
      occurrence = nullptr;
      occurrence = steps.Make("Occurrence", "an").release();
      steps.Attach(occurrence, assyArrangement);
      steps.AddReference(occurrence, u"instanceRefs", instance);
      // Without this reference the next call wouldn't find the occurrence under the root and would
      // make another for the same instance.
      steps.AddReference(root, u"occurrenceRefs", occurrence);
    }
    // Done for a known occurrence as well as for a new one.
    steps.AddReference(occurrence, u"productViewRef", subAssyArrangement);
  });
}

}  // namespace orvane_api
