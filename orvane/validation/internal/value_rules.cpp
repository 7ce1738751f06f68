// The values of single elements: bounds, properties and user values.

#include <algorithm>
#include <string>

#include "orvane/schema60/annotation.h"
#include "orvane/schema60/constraint.h"
#include "orvane/schema60/main.h"
#include "orvane/validation/internal/rules.h"

namespace orvane60::validation {

void CheckGeometrySets(Examination const& e) {
  // Without these two fields neither a property group nor a geometry set can be reached.
  if (!HasValue(e.object, u"propertyRefs") && !HasValue(e.object, u"PropertyGroup")) return;
  for (short const exempt :
       {orvaneClassRepresentation, orvaneClassCompoundRep, orvaneClassGeometry, orvaneClassGDEInstance,
        orvaneClassAnn3DOccurrence, orvaneClassConstraintOccurrence}) {
    // Leaves before the groups are counted, so the exempt classes may have several property groups
    // as well as geometry sets.
    if (IsKindOf(e.object, exempt)) return;
  }
  ObjectSet const groups = Follow(e.object, u"PropertyGroup");
  if (groups.GetSize() > 1) return e.Report(u"has more than one PropertyGroup");
  // Geometry sets come from two places, by reference or nested in the property group, and both
  // count towards the same limit.
  ObjectSet const sets =
      Follow(e.object, u"propertyRefs").Select(orvaneClassGeometrySet) | groups.Follow(u"GeometrySet");
  // A structure usage may have one geometry set, any other object that gets here none.
  if (IsKindOf(e.object, orvaneClassStructureUsage)) {
    if (sets.GetSize() > 1) e.Report(u"has more than one GeometrySet");
  } else if (!sets.IsEmpty()) {
    e.Report(u"cannot have any GeometrySets");
  }
}

void CheckBoundValues(Examination const& e) {
  String const type = GetText(e.object, u"type");
  // Lives to the end of the function, as `values` is a pointer obtained through it.
  ObjectAccessGuard const store(e.object);
  FieldData const* const values = FindValue(store, u"values");
  // A missing field counts as no values, so a box without it is reported as having too few.
  std::size_t const count = values ? values->GetNumbers().GetSize() : 0;
  bool const hasBounds = HasValue(e.object, u"Bound") && !Follow(e.object, u"Bound").IsEmpty();
  // A compound is described by its `Bound` children instead of values, the reverse of the other
  // types.
  if (type == "compound") {
    if (count > 0) return e.Report(u"has too many values");
    if (!hasBounds) e.Report(u"does not have enough Bound sub-elements");
    return;
  }
  // A bound without a type is checked as a box. Types other than the three named here pass
  // unchecked.
  bool const isBox = type.IsEmpty() || type == "box";
  if (!isBox && !(type == "sphere")) return;
  // A box with 5 values has too few and one with 7 too many, while a sphere passes with exactly 4.
  // A wrong count ends the check before the children are looked at.
  std::size_t const expected = isBox ? 6 : 4;
  if (count < expected) return e.Report(u"does not have enough values");
  if (count > expected) return e.Report(u"has too many values");
  if (hasBounds) e.Report(u"has too many Bound sub-elements");
}

// --- Properties ---

void CheckDeterminations(Examination const& e) {
  // One unknown property is enough, and the group gets one report however many there are.
  auto const isUnknown = [](Object* property) { return GetText(property, u"determination") == "unknown"; };
  if (std::ranges::any_of(Follow(e.object, u"Property"), isUnknown))
    e.Report(u"DeterminedPropertyGroup has default or \"unknown\" Property.");
}

void CheckAssertedProperties(Examination const& e) {
  for (Object* property : Follow(e.object, u"Property")) {
    String const method = GetText(property, u"determination");
    // The opposite demand to `CheckDeterminations`: here a property passes only while its method
    // is missing or unknown. The first one with another method ends the check.
    if (method.IsEmpty() || method == "unknown") continue;
    return e.Report(u"PropertyGroup has Property of determination method \"", method, u"\".");
  }
}

// --- User values: the type says whether there is a list or a reference ---

bool HasTypeOrList(Object* userValue) {
  // A list or a reference without a type has to get through as well, so that `HasType` can report
  // the missing type.
  return HasValue(userValue, u"type") || HasValue(userValue, u"dataRef") || HasValue(userValue, u"UserList");
}

namespace {

/// Whether the type of a user value is one of those named. A missing type is reported.
bool HasType(Examination const& e, std::initializer_list<std::u16string_view> types) {
  String const type = GetText(e.object, u"type");
  // Each of the four rules that call this reports the missing type under its own name. The result
  // is then false, so they check nothing further.
  if (type.IsEmpty()) e.Report(u"type is required");
  return std::ranges::find(types, type.View()) != types.end();
}

using Texts = HashSetOf<std::u16string>;

Texts GetValuesOfItems(Examination const&, Object* list) {
  Texts values;
  // Copies the text, because the string from `GetText` is gone after the statement while the set
  // may stay in the cache.
  for (Object* item : Follow(list, u"Item")) values.emplace(GetText(item, u"value").View());
  return values;
}

}  // namespace

void CheckUserList(Examination const& e) {
  bool const hasList = !Follow(e.object, u"UserList").IsEmpty();
  bool const hasReference = !Follow(e.object, u"dataRef").IsEmpty();
  if (hasList && hasReference) e.Report(u"dataRef and a UserList sub-element should not occur together");
  // Only the presence of a list or reference restricts the type here; the opposite direction is
  // left to `CheckListOfType` and `CheckReferenceOfType`.
  if (!hasList && !hasReference) return;
  String const type = GetText(e.object, u"type");
  if (!(type == "list") && !(type == "enum") && !(type == "reference"))
    e.Report(u"dataRef or UserList should only be present if type=enum, list or reference");
}

void CheckListOfType(Examination const& e) {
  if (!HasType(e, {u"list", u"enum"})) return;
  ObjectSet const data = Follow(e.object, u"dataRef");
  if (data.IsEmpty() && Follow(e.object, u"UserList").IsEmpty())
    e.Report(u"UserList or dataRef must be present if type=list or type=enum");
  // Tests the first referenced object only, and apart from the test above, so a nested list does
  // not excuse a reference to something else.
  if (!data.IsEmpty() && !data[0]->Is(orvaneClassUserList))
    e.Report(u"if type=list or type=enum, dataRef must reference a UserList, if present");
}

void CheckEnumeratedValue(Examination const& e) {
  if (!HasType(e, {u"enum"})) return;
  ObjectSet const own = Follow(e.object, u"UserList"), shared = Follow(e.object, u"dataRef");
  if (own.IsEmpty() && shared.IsEmpty()) return e.Report(u"missing list when type=enum");
  std::u16string const value(GetText(e.object, u"value").View());
  // The value may be in either list. The object's own list is read directly, but a referenced one
  // may serve many user values, so its set of texts is cached and built once.
  bool const isListed = (!own.IsEmpty() && GetValuesOfItems(e, own[0]).contains(value)) ||
                        (!shared.IsEmpty() && e.Ask(GetValuesOfItems, shared[0]).contains(value));
  // An empty value passes, whether or not the list has an empty item.
  if (!value.empty() && !isListed)
    e.Report(u"if type=enum, then value must be one of the values in the list");
}

void CheckValueOfType(Examination const& e) {
  if (HasType(e, {u"list", u"reference"}) && !GetText(e.object, u"value").IsEmpty())
    e.Report(u"if type=list or type=reference, value must be empty");
}

void CheckReferenceOfType(Examination const& e) {
  // The type is tested first, so that a missing `dataRef` matters only for references.
  if (HasType(e, {u"reference"}) && Follow(e.object, u"dataRef").IsEmpty())
    e.Report(u"if type=reference, dataRef should be set");
}

}  // namespace orvane60::validation
