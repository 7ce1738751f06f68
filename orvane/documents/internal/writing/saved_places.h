#pragma once

#include <map>
#include <set>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/writing/reserved_files.h"

namespace orvane_api {

class Adapter;
class URIResolver;
class PackageAdapter;

/// The places of all that one save writes beside what a caller named: each thing gets one for itself, and
/// nothing that somebody else may need is replaced. Files are told apart as `GetRealFile` does.
class SavedPlaces {
 public:
  /// What is written goes on top of the transport. The first document goes to a place that the caller named,
  /// and has come from `former`; without a transport, it takes none. Both must outlive the instance.
  SavedPlaces(Pointer const& first, Pointer const& former, Adapter* transport, URIResolver& resolver);

  bool IsFirst(Pointer const& place) const;
  /// Whether nothing of what lies in a place now is left once the first document is saved.
  bool IsReplaced(Pointer const& place) const;
  /// Whether the first document comes to a file that wasn't its own.
  bool TakesFile() const { return takesFile_; }
  /// Whether another lies there, so that it takes the place of all that belongs to that.
  bool ReplacesAnother() const { return replacesAnother_; }

  /// Forgets which documents have their places, since they are given anew.
  void Restart();
  /// Says that something stays in a file.
  void Hold(String const& file) { held_.insert(file); }

  struct Choice {
    Pointer place;
    bool isNew;  ///< Nothing is there, and nothing may be replaced.
  };
  enum class Kind { kDocument, kData };

  // Both leave the name in the adapter, which stands on the transport.

  /// Gives something its former file again; answers false when its name leads elsewhere, or somebody has it.
  bool GiveBack(Adapter& adapter, String const& name, String const& formerFile, Kind kind);
  /// Gives it the first free place of those that "bolt", "bolt_0", "bolt_0_1" and so on lead to, in a package
  /// "bolt", "bolt1" and "bolt2". The referrer is where the document lies that refers to it.
  Choice Choose(Adapter& adapter, String const& name, Pointer const& referrer, Kind kind);

 private:
  bool IsFree(Pointer const& place, String const& file) const;
  bool BelongsToReplaced(Pointer const& place, String const& file, Pointer const& referrer);

  PackageAdapter* package_;  // null for files
  URIResolver& resolver_;
  String first_;  // its file
  String whole_;  // of which nothing else will be left
  bool takesFile_ = false;
  bool replacesAnother_ = false;
  ReservedFiles reserved_;
  std::set<String> held_;         // by what stays there so far
  std::map<String, Kind> given_;  // to what is written
  std::map<String, int> tries_;   // for each name; those that were taken once aren't tried again
  std::map<String, std::set<String>> formerNeighbours_;  // the files that an old one names
};

}  // namespace orvane_api
