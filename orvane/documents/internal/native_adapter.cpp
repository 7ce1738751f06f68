#include "orvane/documents/internal/native_adapter.h"

#include <optional>

#include "orvane/core/exception.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/pointer.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/adapter_record.h"
#include "orvane/documents/internal/application_record.h"
#include "orvane/documents/internal/attached_plugins.h"
#include "orvane/documents/internal/document_uses.h"
#include "orvane/documents/internal/load_driver.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/native_writer.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugin_lock.h"
#include "orvane/documents/internal/reference_resolver.h"
#include "orvane/documents/internal/saved_network.h"
#include "orvane/documents/internal/stream_adapter.h"
#include "orvane/documents/parser.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/document_network.h"
#include "orvane/model/internal/document_place.h"
#include "orvane/model/internal/document_stamp.h"
#include "orvane/model/internal/text_values.h"
#include "orvane/model/link_node.h"

namespace orvane_adapter {
namespace {

constexpr char kTransformOption[] = "adapters/ORVANE/export/transform";
constexpr char kRecordOption[] = "adapters/ORVANE/export/orvane_sdk_version";
constexpr int kWriteFailure = 258;
constexpr unsigned kLoadMode = 0x30001;
constexpr unsigned kSaveMode = 0x10002;

PluginDescriptor* descriptor = nullptr;

int Describe(void* argument) {
  if (!argument) return 0;
  descriptor = static_cast<PluginDescriptor*>(argument);
  descriptor->SetType(kAdapterPlugin);
  descriptor->SetName(kNativeFormat);
  descriptor->SetBase(Adapter::GetStaticPluginDescriptor());
  descriptor->SetInstanceFunction([]() -> void* { return new ORVANE; });
  descriptor->SetPropertiesFunction([](PluginDescriptor*, Configuration* properties) {
    properties->Set("FORMAT", kNativeFormat);
    properties->Set("DESCRIPTION", "Orvane Format");
    properties->Set("FILE_EXTENSIONS", "orvane;xml;qzvxml");
    properties->Set("THREADING", "MULTIPLE");
  });
  return 1;
}

LinkNode const node(Describe, LinkNode::kPlugin);

Object* GetRoot(Object* object) { return ObjectAccessGuard(object)->GetRoot(); }

bool IsDocument(Object* object) {
  ClassDescriptorImpl* objectClass = ObjectAccessGuard(object)->GetClass();
  return objectClass && objectClass->IsDocumentBase();
}

Array<Handle> const& GetHandles(PluginProcessData const& data) {
  static Array<Handle> const none;
  auto const* handles = data.Get<Array<Handle>>(kDocumentsKey);
  return handles ? *handles : none;
}

/// Where an operation reports: a caller may want no report.
class ReportTo {
 public:
  explicit ReportTo(PluginProcessData const& data) : given_(data.Get<Result>(kResultKey)) {}
  operator Result&() { return given_ ? *given_ : ignored_; }
  Result* operator->() { return given_ ? given_ : &ignored_; }

