#include "orvane/documents/internal/writing/save_plan.h"

#include <algorithm>
#include <utility>

#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/package_adapter.h"
#include "orvane/documents/internal/references/document_registry.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/documents/internal/writing/document_name.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/trees/tree_ids.h"

namespace orvane_api {
namespace {

/// Where the package of a member lies; empty for any other place.
String GetRealPackage(Pointer const& place) {
  return IsInPackage(place) ? GetRealFile(GetPackage(place)) : String();
}

}  // namespace

SavePlan::SavePlan(Object* object, Pointer const& place, Adapter* transport, Configuration* options,
                   URIResolver& resolver, bool followsReferences, std::set<String> const& refusedFiles)
    : object_(object),
      followsReferences_(followsReferences),
      transport_(transport),
      resolver_(resolver),
      permission_(resolver, options),
      leftPackage_(GetRealPackage(GetOwnPlace(object->GetRoot()))),
      neighbourPlaces_(object->GetRoot(), GetRealFile(place), PackageAdapter::Cast(transport)),
      places_(place, transport, resolver, refusedFiles) {
  if (leftPackage_ == GetRealPackage(place)) leftPackage_ = String();
  Document& first = documents_.emplace_back();
  first.root = object->GetRoot();
  byRoot_[first.root] = &first;
  first.place = place;
  first.file = GetRealFile(place);
  first.isWritten = true;
  first.copy = neighbourPlaces_.GetFormerCopy();
  SavedCopies const* const copies = GetSavedCopies(first.root);
  // If the first document was read from a file, variants of it may share the files beside it.
  bool const isExport = !first.copy && !(copies && copies->WasRead());
  if (isExport) places_.ReplaceNeighboursOf(place);
  Survey(first);
  Reopen(first);
}

// --- Where documents lie ---

SavePlan::Document* SavePlan::Find(Object* root) {
  auto const known = byRoot_.find(root);
  return known == byRoot_.end() ? nullptr : known->second;
}

SavedCopy const* SavePlan::FindLast(SavedCopies const& copies) {
  auto const [known, isNew] = lastCopies_.try_emplace(&copies);
  if (isNew) {
    String const replaced = &copies == GetSavedCopies(GetFirst().root) ? String() : places_.GetReplacedPath();
    known->second = copies.FindLast([&](SavedCopy const& copy) {
      return !(copy.file == replaced) && !neighbourPlaces_.BelongsToLaterCopy(copies, copy);
    });
  }
  return known->second;
}

SavePlan::Document& SavePlan::Add(Object* root, Document& referrer) {
  Document*& known = byRoot_[root];
  if (!known) {
    known = &documents_.emplace_back();
    known->root = root;
    known->canBeWritten = followsReferences_;
    FindPlace(*known);
    Reopen(*known);
  }
  if (known->lacksReferrer) Reopen(*known);
  known->referrers.push_back(&referrer);
  return *known;
}

/// Finds the file of a document to which the first one leads, if there is any.
void SavePlan::FindPlace(Document& document) {
  SavedCopies const* const copies = GetSavedCopies(document.root);
  if (!copies || !copies->GetHome()) {
    // A caller may have told the resolver where a document will lie.
    if (!resolver_.FindPointer(Handle(document.root), document.place)) return;
    document.canBeWritten = false;
    document.file = GetRealFile(document.place);
    return;
  }

  SavedCopy* copy = neighbourPlaces_.Choose(document.root);
  if (!copy && !followsReferences_) copy = copies->GetHome();  // since it can't get a new file
  if (!copy) return;
  Pointer const place = GetPlacePointer(*copy);
  // With a caller's resolver, or in another format, a document may exist without a file of that name.
  bool const isGone = !permission_.HasCallersResolver() && IsNative(place) && copy->IsGone();
  if (copy->IsLost() || isGone || places_.IsReplaced(place, copy->file)) {
    document.lostCopy = copy;
    return;
  }
  // A document that a caller's adapter has made stays as it is in its file.
  if (!IsNative(place)) document.canBeWritten = false;
  bool const isLeft = IsLeftBehind(place);
  if (isLeft && !IsInPackage(GetFirst().place)) return;
  if (!isLeft && document.canBeWritten && neighbourPlaces_.NeedsNewFile(*copy)) return;
  if (!isLeft) document.copy = copy;
  document.place = Follow(place);
  document.file = GetRealFile(document.place);
  byFile_.emplace(document.file, &document);
}

/// Whether a place is in the package that the first document leaves. Its members stay together.
bool SavePlan::IsLeftBehind(Pointer const& place) const {
  return !leftPackage_.IsEmpty() && GetRealPackage(place) == leftPackage_;
}

Pointer SavePlan::Follow(Pointer const& place) {
  if (!IsLeftBehind(place) || !IsInPackage(GetFirst().place)) return place;
  return Pointer(GetPackage(GetFirst().place).GetString() + GetPlaceWithin(place).GetString());
}

// --- What has to be written ---

VectorOf<SavePlan::Document*> SavePlan::ChooseWritten(Result& result) {
  while (!open_.empty()) {
    Document& document = *open_.front();
    open_.pop_front();
    document.isOpen = false;
    if (followsReferences_) Decide(document, result);
  }
  for (Document const& document : documents_) places_.Hold(document.file);
  VectorOf<Document*> written;
  for (Document& document : documents_) {
    if (&document == &GetFirst()) continue;
    WarnOfNewPlace(document, result);
    if (!document.isWritten) {
      WarnOfChange(document, result);
      continue;
    }
    if (!document.place.IsValid()) ChoosePlace(document, result);
    auto const getPlace = [&] { return document.place; };
    if (permission_.IsGiven(URIResolver::kMayLoad, GetSite(document), getPlace, result)) {
      written.push_back(&document);
    }
  }
  written.push_back(&GetFirst());  // after all files to which it refers
  // Documents that have lost elements come last, after those that may have got them: if the process is killed
  // in between, all elements are still on the disk.
  std::stable_partition(written.begin(), written.end(), [](Document const* document) {
    return !document->copy || !GetSavedCopies(document->root)->HasLostElements(*document->copy);
  });
  return written;
}

void SavePlan::Reopen(Document& document) {
  if (!std::exchange(document.isOpen, true)) open_.push_back(&document);
}

void SavePlan::ReopenFile(String const& file) {
  auto const [first, last] = byFile_.equal_range(file);
  std::for_each(first, last, [&](auto const& document) { Reopen(*document.second); });
}

/// A document whose file has its present state stays there. Any other is written: to its file or, if that
/// isn't possible, to a new one beside the first.
void SavePlan::Decide(Document& document, Result& result) {
  Explore(document);
  if (document.isWritten || IsSame(document) || !CheckWritable(document, result)) return;
  document.isWritten = true;
  Survey(document);
  if (TryToTakeFile(document, result)) {
    ReopenFile(document.file);  // other documents that lie there may need a new file
    return;
  }
  document.copy = nullptr;
  document.place = Pointer();
  document.file = String();
  for (Document* referrer : document.referrers) {
    Reopen(*referrer);  // it names the former place
    ReopenFile(referrer->file);
  }
}

/// Finds the documents to which a document refers. If it hasn't changed, the neighbours of its copy tell them
/// without a walk through the tree.
void SavePlan::Explore(Document& document) {
  if (std::exchange(document.isExplored, true)) return;
  bool const isSame = document.copy && IsUpToDate(document.root, *document.copy);
  if (!isSame) Survey(document);
  SavedCopy const* const copy = document.copy ? document.copy : document.lostCopy;
  if (!copy) return;
  for (auto const& [link, file] : copy->neighbours) {
    bool const liesThere = file == copy->file;  // in the same file, with which it would be lost
    if ((isSame || liesThere) && link->GetObject()) Add(link->GetObject()->GetRoot(), document);
  }
}

/// Goes through the whole tree. The writer needs the result, too.
void SavePlan::Survey(Document& document) {
  if (std::exchange(document.isSurveyed, true)) return;
  document.survey = SurveyTree(&document == &GetFirst() ? object_ : document.root);
  for (TreeSurvey::Exit const& exit : document.survey.exits) {
    if (!exit.document) continue;
    Document& neighbour = Add(exit.document, document);
    Reopen(neighbour);  // the survey may have given an id to an element of it
    if (neighbour.referrer || &neighbour == &GetFirst()) continue;
    neighbour.referrer = &document;
    neighbour.entrance = exit.reference;
  }
}

/// Whether a document's file can stay as it is: neither the document nor the places of its neighbours change.
bool SavePlan::IsSame(Document const& document) {
  if (!document.copy) return false;
  if (places_.IsReserved(document.file) && !HasLaterState(document)) return false;
  if (!IsUpToDate(document.root, *document.copy)) return false;
  return std::ranges::all_of(document.copy->neighbours, [&](auto const& neighbour) {
    auto const& [link, file] = neighbour;
    if (link->GetObject()) return Find(link->GetObject()->GetRoot())->file == file;
    SavedCopies const* const copies = link->GetLastCopies();
    SavedCopy const* const last = copies ? FindLast(*copies) : nullptr;
    if (!last) return true;
    bool const hasNewNames = copies->HasNewNames(*document.copy) && !copies->HasNewNames(*last);
    return !hasNewNames && last->file == file;
  });
}

/// Whether the document's file has, or gets now, a later state of it: a caller has loaded the file once more
/// and changed that second instance. The unchanged `document` needs no file of its own while the later state
/// has all elements that references can name, and leads to the same files. In a package it does need one:
/// there, its next change would replace those of the other instance without a warning.
bool SavePlan::HasLaterState(Document const& document) {
  if (IsInPackage(document.place)) return false;
  bool const isReserved = places_.IsReserved(document.file);
  FileState const present = document.copy->GetPresentState();
  auto const [first, last] = byFile_.equal_range(document.file);
  return std::any_of(first, last, [&](auto const& other) {
    Document const& later = *other.second;
    if (&later == &document || !later.copy || later.isWritten != isReserved) return false;
    auto const stays = [&](SavedCopy::Neighbour const& neighbour) {
      Object* const object = neighbour.document->GetObject();
      Document const* const known = object ? Find(object->GetRoot()) : nullptr;
      return !known || known->file == neighbour.file;
    };
    // Equal ids mean equal elements only if `later` was loaded from this document's file state. Without a
    // file there is no state to compare.
    auto const comesFrom = [&](FileState const& state) {
      return state != FileState() && (later.copy->firstState == state || later.copy->state == state);
    };
    bool const isLater = comesFrom(document.copy->state) ||
                         (document.copy->laterState && comesFrom(*document.copy->laterState));
    return isLater && !later.copy->IsOverwritten(present) &&
           std::ranges::all_of(later.copy->neighbours, stays) && KeepsIdsOf(later.root, document.root);
  });
}

bool SavePlan::CheckWritable(Document& document, Result& result) {
  if (!document.canBeWritten) return false;
  for (std::size_t i = 0; i < document.referrers.size() && !document.referrer; ++i) {
    Survey(*document.referrers[i]);
  }
  document.lacksReferrer = !document.referrer && !document.lostCopy;
  if (document.lacksReferrer) return false;
  auto const getReference = [&] { return GetReference(document); };
  document.canBeWritten =
      permission_.IsGiven(URIResolver::kMayResolve, GetSite(document), getReference, result);
  return document.canBeWritten;
}

/// Reserves the document's present file for it. Returns false if the document needs a new one.
bool SavePlan::TryToTakeFile(Document& document, Result& result) {
  if (PackageAdapter::Cast(transport_)) return TryToTakeMember(document, result);
  bool const mayUpdate = document.copy && neighbourPlaces_.MayUpdate(document.root, *document.copy);
  if (!mayUpdate || document.place.GetAdapterCount() != 1) return false;
  bool const isOutdated = document.copy->isPartial || document.copy->IsOverwritten();
  if (!isOutdated && places_.Reserve(document.file)) return true;
  LeaveItsFile(document, result);
  return false;
}

void SavePlan::LeaveItsFile(Document& document, Result& result) {
  document.lostCopy = document.copy;
  result.AddError(kDocumentFailure, ErrorSeverity::Warning,
                  "Can't update \"" + document.place.GetString() +
                      "\": it is protected, was changed since it was read, or has more than was read. "
                      "The changes go to another file.");
}

/// The same for the document's member of the package that is saved.
bool SavePlan::TryToTakeMember(Document& document, Result& result) {
  if (!IsInPackage(document.place)) return false;
  if (document.copy && document.copy->isPartial) {
    if (GetFirst().copy) LeaveItsFile(document, result);
    return false;
  }
  AdapterRef adapter(kNativeFormat, transport_);
  String const member = GetDocumentName(document.place, 0);
  if (!places_.ReserveFormer(*adapter.GetAdapter(), member, document.file)) return false;
  document.name = adapter->GetContext();
  return true;
}

/// Warns if others have changed the file of a document that isn't written: references may lead nowhere.
void SavePlan::WarnOfChange(Document const& document, Result& result) {
  bool const isNamed = document.referrer && document.referrer->isWritten && !IsInPackage(document.place);
  if (!isNamed || !document.copy || !document.copy->IsOverwritten()) return;
  if (document.copy->laterState == document.copy->GetPresentState() || HasLaterState(document)) return;
  result.AddError(kUnresolvedReference, ErrorSeverity::Warning,
                  "\"" + document.place.GetString() +
                      "\" was changed since it was read. References to what it no longer has lead nowhere.");
}

/// Warns that references now lead to where a caller has saved a document: he may have meant a backup.
void SavePlan::WarnOfNewPlace(Document const& document, Result& result) const {
  String const former = neighbourPlaces_.GetNamedFile(document.root);
  if (!GetFirst().copy || !document.copy || former.IsEmpty() || document.copy->file == former) return;
  result.AddError(kDocumentFailure, ErrorSeverity::Warning,
                  "From now on references lead to \"" + document.place.GetString() + "\".");
}

void SavePlan::WarnOfReplacement(FileState const& replaced, Result& result) const {
  // Also if the document had to leave its file to those changes, so that `GetFirst().copy` is null.
  SavedCopies const* const copies = GetSavedCopies(GetFirst().root);
  SavedCopy const* const copy = copies ? copies->Find(GetFirst().file) : nullptr;
  bool const isOverwritten = copy && replaced != FileState() && replaced != copy->state;
  if (!copy || copy->IsTaken() || !(copy->isPartial || isOverwritten)) return;
  result.AddError(kDocumentFailure, ErrorSeverity::Warning,
                  "\"" + GetFirst().place.GetString() +
                      (copy->isPartial ? "\" had more than was read. The rest is lost."
                                       : "\" was changed since it was read. Those changes "
                                         "are replaced."));
}

// --- New places ---

/// The reference from which the document was reached first.
Pointer SavePlan::GetReference(Document const& document) const {
  Pointer reference;
  if (document.referrer) reference.Parse(document.entrance.FindValue()->GetString(document.entrance.owner));
  reference.EnsureFormat(kNativeFormat);
  return reference;
}

void SavePlan::ChoosePlace(Document& document, Result& result) {
  Document const* const referrer = document.referrer;
  NameSource const source{.reference = GetReference(document),
                          .needsLocator = true,
                          .place = GetHomePointer(document.root),
                          .ownersPlace = referrer ? referrer->place : Pointer(),
                          .ownersId = referrer ? document.entrance.owner->GetId() : String()};
  AdapterRef adapter(kNativeFormat, transport_);
  auto const [place, isNew] = places_.Choose(*adapter.GetAdapter(), MakeDocumentName(source));
  document.place = place;
  document.file = GetRealFile(place);
  document.name = adapter->GetContext();
  document.isNew = isNew;
  SavedCopy const* const lost = GetFirst().copy ? document.lostCopy : nullptr;
  bool const isGone = lost && lost->IsGone();
  // The save that gave up the file has warned only of its own references. Those of this save change now.
  if (isGone || (lost && lost->isGivenUp)) {
    result.AddError(kDocumentFailure, ErrorSeverity::Warning,
                    (isGone ? "Can't find \"" : "Can't update \"") + Pointer(lost->locator).GetString() +
                        "\" any more. Its document goes to \"" + place.GetString() + "\".");
  }
  if (referrer) return;
  result.AddError(kDocumentFailure, ErrorSeverity::Warning,
                  "\"" + GetFirst().place.GetString() + "\" held another document, too, which goes to \"" +
                      place.GetString() + "\".");
}

// --- Afterwards ---

void SavePlan::NoteWriting(VectorOf<Document*> const& written) {
  for (Document const* document : written) {
    if (document->lostCopy) document->lostCopy->isGivenUp = true;
    bool const takes = !document->copy || document->copy->isPartial;
    String path = document->file;
    if (document == &GetFirst()) path = places_.GetReplacedPath();
    OccupiedFile::Write(path, SavedCopies::GetNextTime(), takes);
  }
}

bool SavePlan::IsHome(Document const& document) {
  SavedCopies const* const copies = GetSavedCopies(document.root);
  return !copies || copies->WillBeHome(document.file, GetChoice(document));
}

void SavePlan::Settle(VectorOf<Document*> const& written) {
  if (SavedCopy* const removed = neighbourPlaces_.GetRemovedCopy()) {
    removed->firstTime = SavedCopies::GetNextTime();  // the new copy there is later than all others
  }
  for (Document const& document : documents_) {
    bool const liesThere = document.copy && &document != &GetFirst();
    if (GetFirst().copy && liesThere) neighbourPlaces_.Settle(document.root, *document.copy);
    // If another document was written to the file of one that stays, that is a later state of it. After the
    // caller has deleted that document, the next save must still know that nobody else has changed the file.
    bool const mayStay = document.canBeWritten && !document.lacksReferrer && !document.isWritten;
    if (liesThere && mayStay && places_.IsReserved(document.file)) {
      document.copy->laterState = document.copy->GetPresentState();
    }
  }
  for (Document const* document : written) {
    SavedCopy* const copy = RecordSavedCopy(document->root, document->place, resolver_, GetChoice(*document),
                                            document->state == FileState() ? nullptr : &document->state);
    for (TreeSurvey::Exit const& exit : document->survey.exits) {
      if (copy && exit.document) copy->AddNeighbour(exit.document, Find(exit.document)->file);
    }
  }
}

}  // namespace orvane_api
