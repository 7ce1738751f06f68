#include "orvane/structure/create.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {
namespace {

/// What makes a `ProductView` an arrangement.
void CheckArrangement(Steps& steps, Object const* view, char const* argument) {
  if (steps.GetText(view, u"usage") != u"arrangement") steps.Fail(argument, 19);
  if (steps.GetText(view, u"definition") != u"overlay") steps.Fail(argument, 19);
}

/// The revision view whose instances an arrangement arranges.
Object* GetArrangedView(Steps& steps, Object* arrangement) {
  Targets const roots = steps.ResolveAll(arrangement, u"rootRefs");
  steps.Require(!roots.empty(), "rootRefs attribute of arrangement is not set.");
  steps.Require(roots[0].object, "Could not get Occurrence referenced by rootRefs attribute of arrangement.");
  Object* const view = steps.Resolve(roots[0].object, u"partRef").object;
  steps.Require(view, "Could not get ProductRevisionView referenced by partRef attribute of Occurrence.");
  return view;
}

/// Where the arrangements of a revision view lie.
Object* FindPlace(Steps& steps, Object* revisionView) {
  Object* const owner = revisionView->GetOwner();
  steps.Require(owner, "Could not get the owner of productRevisionView.");
  if (Is(owner, u"Document")) return owner;
  steps.Require(Is(owner, u"InstanceGraph"), "Could not find an InstanceGraph.");
  steps.Require(Is(owner->GetOwner(), u"ProductDef"), "Could not get the owner of InstanceGraph.");
  return owner->GetOwner();
}

/// The occurrence below a root that stands for this instance alone; null when there is none.
Object* FindOccurrence(Steps& steps, Object* root, Object const* instance) {
  for (Target const& occurrence : steps.ResolveAll(root, u"occurrenceRefs")) {
    Targets instances;
    if (!occurrence.object || ResolveTargets(occurrence.object, u"instanceRefs", instances).HasError())
      continue;
    if (instances.size() == 1 && instances[0].object == instance) return occurrence.object;
  }
  return nullptr;
}

}  // namespace

Result CreateArrangement(String const& name, Object* productRevisionView, Object*& productView,
                         Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"name", !name.IsEmpty()},
                          {"productRevisionView", Is(productRevisionView, u"ProductRevisionView")}});
    productView = nullptr;
    productView = steps.Make("ProductView").release();
    steps.SetText(productView, u"usage", "arrangement");
    steps.SetText(productView, u"definition", "overlay");
    steps.SetText(productView, u"name", name);
    Object* const root = steps.Attach(steps.Make("Occurrence", "an"), productView);

    steps.Attach(productView, FindPlace(steps, productRevisionView));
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

    Object* const assembly = GetArrangedView(steps, assyArrangement);
    Targets const instances = steps.ResolveAll(assembly, u"instanceRefs");
    steps.Require(!instances.empty(), "instanceRefs attribute of Occurrence is not set.");
    steps.Require(Contains(instances, instance), "instance is not instanced in assyArrangement.");

    Object* const subAssembly = GetArrangedView(steps, subAssyArrangement);
    Object* const placed = steps.ResolvePlaced(instance);
    steps.Require(
        placed,
        "Could not get ProductRevisionView referenced by partRef or instanceRef attribute of Instance.");
    steps.Require(placed == subAssembly, "instance is not an Instance of subAssyArrangement.");
    CheckArrangement(steps, subAssyArrangement, "subAssyArrangement");

    Targets const roots = steps.ResolveAll(assyArrangement, u"rootRefs");
    steps.Require(roots.size() == 1 && roots[0].object,
                  "rootRefs attribute of assyArrangement is set incorrectly.");
    if (Object* const known = FindOccurrence(steps, roots[0].object, instance)) {
      occurrence = known;
    } else {
      occurrence = nullptr;
      occurrence = steps.Make("Occurrence", "an").release();
      steps.Attach(occurrence, assyArrangement);
      steps.AddReference(occurrence, u"instanceRefs", instance);
      steps.AddReference(roots[0].object, u"occurrenceRefs", occurrence);
    }
    steps.AddReference(occurrence, u"productViewRef", subAssyArrangement);
  });
}

}  // namespace orvane_api
