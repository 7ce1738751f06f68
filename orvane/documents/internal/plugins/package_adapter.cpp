/*
 * Serves the operations on a file that holds documents as named members. Import and export open
 * the package, then hand the operation to an adapter for the root document that stands above this
 * one. That adapter can get its stream by a GET or through `OpenMember`. Reads use the open
 * storage, while writes go to a new file that first receives the members to be kept. `Finish`
 * completes that file, and `Close` drops whatever is unfinished.
 */
#include "orvane/documents/internal/plugins/package_adapter.h"

#include <exception>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/replacing_file_stream.h"
#include "orvane/core/internal/storage/member_streams.h"
#include "orvane/core/internal/writing.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/pointer.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plain_names.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {
namespace {

constexpr char kRootLocator[] = "#ORVANE(VLB-doc/RootDef/ORVANE-doc)";
// The modes in which packages ask for their streams. Nothing tests the bit 8.
constexpr unsigned kReadPackage = kAdapterMode | 8 | kReadMode;
constexpr unsigned kWritePackage = kReadPackage | kWriteMode | kCreateMode;
constexpr int kLongestName = 31;

PackageAdapter::Registration const registration;

bool Fail(Result& result, int code, char const* message) {
  result.AddError(code, message);
  return false;
}

/// The package in which a document lies; an invalid pointer when it lies in none.
Pointer FindPackage(Object* document) {
  Pointer const place = GetOwnPlace(document->GetRoot());
  return IsInPackage(place) && IsFile(place) ? GetPackage(place) : Pointer();
}

// The length is tested first, so an empty file counts as no package without being opened as a
// storage. The test may move the stream's position, which is why `OpenPackage` rewinds afterwards.
bool IsPackage(Stream& stream) {
  unsigned long length = 0;
  return stream.GetLength(length) && length > 0 && Storage().Open(&stream).Ok();
}

/// The stream of a package; null when there is no file, or when the file is no package.
std::unique_ptr<Stream> OpenPackage(Pointer const& place, PluginProcessData const& operation) {
  AdapterRef const chain(place, nullptr);
  // Errors are dropped, since a missing file is an expected case here and the null result tells
  // enough.
  Result ignored;
  std::unique_ptr<Stream> stream =
      chain.IsValid() ? FetchStream(*chain.GetAdapter(), kReadPackage, operation, ignored) : nullptr;
  return stream && IsPackage(*stream) && stream->Rewind() ? std::move(stream) : nullptr;
}

}  // namespace

/// A member that an adapter of another format writes. `Close` stores it. So does the destructor, unless it
/// runs because of an exception.
class MemberStream : public MemoryStream {
 public:
  /// Changes the name if another member has it, unless `replaces` is true.
  MemberStream(PackageAdapter& package, String& name, bool replaces);
  ~MemberStream() override;

  /// Throws an `Exception` with code 2 when the package refuses the member.
  int Close() override;

 private:
  Result Store();

  PackageAdapter& package_;
  String name_;
  int exceptions_;  // that were uncaught when the stream was constructed
  bool isStored_ = false;
};

void PackageAdapter::Process(PluginProcessData* data) {
  switch (data->operation) {
    case ORVANE_OP_ADAPTER_IMPORT:
      return Import(*data);
    case ORVANE_OP_ADAPTER_EXPORT:
      return Export(*data);
    case ORVANE_OP_ADAPTER_GET:
      return Get(*data);
    case ORVANE_OP_ADAPTER_RESET:
      return Reset();
    case ORVANE_OP_ADAPTER_CLONE:
      // The clone starts with no open package; it shares neither stream nor storage with this
      // adapter.
      if (auto* clone = data->Get<Adapter*>(kCloneKey)) *clone = New<PackageAdapter>();
      return;
    default:
      Adapter::Process(data);
  }
}

void PackageAdapter::Import(PluginProcessData& data) {
  ServeRoot(data, "Error opening storage file", [&](Result& result) { return OpenForReading(data, result); });
}

