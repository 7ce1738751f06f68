#include "orvane/documents/internal/writing/native_save.h"

#include <memory>
#include <optional>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/replacing_file_stream.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/internal/writing.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/pointer.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/package_adapter.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/documents/internal/references/document_places.h"
#include "orvane/documents/internal/references/reference_resolver.h"
#include "orvane/documents/internal/writing/application_record.h"
#include "orvane/documents/internal/writing/foreign_save.h"
#include "orvane/documents/internal/writing/native_writer.h"
#include "orvane/documents/internal/writing/reference_texts.h"
#include "orvane/documents/internal/writing/saved_network.h"
#include "orvane/documents/internal/writing/waiting_files.h"
#include "orvane/documents/parser.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/document_place.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/document_stamp.h"
#include "orvane/model/internal/values/text_values.h"

namespace orvane_api {
namespace {

constexpr unsigned kSaveMode = kAdapterMode | kWriteMode;

/// Sets an attribute that tells something of the document as a file. That is no change of its content.
void SetQuietly(Object* document, char const* name, char const* value) {
  SetText(*ObjectAccessGuard(document), String(name), String(value).View(), {.markChanged = false});
}

void SetSchemaVersion(Object* document) {
  double version = 0;
  document->GetAttributeValue("schemaVersion", version);
  if (version != 6) SetQuietly(document, "schemaVersion", "6.0");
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

/// Null when there is no stream, and the result says why.
std::unique_ptr<Stream> Open(Adapter& adapter, PluginProcessData const& call, FileReplacements& files,
                             bool isNew, Result& result) {
  WaitingFiles const waiting(adapter.GetPrevious(), files, isNew);
  Result opened;
  PackageAdapter* const package = PackageAdapter::Find(adapter.GetPrevious());
  std::unique_ptr<Stream> stream =
      package ? package->OpenMember(adapter, call, opened) : FetchStream(adapter, kSaveMode, call, opened);
  if (!stream && opened.Ok()) throw Exception(kWriteFailure, "There is no stream to write to");
  result.Merge(opened);
  return stream;
}

/// The writing of a network, once the first document's stream is open: only that tells what it is called.
class NetworkSave {
 public:
  /// The files are those of documents, which wait until all are written.
  NetworkSave(Object* object, Adapter& adapter, PluginProcessData const& call, URIResolver& resolver,
              FileReplacements& files, Result& result)
      : files_(files),
        call_(call),
        transport_(adapter.GetPrevious()),
        options_(call.Get<Configuration>(kConfigurationKey)),
        resolver_(resolver),
        result_(result),
        form_(options_),
        excerpt_(form_.IsExcerpt() ? object : nullptr),
        place_(GetPlace(adapter)),
        staysThere_(IsLasting(place_)),
        follows_(!excerpt_ && staysThere_ && GetReferencesMode(options_) == ReferencesMode::kFollow),
        network_(excerpt_ ? object : object->GetRoot(),
                 IsStreamLocator(place_) ? GetPlacePointer(object->GetRoot()) : place_,
                 staysThere_ ? transport_ : nullptr, options_, resolver, follows_),
        texts_(network_, excerpt_),
        foreign_(transport_, options_, resolver, network_, texts_) {}

  /// Answers false when another program has taken a chosen name meanwhile. Then nothing has changed, and the
  /// save has to begin anew.
  bool Run(Stream& stream) {
    if (!WriteOthers()) return true;
    Write(network_.GetFirst(), stream);
    FileReplacements& all = foreign_.GetFiles();
    all.Add(files_);
    switch (all.PutInPlace()) {
      case FileReplacements::Outcome::kTaken:
        return false;
      case FileReplacements::Outcome::kFailed:
        FailToWrite();
      case FileReplacements::Outcome::kDone:
        break;
    }
    PackageAdapter* const package = PackageAdapter::Find(transport_);
    if (!package || package->Finish(result_)) Settle();
    return true;
  }

 private:
  static Pointer GetPlace(Adapter const& adapter) {
    Pointer place;
    adapter.ConstructPointer(place);
    return place;
  }

  /// Whether the document will lie in a place, rather than go on to somebody else.
  static bool IsLasting(Pointer const& place) {
    return !IsStreamLocator(place) && !(IsFile(place) && PassesOn(ToUtf8(GetFilePath(place).View())));
  }

  /// Answers false when one of them is missing that references need.
  bool WriteOthers() {
    for (bool isComplete = false; !isComplete;) {
      files_.Discard();
      others_ = network_.ChooseOthers(result_);
      isComplete = true;
      for (SavedNetwork::Document* other : others_) {
        if (WriteOther(*other)) continue;
        if (!network_.Keep(*other)) return false;
        isComplete = false;
      }
    }
    return true;
  }

  bool WriteOther(SavedNetwork::Document& document) {
    try {
      AdapterRef adapter(kNativeFormat, transport_);
      adapter->SetContext(document.name);
      std::unique_ptr<Stream> const stream =
          Open(*adapter.GetAdapter(), call_, files_, document.isNew, result_);
      if (stream) Write(document, *stream);
      return stream != nullptr;
    } catch (...) {
      ReportFailedSave(document.name, result_);
      return false;
    }
  }

  void Write(SavedNetwork::Document& document, Stream& stream) {
    if (follows_) foreign_.SaveTargets(document, result_);
    std::optional<ApplicationRecord> record;
    if (IsDocument(document.root)) SetSchemaVersion(document.root);
    if (document.root->Is("Document") && form_.recordsLibrary) record.emplace(document.root);
    texts_.Begin(document);
    WriteText(excerpt_ ? excerpt_ : document.root, document.survey, stream);
    if (!stream.Close()) FailToWrite();
  }

  /// Writes the text of an object, after a style sheet has changed it if the options name one.
  void WriteText(Object* object, TreeSurvey const& survey, Stream& stream) {
    auto const appendReference = [this](ReferenceData const& reference, ExternalRep& value,
                                        TextBuffer& text) { return texts_.Append(reference, value, text); };
    if (!form_.isTransformed) {
      return NativeWriter(&stream, form_, appendReference).Write(object, survey, result_);
    }
    MemoryStream text;
    NativeWriter(&text, form_, appendReference).Write(object, survey, result_);
    Transform(text, options_, result_);
    text.Rewind();
    if (!CopyStream(text, stream)) FailToWrite();
  }

  /// Everything is in place: the documents are the same as what lies there, unless style sheets made that.
  void Settle() {
    network_.TakeFiles(others_);
    if (form_.isTransformed) return;
    if (follows_) texts_.Store();
    foreign_.Register();
    for (SavedNetwork::Document* other : others_) SettleDocument(other->root, other->place, resolver_);
    for (SavedNetwork::Document* other : others_) network_.NoteNeighbours(*other);
    SavedNetwork::Document& first = network_.GetFirst();
    if (!staysThere_ || (excerpt_ && excerpt_ != first.root)) return;
    SettleDocument(first.root, place_, resolver_);
    network_.NoteNeighbours(first);
  }

  FileReplacements& files_;
  PluginProcessData const& call_;
  Adapter* transport_;
  Configuration* options_;
  URIResolver& resolver_;
  Result& result_;
  WriteOptions form_;
  Object* excerpt_;  // null when whole documents are saved
  Pointer place_;
  bool staysThere_;
  bool follows_;
  SavedNetwork network_;
  ReferenceTexts texts_;
  ForeignSave foreign_;
  SavedNetwork::Vector<SavedNetwork::Document*> others_;
};

}  // namespace

void SignDocument(Object* document) {
  String author;
  document->GetAttributeValue("author", author);
  if (author.IsEmpty()) SetQuietly(document, "author", "ORVANE Adapter");
  StampDocument(*ObjectAccessGuard(document), false, false);
}

void ReportFailedSave(String const& name, Result& result) {
  ReportException("ORVANE Adapter: Exception whilst saving stream " + name, result);
}

void SaveNetwork(Object* object, Adapter& adapter, PluginProcessData const& call, URIResolver& resolver,
                 Result& result) {
  Result const before = result;
  auto const save = [&] {
    FileReplacements files;
    std::unique_ptr<Stream> const stream = Open(adapter, call, files, false, result);
    return !stream || NetworkSave(object, adapter, call, resolver, files, result).Run(*stream);
  };
  while (!save()) result = before;
}

}  // namespace orvane_api
