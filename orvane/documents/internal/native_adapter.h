#pragma once

#include <memory>

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/documents/adapter.h"
#include "orvane/model/internal/stored_id.h"

namespace orvane_api {
class SavedNetwork;
class Stream;
}  // namespace orvane_api

namespace orvane_adapter {

using namespace orvane_api;

/// Turns the stream of the adapter below into documents of the object model, and back. It keeps nothing
/// between two calls.
class ORVANE : public Adapter {
 public:
  ~ORVANE() override;

  PluginDescriptor* GetPluginDescriptor() const override;
  void Process(PluginProcessData* data) override;

 private:
  /// Answers with the documents that the resolver knows, else loads them.
  void Import(PluginProcessData const& data);
  void Load(PluginProcessData const& data);
  /// Saves documents that also tell who made them, and when.
  void Export(PluginProcessData const& data);
  void Save(PluginProcessData const& data);
  /// Finds what the adapter above needs in the documents from which it is reached.
  void GetDocuments(PluginProcessData const& data);

  std::unique_ptr<Stream> OpenStream(PluginProcessData const& data, unsigned mode, Result& result);
  void Write(Object* object, PluginProcessData const& data, SavedNetwork& network, Result& result);
};

/// The key under which this adapter hands itself what one load or one save knows of all its documents: a
/// `ReferenceResolver` with LOAD, a `SavedNetwork` with SAVE. Without it, the document is the first.
constexpr int kNetworkKey = 13;

/// The id that a locator means, also behind "id=". The caller releases it.
StoredId GetIdOfLocator(String const& locator);

}  // namespace orvane_adapter
