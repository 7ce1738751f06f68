#pragma once

#include <functional>
#include <map>
#include <set>
#include <vector>

#include "orvane/core/result.h"
#include "orvane/delta/internal/loose_elements.h"
#include "orvane/delta/internal/stand_ins.h"
#include "orvane/delta/internal/user_data_index.h"
#include "orvane/schema60/delta.h"

/// User data as one operation changes all that belongs to an element: a `UserData` is known by its type
/// there, and a `UserValue` in it by its title.
namespace orvane_api {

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
    std::map<String, Object*> byType;
  };

  /// Whether type and title lead to a value, and to no other.
  static bool IsIdentified(UserDataIndex& index, Object* value, String const& type, String const& title);
  /// The `UserData` that an operation carries for one of that type.
  Object* UseUserData(Object* owner, String const& type);

  StandIns& standIns_;
  AddModify addModify_;
  std::map<Object*, Group> groups_;
  std::set<std::pair<Object*, String>> changedTitles_;
  UserDataIndex master_;
  UserDataIndex modified_;
};

/// Puts the user data that an operation carries into an element.
void MergeUserData(Object& element, orvane60::DeltaModify& modify, LooseElements& loose, Result& result);

}  // namespace orvane_api
