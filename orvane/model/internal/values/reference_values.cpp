/*
 * Reads, stores and edits fields whose values are references to objects, held as ids or as
 * external references with a URI. StoreReferences, AddReference and ReplaceReference first make
 * the new items in a value of their own, through AppendReference, and touch the stored value only
 * when that has worked. Making a reference to the object itself can reallocate its values, so
 * pointers to stored values are fetched again after that step. The search for duplicates uses a
 * hash index that belongs to the list and grows with it.
 */
#include "orvane/model/internal/values/reference_values.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/id_value.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/values/target_format.h"
#include "orvane/model/internal/values/value_errors.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

// The only flag besides 0 that AddReference takes: items that the list has already are skipped.
constexpr unsigned kUnique = 2;

/// Only elements of classes with ids can be targets of references.
bool IsIdObject(Handle const& handle) {
  // A handle without an object, or an object without a class, counts as no target.
  Object* const object = handle.GetObject();
  ClassDescriptorImpl* const objectClass = object ? ObjectAccessGuard(object)->GetClass() : nullptr;
  return objectClass && objectClass->IsIdObject();
}

bool IsEmpty(Reference const& value) {
  return value.GetHandles().GetSize() == 0 && value.GetString().IsEmpty();
}

/// Whether a text leads to another document, rather than only to an element.
bool NamesDocument(String const& text) { return !text.IsEmpty() && !text.View().starts_with(u'#'); }

/// Whether the reference is empty, and empty attributes don't count as set.
bool CountsAsUnset(Reference const& value) { return IsEmpty(value) && !KeepsEmptyAttributes(); }

std::size_t CountReferences(FieldData const& value) {
  if (!value.HasValue()) return 0;
  return value.HoldsIds() ? value.GetIds().size() : value.GetURIs().size();
}

/// Finds ids in a long list. A link to an object is indexed twice: as a link, and by the id that the object
/// had then. If the object lies in the owner's tree, its present id also finds the link.
class IdSearch {
 public:
  // Starts where the index ended last time, so only items appended since then are entered: with a
  // count of 3 and 5 ids, those at 3 and 4. The count moves on after each item, once all its forms
  // are in.
  IdSearch(Object const* owner, std::span<StoredId const> ids, ListIndex& index)
      : owner_(owner), ids_(ids), index_(index) {
    for (std::uint32_t next = index.GetCount(); next < ids.size(); index.SetCount(++next)) {
      Enter(ids[next], next);
      if (ids[next].IsLink()) Enter(*IdValue(ids[next]), next);
    }
  }

  // Tries the id as it is, then in its other form: a link by the id of its object, a plain id by
  // the object that it leads to. So a link and an id that mean the same object count as
  // duplicates.
  bool Finds(StoredId id) const {
    return FindsForm(id) || (id.IsLink() ? FindsForm(*IdValue(id)) : FindsLinkTo(id));
  }

 private:
  // A link and a plain id are hashed in different ways, so one lookup can't find both forms of a
  // target.
  static std::uint32_t Hash(StoredId id) {
    return id.IsLink() ? static_cast<std::uint32_t>(id.GetBits() >> 4) : id.Hash();
  }
  bool FindsForm(StoredId id) const {
    return index_.Any(Hash(id), [&](std::uint32_t item) { return id.Equals(ids_[item]); });
  }
  // Finds links whose object was renamed after they were indexed. A link entered under "a" is
  // still found by "b" if its object is called "b" now.
  bool FindsLinkTo(StoredId id) const {
    Object* const target = ObjectAccessGuard(owner_)->ResolveId(id);
    void* const link = target ? ObjectAccessGuard(target)->GetExtension(ClassData::kLink) : nullptr;
    return link && FindsForm(StoredId::FromLink(static_cast<ObjectLink*>(link)));
  }
  // Only whether an id occurs matters, so equal ids are entered once. A list with "gone" 5,000
  // times gets one entry for it, and a search doesn't compare the same id over and over.
  void Enter(StoredId id, std::uint32_t item) {
    if (!FindsForm(id)) index_.Add(Hash(id), item);
  }

