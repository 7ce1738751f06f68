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

/// The places of all that one save writes beside what a caller named: each thing gets one for itself, and
/// nothing that is there is replaced, unless it was exported with a document that is. Files are told apart as
/// `GetRealFile` does.
class SavedPlaces {
 public:
  /// What is written goes on top of the transport. The first document goes to a place that the caller named;
  /// without a transport, it takes none. Refused files can't be written. All must outlive the instance.
  SavedPlaces(Pointer const& first, Adapter* transport, URIResolver& resolver,
              std::set<String> const& refusedFiles);

  /// Whether nothing of what lies in a place now is left once the first document is saved.
  bool IsReplaced(Pointer const& place, String const& file) const;
  /// The path at which only the first document will lie, with what is saved beside it if that is a package.
  /// Empty when there is none.
  String const& GetReplacedPath() const { return whole_; }

  /// Says that another document lies where the first one goes, so that its neighbours may be replaced, too.
  void ReplaceNeighboursOf(Pointer const& exported) { replaced_.push_back(exported); }
  /// Says that something stays in a file.
  void Hold(String const& file) { inAnyCase_.insert(file.LowerCase()); }
  /// Gives a file to what lies there; answers false when somebody else writes it.
  bool Take(String const& file);

  bool IsGiven(String const& file) const { return given_.count(file) != 0; }

  struct Choice {
    Pointer place;
    bool isNew;  ///< Nothing is there, and nothing may be replaced.
  };

  // Both leave the name in the adapter, which stands on the transport.

  /// Gives something its former file again; answers false when its name leads elsewhere, or somebody has it.
  bool GiveBack(Adapter& adapter, String const& name, String const& formerFile);
  /// Answers the first free place of those that "bolt", "bolt_0", "bolt_0_1" and so on lead to, in a package
  /// "bolt", "bolt1" and "bolt2".
  Choice Choose(Adapter& adapter, String const& name);

 private:
  bool IsFree(Pointer const& place, String const& file) const;
  bool WasExported(String const& file);

  PackageAdapter* package_;  // null for files
  URIResolver& resolver_;
  std::set<String> const& refusedFiles_;
  String first_;  // its file
  String whole_;
  std::map<String, OccupiedFile::Reservation> given_;
  std::set<String> inAnyCase_;     // all that are given or held: some file systems tell no cases apart
  std::map<String, int> tries_;    // for each name; those that were taken once aren't tried again
  std::vector<Pointer> replaced_;  // documents of a former export that haven't been read yet
  std::set<String> exported_;      // what the others refer to
};

}  // namespace orvane_api
