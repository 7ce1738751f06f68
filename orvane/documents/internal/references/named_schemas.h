#pragma once

#include "orvane/core/pointer.h"

namespace orvane_api {

class Object;

/// The schema file that an element names. An invalid pointer if there is none, or the document lies nowhere.
/// With `home`, the one that it would name if its document lay there.
Pointer FindSchema(Object* element, Pointer const* home = nullptr);
/// Whether both are one schema file, or copies of it. Not if it needs others, which may differ.
bool AreSameSchema(Pointer const& a, Pointer const& b);

}  // namespace orvane_api