  Object const* owner_;
  std::span<StoredId const> ids_;
  ListIndex& index_;
};

/// Finds references by URI in a long list: by their targets, and by their texts.
class URISearch {
 public:
  URISearch(Object const* owner, std::span<ExternalRep* const> uris, ListIndex& index)
      : owner_(owner), uris_(uris), index_(index) {
    // A reference is entered under its target, if it has one, and under its text. Texts that can't
    // be hashed without their target share one hash, and a single entry is enough to tell that the
    // list holds such texts.
    for (std::uint32_t next = index.GetCount(); next < uris.size(); index.SetCount(++next)) {
      ExternalRep& uri = *uris[next];
      uri.Watch();
      if (uri.GetObject() && !FindsTarget(uri)) index.Add(HashTarget(uri), next);
      if (!FindsText(uri)) index.Add(uri.HashText(owner).value_or(kDependent), next);
    }
  }

  // A reference with a target is compared by target. One without is looked up by the hash of its
  // text, but that works only if neither its own text nor one in the list depends on a target.
  // Otherwise it is compared with the whole list.
  bool Finds(ExternalRep const& uri) const {
    if (uri.GetObject()) return FindsTarget(uri);
    if (uri.HashText(owner_) && !HoldsDependentTexts()) return FindsText(uri);
    return std::ranges::any_of(uris_, [&](ExternalRep const* other) { return uri.ReadsAs(*other, owner_); });
  }

 private:
  static constexpr std::uint32_t kDependent = 0;  // the hash of all texts that depend on a target

  static std::uint32_t HashTarget(ExternalRep const& uri) {
    return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(uri.GetObject()) >> 4);
  }
  bool FindsTarget(ExternalRep const& uri) const {
    return index_.Any(HashTarget(uri),
                      [&](std::uint32_t item) { return uri.IsSameAs(*uris_[item], owner_); });
  }
  // An ordinary text may have the hash 0 as well, so an entry counts only if its reference still
  // yields no hash.
  bool HoldsDependentTexts() const {
    return index_.Any(kDependent, [&](std::uint32_t item) { return !uris_[item]->HashText(owner_); });
  }
  bool FindsText(ExternalRep const& uri) const {
    std::optional const hash = uri.HashText(owner_);
    if (!hash) return HoldsDependentTexts();
    return index_.Any(*hash, [&](std::uint32_t item) { return uri.ReadsAs(*uris_[item], owner_); });
  }

  Object const* owner_;
  std::span<ExternalRep* const> uris_;
  ListIndex& index_;
};

// UseIndex may return null. Then the ids are compared one by one.
bool Holds(Object const* owner, StoredList<StoredId>& list, StoredId id) {
  if (ListIndex* const index = list.UseIndex()) return IdSearch(owner, list.GetAll(), *index).Finds(id);
  return std::ranges::any_of(list.GetAll(), [&](StoredId other) { return id.Equals(other); });
}
// A reference that is the first to its target can't have a duplicate, so the list isn't searched.
// The index depends on targets and texts that can change while the list stays the same, so
// UseIndex is also given the count of such changes.
bool Holds(Object const* owner, StoredList<ExternalRep*>& list, ExternalRep const* uri) {
  if (uri->IsFirstToTarget()) return false;
  ListIndex* const index = list.UseIndex(ExternalRep::CountChanges());
  if (index) return URISearch(owner, list.GetAll(), *index).Finds(*uri);
  return std::ranges::any_of(list.GetAll(),
                             [&](ExternalRep const* other) { return uri->IsSameAs(*other, owner); });
}

