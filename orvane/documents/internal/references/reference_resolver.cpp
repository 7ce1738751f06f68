#include "orvane/documents/internal/references/reference_resolver.h"

#include <algorithm>

#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/documents/internal/references/document_registry.h"
#include "orvane/documents/internal/references/document_uses.h"
#include "orvane/documents/internal/references/owner_format.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/documents/uri_resolver.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/target_format.h"

namespace orvane_api {
namespace {

Object* FindInFile(StoredId id, Object* ownDocument, Array<Object*> const& documents) {
  if (Object* own = ObjectAccessGuard(ownDocument)->ResolveId(id)) return own;
  for (Object* document : documents) {
    Object* found = document != ownDocument ? ObjectAccessGuard(document)->ResolveId(id) : nullptr;
    if (found) return found;
  }
  return nullptr;
}

bool AreObjects(Array<Handle> const& documents) {
  return std::ranges::all_of(documents, [](Handle const& document) { return document.IsObject() != 0; });
}

/// Has the adapter for the documents find an element in them.
Array<Handle> FindElement(Pointer const& place, LocateRequest const& request, Result& result) {
  AdapterRef const chain(place, nullptr, request.options);
  if (chain.IsValid()) return Locate(*chain.GetAdapter(), request, result);
  result.Merge(chain.GetResult());
  return Array<Handle>();
}

/// Whether `last` is a mere backup: the document was saved as `original`, then unchanged to another folder.
bool IsBackedUp(SavedCopies const& copies, SavedCopy const& original, SavedCopy const& last) {
  bool const wasSaved = original.time != original.firstTime && copies.IsSameSince(original);
  return wasSaved && original.IsThere() &&
         GetPlacePointer(original).GetBasePath() != GetPlacePointer(last).GetBasePath();
}

/// The text by which a target is looked for. For a deleted target it names the file in which the target's
/// document lay last, as a save would. It is the reference's own text if that file is gone, for example
/// renamed by hand, or a mere backup. For a schema it names the file from the document's present home.
String GetSearchText(ExternalRep const& value, Object* owner) {
  String text = value.GetString(owner);
  Pointer const schema = owner ? FindSchema(owner) : Pointer();
  if (schema.IsValid() && Pointer(text).IsRelative()) {
    return GetRelativeText(schema, GetHomePointer(ObjectAccessGuard(owner)->GetRoot()));
  }
  SavedCopies const* const copies = owner ? value.GetLastCopies(owner) : nullptr;
  SavedCopy const* const last = copies ? copies->FindLast([](auto&) { return true; }) : nullptr;
  if (!last || !last->IsThere() || !IsNative(GetPlacePointer(*last))) return text;
  SavedCopy const* const named =
      copies->Find(GetReferredFile(text, GetHomePointer(ObjectAccessGuard(owner)->GetRoot())));
  if (named && IsBackedUp(*copies, *named, *last)) return text;
  StoredId const id = value.GetLastId(*last);
  String const locator = id.IsEmpty() ? Pointer(text).GetLocatorString() : id.ToString();
  return AddLocator(GetPlacePointer(*last), locator).GetString();
}

void WarnOfMissingFormat(Object* owner, FieldDescriptor* field, String const& text, Result& result) {
  String message = "Unable to determine URI format of <";
  if (owner) message += owner->GetElementName();
  message += " ";
  if (field) message += field->GetName();
  message += "=\"" + text + "\">";
  result.AddError(kUnknownName, ErrorSeverity::Warning, message);
}

}  // namespace

ReferencesMode GetReferencesMode(Configuration const* options) {
  String const mode = GetOption(options, "adapters/ORVANE/references");
  if (mode == "off") return ReferencesMode::kOff;
  return mode == "translate" ? ReferencesMode::kTranslate : ReferencesMode::kFollow;
}

ReferenceResolver::ReferenceResolver(Configuration* options, URIResolver& resolver)
    : options_(options),
      resolver_(resolver),
      mode_(GetReferencesMode(options)),
      permission_(resolver, options),
      packages_(options) {
  Array<String> pairs;
  GetOption(options, "adapters/substitute").Split(",", pairs);
  for (String const& pair : pairs) {
    Array<String> formats;
    pair.Split("/", formats);
    if (formats.GetSize() == 2) substitutes_.emplace_back(formats[0], formats[1]);
  }
}

ReferenceResolver::~ReferenceResolver() {
  for (Handle const& document : unclaimed_) DestroyUnclaimed(document);
}

// --- The files of a load ---

void ReferenceResolver::ResolveFiles(Result& result) {
  Result total;
  auto finish = [](LoadedFile const& file, Result& errors) {
    if (errors.Ok()) return;
    errors.AddError(kFlawedDocument, ErrorSeverity::Warning,
                    "Errors parsing \"" + file.place.GetString() + "\"");
  };
  // `files_` grows in this loop. The first file counts the errors of all others as its own.
  for (std::size_t i = 0; i < files_.size(); ++i) {
    LoadedFile& file = files_[i];
    ResolveFile(file);
    if (i > 0) finish(file, file.result);
    total.Merge(file.result);
    file.references = ReferenceList();
  }
  if (!files_.empty() && files_.front().documents.GetSize() > 0) finish(files_.front(), total);
  files_.clear();
  result.Merge(total);
}

void ReferenceResolver::ResolveFile(LoadedFile& file) {
  // A delta's references are relative to the document that it changes, and resolved when it is applied.
  bool const isDelta =
      file.documents.GetSize() == 1 && ObjectAccessGuard(file.documents[0])->GetClass()->IsDelta();
  Resolve(file, isDelta ? ReferencesMode::kOff : mode_);
  // To resolve references is no change: the documents are still the same as their files.
  for (Object* document : file.documents) ObjectAccessGuard(document)->SetUnsaved(false);
}

void ReferenceResolver::Resolve(LoadedFile& file, ReferencesMode mode) {
  Referrer referrer{.place = file.place, .chain = {}, .destinations = {}};
  bool const isSingle = file.documents.GetSize() == 1;
  for (ReferenceData const& reference : file.references) {
    ReferenceData::Value const value = reference.FindValue();
    if (!value || !value->HasText() || value->IsResolved()) continue;
    Object* own = isSingle ? file.documents[0] : ObjectAccessGuard(reference.owner)->GetRoot();
    if (ResolveWithinFile(*value, own, file.documents)) continue;
    ResolveOutside(*value, {reference.owner, reference.field}, referrer, mode, file.result);
  }
}

// --- References within a file ---

bool ReferenceResolver::ResolveWithinFile(ExternalRep& value, Object* ownDocument,
                                          Array<Object*> const& documents) {
  if (value.IsLost(ownDocument)) return true;
  StoredId const id = value.GetFragment(ownDocument);
  if (id.IsUnset()) return false;
  Object* target = FindInFile(id, ownDocument, documents);
  if (!target && !id.IsNumber() && !IsPlainId(id.ToString().View())) {
    Pointer const pointer(value.GetString(ownDocument));
    if (!IsLocalPointer(pointer)) return false;
    target = FindInFile(*OwnId(GetIdOfLocator(pointer.GetLocatorString())), ownDocument, documents);
  }
  if (target) value.SetTarget(target);
  return true;
}

// --- References to other documents ---

void ReferenceResolver::Resolve(ExternalRep& value, Object* owner, FieldDescriptor* field,
                                ReferencesMode mode, Result& result) {
  Referrer referrer;
  if (owner) referrer.place = GetHomePointer(ObjectAccessGuard(owner)->GetRoot());
  ResolveOutside(value, {owner, field}, referrer, mode, result);
}

void ReferenceResolver::ResolveOutside(ExternalRep& value, ReferenceSite site, Referrer& referrer,
                                       ReferencesMode mode, Result& result) {
  if (mode == ReferencesMode::kOff) return;
  Object* related = nullptr;
  String const text = GetSearchText(value, site.owner);
  String const formatOfOwner = FindOwnerFormat(site, text, &related);
  if (!formatOfOwner.IsEmpty()) value.SetFormat(formatOfOwner);
  ReferenceAddress const address(text, formatOfOwner);
  auto getPointer = [&] { return AddLocator(address.MakePointer(), address.locator); };
  if (!permission_.IsGiven(URIResolver::kMayResolve, site, getPointer, result)) return;

  // The element around a locator may have loaded the file already.
  ObjectAccessGuard file(related);
  ExternalRep* const answer = related ? GetExternalReference(*file) : nullptr;
  if (answer && address.document.IsEmpty() && !address.format.IsEmpty() &&
      GetTargetFormat(*answer) == address.format) {
    Array<Handle> documents;
    answer->GetHandles(documents);
    return SetTargets(value, site, documents, address.MakePointer(), address.locator, result);
  }

  Destination& destination = referrer.destinations[address];
  if (destination.state == Destination::kUnknown) {
    destination.state = FindPlace(value, site, getPointer(), referrer, destination.place, result);
  }
  if (destination.state == Destination::kWithoutFormat) {
    return WarnOfMissingFormat(site.owner, site.field, text, result);
  }
  if (destination.state == Destination::kUnreachable) return;

  auto getPlace = [&] { return AddLocator(destination.place, address.locator); };
  if (mode == ReferencesMode::kTranslate) {
    return value.StoreText(EscapeLocator(GetReferenceText(site, MakeAbsolute(getPlace()))).View());
  }
  if (!permission_.MayOpen(referrer.place, site, getPlace, result)) {
    // The library's own rules depend on the place alone, so the answer holds for all references to it.
    if (!permission_.HasCallersResolver()) destination.state = Destination::kUnreachable;
    return;
  }
  if (destination.state == Destination::kPlaced) LoadDocuments(destination, site, result);
  SetTargets(value, site, destination.documents, destination.place, address.locator, result);
}

/// Finds the place of a destination, and whether the referrer can refer to it.
ReferenceResolver::Destination::State ReferenceResolver::FindPlace(ExternalRep& value, ReferenceSite site,
                                                                   Pointer pointer, Referrer& referrer,
                                                                   Pointer& place, Result& result) {
  if (!pointer.IsValid()) return Destination::kUnreachable;
  if (IsStreamLocator(referrer.place)) {
    result.AddError(kUnresolvedReference, ErrorSeverity::Warning,
                    "External references are not supported for loading from a String.");
    return Destination::kUnreachable;
  }

  String format = value.GetFormat();
  if (pointer.GetFormat().IsEmpty()) {
    if (format.IsEmpty() && !PluginRegistry::FindFormat(GetExtension(pointer), format)) {
      return Destination::kWithoutFormat;
    }
    pointer.EnsureFormat(format);
  }
  SubstituteFormats(pointer);
  if (site.owner && IsStreamLocator(pointer)) {
    result.AddError(kDocumentFailure, "A document can't refer to a stream in memory: " + pointer.GetString());
    return Destination::kUnreachable;
  }

  AdapterRef const chain(pointer, GetTransport(referrer), options_);
  if (!chain.IsValid()) {
    result.Merge(chain.GetResult());
    return Destination::kUnreachable;
  }
  chain->ConstructPointer(place);
  return Destination::kPlaced;
}

void ReferenceResolver::LoadDocuments(Destination& destination, ReferenceSite site, Result& result) {
  destination.state = Destination::kLoaded;
  Array<Handle>& documents = destination.documents;
  bool const isKnown = resolver_.FindObjects(destination.place, documents);
  if (isKnown) {
    AddDocumentsOfSameFile(documents);
  } else {
    AdapterRef chain(GetPlaceWithin(destination.place), packages_.Find(destination.place), options_);
    if (!chain.IsValid()) return result.Merge(chain.GetResult());
    AdapterRecord& record = AdapterRecord::Of(*chain.GetAdapter());
    record.currentDocument = site.owner;
    record.references = this;
    PluginProcessData data(ORVANE_OP_ADAPTER_LOAD);
    data.Set(kResultKey, &result);
    data.Set(kConfigurationKey, options_);
    data.Set(kDocumentsKey, &documents);
    data.Set(kResolverKey, &resolver_);
    Send(*chain.GetAdapter(), data);
    for (Handle const& document : documents) {
      resolver_.RegisterObject(document, destination.place);
      Object* const root = document.GetObject() ? document.GetObject()->GetRoot() : nullptr;
      // A caller's adapter doesn't tell the documents their place.
      if (root && GetHomeLocator(root).IsEmpty()) {
        RecordSavedCopy(root, destination.place, resolver_, SavedCopies::Choice::kByLoad);
      }
    }
    if (!site.owner) unclaimed_ = documents;
  }

  for (Handle const& document : documents) {
    Object* object = site.owner ? document.GetObject() : nullptr;
    if (!object || object == ObjectAccessGuard(site.owner)->GetRoot()) continue;
    HoldTarget(site.owner, object, !isKnown);
    // A save finds the documents that may have changed, and their files, by these neighbours.
    SavedCopy* const own = GetHome(site.owner->GetRoot());
    SavedCopy const* const other = GetHome(object->GetRoot());
    if (own) own->AddNeighbour(object, other ? other->file : GetRealFile(destination.place));
  }
}

void ReferenceResolver::SetTargets(ExternalRep& value, ReferenceSite site, Array<Handle> const& documents,
                                   Pointer const& place, String const& locator, Result& result) {
  if (documents.GetSize() == 0) return;
  bool const areObjects = AreObjects(documents);
  Array<Handle> targets;
  if (locator.IsEmpty()) {
    targets = documents;
  } else if (!areObjects) {
    Array<Handle> handles = documents;
    targets = FindElement(
        place, {.handles = handles, .locator = locator, .options = options_, .resolver = &resolver_}, result);
  } else {
    OwnId const id(GetIdOfLocator(locator));
    for (int i = 0; i < documents.GetSize() && !value.IsResolved(); ++i) {
      if (Object* target = ObjectAccessGuard(documents[i].GetObject())->ResolveId(*id))
        value.SetTarget(target);
    }
  }
  if (targets.GetSize() > 0) value.SetHandles(targets);
  if (!value.IsResolved()) {
    result.AddError(kUnresolvedReference, ErrorSeverity::Warning, "Locator failed: " + locator);
  } else if (site.owner && (!areObjects || documents.GetSize() > 1)) {
    AddUses(documents);
  }
}

Adapter* ReferenceResolver::GetTransport(Referrer& referrer) const {
  if (referrer.place.GetAbsolutePath().IsEmpty()) return nullptr;
  if (!referrer.chain) {
    // As a plain path: in a URL, a "?" in a neighbour's name would start a query. A caller's
    // resolver gets the place that it knows.
    Pointer const place = permission_.HasCallersResolver() ? referrer.place : MakeAbsolute(referrer.place);
    referrer.chain.emplace(place, nullptr, options_);
  }
  return referrer.chain->IsValid() ? referrer.chain->GetAdapter()->GetPrevious() : nullptr;
}

void ReferenceResolver::SubstituteFormats(Pointer& pointer) const {
  for (auto const& [from, to] : substitutes_) {
    for (int i = 0; i < pointer.GetAdapterCount(); ++i) {
      if (pointer.GetAdapterType(i) == from) pointer.SetAdapterType(i, to);
    }
  }
}

}  // namespace orvane_api
