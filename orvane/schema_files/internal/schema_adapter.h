#pragma once

#include "orvane/documents/adapter.h"

namespace orvane_adapter {

using namespace orvane_api;

/// Makes classes of the types in a schema file. It answers with handles of the format "XSD", each of which
/// holds a `ClassDescriptor` and one use of it.
class ORVANESchema : public Adapter {
 public:
  ~ORVANESchema() override;

  PluginDescriptor* GetPluginDescriptor() const override;
  void Process(PluginProcessData* data) override;

 private:
  void Load(PluginProcessData const& data);
};

}  // namespace orvane_adapter
