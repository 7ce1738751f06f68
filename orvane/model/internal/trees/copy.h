#pragma once

#include "orvane/core/result.h"

namespace orvane_api {

class Object;

/// A further flag beside `Object::CopyFlags`: the copies get no ids, so that they fit into any tree, even
/// several times. References between copied objects lead to the copies; others keep their targets.
constexpr unsigned kCopyWithoutIds = 16;

/// Copies an object; for the flags, see `Object::CopyFlags`. Makes a copy whenever the class can be
/// instantiated, even if the result has errors.
Result CopyObject(Object const* source, Object*& copy, unsigned flags);

}  // namespace orvane_api
