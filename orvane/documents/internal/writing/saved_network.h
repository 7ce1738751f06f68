#pragma once

#include <deque>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/documents/internal/plugins/permission.h"
#include "orvane/documents/internal/writing/document_name.h"
#include "orvane/documents/internal/writing/tree_survey.h"

namespace orvane_api {

class Adapter;
class VLB;

/// The documents that one save has to do with: the one that a caller saves, and those that its references
/// lead to, at any distance. A document that lies somewhere, is the same as there, and leads to none that
/// moves, stays. All others are written beside the first. Here it is decided which they are and where they
/// will lie; nothing is written.
class SavedNetwork {
 public:
  template <class T>
  using Vector = std::vector<T, StandardAllocator<T>>;

  struct Document {
    Object* root;
    TreeSurvey survey;
    Pointer place;  ///< Once everything is saved; invalid for a document that lies nowhere.
    String name;    ///< In the folder of the first, or its package; empty for a document that stays.

   private:
    friend class SavedNetwork;

    Pointer formerPlace;  // invalid when it had none, or when the first takes it
    String formerRealPlace;
    bool canBeWritten = true;
    bool wasAskedFor = false;
    bool isChanged = false;
    bool isSurveyed = false;
    bool isOutdated = false;       // as it lies there, it names another file than the one that it leads to
    Document* referrer = nullptr;  // the first from which it was reached
    ReferenceData entrance{};      // the referrer's reference
    Vector<Document*> referrers;
    std::optional<std::set<String>> formerNeighbours;  // files that the text in its place names so far
  };

  /// What is saved may also be an element of a document: then it stands for all of it. Others are written on
  /// top of the transport; without `followsReferences`, none are. Without a transport, the first takes no
  /// place. All must outlive the instance.
  SavedNetwork(Object* object, Pointer const& place, Adapter* transport, Configuration* options,
               URIResolver& resolver, bool followsReferences);

  Document& GetFirst() { return documents_.front(); }
  /// Null for a document that the references don't lead to.
  Document* Find(Object* root);

  /// Gives each document its place, and answers those that have to be written beside the first. May be called
  /// again when one of them has to stay.
  Vector<Document*> ChooseOthers(Result& result);
  /// Has a document stay that can't be written. Answers false when it lies nowhere, or won't any more.
  bool Keep(Document& document);

  /// Must be called once everything is written, and before anything is settled: documents that lay in the
  /// file of the first do so no longer.
  void TakeFile();
  /// Must be called for each document that was written, once it is settled in its place.
  void NoteNeighbours(Document& document);

  /// Whether a file may be written there: there is none, or it belongs to what this save replaces.
  bool IsFree(Pointer const& place, Document& referrer);

 private:
  void Explore(Document& document);
  bool TakeNeighbours(Document& document);
  void Survey(Document& document);
  Document& Add(Object* root);
  void StayInPlace(Document& document);

  void MarkChanged(Result& result);
  bool MayBeWritten(Document& document, Result& result);
  bool IsSame(Document const& document) const;
  bool Moves(Document const& document) const;
  bool IsLeftBehind(Document const& document) const;
  static ReferenceSite GetSite(Document const& document) {
    return {document.entrance.owner, document.entrance.field};
  }

  Pointer GetReference(Document const& document) const;
  String MakeName(Document const& document) const;
  void ChoosePlace(Document& document);
  bool IsTaken(Pointer const& place, Document const& document);
  bool IsReplaced(Document const& document) const;

  Object* object_;
  bool followsReferences_;
  Adapter* transport_;
  VLB* package_;  // into which everything is written; null for files
  URIResolver& resolver_;
  Permission permission_;
  std::deque<Document, StandardAllocator<Document>> documents_;  // in the order in which they were reached
  std::map<Object*, Document*, std::less<>, StandardAllocator<std::pair<Object* const, Document*>>> byRoot_;
  PlaceFinder places_;
  std::map<String, Document*> byPlace_;  // by `GetRealPlace`
  String takenPlace_;                    // where the first will lie, in the same form
  String takenFile_;                     // of which nothing else will be left
  bool replacesFile_ = false;
};

}  // namespace orvane_api
