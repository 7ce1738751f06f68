#pragma once

#include <map>
#include <vector>

#include "orvane/core/string.h"
#include "orvane/schema60/main.h"

namespace orvane_api {

/// Null for any other element.
orvane60::UserData* AsUserData(Object* element);

/// Finds the user data of one element after the other: a `UserData` by its type, and the values in one by
/// their titles. It remembers what it saw last, so nothing else may change there meanwhile.
class UserDataIndex {
 public:
  /// The first of a type, of an `AttribOwner`'s own attributes and then of those that it refers to. Null when
  /// there is none.
  orvane60::UserData* Find(Object* owner, String const& type);
  /// The element that was asked about last has got a `UserData` of a new type.
  void Add(orvane60::UserData* data) { byType_[data->GetType()] = data; }

  /// The values of a title. Whoever adds or removes some does it here as well.
  std::vector<Object*>& GetValues(orvane60::UserData* data, String const& title);

 private:
  Object* owner_ = nullptr;
  std::map<String, orvane60::UserData*> byType_;
  Object* data_ = nullptr;
  std::map<String, std::vector<Object*>> byTitle_;
};

}  // namespace orvane_api
