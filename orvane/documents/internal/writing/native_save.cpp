#include "orvane/documents/internal/writing/native_save.h"

#include <memory>
#include <optional>
#include <set>

#include "orvane/core/exception.h"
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
#include "orvane/documents/internal/references/reference_resolver.h"
#include "orvane/documents/internal/writing/application_record.h"
#include "orvane/documents/internal/writing/foreign_save.h"
#include "orvane/documents/internal/writing/native_writer.h"
#include "orvane/documents/internal/writing/reference_texts.h"
#include "orvane/documents/internal/writing/save_plan.h"
#include "orvane/documents/internal/writing/waiting_files.h"
#include "orvane/documents/parser.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/values/document_stamp.h"
#include "orvane/model/internal/values/text_values.h"

namespace orvane_api {
namespace {

constexpr unsigned kSaveMode = kAdapterMode | kWriteMode;

/// Sets an attribute that describes the document's file, without marking the document as changed.
void SetQuietly(Object* document, char const* name, char const* value) {
  SetText(*ObjectAccessGuard(document), String(name), String(value).View(), {.markChanged = false});
}

void SetSchemaVersion(Object* document) {
  double version = 0;
  document->GetAttributeValue("schemaVersion", version);
  if (version != 6) SetQuietly(document, "schemaVersion", "6.0");
}

/// Has the style sheet in the options transform the written text.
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
  PackageAdapter* const package = PackageAdapter::Cast(adapter.GetPrevious());
  std::unique_ptr<Stream> stream =
      package ? package->OpenMember(adapter, call, opened) : FetchStream(adapter, kSaveMode, call, opened);
  if (!stream && opened.Ok()) throw Exception(kWriteFailure, "There is no stream to write to");
  result.Merge(opened);
  return stream;
}

/// One try to write all documents. The stream of the first one, which the caller saves, must be open already:
/// its place isn't known before.
class SaveAttempt {
 public:
  /// New files of documents wait in `files` until all are written. No document goes to `refusedFiles`.
  SaveAttempt(Object* object, Adapter& adapter, PluginProcessData const& call, URIResolver& resolver,
              FileReplacements& files, std::set<String>& refusedFiles, Result& result)
      : files_(files),
        refusedFiles_(refusedFiles),
        call_(call),
        transport_(adapter.GetPrevious()),
        options_(call.Get<Configuration>(kConfigurationKey)),
        result_(result),
        form_(options_),
        excerpt_(form_.IsExcerpt() ? object : nullptr),
        place_(GetPlace(adapter)),
        staysThere_(IsLasting(place_)),
        follows_(!excerpt_ && !form_.isTransformed && staysThere_ &&
                 GetReferencesMode(options_) == ReferencesMode::kFollow),
        plan_(excerpt_ ? object : object->GetRoot(),
              IsStreamLocator(place_) ? GetHomePointer(object->GetRoot()) : place_,
              staysThere_ ? transport_ : nullptr, options_, resolver, follows_, refusedFiles),
        texts_(plan_, excerpt_),
        foreign_(transport_, options_, resolver, plan_, texts_) {}

  /// Returns whether the save is over, even if it has failed. It isn't when a document's file couldn't be
  /// written or was changed by somebody else, or another program has taken a chosen name: then nothing has
  /// changed, and the save has to start again.
  bool Run(Stream& stream) {
    written_ = plan_.ChooseWritten(result_);
    if (RefuseOvertaken()) return false;  // before any writing: a caller's stream replaces its file at once
    std::size_t const refused = refusedFiles_.size();
    for (SavePlan::Document* document : written_) {
      if (document == &plan_.GetFirst()) {
        Write(*document, stream);
      } else if (!WriteOther(*document)) {
        // The save fails: another new file or member would fail as well. A file that could be opened but not
        // written, as on a full disk, remains the document's own.
        bool const isLeft = hasFailed_ && KeepsFile(stream);
        if (document->isNew || isLeft || PackageAdapter::Cast(transport_)) return true;
        refusedFiles_.insert(document->file);
      }
    }
    // Once more: others may have changed the files during the writing.
    if (RefuseOvertaken() || refusedFiles_.size() > refused) return false;
    FileReplacements& all = foreign_.GetFiles();
    all.Add(files_);
    PackageAdapter* const package = PackageAdapter::Cast(transport_);
    if (package && !package->Finish(result_, &all)) return true;
    if (!PutInPlace(all)) return false;
    Settle();
    return true;
  }

 private:
  static Pointer GetPlace(Adapter const& adapter) {
    Pointer place;
    adapter.ConstructPointer(place);
    return place;
  }

  /// Whether the document will lie in a place. A stream in memory, a pipe or a device keeps none.
  static bool IsLasting(Pointer const& place) {
    return !IsStreamLocator(place) && !(IsFile(place) && IsPipeOrDevice(ToUtf8(GetFilePath(place).View())));
  }

  /// Whether the old file stays until everything is written. A caller's stream may have emptied it already.
  static bool KeepsFile(Stream const& stream) {
    return dynamic_cast<ReplacingFileStream const*>(&stream) != nullptr;
  }

