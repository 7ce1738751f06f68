#pragma once

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/own_adapter.h"

namespace orvane_adapter {

/// Makes classes of the types in a schema file. Returns handles of the format "XSD", each of which holds a
/// `ClassDescriptor` and one use of it.
class SchemaAdapter : public orvane_api::OwnAdapter<SchemaAdapter> {
 public:
  static constexpr orvane_api::AdapterProperties kProperties{.format = orvane_api::kSchemaFormat,
                                                             .description = "Orvane Schema Format",
                                                             .extensions = "xsd",
                                                             .isSerial = true};

  void Process(orvane_api::PluginProcessData* data) override;

 private:
  void Load(orvane_api::PluginProcessData const& data);
};

}  // namespace orvane_adapter