// In a field for a single id this sets the value instead of appending. AddReferenceTo relies on it
// to put a new id in place of the stored one.
void AppendId(StoredId id, FieldData& made) {
  made.GetValueForm() == ValueForm::kIdRef ? made.SetId(id) : made.UseIdList().Append(id);
}

// A list owns its items in two ways: it holds a share of each id, which is released, and owns each
// external reference outright, which is deleted.
void Free(StoredId id) { id.Release(); }
void Free(ExternalRep* uri) { delete uri; }

/// Moves items to the end of a list that belongs to `owner`. With `onlyNew`, skips those that the list has
/// already. Returns how many it moved.
template <class Item>
std::size_t MoveItems(Object const* owner, StoredList<Item>& from, StoredList<Item>& to, bool onlyNew) {
  // A moved item is blanked in `from`, so that only one list owns it, and a skipped one stays
  // there. Since `to` grows during the loop, repetitions within `from` are skipped too: with
  // `onlyNew`, moving "a b a" to a list with "b" moves the first "a" only and returns 1.
  std::size_t const before = to.GetSize();
  for (Item& item : from.EditAll()) {
    if (onlyNew && Holds(owner, to, item)) continue;
    to.Append(item);
    item = Item();
  }
  return to.GetSize() - before;
}

/// Replaces an item of `to` by the only item of `from`, or removes it if `from` is empty. Returns the former
/// item.
template <class Item>
Item ReplaceItem(StoredList<Item>& from, StoredList<Item>& to, int index) {
  // The caller has to check the index before and must free the returned item. The exchange blanks
  // the item in `from`, so it isn't owned twice.
  Item const former = to.GetAll()[index];
  if (from.GetSize() == 0) {
    to.RemoveAt(index);
  } else {
    to.EditAll()[index] = std::exchange(from.EditAll()[0], Item());
  }
  return former;
}

}  // namespace

bool IsPartReference(ClassData& store, FieldDescriptor const* field) {
  return field->GetName() == u"partRef" && store.GetClass()->IsInstance();
}

ExternalRep* GetExternalReference(ClassData const& store) {
  // The first value of an external field decides. If it is stored but not set, the result is null.
  // The returned reference still belongs to the store.
  for (FieldData const& value : store.GetValues()) {
    if (value.GetField()->GetType() == kExternalField) return value.IsSet() ? value.GetURIs()[0] : nullptr;
  }
  return nullptr;
}

// Never returns null: a field without a value gets a new reference, which starts with the field's
// default as its text. The store owns it.
ExternalRep* UseURI(ClassData& store, FieldDescriptor* field) {
  FieldData* const value = store.GetOrAddValue(field);
  if (!value->HasValue()) {
    value->SetURI(New<ExternalRep>());
    if (field->HasDefault()) value->GetURIs()[0]->SetString(field->GetDefault(), true);
  }
  return value->GetURIs()[0];
}

// An object without an id goes by its element name. For a field mainRef of an object with the id
// "box" the text is: "mainRef" of "box".
String NameAttribute(ClassData const& owner, FieldDescriptor const* field) {
  String const id = owner.GetStoredId().ToString();
  return "\"" + field->GetName() + "\" of \"" + (id.IsEmpty() ? owner.GetObject()->GetElementName() : id) +
         "\"";
}

// Gathers all missing ids in one warning, in their stored order and with spaces between them, as
// in "gone1 gone2". Links and resolved URIs are passed over, because their target is known. Of
// other URIs, only the fragment is checked.
void WarnOfMissing(ClassData const& owner, FieldData const& value,
                   std::function<bool(StoredId id)> const& isMissing, Result& result) {
  String missing;
  auto const check = [&](StoredId id) {
    if (id.GetObject() || !isMissing(id) || id.IsEmptyInValue()) return;
    if (!missing.IsEmpty()) missing += u' ';
    missing += id.ToString();
  };
  if (value.HoldsIds()) {
    std::ranges::for_each(value.GetIds(), check);
  } else if (value.HoldsURIs()) {
    for (ExternalRep const* uri : value.GetURIs()) {
      if (!uri->GetObject()) check(uri->GetFragment(owner.GetObject()));
    }
  }
  if (missing.IsEmpty()) return;
  result.AddError(
      kUnresolvedReference, ErrorSeverity::Warning,
      NameAttribute(owner, value.GetField()) + " names \"" + missing + "\", which no element has.");
}