void PackageAdapter::Export(PluginProcessData& data) {
  OperationResult result(data);
  Object* const document = GetHandles(data).GetSize() > 0 ? GetHandles(data)[0].GetObject() : nullptr;
  if (!document || !IsDocument(document)) {
    return result->AddError(kNotImplemented, "Only saving of complete Orvane documents is supported");
  }
  ServeRoot(data, "Error writing to storage file",
            [&](Result& opened) { return OpenForWriting(document, data, opened); });
  // If `Finish` has run during the operation, the package is closed already and this changes
  // nothing.
  Close();  // what isn't finished by now has failed
}

/// Opens the package, and has the adapter for documents serve the operation for the root document.
template <class Open>
void PackageAdapter::ServeRoot(PluginProcessData& data, char const* failure, Open open) {
  OperationResult result(data);
  try {
    // A failed `open` has put its reason into `result`, so nothing is added here.
    if (!open(result)) return;
    AdapterRef const root(Pointer(kRootLocator), this);
    result->Merge(root.GetResult());
    if (root.IsValid() && result->Ok()) Send(*root.GetAdapter(), data);
  } catch (Exception const& exception) {
    // Exceptions end here and become errors of the operation, so `Export` still reaches its
    // `Close`.
    result->AddError(exception.GetCode(), exception.GetMessage());
  } catch (...) {
    result->AddError(kDocumentFailure, failure);
  }
}

// --- Members ---

void PackageAdapter::Get(PluginProcessData const& data) {
  OperationResult result(data);
  auto* const stream = data.Get<Stream*>(kStreamKey);
  Adapter* const reader = GetNext();
  // The adapter above is needed because its context names the member.
  if (!stream || !reader) return;
  if (!storage_ && GetContext().IsEmpty()) {
    return result->AddError(kDocumentFailure, "VLB adapter error: ORVANE_OP_ADAPTER_GET without context");
  }
  auto const* const mode = data.Get<unsigned>(kModeKey);
  String name = reader->GetContext();
  // Without a mode the member is read.
  if (mode && *mode & (kWriteMode | kAppendMode)) {
    // This must be read before `OpenForWriting`, which sets `isWriting_`. It is true only if this
    // GET starts the writing, not if it joins an export.
    bool const isAlone = !isWriting_;
    if (!OpenForWriting(nullptr, data, result)) return;
    // Set after `OpenForWriting`, whose `Close` clears the flag. A second GET in the same chain
    // finds `isWriting_` true, so `isAlone` is false, and the flag keeps its value from the first.
    // In an export it stays false, so `Reset` discards a file that the save hasn't finished.
    endsWithChain_ = endsWithChain_ || isAlone;
    name = MakeMemberName(name);
    // A member of the same name is replaced only if the record has replacements and doesn't open
    // new files. Otherwise the stream looks for a free name.
    AdapterRecord const& record = AdapterRecord::Of(*this);
    *stream = New<MemberStream>(*this, name, record.replacements && !record.opensNewFiles);
  } else {
    if (!OpenForReading(data, result)) return;
    *stream = ReadMember(name, result);
  }
  // The name may have been cut, numbered or exchanged for the root's other name, so the adapter
  // above gets the one that was settled on.
  reader->SetContext(name);
}

/// The root document can be read by either of its two names.
Stream* PackageAdapter::ReadMember(String& name, Result& result) {
  Stream* stream = nullptr;
  Result const read = storage_->GetStream(name, stream);
  if (read.Ok()) return stream;
  if (name == kRootDocument && storage_->GetStream(kFormerRootDocument, stream).Ok()) {
    name = kFormerRootDocument;
    return stream;
  }
  // If the root was asked for by its former name, the outcome of the search for the current name
  // counts. In the other cases the first error is reported.
  Result const root = name == kFormerRootDocument ? storage_->GetStream(kRootDocument, stream) : read;
  result.Merge(root);
  return root.Ok() ? stream : nullptr;
}

PackageAdapter* PackageAdapter::Cast(Adapter* transport) { return dynamic_cast<PackageAdapter*>(transport); }

