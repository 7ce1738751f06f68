#pragma once

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/own_adapter.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_adapter {

/// Turns the stream of the adapter below into documents of the object model, and back. It keeps no state
/// between two calls.
class NativeAdapter : public orvane_api::OwnAdapter<NativeAdapter> {
 public:
  static constexpr orvane_api::AdapterProperties kProperties{orvane_api::kNativeFormat, "Orvane Format",
                                                             "orvane;xml;qzvxml"};

  void Process(orvane_api::PluginProcessData* data) override;

 private:
  void Load(orvane_api::PluginProcessData const& data);
  /// Returns the documents that the resolver knows, else loads them.
  void Import(orvane_api::PluginProcessData const& data);
  /// Gives the documents an author and a date where these are missing, and saves them.
  void Export(orvane_api::PluginProcessData const& data);
  void Save(orvane_api::PluginProcessData const& data);
  /// Finds the element that the next adapter's context names, in the document whose reference made the chain.
  void GetDocuments(orvane_api::PluginProcessData const& data);
};

}  // namespace orvane_adapter