// --- Reading ---

namespace {

Reference GetReference(ClassData& store, StoredId id) {
  return Reference(id.ToString(), Handle(FindTarget(store, id)));
}

/// The value of a field of references, if it is set. Otherwise null, and `result` is what the caller returns.
FieldData const* FindReferences(ClassData& store ORVANE_LENT, FieldKey key, Result& result) {
  auto fail = [&](Result const& reason) {
    result = reason;
    return nullptr;
  };
  FieldDescriptor* const field = FindField(store, key, kAttributes);
  if (!field) return fail(NoSuchField(store, key));
  FieldData const* const stored = store.FindValue(field);
  if (!stored) return fail(kNotSetWarning(key.GetName()));
  // A value that is stored but not set is no failure: `result` stays as the caller made it, and
  // the caller's output stays unchanged.
  if (!stored->IsSet()) return nullptr;
  return field->IsReference() ? stored : fail(kNoReference());
}

template <class Use>
Result ReadReferences(ClassData& store, FieldDescriptor* field, bool resolve, Configuration* options,
                      Use use) {
  // The field must have a stored value, which FindReferences has ensured. The pointer isn't tested
  // here.
  FieldData const* value = store.FindValue(field);
  if (value->GetValueForm() == ValueForm::kIdRef || value->GetValueForm() == ValueForm::kIdRefs) {
    for (StoredId const id : value->GetIds()) use(GetReference(store, id));
    return Result();
  }
  Result result;
  auto const find = GetDocumentServices().resolve;
  // Goes by position and not by iterator, because an iterator would become invalid when the value
  // moves during the loop.
  for (std::size_t i = 0; i < value->GetURIs().size(); ++i) {
    ExternalRep* const uri = value->GetURIs()[i];
    if (resolve && find) find(*uri, store.GetObject(), field, options, 0, result);
    value = store.FindValue(field);  // loading documents may have moved it
    Reference reference;
    uri->GetReference(store.GetObject(), reference);
    use(reference);
  }
  return result;
}

}  // namespace

Result GetValue(ClassData& store, FieldKey key, Array<Reference>& values, bool resolve,
                Configuration* options) {
  Result result;
  FieldData const* const stored = FindReferences(store, key, result);
  if (!stored) return result;
  FieldDescriptor* const field = stored->GetField();
  // A field for a single id adds to what the caller's array holds already. Fields of the other
  // forms empty the array first.
  if (field->GetValueForm() != ValueForm::kIdRef) values.RemoveAll();
  return ReadReferences(store, field, resolve, options,
                        [&](Reference const& reference) { values.Add(reference); });
}

Result GetValue(ClassData& store, FieldKey key, Reference& value, bool resolve, Configuration* options) {
  Result result;
  FieldData const* const stored = FindReferences(store, key, result);
  if (!stored) return result;
  FieldDescriptor* const field = stored->GetField();
  // A list can be read as a single reference only if it has exactly one entry. With none or two,
  // `value` stays as it was and the error tells why.
  if (field->GetValueForm() == ValueForm::kIdRefs && stored->GetIds().size() != 1) return kNotOneId();
  if (field->GetValueForm() == ValueForm::kUris && stored->GetURIs().size() != 1) return kNotOneURI();
  return ReadReferences(store, field, resolve, options,
                        [&](Reference const& reference) { value = reference; });
}

// --- Making the parts of a value ---

