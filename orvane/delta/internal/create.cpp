#include <algorithm>

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/delta/internal/carried_elements.h"
#include "orvane/delta/internal/changes.h"
#include "orvane/delta/internal/matching.h"
#include "orvane/delta/internal/references.h"
#include "orvane/delta/internal/stand_ins.h"
#include "orvane/delta/internal/user_data.h"
#include "orvane/documents/internal/options.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {
namespace {

using orvane60::ORVANEDelta;

/// Writes a delta from the pairs of two trees. All that it writes refers to an element of the modified tree
/// by its stand-in: its partner in the master, or its copy in the delta.
class DeltaMaker {
 public:
  DeltaMaker(Object* master, Object* modified, ORVANEDelta& delta, Configuration const* options)
      : master_(master), modified_(modified), delta_(delta), freeIds_{master, modified, &delta} {
    bool const writesTypes = IsOn(options, "delta/create/modify/external_reference_type");
    // By position, an operation could change the wrong value: others may have inserted some before it.
    bool const hasNamedUserData = GetOption(options, "delta/create/modify/user_data").LowerCase() == "single";
    if (GetOption(options, "delta/compare/label/type") == "element") {
      auto labels = std::make_unique<ApplicationLabels>(master);
      auto references = std::make_unique<LabelReferenceWriter>(master, *labels, delta, writesTypes, freeIds_,
                                                               hasNamedUserData);
      // The writer has to exist before the StandIns that get a pointer to it. Moving a unique_ptr
      // leaves the object where it is, so the reference that the writer got to the labels stays
      // valid.
      labels_ = std::move(labels);
      standIns_ = std::make_unique<StandIns>(master, modified, delta, freeIds_, references.get());
      references_ = std::move(references);
    } else {
      labels_ = std::make_unique<IdLabels>(master);
      references_ = std::make_unique<IdReferenceWriter>(master, hasNamedUserData);
      standIns_ = std::make_unique<StandIns>(master, modified, delta, freeIds_);
    }
    if (hasNamedUserData) {
      // The callback keeps `this`, so the maker must stay in place once it is built.
      userData_ = std::make_unique<UserDataGroups>(*standIns_, [this](Object* target) {
        return AddModify(orvane60::eDeltaModifyOpTypeModifyUserData, target);
      });
    }
  }

  Result Run() {
    // The order matters. Places come before values, because references can lead to copies that
    // must exist by then. Deletions come last, because Move can separate a pair, and its master
    // element then has to be deleted.
    MatchTrees(master_, modified_, *labels_, standIns_->GetPairs(), userData_ != nullptr);
    if (!standIns_->Find(modified_)) return Result(kFailure, "Master and modified don't match.");
    WritePlaces();
    WriteValues();
    WriteDeletions();
    if (standIns_->HasLoss()) {
      result_.AddError(kUnfitContent, ErrorSeverity::Warning, "Object contains an external reference.");
    }
    return std::move(result_);
  }

 private:
  /// The stand-in of an element's owner.
  struct Owner {
    Object* element = nullptr;
    bool isCopy = false;
  };

  /// Writes the new elements and the moved ones.
  void WritePlaces() {
    PairWalk walk(standIns_->GetPairs());
    Object* holder = nullptr;
    Owner owner;
    TreeWalker walker;
    walker.Enter(modified_);
    while (Object* element = walker.Next()) {
      if (walker.GetHolder() != holder) {
        holder = walker.GetHolder();
        Object* const partner = standIns_->GetPairs().FindMaster(holder);
        owner = partner ? Owner{partner, false} : Owner{standIns_->FindCopy(holder), true};
      }
      Object* const partner = walk.FindMaster(element);
      bool const stays = partner && partner->GetOwner() == owner.element;
      // An element that stays needs no operation. One with a partner is moved, and one without a
      // partner, or whose move failed, is added. If adding fails too, the element isn't entered,
      // and nothing below it is written here.
      if (!stays && (!partner || !Move(element, partner, owner)) && !Add(element, walker.GetField(), owner))
        continue;
      walker.Enter(element);
    }
  }

  /// Returns false when nothing can name the new owner. Then the delta deletes the element and adds it anew.
  bool Move(Object* element, Object* partner, Owner owner) {
    // An owner that is only a copy in the delta can be named by its id alone.
    if (owner.isCopy && !IsFoundById(owner.element)) {
      standIns_->GetPairs().Separate(element);
      return false;
    }
    orvane60::DeltaModify* const modify = AddModify(orvane60::eDeltaModifyOpTypeSetOwner, partner);
    // Without a value, the new owner is the master itself. Add leaves out the parent in the same
    // way.
    if (owner.element != master_) modify->AddValueURI(GetReference(owner));
    return true;
  }

