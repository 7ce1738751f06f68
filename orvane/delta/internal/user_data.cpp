/*
 * Carries changed user values from one tree to another, with one operation per element. On
 * creating, `Take` accepts a value only if type and title single it out in both trees, and puts a
 * copy into the operation that `UseUserData` keeps for the owner. On applying, `MergeUserData`
 * looks up the same two keys in the target, then replaces single values or moves in a whole
 * `UserData`. Both directions rely on `UserDataIndex`, which caches one element and one `UserData`
 * at a time, so code that changes the tree must keep its lists in step.
 */
#include "orvane/delta/internal/user_data.h"

#include <utility>

#include "orvane/core/internal/codes.h"
#include "orvane/delta/internal/carried_elements.h"

namespace orvane_api {

using orvane60::UserData;
using orvane60::UserValue;

namespace {

/// Null for any other element.
UserData* AsUserData(Object* element) {
  return element && element->Is(orvane60::orvaneClassUserData) ? static_cast<UserData*>(element) : nullptr;
}

}  // namespace

UserData* UserDataIndex::Find(Object* owner, String const& type) {
  if (owner_ != owner) {
    byType_.clear();
    auto const add = [&](Object* attribute) {
      // `try_emplace` keeps the entry that came first. As own attributes are added before
      // referenced ones, an own `UserData` hides a referenced one of the same type.
      if (UserData* const data = AsUserData(attribute)) byType_.try_emplace(data->GetType(), data);
    };
    Array<orvane60::Attribute*> own;
    static_cast<orvane60::AttribOwner*>(owner)->GetAttributes(own);
    for (orvane60::Attribute* attribute : own) add(attribute);
    Array<Reference> references;
    owner->GetAttributeValue("attributeRefs", references);
    for (Reference const& reference : references) add(reference.GetHandle().GetObject());
    owner_ = owner;
  }
  auto const found = byType_.find(type);
  return found == byType_.end() ? nullptr : found->second;
}

VectorOf<Object*>& UserDataIndex::GetValues(UserData* data, String const& title) {
  if (data_ != data) {
    byTitle_.clear();
    Array<UserValue*> values;
    data->GetUserValues(values);
    for (UserValue* value : values) byTitle_[value->GetTitle()].push_back(value);
    data_ = data;
  }
  // An unknown title gets an empty list here, which `Replace` can fill. The reference is void once
  // another `UserData` is asked about, as that clears the map.
  return byTitle_[title];
}

// --- Creating ---

bool UserDataGroups::Take(Object* master, Object* modified, Result& result) {
  UserData* const data = AsUserData(master->GetOwner());
  UserData* const newData = AsUserData(modified->GetOwner());
  if (!data || !newData || !master->Is(orvane60::orvaneClassUserValue)) return false;
  String const title = static_cast<UserValue*>(modified)->GetTitle();
  // The error doesn't end the method, and the title counts as changed even if the value is turned
  // down below.
  if (!changedTitles_.emplace(data, title).second) {
    result.AddError(kFailure, "A UserValue with title, \"" + title + "\", already exists.");
  }
  // Type and title identify the value only if it hasn't moved, and neither of the two has changed.
  Object* const owner = data->GetOwner();
  bool const isInPlace = standIns_.Find(newData) == data && standIns_.Find(newData->GetOwner()) == owner;
  if (!isInPlace || !owner->IsSubClass(orvane60::orvaneClassAttribOwner)) return false;
  String const type = newData->GetType();
  // Both trees are searched with the new keys. If a title went from "a" to "b", the master's list
  // for "b" isn't exactly this value, so the result is false.
  if (!IsIdentified(master_, master, type, title) || !IsIdentified(modified_, modified, type, title))
    return false;

  std::unique_ptr<Object> copy = CopyAlone(modified, result);
  result.Merge(UseUserData(owner, type)->AddElement(copy.get()));
  standIns_.ConnectReferences(modified, copy.release());
  return true;
}

bool UserDataGroups::IsIdentified(UserDataIndex& index, Object* value, String const& type,
                                  String const& title) {
  Object* const data = value->GetOwner();
  if (index.Find(data->GetOwner(), type) != data) return false;
  // Comparing with a list of one also rules out duplicates: two values titled "a" give a list of
  // two.
  return index.GetValues(AsUserData(data), title) == VectorOf<Object*>{value};
}

Object* UserDataGroups::UseUserData(Object* owner, String const& type) {
  Group& group = groups_[owner];
  if (!group.modify) group.modify = addModify_(owner);
  Object*& data = group.byType[type];
  if (!data) {
    auto* const made = new UserData(group.modify);
    made->SetId(String());
    made->SetType(type);
    data = made;
  }
  return data;
}

// --- Applying ---

namespace {

void Move(Object* element, Object* owner, LooseElements& loose, Result& result) {
  loose.TakeOut(element);
  result.Merge(element->SetOwner(owner));
}

/// Replaces the values with the same title by `value`, which takes their children unless it has its own.
void Replace(VectorOf<Object*>& known, UserValue* value, UserData* data, LooseElements& loose,
             Result& result) {
  // Empties the list before the tree changes, so that it is still right if the owner refuses
  // `value`.
  VectorOf<Object*> const former = std::exchange(known, {});
  for (Object* each : former) loose.TakeOut(each);
  Move(value, data, loose, result);
  if (!value->GetOwner()) return;
  known.push_back(value);

  Array<Object*> children;
  value->GetElements(children);
  if (children.GetSize() > 0) return;
  for (Object* each : former) {
    each->GetElements(children);
    for (Object* child : children) {  // to the same place in an owner of the same class
      // Notes the place while the child still has it, and only then takes the child out.
      Place place(child);
      place.owner = value;
      loose.TakeOut(child);
      result.Merge(place.Take(child));
    }
  }
}

}  // namespace

void MergeUserData(Object& element, orvane60::DeltaModify& modify, LooseElements& loose, Result& result) {
  if (!element.IsSubClass(orvane60::orvaneClassAttribOwner)) {
    return result.AddError(kFailure, "Target of ModifyUserData is not an AttribOwner");
  }
  UserDataIndex index;
  Array<Object*> carried;
  modify.GetElements(carried);
  for (Object* each : carried) {
    UserData* const data = AsUserData(each);
    if (!data) continue;
    if (UserData* const known = index.Find(&element, data->GetType())) {
      Array<UserValue*> values;
      data->GetUserValues(values);
      for (UserValue* value : values)
        Replace(index.GetValues(known, value->GetTitle()), value, known, loose, result);
    } else {
      loose.TakeOut(data);
      data->ResolveIdConflict(&element, 1);
      Move(data, &element, loose, result);
      // Lets a second carried `UserData` of this type merge into the first instead of landing
      // beside it.
      if (data->GetOwner()) index.Add(data);
    }
  }
}

}  // namespace orvane_api
