#pragma once

#include "orvane/model/internal/objects/class_data.h"

namespace orvane_api {

/// Gives a new document the attributes that each one has.
void DescribeDocument(ClassData& document);
/// Sets the attributes "date" and "time": with `force` always, else where they are missing.
void StampDocument(ClassData& document, bool force, bool markChanged);

}  // namespace orvane_api
