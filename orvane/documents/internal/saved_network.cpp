#include "orvane/documents/internal/saved_network.h"

#include <algorithm>
#include <filesystem>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/document_name.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/native_adapter.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugin_lock.h"
#include "orvane/documents/internal/plugin_registry.h"
#include "orvane/documents/internal/stream_adapter.h"
#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/reference_values.h"
#include "orvane/model/internal/tree_ids.h"

namespace orvane_api {
namespace {

Object* GetRoot(Object* object) { return ObjectAccessGuard(object)->GetRoot(); }

/// Documents are named by their place alone.
bool IsDocument(Object* object) {
  ClassDescriptorImpl* objectClass = ObjectAccessGuard(object)->GetClass();
  return objectClass && objectClass->IsDocumentBase();
}

/// Appends a text that is as it was read or set.
void AppendEscaped(ExternalRep const& value, TextBuffer& out) {
  std::size_t const start = out.size();
  value.AppendText(out);
  std::string_view const text = std::string_view(out).substr(start);
  if (text.find_first_of(" %?#", text.starts_with('#')) == text.npos) return;
  out.resize(start);
  AppendUTF16(EscapeLocator(value.GetString()).View(), out);
}

void AppendLocator(Pointer const& document, String const& locator, TextBuffer& out) {
  AppendUTF16(EscapeLocator(AddLocator(document, locator).GetString()).View(), out);
}

/// The place is as the save was given it, not as the document that is written sees it.
void StorePlace(ExternalRep& value, Pointer const& place) {
  value.StoreText(EscapeLocator(MakeAbsolute(place).GetString()).View());
}

/// Tries the names "bolt", "bolt_0", "bolt_0_1" and so on, until one is free. The adapter keeps it.
template <class IsTaken>
Pointer FindFreePlace(Adapter& adapter, String name, IsTaken isTaken) {
  Pointer place;
  for (int i = 0;; ++i) {
    adapter.SetContext(PluginRegistry::AddExtension(*adapter.GetPluginDescriptor(), name));
    adapter.ConstructPointer(place);
    if (!isTaken(place)) return place;
    name += String::Format("_%d", i);
  }
}

void Locate(Adapter& adapter, Array<Handle>& targets, Array<Handle>& documents, Configuration* options,
            Result& result) {
  PluginProcessData data(ORVANE_OP_ADAPTER_LOCATE);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, options);
  data.Set(kDocumentsKey, &targets);
  data.Set(kTargetsKey, &documents);
  Send(adapter, data);
}

/// Whether an element refers to a whole file: then no locator follows the file's name.
bool IsWholeDocument(Object* owner, Array<Handle> const& targets, Array<Handle> const& documents) {
  String const& name = owner->GetClassName();
  if (!(name == "Representation" || name == "CompoundRep")) return false;
  return targets.GetSize() == documents.GetSize() &&
         std::ranges::all_of(targets, [&](Handle const& target) { return documents.Lookup(target) >= 0; });
}

void SendSave(Adapter& adapter, Array<Handle> documents, Configuration* options, SavedNetwork* network,
              Result& result) {
  PluginProcessData data(ORVANE_OP_ADAPTER_SAVE);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, options);
  data.Set(kDocumentsKey, &documents);
  data.Set(orvane_adapter::kNetworkKey, network);
  Send(adapter, data);
}

}  // namespace

SavedNetwork::SavedNetwork(Adapter* transport, Configuration* options, URIResolver& resolver,
                           ReferencesMode mode)
    : transport_(transport),
      options_(options),
      resolver_(resolver),
      permission_(resolver, options),
      mode_(mode),
      hasWarned_(GetOption(options, "adapters/ORVANE/export/mode").Find("xml_only") >= 0) {}

void SavedNetwork::Begin(Object* document, Pointer const& place) {
  bool const isInMemory = IsStreamLocator(place);
  current_ = document;
  currentPlace_ = isInMemory ? GetPlacePointer(document) : place;
  Document& begun = Add(document, currentPlace_);
  begun.isWaiting = false;
  begun.isWritten = !isInMemory;
  ++begun_;
}

SavedNetwork::Document& SavedNetwork::Add(Object* root, Pointer const& place) {
  Document& document = documents_[root];
  document.place = place;
  if (place.IsValid()) places_[GetRealPlace(place)] = root;
  return document;
}

