#pragma once

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/reference_repair.h"
#include "orvane/schema60/delta.h"

namespace orvane_api {

/// Changes one attribute of an element, or its content, as `modify` says. `targets` are the elements that
/// `modify` refers to as values.
void SetValue(Object& element, orvane60::DeltaModify const& modify, VectorOf<Object*> const& targets,
              IdChanges const& idChanges, Result& result);

}  // namespace orvane_api