namespace {

/// Makes the id for a reference to the handle's object. Returns false if the object can't be a target, and
/// adds an error if it is in another tree.
bool MakeId(ClassData& store, FieldDescriptor const* field, Handle const& handle, StoredId& id,
            Result& result) {
  // On success, `id` holds a share of its own, of the link or of the id, which passes to the value
  // that it is put in.
  if (!IsIdObject(handle)) return false;
  ObjectAccessGuard target(handle.GetObject());
  StoredId const targetId = target->GetStoredId();
  // If the target has no id, or this object has no owner, the reference links to the target itself.
  if (targetId.IsEmpty() || !store.GetOwner()) {
    id = StoredId::FromLink(target->ShareLink());
    return true;
  }
  // An id is looked up within one tree, so it can't lead to a target in another. This test comes
  // after the case of links, because a link needs no id and may lead to an object outside the
  // tree.
  if (target->GetRoot() != store.GetRoot()) {
    result.Merge(kOtherRoot(field->GetName(), targetId.ToString()));
    return false;
  }
  id = targetId.Share();
  return true;
}

/// The references that new ones replace. A text that a caller has read from one of them is unescaped already.
/// When it is set again, it must not be unescaped a second time.
class FormerURIs {
 public:
  FormerURIs() = default;
  FormerURIs(Object const* owner, std::span<ExternalRep* const> uris) : owner_(owner), uris_(uris) {}

  // Only texts with "%" can suffer from being unescaped twice. If "a%2520b" was stored, it reads
  // as "a%20b". Setting that text again copies the former reference, where SetString would turn it
  // into "a b". The copy drops its target, because the caller sets the new one.
  ExternalRep* Make(String const& text) {
    ExternalRep const* const former = text.View().find(u'%') == text.View().npos ? nullptr : Find(text);
    ExternalRep* const made = former ? former->Copy() : New<ExternalRep>();
    former ? made->DropTarget() : made->SetString(text, true);
    return made;
  }

 private:
  ExternalRep const* Find(String const& text) {
    // The exchange leaves `uris_` empty, so the map is filled at the first search only, and later
    // ones use it as it is. Of equal texts, the first reference is kept.
    for (ExternalRep const* uri : std::exchange(uris_, {})) {
      if (uri->MayContain('%')) encoded_.emplace(uri->GetString(owner_).View(), uri);
    }
    auto const found = encoded_.find(std::u16string(text.View()));
    return found == encoded_.end() ? nullptr : found->second;
  }

  Object const* owner_ = nullptr;
  std::span<ExternalRep* const> uris_;  // those that `encoded_` lacks yet
  std::unordered_map<std::u16string, ExternalRep const*> encoded_;
};

bool AppendTarget(ClassData& store, Handle const& handle, String const& text, FormerURIs& former,
                  FieldData& made, Result& result) {
  FieldDescriptor const* const field = made.GetField();
  if (field->GetValueForm() == ValueForm::kUris) {
    if (!IsIdObject(handle)) return false;
    ExternalRep* const uri = former.Make(text);
    // From here on `made` owns the reference, so nothing has to be freed on the way out.
    made.UseURIList().Append(uri);
    SetTargetObject(*uri, store.GetObject(), handle.GetObject(), true);
    return true;
  }
  StoredId id;
  if (!MakeId(store, field, handle, id, result)) return false;
  AppendId(id, made);
  return true;
}

/// Appends the targets of a reference to a value or, if none fits, its text. An empty reference counts only
/// if empty attributes do. With `isEntry`, a list by URI gets one item, even for several targets.
Result AppendReference(ClassData& store, Reference const& value, FormerURIs& former, FieldData& made,
                       bool isEntry) {
  FieldDescriptor const* const field = made.GetField();
  Array<Handle> const& handles = value.GetHandles();
  String const& text = value.GetString();
  bool const isOne = handles.GetSize() == 1;
  // A reference to a locator may have several targets: the documents that it has loaded.
  bool const staysOne = isEntry && field->GetValueForm() == ValueForm::kUris;
  Result result;
  bool hasTarget = false;
  // A field for a single id can't take several targets. It then uses the text of the reference, if
  // there is one.
  if (isOne || field->GetValueForm() != ValueForm::kIdRef) {
    for (Handle const& handle : handles) {
      if (hasTarget && staysOne) break;
      hasTarget |=
          AppendTarget(store, handle, isOne || staysOne ? text : String::EmptyString(), former, made, result);
    }
  }
  bool const canBeEmpty = handles.GetSize() == 0 && KeepsEmptyAttributes();
  // The text is used only if no handle gave a target. If there is no text either, nothing is
  // appended and no error is set, so callers have to check whether `made` got a value.
  if (hasTarget || result.HasError() || (text.IsEmpty() && !canBeEmpty)) return result;

  if (field->GetValueForm() == ValueForm::kUris) {
    made.UseURIList().Append(former.Make(text));
  } else {
    AppendId(StoredId::FromUTF16(GetNamedId(text.View())), made);
  }
  return result;
}

}  // namespace

