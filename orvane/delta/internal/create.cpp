#include "orvane/delta/internal/engine.h"

namespace orvane_api {

Result CreateDelta(Object*, Object*, orvane60::ORVANEDelta*&, Configuration*) {
  return Result(6, "not implemented");
}

}  // namespace orvane_api
