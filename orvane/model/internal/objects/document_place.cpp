/*
 * Records in which places a document lies and whether what it left there is still the same.
 * `SetPlace` hands each new `DocumentCopy` to the `DocumentPlace` of the document, which picks the
 * home among its copies. Copies and changes carry times from one common counter, so `IsUpToDate`
 * can compare them. The record can outlive the document, because others may share it.
 */
#include "orvane/model/internal/objects/document_place.h"

#include <algorithm>
#include <utility>

#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/id_table.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

// --- DocumentCopy ---

DocumentCopy::DocumentCopy(String locator, String file, String const& path, FileState const& state)
    : locator(std::move(locator)),
      file(std::move(file)),
      occupied(path.IsEmpty() ? nullptr : OccupiedFile::Enter(path)),
      state(state),
      history(occupied ? occupied->GetHistory(state) : VectorOf<FileState>()),
      time(DocumentPlace::GetNextTime()),
      firstTime(time) {}

bool DocumentCopy::IsGone() const { return occupied && GetPresentState() == FileState(); }

void DocumentCopy::AddNeighbour(Object* document, String const& file) {
  // Holds a link instead of the object, so a neighbour may be destroyed first; `IsSameSince` then
  // gets null from it and skips it.
  neighbours.push_back({ObjectLinkUse(ObjectAccessGuard(document)->ShareLink()), file});
}

// --- DocumentPlace ---

DocumentCopy* DocumentPlace::Find(String const& file) const {
  auto const found = std::ranges::find_if(copies_, [&](auto const& copy) { return copy->file == file; });
  return found == copies_.end() ? nullptr : found->get();
}

DocumentCopy* DocumentPlace::GetOldest() const {
  auto const getTime = [](auto const& copy) { return copy->firstTime; };
  return copies_.empty() ? nullptr : std::ranges::min_element(copies_, {}, getTime)->get();
}

void DocumentPlace::Add(std::unique_ptr<DocumentCopy> copy, Choice choice) {
  // Has to be asked while `home_` still points to the former state. It is true whenever the home
  // has the same file, so the home is never erased below without being replaced.
  bool const isHome = WillBeHome(copy->file, choice);
  // Allocates first, because nothing may fail later.
  copies_.reserve(copies_.size() + 1);
  DocumentCopy const* const former = Find(copy->file);
  if (former) {
    copy->firstTime = former->firstTime;
    // Limits the memory of services that save a document again and again.
    constexpr std::size_t kLongestHistory = 100;
    // Drops the oldest entry once the limit is reached: 100 entries become 99 and the new state
    // makes 100 again, while 99 are all kept.
    auto const first = former->history.begin() + (former->history.size() >= kLongestHistory);
    copy->history.assign(first, former->history.end());
    copy->history.push_back(copy->state);
    copy->choiceTime = former->choiceTime;
  }
  // A save on behalf of another document keeps the former choice, or 0 if there was none.
  if (choice != Choice::kBySave) copy->choiceTime = copy->time;
  wasRead_ = wasRead_ || choice == Choice::kByLoad;
  if (isHome) home_ = copy.get();
  // Ends `former`, so everything needed from it must have been taken by now. The new copy isn't in
  // the list yet and survives.
  std::erase_if(copies_, [&](auto const& each) { return each->file == copy->file; });
  copies_.push_back(std::move(copy));
  // Limits the memory of programs that keep saving under new names: an old copy loses its neighbours.
  constexpr std::size_t kMostComplete = 20;
  if (copies_.size() <= kMostComplete) return;
  // With 21 copies this is index 0, with 25 it is index 4, so each further name strips the next
  // copy in line.
  DocumentCopy& old = *copies_[copies_.size() - 1 - kMostComplete];
  if (&old == home_ || &old == GetOldest()) return;
  // Without its neighbours the copy could no longer notice their new names, so it must not pass
  // `IsSameSince`.
  old.isOutdated = true;
  old.neighbours.clear();
}

void DocumentPlace::TrustHomeAlone() {
  for (auto const& copy : copies_) {
    if (copy.get() != home_) copy->isOutdated = true;
  }
}

bool DocumentPlace::IsSameSince(DocumentCopy const& copy) const {
  auto const hasNewName = [&](auto const& neighbour) {
    Object* const document = neighbour.document->GetObject();
    DocumentPlace const* const place = document ? GetPlaceRecord(document->GetRoot()) : nullptr;
    return place && place->HasNewNames(copy);
  };
  // Equal times pass, because `NoteNewContent` takes the time of the copy that has the new
  // content. With copies of times 5 and 8 and a change noted at 8, only the second is still the
  // same.
  return !copy.isOutdated && lastChange_ <= copy.time && std::ranges::none_of(copy.neighbours, hasNewName);
}

// --- Documents ---

bool IsDocument(Object* object) {
  // Doesn't bind the class, which allocates: the object may be about to be destroyed.
  auto* const objectClass = ClassDescriptorImpl::FromValue(ObjectAccessGuard(object)->GetClassValue());
  return objectClass && objectClass->IsDocumentBase();
}

DocumentPlace* GetPlaceRecord(Object* document) {
  return static_cast<DocumentPlace*>(ObjectAccessGuard(document)->GetExtension(ClassData::kPlace));
}

DocumentPlace* SharePlace(Object* document) {
  DocumentPlace* place = GetPlaceRecord(document);
  return place ? place->Share() : nullptr;
}

DocumentCopy* GetHome(Object* document) {
  DocumentPlace const* const place = GetPlaceRecord(document);
  return place ? place->GetHome() : nullptr;
}

String const& GetPlace(Object* document) {
  DocumentCopy const* const home = GetHome(document);
  return home ? home->locator : String::EmptyString();
}

DocumentCopy& SetPlace(Object* document, std::unique_ptr<DocumentCopy> copy, DocumentPlace::Choice choice) {
  ObjectAccessGuard store(document);
  DocumentPlace* place = GetPlaceRecord(document);
  // A new record starts with one use, the document's own, which `ForgetPlace` ends through
  // `Leave`.
  if (!place) store->SetExtension(ClassData::kPlace, place = New<DocumentPlace>());
  DocumentCopy& added = *copy;
  place->Add(std::move(copy), choice);
  if (added.occupied && choice != DocumentPlace::Choice::kByLoad) {
    added.occupied->SetHistory(added.history, store->GetIdTable());
  }
  // Must read the flag before it is cleared. Saving an unchanged document to a second place notes
  // no new content, so the earlier copies stay valid.
  if (store->IsUnsaved()) place->NoteNewContent(added);
  store->SetUnsaved(false);
  return added;
}

bool IsUpToDate(Object* document, DocumentCopy const& copy) {
  // The document must have a place record, as one with a copy does.
  return !ObjectAccessGuard(document)->IsUnsaved() && GetPlaceRecord(document)->IsSameSince(copy);
}

void ForgetPlace(Object* document) {
  DocumentPlace* const place = GetPlaceRecord(document);
  if (!place) return;
  // Detaches the record first, since `Leave` deletes it unless somebody else shares it.
  ObjectAccessGuard(document)->SetExtension(ClassData::kPlace, nullptr);
  place->Leave();
}

}  // namespace orvane_api
