#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/values/value_errors.h"
#include "orvane/structure/create.h"
#include "orvane/structure/internal/kinds.h"
#include "orvane/structure/internal/long_lists.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {
namespace {

/// Whether a class name says what kind of structure its views belong to.
bool NamesKind(Object const* view) {
  constexpr std::u16string_view kMark = u"RevisionView";
  std::u16string_view const className = view->GetClassName().View();
  std::size_t const at = className.find(kMark);
  return at != className.npos && at == className.rfind(kMark);
}

/// A view in a document lists only what lies there, too. Telling this after the instance was attached would
/// be too late: the document of the part would count as changed.
void CheckDocument(Steps& steps, Object const* assembly, Object* placeOfInstance) {
  Object* const root = placeOfInstance->GetRoot();
  if (!assembly->GetOwner() || assembly->GetRoot() == root) return;
  StoredId const id = StoredId::FromNumber(UseIdTable(root).TakeFreeNumber(), true);
  steps.Take(kOtherRoot("instanceRefs", id.ToString()));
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

    // What can be refused comes first, so that no list names an instance which isn't there.
    CheckDocument(steps, assembly, owner);
    steps.Attach(instance, owner);
    steps.AddReference(instance, u"partRef", part);
    steps.AddReference(assembly, u"instanceRefs", instance);
    if (IsKindOf(owner, u"InstanceGraph")) steps.Take(LongLists::Remove(owner, u"rootRefs", part));
    made.Keep();
  });
}

}  // namespace orvane_api
