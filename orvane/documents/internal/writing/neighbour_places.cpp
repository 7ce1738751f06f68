#include "orvane/documents/internal/writing/neighbour_places.h"

#include <algorithm>
#include <string_view>

#include "orvane/documents/internal/locators.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

/// The copy on which a new place of the first document is modelled: the latest in its folder, or the oldest.
SavedCopy const* FindModel(SavedCopies const& copies, String const& file) {
  std::u16string_view const folder = GetFolder(file.View());
  SavedCopy const* const neighbour =
      copies.FindLatest([&](SavedCopy const& copy) { return GetFolder(copy.file.View()) == folder; });
  return neighbour ? neighbour : copies.GetOldest();
}

}  // namespace

NeighbourPlaces::NeighbourPlaces(Object* first, String const& file, bool isPacked)
    : file_(file), isPacked_(isPacked) {
  SavedCopies const* const copies = GetSavedCopies(first);
  if (!copies || !copies->GetHome()) return;
  SavedCopy* const former = copies->Find(file);
  if (former && !former->IsLost()) {
    // If a caller removes a copy, and saves one there again, that counts as new.
    bool const isRemoved = former->IsGone() && former != copies->GetHome() && former != copies->GetOldest();
    (isRemoved ? removed_ : former_) = former;
  }
  goesElsewhere_ = !former_;
  isOriginal_ = former_ && former_ == copies->GetOldest();
  SavedCopy const& model = former_ ? *former_ : *FindModel(*copies, file);
  folders_ = SavedFolders(*copies, model, file);
  NoteReferences(model);
}

void NeighbourPlaces::NoteReferences(SavedCopy const& referrer) {
  for (auto const& [link, file] : referrer.neighbours) {
    if (link->GetObject())
      references_.try_emplace(link->GetObject()->GetRoot(), FileReference{file, referrer.time});
  }
}

NeighbourPlaces::FileReference NeighbourPlaces::GetFileReference(Object* document) const {
  auto const known = references_.find(document);
  return known == references_.end() ? FileReference() : known->second;
}

/// The copy of the first document to which a place belongs. The folder in which a caller had the neighbour at
/// first belongs to no later copy.
NeighbourPlaces::Side NeighbourPlaces::GetSide(SavedCopies const& copies, SavedCopy const& copy) const {
  Side const side = folders_.Find(copy.file.View());
  if (side != Side::kLater) return side;
  SavedCopy const& origin = *copies.GetOldest();
  bool const isAtOrigin =
      origin.choiceTime != 0 && GetFolder(copy.file.View()) == GetFolder(origin.file.View());
  return isAtOrigin ? Side::kNone : side;
}

SavedCopy* NeighbourPlaces::Choose(Object* document) {
  SavedCopy* const chosen = Find(document);
  if (chosen) NoteReferences(*chosen);
  return chosen;
}

bool NeighbourPlaces::NeedsFolder(SavedCopy const& named) const {
  std::u16string_view const folder = GetFolder(file_.View());
  if (!former_ || isOriginal_ || GetFolder(named.file.View()) != folder) return false;
  return std::ranges::any_of(named.neighbours, [&](SavedCopy::Neighbour const& neighbour) {
    Object* const document = neighbour.document->GetObject();
    SavedCopies const* const copies = document ? GetSavedCopies(document->GetRoot()) : nullptr;
    SavedCopy const* const copy = copies ? copies->Find(neighbour.file) : nullptr;
    return copy && copy->choiceTime == 0 && GetFolder(copy->file.View()) == folder;
  });
}

/// Follows the rules in the README, in their order.
SavedCopy* NeighbourPlaces::Find(Object* document) const {
  SavedCopies const& copies = *GetSavedCopies(document);
  FileReference const reference = GetFileReference(document);
  SavedCopy* const named = copies.Find(reference.file);
  SavedCopy* const moved = FindMoved(copies, reference, named);
  SavedCopy const* const present = moved ? moved : named;
  SavedCopy* const there = present ? FindInNewFolder(document, *present) : nullptr;
  if (there) return there;
  if (moved && GetSide(copies, *moved) <= Side::kOwn) return moved;

  // Else the file that references name. If that belongs to an older copy of the first, it must be up to date.
  Side const side = named ? GetSide(copies, *named) : Side::kLater;
  if (side <= Side::kOwn) return named;
  if (side == Side::kOlder && IsUpToDate(document, *named)) {
    bool const isRenamed = moved && IsUpToDate(document, *moved) &&
                           GetFolder(moved->file.View()) == GetFolder(named->file.View());
    return isRenamed ? moved : named;
  }
  return FindFormer(document, reference, named);
}

