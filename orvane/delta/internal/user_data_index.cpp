/*
 * Looks up user data by type and title through two caches, each rebuilt only when a call names
 * another object than the last one did.
 */
#include "orvane/delta/internal/user_data_index.h"

namespace orvane_api {

using orvane60::UserData;
using orvane60::UserValue;

UserData* AsUserData(Object* element) {
  return element && element->Is(orvane60::orvaneClassUserData) ? static_cast<UserData*>(element) : nullptr;
}

UserData* UserDataIndex::Find(Object* owner, String const& type) {
  if (owner_ != owner) {
    byType_.clear();
    auto const add = [&](Object* attribute) {
      // The first entry of a type stays, so the order of the two loops below decides: own
      // attributes win over referenced ones.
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

std::vector<Object*>& UserDataIndex::GetValues(UserData* data, String const& title) {
  if (data_ != data) {
    byTitle_.clear();
    Array<UserValue*> values;
    data->GetUserValues(values);
    for (UserValue* value : values) byTitle_[value->GetTitle()].push_back(value);
    data_ = data;
  }
  // Creates an empty list for a title that isn't there, so a caller can add to it. Asking about
  // another `UserData` ends the life of the reference.
  return byTitle_[title];
}

}  // namespace orvane_api
