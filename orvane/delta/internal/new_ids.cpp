/*
 * Decides the ids of the elements that a delta brings in, and records in `changes_` what each
 * replaced id becomes. `SettleAll` settles the ids first, then resolves external references, and
 * only then rewrites references, because one can come before the element that it means. Inherited
 * ids must be registered before that, and `HandOver` sets them later. `Translate` applies the same
 * changes to single texts and notes the ids that `ReportLost` checks at the end.
 */
#include "orvane/delta/internal/new_ids.h"

#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/reading/run_time_classes.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

/// The class of an element that nobody described may not have an id field yet.
void SetId(Object& element, String const& id) {
  ClassDescriptorImpl& elementClass = *ObjectAccessGuard(&element)->GetClass();
  if (elementClass.IsGeneric()) UseAttributeField(elementClass, u"id", nullptr);
  element.SetId(id);
}

}  // namespace

// An added element's own id wins, and references to `id` are redirected to it. Otherwise the
// element takes `id` if neither target nor delta has it. If one does, an element without an id
// gets a fresh one and references follow, while one with an id keeps it and an error is reported.
void NewIds::Give(Object& element, String const& id, bool isAdded) {
  String const own = element.GetId();
  if (own == id) return;
  if (isAdded && !own.IsEmpty()) return changes_.Add(id, own);
  bool const isTaken = target_->ResolveId(id) || delta_.ResolveId(id);
  if (isTaken && !own.IsEmpty()) return result_.AddError(kFailure, "failed to set id");
  String const given = isTaken ? freeIds_.Take() : id;
  if (isTaken) changes_.Add(id, given);
  SetId(element, given);
}

template <class Function>
void NewIds::ForEachNew(Function function) {
  TreeWalker operations;
  operations.Enter(&delta_);
  while (Object* operation = operations.Next()) {
    if (!operation->IsSubClass(orvane60::orvaneClassDeltaOperation)) continue;
    TreeWalker walker;
    walker.Enter(operation);
    while (Object* element = walker.Next()) {
      function(element);
      walker.Enter(element);
    }
  }
}

void NewIds::SettleAll(ReferenceReader& references, std::function<bool(Object*)> const& stays) {
  ForEachNew([&](Object* element) { Settle(element, stays); });
  if (delta_.NumberOfExternalReferences() > 0) {
    ForEachNew([&](Object* element) { FindExternalReferences(element, references); });
  }
  ForEachNew([&](Object* element) {
    changes_.Apply(element);
    WarnOfMissing(element);
  });
}

/// Others may have deleted elements that the delta refers to.
void NewIds::WarnOfMissing(Object* element) {
  ObjectAccessGuard const store(element);
  for (FieldData const& value : store->GetValues()) {
    WarnOfMissingTargets(*store, value, target_, result_);
  }
}

void NewIds::Settle(Object* element, std::function<bool(Object*)> const& stays) {
  String const id = element->GetId();
  if (id.IsEmpty()) return;
  bool const isMeant = delta_.ResolveId(id) == element;  // of several with this id, references mean this one
  auto const heir = heirs_.find(element);
  Object* const known = target_->ResolveId(id);
  // An heir keeps its old id until `HandOver`; just the references are redirected now. Others need
  // a fresh id if references mean another element, or if the holder in the target stays: when `a1`
  // stays there, the new `a1` gets a free id, and references to `a1` follow.
  if (heir != heirs_.end()) {
    if (isMeant) changes_.Add(id, heir->second);
  } else if (!isMeant || (known && stays(known))) {
    String const given = freeIds_.Take();
    if (isMeant) changes_.Add(id, given);
    element->SetId(given);
  }
}

void NewIds::HandOver(Object* element) {
  auto const heir = heirs_.find(element);
  if (heir != heirs_.end()) element->SetId(heir->second);
}

void NewIds::ReplaceTaken(VectorOf<Object*> const& elements, IdTable const& taken) {
  // A table of its own, since `SettleAll` applies `changes_` to new elements already. All ids are
  // replaced before any reference, as references can lead forwards as well as back.
  IdChanges changes;
  for (Object* element : elements) {
    String const id = element->GetId();
    if (!taken.Find(ObjectAccessGuard(element)->GetStoredId())) continue;
    element->SetId(freeIds_.Take());
    changes.Add(id, element->GetId());
  }
  for (Object* element : elements) changes.Apply(element);
  changes_.AddLater(changes);
}

void NewIds::FindExternalReferences(Object* element, ReferenceReader& references) {
  ObjectAccessGuard store(element);
  for (FieldData const& value : store->GetValues()) {
    // A generic class doesn't tell which of its fields are references, so each is searched. Words
    // that name no `ExternalReference` are passed over.
    bool const canRefer = value.GetField()->IsReference() || store->GetClass()->IsGeneric();
    if (!canRefer || !value.IsSet() || value.HoldsElements()) continue;
    String text;
    GetValue(*store, value.GetField(), text);
    FindExternalReferences(text, references);
  }
}

void NewIds::FindExternalReferences(String const& text, ReferenceReader& references) {
  ForEachToken(text.View(), kWhiteSpace, [&](std::u16string_view token) {
    String const id(GetNamedId(token));
    Object* const external = delta_.ResolveId(id);
    if (!external || !external->Is(orvane60::orvaneClassExternalReference)) return;
    Object* const found = references.FindExternal(external, result_);
    changes_.Add(id, found ? UseId(found) : String());
  });
}

void NewIds::FindTargets(Object& element, orvane60::DeltaModify const& modify, ReferenceReader& references) {
  FieldDescriptor const* const field =
      FindField(*ObjectAccessGuard(&element), modify.GetAttributeName(), kAttributes);
  if (field && field->IsReference()) FindExternalReferences(modify.GetValues(), references);
}

String NewIds::UseId(Object* element) {
  // This can change the target: an element that is referred to needs an id.
  if (element->GetId().IsEmpty()) SetId(*element, freeIds_.Take());
  return element->GetId();
}

String NewIds::Translate(FieldDescriptor const& field, String const& text) {
  String const translated = changes_.Translate(text);
  // In id fields each token is an id; elsewhere, only those that start with `#` are noted. Of `#a
  // b.xml#c`, that is just the first.
  bool const isById = field.GetType() == kIdRefField || field.GetType() == kIdRefsField;
  ForEachToken(translated.View(), kWhiteSpace, [&](std::u16string_view token) {
    if (isById || token.starts_with(u'#')) translated_.emplace_back(GetNamedId(token));
  });
  return translated;
}

// The check is separate from `Translate`, so that elements attached in between count as found.
void NewIds::ReportLost() {
  for (String const& id : translated_) {
    if (!target_->ResolveId(id)) result_.AddError(kFailure, "Invalid reference");
  }
}

}  // namespace orvane_api
