#include "orvane/delta/internal/stand_ins.h"

#include "orvane/documents/internal/locators.h"
#include "orvane/model/internal/objects/id_value.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/target_format.h"

namespace orvane_api {
namespace {

// `GetTarget` returns the element of the document `root` that an entry leads to, and null for any other.

Object* GetTarget(Object* root, StoredId id) { return FindTarget(*ObjectAccessGuard(root), id); }

/// Looks for the element's id first: the way up to its root can take long in a deep tree.
bool IsIn(Object* root, Object* element) {
  ObjectAccessGuard const store(element);
  StoredId const id = store->GetStoredId();
  // An equal id isn't enough, as another document may use it too: it must resolve to this very
  // element. If it doesn't, the root decides.
  return (!id.IsEmpty() && ObjectAccessGuard(root)->ResolveId(id) == element) || element->GetRoot() == root;
}

Object* GetTarget(Object* root, ExternalRep const* uri) {
  Object* target = uri->GetObject();
  // An entry with an object is judged by that object alone; the fragment counts only when there is
  // none. The root itself is no target in either case.
  if (target) return target != root && IsIn(root, target) ? target : nullptr;
  StoredId const fragment = uri->GetFragment(root);
  target = fragment.IsUnset() ? nullptr : ObjectAccessGuard(root)->ResolveId(fragment);
  return target != root ? target : nullptr;
}

/// Whether an entry leads to an element that can't have an id. Saved documents lack such references, too.
template <class Entry>
bool IsNameless(Object* root, Entry entry) {
  Object* const target = GetTarget(root, entry);
  if (!target) return false;
  ObjectAccessGuard targetStore(target);
  ClassDescriptorImpl& targetClass = *targetStore->GetClass();
  // An element that merely lacks an id, though its class allows one, isn't nameless: `GetId` can
  // give it one.
  bool const canHaveId = targetClass.IsIdObject() && !targetClass.IsDocumentBase();
  return targetStore->GetStoredId().IsEmpty() && !canHaveId;
}

/// Returns the element if it lies in `tree`, else null. If `tree` is a whole document, all targets lie in it.
Object* GetWithin(Object const* tree, Object* element) {
  if (!tree->GetOwner()) return element;
  Object* owner = element;
  while (owner && owner != tree) owner = owner->GetOwner();
  return owner ? element : nullptr;
}

String MakeFragment(StoredId id) {
  TextBuffer text;
  AppendFragment(id, text);
  return String(text.data(), static_cast<int>(text.size()));
}

// Lets the templates below treat both kinds of fields alike. A null value, or one of the other
// kind, gives an empty span, so callers can handle ids and URIs in turn and join the results. The
// spans point into the value and are valid only as long as it is unchanged.
template <class Entry>
std::span<Entry const> GetEntries(FieldData const* value ORVANE_LENT);
template <>
std::span<StoredId const> GetEntries(FieldData const* value ORVANE_LENT) {
  return value && value->HoldsIds() ? value->GetIds() : std::span<StoredId const>();
}
template <>
std::span<ExternalRep* const> GetEntries(FieldData const* value ORVANE_LENT) {
  return value && value->HoldsURIs() ? value->GetURIs() : std::span<ExternalRep* const>();
}

}  // namespace

// A partner comes before a copy: what the master has already is referred to there.
Object* StandIns::Find(Object const* modified) const {
  Object* const partner = pairs_.FindMaster(modified);
  return partner ? partner : FindCopy(modified);
}

Object* StandIns::FindCopy(Object const* modified) const {
  auto const found = copies_.find(modified);
  return found == copies_.end() ? nullptr : found->second;
}

// Returns what a reference in the master will lead to after the change: the element itself if it
// has a partner, else an element of the delta that has its id. Null means that the reference loses
// its target. `FindRest` compares this with the result of `Find`.
Object* StandIns::GetSuccessor(Object* master) const {
  if (pairs_.FindModified(master)) return master;
  if (writer_) return nullptr;  // with labels, equal ids don't mean the same element
  ObjectAccessGuard const store(master);
  StoredId const id = store->GetStoredId();
  return id.IsEmpty() ? nullptr : ObjectAccessGuard(&delta_)->ResolveId(id);
}

// --- Ids ---

void StandIns::AddCopy(Object* modified, Object* copy) {
  copies_[modified] = copy;
  String const id = copy->GetId();
  if (id.IsEmpty()) return;
  // A copy may keep the id of a master element only if that one has no partner. If "id5" belongs
  // to a paired element, the copy gets a free id.
  Object* const known = master_->ResolveId(id);
  bool const isTaken = known && pairs_.FindModified(known);
  // The copy must be in the delta by now: otherwise its id doesn't resolve to it, and it would get
  // a new one without need.
  if (isTaken || delta_.ResolveId(id) != copy) copy->SetId(freeIds_.Take());
}

String StandIns::GetId(Object* standIn, Place place) {
  if (writer_ && !IsCopy(standIn)) {
    // The writer's text starts with "#", which is cut off because callers expect a bare id.
    return place == kInCopy ? writer_->Write(standIn).Substring(1) : writer_->WriteId(standIn);
  }
  String const id = standIn->GetId();
  if (!id.IsEmpty()) return id;
  if (IsCopy(standIn)) {
    // A copy belongs to the delta, so it can take the new id itself.
    standIn->SetId(freeIds_.Take());
    return standIn->GetId();
  }
  // The master element isn't changed here. The map remembers the id, so that each later reference
  // to the element gets the same one.
  String& given = givenIds_[standIn];
  if (given.IsEmpty()) given = freeIds_.Take();
  return given;
}

// --- References ---

bool StandIns::IsSame(StoredId master, StoredId modified) {
  IdValue const id(master), other(modified);
  return id->Equals(*other);
}

bool StandIns::IsSame(ExternalRep const* master, ExternalRep const* modified) {
  Object* const target = master->GetObject();
  Object* const other = modified->GetObject();
  // Unless both entries have objects, only their texts can be compared, each relative to its own
  // document.
  if (!target || !other) return master->GetString(masterRoot_) == modified->GetString(modifiedRoot_);
  if (target == other) return true;
  return documentNames_.AreSame(target->GetRoot(), other->GetRoot()) && target->GetId() == other->GetId();
}

// Walks both lists in step and returns the modified entries that follow the part they share. If
// the master has A, B, C, B has no successor, and the modified list is A, C, D, the rest is D. An
// empty rest means that the lists agree, `nullopt` that they differ before the end of the master's
// list.
template <class Entry>
std::optional<std::span<Entry const>> StandIns::FindRest(std::span<Entry const> masterEntries,
                                                         std::span<Entry const> modifiedEntries) {
  auto next = modifiedEntries.begin();
  auto const passNameless = [&] {
    while (next != modifiedEntries.end() && IsNameless(modifiedRoot_, *next)) ++next;
  };
  for (Entry const entry : masterEntries) {
    Object* const target = GetWithin(master_, GetTarget(masterRoot_, entry));
    Object* const successor = target ? GetSuccessor(target) : nullptr;
    // These entries take no part in the comparison: their target goes away without a successor, or
    // it can't be named in a saved document.
    if ((target && !successor) || IsNameless(masterRoot_, entry)) continue;
    passNameless();
    if (next == modifiedEntries.end()) return std::nullopt;
    Entry const other = *next++;
    Object* const otherTarget = GetWithin(modified_, GetTarget(modifiedRoot_, other));
    if (successor != (otherTarget ? Find(otherTarget) : nullptr)) return std::nullopt;
    if (!successor && !IsSame(entry, other)) return std::nullopt;
  }
  // Nameless entries at the end would otherwise make the rest look like an addition.
  passNameless();
  return std::span<Entry const>(next, modifiedEntries.end());
}

bool StandIns::LeadToSame(FieldData const* master, FieldData const* modified) {
  auto const ids = FindRest(GetEntries<StoredId>(master), GetEntries<StoredId>(modified));
  auto const uris = FindRest(GetEntries<ExternalRep*>(master), GetEntries<ExternalRep*>(modified));
  // Both kinds are compared, so a field that changed from ids to URIs doesn't pass as equal just
  // because one kind is missing on both sides.
  return ids && ids->empty() && uris && uris->empty();
}

// Returns the text for an "add" operation, or an empty one if the change can't be expressed as an
// addition: the master has no entries, or its entries don't begin the modified list.
template <class Entry>
String StandIns::GetAddition(std::span<Entry const> masterEntries, std::span<Entry const> modifiedEntries) {
  auto const rest = FindRest(masterEntries, modifiedEntries);
  if (masterEntries.empty() || !rest) return String();
  HashSetOf<Object*> targets;  // an "add" operation skips targets that the list has already
  for (Entry const entry : modifiedEntries) {
    Object* const target = GetTarget(modifiedRoot_, entry);
    // A list with A twice can't be built by adding, since the second A would be skipped. An entry
    // without a target in the document rules out an addition as well.
    if (!target || !targets.insert(target).second) return String();
  }
  return GetText(*rest, kInMaster);
}

String StandIns::GetAddition(FieldData const* master, FieldData const* modified) {
  if (!writer_ || !modified || !modified->GetField()->IsReferenceList()) return String();
  // At most one of the two texts has content, since a field holds either ids or URIs.
  return GetAddition(GetEntries<StoredId>(master), GetEntries<StoredId>(modified)) +
         GetAddition(GetEntries<ExternalRep*>(master), GetEntries<ExternalRep*>(modified));
}

String StandIns::GetText(StoredId id, Place place) {
  Object* const target = GetTarget(modifiedRoot_, id);
  Object* const standIn = target ? Find(target) : nullptr;
  return standIn ? GetId(standIn, place) : id.ToString();
}

String StandIns::GetText(ExternalRep* uri, Place place) {
  Object* const target = GetTarget(modifiedRoot_, uri);
  Object* const standIn = target ? Find(target) : nullptr;
  if (!standIn) {
    bool const isElsewhere = LeadsElsewhere(uri);
    String const text = isElsewhere ? GetTextElsewhere(uri) : EscapeLocator(uri->GetString(modifiedRoot_));
    // Remembers that a target in another document couldn't be named. The flag is only ever raised
    // here, so one such entry is enough.
    hasLoss_ |= isElsewhere && text.IsEmpty();
    return text;
  }
  return MakeFragment(*OwnId(StoredId::FromUTF16(GetId(standIn, place).View())));
}

bool StandIns::LeadsElsewhere(ExternalRep const* uri) const {
  Object* const target = uri->GetObject();
  return target && !IsIn(modifiedRoot_, target);
}

/// The text by which the master finds a target in another document. Empty when there is none.
String StandIns::GetTextElsewhere(ExternalRep const* uri) {
  // Needs a URI that has an object, which the callers make sure of with `LeadsElsewhere`.
  Object* const target = uri->GetObject();
  Object* const document = target->GetRoot();
  String const& name = documentNames_.GetForMaster(document);
  if (name.IsEmpty()) return String();
  bool const isInPackage = IsInPackage(Pointer(name));
  // The id stays empty for a document as a whole; its name is then enough, or gets
  // `kWholeDocument` appended.
  String const id = target == document ? String() : target->GetId();
  // Some references find whole documents by their names alone.
  bool const isNameEnough =
      isInPackage ||
      (uri->HasText() && uri->GetString(modifiedRoot_).View().find(u'#') == std::u16string_view::npos);
  if (id.IsEmpty()) return EscapeLocator(name) + (isNameEnough ? "" : kWholeDocument);
  // Members of a package, and ids that aren't plain, need a locator, which is escaped together
  // with the name. A plain id can simply follow "#".
  if (isInPackage || !IsPlainId(id.View())) return EscapeLocator(AddLocator(name, id).GetString());
  return EscapeLocator(name) + "#" + id;
}

// Unlike `GetText`, this falls back on the URI's own text when the other document has no name, and
// it doesn't record a loss.
String StandIns::GetLocation(ExternalRep const* modified) {
  String const text = LeadsElsewhere(modified) ? GetTextElsewhere(modified) : String();
  return text.IsEmpty() ? EscapeLocator(modified->GetString(modifiedRoot_)) : text;
}

template <class Entry>
String StandIns::GetText(std::span<Entry const> modifiedEntries, Place place) {
  String text;
  for (Entry const entry : modifiedEntries) {
    // Entries that give no text are left out together with their space: "a", a nameless one and
    // "b" give "a b".
    String const entryText = IsNameless(modifiedRoot_, entry) ? String() : GetText(entry, place);
    if (!text.IsEmpty() && !entryText.IsEmpty()) text += u' ';
    text += entryText;
  }
  return text;
}

String StandIns::GetText(FieldData const* modified, Place place) {  // one is empty: a field has ids or URIs
  return GetText(GetEntries<StoredId>(modified), place) + GetText(GetEntries<ExternalRep*>(modified), place);
}

// Goes through the fields of the original, because only its references can be resolved in the
// modified document, and writes the results into the copy.
void StandIns::ConnectReferences(Object* modified, Object* copy) {
  ObjectAccessGuard from(modified), to(copy);
  for (FieldData const& value : from->GetValues()) {
    FieldDescriptor* const field = value.GetField();
    if (!value.IsSet() || !field->IsReference()) continue;
    FieldData* const copied = to->FindValue(field);
    if (!copied) {  // the copy knows the field by its name alone
      copy->SetAttributeValue(field->GetOutputName(), GetText(&value, kInCopy));
      continue;
    }
    // Entries of the original and the copy are matched by index, so they are replaced in place and
    // none is removed.
    for (std::size_t i = 0; i < GetEntries<StoredId>(&value).size(); ++i) {
      if (IsNameless(modifiedRoot_, value.GetIds()[i])) continue;
      copied->EditIds()[i].Replace(StoredId::FromUTF16(GetText(value.GetIds()[i], kInCopy).View()));
    }
    for (std::size_t i = 0; i < GetEntries<ExternalRep*>(&value).size(); ++i) {
      ExternalRep* const uri = value.GetURIs()[i];
      ExternalRep& copiedUri = *copied->GetURIs()[i];
      if (IsNameless(modifiedRoot_, uri)) {
        // The entry is emptied but stays in the list, which keeps the following indexes aligned.
        copiedUri.SetString(String(), true);
      } else if (GetTarget(modifiedRoot_, uri)) {
        copiedUri.SetString(GetText(uri, kInCopy), true);
      } else if (LeadsElsewhere(uri)) {
        String const text = GetTextElsewhere(uri);
        // If the other document has no name, the copy is tied to the target object itself, so the
        // reference isn't lost. URIs that fit none of these cases keep the text they were copied
        // with.
        text.IsEmpty() ? SetTargetObject(copiedUri, copy, uri->GetObject(), true)
                       : copiedUri.SetString(text, true);
      }
    }
  }
}

}  // namespace orvane_api
