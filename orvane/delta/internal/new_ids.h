#pragma once

#include <functional>

#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/delta/internal/labels.h"
#include "orvane/delta/internal/reference_repair.h"
#include "orvane/delta/internal/references.h"
#include "orvane/schema60/delta.h"

namespace orvane_api {

/// Gives new elements the ids that they have in the target. An id that the target has already is replaced,
/// and references follow. References to an `ExternalReference` of the delta get the id of the element that it
/// means.
class NewIds {
 public:
  NewIds(Object* target, orvane60::ORVANEDelta& delta, Result& result)
      : target_(target), delta_(delta), result_(result), freeIds_{target, &delta} {}

  /// Gives an element the id by which other operations refer to it. With `isAdded`, an element that has an id
  /// keeps it, and the references of these operations change.
  void Give(Object& element, String const& id, bool isAdded);
  /// Lets a new element inherit the id of the element that it replaces.
  void Inherit(Object* element, String const& id) {
    if (!id.IsEmpty()) heirs_[element] = id;
  }
  /// Decides the ids of all new elements, while they still lie in the delta. `stays` tells whether an element
  /// of the target remains there, and keeps its id.
  void SettleAll(ReferenceReader& references, std::function<bool(Object* element)> const& stays);
  /// If `modify` sets references, finds the elements that they mean by `ExternalReference`s of the delta.
  void FindTargets(Object& element, orvane60::DeltaModify const& modify, ReferenceReader& references);

  /// Gives a new element the id that it inherits. Must be called after the element has left the delta, where
  /// others can have this id.
  void HandOver(Object* element);
  /// Gives other ids to those of the new elements in the target whose ids are in `taken`.
  void ReplaceTaken(VectorOf<Object*> const& elements, IdTable const& taken);

  IdChanges const& GetChanges() const { return changes_; }
  /// The text that a reference field has in the document, for an element that is rebuilt there.
  String Translate(FieldDescriptor const& field, String const& text);

  /// Reports the references of rebuilt elements that lead nowhere.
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