// --- Writing ---

namespace {

Result StoreReferences(ClassData& store, FieldKey key, std::span<Reference const> values,
                       FieldDescriptor* field, bool areEntries) {
  OwnValue made(field);
  FieldData const* const stored = store.FindValue(field);
  FormerURIs former(store.GetObject(),
                    stored && stored->HoldsURIs() ? stored->GetURIs() : std::span<ExternalRep* const>());
  for (Reference const& value : values) {
    Result result = AppendReference(store, value, former, made, areEntries);
    // Nothing is stored before all references are made, so an error in the last one leaves the
    // field as it was.
    if (result.HasError()) return result;
  }
  if (made.HasValue()) return StoreValue(store, key, made);
  // Nothing was made. If all references are empty, this resets the field. If one of them had a
  // handle that can't be a target, the whole call is refused.
  return std::ranges::all_of(values, IsEmpty) ? ResetValue(store, key) : kRefused(field->GetName());
}

Result SetURI(ClassData& store, FieldDescriptor* field, Reference const& value) {
  Array<Handle> const& handles = value.GetHandles();
  int const count = handles.GetSize();
  // Several handles are accepted only if none of them is an object.
  if (count > 1 &&
      std::ranges::any_of(handles, [](Handle const& handle) { return handle.IsObject() != 0; })) {
    return kSeveralHandles(field->GetName());
  }
  bool const canBeEmpty = KeepsEmptyAttributes() && field->GetType() == kUriField;
  if (IsEmpty(value) && !canBeEmpty) return kRefused(field->GetName());

  ExternalRep* const uri = UseURI(store, field);
  if (count == 1 && IsIdObject(handles[0])) {
    Object* const target = handles[0].GetObject();
    // Setting the present target again without a text keeps the text that the reference has. For
    // another target, the given text counts, even if it is empty.
    String const text = value.GetString().IsEmpty() && uri->RefersTo(target)
                            ? uri->GetString(store.GetObject())
                            : value.GetString();
    // Once the target's document is deleted, only the text says where its file is.
    bool const keepsText = NamesDocument(text) && ObjectAccessGuard(target)->GetRoot() != store.GetRoot();
    // "b.xml#x" is kept for a target in another tree. "#x", or any text for a target in the same
    // tree, is not, and SetTargetObject is told so.
    if (keepsText) uri->SetString(text, false);
    SetTargetObject(*uri, store.GetObject(), field, target, keepsText);
  } else {
    // Handles that come without a text leave the former text in place. A reference without handles
    // always sets it, even to an empty one.
    if (count == 0 || !value.GetString().IsEmpty()) uri->SetString(value.GetString(), true);
    if (count > 0) uri->SetHandles(handles);
  }
  store.MarkRootChanged();
  return Result();
}

}  // namespace

