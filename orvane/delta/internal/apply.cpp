#include <algorithm>
#include <memory>
#include <utility>

#include "orvane/core/internal/codes.h"
#include "orvane/delta/internal/carried_elements.h"
#include "orvane/delta/internal/former_places.h"
#include "orvane/delta/internal/loose_elements.h"
#include "orvane/delta/internal/new_ids.h"
#include "orvane/delta/internal/operations.h"
#include "orvane/delta/internal/set_value.h"
#include "orvane/delta/internal/user_data.h"
#include "orvane/documents/internal/document_services.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/reference_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

using orvane60::DeltaModify;
using orvane60::ORVANEDelta;
using Arrival = Operations::Arrival;

/// Adds the references of a value that lead to other documents.
void AddReferencesOut(Object* element, FieldData const& value, ReferenceList& references) {
  if (!value.HoldsURIs()) return;
  int index = 0;
  for (ExternalRep* uri : value.GetURIs()) {
    bool const leadsOut =
        uri->GetFragment(element).IsUnset() || (uri->MayContain('(') && IsInPackage(uri->GetString(element)));
    if (uri->HasText() && leadsOut) references.push_back({element, value.GetField(), index});
    ++index;
  }
}

/// Applies a delta in five steps: it finds the elements that the operations refer to, detaches those that are
/// deleted, replaced or moved, attaches new and moved ones, sets values, and loads the other documents to
/// which new values and elements refer.
class Application {
 public:
  Application(Object* target, ORVANEDelta& delta)
      : target_(target),
        delta_(delta),
        newIds_(target, delta, result_),
        placer_(loose_, [this](FieldDescriptor const& field, String const& text) {
          return newIds_.Translate(field, text);
        }) {}

  Result Run(Configuration* options) {
    if (target_->GetOwner()) result_.AddError(kFailure, "Delta must not reference other documents");
    FindAll();
    try {
      TakeOut();
      PutIn();
    } catch (...) {  // memory has run out
      formerPlaces_.ReturnAll();
      throw;
    }
    auto const losses = DropLostReferences(
        target_->GetRoot(), operations_.deleted, new_, [this, followsIds = FollowsIds()](Object* deleted) {
          return followsIds || operations_.replaced.contains(deleted->GetRoot());
        });
    SetValues();
    for (AttributeWithLoss const& attribute : losses) WarnOfLoss(attribute);
    FollowReferences(options);
    return std::move(result_);
  }

 private:
  void FindAll() {
    ReferenceReader references(target_, delta_);
    operations_ = FindOperations(target_, delta_, references, result_);
    std::erase_if(operations_.modifications, [&](Operations::Modification const& modification) {
      orvane60::eDeltaModifyOpType const op = modification.modify->GetOp();
      bool const isAdded = op == orvane60::eDeltaModifyOpTypeAdd;
      bool const isSet = isAdded || op == orvane60::eDeltaModifyOpTypeReplace;
      bool const isId = isSet && modification.modify->GetAttributeName() == u"id";
      if (isId) newIds_.Give(*modification.element, modification.modify->GetValues(), isAdded);
      return isId;
    });
    for (Arrival const& arrival : operations_.arrivals) {
      if (arrival.replaced) newIds_.Inherit(arrival.element, arrival.replaced->GetId());
    }
    newIds_.SettleAll(references, [&](Object* element) { return operations_.CanStay(element); });
    for (Operations::Modification const& modification : operations_.modifications) {
      newIds_.FindTargets(*modification.element, *modification.modify, references);
    }
  }

  void TakeOut() {
    ForgetSavedCopies(&delta_);
    // In reverse: inner elements mostly come last, and detaching them first keeps the outer trees small.
    for (auto arrival = operations_.arrivals.rbegin(); arrival != operations_.arrivals.rend(); ++arrival) {
      if (arrival->replaced) formerPlaces_.TakeOut(arrival->replaced);
      arrival->isNew ? loose_.TakeOut(arrival->element) : formerPlaces_.TakeOut(arrival->element);
    }
    for (Object* element : operations_.deleted) formerPlaces_.TakeOut(element);
  }

