#pragma once

#include "orvane/structure/internal/steps.h"

namespace orvane_api {

/// Which revision views something can be taken over from.
struct ViewClass {
  char const* name;
  bool (*matches)(Object const* view);
};

/// What an occurrence or an instance takes over from: the last instance of an occurrence's path, else the
/// revision view that either places. It must be there.
Object* GetLevelAbove(Steps& steps, Object* usage, ViewClass const& viewClass);

}  // namespace orvane_api
