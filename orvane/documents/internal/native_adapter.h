#pragma once

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/own_adapter.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_adapter {

using namespace orvane_api;

/// Turns the stream of the adapter below into documents of the object model, and back. It keeps nothing
/// between two calls.
class ORVANE : public OwnAdapter<ORVANE> {
 public:
  static constexpr AdapterProperties kProperties{kNativeFormat, "Orvane Format", "orvane;xml;qzvxml"};

  void Process(PluginProcessData* data) override;

 private:
  void Load(PluginProcessData const& data);
  /// Answers with the documents that the resolver knows, else loads them.
  void Import(PluginProcessData const& data);
  /// Saves documents that also tell who made them, and when.
  void Export(PluginProcessData const& data);
  void Save(PluginProcessData const& data);
  /// Finds what the adapter above needs in the documents from which it is reached.
  void GetDocuments(PluginProcessData const& data);
};

}  // namespace orvane_adapter