  void PutIn() {
    for (bool const isNew : {true, false}) {  // a moved element can have a new owner
      for (Arrival const& arrival : operations_.arrivals) {
        if (arrival.isNew == isNew) PutIn(arrival);
      }
    }
    for (Arrival const& arrival : operations_.arrivals) {
      if (arrival.replaced && !placer_.GetPlaced(arrival.element)->GetOwner()) Keep(arrival.replaced);
    }
    for (Object* element : operations_.deleted) formerPlaces_.TakeOut(element);  // some were moved as well
    ReturnLost();
    SeparateIds();
    newIds_.ReportLost();
  }

  void PutIn(Arrival const& arrival) {
    Object* element = placer_.GetPlaced(arrival.element);
    formerPlaces_.TakeOut(element);  // it is attached already if two operations move it
    newIds_.HandOver(element);
    Object* const owner = arrival.owner ? placer_.GetPlaced(arrival.owner) : nullptr;
    if (!owner) {
      ReportLost();
    } else if (arrival.isNew) {
      Object* const placed = placer_.Place(element, arrival.name, owner, result_);
      if (placed && !operations_.deleted.empty())
        ForEachInTree(placed, [&](Object* each) { new_.insert(each); });
    } else {
      placer_.Move(element, arrival.name, owner, result_);
    }
    element = placer_.GetPlaced(element);
    if (!element->GetOwner() && formerPlaces_.Has(element)) PutBack(element);
  }

  /// Returns an element to its former place. Owners there that were to be deleted stay, too.
  void PutBack(Object* element) {
    formerPlaces_.Return(element, result_);
    for (Object* top = element->GetRoot(); operations_.deleted.contains(top); top = element->GetRoot()) {
      Keep(top);
      kept_.push_back(top);
    }
  }

  void ReportLost() { result_.AddError(kFailure, "The new owner isn't in the target."); }

  void Keep(Object* deleted) {
    operations_.deleted.erase(deleted);
    if (!deleted->GetOwner()) formerPlaces_.Return(deleted, result_);
  }

  /// Returns elements that were moved to an owner that is deleted, or isn't in the target itself. This can
  /// detach new elements and return others, so it goes on until nothing changes.
  void ReturnLost() {
    for (bool isDone = false; !isDone;) {
      isDone = true;
      for (Arrival const& arrival : operations_.arrivals) {
        Object* const element = placer_.GetPlaced(arrival.element);
        bool const goes = arrival.isNew && operations_.deleted.contains(element->GetRoot());
        if (goes || !IsLost(element) || !formerPlaces_.Has(element)) continue;
        ReportLost();
        PutBack(element);
        isDone = false;
      }
    }
    for (Arrival const& arrival : operations_.arrivals) {
      if (IsLost(placer_.GetPlaced(arrival.element))) ReportLost();
    }
  }

  /// Whether an element has an owner, but not in the target.
  bool IsLost(Object const* element) const {
    return element->GetOwner() && element->GetRoot() != target_->GetRoot();
  }

  /// Gives other ids to new elements that have the id of an element that was to be deleted, but stays.
  void SeparateIds() {
    if (kept_.empty()) return;
    IdTable taken;
    for (Object* top : kept_) {
      ForEachInTree(top, [&](Object* element) {
        if (!new_.contains(element)) EnterId(element, taken);
      });
    }
    VectorOf<Object*> added;
    ForEachInTree(target_->GetRoot(), [&](Object* element) {
      if (new_.contains(element)) added.push_back(element);
    });
    newIds_.ReplaceTaken(added, taken);
  }

