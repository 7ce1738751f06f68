/*
 * Both operations answer with code 6 and do no work; `Create` first nulls its output, so a caller
 * can't go on with a stale pointer.
 */
#include "orvane/schema60/delta.h"

namespace orvane60 {

static orvane_api::Result NotImplemented() { return orvane_api::Result(6, "not implemented"); }

orvane_api::Result ORVANEDelta::Create(orvane_api::Object*, orvane_api::Object*, ORVANEDelta*& delta,
                                       orvane_api::Configuration*) {
  delta = nullptr;
  return NotImplemented();
}

orvane_api::Result ORVANEDelta::Apply(orvane_api::Object*, orvane_api::Configuration*) {
  return NotImplemented();
}

}  // namespace orvane60