std::unique_ptr<Stream> PackageAdapter::OpenMember(Adapter& above, PluginProcessData const& operation,
                                                   Result& result) {
  if (!OpenForWriting(nullptr, operation, result)) return nullptr;
  String name = MakeMemberName(above.GetContext());
  if (name == kFormerRootDocument) name = kRootDocument;
  // Removes the root under its former name, so that the package doesn't end up with two root
  // documents.
  if (name == kRootDocument) storage_->DeleteStream(kFormerRootDocument);
  // `names_` has the members copied from the former package as well as those written since, so
  // both kinds are replaced.
  if (HasMember(name)) storage_->DeleteStream(name);
  names_.insert(name.LowerCase());
  above.SetContext(name);
  return AddMember(*storage_, name, result);
}

// Case doesn't count: "Part" and "PART" are the same member. The set is filled by
// `OpenForWriting`, so it is empty while a package is only read.
bool PackageAdapter::HasMember(String const& name) const { return names_.count(name.LowerCase()) != 0; }

String MakeMemberName(String name, int number) {
  name = ReplaceEach(u"!", ReplaceEach(kNotInDocumentNames, name));
  String const suffix = number > 0 ? String::Format("%d", number) : String();
  // The name is cut, never the number. With 30 characters and the number 12 the sum is 32, so 25
  // characters stay and the result has 27. A name of 31 characters without a number stays whole.
  // After a cut, numbers of up to six digits fit into the 31.
  if (name.GetLength() + suffix.GetLength() > kLongestName) name = name.Substring(0, 25);
  return name + suffix;
}

void ExplainPackage(Stream& stream, Pointer const& place, Result& result) {
  if (!IsPackage(stream)) return;
  result.AddError(kDocumentFailure, "\"" + place.GetString() + "\" is a package, which Load reads. With \"" +
                                        kRootLocator + "\" behind its name, it means the root document.");
}

// --- The package ---

bool PackageAdapter::OpenForReading(PluginProcessData const& operation, Result& result) {
  // A package that is open for writing serves too, so a read during a save sees the new file's
  // storage.
  if (storage_) return true;
  if (!GetPrevious()) return Fail(result, kDocumentFailure, "VLB Adapter: Invalid chain.");
  stream_ = FetchStream(*this, kReadPackage, operation, result);
  return OpenStorage(result);
}

/// The package in which the document lies. Its members are copied to the new file, since a save doesn't write
/// them all: data without an adapter would be lost.
std::unique_ptr<Stream> PackageAdapter::OpenFormer(Object* document, PluginProcessData const& operation) {
  Pointer place;
  ConstructPointer(place);
  // If the document lies in another file, the members come from the package it lies in, not from
  // the file that is about to be replaced, and `keepsMembers_` stays false. Otherwise, and when
  // only a member is written, the target's own content is carried over.
  if (document && !LiesInFile(document->GetRoot(), place)) {
    Pointer const former = FindPackage(document);
    return former.IsValid() ? OpenPackage(former, operation) : nullptr;
  }
  Result ignored;  // the package may not exist
  std::unique_ptr<Stream> stream = FetchStream(*this, kReadPackage, operation, ignored);
  keepsMembers_ = stream != nullptr;
  return stream;
}

/// `document` is null when only a member is written, which leaves the package its other members.
bool PackageAdapter::OpenForWriting(Object* document, PluginProcessData const& operation, Result& result) {
  // Later members of the same save join the file that is already open.
  if (isWriting_) return true;
  // Ends a reading that is still open. It has to come before `OpenFormer`, because it clears
  // `keepsMembers_`, which that method sets.
  Close();
  if (!GetPrevious()) return Fail(result, kDocumentFailure, "VLB Adapter: Invalid chain.");
  std::unique_ptr<Stream> const former = OpenFormer(document, operation);
  stream_ = FetchStream(*this, kWritePackage, operation, result);
  // A partial copy would lose members, so the new file is given up and the old one stays.
  if (stream_ && former && !CopyStream(*former, *stream_)) {
    Close();
    return Fail(result, kWriteFailure, kWriteMessage);
  }
  if (!OpenStorage(result)) return false;
  Array<String> names;
  storage_->GetStreamNames(names);
  for (String const& name : names) names_.insert(name.LowerCase());
  // Set last, so that the early return above applies only to a package that has been opened
  // completely.
  isWriting_ = true;
  return true;
}

