#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/values/value_errors.h"
#include "orvane/structure/create.h"
#include "orvane/structure/internal/kinds.h"
#include "orvane/structure/internal/long_lists.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {
namespace {

/// Whether the view's class is named after a kind of structure, like `ProductRevisionView`.
bool NamesKind(Object const* view) {
  constexpr std::u16string_view kMark = u"RevisionView";
  std::u16string_view const className = view->GetClassName().View();
  std::size_t const at = className.find(kMark);
  return at != className.npos && at == className.rfind(kMark);
}

/// A view lists only instances of its own document. This check comes before the instance is attached, as the
/// part's document would count as changed afterwards. The message names the id that the instance would get.
void CheckDocument(Steps& steps, Object const* assembly, Object* placeOfInstance) {
  Object* const root = placeOfInstance->GetRoot();
  if (!assembly->GetOwner() || assembly->GetRoot() == root) return;
  StoredId const id = StoredId::FromNumber(UseIdTable(root).TakeFreeNumber(), true);
  steps.Check(kOtherRoot("instanceRefs", id.ToString()));
}

}  // namespace

Result CreateStructureInstance(Object* structureRevisionView, Object* assyStructureRevisionView,
                               Object*& instance, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    Object* const part = structureRevisionView;
    Object* const assembly = assyStructureRevisionView;
    steps.CheckArguments({{"structureRevisionView", IsKindOf(part, u"StructureRevisionView")},
                          {"assyStructureRevisionView", IsKindOf(assembly, u"StructureRevisionView")}});
    if (!NamesKind(part)) steps.Fail("structureRevisionView", kWrongArgument);
    if (!NamesKind(assembly)) steps.Fail("assyStructureRevisionView", kWrongArgument);
    Kind const* const partKind = FindKindOfView(part);
    Kind const* const assemblyKind = FindKindOfView(assembly);
    steps.Require(partKind && assemblyKind && CanUse(*assemblyKind, *partKind),
                  "structureRevisionView and assyStructureRevisionView are incompatible.");

    String const className(partKind->instance);
    ClassDescriptor const& instanceClass = steps.FindClass(className);
    instance = nullptr;
    Output made(instance, steps.Make(instanceClass, className));
    Object* const owner = part->GetOwner();
    steps.Require(owner, "Could not get the owner of structureRevisionView.");

    // The steps that can fail come first, so that no list refers to a deleted instance.
    CheckDocument(steps, assembly, owner);
    steps.Attach(instance, owner);
    steps.AddReference(instance, u"partRef", part);
    steps.AddReference(assembly, u"instanceRefs", instance);
    if (IsKindOf(owner, u"InstanceGraph")) steps.Check(LongLists::Remove(owner, u"rootRefs", part));
    made.Keep();
  });
}

}  // namespace orvane_api
