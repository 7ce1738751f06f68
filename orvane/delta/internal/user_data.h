#pragma once

#include <memory>
#include <vector>

#include "orvane/core/result.h"
#include "orvane/schema60/delta.h"

/// User data as operations change it: a `UserData` is known by its type, and a `UserValue` in it by its
/// title.
namespace orvane_api {

/// Puts the user data that an operation carries into an element. Values take the place of those with the same
/// title, which the caller gets and frees.
void MergeUserData(Object& element, orvane60::DeltaModify& modify,
                   std::vector<std::unique_ptr<Object>>& replaced, Result& result);

}  // namespace orvane_api
