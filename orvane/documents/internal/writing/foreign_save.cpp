/*
 * Saves data of other formats that a document refers to, through the adapter for its format, and
 * gives the resulting place to the ReferenceTexts as the reference's new target. SaveTargets goes
 * through the exits that the survey has found and leaves those without a document to SaveTarget,
 * which writes only when FindPlace knows no place yet. The places of data saved here are kept in
 * places_, so that a second reference to the same data leads to the same file.
 */
#include "orvane/documents/internal/writing/foreign_save.h"

#include <algorithm>

#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/documents/internal/writing/document_name.h"
#include "orvane/documents/internal/writing/waiting_files.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/values/target_format.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

/// Whether an element refers to a whole file: then no locator follows the file's name.
bool IsWholeDocument(Object* owner, Array<Handle> const& targets, Array<Handle> const& documents) {
  String const& name = owner->GetClassName();
  if (!(name == "Representation" || name == "CompoundRep")) return false;
  // Each target must itself be one of the documents, and no document may be left over: with two
  // documents and one target, the file would hold more than the element refers to.
  return targets.GetSize() == documents.GetSize() &&
         std::ranges::all_of(targets, [&](Handle const& target) { return documents.Lookup(target) >= 0; });
}

// The adapter reports into a result of its own, so that errors already in `result` from earlier
// steps don't make this save look failed.
bool Save(Adapter& adapter, Array<Handle> documents, Configuration* options, Result& result) {
  Result saved;
  PluginProcessData data(ORVANE_OP_ADAPTER_SAVE);
  data.Set(kResultKey, &saved);
  data.Set(kConfigurationKey, options);
  data.Set(kDocumentsKey, &documents);
  Send(adapter, data);
  result.Merge(saved);
  return saved.Ok();
}

}  // namespace

void ForeignSave::SaveTargets(SavePlan::Document& document, Result& result) {
  for (TreeSurvey::Exit const& exit : document.survey.exits) {
    bool const isSchema = ObjectAccessGuard(exit.reference.owner)->GetClass()->HoldsSchemas();
    if (!exit.document && !isSchema) SaveTarget(document, exit.reference, result);
  }
}

void ForeignSave::SaveTarget(SavePlan::Document& document, ReferenceData const& reference, Result& result) {
  ReferenceSite const site{reference.owner, reference.field};
  ReferenceData::Value const value = reference.FindValue();
  String const format = GetTargetFormat(*value);
  Pointer pointer(value->GetString(reference.owner));
  pointer.EnsureFormat(format);
  // An early return from here on leaves the reference's text as it was, since SetPlace comes last.
  if (!permission_.IsGiven(
          URIResolver::kMayResolve, site, [&] { return pointer; }, result))
    return;
  AdapterRef adapter(format, transport_);
  result.Merge(adapter.GetResult());
  if (!adapter.IsValid()) {
    return result.AddError(kFailure, "Invalid #Pointer: \"" + pointer.GetString() + "\"");
  }

  Array<Handle> targets;
  value->GetHandles(targets);
  Array<Handle> const documents =
      Locate(*adapter.GetAdapter(), {.handles = targets, .options = options_}, result);
  if (documents.GetSize() == 0) return;
  Pointer place = FindPlace(documents[0]);
  bool needsLocator = true;
  if (!place.IsValid()) {
    needsLocator = !IsWholeDocument(site.owner, targets, documents);
    NameSource const source{.reference = pointer,
                            .needsLocator = needsLocator,
                            .place = Pointer(),
                            .ownersPlace = document.place,
                            .ownersId = site.owner->GetId()};
    // Data that an earlier save has written to a file goes there again.
    Pointer const owner = plan_.Follow(GetOwnPlace(document.root));
    String const former = GetReferredFile(value->GetString(reference.owner), owner);
    String const name = MakeDocumentName(source);
    // The former file is tried first, and Choose picks a name only if that fails. A file that is
    // used again doesn't count as new, which WaitingFiles has to know.
    bool const isBack = plan_.GetPlaces().ReserveFormer(*adapter.GetAdapter(), name, former);
    bool const isNew = !isBack && plan_.GetPlaces().Choose(*adapter.GetAdapter(), name).isNew;
    adapter->ConstructPointer(place);
    auto const getPlace = [&] { return place; };
    bool const maySave = permission_.IsGiven(URIResolver::kMayLoad, site, getPlace, result);
    WaitingFiles const waiting(transport_, files_, isNew);
    // If this fails, the reference keeps naming the file from which the data was read.
    if (maySave && !Save(*adapter.GetAdapter(), documents, options_, result)) return;
    adapter->ConstructPointer(place);
    for (Handle const& saved : documents) places_[saved] = place;
  }
  // Set after places_ has its copies: they stay without this locator, and the next reference to
  // the same data can bring its own.
  if (needsLocator) place.SetLocatorString(pointer.GetLocatorString());
  texts_.SetPlace(reference, MakeAbsolute(place));
}

/// An invalid pointer when the data has no known place.
Pointer ForeignSave::FindPlace(Handle const& document) const {
  // Asked before the resolver, which doesn't hear of these places until Register.
  auto const saved = places_.find(document);
  if (saved != places_.end()) return saved->second;
  Pointer known;
  return resolver_.FindPointer(document, known) ? known : Pointer();
}

// Comes after the files are in place: a try that is given up must not leave the resolver with
// places where nothing was written.
void ForeignSave::Register() {
  for (auto const& [document, place] : places_) resolver_.RegisterObject(document, place);
}

}  // namespace orvane_api
