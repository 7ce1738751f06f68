#pragma once

#include <functional>
#include <utility>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/loose_elements.h"
#include "orvane/delta/internal/stand_ins.h"
#include "orvane/schema60/delta.h"
#include "orvane/schema60/main.h"

/// One operation can change all user data of an element. It identifies a `UserData` by its type, and a
/// `UserValue` in it by its title.
namespace orvane_api {

/// Finds a `UserData` of an element by its type, and the values in it by their titles. It caches those of the
/// last element, so nothing else may change them meanwhile.
class UserDataIndex {
 public:
  /// Returns the first `UserData` of a type: `owner`, an `AttribOwner`, holds it or refers to it. Its own
  /// ones come first. Null when there is none.
  orvane60::UserData* Find(Object* owner, String const& type);
  /// Tells the index that the element of the last `Find` has got a `UserData` of a new type.
  void Add(orvane60::UserData* data) { byType_[data->GetType()] = data; }

  /// The values with a title. When you add or remove one, change this list as well.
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

  /// Puts a changed `UserValue` as a whole into the operation. Returns false for any other element, and for
  /// one that type and title don't identify. Reports an error when two values with one title have changed.
  bool Take(Object* master, Object* modified, Result& result);

 private:
  struct Group {
    orvane60::DeltaModify* modify;
    MapOf<String, Object*> byType;
  };

  /// Whether type and title lead to a value, and to no other.
  static bool IsIdentified(UserDataIndex& index, Object* value, String const& type, String const& title);
  /// The `UserData` of that type in the owner's operation; made when first needed.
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
