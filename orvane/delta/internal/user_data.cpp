#include "orvane/delta/internal/user_data.h"

namespace orvane_api {
namespace {

using orvane60::UserData;
using orvane60::UserValue;

UserData* AsUserData(Object* element) {
  return element && element->Is(orvane60::orvaneClassUserData) ? static_cast<UserData*>(element) : nullptr;
}

/// The first of a type, of the element's own attributes and then of those that it refers to.
UserData* FindUserData(orvane60::AttribOwner& element, String const& type) {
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

}  // namespace

void MergeUserData(Object& element, orvane60::DeltaModify& modify,
                   std::vector<std::unique_ptr<Object>>& replaced, Result& result) {
  if (!element.IsSubClass(orvane60::orvaneClassAttribOwner)) {
    return result.AddError(2, "Target of ModifyUserData is not an AttribOwner");
  }
  auto& owner = static_cast<orvane60::AttribOwner&>(element);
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
    UserData* const known = FindUserData(owner, data->GetType());
    if (!known) {
      move(data, &owner);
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
