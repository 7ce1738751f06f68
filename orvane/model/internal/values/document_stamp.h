#pragma once

#include "orvane/model/internal/objects/class_data.h"

namespace orvane_api {

/// Sets the attributes that every new document has.
void DescribeDocument(ClassData& document);
/// Sets the attributes "date" and "time". Without `force`, existing ones stay.
void StampDocument(ClassData& document, bool force, bool markChanged);

}  // namespace orvane_api