  bool Add(Object* element, FieldDescriptor* field, Owner owner) {
    Object* place = owner.element;
    orvane60::DeltaAdd* add = nullptr;
    // Below a copy, the element goes straight into that copy and becomes part of the operation
    // that is already there. Only the topmost new element gets an operation of its own.
    if (!owner.isCopy) {
      place = add = delta_.AddAdd();
      if (owner.element != master_) add->SetParentURI(GetReference(owner));
    }
    Object* const copy = AppendCopy(element, field, place, &delta_, result_);
    if (!copy) {
      // Under a copy `add` is null, and deleting null does nothing.
      delete add;
      return false;
    }
    standIns_->AddCopy(element, copy);
    return true;
  }

  void WriteValues() {
    ChangeFinder changes(*standIns_);
    PairWalk walk(standIns_->GetPairs());
    TreeWalker walker;
    // Starts with the root, which the walker itself doesn't return: Next has something to give
    // only after Enter at the end of the first round.
    for (Object* element = modified_; element; element = walker.Next()) {
      Object* const partner = walk.FindMaster(element);
      Object* const copy = partner ? nullptr : standIns_->FindCopy(element);
      if (!partner && !copy) continue;  // the delta can't hold it
      // References are connected only now, since they can lead to elements that come later in the
      // tree, whose copies WritePlaces has made by this time.
      if (copy) standIns_->ConnectReferences(element, copy);
      if (partner && !IsDocument(partner)) WriteChanges(partner, element, changes.Find(partner, element));
      walker.Enter(element);
    }
    // Read after the walk, so that ids recorded during it are included.
    for (auto const& [element, id] : standIns_->GetGivenIds()) {
      WriteChange(element, {.name = "id", .text = id, .kind = Change::kAdded});
    }
  }

  void WriteChanges(Object* partner, Object* element, VectorOf<Change> const& changes) {
    bool const hasNewValue =
        std::ranges::any_of(changes, [](Change const& change) { return change.name == u"value"; });
    // If the group takes the element, it covers its changes as a whole, and no single operations
    // are written for them.
    if (userData_ && hasNewValue && userData_->Take(partner, element, result_)) return;
    for (Change const& change : changes) WriteChange(partner, change);
  }

  void WriteChange(Object* element, Change const& change) {
    // Indexed by Change::Kind, so the order must match that enumeration: added, replaced, removed.
    static orvane60::eDeltaModifyOpType const* const kOps[] = {&orvane60::eDeltaModifyOpTypeAdd,
                                                               &orvane60::eDeltaModifyOpTypeReplace,
                                                               &orvane60::eDeltaModifyOpTypeDelete};
    orvane60::DeltaModify* const modify = AddModify(*kOps[change.kind], element);
    if (!change.name.IsEmpty()) modify->SetAttributeName(change.name);
    if (change.kind == Change::kRemoved) return;
    change.name.IsEmpty() ? modify->SetContent(change.text) : modify->SetValues(change.text);
  }

  /// Deletes each element that has no partner but whose owner has one. Those below go with it.
  void WriteDeletions() {
    Pairs const& pairs = standIns_->GetPairs();
    PairWalk walk(pairs);
    TreeWalker walker;
    walker.Enter(master_);
    while (Object* element = walker.Next()) {
      // If A and its child B have no partners, only A is deleted, as B's holder has none either.
      // The walk still enters A: a child C that was moved elsewhere has a partner, and an unpaired
      // element below C needs its own deletion.
      if (!walk.FindModified(element) && pairs.FindModified(walker.GetHolder())) {
        delta_.AddDelete()->AddTargetURI(references_->Write(element));
      }
      walker.Enter(element);
    }
  }

  orvane60::DeltaModify* AddModify(orvane60::eDeltaModifyOpType const& op, Object* target) {
    orvane60::DeltaModify* const modify = delta_.AddModify();
    modify->SetOp(op);
    modify->SetTargetURI(references_->Write(target));
    return modify;
  }

  String GetReference(Owner owner) {
    // A copy lies in the delta and is named by its id there; a partner lies in the master and is
    // named by the writer.
    return owner.isCopy ? "#" + owner.element->GetId() : references_->Write(owner.element);
  }

  Object* master_;
  Object* modified_;
  ORVANEDelta& delta_;
  // Declared before the helpers that are built with it, so it is destroyed after them.
  FreeIds freeIds_;
  std::unique_ptr<StandIns> standIns_;
  std::unique_ptr<Labels> labels_;
  std::unique_ptr<ReferenceWriter> references_;
  std::unique_ptr<UserDataGroups> userData_;  // null when each value gets an operation of its own
  Result result_;
};

}  // namespace
}  // namespace orvane_api

orvane_api::Result orvane60::ORVANEDelta::Create(orvane_api::Object* master, orvane_api::Object* modified,
                                                 ORVANEDelta*& delta, orvane_api::Configuration* options) {
  delta = nullptr;
  if (!master) return {orvane_api::kWrongArgument, "master"};
  if (!modified) return {orvane_api::kWrongArgument, "modified"};
  // From here on the caller gets a delta even if Run fails, so only the result tells whether it is
  // complete.
  delta = orvane_api::New<ORVANEDelta>();
  return orvane_api::DeltaMaker(master, modified, *delta, options).Run();
}
