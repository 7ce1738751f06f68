#pragma once

#include <functional>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/labels.h"
#include "orvane/delta/internal/reference_repair.h"
#include "orvane/delta/internal/references.h"
#include "orvane/schema60/delta.h"

namespace orvane_api {

/// The ids that new elements have once a delta has brought them into a document: those that it has itself
/// give way, and references follow. What the delta calls an `ExternalReference` goes by the id of its target
/// then.
class NewIds {
 public:
  NewIds(Object* target, orvane60::ORVANEDelta& delta, Result& result)
      : target_(target), delta_(delta), result_(result), freeIds_{target, &delta} {}

  /// Gives an element the id by which other operations refer to it. With `isAdded`, one that has an id keeps
  /// it, and these follow.
  void Give(Object& element, String const& id, bool isAdded);
  /// Says that a new element gets the id of one that it replaces.
  void Inherit(Object* element, String const& id) {
    if (!id.IsEmpty()) heirs_[element] = id;
  }
  /// Settles those of all new elements, while they still lie in the delta. The function tells whether an
  /// element stays in the document, and keeps its id.
  void SettleAll(ReferenceReader& references, std::function<bool(Object* element)> const& stays);
  /// Has a value lead to what the delta's `ExternalReference`s mean, if the attribute is one of references.
  void FindTargets(Object& element, orvane60::DeltaModify const& modify, ReferenceReader& references);

  /// Gives a new element that has left the delta, where others can have it, the id that it inherits.
  void HandOver(Object* element);
  /// Gives other ids to those new elements in the target that have one of these.
  void GiveWay(VectorOf<Object*> const& elements, IdTable const& taken);

  IdChanges const& GetChanges() const { return changes_; }
  /// The text that a field of references has in the document, for an element that is made anew there.
  String Translate(FieldDescriptor const& field, String const& text);

  /// Reports the references of elements made anew that lead nowhere.
  void ReportLost();

 private:
  template <class Function>
  void ForEachNew(Function function);
  void Settle(Object* element, std::function<bool(Object*)> const& stays);
  void FindExternalReferences(Object* element, ReferenceReader& references);
  void FindExternalReferences(String const& text, ReferenceReader& references);
  void WarnOfMissing(Object* element);
  String UseId(Object* element);

  Object* target_;
  orvane60::ORVANEDelta& delta_;
  Result& result_;
  FreeIds freeIds_;
  HashMapOf<Object*, String> heirs_;
  IdChanges changes_;
  VectorOf<String> translated_;
};

}  // namespace orvane_api