// --- Texts of references ---

void SavedNetwork::AppendReference(Object* owner, FieldDescriptor* field, ExternalRep& value,
                                   TextBuffer& text, Result& result) {
  ReferenceSite const site{owner, field};
  if (value.GetObject()) return AppendTarget(site, value, text, result);
  Handle first;
  if (!value.GetHandle(0, first)) return AppendEscaped(value, text);

  if (!first.IsObject() && mode_ == ReferencesMode::kFollow) SaveForeignTarget(site, value, result);
  Pointer const pointer(value.GetString());
  Pointer const place = first.IsObject() ? GetPlacePointer(GetRoot(first.GetObject())) : pointer;
  if (!place.IsValid() || place.IsRelative()) return AppendEscaped(value, text);
  Pointer document(GetRelativeText(place, currentPlace_));
  document.EnsureFormat(pointer.GetFormat());  // a locator means nothing without it
  AppendLocator(document, pointer.GetLocatorString(), text);
}

void SavedNetwork::AppendTarget(ReferenceSite site, ExternalRep& value, TextBuffer& text, Result& result) {
  Object* const target = value.GetObject();
  Object* const root = GetRoot(target);
  if (ObjectAccessGuard(target)->NeedsId()) GiveId(target, root);
  Document* const document = FindDocument(root, site, value, result);
  if (!document || !document->place.IsValid()) {
    WarnOfLoss(result);
    return AppendEscaped(value, text);
  }

  std::size_t const start = text.size();
  String const id = IsDocument(target) ? String() : ObjectAccessGuard(target)->GetStoredId().ToString();
  if (id.IsEmpty() || IsPlainId(id.View())) {
    text += GetText(*document);
    if (!id.IsEmpty()) {
      AppendUTF16(("#" + id).View(), text);
    } else if (IsPartReference(*ObjectAccessGuard(site.owner), site.field)) {
      text += "#ORVANE(ORVANE-doc)";
    }
  } else {
    AppendLocator(GetRelativeText(document->place, currentPlace_), id, text);
  }

  if (mode_ != ReferencesMode::kFollow) return;
  TextBuffer former;
  value.AppendText(former);
  std::string_view const written = std::string_view(text).substr(start);
  if (former != written) value.StoreText(String(written.data(), static_cast<int>(written.size())).View());
}

/// No text leads to a document that lies nowhere.
void SavedNetwork::WarnOfLoss(Result& result) {
  if (std::exchange(hasWarned_, true)) return;
  result.AddError(520, ErrorSeverity::Warning, "Object contains an external reference.");
}

TextBuffer const& SavedNetwork::GetText(Document& document) {
  if (document.textHolds != begun_) {
    document.text.clear();
    AppendUTF16(EscapeLocator(GetRelativeText(document.place, currentPlace_)).View(), document.text);
    document.textHolds = begun_;
  }
  return document.text;
}

// --- Places of documents ---

SavedNetwork::Document* SavedNetwork::FindDocument(Object* root, ReferenceSite site, ExternalRep& value,
                                                   Result& result) {
  auto const known = documents_.find(root);
  if (known != documents_.end()) return &known->second;

  Pointer place = FindPlace(root);
  if (place.IsValid() || mode_ != ReferencesMode::kFollow) return &Add(root, place);

  Pointer reference(value.GetString());
  reference.EnsureFormat(kNativeFormat);
  if (!permission_.IsGiven(
          URIResolver::kMayResolve, site, [&] { return reference; }, result))
    return nullptr;
  place = ChoosePlace(root, site.owner, reference);
  Document& document = Add(root, place);
  if (permission_.IsGiven(
          URIResolver::kMayLoad, site, [&] { return place; }, result))
    LetWait(root);
  return &document;
}

Pointer SavedNetwork::FindPlace(Object* root) const {
  Pointer const place = GetPlacePointer(root);
  if (place.IsValid() && IsOverwritten(place)) return Pointer();
  bool const isSame = !ObjectAccessGuard(root)->IsUnsaved();
  if (place.IsValid()) return isSame || mode_ != ReferencesMode::kFollow ? place : Pointer();
  // A caller may have told the resolver where a document will lie.
  Pointer told;
  return resolver_.FindPointer(Handle(root), told) ? told : Pointer();
}

