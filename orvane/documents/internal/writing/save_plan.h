#pragma once

#include <set>

#include "orvane/core/containers.h"
#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/plugins/permission.h"
#include "orvane/documents/internal/writing/neighbour_places.h"
#include "orvane/documents/internal/writing/saved_places.h"
#include "orvane/documents/internal/writing/tree_survey.h"
#include "orvane/model/internal/objects/saved_copies.h"

namespace orvane_api {

class Adapter;

/// Decides which documents a save writes, and to which files, but doesn't write them. The first document is
/// the one that a caller saves; the others are all that its references reach, directly or not.
///
/// If the first document goes to a file in which it lies already, all files are brought up to date: each
/// changed document goes to its own file. In a new place, no existing file is touched: changed documents are
/// written beside the first one, and so are the documents that refer to them.
class SavePlan {
 public:
  struct Document {
    Object* root;
    TreeSurvey survey;
    Pointer place;    ///< After the save; invalid for a document that lies nowhere.
    String file;      ///< The same as `GetRealFile` gives it.
    String name;      ///< Of a file beside the first one's, or of a member in its package; else empty.
    FileState state;  ///< Of the new file, if that is known before others can replace it.
    bool isWritten = false;
    bool isNew = false;      ///< Nothing is there, and nothing may be replaced.
    bool isInPlace = false;  ///< A caller's stream has replaced its file already.

   private:
    friend class SavePlan;

    SavedCopy* copy = nullptr;      // its former copy in `place`
    SavedCopy* lostCopy = nullptr;  // its copy in a file that can't take it any more
    bool canBeWritten = true;
    bool lacksReferrer = false;  // no reference to it has been found yet
    bool isExplored = false;
    bool isSurveyed = false;
    bool isOpen = false;
    Document* referrer = nullptr;  // with the reference that was found first
    ReferenceData entrance{};      // that reference
    VectorOf<Document*> referrers;
  };

  /// `object` is the first document, or an element that is saved in its place. Other documents are written
  /// through `transport`, but none without `followsReferences`. If `transport` is null, the first document
  /// takes no place. No document is written to `refusedFiles`. All must outlive the instance.
  SavePlan(Object* object, Pointer const& place, Adapter* transport, Configuration* options,
           URIResolver& resolver, bool followsReferences, std::set<String> const& refusedFiles);

  Document& GetFirst() { return documents_.front(); }
  Document const& GetFirst() const { return documents_.front(); }
  /// Null for a document that no reference reaches.
  Document* Find(Object* root);
  /// The copy with the last state of a deleted document, else its home; null when it never had a place. The
  /// plan remembers the result, so that it stays the same for all references.
  SavedCopy const* FindLast(SavedCopies const& copies);
  /// Gives each document its place, and returns those that have to be written, in the order in which their
  /// files take their places.
  VectorOf<Document*> ChooseWritten(Result& result);

  /// Whether a document would replace what somebody else has written to its file since it was read.
  bool IsOvertaken(Document const& document) const {
    bool const waits = &document != &GetFirst() && document.name.IsEmpty() && !document.isInPlace;
    return waits && document.copy->IsOverwritten();
  }

  /// Warns if the file that the caller named had changes by others, or more than was read: these are lost.
  /// `replaced` is the state of the old file; all zeros if there was none, or it isn't known.
  void WarnOfReplacement(FileState const& replaced, Result& result) const;

  /// Tells all documents which files were written. Must be called once all is in place, before `Settle`.
  void NoteWriting(VectorOf<Document*> const& written);
  /// Whether this place is the written document's home, not just the place of another copy.
  bool IsHome(Document const& document);
  /// Notes the new copies of the written documents, which count as unchanged from now on.
  void Settle(VectorOf<Document*> const& written);

  /// The place of a package's member after the save: if the first document goes from that package to another
  /// one, all members come along. Returns any other place unchanged.
  Pointer Follow(Pointer const& place);
  /// Chooses the places of all new files, also for data of other formats.
  SavedPlaces& GetPlaces() { return places_; }

 private:
  Document& Add(Object* root, Document& referrer);
  void FindPlace(Document& document);
  bool IsLeftBehind(Pointer const& place) const;

  void Reopen(Document& document);
  void ReopenFile(String const& file);
  void Decide(Document& document, Result& result);
  void Explore(Document& document);
  void Survey(Document& document);
  bool IsSame(Document const& document);
  bool HasLaterState(Document const& document);
  bool CheckWritable(Document& document, Result& result);
  bool TryToTakeFile(Document& document, Result& result);
  bool TryToTakeMember(Document& document, Result& result);
  void LeaveItsFile(Document& document, Result& result);
  void WarnOfChange(Document const& document, Result& result);
  void WarnOfNewPlace(Document const& document, Result& result) const;
  SavedCopies::Choice GetChoice(Document const& document) {
    return &document == &GetFirst() ? SavedCopies::Choice::kByCaller : SavedCopies::Choice::kBySave;
  }
  static ReferenceSite GetSite(Document const& document) {
    return {document.entrance.owner, document.entrance.field};
  }
  Pointer GetReference(Document const& document) const;
  void ChoosePlace(Document& document, Result& result);

  Object* object_;
  bool followsReferences_;
  Adapter* transport_;
  URIResolver& resolver_;
  Permission permission_;
  String leftPackage_;           // that the first document leaves with this save
  DequeOf<Document> documents_;  // in the order in which they were reached
  MapOf<Object*, Document*> byRoot_;
  MultimapOf<String, Document*> byFile_;
  MapOf<SavedCopies const*, SavedCopy const*> lastCopies_;  // of deleted documents
  DequeOf<Document*> open_;                                 // for which `Decide` has to be called
  NeighbourPlaces neighbourPlaces_;
  SavedPlaces places_;
};

}  // namespace orvane_api
