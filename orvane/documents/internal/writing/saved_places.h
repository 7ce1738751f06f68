#pragma once

#include <map>
#include <set>
#include <vector>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/occupied_file.h"

namespace orvane_api {

class Adapter;
class URIResolver;
class PackageAdapter;

/// Chooses places for everything that a save writes beside the first document, whose place the caller names.
/// Each gets a place of its own, and no existing file is replaced, unless a former export wrote it beside a
/// document that is replaced. Files are compared by their `GetRealFile`.
class SavedPlaces {
 public:
  /// `first` is the place of the first document. If `transport`, the adapter that opens the files, is null,
  /// the document takes none. `refusedFiles` can't be written. All must outlive the instance.
  SavedPlaces(Pointer const& first, Adapter* transport, URIResolver& resolver,
              std::set<String> const& refusedFiles);

  /// Whether the first document, or its package, replaces what lies in a place now.
  bool IsReplaced(Pointer const& place, String const& file) const;
  /// The path of the file that the first document, or its new package, replaces as a whole; else empty.
  String const& GetReplacedPath() const { return whole_; }

  /// Allows the save to replace the files to which `exported` refers: a document that is replaced itself.
  void ReplaceNeighboursOf(Pointer const& exported) { replaced_.push_back(exported); }
  /// Notes that a file is in use, so that nothing new goes there.
  void Hold(String const& file) { usedFiles_.insert(file.LowerCase()); }
  /// Reserves a file for a document that lies there. Returns false when it was refused, or is taken already.
  bool Reserve(String const& file);

  bool IsReserved(String const& file) const { return reserved_.count(file) != 0; }

  struct Choice {
    Pointer place;
    bool isNew;  ///< Nothing is there, and nothing may be replaced.
  };

  // Both set the chosen name as the adapter's context. The adapter must stand on the transport.

  /// Reserves `formerFile`. Returns false when `name` leads to another file, or the file is taken.
  bool ReserveFormer(Adapter& adapter, String const& name, String const& formerFile);
  /// Reserves the first free place for a name: for "bolt", it tries "bolt", "bolt_0", "bolt_0_1" and so on,
  /// in a package "bolt", "bolt1" and "bolt2".
  Choice Choose(Adapter& adapter, String const& name);

 private:
  bool IsFree(Pointer const& place, String const& file) const;
  bool WasExported(String const& file);

  PackageAdapter* package_;  // null for files
  URIResolver& resolver_;
  std::set<String> const& refusedFiles_;
  String first_;  // the first document's file
  String whole_;
  std::map<String, OccupiedFile::Reservation> reserved_;
  std::set<String> usedFiles_;     // in lower case: some file systems ignore case
  std::map<String, int> tries_;    // for each name, so that places that were taken once aren't tried again
  std::vector<Pointer> replaced_;  // documents of a former export that haven't been read yet
  std::set<String> exported_;      // the files to which those that have been read refer
};

}  // namespace orvane_api
