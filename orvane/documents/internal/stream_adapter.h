#pragma once

#include "orvane/documents/adapter.h"

namespace orvane_api {

class Stream;

/// The locator through which a document is read from, or written to, a stream in memory. It holds the
/// stream's address, so whoever takes a locator from a document has to refuse those that `IsStreamLocator`
/// knows.
String MakeStreamLocator(Stream const& stream, String const& format);
bool IsStreamLocator(Pointer const& pointer);

}  // namespace orvane_api

namespace orvane_adapter {

/// Gives the adapter above it the stream whose address is that adapter's context. It owns nothing.
class STREAM : public orvane_api::Adapter {
 public:
  ~STREAM() override;

  orvane_api::PluginDescriptor* GetPluginDescriptor() const override;
  void Process(orvane_api::PluginProcessData* data) override;
};

}  // namespace orvane_adapter