/// The latest place that a caller has chosen for a neighbour since the reference to it was written. If
/// `named` serves the first document alone, a place counts only if it is new to the neighbour, and is the
/// neighbour's home or belongs to this copy of the first document.
SavedCopy* NeighbourPlaces::FindMoved(SavedCopies const& copies, FileReference const& reference,
                                      SavedCopy const* named) const {
  bool const wasMade = named && (named->choiceTime == 0 || NeedsFolder(*named));
  return copies.FindLatest([&](SavedCopy const& copy) {
    if (copy.choiceTime <= reference.time || BelongsToLaterCopy(copies, copy)) return false;
    bool const isStillThere = &copy == copies.GetHome() || GetSide(copies, copy) == Side::kOwn;
    return !wasMade || (reference.IsOlderThan(copy) && isStillThere);
  });
}

/// A file beside the first document's new place that has a changed neighbour's present state already, so that
/// no second one is written. Members of packages don't count: packages are made to be sent away. Null if
/// there is no such file, or no need of one.
SavedCopy* NeighbourPlaces::FindInNewFolder(Object* document, SavedCopy const& present) const {
  std::u16string_view const folder = GetFolder(file_.View());
  bool const isThere = GetFolder(present.file.View()) == folder;
  if (!goesElsewhere_ || isThere || IsUpToDate(document, present)) return nullptr;
  return GetSavedCopies(document)->FindLatest([&](SavedCopy const& copy) {
    return GetFolder(copy.file.View()) == folder && IsUpToDate(document, copy) && !copy.IsOverwritten() &&
           !IsInPackage(GetPlacePointer(copy));
  });
}

/// The latest of these places: one that belongs to this copy of the first document, and is newer than the
/// reference; for a neighbour that is new to the first, one that belongs to no copy; and if `named` is a
/// backup by now, an earlier one that a caller chose, where this copy of the first may have had it.
SavedCopy* NeighbourPlaces::FindFormer(Object* document, FileReference const& reference,
                                       SavedCopy const* named) const {
  SavedCopies const& copies = *GetSavedCopies(document);
  bool const isBack = named && BelongsToLaterCopy(copies, *named);
  return copies.FindLatest([&](SavedCopy const& copy) {
    Side const side = GetSide(copies, copy);
    bool const wasThere = isBack && copy.choiceTime != 0;
    if (side == Side::kOwn) {
      return reference.IsOlderThan(copy) ||
             (wasThere && (!folders_.IsVariant() || IsUpToDate(document, copy)));
    }
    return side == Side::kNone && (!named || (wasThere && isOriginal_));
  });
}

bool NeighbourPlaces::NeedsNewFile(SavedCopy const& chosen) const {
  if (chosen.choiceTime != 0) return false;
  // Whoever gets the package doesn't get the files that earlier saves wrote beside it.
  if (isPacked_) return !former_ || chosen.occupied != former_->occupied;
  return goesElsewhere_ && GetFolder(file_.View()) != GetFolder(chosen.file.View());
}

bool NeighbourPlaces::MayUpdate(Object* document, SavedCopy const& chosen) const {
  if (!former_) return false;
  SavedCopies const& copies = *GetSavedCopies(document);
  Side const side = GetSide(copies, chosen);
  // From a backup of the first, a save changes only files that were written for it or copied with it.
  bool const cameAlong = side == Side::kOwn && !folders_.IsVariant() && &chosen != copies.GetOldest();
  bool const isShared = folders_.HasGoneBack() && chosen.choiceTime != 0 && !cameAlong;
  return !isShared && side <= Side::kOwn;
}

void NeighbourPlaces::Settle(Object* document, SavedCopy& chosen) const {
  SavedCopies& copies = *GetSavedCopies(document);
  SavedCopy* const named = copies.Find(GetNamedFile(document));
  if (named && named != &chosen) named->isLeft = true;
  for (auto const& copy : copies.GetAll()) {
    if (copy->choiceTime == 0 || !BelongsToLaterCopy(copies, *copy)) continue;
    copy->choiceTime = 0;
    if (copy.get() == copies.GetHome()) copies.ReturnTo(chosen);
  }
}

}  // namespace orvane_api
