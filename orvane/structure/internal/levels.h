#pragma once

#include "orvane/structure/internal/steps.h"

namespace orvane_api {

/// The revision views from which something can be inherited.
struct ViewClass {
  char const* name;
  bool (*matches)(Object const* view);
};

/// The object from which an occurrence or an instance inherits: the last instance of an occurrence's path, or
/// else the revision view that `usage` places. Fails when there is none.
Object* GetLevelAbove(Steps& steps, Object* usage, ViewClass const& viewClass);

}  // namespace orvane_api
