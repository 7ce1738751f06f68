#pragma once

#include <cstdint>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/writing/saved_folders.h"
#include "orvane/model/internal/objects/document_place.h"

namespace orvane_api {

/// Where the documents lie that a saved one, the first, refers to. Each may lie in several places: callers
/// save documents elsewhere to move them, or to have copies. Here it is decided which place counts, and
/// whether the save may change what lies there.
///
/// References follow a document to where a caller has saved it. But a folder to which the first was saved,
/// too, holds a copy of both, and each copy goes on with its own files.
class NeighbourPlaces {
 public:
  /// The first goes to a file, perhaps within a package.
  NeighbourPlaces(Object* first, String const& file, bool isPacked);

  /// What the first has left in that file before; null in a new place.
  DocumentCopy* GetFormerCopy() const { return former_; }
  /// What it has left there before the file was removed.
  DocumentCopy* GetRemovedCopy() const { return removed_; }

  /// The place that counts; null when the document needs one of its own. It must lie somewhere, and what
  /// leads there must have been asked for before.
  DocumentCopy* Choose(Object* document);
  /// Whether the document lies there only because another was saved nearby. Who goes on in another folder may
  /// remove that one.
  bool GoesAlong(DocumentCopy const& chosen) const;
  /// Whether a document, which may be gone, lies there with a later copy of the first.
  bool IsMereCopy(DocumentPlace const& place, DocumentCopy const& copy) const {
    return GetSide(place, copy) == Side::kLater;
  }
  /// Whether the save may change what lies there.
  bool MayUpdate(Object* document, DocumentCopy const& chosen) const;
  /// The file that references name so far; empty for a document that is new to them.
  String GetNamedFile(Object* document) const { return GetName(document).file; }

  /// Must be called for each document that has a place once the first is saved where it lay before.
  void Settle(Object* document, DocumentCopy& chosen) const;

 private:
  using Side = SavedFolders::Side;

  struct Name {
    /// Whether the document has come to a place only since then.
    bool IsOlderThan(DocumentCopy const& copy) const { return copy.firstTime > time; }

    String file;
    std::uint64_t time = 0;  ///< When what refers there was read or written.
  };

  void NoteNames(DocumentCopy const& referrer);
  Name GetName(Object* document) const;
  /// Whether a document beside a copy of the first refers to others that have only copies there. Who followed
  /// it elsewhere would have that place refer to the copy's folder, which may be removed.
  bool NeedsFolder(DocumentCopy const& named) const;
  DocumentCopy* Find(Object* document) const;
  DocumentCopy* FindMoved(DocumentPlace const& place, Name const& name, DocumentCopy const* named) const;
  DocumentCopy* FindInNewFolder(Object* document, DocumentCopy const& present) const;
  DocumentCopy* FindFormer(Object* document, Name const& name, DocumentCopy const* named) const;
  Side GetSide(DocumentPlace const& place, DocumentCopy const& copy) const;

  String file_;
  bool isPacked_;
  bool goesElsewhere_ = false;  // from where it lies so far
  bool isOriginal_ = false;     // it goes where it lay before all others
  DocumentCopy* former_ = nullptr;
  DocumentCopy* removed_ = nullptr;
  SavedFolders folders_;
  MapOf<Object*, Name> names_;  // given by the first that is known to refer there
};

}  // namespace orvane_api
