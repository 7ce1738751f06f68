/*
 * Works out which other documents have to be written when one is saved, and where each of them
 * goes. The constructor walks from the first document along the references and notes who refers to
 * whom. ChooseOthers then marks what has changed, passes that on to whoever names a document that
 * moves, and looks for free places. The maps and the referrers point to entries of documents_, so
 * these must keep their addresses while more are added. Each entry but the first has a referrer
 * that led to it.
 */
#include "orvane/documents/internal/saved_network.h"

#include <filesystem>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/internal/adapter_ref.h"
#include "orvane/documents/internal/document_name.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/package_adapter.h"
#include "orvane/documents/internal/referred_files.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/external_rep.h"
#include "orvane/model/internal/object_access_guard.h"

namespace orvane_api {

SavedNetwork::SavedNetwork(Object* object, Pointer const& place, Adapter* transport, Configuration* options,
                           URIResolver& resolver, bool followsReferences)
    : transport_(transport),
      package_(VLB::Find(transport)),
      resolver_(resolver),
      permission_(resolver, options) {
  if (transport && place.IsValid()) {
    takenPlace_ = GetRealPlace(place);
    // A package that keeps its members loses only the one place, so here the file as a whole
    // doesn't count as taken.
    if (IsFile(place) && !(package_ && package_->KeepsMembers())) takenFile_ = GetRealPath(place);
  }
  Document& first = Add(object->GetRoot());
  first.place = place;
  first.survey = SurveyTree(object);
  Explore(followsReferences);
}

// --- What there is ---

void SavedNetwork::Explore(bool followsReferences) {
  // Add appends to documents_ during the loop, hence the index. If the first refers to A and B,
  // and A to C, the order is first, A, B, C. A document thus stands behind the one that led to it,
  // whose new place ChoosePlace needs for the name.
  for (std::size_t i = 0; i < documents_.size(); ++i) {  // further ones come behind
    Document& document = documents_[i];
    if (i > 0 && !followsReferences) {
      document.canBeWritten = false;
      continue;
    }
    if (i > 0) document.survey = SurveyTree(document.root);
    for (TreeSurvey::Exit const& exit : document.survey.exits) {
      if (exit.document) AddReferrer(Add(exit.document), document, exit.reference);
    }
  }
}

// A known root gets its old entry back, which ends the walk when documents refer to each other in
// a circle.
SavedNetwork::Document& SavedNetwork::Add(Object* root) {
  Document*& known = byRoot_[root];
  if (known) return *known;
  known = &documents_.emplace_back();
  Document& document = *known;
  document.root = root;
  document.formerPlace = GetPlacePointer(root);
  // A caller may have told the resolver where a document will lie.
  if (!document.formerPlace.IsValid() && resolver_.FindPointer(Handle(root), document.formerPlace)) {
    document.canBeWritten = false;
  }
  if (!document.formerPlace.IsValid()) return document;
  document.formerRealPlace = GetRealPlace(document.formerPlace);
  // The old place will be overwritten, so it is dropped. MarkChanged then takes the document for
  // changed, and it gets another place if it may be written.
  if (&document != &GetFirst() && IsReplaced(document)) document.formerPlace = Pointer();
  return document;
}

/// Whether the first takes the document's place, or all of the file in which it lies.
bool SavedNetwork::IsReplaced(Document const& document) const {
  if (document.formerRealPlace == takenPlace_) return true;
  return !takenFile_.IsEmpty() && IsFile(document.formerPlace) &&
         GetRealPath(document.formerPlace) == takenFile_;
}

SavedNetwork::Document* SavedNetwork::Find(Object* root) {
  auto const known = byRoot_.find(root);
  return known == byRoot_.end() ? nullptr : known->second;
}

void SavedNetwork::AddReferrer(Document& document, Document& referrer, ReferenceData const& reference) {
  if (!document.referrer && &document != &GetFirst()) {
    document.referrer = &referrer;
    document.entrance = reference;
  }
  document.referrers.push_back(&referrer);
  // Only the library's own resolver takes places for what they say.
  if (permission_.IsAsked() || !IsFile(referrer.formerPlace) || !IsFile(document.formerPlace)) return;
  String const named = GetReferredFile(reference.FindValue()->GetString(), referrer.formerPlace);
  // If a reference says "a.xml" and its target came from "b.xml", the document that holds the
  // reference has to be written again.
  if (!named.IsEmpty() && !(named == GetRealFile(document.formerPlace))) referrer.isOutdated = true;
}

// --- What has to be written ---

SavedNetwork::Vector<SavedNetwork::Document*> SavedNetwork::ChooseOthers(Result& result) {
  byPlace_.clear();
  places_ = PlaceFinder();
  // The first is entered before all others, and emplace keeps what is there. Of several documents
  // from one place the earliest holds it, and the rest find it taken.
  byPlace_[takenPlace_] = &GetFirst();
  Vector<Document*> others;
  for (Document& document : documents_) {
    // Several documents may have come from one file.
    if (document.formerPlace.IsValid()) byPlace_.emplace(document.formerRealPlace, &document);
    if (&document == &GetFirst()) continue;
    document.name = String();
    document.place = document.formerPlace;
  }
  MarkChanged(result);
  for (Document& document : documents_) {
    if (!document.isChanged || &document == &GetFirst()) continue;
    ChoosePlace(document);
    auto const getPlace = [&] { return document.place; };
    if (permission_.IsGiven(URIResolver::kMayLoad, GetSite(document), getPlace, result)) {
      others.push_back(&document);
    }
  }
  return others;
}

/// A document that moves is a change for all that name its place.
void SavedNetwork::MarkChanged(Result& result) {
  Vector<Document*> changed;
  auto const mark = [&](Document& document) {
    if (document.isChanged || !MayBeWritten(document, result)) return;
    document.isChanged = true;
    changed.push_back(&document);
  };
  // The first is marked without asking, since MayBeWritten needs the reference that led to a
  // document, and the first has none.
  for (Document& document : documents_) document.isChanged = &document == &GetFirst();
  changed.push_back(&GetFirst());
  for (Document& document : documents_) {
    bool const isSame = document.formerPlace.IsValid() && !document.isOutdated && !IsLeftBehind(document) &&
                        !ObjectAccessGuard(document.root)->IsUnsaved();
    if (!isSame) mark(document);
  }
  // The list grows while it is read. If C moves, B, which names it, is marked; if B moves too, A,
  // which names B, follows. A document enters only once, so circles end.
  for (std::size_t i = 0; i < changed.size(); ++i) {
    if (!Moves(*changed[i])) continue;
    for (Document* referrer : changed[i]->referrers) mark(*referrer);
  }
}

/// Whether the first leaves a package that holds the document, too. What lies in one file stays together.
bool SavedNetwork::IsLeftBehind(Document const& document) const {
  // If the first came from package P and goes to Q, a document in P is left behind; if the first
  // stays in P, it isn't.
  Document const& first = documents_.front();
  if (!IsInPackage(document.formerPlace) || !IsInPackage(first.formerPlace)) return false;
  String const package = GetRealPlace(GetPackage(first.formerPlace));
  return GetRealPlace(GetPackage(document.formerPlace)) == package &&
         !(GetRealPlace(GetPackage(first.place)) == package);
}

bool SavedNetwork::MayBeWritten(Document& document, Result& result) {
  if (!document.canBeWritten || document.wasAskedFor) return document.canBeWritten;
  document.wasAskedFor = true;
  auto const getReference = [&] { return GetReference(document); };
  document.canBeWritten =
      permission_.IsGiven(URIResolver::kMayResolve, GetSite(document), getReference, result);
  return document.canBeWritten;
}

// Gives up writing the document and tells whether it can still be found where it came from. A
// place that isn't a file counts as there, and an error while looking counts as missing.
bool SavedNetwork::Keep(Document& document) {
  document.canBeWritten = false;
  if (package_) return false;  // a file that refuses one member won't take the others
  std::error_code ignored;
  Pointer const& place = document.formerPlace;
  return place.IsValid() &&
         (!IsFile(place) || std::filesystem::exists(ToUtf8(GetFilePath(place).View()), ignored));
}

// --- Places ---

/// The reference from which the document was reached first.
Pointer SavedNetwork::GetReference(Document const& document) const {
  Pointer reference(document.entrance.FindValue()->GetString());
  reference.EnsureFormat(kNativeFormat);
  return reference;
}

String SavedNetwork::MakeName(Document const& document) const {
  return MakeDocumentName({.reference = GetReference(document),
                           .needsLocator = true,
                           .place = GetPlacePointer(document.root),
                           .ownersPlace = document.referrer->place,
                           .ownersId = document.entrance.owner->GetId()});
}

// For all but the first this is an estimate, made before places are chosen: it takes the first
// place for the name and reserves nothing.
bool SavedNetwork::Moves(Document const& document) const {
  if (&document == &documents_.front()) return !(GetRealPlace(document.place) == document.formerRealPlace);
  AdapterRef adapter(kNativeFormat, transport_);
  return !(GetRealPlace(PlaceFinder::GetFirst(*adapter.GetAdapter(), MakeName(document))) ==
           document.formerRealPlace);
}

void SavedNetwork::ChoosePlace(Document& document) {
  AdapterRef adapter(kNativeFormat, transport_);
  document.place = places_.FindFree(*adapter.GetAdapter(), MakeName(document),
                                    [&](Pointer const& place) { return IsTaken(place, document); });
  document.name = adapter->GetContext();
  byPlace_[GetRealPlace(document.place)] = &document;
}

/// A document may take its own place again.
bool SavedNetwork::IsTaken(Pointer const& place, Document const& document) {
  String const real = GetRealPlace(place);
  auto const known = byPlace_.find(real);
  // The holder in byPlace_ decides alone, so the file from which a document came doesn't keep it
  // from its own place.
  if (known != byPlace_.end()) return known->second != &document;
  Array<Handle> others;
  return resolver_.FindObjects(place, others) || !IsFree(place, *document.referrer);
}

bool SavedNetwork::IsFree(Pointer const& place, Document& referrer) {
  if (package_) return !package_->HasMember(place.GetControlString(0));
  std::error_code ignored;
  if (!IsFile(place) || !std::filesystem::exists(ToUtf8(GetFilePath(place).View()), ignored)) return true;
  // An existing file may be replaced only if the document that lies in the referrer's place now
  // refers to it; any other "part.xml" there is left alone. The list is read once, and has to be
  // read before the referrer is overwritten.
  if (!referrer.formerNeighbours) referrer.formerNeighbours = ReadReferredFiles(referrer.place);
  return referrer.formerNeighbours->count(GetRealFile(place)) != 0;
}

}  // namespace orvane_api
