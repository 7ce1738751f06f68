#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/pointer.h"
#include "orvane/model/internal/object_link.h"

namespace orvane_api {

/// Which documents are there, and from which place each came. Documents that are deleted leave by themselves.
/// Places are told apart as whoever reads a file would: "top.xml" and "./top.xml" are one.
class DocumentPlaces {
 public:
  /// A place may have several documents, and a document several places.
  void Add(Handle const& document, Pointer const& place);
  void Remove(Handle const& document);
  /// Answers false when the document has no place.
  bool Replace(Handle const& document, Handle const& replacement);

  /// Appends the first document of a place; for a place without a format the first of each format.
  void Find(Pointer const& place, Array<Handle>& documents);
  void FindAll(Pointer const& place, Array<Handle>& documents);
  /// Answers the first place of a document.
  bool FindPlace(Handle const& document, Pointer& place);

 private:
  struct ReleaseLink {
    void operator()(ObjectLink* link) const { link->Release(); }
  };
  struct Entry {
    Entry(Handle const& document, Pointer const& place) : place(place) { SetDocument(document); }

    void SetDocument(Handle const& newDocument);
    bool IsGone() const { return link && !link->GetObject(); }

    Handle document;
    std::unique_ptr<ObjectLink, ReleaseLink> link;  // null for what isn't an object
    Pointer place;
  };
  using Entries = std::multimap<std::u16string, Entry>;
  using Index = std::multimap<Handle, Entries::iterator>;

  Entries::iterator Erase(Entries::iterator entry);
  /// The entries of a document that is there, in the order in which they were made. Drops those of a former
  /// one at the same address.
  std::vector<Entries::iterator> GetEntries(Handle const& document);

  std::mutex mutex_;
  Entries entries_;
  Index byDocument_;
};

}  // namespace orvane_api
