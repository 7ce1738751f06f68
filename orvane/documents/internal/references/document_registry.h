#pragma once

#include <memory>
#include <mutex>

#include "orvane/core/array.h"
#include "orvane/core/containers.h"
#include "orvane/core/handle.h"
#include "orvane/core/pointer.h"
#include "orvane/model/internal/objects/object_link.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {

class URIResolver;

/// The text under which the registry knows a place.
using PlaceKey = TextOf<char16_t>;

/// The documents in memory, and the places from which they came. Deleted documents leave the registry by
/// themselves. All locators of one file are one place: "top.xml" and "./top.xml" are equal.
class DocumentRegistry : public Allocator {
 public:
  /// A place may have several documents, and a document several places.
  void Add(Handle const& document, Pointer const& place);
  void Remove(Handle const& document);
  /// Returns false when the document has no place.
  bool Replace(Handle const& document, Handle const& replacement);

  /// Appends the first document of a place; for a place without a format the first of each format.
  void Find(Pointer const& place, Array<Handle>& documents);
  void FindAll(Pointer const& place, Array<Handle>& documents);
  /// Returns the first place of a document.
  bool FindPlace(Handle const& document, Pointer& place);

 private:
  struct Entry {
    Entry(Handle const& document, Pointer const& place) : place(place) { SetDocument(document); }

    void SetDocument(Handle const& newDocument);
    bool IsGone() const { return link && !link->GetObject(); }

    Handle document;
    ObjectLinkUse link;  // null for what isn't an object
    Pointer place;
  };
  using Entries = MultimapOf<PlaceKey, Entry>;
  using Index = MultimapOf<Handle, Entries::iterator>;
  using EntryList = VectorOf<Entries::iterator>;

  Entries::iterator Erase(Entries::iterator entry);
  /// The entries of a document, in the order in which they were made. Erases those of a deleted document that
  /// had the same address in memory.
  EntryList GetEntries(Handle const& document);

  std::mutex mutex_;
  Entries entries_;
  Index byDocument_;
};

/// Records a saved copy, and registers the document there if that is its home. Returns null for a stream in
/// memory, which is no place. `state` is that of the file before it was read, null the present one.
SavedCopy* RecordSavedCopy(Object* document, Pointer const& place, URIResolver& resolver,
                           SavedCopies::Choice choice, FileState const* state = nullptr);

}  // namespace orvane_api
