/*
 * Records where a document was read or written, and decides which place is its home and which
 * copies still have its present state. `AddSavedCopy` attaches the list with the first copy, and
 * `Add` keeps one copy for each file. Events take their times from one counter, so whether a copy
 * is stale is mostly a comparison of times.
 */
#include "orvane/model/internal/objects/saved_copies.h"

#include <algorithm>
#include <utility>

#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

// --- SavedCopy ---

SavedCopy::SavedCopy(String locator, String file, String const& path, FileState const& state)
    : locator(std::move(locator)),
      file(std::move(file)),
      occupied(path.IsEmpty() ? nullptr : OccupiedFile::Enter(path)),
      state(state),
      firstState(state),
      time(SavedCopies::GetNextTime()),
      firstTime(time) {}

// A place without a file has no `occupied` and is never gone.
bool SavedCopy::IsGone() const { return occupied && GetPresentState() == FileState(); }

void SavedCopy::AddNeighbour(Object* document, String const& file) {
  // Holds the link rather than the address, so a neighbour deleted later reads as null.
  neighbours.push_back({ObjectLinkUse(ObjectAccessGuard(document)->ShareLink()), file});
}

// --- SavedCopies ---

SavedCopy* SavedCopies::Find(String const& file) const {
  auto const found = std::ranges::find_if(copies_, [&](auto const& copy) { return copy->file == file; });
  return found == copies_.end() ? nullptr : found->get();
}

SavedCopy* SavedCopies::GetOldest() const {
  auto const getTime = [](auto const& copy) { return copy->firstTime; };
  return copies_.empty() ? nullptr : std::ranges::min_element(copies_, {}, getTime)->get();
}

void SavedCopies::Add(std::unique_ptr<SavedCopy> copy, Choice choice) {
  // Asked before the list changes. It is true whenever the home lies in the same file, so `home_`
  // moves to the new copy before the old one is erased below.
  bool const isHome = WillBeHome(copy->file, choice);
  // Allocates first, because nothing may fail later.
  copies_.reserve(copies_.size() + 1);
  SavedCopy const* const former = Find(copy->file);
  if (former) {
    copy->firstTime = former->firstTime;
    copy->firstState = former->firstState;
    copy->choiceTime = former->choiceTime;
  }
  // A save on behalf of another document keeps the choice inherited from the former copy.
  if (choice != Choice::kBySave) copy->choiceTime = copy->time;
  wasRead_ = wasRead_ || choice == Choice::kByLoad;
  if (isHome) home_ = copy.get();
  std::erase_if(copies_, [&](auto const& each) { return each->file == copy->file; });
  copies_.push_back(std::move(copy));
  // Limits the memory of programs that keep saving under new names: an old copy loses its neighbours.
  constexpr std::size_t kMostComplete = 20;
  if (copies_.size() <= kMostComplete) return;
  // With 21 copies this is index 0, with 22 index 1. The home and the oldest copy stay complete.
  SavedCopy& old = *copies_[copies_.size() - 1 - kMostComplete];
  if (&old == home_ || &old == GetOldest()) return;
  old.isOutdated = true;
  old.neighbours.clear();
}

void SavedCopies::TrustHomeAlone() {
  for (auto const& copy : copies_) {
    if (copy.get() != home_) copy->isOutdated = true;
  }
}

bool SavedCopies::IsSameSince(SavedCopy const& copy) const {
  auto const hasNewName = [&](auto const& neighbour) {
    Object* const document = neighbour.document->GetObject();
    SavedCopies const* const copies = document ? GetSavedCopies(document->GetRoot()) : nullptr;
    return copies && copies->HasNewNames(copy);
  };
  // Equal times pass, because `NoteNewContent` stores the copy's own time. If a copy is made at 5
  // and changed content is saved elsewhere at 8, `lastChange_` is 8: the first copy fails and the
  // second passes.
  return !copy.isOutdated && lastChange_ <= copy.time && std::ranges::none_of(copy.neighbours, hasNewName);
}

// --- Documents ---

bool IsDocument(Object* object) {
  // Doesn't bind the class, which allocates: the object may be about to be destroyed.
  auto* const objectClass = ClassDescriptorImpl::FromValue(ObjectAccessGuard(object)->GetClassValue());
  return objectClass && objectClass->IsDocumentBase();
}

SavedCopies* GetSavedCopies(Object* document) {
  return static_cast<SavedCopies*>(ObjectAccessGuard(document)->GetExtension(ClassData::kSavedCopies));
}

SavedCopies* ShareSavedCopies(Object* document) {
  SavedCopies* copies = GetSavedCopies(document);
  return copies ? copies->Share() : nullptr;
}

SavedCopy* GetHome(Object* document) {
  SavedCopies const* const copies = GetSavedCopies(document);
  return copies ? copies->GetHome() : nullptr;
}

String const& GetHomeLocator(Object* document) {
  SavedCopy const* const home = GetHome(document);
  return home ? home->locator : String::EmptyString();
}

SavedCopy& AddSavedCopy(Object* document, std::unique_ptr<SavedCopy> copy, SavedCopies::Choice choice) {
  ObjectAccessGuard store(document);
  SavedCopies* copies = GetSavedCopies(document);
  if (!copies) store->SetExtension(ClassData::kSavedCopies, copies = New<SavedCopies>());
  SavedCopy& added = *copy;
  copies->Add(std::move(copy), choice);
  // Must be read before the flag is cleared. Without changes `lastChange_` stays, so former copies
  // remain current beside the new one.
  if (store->IsUnsaved()) copies->NoteNewContent(added);
  store->SetUnsaved(false);
  return added;
}

bool IsUpToDate(Object* document, SavedCopy const& copy) {
  // The document must already have a list. Changes not yet saved show only in the flag, not in the
  // times.
  return !ObjectAccessGuard(document)->IsUnsaved() && GetSavedCopies(document)->IsSameSince(copy);
}

void ForgetSavedCopies(Object* document) {
  SavedCopies* const copies = GetSavedCopies(document);
  if (!copies) return;
  // Detaches the list before `Leave`, which may delete it. Links that share it keep it alive, but
  // without neighbours.
  ObjectAccessGuard(document)->SetExtension(ClassData::kSavedCopies, nullptr);
  copies->Leave();
}

}  // namespace orvane_api
