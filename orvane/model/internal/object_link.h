#pragma once

#include <cstdint>

#include "orvane/core/allocator.h"

namespace orvane_api {

class Object;

/// What references to an object hold in place of its address: it tells the object as long as it lives, and null
/// from then on. An object has one link at most, made when the first reference needs it.
struct ObjectLink : Allocator {
  Object* object;
  std::uint32_t uses;  // the references that hold it, and the object itself while it lives
};

}  // namespace orvane_api
