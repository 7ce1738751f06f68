#include <algorithm>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "orvane/core/internal/codes.h"
#include "orvane/delta/internal/carried_elements.h"
#include "orvane/delta/internal/engine.h"
#include "orvane/delta/internal/new_ids.h"
#include "orvane/delta/internal/references.h"
#include "orvane/delta/internal/set_value.h"
#include "orvane/delta/internal/user_data.h"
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
        placer_([this](FieldDescriptor const& field, String const& text) {
          return newIds_.Translate(field, text);
        }) {}

  ~Application() { Free(); }
  Application(Application const&) = delete;
  Application& operator=(Application const&) = delete;

  Result Run() {
    if (target_->GetOwner()) result_.AddError(kFailure, "Delta must not reference other documents");
    for (Object* owner = target_; owner; owner = owner->GetOwner()) lasting_.insert(owner);
    FindAll();
    SettleIds();
    TakeOut();
    PutIn();
    FindPlaced(deleted_);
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
    Object* replaced = nullptr;  // comes back when a new one is refused
  };
  /// Where a moved element goes back to when it is refused.
  struct Place {
    Object* owner;
    String name;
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

  std::vector<Object*> Find(Object* operation, char const* field,
                            ReferenceReader::Preference preference = ReferenceReader::kOldElement) {
    Array<Reference> references;
    GetValue(*ObjectAccessGuard(operation), String(field), references);
    std::vector<Object*> found;
    for (Reference const& reference : references) {
      Object* const element = references_.Find(reference, preference, result_);
      if (element) found.push_back(element);
    }
    return found;
  }

  Object* FindOne(Object* operation, char const* field) {
    std::vector<Object*> const found = Find(operation, field);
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
    for (Object* element : Find(&deletion, "targetRefs")) {
      if (MayGo(element)) deleted_.insert(element);
    }
  }

  void FindReplaced(orvane60::DeltaReplace& replace) {
    Object* const element = FindOne(&replace, "targetRef");
    if (!element) return;
    if (IsDeleted(element)) return result_.AddError(kFailure, "Cannot replace an element being deleted");
    if (!MayGo(element)) return;
    std::vector<Object*> const carried = GetChildren(&replace);
    if (!carried.empty()) {
      Object* const owner = element->GetOwner();
      String const name = carried[0]->GetElementName();
      bool const isKnown = owner->GetClassDescriptor()->IsField(name, kElements);
      arrivals_.push_back({carried[0], owner, isKnown ? name : element->GetElementName(), true, element});
    }
    deleted_.insert(element);
  }

  void FindModified(DeltaModify& modify) {
    Object* const element = FindOne(&modify, "targetRef");
    if (!element) return;
    std::vector<Object*> owners = Find(&modify, "valueRefs", ReferenceReader::kNewElement);
    if (ContinuesRemoval(modify, element)) {
      std::ranges::copy(owners, std::back_inserter(modifications_.back().valueTargets));
    } else if (!(modify.GetOp() == orvane60::eDeltaModifyOpTypeSetOwner)) {
      modifications_.push_back({&modify, element, std::move(owners)});
    } else if (!modify.HasValueURIs() || !owners.empty()) {
      if (!MayGo(element)) return;
      Object* const owner = owners.empty() ? target_ : owners[0];
      moved_.insert(element);
      arrivals_.push_back({element, owner, element->GetElementName(), false});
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
      bool const isId = modification.modify->GetAttributeName() == u"id";
      if (isId) newIds_.Give(*modification.element, modification.modify->GetValues());
      return isId;
    });
    for (Arrival const& arrival : arrivals_) {
      if (arrival.replaced) newIds_.TakeOver(arrival.element, arrival.replaced->GetId());
    }
    newIds_.SettleAll([&](Object* element) { return Stays(element); });
  }

  /// Whether an element of the target will still be there.
  bool Stays(Object* element) const {
    while (element && !deleted_.contains(element)) {
      if (moved_.contains(element)) return true;
      Object* const owner = element->GetOwner();
      if (!owner) return true;
      element = owner;
    }
    return false;
  }

  // --- Taking out and putting in ---

  void TakeOut() {
    // Inner elements mostly come last: taken out first, they don't go through each outer one's departure.
    for (auto arrival = arrivals_.rbegin(); arrival != arrivals_.rend(); ++arrival) {
      if (!arrival->isNew) Remove(arrival->element);
      if (arrival->replaced) Remove(arrival->replaced);
      arrival->element->SetOwner(nullptr);
    }
    for (Object* element : deleted_) element->SetOwner(nullptr);
  }

  /// Takes an element out of where it lies, for `Return`.
  void Remove(Object* element) {
    Object* const owner = element->GetOwner();
    if (owner) formerPlaces_[element] = {owner, element->GetElementName()};
    element->SetOwner(nullptr);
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
      if (!arrival.replaced || !refused_.contains(arrival.element)) continue;
      deleted_.erase(arrival.replaced);
      Object* const replaced = placer_.GetPlaced(arrival.replaced);
      if (!replaced->GetOwner()) Return(replaced);
    }
    if (!refused_.empty()) newIds_.Separate();
    newIds_.ReportLost();
  }

  /// Null when the element is refused, and when its owner won't lie in the target.
  Object* Attach(Object* element, String const& name, Object* owner) {
    Object* const placed = placer_.GetPlaced(owner);
    Object* const root = placed->GetRoot();
    if (root != &delta_ && !refused_.contains(root)) return placer_.Place(element, name, placed, result_);
    result_.AddError(kFailure, "The new owner isn't in the target.");
    return nullptr;
  }

  void PutInNew(Arrival const& arrival) {
    Object* const placed = Attach(arrival.element, arrival.name, arrival.owner);
    if (!placed) refused_.insert(arrival.element);
    if (placed && !deleted_.empty()) ForEachInTree(placed, [&](Object* element) { new_.insert(element); });
  }

  void PutInMoved(Arrival const& arrival) {
    Object* const element = placer_.GetPlaced(arrival.element);
    Remove(element);  // it can be new, or be moved twice
    if (!Attach(element, arrival.name, arrival.owner)) Return(element);
  }

  /// Puts an element back where it lay. What has brought its former owner below the element goes back first.
  void Return(Object* element) {
    std::vector<Object*> leaving = {element};
    while (!leaving.empty()) {
      Object* const next = leaving.back();
      auto const place = formerPlaces_.find(next);
      bool const isNew = place == formerPlaces_.end();
      if (Object* const carrier = isNew ? nullptr : FindCarrier(place->second.owner, next)) {
        carrier->SetOwner(nullptr);
        leaving.push_back(carrier);
        continue;
      }
      leaving.pop_back();
      if (isNew || !Attach(next, place->second.name, place->second.owner)) refused_.insert(next);
      if (!isNew) formerPlaces_.erase(place);
    }
  }

  /// What was moved with an owner in it to a place below the element. Null when nothing was.
  Object* FindCarrier(Object* owner, Object const* element) const {
    if (owner->GetRoot() != element) return nullptr;
    while (owner != element && !formerPlaces_.contains(owner)) owner = owner->GetOwner();
    return owner == element ? nullptr : owner;
  }

  // --- Freeing ---

  /// Has the set name elements that were made anew by what took their places.
  void FindPlaced(std::unordered_set<Object*>& elements) const {
    std::unordered_set<Object*> placed;
    for (Object* element : elements) placed.insert(placer_.GetPlaced(element));
    elements = std::move(placed);
  }

  /// Frees what is deleted and what found no place. Operations could mean it until now.
  void Free() {
    for (Object* element : deleted_) element->SetOwner(nullptr);
    for (Object* element : refused_) {
      if (!element->GetOwner()) deleted_.insert(element);
    }
    for (Object* element : deleted_) delete element;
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

  Object* target_;
  ORVANEDelta& delta_;
  Result result_;
  ReferenceReader references_;
  NewIds newIds_;
  ElementPlacer placer_;

  std::unordered_set<Object*> lasting_;  // the target and what it lies in
  std::vector<Arrival> arrivals_;
  std::unordered_set<Object*> deleted_;  // the tops alone
  std::unordered_set<Object*> refused_;
  std::unordered_set<Object*> moved_;
  std::unordered_map<Object*, Place> formerPlaces_;
  std::vector<Modification> modifications_;

  std::unordered_set<Object*> new_;  // filled in when something is deleted
  UserDataMerger userData_;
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
