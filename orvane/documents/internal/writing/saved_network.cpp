/*
 * Works out which documents one save must write besides the first, and where each goes, but writes
 * none of them itself. The constructor surveys the first document, and every document found that
 * way enters a queue. `ChooseOthers` drains it: `Consider` explores a document, compares it with
 * its last copy, and may reopen others whose answer depends on it. New places are chosen only
 * after the queue is empty, since until then any document may still turn out to need one. Once the
 * files are written, `NoteWriting` and `Settle` record the outcome, which `Explore` and `IsSame`
 * read in a later save.
 */
#include "orvane/documents/internal/writing/saved_network.h"

#include <algorithm>
#include <utility>

#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/package_adapter.h"
#include "orvane/documents/internal/references/document_places.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/documents/internal/writing/document_name.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {
namespace {

/// Whether the document's file holds others, too. What is written holds only one.
bool SharesFile(DocumentCopy const& copy) {
  // With the document in "a" and neighbours in "b" and "a", the second match shows that the file
  // is shared.
  return std::ranges::any_of(copy.neighbours,
                             [&](auto const& neighbour) { return neighbour.second == copy.file; });
}

String GetFolder(String const& file) { return file.Substring(0, file.FindLast("/")); }

}  // namespace

// The first document is written in any case. Its `copy` is set only if it goes to a file that it
// lies in already; a null `copy` therefore means a new place throughout this class.
SavedNetwork::SavedNetwork(Object* object, Pointer const& place, Adapter* transport, Configuration* options,
                           URIResolver& resolver, bool followsReferences,
                           std::set<String> const& refusedFiles)
    : object_(object),
      followsReferences_(followsReferences),
      transport_(transport),
      resolver_(resolver),
      permission_(resolver, options),
      formerHome_(GetOwnPlace(object->GetRoot())),
      places_(place, transport, resolver, refusedFiles) {
  Document& first = documents_.emplace_back();
  first.root = object->GetRoot();
  // Must be known before the survey, or a reference that leads back to the first document would
  // add it a second time.
  byRoot_[first.root] = &first;
  first.place = place;
  first.file = GetRealFile(place);
  first.isWritten = true;
  DocumentPlace const* const record = GetPlaceRecord(first.root);
  DocumentCopy* const former = record ? record->Find(first.file) : nullptr;
  if (former && !former->IsLost()) first.copy = former;
  if (!first.copy) places_.ReplaceNeighboursOf(place);
  // Has to be set along with `first.copy` before `Survey`, which calls `FindPlace` for each new
  // neighbour, and that reads the copy.
  network_ = first.copy ? first.copy->network : DocumentPlace::GetNextTime();
  Survey(first);
}

// --- Where documents lie ---

SavedNetwork::Document* SavedNetwork::Find(Object* root) {
  auto const known = byRoot_.find(root);
  return known == byRoot_.end() ? nullptr : known->second;
}

DocumentCopy const* SavedNetwork::FindLast(DocumentPlace const& place) {
  // The entry is made before the search, so that a null result is remembered as well.
  auto const [known, isNew] = lastCopies_.try_emplace(&place);
  if (isNew) {
    bool const isOfFirst = &place == GetPlaceRecord(documents_.front().root);
    known->second = place.FindLastIn(network_, isOfFirst ? String() : places_.GetReplacedPath());
  }
  return known->second;
}

// Called for each reference found, so `referrers` can name the same document twice. That is
// harmless, as `Reopen` queues a document only once at a time.
SavedNetwork::Document& SavedNetwork::Add(Object* root, Document& referrer) {
  Document*& known = byRoot_[root];
  if (!known) {
    known = &documents_.emplace_back();
    known->root = root;
    // Comes before `FindPlace`, which may withdraw the permission but never grants it.
    known->canBeWritten = followsReferences_;
    FindPlace(*known);
    Reopen(*known);
  }
  // It was put off because no reference to it was found; the new referrer may supply one.
  if (known->isUnnamed) Reopen(*known);
  known->referrers.push_back(&referrer);
  return *known;
}