Result SetValue(ClassData& store, FieldKey key, Reference const& value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (!field->IsReference()) return kWrongType(key.GetName());
  if (field->GetValueForm() == ValueForm::kUri) return SetURI(store, field, value);
  if (field->GetValueForm() == ValueForm::kUris && CountsAsUnset(value)) return kRefused(field->GetName());
  // The reference doesn't count as a list entry here, so several targets become several items.
  // Three targets make three items in a list by URI, but only one if the reference comes within an
  // array.
  return StoreReferences(store, key, {&value, 1}, field, false);
}

Result SetValue(ClassData& store, FieldKey key, Array<Reference> const& values) {
  if (values.GetSize() == 0) return ResetValue(store, key);
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (!field->IsReference() || field->GetType() == kExternalField) return kWrongType(key.GetName());
  if (field->IsReferenceList())
    return StoreReferences(store, key, {values.begin(), values.end()}, field, true);
  return values.GetSize() == 1 ? SetValue(store, key, values[0]) : kSeveralReferences(field->GetName());
}

Result AddReference(ClassData& store, FieldKey key, Reference const& value, unsigned flags) {
  if (flags != 0 && flags != kUnique) return kWrongFlags();
  FieldDescriptor* const field = FindField(store, key, kAttributes);
  if (!field) return NoSuchField(store, key);
  if (CountsAsUnset(value)) return kRefused(field->GetName());
  FieldData* stored = store.FindValue(field);
  // The first reference is set like a whole value. From the second on, the field must be a list.
  if (!stored || !stored->IsSet()) {
    return field->IsReference() ? SetValue(store, field, value) : kRefused(field->GetName());
  }
  if (!field->IsReferenceList()) return kNoReferenceList();
  if (IsEmpty(value)) return kRefused(key.GetName());  // it can be a list's first value, not a further one

  OwnValue made(field);
  // Nothing is replaced here, so there is no former reference whose text could come back.
  FormerURIs none;
  Result result = AppendReference(store, value, none, made, false);
  if (result.HasError()) return result;
  if (!made.HasValue()) return kRefused(field->GetName());
  stored = store.FindValue(field);  // a reference to the object itself reallocates its values
  auto const add = [&](auto& from, auto& to) {
    std::size_t const offered = from.GetSize();
    std::size_t const taken = MoveItems(store.GetObject(), from, to, flags == kUnique);
    if (taken > 0) store.MarkRootChanged();
    // With kUnique, new items are added even if others were there already. Offering targets "a"
    // and "b" to a list with "b" adds "a" and still returns kExistsAlready.
    return taken == offered ? Result() : kExistsAlready();
  };
  return field->GetValueForm() == ValueForm::kIdRefs ? add(made.UseIdList(), stored->UseIdList())
                                                     : add(made.UseURIList(), stored->UseURIList());
}

Result AddReferenceTo(ClassData& store, FieldKey key, Object* target) {
  FieldDescriptor* const field = FindField(store, key, kAttributes);
  if (!field) return NoSuchField(store, key);
  if (!field->IsReference() || !IsIdObject(target)) return kRefused(field->GetName());

  // Each reference is made first, because one to the object itself reallocates its values.
  if (field->GetValueForm() == ValueForm::kIdRef || field->GetValueForm() == ValueForm::kIdRefs) {
    StoredId id;
    Result result;
    if (!MakeId(store, field, target, id, result)) return result;
    AppendId(id, *store.GetOrAddValue(field));
  } else {
    // The pointer owns the reference until a value has taken it. The release afterwards keeps it
    // from being deleted while the value still uses it.
    std::unique_ptr<ExternalRep> uri(New<ExternalRep>());
    SetTargetObject(*uri, store.GetObject(), field, target);
    FieldData& value = *store.GetOrAddValue(field);
    field->GetValueForm() == ValueForm::kUris ? value.UseURIList().Append(uri.get())
                                              : value.SetURI(uri.get());
    uri.release();
  }
  store.MarkRootChanged();
  return Result();
}

