#include "orvane/documents/internal/writing/saved_network.h"

#include <utility>

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/package_adapter.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/documents/internal/references/taken_files.h"
#include "orvane/documents/internal/writing/document_name.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/document_place.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

SavedNetwork::SavedNetwork(Object* object, Pointer const& place, Adapter* transport, Configuration* options,
                           URIResolver& resolver, bool followsReferences)
    : object_(object),
      followsReferences_(followsReferences),
      transport_(transport),
      package_(VLB::Find(transport)),
      resolver_(resolver),
      permission_(resolver, options) {
  if (transport && place.IsValid()) {
    takenPlace_ = GetRealPlace(place);
    if (IsFile(place) && !(package_ && package_->KeepsMembers())) takenFile_ = GetRealPath(place);
    replacesFile_ = !takenFile_.IsEmpty() && Exists(place);
  }
  Add(object->GetRoot()).place = place;
  Survey(GetFirst());
}

// --- What there is ---

/// Finds out what a document leads to.
void SavedNetwork::Explore(Document& document) {
  if (!followsReferences_ && &document != &GetFirst()) {
    document.canBeWritten = false;
  } else if (!TakeNeighbours(document)) {
    Survey(document);
  }
}

/// A document that is the same as what lies in its place knows its neighbours. Answers false for any other.
bool SavedNetwork::TakeNeighbours(Document& document) {
  DocumentPlace const* const record = GetPlaceRecord(document.root);
  if (!record || !document.formerPlace.IsValid() || ObjectAccessGuard(document.root)->IsUnsaved())
    return false;
  for (auto const& [link, file] : record->GetNeighbours()) {
    if (!link->GetObject()) continue;
    Document& neighbour = Add(link->GetObject()->GetRoot());
    neighbour.referrers.push_back(&document);
    bool const isKnown = !file.IsEmpty() && IsFile(neighbour.formerPlace);
    if (isKnown && !(file == GetRealFile(neighbour.formerPlace))) document.isOutdated = true;
  }
  return true;
}

/// Goes through the whole tree, which the writer needs as well.
void SavedNetwork::Survey(Document& document) {
  if (std::exchange(document.isSurveyed, true)) return;
  document.survey = SurveyTree(&document == &GetFirst() ? object_ : document.root);
  for (TreeSurvey::Exit const& exit : document.survey.exits) {
    if (!exit.document) continue;
    Document& neighbour = Add(exit.document);
    neighbour.referrers.push_back(&document);
    if (neighbour.referrer || &neighbour == &GetFirst()) continue;
    neighbour.referrer = &document;
    neighbour.entrance = exit.reference;
  }
}

SavedNetwork::Document& SavedNetwork::Add(Object* root) {
  Document*& known = byRoot_[root];
  if (known) return *known;
  known = &documents_.emplace_back();
  Document& document = *known;
  document.root = root;
  document.formerPlace = GetPlacePointer(root);
  if (TakenFiles::HasLost(root, document.formerPlace)) document.formerPlace = Pointer();
  // A caller may have told the resolver where a document will lie.
  if (!document.formerPlace.IsValid() && resolver_.FindPointer(Handle(root), document.formerPlace)) {
    document.canBeWritten = false;
  }
  if (!document.formerPlace.IsValid()) return document;
  document.formerRealPlace = GetRealPlace(document.formerPlace);
  if (&document != &GetFirst() && IsReplaced(document)) document.formerPlace = Pointer();
  StayInPlace(document);
  return document;
}