/// Finds out where a document lies, as seen from the first.
void SavedNetwork::FindPlace(Document& document) {
  DocumentCopy* const home = GetHome(document.root);
  if (!home) {
    // A caller may have told the resolver where a document will lie.
    if (!resolver_.FindPointer(Handle(document.root), document.place)) return;
    // Such a document is only referred to at the place that the resolver gave; this save doesn't
    // write it.
    document.canBeWritten = false;
    document.file = GetRealFile(document.place);
    return;
  }

  // If the first document stays in its file, its neighbours are looked up in the same network,
  // which needn't hold their homes. Otherwise the home counts.
  document.copy = GetFirst().copy ? GetPlaceRecord(document.root)->FindIn(GetFirst().copy->network) : home;
  Pointer const place = GetPlacePointer(*document.copy);
  document.hasLostFile =
      document.copy->IsLost() || IsGone(place) || places_.IsReplaced(place, document.copy->file);
  // `place` and `file` stay empty here, but `copy` is kept, so that `NoteWriting` can mark it as
  // lost.
  if (document.hasLostFile) return;
  // What a caller's adapter has made stays as it lies there.
  if (!IsNative(place)) document.canBeWritten = false;
  // Without a copy, `IsSame` fails, so the document is written if it may be. Only a member that
  // moves from package to package keeps a place; the others return without one.
  if (IsLeftBehind(place) || BelongsToFormerFolder(document)) {
    document.copy = nullptr;
    if (!IsInPackage(place) || !IsInPackage(GetFirst().place)) return;
  }
  document.place = Follow(place);
  document.file = document.copy ? document.copy->file : GetRealFile(document.place);
  // The first document found in a file becomes its owner, and later ones become its twins. As a
  // written file holds only one document, the twins have to move when the owner is written there.
  auto const [known, isNew] = byFile_.try_emplace(document.file, &document);
  if (isNew) return;
  document.owner = known->second;
  document.owner->twins.push_back(&document);
}

/// Whether a document's file was removed. Only the library's own resolver takes places for what they say, and
/// other formats may need none.
bool SavedNetwork::IsGone(Pointer const& place) const {
  return !permission_.IsAsked() && IsNative(place) && IsFile(place) && !Exists(place);
}

/// Whether the first leaves a package that holds a place, too. What lies in one file stays together.
bool SavedNetwork::IsLeftBehind(Pointer const& place) const {
  if (!IsInPackage(place) || !IsInPackage(formerHome_)) return false;
  String const package = GetRealPlace(GetPackage(formerHome_));
  return GetRealPlace(GetPackage(place)) == package &&
         !(GetRealPlace(GetPackage(documents_.front().place)) == package);
}

Pointer SavedNetwork::Follow(Pointer const& place) const {
  if (!IsLeftBehind(place) || !IsInPackage(documents_.front().place)) return place;
  // Puts the member's path within the old package behind the new package, so that it keeps its
  // name there.
  return Pointer(GetPackage(documents_.front().place).GetString() + GetPlaceWithin(place).GetString());
}

/// Whether the first leaves a folder in which the document lies only because the first was saved there. Who
/// removes such a folder doesn't expect to lose anything.
bool SavedNetwork::BelongsToFormerFolder(Document const& document) const {
  // Say the first document moves from "old/a" to "new/a", and "old/b" was placed by the same
  // network without being chosen: the folders differ, so "b" comes along. If the first goes to
  // "old/c" instead, "b" stays.
  Document const& first = documents_.front();
  DocumentCopy const* const home = GetHome(first.root);
  if (!followsReferences_ || first.copy || !home) return false;
  return !GetPlaceRecord(document.root)->WasChosen() && document.copy->network == home->network &&
         !(GetFolder(first.file) == GetFolder(document.copy->file));
}

// --- What has to be written ---

VectorOf<SavedNetwork::Document*> SavedNetwork::ChooseOthers(Result& result) {
  // Runs until no answer changes any more. It ends because each document is surveyed at most once
  // and turns written at most once, and only these steps and new finds reopen others.
  while (!open_.empty()) {
    Document& document = *open_.front();
    open_.pop_front();
    // Cleared before `Consider`, so that the document can be queued again while it is being
    // considered.
    document.isOpen = false;
    Consider(document, result);
  }
  // Must precede the first `ChoosePlace`, so that the files of all documents are known before new
  // ones are picked.
  for (Document const& document : documents_) places_.Hold(document.file);
  VectorOf<Document*> others;
  for (Document& document : documents_) {
    if (!document.isWritten || &document == &GetFirst()) continue;
    if (document.isNew) ChoosePlace(document);
    auto const getPlace = [&] { return document.place; };
    if (permission_.IsGiven(URIResolver::kMayLoad, GetSite(document), getPlace, result)) {
      others.push_back(&document);
    }
  }
  return others;
}

