#pragma once

#include "orvane/core/result.h"

namespace orvane_api {

class Object;

/// Beside `Object::CopyFlags`: the copies have no ids. References among them follow, those to other objects
/// hold on to these: so the copies fit into any tree, more than once.
constexpr unsigned kCopyWithoutIds = 16;

/// Copies an object as the flags of `Object::CopyFlags` say. There is a copy whenever the class can be made,
/// also when the result holds errors.
Result CopyObject(Object const* source, Object*& copy, unsigned flags);

}  // namespace orvane_api
