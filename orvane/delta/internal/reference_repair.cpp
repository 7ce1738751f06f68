/*
 * Repairs the reference fields of elements after ids have changed or elements were deleted.
 * `IdChanges` maps former ids to new ones and uses the map on reference text as well as on stored
 * values. `DropLostReferences` first collects the ids of the deleted trees in a `LostReferences`,
 * then walks the remaining tree and takes out the entries that lead to them. Both ways end in
 * `SetReference`, where an empty text means removal, so loops over a list run from its last entry
 * to its first.
 */
#include "orvane/delta/internal/reference_repair.h"

#include <algorithm>
#include <span>

#include "orvane/documents/internal/locators.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/id_value.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

String MakeFragment(String const& id) { return EscapeLocator("#" + id); }

/// Replaces one entry of a field; an empty text takes it out.
void SetReference(ClassData& store, FieldDescriptor* field, int index, String const& text) {
  // Only a list uses the index. Removing an entry of a list moves the later ones forward, so a
  // caller that removes several must begin with the highest index.
  if (field->IsReferenceList()) {
    text.IsEmpty() ? RemoveReferenceAt(store, field, index)
                   : SetReferenceAt(store, field, index, Reference(text));
  } else {
    text.IsEmpty() ? ResetValue(store, field) : SetValue(store, field, Reference(text));
  }
}

}  // namespace

// Tokens keep their form, with or without "#". With the changes a to b, and c to nothing, "#a c d"
// becomes "#b d". Once there are changes, any white space between tokens comes out as a single
// space.
String IdChanges::Translate(String const& text) const {
  if (changes_.empty()) return text;
  String translated;
  ForEachToken(text.View(), kWhiteSpace, [&](std::u16string_view token) {
    bool const isFragment = token.starts_with(u'#');
    auto const change = changes_.find(std::u16string(GetNamedId(token)));
    bool const isChanged = change != changes_.end();
    // Leaves before the separator is added, so that a dropped token leaves no double space.
    if (isChanged && change->second.IsEmpty()) return;
    if (!translated.IsEmpty()) translated += u' ';
    translated += !isChanged ? String(token) : isFragment ? MakeFragment(change->second) : change->second;
  });
  return translated;
}

void IdChanges::Apply(Object* element) const {
  if (changes_.empty()) return;
  // Null means that the id has no change, while a pointer to an empty string means that the
  // reference must go. The pointers lead into `changes_`, which stays as it is during the loops.
  auto const find = [&](StoredId id) {
    auto const change = id.IsUnset() ? changes_.end() : changes_.find(std::u16string(id.ToString().View()));
    return change == changes_.end() ? nullptr : &change->second;
  };
  ObjectAccessGuard store(element);
  for (FieldData& value : store->GetValues()) {
    FieldDescriptor* const field = value.GetField();
    if (value.HoldsIds()) {
      // Runs backwards because an empty new id removes the entry: the indexes still to come are
      // lower and don't shift.
      for (std::size_t i = value.GetIds().size(); i-- > 0;) {
        String const* const changed = find(value.GetIds()[i]);
        if (changed) SetReference(*store, field, static_cast<int>(i), *changed);
      }
    } else if (value.HoldsURIs()) {
      for (std::size_t i = value.GetURIs().size(); i-- > 0;) {
        String const* const changed = find(value.GetURIs()[i]->GetFragment(element));
        // An empty id is passed on without "#", or `SetReference` would see a text and keep the
        // entry.
        if (changed)
          SetReference(*store, field, static_cast<int>(i),
                       changed->IsEmpty() ? *changed : MakeFragment(*changed));
      }
    }
  }
}

// With a to b here and b to c in `later`, a then leads to c, and b to c is added. The chaining
// must come before the insertion, or the inserted changes would be chained with each other. Where
// both maps have a former id, `insert` keeps the entry that is here.
void IdChanges::AddLater(IdChanges const& later) {
  for (auto& [former, id] : changes_) {
    auto const next = later.changes_.find(std::u16string(id.View()));
    if (next != later.changes_.end()) id = next->second;
  }
  changes_.insert(later.changes_.begin(), later.changes_.end());
}

// --- References to deleted elements ---

void EnterId(Object* element, IdTable& ids) {
  ObjectAccessGuard const store(element);
  if (!store->GetStoredId().IsEmpty()) ids.Insert(store->GetStoredId(), element);
}