  bool WriteOther(SavePlan::Document& document) {
    std::optional<AdapterRef> chain;
    if (document.name.IsEmpty()) {
      chain.emplace(document.place, nullptr, options_);
    } else {
      chain.emplace(kNativeFormat, transport_);
      (*chain)->SetContext(document.name);
    }
    result_.Merge(chain->GetResult());
    if (!chain->IsValid()) return false;
    Adapter& adapter = *chain->GetAdapter();
    Handle const handle(document.root);
    Array<Handle> handles(1, &handle);
    PluginProcessData call = call_;
    call.Set(kDocumentsKey, &handles);
    std::unique_ptr<Stream> stream;
    try {
      stream = Open(adapter, call, files_, document.isNew, result_);
      if (stream) Write(document, *stream);
      document.isInPlace = stream && !KeepsFile(*stream);
      return stream != nullptr;
    } catch (...) {
      ReportFailedSave(adapter.GetContext(), result_);
      hasFailed_ = stream && KeepsFile(*stream);
      return false;
    }
  }

  /// Refuses the files that others have changed since they were read. Returns whether there are any.
  bool RefuseOvertaken() {
    std::size_t const refused = refusedFiles_.size();
    for (SavePlan::Document const* document : written_) {
      if (plan_.IsOvertaken(*document)) refusedFiles_.insert(document->file);
    }
    return refusedFiles_.size() > refused;
  }

  /// Returns false when others have taken a chosen name or changed a file meanwhile.
  bool PutInPlace(FileReplacements& files) {
    String const path = IsFile(place_) ? GetRealPath(place_) : String();
    String const aside = files.Find(ToUtf8(path.View())).c_str();
    plan_.GetFirst().state = FileState::Of(aside);
    FileState replaced = aside.IsEmpty() ? FileState() : FileState::Of(path);
    // Once more, as late as possible: what others save after this check is lost. Packages are finished now.
    if (!PackageAdapter::Cast(transport_) && RefuseOvertaken()) return false;
    switch (files.PutInPlace()) {
      case FileReplacements::Outcome::kTaken:
        return false;
      case FileReplacements::Outcome::kFailed:
        FailToWrite();
      case FileReplacements::Outcome::kDone:
        break;
    }
    // The old file lies at `aside` now, with others' latest changes. Not every file system keeps it.
    if (FileState const kept = FileState::Of(aside); kept != FileState()) replaced = kept;
    if (staysThere_) plan_.WarnOfReplacement(replaced, result_);
    return true;
  }

  void Write(SavePlan::Document& document, Stream& stream) {
    if (follows_) foreign_.SaveTargets(document, result_);
    std::optional<ApplicationRecord> record;
    if (IsDocument(document.root)) SetSchemaVersion(document.root);
    if (document.root->Is("Document") && form_.recordsLibrary) record.emplace(document.root);
    texts_.Begin(document);
    int const reported = result_.NumberOfErrors();
    WriteText(excerpt_ ? excerpt_ : document.root, document.survey, stream);
    if (&document != &plan_.GetFirst()) NameFile(document, reported);
    if (!stream.Close()) FailToWrite();
  }

  /// Has all errors from `firstError` on begin with the document's place: other documents may have equal ids.
  void NameFile(SavePlan::Document const& document, int firstError) {
    String const file = "\"" + document.place.GetString() + "\": ";
    for (int i = firstError; i < result_.NumberOfErrors(); ++i) {
      Error& error = *result_.GetError(i);
      error.SetMessage(file + error.GetMessage());
    }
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

  /// Everything is in place: the documents count as saved, unless style sheets have changed their texts.
  void Settle() {
    plan_.NoteWriting(written_);
    if (form_.isTransformed) return;
    bool const isWhole = !excerpt_ || excerpt_ == plan_.GetFirst().root;
    if (staysThere_ && isWhole) texts_.Store();
    foreign_.Register();
    if (staysThere_ && isWhole) plan_.Settle(written_);
  }

  FileReplacements& files_;
  std::set<String>& refusedFiles_;
  PluginProcessData const& call_;
  Adapter* transport_;
  Configuration* options_;
  Result& result_;
  WriteOptions form_;
  Object* excerpt_;  // null when whole documents are saved
  Pointer place_;
  bool staysThere_;
  bool follows_;
  SavePlan plan_;
  ReferenceTexts texts_;
  ForeignSave foreign_;
  VectorOf<SavePlan::Document*> written_;
  bool hasFailed_ = false;  // a file could be opened, but not written, and is as it was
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
  std::set<String> refusedFiles;
  auto const save = [&] {
    FileReplacements files;
    std::unique_ptr<Stream> const stream = Open(adapter, call, files, false, result);
    return !stream || SaveAttempt(object, adapter, call, resolver, files, refusedFiles, result).Run(*stream);
  };
  constexpr int kMostTries = 100;  // no endless loop where the file system takes two names for one
  for (int i = 0; !save(); ++i) {
    if (i == kMostTries) FailToWrite();
    result = before;
  }
}

}  // namespace orvane_api