Pointer SavedNetwork::ChoosePlace(Object* root, Object* owner, Pointer const& reference) const {
  NameSource const source{.reference = reference,
                          .needsLocator = true,
                          .place = GetPlacePointer(root),
                          .ownersPlace = currentPlace_,
                          .ownersId = owner->GetId()};
  AdapterRef adapter(kNativeFormat, transport_);
  return FindFreePlace(*adapter.GetAdapter(), MakeDocumentName(source),
                       [&](Pointer const& place) { return IsTaken(place, root); });
}

/// Whether this save puts another document there.
bool SavedNetwork::IsOverwritten(Pointer const& place) const {
  auto const known = places_.find(GetRealPlace(place));
  return known != places_.end() && documents_.at(known->second).isWritten;
}

/// A document may take its own place again; any other must be free.
bool SavedNetwork::IsTaken(Pointer const& place, Object* root) const {
  String const real = GetRealPlace(place);
  if (places_.count(real) != 0) return true;
  if (GetRealPlace(GetPlacePointer(root)) == real) return false;
  Array<Handle> others;
  std::error_code ignored;
  return resolver_.FindObjects(place, others) ||
         std::filesystem::exists(ToUtf8(GetFilePath(place).View()), ignored);
}

// --- Saving ---

/// Without an id nothing finds the element, so its document has to be written with it.
void SavedNetwork::GiveId(Object* target, Object* root) {
  GenerateId(target, root);
  if (documents_.count(root) != 0) LetWait(root);
}

void SavedNetwork::LetWait(Object* root) {
  Document& document = documents_[root];
  if (mode_ != ReferencesMode::kFollow || std::exchange(document.isWaiting, true)) return;
  document.isWritten = true;
  waiting_.push_back(root);
}

void SavedNetwork::SaveOthers(Result& result) {
  // Each may lead to further ones.
  while (!waiting_.empty()) {
    Object* const document = waiting_.back();
    waiting_.pop_back();
    Handle const handle(document);
    AdapterRef adapter(documents_[document].place, nullptr, options_);
    result.Merge(adapter.GetResult());
    if (adapter.IsValid()) SendSave(*adapter.GetAdapter(), Array<Handle>(1, &handle), options_, this, result);
  }
}

void SavedNetwork::SaveForeignTarget(ReferenceSite site, ExternalRep& value, Result& result) {
  String const format = value.GetFormat(site.owner);
  Pointer pointer(value.GetString());
  pointer.EnsureFormat(format);
  if (!permission_.IsGiven(
          URIResolver::kMayResolve, site, [&] { return pointer; }, result))
    return;
  AdapterRef adapter(format, transport_);
  result.Merge(adapter.GetResult());
  if (!adapter.IsValid()) {
    return result.AddError(2, "Invalid #Pointer: \"" + pointer.GetString() + "\"");
  }

  Array<Handle> targets, documents;
  value.GetHandles(targets);
  Locate(*adapter.GetAdapter(), targets, documents, options_, result);
  if (documents.GetSize() == 0) return;
  String const locator = pointer.GetLocatorString();
  if (!resolver_.FindPointer(documents[0], pointer)) {
    bool const needsLocator = !IsWholeDocument(site.owner, targets, documents);
    NameSource const source{.reference = pointer,
                            .needsLocator = needsLocator,
                            .place = Pointer(),
                            .ownersPlace = currentPlace_,
                            .ownersId = site.owner->GetId()};
    Array<Handle> others;
    pointer = FindFreePlace(*adapter.GetAdapter(), MakeDocumentName(source),
                            [&](Pointer const& place) { return resolver_.FindObjects(place, others) != 0; });
    Result saved;
    if (permission_.IsGiven(
            URIResolver::kMayLoad, site, [&] { return pointer; }, result)) {
      SendSave(*adapter.GetAdapter(), documents, options_, nullptr, saved);
    }
    result.Merge(saved);
    if (!saved.Ok()) return;  // the reference goes on naming what it was read from
    adapter->ConstructPointer(pointer);
    for (Handle const& document : documents) resolver_.RegisterObject(document, pointer);
    if (!needsLocator) return StorePlace(value, pointer);
  }
  pointer.SetLocatorString(locator);
  StorePlace(value, pointer);
}

}  // namespace orvane_api
