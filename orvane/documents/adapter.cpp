#include "orvane/documents/adapter.h"

#include <filesystem>

#include "orvane/core/containers.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/core/internal/replacing_file_stream.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/core/stream.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/document_services.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plain_names.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {
namespace {

constexpr char const* kOperationNames[] = {
    "ORVANE_OP_ADAPTER_IMPORT",    "ORVANE_OP_ADAPTER_EXPORT",   "ORVANE_OP_ADAPTER_GET",
    "ORVANE_OP_ADAPTER_LOAD",      "ORVANE_OP_ADAPTER_SAVE",     "ORVANE_OP_ADAPTER_LOCATE",
    "ORVANE_OP_ADAPTER_DESTROY",   "ORVANE_OP_ADAPTER_RESET",    "ORVANE_OP_ADAPTER_CLONE",
    "ORVANE_OP_ADAPTER_INITALISE", "ORVANE_OP_ADAPTER_TERMINATE"};

/// The error for an operation that an adapter doesn't serve: for the last three only a warning.
Error RefuseOperation(Adapter const& adapter, int operation) {
  String message = adapter.GetFormat();
  if (operation < ORVANE_OP_ADAPTER_IMPORT || operation > ORVANE_OP_ADAPTER_TERMINATE) {
    message += ":: invalid operation code.";
    return Error(kNotImplemented, message);
  }
  message += "::";
  message += kOperationNames[operation - 1];
  message += " not implemented.";
  return Error(kNotImplemented,
               operation < ORVANE_OP_ADAPTER_CLONE ? ErrorSeverity::Error : ErrorSeverity::Warning, message);
}

/// A path below a place; either may be empty.
String Join(String const& place, String const& path) {
  if (place.IsEmpty()) return path;
  String joined = place;
  if (!path.IsEmpty() && !place.EndsWith("/")) joined += "/";
  joined += path;
  return joined;
}

bool IsRelative(String const& path) { return Pointer(path).IsRelative(); }

bool IsInPackage(Adapter const& adapter) {
  for (Adapter* below = adapter.GetPrevious(); below; below = below->GetPrevious()) {
    if (below->GetFormat() == kPackageFormat) return true;
  }
  return false;
}

/// Whether the adapter, or one above it, reads the target of a reference, not a file that a caller named.
bool IsForReference(Adapter const& adapter) {
  for (Adapter const* above = &adapter; above; above = above->GetNext()) {
    if (AdapterRecord::Of(*above).currentDocument) return true;
  }
  return false;
}

/// Whether the document to save already lies in the file that the adapter is going to write.
bool LiesInTargetFile(Adapter const& adapter, PluginProcessData const& save) {
  auto const* const documents = save.Get<Array<Handle>>(kDocumentsKey);
  Object* const document = documents && documents->GetSize() > 0 ? (*documents)[0].GetObject() : nullptr;
  Pointer place;
  adapter.ConstructPointer(place);
  return document && LiesInFile(document->GetRoot(), place);
}

/// Whether a save writes to exactly this path, since it leads to an existing file, a device or a pipe. A file
/// without an extension counts only if the document lies there.
bool WritesToExactPath(String const& path, Adapter const& adapter, PluginProcessData const& save) {
  std::filesystem::path const file = ToUtf8(GetFilePath(Pointer(path)).View());
  std::error_code isMissing;
  if (IsPipeOrDevice(file)) return true;
  return std::filesystem::is_regular_file(file, isMissing) &&
         (file.has_extension() || LiesInTargetFile(adapter, save));
}

/// Turns a document's name into a file name that every file system accepts, with an extension of the format
/// if it has none.
String MakeFileName(Adapter const& format, String const& document) {
  String const name = ReplaceEach(kNotInFileNames, document);
  if (format.GetFormat().IsEmpty() || IsInPackage(format) || name.Find(".") >= 0) return name;
  return PluginRegistry::AddExtension(*format.GetPluginDescriptor(), name);
}

}  // namespace

void DestroyDesignated(Handle const& handle) {
  std::unique_ptr<Adapter> adapter(
      static_cast<Adapter*>(PluginRegistry::FindInstance(kAdapterPlugin, handle.GetFormat())));
  if (!adapter) return;
  Result ignored;
  Array<Handle> handles(1, &handle);
  PluginProcessData data(ORVANE_OP_ADAPTER_DESTROY);
  data.Set(kResultKey, &ignored);
  data.Set(kDocumentsKey, &handles);
  Send(*adapter, data);
}

Adapter::Adapter() : record_(New<AdapterRecord>()) {}

Adapter::~Adapter() {
  if (record_->ownsPrevious) delete record_->previous;
}

