#pragma once

#include "orvane/core/result.h"

namespace orvane_api {

class Object;

/// Copies an object as the flags of `Object::CopyFlags` say. There is a copy whenever the class can be made,
/// also when the result holds errors.
Result CopyObject(Object const* source, Object*& copy, unsigned flags);

}  // namespace orvane_api
