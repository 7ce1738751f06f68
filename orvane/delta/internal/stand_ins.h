#pragma once

#include <optional>
#include <span>

#include "orvane/core/containers.h"
#include "orvane/delta/internal/document_names.h"
#include "orvane/delta/internal/matching.h"
#include "orvane/delta/internal/references.h"
#include "orvane/model/internal/objects/class_data.h"

namespace orvane_api {

/// What stands for each element of the modified tree once a delta is applied: its partner in the master or,
/// for a new element, its copy in the delta. References that the delta writes lead to the stand-ins of their
/// targets.
class StandIns {
 public:
  /// With a writer, references lead to elements of the master by what it writes instead of their ids.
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
  /// Null for an element without either.
  Object* Find(Object const* modified) const;
  bool IsCopy(Object const* standIn) const { return standIn->GetRoot() == &delta_; }
  Object* FindCopy(Object const* modified) const;

  /// Takes over the copy of a new element, which lies in the delta. Its id gives way to the master's.
  void AddCopy(Object* modified, Object* copy);
  /// Has the references of a copy lead to the stand-ins.
  void ConnectReferences(Object* modified, Object* copy);

  /// Whether the references of a field will lead to the same as the modified ones by themselves. Those to
  /// deleted elements go with these. Each value may be null.
  bool LeadToSame(FieldData const* master, FieldData const* modified);
  /// The text by which the field leads to the stand-ins, from an element of the master.
  String GetText(FieldData const* modified) { return GetText(modified, kInMaster); }
  /// The text of what the modified list only has at its end. Empty when anything else differs, and without a
  /// writer: only what that writes needs much room for a long list.
  String GetAddition(FieldData const* master, FieldData const* modified);

  /// Whether two references that lead out of the trees lead to the same.
  bool IsSame(ExternalRep const* master, ExternalRep const* modified);
  /// The text by which the master finds an external document.
  String GetLocation(ExternalRep const* modified);

  /// The elements of the master that need ids because new references lead to them, with these.
  HashMapOf<Object*, String> const& GetGivenIds() const { return givenIds_; }
  /// Whether a reference was left out because its target's document lies nowhere.
  bool HasLoss() const { return hasLoss_; }

 private:
  /// What stands for an element of the master once the delta is applied; null for one that is deleted.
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

  /// The modified entries behind those that will lead to the same as the master's. Nothing when some don't.
  template <class Entry>
  std::optional<std::span<Entry const>> FindRest(std::span<Entry const> masterEntries,
                                                 std::span<Entry const> modifiedEntries);
  /// About an entry that leads to no element of the trees.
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
