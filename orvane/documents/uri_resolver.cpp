/*
 * Opens files and web addresses as streams, keeps track of which document belongs to which place,
 * and chooses the resolver that a thread uses. Requests to open arrive in Process, which passes
 * them through OpenStream and, for files, OpenFile; failures become errors in the result and leave
 * no stream. The calls about documents are handed to the registry that each resolver owns.
 */
#include "orvane/documents/uri_resolver.h"

#include <filesystem>

#include "orvane/core/exception.h"
#include "orvane/core/file_stream.h"
#include "orvane/core/http_stream.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/replacing_file_stream.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/pointer.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/documents/internal/references/document_registry.h"
#include "orvane/documents/library.h"

namespace orvane_api {
namespace {

std::unique_ptr<Stream> OpenFile(String const& path, unsigned mode) {
  std::error_code isMissing;
  // With the error code, is_regular_file returns false instead of throwing, so a path that doesn't
  // exist is refused here like a pipe.
  if (mode & kRegularFileMode && !std::filesystem::is_regular_file(ToUtf8(path.View()), isMissing)) {
    throw Exception(Exception::kStreamFailed);
  }
  constexpr unsigned kAccess = kReadMode | kWriteMode | kAppendMode | kCreateMode;
  unsigned const access = mode & kAccess;
  // Compares the access bits as a whole: writing combined with appending, for example, doesn't
  // count as writing anew and opens the file in place.
  bool const writesAnew = access == kWriteMode || access == (kReadMode | kWriteMode | kCreateMode);
  if (!writesAnew) return std::make_unique<FileStream>(path, mode);
  return std::make_unique<ReplacingFileStream>(path, access);
}

std::unique_ptr<Stream> OpenStream(String const& location, unsigned mode, Result& result) {
  Pointer pointer(location);
  String scheme = pointer.GetScheme().LowerCase();
  if (scheme == "http" || scheme == "https") {
    // Other bits of the mode are dropped here, as the stream is opened for reading in any case.
    if (!(mode & (kWriteMode | kAppendMode))) return std::make_unique<HTTPStream>(location, kReadMode);
    result.AddError(kFailure, "Cannot write to http: or https: streams");
  } else if (scheme.IsEmpty() || scheme == "file") {
    String path = GetFilePath(pointer);
    try {
      return OpenFile(path, mode);
    } catch (Exception const&) {
      result.AddError(kFailure, "Cannot open file: " + path);
    }
  } else {
    result.AddError(kFailure, "Default URIResolver supports only file:, http: and https: streams.");
  }
  return nullptr;
}

}  // namespace

URIResolver::URIResolver() : registry_(New<DocumentRegistry>()) {}
// Defined here because the header only declares DocumentRegistry, and unique_ptr needs the
// complete type to delete it.
URIResolver::~URIResolver() = default;

PluginDescriptor* URIResolver::GetPluginDescriptor() const { return GetStaticPluginDescriptor(); }
PluginDescriptor* URIResolver::GetStaticPluginDescriptor() {
  return PluginRegistry::GetBaseDescriptor(kURIResolverPlugin);
}

void URIResolver::Process(PluginProcessData* data) {
  Result ignored;
  auto* result = data->Get<Result>(kResultKey);
  if (!result) result = &ignored;
  switch (data->operation) {
    case kMayResolve:
    case kMayLoad:
      // Permits every reference and file. A derived class that wants to refuse some has to handle
      // these operations itself.
      if (auto* answer = data->Get<int>(kAnswerKey)) *answer = 1;
      break;
    case kOpen: {
      auto* location = data->Get<String>(kPathKey);
      auto* mode = data->Get<unsigned>(kModeKey);
      auto* stream = data->Get<Stream*>(kStreamKey);
      // Ownership passes to the caller, who also gets null on failure. Without a mode the location
      // is opened for reading; without a location or a place for the stream, nothing happens.
      if (location && stream) *stream = OpenStream(*location, mode ? *mode : kReadMode, *result).release();
      break;
    }
    default:
      result->AddError(kFailure, "Unknown resolver operation");
  }
}

Result URIResolver::RegisterObject(Handle const& document, Pointer const& pointer) {
  // A stream's address may belong to another stream later.
  if (!IsStreamLocator(pointer)) registry_->Add(document, pointer);
  return Result();
}

Result URIResolver::DeregisterObject(Handle const& document) {
  registry_->Remove(document);
  return Result();
}

int URIResolver::FindObjects(Pointer const& pointer, Array<Handle>& documents) {
  documents.RemoveAll();
  if (pointer.GetFormat() == "ZQ") {  // several documents of this format may share a place
    registry_->FindAll(pointer, documents);
  } else {
    registry_->Find(pointer, documents);
  }
  return documents.GetSize() > 0;
}

int URIResolver::FindPointer(Handle const& document, Pointer& pointer) {
  return registry_->FindPlace(document, pointer);
}

int URIResolver::ReplaceObject(Handle const& document, Handle const& replacement) {
  return registry_->Replace(document, replacement);
}

// --- The resolver in use ---

namespace {

thread_local URIResolver* current = nullptr;

}  // namespace

// Only a resolver created here goes into own_, so a given or shared one outlives this object.
// outer_ takes the old value of current before the body changes it.
URIResolverRef::URIResolverRef(URIResolver* given) : resolver_(given ? given : current), outer_(current) {
  if (!resolver_) {
    bool isNew;
    resolver_ = static_cast<URIResolver*>(
        PluginRegistry::FindInstance(kURIResolverPlugin, String(), nullptr, &isNew));
    own_.reset(resolver_);
  }
  // With multithreading current stays as it was, so a nested instance without a given resolver
  // doesn't find this one.
  if (!Multithreading()) current = resolver_;
}

// Runs before own_ deletes its resolver, so current doesn't point to a deleted one. Another order
// of destruction would restore the wrong value.
URIResolverRef::~URIResolverRef() { current = outer_; }

URIResolver* URIResolverRef::GetURIResolver() { return current; }

}  // namespace orvane_api