  /// Whether references to a deleted element lead to a new one that has its id. A delta with labels sets
  /// these references itself, since ids can be equal by chance. Only deltas of the library's first versions
  /// rely on the ids: their `ExternalReference`s have ids like "id1".
  bool FollowsIds() const {
    Array<orvane60::ExternalReference*> externals;
    delta_.GetExternalReferences(externals);
    return std::ranges::all_of(
        externals, [](Object* external) { return ObjectAccessGuard(external)->GetStoredId().IsNumber(); });
  }

  void SetValues() {
    for (Operations::Modification& modification : operations_.modifications) {
      Object& element = *placer_.GetPlaced(modification.element);
      for (Object*& target : modification.valueTargets) target = placer_.GetPlaced(target);
      if (modification.modify->GetOp() == orvane60::eDeltaModifyOpTypeModifyUserData) {
        MergeUserData(element, *modification.modify, loose_, result_);
      } else {
        SetValue(element, *modification.modify, modification.valueTargets, newIds_.GetChanges(), result_);
      }
    }
  }

  /// Warns that an attribute has lost its only target, or a path one of its instances: the receiver may have
  /// added this reference.
  void WarnOfLoss(AttributeWithLoss const& attribute) {
    ObjectAccessGuard const owner(attribute.owner);
    bool const isEmptied = attribute.left.IsEmpty();
    String text;
    GetValue(*owner, attribute.field, text);
    bool const isSetAgain = isEmptied ? owner->FindValue(attribute.field)->IsSet() : text != attribute.left;
    if (isSetAgain || owner->GetRoot() != target_->GetRoot()) return;
    String const rest = isEmptied ? String(" is gone") : " is only \"" + text + "\" now";
    result_.AddError(
        kUnresolvedReference, ErrorSeverity::Warning,
        NameAttribute(*owner, attribute.field) + rest + ": the delta deletes \"" + attribute.lost + "\".");
  }

  /// Resolves references as a load does, so that they stay right when the target is saved in another folder.
  void FollowReferences(Configuration* options) {
    ReferenceList references;
    SetOf<std::pair<Object*, FieldDescriptor*>> known;  // several operations may change one list
    for (Operations::Modification const& modification : operations_.modifications) {
      Object* const element = placer_.GetPlaced(modification.element);
      if (element->GetRoot() != target_->GetRoot()) continue;
      ObjectAccessGuard const store(element);
      FieldDescriptor* const field = FindField(*store, modification.modify->GetAttributeName(), kAttributes);
      FieldData const* const value = field ? store->FindValue(field) : nullptr;
      if (value && known.emplace(element, field).second) AddReferencesOut(element, *value, references);
    }
    for (Arrival const& arrival : operations_.arrivals) {
      Object* const top = placer_.GetPlaced(arrival.element);
      if (!arrival.isNew || top->GetRoot() != target_->GetRoot()) continue;
      ForEachInTree(top, [&](Object* element) {
        ObjectAccessGuard const store(element);
        for (FieldData const& value : store->GetValues()) AddReferencesOut(element, value, references);
      });
    }
    ResolveReferences(target_->GetRoot(), std::move(references), options, result_);
  }

  LooseElements loose_;
  Object* target_;
  ORVANEDelta& delta_;
  Result result_;
  NewIds newIds_;
  ElementPlacer placer_;
  FormerPlaces formerPlaces_{loose_};

  Operations operations_;
  VectorOf<Object*> kept_;  // elements that were to be deleted, but stay
  ElementSet new_;          // new elements; filled in only when something is deleted
};

}  // namespace
}  // namespace orvane_api

orvane_api::Result orvane60::ORVANEDelta::Apply(orvane_api::Object* target,
                                                orvane_api::Configuration* options) {
  std::unique_ptr<ORVANEDelta> const consumed(this);
  if (!target || target->GetRoot() == GetRoot()) return {orvane_api::kWrongArgument, "target"};
  SetOwner(nullptr);
  return orvane_api::Application(target, *this).Run(options);
}
