#include "orvane/delta/internal/user_data.h"

#include <algorithm>

namespace orvane_api {
namespace {

using orvane60::UserData;
using orvane60::UserValue;

UserData* AsUserData(Object* element) {
  return element && element->Is(orvane60::orvaneClassUserData) ? static_cast<UserData*>(element) : nullptr;
}

/// The first of a type, of an `AttribOwner`'s own attributes and then of those that it refers to.
UserData* FindUserData(Object& owner, String const& type) {
  auto& element = static_cast<orvane60::AttribOwner&>(owner);
  Array<orvane60::Attribute*> own;
  element.GetAttributes(own);
  for (orvane60::Attribute* attribute : own) {
    UserData* const data = AsUserData(attribute);
    if (data && data->GetType() == type) return data;
  }
  Array<Reference> references;
  element.GetAttributeValue("attributeRefs", references);
  for (Reference const& reference : references) {
    UserData* const data = AsUserData(reference.GetHandle().GetObject());
    if (data && data->GetType() == type) return data;
  }
  return nullptr;
}

/// Whether only one value has the title.
bool IsIdentified(UserData& data, String const& title) {
  Array<UserValue*> values;
  data.GetUserValues(values);
  return std::ranges::count_if(values, [&](UserValue* value) { return value->GetTitle() == title; }) == 1;
}

}  // namespace

// --- Creating ---

bool UserDataGroups::Take(Object* master, Object* modified, Result& result) {
  UserData* const data = AsUserData(master->GetOwner());
  UserData* const newData = AsUserData(modified->GetOwner());
  if (!data || !newData || !master->Is(orvane60::orvaneClassUserValue)) return false;
  String const title = static_cast<UserValue*>(modified)->GetTitle();
  if (!changedTitles_.emplace(data, title).second) {
    result.AddError(2, "A UserValue with title, \"" + title + "\", already exists.");
  }
  // Neither may have moved, or be known by another name from now on.
  Object* const owner = data->GetOwner();
  bool const isInPlace = standIns_.Find(newData) == data && standIns_.Find(newData->GetOwner()) == owner;
  if (!isInPlace || !owner->IsSubClass(orvane60::orvaneClassAttribOwner)) return false;
  String const type = newData->GetType();
  bool const isIdentified =
      data->GetType() == type && IsIdentified(*data, title) && IsIdentified(*newData, title) &&
      static_cast<UserValue*>(master)->GetTitle() == title && FindUserData(*owner, type) == data &&
      FindUserData(*newData->GetOwner(), type) == newData;
  if (!isIdentified) return false;

  Object* copy = nullptr;
  modified->Copy(copy, Object::kCopyReferenceTexts);
  result.Merge(UseUserData(owner, type)->AddElement(copy));
  standIns_.ConnectReferences(modified, copy);
  return true;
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

void MergeUserData(Object& element, orvane60::DeltaModify& modify,
                   std::vector<std::unique_ptr<Object>>& replaced, Result& result) {
  if (!element.IsSubClass(orvane60::orvaneClassAttribOwner)) {
    return result.AddError(2, "Target of ModifyUserData is not an AttribOwner");
  }
  auto const move = [&](Object* moved, Object* to) {
    moved->SetOwner(nullptr);
    result.Merge(moved->SetOwner(to));
    if (!moved->GetOwner()) replaced.emplace_back(moved);
  };
  Array<Object*> carried;
  modify.GetElements(carried);
  for (Object* each : carried) {
    UserData* const data = AsUserData(each);
    if (!data) continue;
    UserData* const known = FindUserData(element, data->GetType());
    if (!known) {
      data->SetOwner(nullptr);
      data->ResolveIdConflict(&element, 1);
      move(data, &element);
      continue;
    }
    Array<UserValue*> values;
    data->GetUserValues(values);
    for (UserValue* value : values) {
      Array<UserValue*> former;
      known->GetUserValues(former);
      for (UserValue* old : former) {
        if (!(old->GetTitle() == value->GetTitle())) continue;
        old->SetOwner(nullptr);
        replaced.emplace_back(old);
      }
      move(value, known);
    }
  }
}

}  // namespace orvane_api
