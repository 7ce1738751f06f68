#include "orvane/schema60/delta.h"

#include "orvane/delta/internal/engine.h"

namespace orvane60 {

orvane_api::Result ORVANEDelta::Create(orvane_api::Object* master, orvane_api::Object* modified,
                                       ORVANEDelta*& delta, orvane_api::Configuration* configuration) {
  delta = nullptr;
  return orvane_api::CreateDelta(master, modified, delta, configuration);
}

orvane_api::Result ORVANEDelta::Apply(orvane_api::Object* target, orvane_api::Configuration* configuration) {
  return orvane_api::ApplyDelta(this, target, configuration);
}

}  // namespace orvane60
