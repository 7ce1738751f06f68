#include "orvane/documents/internal/writing/neighbour_places.h"

#include <algorithm>
#include <string_view>

#include "orvane/documents/internal/locators.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

/// The copy on which a new place of the first document is modelled: the latest in its folder, or the oldest.
DocumentCopy const* FindModel(DocumentPlace const& place, String const& file) {
  std::u16string_view const folder = GetFolder(file.View());
  DocumentCopy const* const neighbour =
      place.FindLatest([&](DocumentCopy const& copy) { return GetFolder(copy.file.View()) == folder; });
  return neighbour ? neighbour : place.GetOldest();
}

}  // namespace

NeighbourPlaces::NeighbourPlaces(Object* first, String const& file, bool isPacked)
    : file_(file), isPacked_(isPacked) {
  DocumentPlace const* const place = GetPlaceRecord(first);
  if (!place || !place->GetHome()) return;
  DocumentCopy* const former = place->Find(file);
  if (former && !former->IsLost()) {
    // If a caller removes a copy, and saves one there again, that counts as new.
    bool const isRemoved = former->IsGone() && former != place->GetHome() && former != place->GetOldest();
    (isRemoved ? removed_ : former_) = former;
  }
  goesElsewhere_ = !former_;
  isOriginal_ = former_ && former_ == place->GetOldest();
  DocumentCopy const& model = former_ ? *former_ : *FindModel(*place, file);
  folders_ = SavedFolders(*place, model, file);
  NoteNames(model);
}

void NeighbourPlaces::NoteNames(DocumentCopy const& referrer) {
  for (auto const& [link, file] : referrer.neighbours) {
    if (link->GetObject()) names_.try_emplace(link->GetObject()->GetRoot(), Name{file, referrer.time});
  }
}

NeighbourPlaces::Name NeighbourPlaces::GetName(Object* document) const {
  auto const known = names_.find(document);
  return known == names_.end() ? Name() : known->second;
}

/// The copy of the first document to which a place belongs. The folder in which a caller had the neighbour at
/// first belongs to no later copy.
NeighbourPlaces::Side NeighbourPlaces::GetSide(DocumentPlace const& place, DocumentCopy const& copy) const {
  Side const side = folders_.Find(copy.file.View());
  if (side != Side::kLater) return side;
  DocumentCopy const& origin = *place.GetOldest();
  bool const isAtOrigin =
      origin.choiceTime != 0 && GetFolder(copy.file.View()) == GetFolder(origin.file.View());
  return isAtOrigin ? Side::kNone : side;
}

DocumentCopy* NeighbourPlaces::Choose(Object* document) {
  DocumentCopy* const chosen = Find(document);
  if (chosen) NoteNames(*chosen);
  return chosen;
}

bool NeighbourPlaces::NeedsFolder(DocumentCopy const& named) const {
  std::u16string_view const folder = GetFolder(file_.View());
  if (!former_ || isOriginal_ || GetFolder(named.file.View()) != folder) return false;
  return std::ranges::any_of(named.neighbours, [&](DocumentCopy::Neighbour const& neighbour) {
    Object* const document = neighbour.document->GetObject();
    DocumentPlace const* const place = document ? GetPlaceRecord(document->GetRoot()) : nullptr;
    DocumentCopy const* const copy = place ? place->Find(neighbour.file) : nullptr;
    return copy && copy->choiceTime == 0 && GetFolder(copy->file.View()) == folder;
  });
}

/// Follows the rules in the README, in their order.
DocumentCopy* NeighbourPlaces::Find(Object* document) const {
  DocumentPlace const& place = *GetPlaceRecord(document);
  Name const name = GetName(document);
  DocumentCopy* const named = place.Find(name.file);
  DocumentCopy* const moved = FindMoved(place, name, named);
  DocumentCopy const* const present = moved ? moved : named;
  DocumentCopy* const there = present ? FindInNewFolder(document, *present) : nullptr;
  if (there) return there;
  if (moved && GetSide(place, *moved) <= Side::kOwn) return moved;

  // Else the file that references name. If that belongs to an older copy of the first, it must be up to date.
  Side const side = named ? GetSide(place, *named) : Side::kLater;
  if (side <= Side::kOwn) return named;
  if (side == Side::kOlder && IsUpToDate(document, *named)) {
    bool const isRenamed = moved && IsUpToDate(document, *moved) &&
                           GetFolder(moved->file.View()) == GetFolder(named->file.View());
    return isRenamed ? moved : named;
  }
  return FindFormer(document, name, named);
}