 private:
  Result* given_;
  Result ignored_;
};

URIResolver* FindResolver(PluginProcessData const& data) {
  auto* given = data.Get<URIResolver>(kResolverKey);
  return given ? given : FindAttachedResolver(data.Get<Configuration>(kConfigurationKey));
}

void Locate(PluginProcessData const& data) {
  auto* targets = data.Get<Array<Handle>>(kTargetsKey);
  if (!targets) return;
  auto const* text = data.Get<char16_t const>(kLocatorTextKey);
  auto const* locator = data.Get<String>(kLocatorKey);
  StoredId const id = GetIdOfLocator(text ? String(text) : locator ? *locator : String());
  for (Handle const& handle : GetHandles(data)) {
    if (!handle.GetObject()) continue;
    Object* const root = GetRoot(handle.GetObject());
    Object* const target = id.IsEmpty() ? root : ObjectAccessGuard(root)->ResolveId(id);
    if (target) targets->Add(Handle(target));
  }
  id.Release();
}

/// An object that belongs to another stays.
void DestroyDocuments(PluginProcessData const& data) {
  for (Handle const& handle : GetHandles(data)) {
    Object* const object = handle.GetObject();
    if (object && !ObjectAccessGuard(object)->GetOwner()) delete object;
  }
}

// --- Loading ---

/// Reads the documents of a stream, or none.
void ReadDocuments(Stream& stream, Configuration* options, ReferenceResolver::LoadedFile& file) {
  try {
    LoadStream(&stream, options, file.documents, file.references, file.result);
  } catch (...) {
    for (Object* document : file.documents) delete document;
    throw;
  }
}

/// From now on the document is known as what lies in a place. A stream in memory is none.
void SettleDocument(Object* document, Pointer const& place, URIResolver& resolver) {
  if (IsStreamLocator(place)) return;
  resolver.RegisterObject(Handle(document), place);
  // Only a caller's resolver may give relative places a meaning of its own.
  bool const isCallersOwn = Permission(resolver, nullptr).IsAsked();
  SetPlace(document, (isCallersOwn ? place : MakeAbsolute(place)).GetString());
}

// --- Saving ---

/// Sets an attribute that tells something of the document as a file. That is no change of its content.
void SetQuietly(Object* document, char const* name, char const* value) {
  SetText(*ObjectAccessGuard(document), String(name), String(value).View(), {.markChanged = false});
}

void SetSchemaVersion(Object* document) {
  double version = 0;
  document->GetAttributeValue("schemaVersion", version);
  if (version != 6) SetQuietly(document, "schemaVersion", "6.0");
}

/// Whether only the text of one object is wanted, not that of its document.
bool IsExcerpt(Configuration const* options) {
  String const mode = GetOption(options, "adapters/ORVANE/export/mode");
  return mode.Find("xml_only") >= 0 && mode.Find("pointers") < 0;
}

/// Has a style sheet make another text of what was written.
void Transform(MemoryStream& text, Configuration* options, Result& result) {
  text.Rewind();
  std::unique_ptr<Parser> parser(static_cast<Parser*>(PluginDescriptor::GetInstance(kParserPlugin)));
  if (!parser) return;
  PluginProcessData data(Parser::kTransformExport);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, options);
  data.Set(Parser::kSourceKey, &text);
  Send(*parser, data);
}

void CopyStream(MemoryStream& from, Stream& to) {
  unsigned long length = 0;
  from.GetLength(length);
  auto const* bytes = static_cast<char const*>(from.GetBuffer());
  for (unsigned long done = 0; done < length;) {
    int const part = static_cast<int>(std::min<unsigned long>(length - done, 1 << 30));
    if (!to.Write(bytes + done, part, 1, 0)) throw Exception(kWriteFailure, "Failure writing out to stream");
    done += part;
  }
}

/// Writes the text of an object, after a style sheet has changed it if the options name one.
void WriteText(Object* object, Stream& stream, Configuration* options, SavedNetwork& network,
               Result& result) {
  auto appendReference = [&network](Object* owner, FieldDescriptor* field, ExternalRep& value,
                                    TextBuffer& text, Result& errors) {
    network.AppendReference(owner, field, value, text, errors);
  };
  String sheet;
  if (!options || !options->Get(kTransformOption, sheet)) {
    return ORVANEWriter(&stream, options, appendReference).Write(object, result);
  }
  MemoryStream text;
  ORVANEWriter(&text, options, appendReference).Write(object, result);
  Transform(text, options, result);
  CopyStream(text, stream);
}

}  // namespace

StoredId GetIdOfLocator(String const& locator) {
  std::u16string_view id = locator.View();
  if (id.starts_with(u"id=")) id.remove_prefix(3);
  return StoredId::FromUTF16(id);
}

ORVANE::~ORVANE() { descriptor->RemoveInstance(this); }

PluginDescriptor* ORVANE::GetPluginDescriptor() const { return descriptor; }

void ORVANE::Process(PluginProcessData* data) {
  switch (data->operation) {
    case ORVANE_OP_ADAPTER_IMPORT:
      return Import(*data);
    case ORVANE_OP_ADAPTER_EXPORT:
      return Export(*data);
    case ORVANE_OP_ADAPTER_GET:
      return GetDocuments(*data);
    case ORVANE_OP_ADAPTER_LOAD:
      return Load(*data);
    case ORVANE_OP_ADAPTER_SAVE:
      return Save(*data);
    case ORVANE_OP_ADAPTER_LOCATE:
      return Locate(*data);
    case ORVANE_OP_ADAPTER_DESTROY:
      return DestroyDocuments(*data);
    case ORVANE_OP_ADAPTER_RESET:
      return;
    case ORVANE_OP_ADAPTER_CLONE:
      if (auto* clone = data->Get<Adapter*>(kCloneKey)) *clone = new ORVANE;
      return;
    default:
      Adapter::Process(data);
  }
}

std::unique_ptr<Stream> ORVANE::OpenStream(PluginProcessData const& data, unsigned mode, Result& result) {
  Stream* stream = nullptr;
  PluginProcessData request(ORVANE_OP_ADAPTER_GET);
  request.Set(kResultKey, &result);
  request.Set(kConfigurationKey, data.Get<void>(kConfigurationKey));
  request.Set(kModeKey, &mode);
  request.Set(kStreamKey, &stream);
  request.Set(kDocumentsKey, data.Get<void>(kDocumentsKey));
  request.Set(kResolverKey, data.Get<void>(kResolverKey));
  if (GetPrevious()) Send(*GetPrevious(), request);
  std::unique_ptr<Stream> opened(stream);
  return result.Ok() ? std::move(opened) : nullptr;
}

// --- Loading ---

void ORVANE::Import(PluginProcessData const& data) {
  Pointer place;
  ConstructPointer(place);
  URIResolverRef resolver(FindResolver(data));
  Array<Handle> known;
  if (!resolver->FindObjects(place, known)) return Load(data);
  AddDocumentsOfSameFile(known);
  if (auto* documents = data.Get<Array<Handle>>(kDocumentsKey))
    documents->Add(known.GetSize(), known.GetData());
}

