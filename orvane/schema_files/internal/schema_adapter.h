#pragma once

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/own_adapter.h"

namespace orvane_adapter {

using namespace orvane_api;

/// Makes classes of the types in a schema file. It answers with handles of the format "XSD", each of which
/// holds a `ClassDescriptor` and one use of it.
class ORVANESchema : public OwnAdapter<ORVANESchema> {
 public:
  static constexpr AdapterProperties kProperties{
      .format = kSchemaFormat, .description = "Orvane Schema Format", .extensions = "xsd", .isSerial = true};

  void Process(PluginProcessData* data) override;

 private:
  void Load(PluginProcessData const& data);
};

}  // namespace orvane_adapter
