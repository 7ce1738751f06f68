/*
 * Resolves what a delta's operations refer to and sorts it into arrivals, deletions, moves and
 * modifications, which are carried out elsewhere. `Finder::Run` takes adds, deletes, replaces and
 * modifies in this order: replacing and moving ask `IsDeleted`, so the deletions must be known by
 * then. An operation whose element isn't found is left out, and the others go on.
 */
#include "orvane/delta/internal/operations.h"

#include <algorithm>

#include "orvane/core/internal/codes.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/reference_values.h"

namespace orvane_api {

using orvane60::DeltaModify;
using orvane60::ORVANEDelta;

// An element goes with any deleted owner above it, hence the climb.
bool Operations::IsDeleted(Object* element) const {
  while (element && !deleted.contains(element)) element = element->GetOwner();
  return element != nullptr;
}

// The climb ends with false at a deleted element that isn't replaced, and with true at a moved one
// or the root. If `b` lies in a deleted `a`, it can stay when it is moved, and otherwise not.
bool Operations::CanStay(Object* element) const {
  while (element && (!deleted.contains(element) || replaced.contains(element))) {
    if (moved.contains(element) || !element->GetOwner()) return true;
    element = element->GetOwner();
  }
  return false;
}

namespace {

class Finder {
 public:
  Finder(Object* target, ORVANEDelta& delta, ReferenceReader& references, Result& result)
      : target_(target), delta_(delta), references_(references), result_(result) {}

  Operations Run() {
    for (orvane60::DeltaAdd* add : Get(&ORVANEDelta::GetAdds)) FindAdded(*add);
    for (orvane60::DeltaDelete* deletion : Get(&ORVANEDelta::GetDeletes)) {
      for (Object* element : Find(*deletion, "targetRefs", ReferenceReader::kRemoval)) {
        if (CheckRemovable(element)) found_.deleted.insert(element);
      }
    }
    for (orvane60::DeltaReplace* replace : Get(&ORVANEDelta::GetReplaces)) FindReplaced(*replace);
    for (DeltaModify* modify : Get(&ORVANEDelta::GetModifies)) FindModified(*modify);
    return std::move(found_);
  }

 private:
  template <class Operation>
  Array<Operation*> Get(void (ORVANEDelta::*get)(Array<Operation*>&) const) const {
    Array<Operation*> operations;
    (delta_.*get)(operations);
    return operations;
  }

  VectorOf<Object*> Find(Object& operation, char const* field, ReferenceReader::Use use) {
    Array<Reference> references;
    GetValue(*ObjectAccessGuard(&operation), String(field), references);
    VectorOf<Object*> found;
    // References without an element leave no gap, so positions in the result can differ from those
    // in the field.
    for (Reference const& reference : references) {
      if (Object* const element = references_.Find(reference, use, result_)) found.push_back(element);
    }
    return found;
  }

  Object* FindOne(Object& operation, char const* field, ReferenceReader::Use use = ReferenceReader::kChange) {
    VectorOf<Object*> const found = Find(operation, field, use);
    return found.empty() ? nullptr : found[0];
  }

  void FindAdded(orvane60::DeltaAdd& add) {
    Object* owner = target_;
    if (add.HasParentURI()) {
      owner = FindOne(add, "parentRef");
    } else if (add.HasSiblingURI()) {
      Object* const sibling = FindOne(add, "siblingRef");
      owner = sibling ? sibling->GetOwner() : nullptr;
      if (sibling && !owner) result_.AddError(kFailure, "Sibling has no parent");
    }
    if (!owner) return;
    // A sibling that this Add itself carries leads here, since its owner is the Add.
    if (owner == &add) return result_.AddError(kFailure, "invalid Add operation");
    Array<Object*> carried;
    add.GetElements(carried);
    for (Object* element : carried)
      found_.arrivals.push_back({element, owner, element->GetElementName(), true});
  }

  void FindReplaced(orvane60::DeltaReplace& replace) {
    Object* const element = FindOne(replace, "targetRef", ReferenceReader::kRemoval);
    if (!element) return;
    // This also refuses a second Replace of the same element, since the first put it into
    // `deleted`.
    if (found_.IsDeleted(element))
      return result_.AddError(kFailure, "Cannot replace an element being deleted");
    if (!CheckRemovable(element)) return;
    found_.deleted.insert(element);
    Array<Object*> carried;
    replace.GetElements(carried);
    // A Replace that carries nothing is a plain deletion.
    if (carried.GetSize() == 0) return;
    // Not null for an element of the target's tree, since `CheckRemovable` has refused the root.
    Object* const owner = element->GetOwner();
    String const name = carried[0]->GetElementName();
    // If the owner's class has no field for the new name, the new element takes the name of the
    // old one.
    bool const isKnown = owner->GetClassDescriptor()->IsField(name, kElements);
    found_.arrivals.push_back({carried[0], owner, isKnown ? name : element->GetElementName(), true, element});
    found_.replaced.insert(element);
  }

  void FindModified(DeltaModify& modify) {
    Object* const element = FindOne(modify, "targetRef");
    if (!element) return;
    VectorOf<Object*> values = Find(modify, "valueRefs", ReferenceReader::kValue);
    if (modify.GetOp() == orvane60::eDeltaModifyOpTypeSetOwner) {
      FindMoved(modify, element, values.empty() ? nullptr : values[0]);
    } else if (ContinuesRemoval(modify, element)) {
      // The first operation stands for all: three Removes in a row from one attribute of an
      // element make one modification, with the targets of all three.
      std::ranges::copy(values, std::back_inserter(found_.modifications.back().valueTargets));
    } else {
      found_.modifications.push_back({&modify, element, std::move(values)});
    }
  }

  void FindMoved(DeltaModify const& modify, Object* element, Object* owner) {
    // Without owner values, the element moves to the target. If an owner is given but not found,
    // the element stays in place, unless it would be deleted there; then it is recorded with a
    // null owner and still counts as moved.
    if (!modify.HasValueURIs()) owner = target_;
    bool const staysInPlace = !owner && !found_.IsDeleted(element);
    if (staysInPlace || !CheckRemovable(element)) return;
    found_.moved.insert(element);
    found_.arrivals.push_back({element, owner, element->GetElementName(), element->GetRoot() == &delta_});
  }

  /// Whether `modify` removes references from the same list as the last operation: then one pass does both.
  bool ContinuesRemoval(DeltaModify const& modify, Object const* element) const {
    if (found_.modifications.empty() || found_.modifications.back().element != element) return false;
    DeltaModify const& last = *found_.modifications.back().modify;
    return modify.GetOp() == orvane60::eDeltaModifyOpTypeRemove && last.GetOp() == modify.GetOp() &&
           last.GetAttributeName() == modify.GetAttributeName();
  }

  /// Whether an element may be deleted or moved: the target and its owners must stay.
  bool CheckRemovable(Object* element) {
    // Climbs from the target, not from the element: if `d` holds `p` and `p` holds the target, all
    // three are refused, but not what lies below or beside the target.
    Object const* lasting = target_;
    while (lasting && lasting != element) lasting = lasting->GetOwner();
    if (lasting) result_.AddError(kFailure, "The target itself must stay.");
    return !lasting;
  }

  Object* target_;
  ORVANEDelta& delta_;
  ReferenceReader& references_;
  Result& result_;
  Operations found_;
};

}  // namespace

// Errors go to `result`, and the operations that were found are returned all the same.
Operations FindOperations(Object* target, ORVANEDelta& delta, ReferenceReader& references, Result& result) {
  return Finder(target, delta, references, result).Run();
}

}  // namespace orvane_api