namespace {

/// A null `value` removes the entry.
Result ReplaceReference(ClassData& store, FieldKey key, int index, Reference const* value) {
  FieldDescriptor* const field = FindField(store, key, kAttributes);
  if (!field) return NoSuchField(store, key);
  if (!field->IsReferenceList()) return kNoReferenceList();
  FieldData* stored = store.FindValue(field);
  // Valid positions run from 0 to the count less one, so a field without a value has none.
  if (index < 0 || !stored || static_cast<std::size_t>(index) >= CountReferences(*stored)) {
    return kNoSuchIndex();
  }
  OwnValue made(field);
  // Only the entry at `index` is replaced, so only its text can come back unescaped.
  FormerURIs former(store.GetObject(), stored->HoldsURIs() ? stored->GetURIs().subspan(index, 1)
                                                           : std::span<ExternalRep* const>());
  Result result = value ? AppendReference(store, *value, former, made, true) : Result();
  // A reference that isn't empty must give exactly one item. One with three targets gives three
  // ids in an id list and is refused. An empty one may give none, and then the entry is removed as
  // if `value` were null.
  bool const isOne = value && !IsEmpty(*value);
  if (result.Ok() && isOne && CountReferences(made) != 1) result = kRefused(field->GetName());
  if (result.HasError()) return result;
  stored = store.FindValue(field);  // a reference to the object itself reallocates its values
  auto const replace = [&](auto& from, auto& to) {
    auto const replaced = ReplaceItem(from, to, index);
    // When the last entry goes, the value is cleared, so no empty list stays behind.
    if (to.GetSize() == 0) stored->Clear();
    store.MarkRootChanged();
    Free(replaced);  // last: this can delete documents, whose destructors may use this object
  };
  field->GetValueForm() == ValueForm::kIdRefs ? replace(made.UseIdList(), stored->UseIdList())
                                              : replace(made.UseURIList(), stored->UseURIList());
  return Result();
}

}  // namespace

Result SetReferenceAt(ClassData& store, FieldKey key, int index, Reference const& value) {
  return ReplaceReference(store, key, index, &value);
}

Result RemoveReferenceAt(ClassData& store, FieldKey key, int index) {
  return ReplaceReference(store, key, index, nullptr);
}

// Removes the first matching entry only, and finding none is no error. A null target stands for
// ids that lead nowhere: in "Item gone Tool gone", the "gone" at position 1 is removed.
Result RemoveReferenceTo(ClassData& store, FieldKey key, Object const* target) {
  FieldDescriptor* const field = FindField(store, key, kAttributes);
  if (!field) return NoSuchField(store, key);
  if (field->GetValueForm() != ValueForm::kIdRefs) return kNoReferenceList();
  FieldData const* const stored = store.FindValue(field);
  if (!stored || !stored->HasValue()) return Result();

  // Comparing ids is much faster than looking up what each of them leads to.
  ObjectAccessGuard const targetStore(target);
  StoredId const targetId = target ? targetStore->GetStoredId() : StoredId();
  // Equal ids mean the target only if a lookup from this object arrives at it. If the target is in
  // another tree, or another object is found by its id, no plain id in the list counts as a
  // reference to it.
  bool const isFoundById = target && store.ResolveId(targetId) == target;
  auto const leadsToTarget = [&](StoredId id) {
    // A link knows its object, so it is compared directly, whatever id the object has now.
    if (Object const* const linked = id.GetObject()) return linked == target;
    return target ? isFoundById && id.Equals(targetId) : !store.ResolveId(id);
  };
  auto const ids = stored->GetIds();
  auto const found = std::ranges::find_if(ids, leadsToTarget);
  if (found == ids.end()) return Result();
  return RemoveReferenceAt(store, field, static_cast<int>(found - ids.begin()));
}

}  // namespace orvane_api
