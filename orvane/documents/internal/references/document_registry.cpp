/*
 * Keeps two indexes in step: entries by the key of their place, and for each document the
 * iterators to its entries. The public methods hold the mutex while they use either; `GetEntries`
 * and `Erase` expect it to be held already. Entries of deleted objects aren't removed at the
 * deletion, but when a search or `GetEntries` next meets them. `RecordSavedCopy` stands outside
 * the class and passes a document to the resolver once its copy is known to be the home.
 */
#include "orvane/documents/internal/references/document_registry.h"

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/permission.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {
namespace {

constexpr char16_t kEndOfPlace = 0;  // sorts before all other characters

/// The file or the URL, without the document within it.
PlaceKey GetPlaceKey(Pointer const& pointer) {
  // The real path makes different spellings of one file equal. Other places are compared by path,
  // port and query, joined like `path:80?query`.
  if (IsFile(pointer)) return PlaceKey(GetRealPath(pointer).View());
  PlaceKey key(pointer.GetAbsolutePath().View());
  key += u':';
  key += String::Format("%d", pointer.GetPort()).View();
  key += u'?';
  key += pointer.GetQuery().View();
  return key;
}

/// The same with the document within the file, but without the element that the pointer names.
PlaceKey GetKey(Pointer const& pointer) {
  // The end mark keeps "a.xml" from being a prefix of "a.xml2". One adapter of type T gives the
  // place, the mark and "T//"; with a second one of type U inside the document d it is "T/d/U//".
  // The last name is left out, as it names the element.
  PlaceKey key = GetPlaceKey(pointer) + kEndOfPlace;
  int count = pointer.GetAdapterCount();
  for (int i = 0; i < count; ++i) {
    key += pointer.GetAdapterType(i).View();
    key += u'/';
    if (i + 1 < count) key += GetDocumentName(pointer, i).View();
    key += u'/';
  }
  return key;
}

/// Whether a document has another home by now, or another document has replaced it in the place.
bool HasLeft(Handle const& document, Pointer const& place) {
  Object* const object = document.GetObject();
  SavedCopies const* const copies = object ? GetSavedCopies(object->GetRoot()) : nullptr;
  SavedCopy const* const copy = copies ? copies->Find(GetRealFile(place)) : nullptr;
  // Without a record of a copy at this place, the document counts as still there.
  return copy && (copy != copies->GetHome() || copy->IsLost());
}

}  // namespace

void DocumentRegistry::Entry::SetDocument(Handle const& newDocument) {
  Object* const object = newDocument.GetObject();
  // Data that isn't an object has no link, so `IsGone` stays false for it and its entry lasts
  // until `Remove`.
  link.reset(object ? ObjectAccessGuard(object)->ShareLink() : nullptr);
  document = newDocument;
}

void DocumentRegistry::Add(Handle const& document, Pointer const& place) {
  PlaceKey key = GetKey(place);
  std::lock_guard lock(mutex_);
  // Adding the same place twice changes nothing. The call also clears entries of a deleted
  // document at this address, which could otherwise pass for this one's.
  for (auto entry : GetEntries(document)) {
    if (entry->first == key) return;
  }
  auto const entry = entries_.emplace(std::move(key), Entry(document, place));
  try {
    byDocument_.emplace(document, entry);
  } catch (...) {
    // `Erase` searches the second index without checking for its end, so an entry must never be in
    // `entries_` alone.
    entries_.erase(entry);
    throw;
  }
}

void DocumentRegistry::Remove(Handle const& document) {
  std::lock_guard lock(mutex_);
  for (auto entry : GetEntries(document)) Erase(entry);
}

bool DocumentRegistry::Replace(Handle const& document, Handle const& replacement) {
  std::lock_guard lock(mutex_);
  auto entries = GetEntries(document);
  if (entries.empty() || document == replacement) return false;
  for (auto entry : entries) {
    entry->second.SetDocument(replacement);
    // The list has the order of the index, so the first node left under the old document belongs
    // to the current entry. Moving the node allocates nothing, and it goes behind the places that
    // the replacement already has.
    auto known = byDocument_.extract(byDocument_.lower_bound(document));
    known.key() = replacement;
    byDocument_.insert(std::move(known));
  }
  return true;
}

void DocumentRegistry::Find(Pointer const& place, Array<Handle>& documents) {
  bool hasFormat = place.GetAdapterCount() > 0;
  // Without a format the key stops after the end mark, which makes it a prefix of the keys for all
  // formats of the file.
  PlaceKey key = hasFormat ? GetKey(place) : GetPlaceKey(place) + kEndOfPlace;
  PlaceKey found;
  std::lock_guard lock(mutex_);
  for (auto entry = entries_.lower_bound(key); entry != entries_.end() && entry->first.starts_with(key);) {
    if (hasFormat && entry->first != key) break;
    if (entry->second.IsGone()) {
      entry = Erase(entry);
      continue;
    }
    // Equal keys lie side by side, so remembering the last one added is enough to take one
    // document for each. One that has left is passed over, and the next with the same key gets its
    // chance.
    if (entry->first != found && !HasLeft(entry->second.document, entry->second.place)) {
      documents.Add(entry->second.document);
      found = entry->first;
    }
    ++entry;
  }
}

// Takes the exact key only, and unlike `Find` also returns documents that have left the place.
void DocumentRegistry::FindAll(Pointer const& place, Array<Handle>& documents) {
  PlaceKey key = GetKey(place);
  std::lock_guard lock(mutex_);
  for (auto entry = entries_.lower_bound(key); entry != entries_.end() && entry->first == key;) {
    if (entry->second.IsGone()) {
      entry = Erase(entry);
    } else {
      documents.Add(entry++->second.document);
    }
  }
}

bool DocumentRegistry::FindPlace(Handle const& document, Pointer& place) {
  std::lock_guard lock(mutex_);
  auto entries = GetEntries(document);
  if (entries.empty()) return false;
  // The entry made first, unless `Replace` has moved entries here from another document; those
  // come after the ones already present.
  place = entries.front()->second.place;
  return true;
}

DocumentRegistry::EntryList DocumentRegistry::GetEntries(Handle const& document) {
  EntryList entries;
  auto [first, last] = byDocument_.equal_range(document);
  for (auto known = first; known != last;) {
    // Steps on before `Erase`, which removes this very node and would leave the iterator invalid.
    auto entry = known++->second;
    if (entry->second.IsGone()) {
      Erase(entry);
    } else {
      entries.push_back(entry);
    }
  }
  return entries;
}

DocumentRegistry::Entries::iterator DocumentRegistry::Erase(Entries::iterator entry) {
  // A document with several places has several nodes under one key, so the one that points to this
  // entry has to be searched for.
  auto known = byDocument_.lower_bound(entry->second.document);
  while (known->second != entry) ++known;
  byDocument_.erase(known);
  return entries_.erase(entry);
}

SavedCopy* RecordSavedCopy(Object* document, Pointer const& place, URIResolver& resolver,
                           SavedCopies::Choice choice, FileState const* state) {
  if (IsStreamLocator(place)) {
    SavedCopies* const copies = GetSavedCopies(document);
    // A stream gets no record, but a load from one is still noted if the document has copies
    // recorded.
    if (copies && choice == SavedCopies::Choice::kByLoad) copies->NoteText();
    return nullptr;
  }
  // A caller's resolver may read relative places in its own way, so it gets them as they are.
  bool const isCallersOwn = Permission(resolver, nullptr).HasCallersResolver();
  Pointer const lasting = isCallersOwn ? place : MakeAbsolute(place);
  String const path = IsFile(lasting) ? GetRealPath(lasting) : String();
  std::unique_ptr<SavedCopy> made(
      New<SavedCopy>(IsNative(lasting) ? lasting.GetString() : GetFullText(lasting),
                     path.IsEmpty() || IsInPackage(lasting) ? GetRealFile(lasting) : path, path,
                     state ? *state : FileState::Of(path)));
  // Has to come before the question for the home, because adding the copy can change the answer.
  SavedCopy& copy = AddSavedCopy(document, std::move(made), choice);
  // Only at its home: a load of any other copy has to read the file, not to find this document.
  if (GetSavedCopies(document)->GetHome() == &copy) resolver.RegisterObject(Handle(document), place);
  return &copy;
}

}  // namespace orvane_api