namespace {

/// Whether the list is a path of instances, which leads to one part of an assembly.
bool IsPath(FieldDescriptor const* field) {
  String const& owner = field->GetOwner()->GetName();
  return field->GetName() == u"instanceRefs" && (owner == u"Occurrence" || owner == u"PathIs");
}

// Keeps references to the caller's sets and function, so it must not outlive them.
class LostReferences {
 public:
  LostReferences(ElementSet const& deleted, ElementSet const& newElements,
                 std::function<bool(Object*)> const& hasHeir)
      : deleted_(deleted), newElements_(newElements), hasHeir_(hasHeir) {
    // `deleted_` has only the roots, but a reference may lead to any element below them, so the
    // ids of whole trees are entered.
    for (Object* top : deleted) {
      ForEachInTree(top, [&](Object* element) { EnterId(element, ids_); });
    }
  }

  void DropFrom(Object* element) {
    ObjectAccessGuard store(element);
    for (FieldData& value : store->GetValues()) {
      if (value.HoldsIds()) {
        Drop(*store, value.GetField(), value.EditIds());
      } else if (value.HoldsURIs() && value.GetField()->GetType() != kExternalField) {
        Drop(*store, value.GetField(), value.EditURIs());
      }
    }
  }

  VectorOf<AttributeWithLoss> TakeLosses() { return std::move(losses_); }

 private:
  // With x and y lost, the entries a x b y become a b x y, and the indexes 3 and 2 are removed.
  // The partition is stable, so the entries that stay keep their order.
  template <class Entry>
  void Drop(ClassData& store, FieldDescriptor* field, std::span<Entry> entries) {
    auto const stays = [&](Entry entry) { return !IsLost(store, entry); };
    // Move the lost entries to the end of the list, where removing them shifts no others.
    auto const firstLost = std::stable_partition(entries.begin(), entries.end(), stays);
    if (firstLost == entries.end()) return;
    bool const isReported = !field->IsReferenceList() || IsPath(field);
    String before, left;
    // Read after the partition, so that the text of what is left is the beginning of this one.
    if (isReported) GetValue(store, field, before);
    for (auto i = entries.end() - entries.begin(); i-- > firstLost - entries.begin();)
      SetReference(store, field, static_cast<int>(i), String());
    if (!isReported) return;
    GetValue(store, field, left);
    // From "a b x y" with "a b" left, the lost part starts at 3 + 1 = 4, behind the space: "x y".
    String const lost = left.IsEmpty() ? before : before.Substring(left.GetLength() + 1);
    losses_.push_back({store.GetObject(), field, lost, left});
  }

  bool IsDeleted(Object* element) const { return deleted_.contains(element->GetRoot()); }

  /// Whether another element has taken over the id of a deleted one.
  bool IsTakenOver(ClassData& store, StoredId id) const {
    // Both callers look the id up in `ids_` first, so `hasHeir_` gets an element and not null. It
    // is asked only about an heir that is new.
    Object* const heir = store.ResolveId(id);
    return heir && (!newElements_.contains(heir) || hasHeir_(ids_.Find(id)));
  }

  bool IsLost(ClassData& store, StoredId id) const {
    IdValue const value(id);
    // Without an id to compare, the object that the entry holds decides.
    if (value->IsEmpty()) return id.GetObject() && IsDeleted(id.GetObject());
    return ids_.Find(*value) && !IsTakenOver(store, *value);
  }

  bool IsLost(ClassData& store, ExternalRep* uri) const {
    Object* const target = uri->GetObject();
    // A target that is still in a living tree settles the matter, whatever ids the deleted
    // elements had.
    if (target && !IsDeleted(target)) return false;
    ObjectAccessGuard const targetStore(target);
    StoredId const id = target ? targetStore->GetStoredId() : uri->GetFragment(store.GetObject());
    // A target without an id is a deleted one here, and nothing can take its place. With neither
    // target nor id, the entry leads to no deleted element and stays.
    if (id.IsEmpty()) return target != nullptr;
    if (!ids_.Find(id)) return false;
    if (!IsTakenOver(store, id)) return true;
    // The entry still holds the deleted object, so it gets the id as its text, which now belongs
    // to the heir.
    if (target) uri->SetString("#" + id.ToString(), true);
    return false;
  }

  ElementSet const& deleted_;
  ElementSet const& newElements_;
  std::function<bool(Object*)> const& hasHeir_;
  IdTable ids_;
  VectorOf<AttributeWithLoss> losses_;
};

}  // namespace

VectorOf<AttributeWithLoss> DropLostReferences(Object* root, ElementSet const& deleted,
                                               ElementSet const& newElements,
                                               std::function<bool(Object*)> const& hasHeir) {
  // Without deleted elements there is nothing to lose, which saves the walk through the tree.
  if (deleted.empty()) return {};
  LostReferences lost(deleted, newElements, hasHeir);
  ForEachInTree(root, [&](Object* element) {
    if (!newElements.contains(element)) lost.DropFrom(element);
  });
  return lost.TakeLosses();
}

}  // namespace orvane_api
