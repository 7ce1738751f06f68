#pragma once

#include <set>

#include "orvane/core/containers.h"
#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/plugins/permission.h"
#include "orvane/documents/internal/writing/neighbour_places.h"
#include "orvane/documents/internal/writing/saved_places.h"
#include "orvane/documents/internal/writing/tree_survey.h"
#include "orvane/model/internal/objects/document_place.h"

namespace orvane_api {

class Adapter;

/// The documents that one save has to do with: the one that a caller saves, and those that its references
/// lead to, at any distance. Here it is decided which of them are written, and where; nothing is written.
///
/// Where the first lies already, the save brings all files up to date: what has changed goes to the file in
/// which it lies. In a new place it touches no file that was there: what has changed is written beside the
/// first, and so is what leads there.
class SavePlan {
 public:
  struct Document {
    Object* root;
    TreeSurvey survey;
    Pointer place;    ///< Once everything is saved; invalid for a document that lies nowhere.
    String file;      ///< The same as `GetRealFile` gives it.
    String name;      ///< Beside the first, or in its package; empty for one that is written elsewhere.
    FileState state;  ///< Of the new file, if that is known before others can replace it.
    bool isWritten = false;
    bool isNew = false;    ///< Nothing is there, and nothing may be replaced.
    bool isThere = false;  ///< A caller's stream has written it to its file, rather than beside that.

   private:
    friend class SavePlan;

    DocumentCopy* copy = nullptr;      // what lies in its place so far
    DocumentCopy* lostCopy = nullptr;  // what lay in a file that can't take it any more
    bool canBeWritten = true;
    bool isUnnamed = false;  // no reference that leads there has been found yet
    bool isExplored = false;
    bool isSurveyed = false;
    bool isOpen = false;
    Document* referrer = nullptr;  // the first from which it was reached
    ReferenceData entrance{};      // the referrer's reference
    VectorOf<Document*> referrers;
  };

  /// What is saved may also be an element of a document: then it stands for all of it. Others are written on
  /// top of the transport; without `followsReferences`, none are. Without a transport, the first takes no
  /// place. No document is written to the refused files. All must outlive the instance.
  SavePlan(Object* object, Pointer const& place, Adapter* transport, Configuration* options,
           URIResolver& resolver, bool followsReferences, std::set<String> const& refusedFiles);

  Document& GetFirst() { return documents_.front(); }
  Document const& GetFirst() const { return documents_.front(); }
  /// Null for a document that the references don't lead to.
  Document* Find(Object* root);
  /// Where a document that is gone has left its last state; null when it did so nowhere. The answer stays the
  /// same until something is settled.
  DocumentCopy const* FindLast(DocumentPlace const& place);
  /// Gives each document its place, and answers those that have to be written, in the order in which their
  /// files take their places.
  VectorOf<Document*> ChooseWritten(Result& result);

  /// Whether a document would replace what somebody else has written to its file since it was read.
  bool IsOvertaken(Document const& document) const {
    bool const waits = &document != &GetFirst() && document.name.IsEmpty() && !document.isThere;
    return waits && document.copy->IsOverwritten();
  }

  /// Whoever names a file means to write it, but may not know that others did. The state is that of the file
  /// which lay there; all zeros if there was none, or nobody knows.
  void WarnOfReplacement(FileState const& replaced, Result& result) const;

  /// Must be called once everything is in place, and before anything is settled: whoever lay in the files
  /// that were written has to know.
  void NoteWriting(VectorOf<Document*> const& written);
  /// Whether a document that was written belongs to its place, rather than that it only lies there, too.
  bool IsHome(Document const& document);
  /// From now on the documents that were written count as what lies in their places.
  void Settle(VectorOf<Document*> const& written);

  /// Where a member of a package lies once everything is saved: all come along when the first goes from there
  /// to another package. Any other place stays.
  Pointer Follow(Pointer const& place);
  /// Where everything goes that is new, also data of other formats.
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
  bool MayBeWritten(Document& document, Result& result);
  bool TakesItsFile(Document& document, Result& result);
  bool TakesItsMember(Document& document, Result& result);
  void LeaveItsFile(Document& document, Result& result);
  void WarnOfChange(Document const& document, Result& result);
  void WarnOfNewPlace(Document const& document, Result& result) const;
  DocumentPlace::Choice GetChoice(Document const& document) {
    return &document == &GetFirst() ? DocumentPlace::Choice::kByCaller : DocumentPlace::Choice::kBySave;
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
  String leftPackage_;           // from which the first goes elsewhere
  DequeOf<Document> documents_;  // in the order in which they were reached
  MapOf<Object*, Document*> byRoot_;
  MultimapOf<String, Document*> byFile_;
  MapOf<DocumentPlace const*, DocumentCopy const*> lastCopies_;  // of documents that are gone
  DequeOf<Document*> open_;                                      // whose need to be written isn't clear
  NeighbourPlaces neighbourPlaces_;
  SavedPlaces places_;
};

}  // namespace orvane_api
