#include "orvane/delta/internal/user_data.h"

#include <utility>

#include "orvane/core/internal/codes.h"
#include "orvane/delta/internal/carried_elements.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/trees/children.h"

namespace orvane_api {

using orvane60::UserData;
using orvane60::UserValue;

// --- Creating ---

bool UserDataGroups::Take(Object* master, Object* modified, Result& result) {
  UserData* const data = AsUserData(master->GetOwner());
  UserData* const newData = AsUserData(modified->GetOwner());
  if (!data || !newData || !master->Is(orvane60::orvaneClassUserValue)) return false;
  String const title = static_cast<UserValue*>(modified)->GetTitle();
  if (!changedTitles_.emplace(data, title).second) {
    result.AddError(kFailure, "A UserValue with title, \"" + title + "\", already exists.");
  }
  // Neither may have moved, or be known by another name from now on.
  Object* const owner = data->GetOwner();
  bool const isInPlace = standIns_.Find(newData) == data && standIns_.Find(newData->GetOwner()) == owner;
  if (!isInPlace || !owner->IsSubClass(orvane60::orvaneClassAttribOwner)) return false;
  String const type = newData->GetType();
  if (!IsIdentified(master_, master, type, title) || !IsIdentified(modified_, modified, type, title))
    return false;

  Object* copy = nullptr;
  modified->Copy(copy, Object::kCopyReferenceTexts);
  result.Merge(UseUserData(owner, type)->AddElement(copy));
  standIns_.ConnectReferences(modified, copy);
  return true;
}

bool UserDataGroups::IsIdentified(UserDataIndex& index, Object* value, String const& type,
                                  String const& title) {
  Object* const data = value->GetOwner();
  if (index.Find(data->GetOwner(), type) != data) return false;
  return index.GetValues(AsUserData(data), title) == std::vector<Object*>{value};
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

void UserDataMerger::Merge(Object& element, orvane60::DeltaModify& modify, Result& result) {
  if (!element.IsSubClass(orvane60::orvaneClassAttribOwner)) {
    return result.AddError(kFailure, "Target of ModifyUserData is not an AttribOwner");
  }
  Array<Object*> carried;
  modify.GetElements(carried);
  for (Object* each : carried) {
    UserData* const data = AsUserData(each);
    if (!data) continue;
    if (UserData* const known = index_.Find(&element, data->GetType())) {
      Array<UserValue*> values;
      data->GetUserValues(values);
      for (UserValue* value : values) MergeValue(value, value->GetTitle(), known, result);
    } else {
      data->SetOwner(nullptr);
      data->ResolveIdConflict(&element, 1);
      Move(data, &element, result);
      if (data->GetOwner()) index_.Add(data);
    }
  }
}

/// It takes the place of those with the same title and, unless it brings its own, what lies in them.
void UserDataMerger::MergeValue(Object* value, String const& title, UserData* data, Result& result) {
  std::vector<Object*>& known = index_.GetValues(data, title);
  std::vector<Object*> const former = std::exchange(known, {});
  for (Object* each : former) {
    each->SetOwner(nullptr);
    loose_.Add(each);
  }
  Move(value, data, result);
  if (!value->GetOwner()) return;
  known.push_back(value);

  Array<Object*> children;
  value->GetElements(children);
  if (children.GetSize() > 0) return;
  for (Object* each : former) {
    each->GetElements(children);
    for (Object* child : children) {  // to the same place in an owner of the same class
      FieldDescriptor* const field = FindFieldOf(each, child);
      ElementName const name = ObjectAccessGuard(child)->GetElementName();
      child->SetOwner(nullptr);
      result.Merge(AttachAsItIs(child, value, field));
      child->GetOwner() ? ObjectAccessGuard(child)->SetElementName(name) : loose_.Add(child);
    }
  }
}

void UserDataMerger::Move(Object* element, Object* owner, Result& result) {
  element->SetOwner(nullptr);
  result.Merge(element->SetOwner(owner));
  if (!element->GetOwner()) loose_.Add(element);
}

}  // namespace orvane_api
