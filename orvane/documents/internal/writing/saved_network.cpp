#include "orvane/documents/internal/writing/saved_network.h"

#include <algorithm>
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
namespace {

/// Whether the document's file holds others, too. What is written holds only one.
bool SharesFile(Object* root, String const& file) {
  DocumentPlace const* const record = GetPlaceRecord(root);
  return record && std::ranges::any_of(record->GetNeighbours(),
                                       [&](auto const& neighbour) { return neighbour.second == file; });
}

}  // namespace

SavedNetwork::SavedNetwork(Object* object, Pointer const& place, Adapter* transport, Configuration* options,
                           URIResolver& resolver, bool followsReferences)
    : object_(object),
      followsReferences_(followsReferences),
      transport_(transport),
      resolver_(resolver),
      permission_(resolver, options),
      places_(place, GetOwnPlace(object->GetRoot()), transport, resolver) {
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
  document.isOutdated = record->HasRenamedNeighbours();
  if (document.isOutdated) return false;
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
  document.formerPlace = GetOwnPlace(root);
  bool const wasPlaced = !GetPlace(root).IsEmpty();
  // A caller may have told the resolver where a document will lie.
  if (!wasPlaced && resolver_.FindPointer(Handle(root), document.formerPlace)) document.canBeWritten = false;
  bool const isGone = (wasPlaced && IsGone(document.formerPlace)) || places_.IsReplaced(document.formerPlace);
  if (isGone && &document != &GetFirst()) document.formerPlace = Pointer();
  if (!document.formerPlace.IsValid()) return document;
  // What a caller's adapter has made stays as it lies there.
  if (!IsNative(document.formerPlace)) document.canBeWritten = false;
  document.formerFile = GetRealFile(document.formerPlace);
  StayInPlace(document);
  return document;
}

/// Whether a document's file was removed. Only the library's own resolver takes places for what they say, and
/// other formats may need none.
bool SavedNetwork::IsGone(Pointer const& place) const {
  return !permission_.IsAsked() && IsNative(place) && IsFile(place) && !Exists(place);
}

void SavedNetwork::StayInPlace(Document& document) {
  if (document.formerPlace.IsValid()) places_.Hold(document.formerFile);
  if (&document == &GetFirst()) return;
  document.name = String();
  document.place = document.formerPlace;
  document.isNew = false;
}

SavedNetwork::Document* SavedNetwork::Find(Object* root) {
  auto const known = byRoot_.find(root);
  return known == byRoot_.end() ? nullptr : known->second;
}

void SavedNetwork::TakeFiles(Vector<Document*> const& others) const {
  if (places_.TakesFile()) TakenFiles::Add(documents_.front().place, places_.ReplacesAnother());
  for (Document const* other : others) {
    bool const isItsOwn = GetRealFile(other->place) == other->formerFile;
    if (!isItsOwn && !IsInPackage(other->place)) TakenFiles::Add(other->place, false);
  }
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
  places_.Restart();
  Vector<Document*> others;
  for (Document& document : documents_) StayInPlace(document);
  MarkChanged(result);
  for (Document& document : documents_) {
    if (!document.isChanged || &document == &GetFirst()) continue;
    if (document.name.IsEmpty()) ChoosePlace(document);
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
  Vector<Document*> unnamed;  // no reference that leads there has been found yet
  auto const mark = [&](Document& document) {
    if (document.isChanged) return;
    if (MayBeWritten(document, result)) {
      document.isChanged = true;
      changed.push_back(&document);
      Survey(document);
    } else if (!document.referrer) {
      unnamed.push_back(&document);
    }
  };
  std::size_t next = 0;
  auto const markNew = [&] {
    do {
      for (; next < documents_.size(); ++next) {  // what is reached on the way comes behind
        Explore(documents_[next]);
        if (!IsSame(documents_[next])) mark(documents_[next]);
      }
      for (Document* document : std::exchange(unnamed, Vector<Document*>())) mark(*document);
    } while (next < documents_.size());
  };
  markNew();
  for (std::size_t i = 0; i < changed.size(); ++i) {
    if (!Moves(*changed[i])) continue;
    for (std::size_t j = 0; j < changed[i]->referrers.size(); ++j) mark(*changed[i]->referrers[j]);
    markNew();
  }
}

/// Whether the document can stay as it lies there.
bool SavedNetwork::IsSame(Document const& document) const {
  return &document != &documents_.front() && document.formerPlace.IsValid() && !document.isOutdated &&
         !IsLeftBehind(document.formerPlace) && !ObjectAccessGuard(document.root)->IsUnsaved();
}

/// Whether the first leaves a package that holds a place, too. What lies in one file stays together.
bool SavedNetwork::IsLeftBehind(Pointer const& place) const {
  Document const& first = documents_.front();
  if (!IsInPackage(place) || !IsInPackage(first.formerPlace)) return false;
  String const package = GetRealPlace(GetPackage(first.formerPlace));
  return GetRealPlace(GetPackage(place)) == package && !(GetRealPlace(GetPackage(first.place)) == package);
}

Pointer SavedNetwork::Follow(Pointer const& place) const {
  if (!IsLeftBehind(place) || !IsInPackage(documents_.front().place)) return place;
  return Pointer(GetPackage(documents_.front().place).GetString() + GetPlaceWithin(place).GetString());
}

bool SavedNetwork::MayBeWritten(Document& document, Result& result) {
  if (&document == &GetFirst()) return true;
  if (!document.canBeWritten || document.wasAskedFor) return document.canBeWritten;
  for (std::size_t i = 0; i < document.referrers.size() && !document.referrer; ++i) {
    Survey(*document.referrers[i]);
  }
  if (!document.referrer) return false;
  document.wasAskedFor = true;
  auto const getReference = [&] { return GetReference(document); };
  document.canBeWritten =
      permission_.IsGiven(URIResolver::kMayResolve, GetSite(document), getReference, result);
  return document.canBeWritten;
}

bool SavedNetwork::Keep(Document& document) {
  document.canBeWritten = false;
  if (PackageAdapter::Find(transport_)) return false;  // a file that refuses one member won't take the others
  Pointer const& place = document.formerPlace;
  return place.IsValid() && (!IsFile(place) || Exists(place));
}

// --- Places ---

/// The reference from which the document was reached first.
Pointer SavedNetwork::GetReference(Document const& document) const {
  Pointer reference(document.entrance.FindValue()->GetString(document.entrance.owner));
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

/// Whether the document gets another place; a changed one may take its own again.
bool SavedNetwork::Moves(Document& document) {
  if (!document.formerPlace.IsValid()) return true;
  if (&document == &GetFirst()) return !places_.IsFirst(document.formerPlace);
  if (SharesFile(document.root, document.formerFile)) return true;
  AdapterRef adapter(kNativeFormat, transport_);
  String const own = GetRealFile(Follow(document.formerPlace));
  if (!places_.GiveBack(*adapter.GetAdapter(), MakeName(document), own, SavedPlaces::Kind::kDocument))
    return true;
  document.name = adapter->GetContext();
  adapter->ConstructPointer(document.place);
  return IsLeftBehind(document.formerPlace);
}

void SavedNetwork::ChoosePlace(Document& document) {
  AdapterRef adapter(kNativeFormat, transport_);
  SavedPlaces::Choice const choice = places_.Choose(*adapter.GetAdapter(), MakeName(document),
                                                    document.referrer->place, SavedPlaces::Kind::kDocument);
  document.place = choice.place;
  document.isNew = choice.isNew;
  document.name = adapter->GetContext();
}

}  // namespace orvane_api