void SavedNetwork::Reopen(Document& document) {
  if (!std::exchange(document.isOpen, true)) open_.push_back(&document);
}

void SavedNetwork::Consider(Document& document, Result& result) {
  if (!followsReferences_) return;
  // Has to come first: `IsSame` looks up the neighbours that this adds.
  Explore(document);
  if (document.isWritten || IsSame(document) || !MayBeWritten(document, result)) return;
  document.isWritten = true;
  Survey(document);
  if (TakesItsFile(document, result)) {
    for (Document* twin : document.twins) Reopen(*twin);
    return;
  }
  document.isNew = true;
  // The empty name makes the referrers differ. If an unchanged one recorded "b" for this document,
  // `IsSame` now compares "" with "b", and the referrer is written, too.
  document.file = String();
  for (Document* referrer : document.referrers) Reopen(*referrer);  // they name its place
}

/// Finds out what a document leads to. What is up to date knows its neighbours, so that nobody has to go
/// through the tree.
void SavedNetwork::Explore(Document& document) {
  if (std::exchange(document.isExplored, true)) return;
  // The shortcut below finds neighbours but not the references to them; only `Survey` sets
  // `referrer` and `entrance`.
  if (!document.copy || !IsUpToDate(document.root, *document.copy)) return Survey(document);
  for (auto const& [link, file] : document.copy->neighbours) {
    if (link->GetObject()) Add(link->GetObject()->GetRoot(), document);
  }
}

/// Goes through the whole tree, which the writer needs as well.
void SavedNetwork::Survey(Document& document) {
  if (std::exchange(document.isSurveyed, true)) return;
  document.survey = SurveyTree(&document == &GetFirst() ? object_ : document.root);
  for (TreeSurvey::Exit const& exit : document.survey.exits) {
    if (!exit.document) continue;
    Document& neighbour = Add(exit.document, document);
    Reopen(neighbour);  // the survey may have given an id to an element of it
    // The first reference found is kept, so that permission and the new name rest on the same one.
    if (neighbour.referrer || &neighbour == &GetFirst()) continue;
    neighbour.referrer = &document;
    neighbour.entrance = exit.reference;
  }
}

/// Whether the document can stay as it lies there: it hasn't changed, and what it refers to stays, too.
bool SavedNetwork::IsSame(Document const& document) {
  if (!document.copy || document.hasLostFile || !IsUpToDate(document.root, *document.copy)) return false;
  if (document.owner && document.owner->isWritten && !document.owner->isNew) return false;
  return std::ranges::all_of(document.copy->neighbours, [&](auto const& neighbour) {
    auto const& [link, file] = neighbour;
    if (link->GetObject()) {
      // `at` relies on `Explore`, which has added all living neighbours of an up-to-date copy.
      Document const& other = *byRoot_.at(link->GetObject()->GetRoot());
      return file.IsEmpty() ? !HasMovedSince(other, *document.copy) : other.file == file;
    }
    // The neighbour was deleted, so its last copy stands in for it. If there is none, the
    // reference counts as unchanged.
    DocumentPlace const* const place = link->GetLastPlace();
    DocumentCopy const* const last = place ? FindLast(*place) : nullptr;
    if (!last) return true;
    bool const hasNewNames = place->HasNewNames(*document.copy) && !place->HasNewNames(*last);
    return !hasNewNames && (file.IsEmpty() || last->file == file);
  });
}

/// Whether a document may be elsewhere than when a copy of another one was made.
bool SavedNetwork::HasMovedSince(Document const& document, DocumentCopy const& copy) {
  DocumentCopy const* const home = GetHome(document.root);
  if (document.isNew || !home) return document.isNew;
  // With a referrer's copy of time 5, a neighbour's copy of time 7 counts as moved, and one of
  // time 4 or 5 doesn't.
  return home != document.copy || document.copy->time > copy.time;
}

bool SavedNetwork::MayBeWritten(Document& document, Result& result) {
  if (!document.canBeWritten) return false;
  // Goes by index because `Survey` can append to this same list through `Add`, which would
  // invalidate iterators.
  for (std::size_t i = 0; i < document.referrers.size() && !document.referrer; ++i) {
    Survey(*document.referrers[i]);
  }
  document.isUnnamed = !document.referrer;
  // Leaves `canBeWritten` as it is, so that `Add` can bring the document back when another
  // referrer turns up.
  if (document.isUnnamed) return false;
  auto const getReference = [&] { return GetReference(document); };
  document.canBeWritten =
      permission_.IsGiven(URIResolver::kMayResolve, GetSite(document), getReference, result);
  return document.canBeWritten;
}

