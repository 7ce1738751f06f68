#include <algorithm>
#include <memory>
#include <unordered_set>
#include <vector>

#include "orvane/core/internal/codes.h"
#include "orvane/delta/internal/carried_elements.h"
#include "orvane/delta/internal/engine.h"
#include "orvane/delta/internal/former_places.h"
#include "orvane/delta/internal/loose_elements.h"
#include "orvane/delta/internal/new_ids.h"
#include "orvane/delta/internal/references.h"
#include "orvane/delta/internal/set_value.h"
#include "orvane/delta/internal/user_data.h"
#include "orvane/model/internal/objects/document_place.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/values.h"
#include "orvane/schema60/delta.h"

namespace orvane_api {
namespace {

using orvane60::DeltaModify;
using orvane60::ORVANEDelta;

/// Applies a delta in four steps: it finds the elements that all operations mean; takes out what is deleted,
/// replaced or moved; puts in what is new or moved; and sets values.
class Application {
 public:
  Application(Object* target, ORVANEDelta& delta)
      : target_(target),
        delta_(delta),
        references_(target, delta),
        newIds_(target, delta, references_, result_),
        placer_(loose_, [this](FieldDescriptor const& field, String const& text) {
          return newIds_.Translate(field, text);
        }) {}

  Result Run() {
    if (target_->GetOwner()) result_.AddError(kFailure, "Delta must not reference other documents");
    for (Object* owner = target_; owner; owner = owner->GetOwner()) lasting_.insert(owner);
    FindAll();
    SettleIds();
    try {
      TakeOut();
      PutIn();
    } catch (...) {  // memory has run out
      formerPlaces_.ReturnAll();
      throw;
    }
    DropLostReferences(target_->GetRoot(), deleted_, new_);
    SetValues();
    return std::move(result_);
  }

 private:
  /// An element that comes to lie below another one.
  struct Arrival {
    Object* element;
    Object* owner;
    String name;  // of the element there
    bool isNew;
    Object* replaced = nullptr;  // stays when the element is refused
  };
  struct Modification {
    DeltaModify* modify;
    Object* element;
    std::vector<Object*> valueTargets;
  };

  // --- Finding ---

  void FindAll() {
    ForEach(&ORVANEDelta::GetAdds, [&](orvane60::DeltaAdd* add) { FindAdded(*add); });
    ForEach(&ORVANEDelta::GetDeletes, [&](orvane60::DeltaDelete* deletion) { FindDeleted(*deletion); });
    ForEach(&ORVANEDelta::GetReplaces, [&](orvane60::DeltaReplace* replace) { FindReplaced(*replace); });
    ForEach(&ORVANEDelta::GetModifies, [&](DeltaModify* modify) { FindModified(*modify); });
  }

  template <class Operation, class Function>
  void ForEach(void (ORVANEDelta::*get)(Array<Operation*>&) const, Function function) {
    Array<Operation*> operations;
    (delta_.*get)(operations);
    for (Operation* operation : operations) function(operation);
  }

  std::vector<Object*> Find(Object* operation, char const* field, ReferenceReader::Use use) {
    Array<Reference> references;
    GetValue(*ObjectAccessGuard(operation), String(field), references);
    std::vector<Object*> found;
    for (Reference const& reference : references) {
      Object* const element = references_.Find(reference, use, result_);
      if (element) found.push_back(element);
    }
    return found;
  }

  Object* FindOne(Object* operation, char const* field, ReferenceReader::Use use = ReferenceReader::kChange) {
    std::vector<Object*> const found = Find(operation, field, use);
    return found.empty() ? nullptr : found[0];
  }

  void FindAdded(orvane60::DeltaAdd& add) {
    Object* owner = target_;
    if (add.HasParentURI()) {
      owner = FindOne(&add, "parentRef");
    } else if (add.HasSiblingURI()) {
      Object* const sibling = FindOne(&add, "siblingRef");
      owner = sibling ? sibling->GetOwner() : nullptr;
      if (sibling && !owner) result_.AddError(kFailure, "Sibling has no parent");
    }
    if (!owner) return;
    if (owner == &add) return result_.AddError(kFailure, "invalid Add operation");
    for (Object* element : GetChildren(&add))
      arrivals_.push_back({element, owner, element->GetElementName(), true});
  }

  void FindDeleted(orvane60::DeltaDelete& deletion) {
    for (Object* element : Find(&deletion, "targetRefs", ReferenceReader::kRemoval)) {
      if (MayGo(element)) deleted_.insert(element);
    }
  }

  void FindReplaced(orvane60::DeltaReplace& replace) {
    Object* const element = FindOne(&replace, "targetRef", ReferenceReader::kRemoval);
    if (!element) return;
    if (IsDeleted(element)) return result_.AddError(kFailure, "Cannot replace an element being deleted");
    if (!MayGo(element)) return;
    std::vector<Object*> const carried = GetChildren(&replace);
    if (!carried.empty()) {
      Object* const owner = element->GetOwner();
      String const name = carried[0]->GetElementName();
      bool const isKnown = owner->GetClassDescriptor()->IsField(name, kElements);
      arrivals_.push_back({carried[0], owner, isKnown ? name : element->GetElementName(), true, element});
      replaced_.insert(element);
    }
    deleted_.insert(element);
  }

