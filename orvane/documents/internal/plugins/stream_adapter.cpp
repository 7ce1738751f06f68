/*
 * Passes streams in memory through an adapter chain by writing a stream's address into a locator
 * as text and reading it back. On GET, the adapter parses the context of the adapter above it and
 * gives out the stream only if LivingStreams contains that address. On LOAD, it sends a GET of its
 * own to the adapter below and adds the stream it receives to the caller's documents.
 */
#include "orvane/documents/internal/plugins/stream_adapter.h"

#include <charconv>
#include <cstdint>
#include <memory>
#include <string>

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/living_streams.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"

namespace orvane_api {

String MakeStreamLocator(Stream const& stream, String const& format) {
  // The address stands between the two formats, so it becomes the context of the adapter for
  // `format`, which is where FindStream gets it.
  return String::Format("#ORVANE(STREAM-doc/%p/", static_cast<void const*>(&stream)) + format + "-doc)";
}

bool IsStreamLocator(Pointer const& pointer) {
  for (int i = 0; i < pointer.GetAdapterCount(); ++i) {
    if (pointer.GetAdapterType(i) == kStreamFormat) return true;
  }
  return false;
}

}  // namespace orvane_api

namespace orvane_adapter {

using namespace orvane_api;

namespace {

StreamAdapter::Registration const registration;

/// Reads what "%p" writes; null for anything else.
void* ReadAddress(String const& text) {
  std::string digits = ToUtf8(text.View());
  if (!digits.starts_with("0x")) return nullptr;
  std::uintptr_t address = 0;
  char const* end = digits.data() + digits.size();
  auto read = std::from_chars(digits.data() + 2, end, address, 16);
  // The number has to reach the end of the text, or "0x1fg" would pass as 0x1f. "0x" alone and a
  // number too large for an address fail by the error code.
  return read.ec == std::errc() && read.ptr == end ? reinterpret_cast<void*>(address) : nullptr;
}

/// Returns a stream only if one exists at the address, which may come from anywhere.
void FindStream(String const& address, PluginProcessData const& data) {
  void* stream = ReadAddress(address);
  auto* found = data.Get<Stream*>(kStreamKey);
  // Text that is no address adds no error and leaves the caller's pointer as it was. Only a
  // well-formed address without a stream is reported.
  if (!stream || !found) return;
  if (LivingStreams::Contains(stream)) {
    *found = static_cast<Stream*>(stream);
  } else if (auto* result = data.Get<Result>(kResultKey)) {
    result->AddError(kDocumentFailure, String("There is no stream at ") + address);
  }
}

/// Loads the stream of the adapter below as a document: a handle that holds the stream.
void Load(Adapter& below, PluginProcessData const& data) {
  Result loaded;
  unsigned mode = kAdapterMode | kReadMode;
  Stream* stream = nullptr;
  PluginProcessData request(ORVANE_OP_ADAPTER_GET);
  request.Set(kResultKey, &loaded);
  request.Set(kConfigurationKey, data.Get<void>(kConfigurationKey));
  request.Set(kModeKey, &mode);
  request.Set(kStreamKey, &stream);
  Send(below, request);

  // Deletes the stream on every path that doesn't hand it on, such as a failed request or a caller
  // without a list of documents.
  std::unique_ptr<Stream> owned(stream);
  auto* documents = data.Get<Array<Handle>>(kDocumentsKey);
  if (stream && documents && loaded.Ok()) {
    documents->Add(Handle(owned.release(), kStreamFormat));
  } else if (auto* result = data.Get<Result>(kResultKey)) {
    result->Merge(loaded);
  }
}

}  // namespace

void StreamAdapter::Process(PluginProcessData* data) {
  switch (data->operation) {
    case ORVANE_OP_ADAPTER_GET:
      // In "#ORVANE(STREAM-doc/0x10/TEST-doc)" the next adapter is TEST and its context is "0x10".
      if (GetNext()) FindStream(GetNext()->GetContext(), *data);
      break;
    case ORVANE_OP_ADAPTER_LOAD:
      if (GetPrevious()) Load(*GetPrevious(), *data);
      break;
    case ORVANE_OP_ADAPTER_RESET:
      break;
    case ORVANE_OP_ADAPTER_CLONE:
      if (auto* clone = data->Get<Adapter*>(kCloneKey)) *clone = New<StreamAdapter>();
      break;
    default:
      Adapter::Process(data);
  }
}

}  // namespace orvane_adapter
