/*
 * Binds each rule name to a check function and its parameters, and defines the checks that serve
 * several rules. A check gets one object under one rule as an `Examination`, reads the step, class
 * or message from `e.rule`, and reports through the examination instead of returning a result. A
 * further rule of a known shape therefore needs only a row in the table, while checks with logic
 * of their own are declared in the header and carry their own steps and messages.
 */
#include "orvane/validation/internal/rules.h"

#include <algorithm>
#include <string>

#include "orvane/schema60/main.h"

namespace orvane60::validation {
namespace {

// --- The checks that several rules share ---

void CheckTargetClass(Examination const& e) {
  // `classValue` is dereferenced without a test, so every row with this check or
  // `CheckExactTargetClass` has to set it.
  if (!Follow(e.object, e.rule.step).AreAllKindOf(*e.rule.classValue)) e.Report(e.rule.message);
}

// Asks each target with `Is` where `CheckTargetClass` uses `AreAllKindOf`. A step that reaches
// nothing passes, because `all_of` is true for an empty set.
void CheckExactTargetClass(Examination const& e) {
  auto const isExact = [&](Object* target) { return target->Is(*e.rule.classValue) != 0; };
  if (!std::ranges::all_of(Follow(e.object, e.rule.step), isExact)) e.Report(e.rule.message);
}

void CheckLoop(Examination const& e) {
  // `loops` exists only for a rule with a `next` function, so a row with this check has to name
  // one.
  if (e.loops->Contain(e.object)) e.Report(e.rule.message);
}

void CheckOwnerOfChildren(Examination const& e) {
  ObjectSet const owners(e.object->GetOwner());
  // Passes if the owners of all reached objects lie within the set that holds this object's owner.
  // With an object in view V1 and children owned by V1 and V2, V2 is not in {V1}, and the rule
  // fails. Without children there are no owners to compare.
  if (!owners.Contains(Follow(e.object, e.rule.step).GetOwners())) e.Report(e.rule.message);
}

void CheckRootOfChildren(Examination const& e) {
  constexpr Step kRoot = u"instancePathRootRef";
  ObjectSet const roots = Follow(e.object, kRoot);
  // Ends the check here, since with no root of its own the object would also seem to differ from
  // every child that has one.
  if (roots.IsEmpty()) return e.Report(u"instancePathRootRef must be present");
  // A child without a root adds nothing to the set, so only a child with another root fails.
  if (!roots.Contains(Follow(e.object, u"childRefs").Follow(kRoot)))
    e.Report(u"instancePathRootRef differs from that of child");
}

// Confirms that a reference has its counterpart. For `Occurrence_1`, `parentRef` leads to a parent
// P, and P has to be among the objects whose `occurrenceRefs` hold this occurrence. One matching
// target is enough, and an object without the forward reference passes.
void CheckReferenceBack(Examination const& e) {
  ObjectSet const targets = Follow(e.object, e.rule.step);
  auto const isBack = [&](Reference const& reference) { return targets.Contains(reference.referrer); };
  if (!targets.IsEmpty() && std::ranges::none_of(e.referrers.Get(e.rule.back, e.object), isBack))
    e.Report(e.rule.message);
}

void CheckPresence(Examination const& e) {
  if (Follow(e.object, e.rule.step).IsEmpty()) e.Report(e.rule.message);
}

// Has no condition: being an object of the rule's class is already the failure.
void CheckDeprecation(Examination const& e) { e.Report(e.rule.message); }

// --- The steps of loops ---

ObjectSet GetConfiguredGroups(Object* group) {
  // Keeps only the children that are configured groups themselves, because a loop of such groups
  // cannot pass through a member of another class.
  return Follow(group, u"childRefs").Select(orvaneClassConfiguredOccurrenceGroup);
}

ObjectSet GetGroups(Object* group) { return Follow(group, u"childRefs").Select(orvaneClassOccurrenceGroup); }

// The class of a rule is cut from its name at the last underscore, so `ProductView_3` applies to
// `ProductView`, and a misspelt name changes what the rule applies to. The `UserValue` rows have
// to stay next to each other, as only neighbours share the call of `concerns`. Rows without a
// message use checks that bring their own. Parameters left out keep the defaults of `Rule`, which
// is right only if the check does not read them.
Rule const kRules[] = {
    {.name = u"ConfiguredOccurrenceGroup_1",
     .check = CheckLoop,
     .message = u"Recursive loop of ConfiguredOccurrenceGroups found",
     .next = GetConfiguredGroups},
    {.name = u"ConfiguredOccurrenceGroup_2",
     .check = CheckOwnerOfChildren,
     .message = u"ConfiguredOccurrenceGroup has childRefs not in the same ProductView",
     .step = u"childRefs"},
    {.name = u"ConnectionRevision_1",
     .check = CheckTargetClass,
     .message = u"ConnectionRevision->masterRef should be a Connection",
     .step = u"masterRef",
     .classValue = &orvaneClassConnection},
    {.name = u"ConnectionRevisionView_1",
     .check = CheckTargetClass,
     .message = u"ConnectionRevisionView->revisionRef should be a ConnectionRevision",
     .step = u"revisionRef",
     .classValue = &orvaneClassConnectionRevision},
    {.name = u"Document_1", .check = CheckDocumentChildren},
    {.name = u"Document_2", .check = CheckDocumentHeaders},
    {.name = u"DrawingRevision_1",
     .check = CheckTargetClass,
     .message = u"DrawingRevision->masterRef should be a Drawing",
     .step = u"masterRef",
     .classValue = &orvaneClassDrawing},
    {.name = u"DrawingRevisionView_1",
     .check = CheckTargetClass,
     .message = u"DrawingRevisionView->revisionRef should be a DrawingRevision",
     .step = u"revisionRef",
     .classValue = &orvaneClassDrawingRevision},
    {.name = u"Instance_1", .check = CheckViewsOfInstance},
    {.name = u"Instance_3", .check = CheckQuantityAndTransform},
    {.name = u"InstanceGraph_1", .check = CheckGraphRoots},
    {.name = u"InstancePath_1",
     .check = CheckReferenceBack,
     .message = u"absoluteOccurrenceRef is not an inverse to instancePathRef",
     .step = u"absoluteOccurrenceRef",
     .back = ReferringField::kPathsOfOccurrence},
    {.name = u"InstancePath_2", .check = CheckParentOfPath},
    {.name = u"InstancePath_3",
     .check = CheckPresence,
     .message = u"instanceThreadRef must be present",
     .step = u"instanceThreadRef"},
    {.name = u"InstancePath_4", .check = CheckRootOfChildren},
    {.name = u"InstancePath_5", .check = CheckRootOfPath},
    {.name = u"InstanceThread_1", .check = CheckThreadTargets},
    {.name = u"InstanceThread_2", .check = CheckThreadParents},
    {.name = u"Occurrence_1",
     .check = CheckReferenceBack,
     .message = u"Occ->parentRef->occurrenceRefs does not contain Occ",
     .step = u"parentRef",
     .back = ReferringField::kChildrenOfOccurrence},
    {.name = u"Occurrence_2", .check = CheckInstanceChain},
    {.name = u"Occurrence_3", .check = CheckChildPaths},
    {.name = u"Occurrence_4",
     .check = CheckOwnerOfChildren,
     .message = u"Occurrence has occurrenceRefs not in the same ProductView",
     .step = u"occurrenceRefs"},
    {.name = u"OccurrenceGroup_1", .check = CheckRootOfChildren},
    {.name = u"OccurrenceGroup_2",
     .check = CheckLoop,
     .message = u"Recursive loop of OccurrenceGroups found",
     .next = GetGroups},
    {.name = u"ProductInstance_1", .check = CheckInstancedClass},
    {.name = u"ProductRevision_1",
     .check = CheckTargetClass,
     .message = u"ProductRevision->masterRef should be a Product",
     .step = u"masterRef",
     .classValue = &orvaneClassProduct},
    {.name = u"ProductRevisionView_1",
     .check = CheckTargetClass,
     .message = u"ProductRevisionView->revisionRef should be a ProductRevision",
     .step = u"revisionRef",
     .classValue = &orvaneClassProductRevision},
    {.name = u"ProductView_1", .check = CheckViewRoots},
    {.name = u"ProductView_3", .check = CheckViewOrigin},
    {.name = u"ProductView_4", .check = CheckOccurrenceTree},
    {.name = u"Structure_1", .check = CheckRevisionTexts},
    {.name = u"StructureDef_1", .check = CheckDefaultView},
    {.name = u"StructureRevision_1", .check = CheckViewsOfRevision},
    {.name = u"StructureRevisionView_1", .check = CheckMasterOfView},
    {.name = u"StructureRevisionView_2",
     .check = CheckLoop,
     .message = u"Recursive loop of Instances found",
     .next = GetInstancedObjects},
    {.name = u"StructureUsage_1", .check = CheckTransforms},
    {.name = u"UserValue_1", .check = CheckUserList, .concerns = HasTypeOrList},
    {.name = u"UserValue_2", .check = CheckListOfType, .concerns = HasTypeOrList},
    {.name = u"UserValue_3", .check = CheckEnumeratedValue, .concerns = HasTypeOrList},
    {.name = u"UserValue_4", .check = CheckValueOfType, .concerns = HasTypeOrList},
    {.name = u"UserValue_5", .check = CheckReferenceOfType, .concerns = HasTypeOrList},
    {.name = u"Object_1", .check = CheckGeometrySets},
    {.name = u"Bound_1", .check = CheckBoundValues},
    {.name = u"ProductLogicalAssignment_1",
     .check = CheckExactTargetClass,
     .message = u"ProductLogicalAssignment.criteriaRef should reference a SetFilter.",
     .step = u"criteriaRef",
     .classValue = &orvaneClassSetFilter},
    {.name = u"ToolRequirement_1",
     .check = CheckExactTargetClass,
     .message = u"ToolRequirement.criteriaRef should reference a ClassFilter.",
     .step = u"criteriaRef",
     .classValue = &orvaneClassClassFilter},
    {.name = u"ScheduleRevision_1",
     .check = CheckDeprecation,
     .message = u"ScheduleRevision has been deprecated."},
    {.name = u"ScheduleTaskRevision_1",
     .check = CheckDeprecation,
     .message = u"ScheduleTaskRevision has been deprecated."},
    {.name = u"PropertyGroup_1", .check = CheckAssertedProperties},
    {.name = u"DeterminedPropertyGroup_1", .check = CheckDeterminations},
};

}  // namespace

std::u16string Examination::JoinIds(ObjectSet const& objects) const {
  std::u16string ids;
  for (Object const* member : objects) {
    String const id = member->GetId();
    // Members without an id leave no trace, so the text may name fewer objects than the set has,
    // or be empty for a set that is not.
    if (id.IsEmpty()) continue;
    if (!ids.empty()) ids += u' ';
    ids += id.View();
    // Tested after appending, so the text may exceed the room by part of the last id, but does not
    // grow with the size of the set. With room for 5 characters and the ids "i1", "i22" and "i3",
    // it becomes "i1", then "i1 i22" with 6 characters, and "i3" is not added.
    if (ids.size() > findings.GetRoom()) break;
  }
  return ids;
}

// The span refers to a static array and stays valid for the whole run.
std::span<Rule const> GetRules() { return kRules; }

}  // namespace orvane60::validation