  void FindModified(DeltaModify& modify) {
    Object* const element = FindOne(&modify, "targetRef");
    if (!element) return;
    std::vector<Object*> owners = Find(&modify, "valueRefs", ReferenceReader::kValue);
    if (ContinuesRemoval(modify, element)) {
      std::ranges::copy(owners, std::back_inserter(modifications_.back().valueTargets));
    } else if (!(modify.GetOp() == orvane60::eDeltaModifyOpTypeSetOwner)) {
      modifications_.push_back({&modify, element, std::move(owners)});
    } else if (!modify.HasValueURIs() || !owners.empty() || IsDeleted(element)) {
      if (!MayGo(element)) return;
      bool const isLost = modify.HasValueURIs() && owners.empty();  // then it stays where it is
      Object* const owner = isLost ? nullptr : owners.empty() ? target_ : owners[0];
      moved_.insert(element);
      arrivals_.push_back({element, owner, element->GetElementName(), element->GetRoot() == &delta_});
    }
  }

  /// Whether it takes references out of the same list as the last one: both go through that together.
  bool ContinuesRemoval(DeltaModify const& modify, Object const* element) const {
    if (modifications_.empty() || modifications_.back().element != element) return false;
    DeltaModify const& last = *modifications_.back().modify;
    return modify.GetOp() == orvane60::eDeltaModifyOpTypeRemove && last.GetOp() == modify.GetOp() &&
           last.GetAttributeName() == modify.GetAttributeName();
  }

  static std::vector<Object*> GetChildren(Object* owner) {
    std::vector<Object*> children;
    TreeWalker walker;
    walker.Enter(owner);
    while (Object* child = walker.Next()) children.push_back(child);
    return children;
  }

  bool IsDeleted(Object* element) const {
    while (element && !deleted_.contains(element)) element = element->GetOwner();
    return element != nullptr;
  }

  bool MayGo(Object* element) {
    bool const mayGo = !lasting_.contains(element);
    if (!mayGo) result_.AddError(kFailure, "The target itself must stay.");
    return mayGo;
  }

  // --- Ids ---

  void SettleIds() {
    std::erase_if(modifications_, [&](Modification const& modification) {
      orvane60::eDeltaModifyOpType const op = modification.modify->GetOp();
      bool const isSet = op == orvane60::eDeltaModifyOpTypeAdd || op == orvane60::eDeltaModifyOpTypeReplace;
      bool const isId = isSet && modification.modify->GetAttributeName() == u"id";
      if (isId) newIds_.Give(*modification.element, modification.modify->GetValues());
      return isId;
    });
    for (Arrival const& arrival : arrivals_) {
      if (arrival.replaced) newIds_.Inherit(arrival.element, arrival.replaced->GetId());
    }
    newIds_.SettleAll([&](Object* element) { return Stays(element); });
  }

  /// Whether an element of the target can still be there: a new one may not be able to replace it.
  bool Stays(Object* element) const {
    while (element && (!deleted_.contains(element) || replaced_.contains(element))) {
      if (moved_.contains(element)) return true;
      Object* const owner = element->GetOwner();
      if (!owner) return true;
      element = owner;
    }
    return false;
  }

  // --- Taking out and putting in ---

  void TakeOut() {
    ForgetPlace(&delta_);
    // Inner elements mostly come last: taken out first, they don't go through each outer one's departure.
    for (auto arrival = arrivals_.rbegin(); arrival != arrivals_.rend(); ++arrival) {
      if (!arrival->isNew) formerPlaces_.TakeOut(arrival->element);
      if (arrival->replaced) formerPlaces_.TakeOut(arrival->replaced);
      arrival->element->SetOwner(nullptr);
    }
    for (Object* element : deleted_) formerPlaces_.TakeOut(element);
  }

  /// New elements come first: moved ones can lie below them.
  void PutIn() {
    for (Arrival const& arrival : arrivals_) {
      if (arrival.isNew) PutInNew(arrival);
    }
    for (Arrival const& arrival : arrivals_) {
      if (!arrival.isNew) PutInMoved(arrival);
    }
    for (Arrival const& arrival : arrivals_) {
      if (arrival.replaced && !placer_.GetPlaced(arrival.element)->GetOwner()) KeepReplaced(arrival.replaced);
    }
    LetDeletedGo();
    ReturnLost();
    SeparateIds();
    newIds_.ReportLost();
  }

  /// Whether elements can be put into an owner that will lie in the target.
  bool CanOwn(Object* owner) {
    Object* const root = owner ? owner->GetRoot() : nullptr;
    bool const canOwn = root && root != &delta_ && !loose_.Contains(root);
    if (!canOwn) result_.AddError(kFailure, "The new owner isn't in the target.");
    return canOwn;
  }

