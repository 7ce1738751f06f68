#include <algorithm>
#include <memory>
#include <unordered_set>
#include <vector>

#include "orvane/delta/internal/carried_elements.h"
#include "orvane/delta/internal/engine.h"
#include "orvane/delta/internal/labels.h"
#include "orvane/delta/internal/reference_repair.h"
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
        placer_([this](FieldDescriptor const& field, String const& text) {
          return TranslateReferences(field, text);
        }),
        freeIds_{target, &delta} {}

  ~Application() { Free(); }
  Application(Application const&) = delete;
  Application& operator=(Application const&) = delete;

  Result Run() {
    if (target_->GetOwner()) result_.AddError(2, "Delta must not reference other documents");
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
    String name;                    // of the element there
    Object* formerOwner = nullptr;  // null for a new element; a moved one goes back there when it is refused
    Object* replaced = nullptr;     // what comes back when a new one is refused

    bool IsNew() const { return !formerOwner; }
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
      if (sibling && !owner) result_.AddError(2, "Sibling has no parent");
    }
    if (!owner) return;
    if (owner == &add) return result_.AddError(2, "invalid Add operation");
    for (Object* element : GetChildren(&add))
      arrivals_.push_back({element, owner, element->GetElementName()});
  }

  void FindDeleted(orvane60::DeltaDelete& deletion) {
    for (Object* element : Find(&deletion, "targetRefs")) {
      if (MayGo(element)) deleted_.insert(element);
    }
  }

  void FindReplaced(orvane60::DeltaReplace& replace) {
    Object* const element = FindOne(&replace, "targetRef");
    if (!element) return;
    if (IsDeleted(element)) return result_.AddError(2, "Cannot replace an element being deleted");
    if (!MayGo(element)) return;
    std::vector<Object*> const carried = GetChildren(&replace);
    if (!carried.empty()) {
      Object* const owner = element->GetOwner();
      String const name = carried[0]->GetElementName();
      bool const isKnown = owner->GetClassDescriptor()->IsField(name, kElements);
      arrivals_.push_back({carried[0], owner, isKnown ? name : element->GetElementName(), nullptr, element});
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
      arrivals_.push_back({element, owner, element->GetElementName(), element->GetOwner()});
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
    if (!mayGo) result_.AddError(2, "The target itself must stay.");
    return mayGo;
  }

  // --- Ids ---

  /// Gives new elements ids that the target doesn't have, and has the references to them follow. What the
  /// delta calls an `ExternalReference` goes by the id of its target from here on.
  void SettleIds() {
    std::erase_if(modifications_, [&](Modification const& modification) {
      bool const isId = modification.modify->GetAttributeName() == u"id";
      if (isId) GiveId(*modification.element, modification.modify->GetValues());
      return isId;
    });
    for (Arrival const& arrival : arrivals_) {
      if (arrival.replaced) TakeOverId(arrival.element, arrival.replaced->GetId());
    }
    ForEachNew([&](Object* element) {
      String const id = element->GetId();
      if (id.IsEmpty()) return;
      if (delta_.ResolveId(id) != element) {
        element->SetId(freeIds_.Take());  // references mean the first that has it
      } else if (IsTaken(id)) {
        ChangeId(element, freeIds_.Take());
      }
    });
    if (delta_.NumberOfExternalReferences() > 0) {
      ForEachNew([&](Object* element) { FindExternalReferences(element); });
    }
    ForEachNew([&](Object* element) { idChanges_.Apply(element); });
  }

  template <class Function>
  void ForEachNew(Function function) {
    for (Object* operation : GetChildren(&delta_)) {
      if (!operation->IsSubClass(orvane60::orvaneClassDeltaOperation)) continue;
      for (Object* element : GetChildren(operation)) ForEachInTree(element, function);
    }
  }

  void ChangeId(Object* element, String const& id) {
    String const former = element->GetId();
    if (!former.IsEmpty()) idChanges_.Add(former, id);
    element->SetId(id);
  }

  /// References of other operations lead to the element by this id.
  void GiveId(Object& element, String const& id) {
    if (element.GetId() == id) return;
    bool const isTaken = target_->ResolveId(id) || delta_.ResolveId(id);
    if (isTaken && !element.GetId().IsEmpty()) return result_.AddError(2, "failed to set id");
    String const given = isTaken ? freeIds_.Take() : id;
    if (isTaken) idChanges_.Add(id, given);
    element.SetId(given);
  }

  void TakeOverId(Object* element, String const& id) {
    if (id.IsEmpty() || element->GetId() == id) return;
    if (delta_.ResolveId(id)) return result_.AddError(2, "failed to set id");
    ChangeId(element, id);
  }

  /// Whether an element that stays in the target has the id.
  bool IsTaken(String const& id) const {
    Object* element = target_->ResolveId(id);
    while (element && !deleted_.contains(element)) {
      if (moved_.contains(element)) return true;
      Object* const owner = element->GetOwner();
      if (!owner) return true;
      element = owner;
    }
    return false;
  }

  void FindExternalReferences(Object* element) {
    ObjectAccessGuard store(element);
    for (FieldData const& value : store->GetValues()) {
      bool const canRefer = value.GetField()->IsReference() || store->GetClass()->IsGeneric();
      if (!canRefer || !value.IsSet() || value.HoldsElements()) continue;
      String text;
      GetValue(*store, value.GetField(), text);
      ForEachToken(text.View(), kWhiteSpace, [&](std::u16string_view token) {
        String const id(token.substr(token.starts_with(u'#')));
        Object* const external = delta_.ResolveId(id);
        if (!external || !external->Is(orvane60::orvaneClassExternalReference)) return;
        Object* const found = references_.FindExternal(external, result_);
        idChanges_.Add(id, found ? UseId(found) : String());
      });
    }
  }

  String UseId(Object* element) {
    if (element->GetId().IsEmpty()) element->SetId(freeIds_.Take());
    return element->GetId();
  }

  /// For elements that are made anew.
  String TranslateReferences(FieldDescriptor const& field, String const& text) {
    String const translated = idChanges_.Translate(text);
    bool const isById = field.GetType() == kIdRefField || field.GetType() == kIdRefsField;
    ForEachToken(translated.View(), kWhiteSpace, [&](std::u16string_view token) {
      bool const isFragment = token.starts_with(u'#');
      if (isById || isFragment) newReferences_.emplace_back(token.substr(isFragment));
    });
    return translated;
  }

  // --- Taking out and putting in ---

  void TakeOut() {
    for (Arrival const& arrival : arrivals_) arrival.element->SetOwner(nullptr);
    for (Object* element : deleted_) element->SetOwner(nullptr);
  }

  /// New elements come first: moved ones can lie below them.
  void PutIn() {
    for (Arrival const& arrival : arrivals_) {
      if (arrival.IsNew()) PutInNew(arrival);
    }
    for (Arrival const& arrival : arrivals_) {
      if (!arrival.IsNew()) PutInMoved(arrival);
    }
    for (Arrival const& arrival : arrivals_) {
      if (arrival.replaced && refused_.contains(arrival.element)) PutBack(arrival);
    }
    if (!refused_.empty()) SeparateIds();
    for (String const& id : newReferences_) {
      if (!target_->ResolveId(id)) result_.AddError(2, "Invalid reference");
    }
  }

  void PutInNew(Arrival const& arrival) {
    Object* const placed =
        placer_.Place(arrival.element, arrival.name, placer_.GetPlaced(arrival.owner), result_);
    if (placed) {
      if (!deleted_.empty()) ForEachInTree(placed, [&](Object* element) { new_.insert(element); });
      return;
    }
    refused_.insert(arrival.element);
  }

  /// Puts an element back that nothing has replaced.
  void PutBack(Arrival const& arrival) {
    deleted_.erase(arrival.replaced);
    arrival.replaced->SetOwner(nullptr);  // it can have moved, too
    placer_.Place(arrival.replaced, arrival.name, placer_.GetPlaced(arrival.owner), result_);
  }

  /// What was put back may have ids that new elements took over.
  void SeparateIds() {
    Object* const root = target_->GetRoot();
    ForEachInTree(root, [&](Object* element) {
      String const id = element->GetId();
      if (!id.IsEmpty() && root->ResolveId(id) != element) element->SetId(freeIds_.Take());
    });
  }

  void PutInMoved(Arrival const& arrival) {
    Object* const element = placer_.GetPlaced(arrival.element);
    element->SetOwner(nullptr);  // for an element that is moved twice
    if (placer_.Place(element, arrival.name, placer_.GetPlaced(arrival.owner), result_)) return;
    if (!placer_.Place(element, arrival.name, placer_.GetPlaced(arrival.formerOwner), result_)) {
      refused_.insert(element);
    }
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
        SetValue(element, *modification.modify, modification.valueTargets, idChanges_, result_);
        userData_.NoteChange(element);
      }
    }
  }

  Object* target_;
  ORVANEDelta& delta_;
  ReferenceReader references_;
  ElementPlacer placer_;
  Result result_;

  std::unordered_set<Object*> lasting_;  // the target and what it lies in
  std::vector<Arrival> arrivals_;
  std::unordered_set<Object*> deleted_;  // the tops alone
  std::unordered_set<Object*> refused_;
  std::unordered_set<Object*> moved_;
  std::vector<Modification> modifications_;

  IdChanges idChanges_;
  std::vector<String> newReferences_;
  FreeIds freeIds_;
  std::unordered_set<Object*> new_;  // filled in when something is deleted
  UserDataMerger userData_;
};

}  // namespace

Result ApplyDelta(ORVANEDelta* delta, Object* target, Configuration*) {
  std::unique_ptr<ORVANEDelta> const consumed(delta);
  if (!delta || !target) return Result(19, delta ? "target" : "delta");
  if (target->GetRoot() == delta->GetRoot()) return Result(19, "target");
  delta->SetOwner(nullptr);
  return Application(target, *delta).Run();
}

}  // namespace orvane_api
