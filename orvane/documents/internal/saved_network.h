#pragma once

#include <map>
#include <utility>
#include <vector>

#include "orvane/core/pointer.h"
#include "orvane/core/result.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/documents/internal/permission.h"
#include "orvane/documents/internal/reference_resolver.h"
#include "orvane/model/internal/class_data.h"

namespace orvane_api {

class ExternalRep;

/// The documents that one save has to do with: the one that a caller saves, and those that its references
/// lead to. A document that lies somewhere, and is the same as there, is named by its place. All others are
/// saved beside the first, one after the other: the way through them may have any length.
class SavedNetwork {
 public:
  /// The documents are written on top of the transport. All must outlive the instance.
  SavedNetwork(Adapter* transport, Configuration* options, URIResolver& resolver, ReferencesMode mode);

  /// Must come before a document is written: the references that follow are its own. An excerpt of a document
  /// has the place that this has, if any.
  void Begin(Object* document, Pointer const& place);
  /// Appends the text from which a later load finds the same target.
  void AppendReference(Object* owner, FieldDescriptor* field, ExternalRep& value, TextBuffer& text,
                       Result& result);

  /// Saves the other documents that need it.
  void SaveOthers(Result& result);

 private:
  struct Document {
    Pointer place;           // invalid when it has none
    bool isWaiting = false;  // to be saved
    bool isWritten = false;  // by this save, sooner or later
    TextBuffer text;         // of the place, as seen from the document that `textHolds` counts
    int textHolds = 0;
  };
  template <class Key, class Value>
  using Map = std::map<Key, Value, std::less<Key>, StandardAllocator<std::pair<Key const, Value>>>;

  void AppendTarget(ReferenceSite site, ExternalRep& value, TextBuffer& text, Result& result);
  /// Null when the reference may not be followed.
  Document* FindDocument(Object* root, ReferenceSite site, ExternalRep& value, Result& result);
  /// Where a document lies that needn't be saved; an invalid pointer for any other.
  Pointer FindPlace(Object* root) const;
  Pointer ChoosePlace(Object* root, Object* owner, Pointer const& reference) const;
  bool IsOverwritten(Pointer const& place) const;
  bool IsTaken(Pointer const& place, Object* root) const;
  Document& Add(Object* root, Pointer const& place);
  void GiveId(Object* target, Object* root);
  void LetWait(Object* root);
  TextBuffer const& GetText(Document& document);
  void WarnOfLoss(Result& result);
  void SaveForeignTarget(ReferenceSite site, ExternalRep& value, Result& result);

  Adapter* transport_;
  Configuration* options_;
  URIResolver& resolver_;
  Permission permission_;
  ReferencesMode mode_;
  bool hasWarned_;  // or leaves it to the writer, which warns of every reference in an excerpt

  Map<Object*, Document> documents_;
  Map<String, Object*> places_;  // by `GetRealPlace`
  std::vector<Object*, StandardAllocator<Object*>> waiting_;
  Object* current_ = nullptr;  // whose references are being written
  Pointer currentPlace_;
  int begun_ = 0;
};

}  // namespace orvane_api