bool PackageAdapter::OpenStorage(Result& result) {
  if (!stream_) return Fail(result, kDocumentFailure, "Cannot open VLB file");
  try {
    storage_ = std::make_unique<Storage>(stream_.get());
    return true;
  } catch (Exception const& exception) {
    result.AddError(exception.GetCode(), exception.GetMessage());
  } catch (...) {
    result.AddError(kDocumentFailure, "Error opening VLB storage file");
  }
  // Reached only after an exception, to let go of the stream on which no storage could be opened.
  Close();
  return false;
}

// Needs an open package, since it uses both the storage and the stream. Errors of this file are
// gathered apart from `result`, which may hold older ones that mustn't decide whether the file is
// completed.
bool PackageAdapter::Finish(Result& result, FileReplacements* others) {
  auto* const file = dynamic_cast<ReplacingFileStream*>(stream_.get());
  if (file && others) file->WaitFor(*others);
  Result finished = std::exchange(lateResult_, Result());
  if (isIncomplete_) finished.AddError(kFailure);
  finished.Merge(storage_->Close());
  // The storage is closed before the stream it writes to. After an error the stream isn't closed
  // as a success, and the `Close` below discards the new file.
  if (finished.Ok() && !stream_->Close()) finished.AddError(kWriteFailure, kWriteMessage);
  result.Merge(finished);
  Close();
  return finished.Ok();
}

void PackageAdapter::Reset() {
  // During the unwinding of an exception the file is discarded, since its members may be
  // incomplete.
  if (!endsWithChain_ || std::uncaught_exceptions() > 0) return Close();
  try {
    Result ignored;  // no caller is left who could get it
    Finish(ignored);
  } catch (...) {
    // The destructor calls this method, so no exception may leave it.
    Close();
  }
}

void PackageAdapter::Close() {
  // The storage has a plain pointer to the stream and must go first.
  storage_.reset();
  stream_.reset();
  names_.clear();
  lateResult_ = Result();
  isWriting_ = keepsMembers_ = endsWithChain_ = isIncomplete_ = false;
}

// --- MemberStream ---

MemberStream::MemberStream(PackageAdapter& package, String& name, bool replaces)
    : package_(package), exceptions_(std::uncaught_exceptions()) {
  String const wanted = name;
  // The number goes behind the wanted name, not behind the last attempt: if "part" and "part1" are
  // taken, the next one is "part2", not "part12".
  for (int i = 1; !replaces && package.HasMember(name); ++i) name = wanted + String::Format("%d", i);
  name_ = name == kFormerRootDocument ? String(kRootDocument) : name;
}

MemberStream::~MemberStream() {
  // The count is compared with that at construction rather than with 0, so a stream that lives
  // entirely within the handling of another exception is still stored. The package must outlive
  // the stream.
  if (isStored_ || std::uncaught_exceptions() > exceptions_) return;
  try {
    // A destructor can't report a failure, so it is kept for `Finish`, which then refuses to
    // complete the file.
    package_.lateResult_.Merge(Store());
  } catch (...) {
    package_.isIncomplete_ = true;
  }
}

int MemberStream::Close() {
  Result const stored = Store();
  if (!stored.Ok()) throw Exception(kFailure, stored.GetMessage());
  return 1;
}

Result MemberStream::Store() {
  // Set before the attempt, so that after a failed `Close` the destructor doesn't store the member
  // again.
  isStored_ = true;
  // A failed insertion means that the package has the member already, and the old one makes way.
  if (!package_.names_.insert(name_.LowerCase()).second) package_.storage_->DeleteStream(name_);
  // Writing has left the position behind the text, which is to be stored from its start.
  Rewind();
  return package_.storage_->AddStream(name_, this);
}

}  // namespace orvane_api
