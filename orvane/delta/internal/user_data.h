#pragma once

#include <functional>
#include <utility>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/loose_elements.h"
#include "orvane/delta/internal/stand_ins.h"
#include "orvane/schema60/delta.h"
#include "orvane/schema60/main.h"

/// User data as one operation changes all that belongs to an element: a `UserData` is known by its type
/// there, and a `UserValue` in it by its title.
namespace orvane_api {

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
  VectorOf<Object*>& GetValues(orvane60::UserData* data, String const& title);

 private:
  Object* owner_ = nullptr;
  MapOf<String, orvane60::UserData*> byType_;
  Object* data_ = nullptr;
  MapOf<String, VectorOf<Object*>> byTitle_;
};

/// Gathers the changed values of each element into one operation.
class UserDataGroups {
 public:
  using AddModify = std::function<orvane60::DeltaModify*(Object* target)>;
  UserDataGroups(StandIns& standIns, AddModify addModify)
      : standIns_(standIns), addModify_(std::move(addModify)) {}

  /// Takes a changed `UserValue` as a whole. Answers false for any other element, and for one that type and
  /// title don't identify; it is an error when two of one title have changed.
  bool Take(Object* master, Object* modified, Result& result);

 private:
  struct Group {
    orvane60::DeltaModify* modify;
    MapOf<String, Object*> byType;
  };

  /// Whether type and title lead to a value, and to no other.
  static bool IsIdentified(UserDataIndex& index, Object* value, String const& type, String const& title);
  /// The `UserData` that an operation carries for one of that type.
  Object* UseUserData(Object* owner, String const& type);

  StandIns& standIns_;
  AddModify addModify_;
  MapOf<Object*, Group> groups_;
  SetOf<std::pair<Object*, String>> changedTitles_;
  UserDataIndex master_;
  UserDataIndex modified_;
};

/// Puts the user data that an operation carries into an element.
void MergeUserData(Object& element, orvane60::DeltaModify& modify, LooseElements& loose, Result& result);

}  // namespace orvane_api