void ORVANE::Load(PluginProcessData const& data) {
  if (GetContext().IsEmpty()) return;
  ReportTo result(data);
  try {
    Result opened;
    std::unique_ptr<Stream> stream = OpenStream(data, kLoadMode, opened);
    if (!stream) return result->Merge(opened);

    auto* options = data.Get<Configuration>(kConfigurationKey);
    ReferenceResolver::LoadedFile file;
    ConstructPointer(file.place);
    ReadDocuments(*stream, options, file);
    stream.reset();

    URIResolverRef resolver(FindResolver(data));
    auto* documents = data.Get<Array<Handle>>(kDocumentsKey);
    for (Object* document : file.documents) {
      SettleDocument(document, file.place, *resolver.Get());
      if (document != file.documents[0]) AddDocumentOfSameFile(file.documents[0], document);
      if (documents) documents->Add(Handle(document));
    }
    if (auto* network = data.Get<ReferenceResolver>(kNetworkKey)) return network->Add(std::move(file));
    ReferenceResolver network(options, *resolver.Get());
    network.Add(std::move(file));
    network.ResolveFiles(result);
  } catch (...) {
    result->AddError(4, "ORVANE Adapter: Exception whilst loading stream " + GetContext());
  }
}

// --- Saving ---

void ORVANE::Export(PluginProcessData const& data) {
  for (Handle const& handle : GetHandles(data)) {
    Object* document = handle.GetObject() ? GetRoot(handle.GetObject()) : nullptr;
    if (!document || !IsDocument(document)) continue;
    String author;
    document->GetAttributeValue("author", author);
    if (author.IsEmpty()) SetQuietly(document, "author", "ORVANE Adapter");
    StampDocument(*ObjectAccessGuard(document), false, false);
  }
  Save(data);
}

void ORVANE::Save(PluginProcessData const& data) {
  Object* object = GetHandles(data).GetSize() > 0 ? GetHandles(data)[0].GetObject() : nullptr;
  if (!object) return;
  ReportTo result(data);
  if (GetContext().IsEmpty()) return result->AddError(4, "ORVANE Adapter: invalid context.");
  try {
    if (auto* network = data.Get<SavedNetwork>(kNetworkKey)) return Write(object, data, *network, result);
    auto* options = data.Get<Configuration>(kConfigurationKey);
    // Nothing can be saved beside a stream in memory.
    bool const standsAlone = IsExcerpt(options) || (GetPrevious() && GetPrevious()->GetFormat() == "STREAM");
    URIResolverRef resolver(FindResolver(data));
    SavedNetwork network(GetPrevious(), options, *resolver.Get(),
                         standsAlone ? ReferencesMode::kOff : GetReferencesMode(options));
    Write(object, data, network, result);
  } catch (...) {
    result->AddError(4, "ORVANE Adapter: Exception whilst saving stream " + GetContext());
  }
}

void ORVANE::Write(Object* object, PluginProcessData const& data, SavedNetwork& network, Result& result) {
  Result opened;
  std::unique_ptr<Stream> const stream = OpenStream(data, kSaveMode, opened);
  result.Merge(opened);
  if (!opened.Ok()) return;
  if (!stream) throw Exception(kWriteFailure, "There is no stream to write to");

  auto* options = data.Get<Configuration>(kConfigurationKey);
  Object* const document = GetRoot(object);
  Object* const written = IsExcerpt(options) ? object : document;
  Pointer place;
  ConstructPointer(place);
  network.Begin(document, place);
  {
    std::optional<ApplicationRecord> record;
    if (IsDocument(document)) SetSchemaVersion(document);
    if (document->Is("Document") && GetOption(options, kRecordOption) == "true") record.emplace(document);
    WriteText(written, *stream, options, network, result);
  }
  // The first document takes its place last, since it names all others.
  if (!data.Get<void>(kNetworkKey)) network.SaveOthers(result);
  if (!stream->Close()) throw Exception(kWriteFailure, "Failure writing out to stream");
  if (written == document) SettleDocument(document, place, *URIResolverRef(FindResolver(data)).Get());
}

// --- Documents that are loaded already ---

void ORVANE::GetDocuments(PluginProcessData const& data) {
  ReportTo result(data);
  auto const* mode = data.Get<unsigned>(kModeKey);
  if (!mode || !(*mode & ORVANE_ADAPTER_GET_MODE_HANDLE)) {
    return result->AddError(522,
                            "ORVANE Adapter: can only \"GET\" Handles (ORVANE_ADAPTER_GET_MODE_HANDLE).");
  }
  Array<Handle> documents;
  for (Adapter* adapter = this; adapter; adapter = adapter->GetNext()) {
    Object* const document = AdapterRecord::Of(*adapter).currentDocument;
    if (document) documents.Add(Handle(document));
  }
  String locator = GetNext() ? GetNext()->GetContext() : String();
  PluginProcessData request(ORVANE_OP_ADAPTER_LOCATE);
  request.Set(kLocatorKey, &locator);
  request.Set(kDocumentsKey, &documents);
  request.Set(kTargetsKey, data.Get<void>(kDocumentsKey));
  Locate(request);
}

}  // namespace orvane_adapter