/// The latest place that a caller has chosen for a neighbour since the reference to it was written. If
/// `named` serves the first document alone, a place counts only if it is new to the neighbour, and is the
/// neighbour's home or belongs to this copy of the first document.
DocumentCopy* NeighbourPlaces::FindMoved(DocumentPlace const& place, Name const& name,
                                         DocumentCopy const* named) const {
  bool const wasMade = named && (named->choiceTime == 0 || NeedsFolder(*named));
  return place.FindLatest([&](DocumentCopy const& copy) {
    if (copy.choiceTime <= name.time || IsMereCopy(place, copy)) return false;
    bool const isStillThere = &copy == place.GetHome() || GetSide(place, copy) == Side::kOwn;
    return !wasMade || (name.IsOlderThan(copy) && isStillThere);
  });
}

/// A file beside the first document's new place that has a changed neighbour's present state already, so that
/// no second one is written. Members of packages don't count: packages are made to be sent away. Null if
/// there is no such file, or no need of one.
DocumentCopy* NeighbourPlaces::FindInNewFolder(Object* document, DocumentCopy const& present) const {
  std::u16string_view const folder = GetFolder(file_.View());
  bool const isThere = GetFolder(present.file.View()) == folder;
  if (!goesElsewhere_ || isThere || IsUpToDate(document, present)) return nullptr;
  return GetPlaceRecord(document)->FindLatest([&](DocumentCopy const& copy) {
    return GetFolder(copy.file.View()) == folder && IsUpToDate(document, copy) && !copy.IsOverwritten() &&
           !IsInPackage(GetPlacePointer(copy));
  });
}

/// The latest of these places: one that belongs to this copy of the first document, and is newer than the
/// reference; for a neighbour that is new to the first, one that belongs to no copy; and if `named` is a mere
/// copy by now, an earlier one that a caller chose, where this copy of the first may have had the neighbour.
DocumentCopy* NeighbourPlaces::FindFormer(Object* document, Name const& name,
                                          DocumentCopy const* named) const {
  DocumentPlace const& place = *GetPlaceRecord(document);
  bool const isBack = named && IsMereCopy(place, *named);
  return place.FindLatest([&](DocumentCopy const& copy) {
    Side const side = GetSide(place, copy);
    bool const wasThere = isBack && copy.choiceTime != 0;
    if (side == Side::kOwn) {
      return name.IsOlderThan(copy) || (wasThere && (!folders_.IsVariant() || IsUpToDate(document, copy)));
    }
    return side == Side::kNone && (!named || (wasThere && isOriginal_));
  });
}

bool NeighbourPlaces::GoesAlong(DocumentCopy const& chosen) const {
  if (chosen.choiceTime != 0) return false;
  // Whoever gets the package doesn't get the files that earlier saves wrote beside it.
  if (isPacked_) return !former_ || chosen.occupied != former_->occupied;
  return goesElsewhere_ && GetFolder(file_.View()) != GetFolder(chosen.file.View());
}

bool NeighbourPlaces::MayUpdate(Object* document, DocumentCopy const& chosen) const {
  if (!former_) return false;
  DocumentPlace const& place = *GetPlaceRecord(document);
  Side const side = GetSide(place, chosen);
  // From a mere copy of the first, a save changes only files that were written for it or copied with it.
  bool const cameAlong = side == Side::kOwn && !folders_.IsVariant() && &chosen != place.GetOldest();
  bool const isShared = folders_.IsCopy() && chosen.choiceTime != 0 && !cameAlong;
  return !isShared && side <= Side::kOwn;
}

void NeighbourPlaces::Settle(Object* document, DocumentCopy& chosen) const {
  DocumentPlace& place = *GetPlaceRecord(document);
  DocumentCopy* const named = place.Find(GetNamedFile(document));
  if (named && named != &chosen) named->isLeft = true;
  for (auto const& copy : place.GetCopies()) {
    if (copy->choiceTime == 0 || !IsMereCopy(place, *copy)) continue;
    copy->choiceTime = 0;
    if (copy.get() == place.GetHome()) place.ReturnTo(chosen);
  }
}

}  // namespace orvane_api
