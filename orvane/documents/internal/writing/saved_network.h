#pragma once

#include <deque>
#include <map>
#include <vector>

#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/documents/internal/plugins/permission.h"
#include "orvane/documents/internal/writing/saved_places.h"
#include "orvane/documents/internal/writing/tree_survey.h"

namespace orvane_api {

class Adapter;

/// The documents that one save has to do with: the one that a caller saves, and those that its references
/// lead to, at any distance. A document that lies somewhere, is the same as there, and leads to none that
/// moves, stays. All others are written beside the first. Here it is decided which they are; nothing is
/// written.
class SavedNetwork {
 public:
  template <class T>
  using Vector = std::vector<T, StandardAllocator<T>>;

  struct Document {
    Object* root;
    TreeSurvey survey;
    Pointer place;       ///< Once everything is saved; invalid for a document that lies nowhere.
    String name;         ///< In the folder of the first, or its package; empty for a document that stays.
    bool isNew = false;  ///< Nothing is there, and nothing may be replaced.

   private:
    friend class SavedNetwork;

    Pointer formerPlace;  // invalid when it had none, or when the first takes it
    String formerFile;    // as `GetRealFile` gives it
    bool canBeWritten = true;
    bool wasAskedFor = false;
    bool isChanged = false;
    bool isSurveyed = false;
    bool isOutdated = false;       // as it lies there, it names another file than the one that it leads to
    Document* referrer = nullptr;  // the first from which it was reached
    ReferenceData entrance{};      // the referrer's reference
    Vector<Document*> referrers;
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

  /// Must be called once everything is in place, and before anything is settled: documents that lay in the
  /// files that were taken do so no longer.
  void TakeFiles(Vector<Document*> const& others) const;
  /// Must be called for each document that was written, once it is settled in its place.
  void NoteNeighbours(Document& document);

  /// Where a member of a package lies once everything is saved: all come along when the first goes from there
  /// to another package. Any other place stays.
  Pointer Follow(Pointer const& place) const;
  /// Where everything goes, also data of other formats.
  SavedPlaces& GetPlaces() { return places_; }

 private:
  void Explore(Document& document);
  bool TakeNeighbours(Document& document);
  void Survey(Document& document);
  Document& Add(Object* root);
  bool IsGone(Pointer const& place) const;
  void StayInPlace(Document& document);

  void MarkChanged(Result& result);
  bool MayBeWritten(Document& document, Result& result);
  bool IsSame(Document const& document) const;
  bool Moves(Document& document);
  bool IsLeftBehind(Pointer const& place) const;
  static ReferenceSite GetSite(Document const& document) {
    return {document.entrance.owner, document.entrance.field};
  }

  Pointer GetReference(Document const& document) const;
  String MakeName(Document const& document) const;
  void ChoosePlace(Document& document);

  Object* object_;
  bool followsReferences_;
  Adapter* transport_;
  URIResolver& resolver_;
  Permission permission_;
  std::deque<Document, StandardAllocator<Document>> documents_;  // in the order in which they were reached
  std::map<Object*, Document*, std::less<>, StandardAllocator<std::pair<Object* const, Document*>>> byRoot_;
  SavedPlaces places_;
};

}  // namespace orvane_api
