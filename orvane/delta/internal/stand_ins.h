#pragma once

#include <optional>
#include <span>

#include "orvane/core/containers.h"
#include "orvane/delta/internal/document_names.h"
#include "orvane/delta/internal/matching.h"
#include "orvane/delta/internal/references.h"
#include "orvane/model/internal/objects/class_data.h"

namespace orvane_api {

/// The stand-in of each element of the modified tree: its partner in the master or, for a new element, its
/// copy in the delta. All references that the delta writes lead to the stand-ins of their targets.
class StandIns {
 public:
  /// With `writer`, references name elements of the master by the texts that it writes, instead of by ids.
  StandIns(Object* master, Object* modified, Object& delta, FreeIds& freeIds,
           LabelReferenceWriter* writer = nullptr)
      : master_(master),
        modified_(modified),
        masterRoot_(master->GetRoot()),
        modifiedRoot_(modified->GetRoot()),
        delta_(delta),
        freeIds_(freeIds),
        writer_(writer),
        documentNames_(masterRoot_, modifiedRoot_) {}

  Pairs& GetPairs() { return pairs_; }
  Pairs const& GetPairs() const { return pairs_; }
  /// Null for an element with neither partner nor copy.
  Object* Find(Object const* modified) const;
  bool IsCopy(Object const* standIn) const { return standIn->GetRoot() == &delta_; }
  Object* FindCopy(Object const* modified) const;

  /// Registers the copy of a new element, which lies in the delta. If its id is taken, it gets another one.
  void AddCopy(Object* modified, Object* copy);
  /// Makes the references of a copy lead to the stand-ins.
  void ConnectReferences(Object* modified, Object* copy);

  /// Whether the delta needn't change the references of a field: without those to deleted elements, the
  /// master's lead to the same stand-ins as the modified ones. Each value may be null.
  bool LeadToSame(FieldData const* master, FieldData const* modified);
  /// The text of the field's references to the stand-ins, for an element of the master.
  String GetText(FieldData const* modified) { return GetText(modified, kInMaster); }
  /// The text of the references that were appended to the modified list. Empty when anything else differs,
  /// and without a writer: ids are short enough to write the whole list again.
  String GetAddition(FieldData const* master, FieldData const* modified);

  /// Whether two references to other documents have the same target.
  bool IsSame(ExternalRep const* master, ExternalRep const* modified);
  /// The text by which the master finds an external document.
  String GetLocation(ExternalRep const* modified);

  /// The new ids of elements of the master that had none, but that new references lead to.
  HashMapOf<Object*, String> const& GetGivenIds() const { return givenIds_; }
  /// Whether a reference was left out because its target's document has no location.
  bool HasLoss() const { return hasLoss_; }

 private:
  /// The element to which references to `master` lead once the delta is applied; null when it is deleted.
  Object* GetSuccessor(Object* master) const;
  enum Place { kInMaster, kInCopy };
  String GetText(FieldData const* modified, Place place);
  String GetId(Object* standIn, Place place);
  String GetText(StoredId id, Place place);
  String GetText(ExternalRep* uri, Place place);
  /// Whether a reference leads to another document.
  bool LeadsElsewhere(ExternalRep const* uri) const;
  String GetTextElsewhere(ExternalRep const* uri);

  template <class Entry>
  String GetText(std::span<Entry const> modifiedEntries, Place place);
  template <class Entry>
  String GetAddition(std::span<Entry const> masterEntries, std::span<Entry const> modifiedEntries);

  /// The modified entries behind those that match the master's. No value when one of the master's has no
  /// match.
  template <class Entry>
  std::optional<std::span<Entry const>> FindRest(std::span<Entry const> masterEntries,
                                                 std::span<Entry const> modifiedEntries);
  /// For entries that lead to no element of the trees.
  static bool IsSame(StoredId master, StoredId modified);

  Object* master_;
  Object* modified_;
  Object* masterRoot_;
  Object* modifiedRoot_;
  Object& delta_;
  FreeIds& freeIds_;
  LabelReferenceWriter* writer_;
  DocumentNames documentNames_;
  Pairs pairs_;
  HashMapOf<Object const*, Object*> copies_;
  HashMapOf<Object*, String> givenIds_;
  bool hasLoss_ = false;
};

}  // namespace orvane_api