void SavedNetwork::StayInPlace(Document& document) {
  // Several documents may have come from one file.
  if (document.formerPlace.IsValid()) byPlace_.emplace(document.formerRealPlace, &document);
  if (&document == &GetFirst()) return;
  document.name = String();
  document.place = document.formerPlace;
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

void SavedNetwork::TakeFile() {
  bool const isAnothers = replacesFile_ && !(GetFirst().formerRealPlace == takenPlace_);
  if (isAnothers) TakenFiles::Add(GetFirst().place);
}

void SavedNetwork::NoteNeighbours(Document& document) {
  DocumentPlace* const record = GetPlaceRecord(document.root);
  for (TreeSurvey::Exit const& exit : document.survey.exits) {
    String* const file = record && exit.document ? record->AddNeighbour(exit.document) : nullptr;
    Pointer const& place = file ? Find(exit.document)->place : document.place;
    if (file && IsFile(place)) *file = GetRealFile(place);
  }
}

// --- What has to be written ---

SavedNetwork::Vector<SavedNetwork::Document*> SavedNetwork::ChooseOthers(Result& result) {
  byPlace_.clear();
  places_ = PlaceFinder();
  byPlace_[takenPlace_] = &GetFirst();
  Vector<Document*> others;
  for (Document& document : documents_) StayInPlace(document);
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
  for (Document& document : documents_) document.isChanged = false;
  Vector<Document*> changed;
  auto const mark = [&](Document& document) {
    if (document.isChanged || !MayBeWritten(document, result)) return;
    document.isChanged = true;
    changed.push_back(&document);
    Survey(document);
  };
  std::size_t next = 0;
  auto const markNew = [&] {  // what is reached on the way comes behind
    for (; next < documents_.size(); ++next) {
      Explore(documents_[next]);
      if (!IsSame(documents_[next])) mark(documents_[next]);
    }
  };
  for (std::size_t i = 0; markNew(), i < changed.size(); ++i) {
    if (!Moves(*changed[i])) continue;
    for (std::size_t j = 0; j < changed[i]->referrers.size(); ++j) mark(*changed[i]->referrers[j]);
  }
}

/// Whether the document can stay as it lies there.
bool SavedNetwork::IsSame(Document const& document) const {
  return &document != &documents_.front() && document.formerPlace.IsValid() && !document.isOutdated &&
         !IsLeftBehind(document) && !ObjectAccessGuard(document.root)->IsUnsaved();
}

/// Whether the first leaves a package that holds the document, too. What lies in one file stays together.
bool SavedNetwork::IsLeftBehind(Document const& document) const {
  Document const& first = documents_.front();
  if (!IsInPackage(document.formerPlace) || !IsInPackage(first.formerPlace)) return false;
  String const package = GetRealPlace(GetPackage(first.formerPlace));
  return GetRealPlace(GetPackage(document.formerPlace)) == package &&
         !(GetRealPlace(GetPackage(first.place)) == package);
}

bool SavedNetwork::MayBeWritten(Document& document, Result& result) {
  if (&document == &GetFirst()) return true;
  if (!document.canBeWritten || document.wasAskedFor) return document.canBeWritten;
  document.wasAskedFor = true;
  for (std::size_t i = 0; i < document.referrers.size() && !document.referrer; ++i) {
    Survey(*document.referrers[i]);
  }
  if (!document.referrer) return document.canBeWritten = false;  // no reference leads there any more
  auto const getReference = [&] { return GetReference(document); };
  document.canBeWritten =
      permission_.IsGiven(URIResolver::kMayResolve, GetSite(document), getReference, result);
  return document.canBeWritten;
}

bool SavedNetwork::Keep(Document& document) {
  document.canBeWritten = false;
  if (package_) return false;  // a file that refuses one member won't take the others
  Pointer const& place = document.formerPlace;
  return place.IsValid() && (!IsFile(place) || Exists(place));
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

bool SavedNetwork::Moves(Document const& document) const {
  if (!document.formerPlace.IsValid()) return true;
  if (&document == &documents_.front()) return !(takenPlace_ == document.formerRealPlace);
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
  if (known != byPlace_.end()) return known->second != &document;
  Array<Handle> others;
  return resolver_.FindObjects(place, others) || !IsFree(place, *document.referrer);
}

bool SavedNetwork::IsFree(Pointer const& place, Document& referrer) {
  if (package_) return !package_->HasMember(place.GetControlString(0));
  if (!IsFile(place) || !Exists(place)) return true;
  if (TakenFiles::Has(place)) return false;
  if (!referrer.formerNeighbours) referrer.formerNeighbours = ReadReferredFiles(referrer.place);
  return referrer.formerNeighbours->count(GetRealFile(place)) != 0;
}

}  // namespace orvane_api