/// Whether the document is written to the file in which it lies.
bool SavedNetwork::TakesItsFile(Document& document, Result& result) {
  if (PackageAdapter::Find(transport_)) return TakesItsMember(document);
  bool const isWholeFile = document.place.GetAdapterCount() == 1;
  // When the first document goes to a new place, the others' existing files aren't touched.
  if (!GetFirst().copy || !isWholeFile) return false;
  bool const isShared = SharesFile(*document.copy);
  // `Take` stands last, so that a file is claimed only if nothing else rules it out.
  document.hasLostFile = isShared || document.owner || document.copy->isPartial ||
                         document.copy->IsOverwritten() || !places_.Take(document.file);
  if (document.hasLostFile && !isShared) {
    result.AddError(kDocumentFailure, ErrorSeverity::Warning,
                    "Can't update \"" + document.place.GetString() +
                        "\": it is protected, was changed by somebody else, or has more than was read. "
                        "The changes go to another file.");
  }
  return !document.hasLostFile;
}

/// The same for a member of the package that is written.
bool SavedNetwork::TakesItsMember(Document& document) {
  if (!IsInPackage(document.place) || (document.copy && SharesFile(*document.copy))) return false;
  AdapterRef adapter(kNativeFormat, transport_);
  String const member = GetDocumentName(document.place, 0);
  if (!places_.GiveBack(*adapter.GetAdapter(), member, document.file)) return false;
  document.name = adapter->GetContext();
  return true;
}

// --- New places ---

/// The reference from which the document was reached first.
Pointer SavedNetwork::GetReference(Document const& document) const {
  // Needs an `entrance`, which `MayBeWritten` ensures before a document can be written.
  Pointer reference(document.entrance.FindValue()->GetString(document.entrance.owner));
  reference.EnsureFormat(kNativeFormat);
  return reference;
}

void SavedNetwork::ChoosePlace(Document& document) {
  AdapterRef adapter(kNativeFormat, transport_);
  auto const [place, isNew] =
      places_.Choose(*adapter.GetAdapter(), MakeDocumentName({.reference = GetReference(document),
                                                              .needsLocator = true,
                                                              .place = GetPlacePointer(document.root),
                                                              .ownersPlace = document.referrer->place,
                                                              .ownersId = document.entrance.owner->GetId()}));
  document.place = place;
  document.mayReplace = !isNew;
  document.file = GetRealFile(place);
  document.name = adapter->GetContext();
}

// --- Afterwards ---

void SavedNetwork::NoteWriting(VectorOf<Document*> const& others) const {
  auto const note = [](Document const& document, String const& path) {
    // False only if a document goes back to a file that it had to itself.
    bool const takes = !document.copy || document.isNew || SharesFile(*document.copy);
    OccupiedFile::Write(path, DocumentPlace::GetNextTime(), takes);
  };
  note(documents_.front(), places_.GetReplacedPath());
  for (Document const* other : others) {
    if (other->hasLostFile) other->copy->isLost = true;
    if (IsFile(other->place) && !IsInPackage(other->place)) note(*other, other->file);
  }
}

bool SavedNetwork::IsHome(Document const& document) const {
  DocumentPlace const* const record = GetPlaceRecord(document.root);
  return !record || record->WillBeHome(document.file, GetChoice(document));
}

void SavedNetwork::Settle(Document& document) {
  // A document that stays in its file keeps its network; one in a new file joins that of this
  // save.
  std::uint64_t const network = document.copy && !document.isNew ? document.copy->network : network_;
  DocumentCopy* const copy =
      SettleDocument(document.root, document.place, resolver_, GetChoice(document), network);
  for (TreeSurvey::Exit const& exit : document.survey.exits) {
    String* const file = copy && exit.document ? copy->AddNeighbour(exit.document) : nullptr;
    if (!file) continue;
    Document const& neighbour = *Find(exit.document);
    // The name stays empty for a neighbour outside any file; `IsSame` then goes by `HasMovedSince`
    // instead of comparing names.
    if (IsFile(neighbour.place)) *file = neighbour.file;
  }
}

}  // namespace orvane_api