  void PutInNew(Arrival const& arrival) {
    Object* const element = placer_.GetPlaced(arrival.element);  // it can come to two places
    newIds_.HandOver(element);
    Object* const owner = placer_.GetPlaced(arrival.owner);
    Object* const placed = CanOwn(owner) ? placer_.Place(element, arrival.name, owner, result_) : nullptr;
    if (!placed) loose_.Add(element);
    if (placed && !deleted_.empty()) ForEachInTree(placed, [&](Object* each) { new_.insert(each); });
  }

  void PutInMoved(Arrival const& arrival) {
    Object* const owner = arrival.owner ? placer_.GetPlaced(arrival.owner) : nullptr;
    formerPlaces_.TakeOut(arrival.element);  // it can be moved twice
    bool const isPlaced = CanOwn(owner) && placer_.Move(arrival.element, arrival.name, owner, result_);
    if (!isPlaced) PutBack(arrival.element);
  }

  /// Where the former place goes, the element would go with it. So that stays, too.
  void PutBack(Object* element) {
    formerPlaces_.Return(element, result_);
    for (Object* top = element->GetRoot(); deleted_.contains(top); top = element->GetRoot()) {
      KeepReplaced(top);
      kept_.push_back(top);
    }
  }

  /// New elements may have got the ids of what was to go, and stays. They give way.
  void SeparateIds() {
    if (kept_.empty()) return;
    IdTable taken;
    for (Object* top : kept_) {
      ForEachInTree(top, [&](Object* element) {
        if (!new_.contains(element)) EnterId(element, taken);
      });
    }
    std::vector<Object*> added;
    ForEachInTree(target_->GetRoot(), [&](Object* element) {
      if (new_.contains(element)) added.push_back(element);
    });
    newIds_.GiveWay(added, taken);
  }

  /// The element that was to take its place is refused.
  void KeepReplaced(Object* element) {
    deleted_.erase(element);
    if (!element->GetOwner()) formerPlaces_.Return(element, result_);
  }

  void LetDeletedGo() {
    std::unordered_set<Object*> placed;
    for (Object* element : deleted_) placed.insert(placer_.GetPlaced(element));
    deleted_ = std::move(placed);
    for (Object* element : deleted_) {
      formerPlaces_.TakeOut(element);  // it can be moved as well, and must be able to go back
      loose_.Add(element);
    }
  }

  /// What was moved into an element that goes doesn't go with that. New elements can have to go for it.
  void ReturnLost() {
    std::vector<Object*> lost;
    do {
      lost.clear();
      loose_.ForEachBelow([&](Object* element) {
        if (formerPlaces_.Has(element)) lost.push_back(element);
      });
      for (Object* element : lost) {
        result_.AddError(kFailure, "The new owner isn't in the target.");
        if (!formerPlaces_.Has(element)) continue;  // it was in the way of another one
        element->SetOwner(nullptr);
        PutBack(element);
      }
    } while (!lost.empty());
  }

  // --- Values ---

  void SetValues() {
    for (Modification& modification : modifications_) {
      Object& element = *placer_.GetPlaced(modification.element);
      for (Object*& target : modification.valueTargets) target = placer_.GetPlaced(target);
      if (modification.modify->GetOp() == orvane60::eDeltaModifyOpTypeModifyUserData) {
        userData_.Merge(element, *modification.modify, result_);
      } else {
        SetValue(element, *modification.modify, modification.valueTargets, newIds_.GetChanges(), result_);
        userData_.NoteChange(element);
      }
    }
  }

  LooseElements loose_;
  Object* target_;
  ORVANEDelta& delta_;
  Result result_;
  ReferenceReader references_;
  NewIds newIds_;
  ElementPlacer placer_;

  std::unordered_set<Object*> lasting_;  // the target and what it lies in
  std::vector<Arrival> arrivals_;
  std::unordered_set<Object*> deleted_;   // the tops alone
  std::unordered_set<Object*> replaced_;  // of these, those that have a successor
  std::unordered_set<Object*> moved_;
  std::vector<Object*> kept_;  // of those that were to go
  FormerPlaces formerPlaces_{loose_};
  std::vector<Modification> modifications_;

  std::unordered_set<Object*> new_;  // filled in when something is deleted
  UserDataMerger userData_{loose_};
};

}  // namespace

Result ApplyDelta(ORVANEDelta* delta, Object* target, Configuration*) {
  std::unique_ptr<ORVANEDelta> const consumed(delta);
  if (!delta || !target) return Result(kWrongArgument, delta ? "target" : "delta");
  if (target->GetRoot() == delta->GetRoot()) return Result(kWrongArgument, "target");
  delta->SetOwner(nullptr);
  return Application(target, *delta).Run();
}

}  // namespace orvane_api
