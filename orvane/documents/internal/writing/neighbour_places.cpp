#include "orvane/documents/internal/writing/neighbour_places.h"

#include <algorithm>
#include <string_view>

#include "orvane/documents/internal/locators.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

/// What the first goes by in a new place: what it has left in the same folder, else the original.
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
    // Who removes a copy, and makes one there again, has a new one.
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

/// To which copy of the first a place belongs. Where the document came from, it was before any, unless it was
/// written there for the first alone.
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

/// By the rules of the README, in their order.
DocumentCopy* NeighbourPlaces::Find(Object* document) const {
  DocumentPlace const& place = *GetPlaceRecord(document);
  Name const name = GetName(document);
  DocumentCopy* const named = place.Find(name.file);
  DocumentCopy* const moved = FindMoved(place, name, named);
  DocumentCopy const* const present = moved ? moved : named;
  DocumentCopy* const there = present ? FindInNewFolder(document, *present) : nullptr;
  if (there) return there;
  if (moved && GetSide(place, *moved) <= Side::kOwn) return moved;

  // Else where references find it, unless that is another copy's and no longer the same.
  Side const side = named ? GetSide(place, *named) : Side::kLater;
  if (side <= Side::kOwn) return named;
  if (side == Side::kOlder && IsUpToDate(document, *named)) {
    bool const isRenamed = moved && IsUpToDate(document, *moved) &&
                           GetFolder(moved->file.View()) == GetFolder(named->file.View());
    return isRenamed ? moved : named;
  }
  return FindFormer(document, name, named);
}

/// Where a caller has saved a document since it got its name. What was written for the first alone stays,
/// unless the place is new, and the document still belongs there or has come along.
DocumentCopy* NeighbourPlaces::FindMoved(DocumentPlace const& place, Name const& name,
                                         DocumentCopy const* named) const {
  bool const wasMade = named && (named->choiceTime == 0 || NeedsFolder(*named));
  return place.FindLatest([&](DocumentCopy const& copy) {
    if (copy.choiceTime <= name.time || IsMereCopy(place, copy)) return false;
    bool const isStillThere = &copy == place.GetHome() || GetSide(place, copy) == Side::kOwn;
    return !wasMade || (name.IsOlderThan(copy) && isStillThere);
  });
}

/// A new folder takes a document that has changed from what an earlier save has written there, rather than
/// once more. But packages are there to be sent away. Null when there is no such place, or no need of one.
DocumentCopy* NeighbourPlaces::FindInNewFolder(Object* document, DocumentCopy const& present) const {
  std::u16string_view const folder = GetFolder(file_.View());
  bool const isThere = GetFolder(present.file.View()) == folder;
  if (!goesElsewhere_ || isThere || IsUpToDate(document, present)) return nullptr;
  return GetPlaceRecord(document)->FindLatest([&](DocumentCopy const& copy) {
    return GetFolder(copy.file.View()) == folder && IsUpToDate(document, copy) && !copy.IsOverwritten() &&
           !IsInPackage(GetPlacePointer(copy));
  });
}

/// Back from what is a mere copy by now, to where a caller has saved the document before: to what the first
/// had there before others, or what is still the same. Or to what has come to the folder since; if it's new
/// to the first, to any place.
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
  // Who gets a package doesn't get what an earlier save has written beside it.
  if (isPacked_) return !former_ || chosen.occupied != former_->occupied;
  return goesElsewhere_ && GetFolder(file_.View()) != GetFolder(chosen.file.View());
}

bool NeighbourPlaces::MayUpdate(Object* document, DocumentCopy const& chosen) const {
  if (!former_) return false;
  DocumentPlace const& place = *GetPlaceRecord(document);
  Side const side = GetSide(place, chosen);
  // A mere copy of the first changes only what was written for it, or came along to its folder.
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
