#include <memory>

#include "orvane/delta/internal/engine.h"
#include "orvane/schema60/delta.h"

namespace orvane_api {

Result ApplyDelta(orvane60::ORVANEDelta* delta, Object*, Configuration*) {
  std::unique_ptr<orvane60::ORVANEDelta> const consumed(delta);
  return Result(6, "not implemented");
}

}  // namespace orvane_api
