#pragma once

#include <cstdint>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/writing/saved_folders.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {

/// A caller saves the first document. Here, its neighbours are all documents that its references reach; those
/// of a `SavedCopy` are only the ones to which it refers directly. Each neighbour may lie in several places,
/// since callers save documents elsewhere to move or to copy them. This class decides which place counts, and
/// whether the save may change the file there.
///
/// References follow a neighbour to where a caller has saved it. But if the first document was saved to that
/// folder as well, it holds copies of both, and each copy of the first keeps its own files.
class NeighbourPlaces {
 public:
  /// The first document is saved to `file`, with `isPacked` as a member of a package.
  NeighbourPlaces(Object* first, String const& file, bool isPacked);

  /// The first document's former copy in that file; null in a new place.
  SavedCopy* GetFormerCopy() const { return former_; }
  /// The same if the file has been removed since, so that the place counts as new; else null.
  SavedCopy* GetRemovedCopy() const { return removed_; }

  /// The copy of a document to which references lead; null when the document needs a new file. The document
  /// must have a place, and the documents that refer to it must have been passed to `Choose` before.
  SavedCopy* Choose(Object* document);
  /// Whether the document has to be written again where the first one goes: no caller chose its present
  /// place, whose folder may be removed once the first has left.
  bool NeedsNewFile(SavedCopy const& chosen) const;
  /// Whether the copy of a document, even of a deleted one, lies with a later copy of the first document.
  bool BelongsToLaterCopy(SavedCopies const& copies, SavedCopy const& copy) const {
    return GetSide(copies, copy) == Side::kLater;
  }
  /// Whether the save may change the file of the chosen copy.
  bool MayUpdate(Object* document, SavedCopy const& chosen) const;
  /// The file that references to a document have named so far; empty when there were none.
  String GetNamedFile(Object* document) const { return GetFileReference(document).file; }

  /// Must be called for each document with a chosen copy once the first one is saved to its former file.
  void Settle(Object* document, SavedCopy& chosen) const;

 private:
  using Side = SavedFolders::Side;

  struct FileReference {
    /// Whether the document came to the place of the copy after `time`.
    bool IsOlderThan(SavedCopy const& copy) const { return copy.firstTime > time; }

    String file;
    std::uint64_t time = 0;  ///< When the document with the reference was read or written.
  };

  void NoteReferences(SavedCopy const& referrer);
  FileReference GetFileReference(Object* document) const;
  /// Whether a document beside a copy of the first one refers to files that only a save has written there. If
  /// a caller saves it elsewhere, its new file refers to this folder, which may be removed: so references
  /// shouldn't follow it.
  bool NeedsFolder(SavedCopy const& named) const;
  SavedCopy* Find(Object* document) const;
  SavedCopy* FindMoved(SavedCopies const& copies, FileReference const& reference,
                       SavedCopy const* named) const;
  SavedCopy* FindInNewFolder(Object* document, SavedCopy const& present) const;
  SavedCopy* FindFormer(Object* document, FileReference const& reference, SavedCopy const* named) const;
  Side GetSide(SavedCopies const& copies, SavedCopy const& copy) const;

  String file_;
  bool isPacked_;
  bool goesElsewhere_ = false;  // the first document gets a new place
  bool isOriginal_ = false;     // the first document goes to its oldest place
  SavedCopy* former_ = nullptr;
  SavedCopy* removed_ = nullptr;
  SavedFolders folders_;
  MapOf<Object*, FileReference> references_;  // of neighbours, each from the referrer that was found first
};

}  // namespace orvane_api
