#pragma once

#include "orvane/documents/internal/plugins/own_adapter.h"

namespace orvane_api {

class Stream;

/// The format of handles that hold a stream.
inline constexpr char kStreamFormat[] = "STREAM";

/// The locator through which a document is read from, or written to, a stream in memory. It contains the
/// stream's address, so a locator that comes from a document must be refused if `IsStreamLocator` is true.
String MakeStreamLocator(Stream const& stream, String const& format);
bool IsStreamLocator(Pointer const& pointer);

}  // namespace orvane_api

namespace orvane_adapter {

/// Gives the adapter above it the stream whose address is that adapter's context. It doesn't own the stream.
class StreamAdapter : public orvane_api::OwnAdapter<StreamAdapter> {
 public:
  static constexpr orvane_api::AdapterProperties kProperties{orvane_api::kStreamFormat,
                                                             "Internal STREAM Support"};

  void Process(orvane_api::PluginProcessData* data) override;
};

}  // namespace orvane_adapter
