/*
 * Builds the text by which a reference in a written file leads to its target, relative to the
 * place of the document that holds it. `Begin` sets that document and has to come before `Append`,
 * which takes one of two ways: a target object is looked up in the save's plan, while a reference
 * without one is led by its handles, last copies or own text. Where the result differs from the
 * text in memory, `Append` only notes the reference. `Store` later goes through these notes,
 * builds the texts again and puts them into the values.
 */
#include "orvane/documents/internal/writing/reference_texts.h"

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/references/owner_format.h"
#include "orvane/documents/internal/references/referred_files.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/target_format.h"

namespace orvane_api {
namespace {

/// Appends the reference's own text, as it was read or set.
void AppendEscaped(Object const* owner, ExternalRep const& value, TextBuffer& out) {
  std::size_t const start = out.size();
  value.AppendText(owner, out);
  if (!MayNeedEscape(std::string_view(out).substr(start))) return;
  // Only this reference's text is taken back; what callers have appended before `start` stays.
  out.resize(start);
  if (StoredId const id = value.GetFragment(owner); !id.IsUnset()) return AppendFragment(id, out);
  AppendUTF16(EscapeLocator(value.GetString(owner)).View(), out);
}

void AppendLocator(Pointer const& document, String const& locator, TextBuffer& out) {
  AppendUTF16(EscapeLocator(AddLocator(document, locator).GetString()).View(), out);
}

}  // namespace

// Cached names are relative to the former document's place, so they must go. Only a pointer to
// `document` is kept, also in the notes for `Store`, so it has to live until then.
void ReferenceTexts::Begin(SavePlan::Document const& document) {
  current_ = &document;
  names_.clear();
}

bool ReferenceTexts::Append(ReferenceData const& reference, ExternalRep& value, TextBuffer& text) {
  std::size_t const start = text.size();
  if (!AppendText(reference, value, text)) return false;
  // Such a value is never noted, so its text in memory stays even if the written one differs.
  if (!value.IsResolved() && !value.GetLastCopies(reference.owner)) return true;
  TextBuffer former;
  value.AppendText(reference.owner, former);
  if (former != std::string_view(text).substr(start)) renamed_.push_back({current_, reference});
  return true;
}

bool ReferenceTexts::AppendText(ReferenceData const& reference, ExternalRep& value, TextBuffer& text) {
  Object* const target = value.GetObject();
  if (!target && !value.IsLost(reference.owner)) {
    AppendPlace(reference, value, text);
    return true;
  }
  if (target && AppendTarget(reference, target, text)) return true;
  // The result stays false although there is a text now, so `Append` doesn't note the reference.
  if (isExcerpt_) AppendEscaped(reference.owner, value, text);
  return false;
}

/// For a reference without an object as its target: its handles, the last place of a deleted target, or its
/// own text tell where it leads.
void ReferenceTexts::AppendPlace(ReferenceData const& reference, ExternalRep const& value, TextBuffer& text) {
  Pointer const schema = FindSchema(reference.owner);
  if (schema.IsValid() && Pointer(value.GetString(reference.owner)).IsRelative()) {
    return AppendLocator(Pointer(GetRelativeText(schema, current_->place)), String(), text);
  }
  Handle first;
  SavedCopies const* const copies = value.GetLastCopies(reference.owner);
  SavedCopy const* const last = copies ? plan_.FindLast(*copies) : nullptr;
  if (!value.GetHandle(0, first) && !last) return AppendEscaped(reference.owner, value, text);
  // A place from `SetPlace` goes before the reference's own text. Even if a handle or last copy
  // decides on the file below, the format and the locator still come from here.
  auto const known = places_.find(reference);
  Pointer const pointer = known == places_.end() ? Pointer(value.GetString(reference.owner)) : known->second;
  Object* const document = first.GetObject();
  Pointer const place = document ? GetHomePointer(document->GetRoot())
                        : last   ? GetPlacePointer(*last)
                                 : pointer;
  if (!place.IsValid() || place.IsRelative()) return AppendEscaped(reference.owner, value, text);
  Pointer named = place;
  named.EnsureFormat(pointer.GetFormat());  // a locator means nothing without it
  String locator = pointer.GetLocatorString();
  StoredId const lastId = last ? value.GetLastId(*last) : StoredId();
  // An element's id in its last copy replaces the old locator, but a reference without a locator
  // keeps naming the whole document.
  if (!lastId.IsEmpty() && !locator.IsEmpty() && IsNative(place)) locator = lastId.ToString();
  AppendWithFormat(reference, named, locator, text);
}

/// Appends the text of a reference to a place, with the format if a load needs it.
void ReferenceTexts::AppendWithFormat(ReferenceData const& reference, Pointer const& place,
                                      String const& locator, TextBuffer& text) {
  Pointer relative(GetRelativeText(place, current_->place));
  relative.EnsureFormat(place.GetFormat());
  Pointer const target = AddLocator(relative, locator);
  AppendUTF16(EscapeLocator(GetReferenceText({reference.owner, reference.field}, target)).View(), text);
}

// Each return of false comes before anything is appended, so that `AppendText` can still add the
// reference's own text.
bool ReferenceTexts::AppendTarget(ReferenceData const& reference, Object* target, TextBuffer& text) {
  ObjectAccessGuard store(target);
  Object* const root = store->GetRoot();
  SavePlan::Document const* const document = plan_.Find(root);
  if (!document || !document->place.IsValid()) return false;
  if (!IsNative(document->place)) {
    String const locator = target == root ? String() : store->GetStoredId().ToString();
    if (locator.IsEmpty() && target != root) return false;
    AppendWithFormat(reference, document->place, locator, text);
    return true;
  }

  // A document is named by its place alone, and so is any other root that has no id.
  String const id = IsDocument(target) ? String() : store->GetStoredId().ToString();
  if (id.IsEmpty() && target != root) return false;
  Name const& name = GetName(*document);
  // These take the longer way, which escapes place and id together. Otherwise the cached text
  // suffices: `b` and the id `x1` give `b#x1`.
  if (!id.IsEmpty() && (IsInPackage(document->place) || !IsPlainId(id.View()))) {
    AppendLocator(name.pointer, id, text);
    return true;
  }
  text += name.text;
  if (!id.IsEmpty()) {
    AppendUTF16(("#" + id).View(), text);
  } else if (!IsInPackage(document->place) &&
             (IsPartReference(*ObjectAccessGuard(reference.owner), reference.field) || !name.tellsFormat)) {
    text += kWholeDocument;
  }
  return true;
}

// The result holds until the next `Begin`. Empty text marks an entry that isn't filled yet.
ReferenceTexts::Name const& ReferenceTexts::GetName(SavePlan::Document const& document) {
  Name& name = names_[&document];
  if (name.text.empty()) {
    String const relative = GetRelativeText(document.place, current_->place);
    name.pointer = Pointer(relative);
    AppendUTF16(EscapeLocator(relative).View(), name.text);
    name.tellsFormat = TellsFormat(document.place);
  }
  return name;
}

void ReferenceTexts::Store() {
  for (Renamed const& renamed : renamed_) {
    // A document saved elsewhere keeps its texts in memory, since the new ones are relative to the
    // other place.
    if (!plan_.IsHome(*renamed.document)) continue;
    if (renamed.document != current_) Begin(*renamed.document);
    ReferenceData::Value const value = renamed.reference.FindValue();
    TextBuffer text;
    // Not `Append`, which could add to `renamed_` while this loop goes through it.
    AppendText(renamed.reference, *value, text);
    value->StoreText(String(text.data(), static_cast<int>(text.size())).View());
  }
  renamed_.clear();
}

}  // namespace orvane_api