PluginDescriptor* Adapter::GetPluginDescriptor() const { return GetStaticPluginDescriptor(); }
PluginDescriptor* Adapter::GetStaticPluginDescriptor() {
  return PluginRegistry::GetBaseDescriptor(kAdapterPlugin);
}

String const& Adapter::GetFormat() const { return GetPluginDescriptor()->GetName(); }
String const& Adapter::GetContext() const { return record_->context; }
void Adapter::SetContext(String const& context) { record_->context = context; }
Adapter* Adapter::GetPrevious() const { return record_->previous; }
void Adapter::SetPrevious(Adapter* below) { record_->previous = below; }
Adapter* Adapter::GetNext() const { return record_->next; }
void Adapter::SetNext(Adapter* above) { record_->next = above; }

void Adapter::Process(PluginProcessData* data) {
  if (data->operation == ORVANE_OP_ADAPTER_GET) {
    OpenStream(*data);
  } else if (auto* result = data->Get<Result>(kResultKey)) {
    result->AddError(RefuseOperation(*this, data->operation));
  }
}

/// The path of a document that the adapter above calls `name`.
String Adapter::GetPath(String const& name) const {
  String path = Join(GetContext(), name);
  for (Adapter* below = GetPrevious(); below; below = below->GetPrevious()) {
    if (!below->GetFormat().IsEmpty()) continue;
    if (!IsRelative(path)) break;
    path = Join(below->GetContext(), path);
  }
  return path;
}

/// Asks a resolver to open the document of the adapter above.
void Adapter::OpenStream(PluginProcessData const& data) {
  Adapter* reader = GetNext();
  if (!reader) return;
  auto* mode = data.Get<unsigned>(kModeKey);
  String name = reader->GetContext();
  String path = GetPath(name);
  if (mode && (*mode & kWriteMode) && !WritesToExactPath(path, *reader, data)) {
    name = MakeFileName(*reader, name);
    path = GetPath(name);
  }

  auto* configuration = data.Get<Configuration>(kConfigurationKey);
  auto* given = data.Get<URIResolver>(kResolverKey);
  URIResolverRef resolver(given ? given : FindAttachedResolver(configuration));
  unsigned requested = mode ? *mode : kReadMode;
  if (IsForReference(*reader)) requested |= kRegularFileMode;
  String const asked = GetFilePath(Pointer(path));  // may throw, so before there is a stream
  PluginProcessData request(URIResolver::kOpen);
  for (int key : {kResultKey, kConfigurationKey, kStreamKey}) request.Set(key, data.Get<void>(key));
  request.Set(kModeKey, &requested);
  request.Set(kPathKey, &path);
  reader->SetContext(name);
  Send(*resolver.Get(), request);
  auto* const stream = data.Get<Stream*>(kStreamKey);
  auto* const file = stream ? dynamic_cast<ReplacingFileStream*>(*stream) : nullptr;
  if (!file || !record_->replacements) return;
  // A resolver that opens another path decides itself whether a file may be replaced there.
  bool const isAsked = file->GetName() == asked;
  file->WaitFor(*record_->replacements, record_->opensNewFiles && isAsked);
}

void Adapter::ConstructPointer(Pointer& pointer) const {
  // The lowest adapters of a chain hold only places, those above them formats. Where a place stands on a
  // format, the adapters below the place belong to another document.
  VectorOf<Adapter const*> chain = {this};
  for (Adapter const* below = GetPrevious(); below; below = below->GetPrevious()) {
    if (chain.back()->GetFormat().IsEmpty() && !below->GetFormat().IsEmpty()) break;
    chain.push_back(below);
  }

  pointer.Reset();
  String place;
  std::size_t step = chain.size();
  while (step > 0 && chain[step - 1]->GetFormat().IsEmpty()) {
    String const& context = chain[--step]->GetContext();
    // Append a name: a root alone, like "file:///", has no path that tells whether it is relative.
    bool const isRelative = IsRelative(Join(context, "file"));
    place = isRelative ? Join(place, context) : context;
  }
  if (step == 0) return;
  // A relative place in a package starts from the package's folder.
  for (Adapter const* below = chain.back()->GetPrevious(); below && IsRelative(Join(place, "file"));
       below = below->GetPrevious()) {
    if (below->GetFormat().IsEmpty()) place = Join(below->GetContext(), place);
  }
  String const& file = chain[step - 1]->GetContext();
  if (!file.IsEmpty()) pointer.Parse(Join(place, file));
  for (; step > 0; --step) {
    pointer.Add(chain[step - 1]->GetFormat(), step > 1 ? chain[step - 2]->GetContext() : String());
  }
}

}  // namespace orvane_api
