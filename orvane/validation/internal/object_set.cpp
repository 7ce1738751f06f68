/*
 * Reads the values of objects by field name, and keeps sets of objects that remember the order in
 * which they were found. A set is a plain list at first; `Add` builds a hash table beside it once
 * the list is long, and `Contains` then switches to the table. The set operations build their
 * results through `Add`, which drops duplicates and keeps the order predictable.
 */
#include "orvane/validation/internal/object_set.h"

#include <algorithm>
#include <bit>

#include "orvane/core/handle.h"
#include "orvane/core/internal/long_list.h"
#include "orvane/model/internal/values/values.h"

namespace orvane60::validation {
namespace {

constexpr std::size_t kMany = std::min<std::size_t>(16, orvane_api::kLongList);

}  // namespace

// A field that is present but has no value counts as missing. The result points into the values of
// `store`, so it must not outlive the guard.
FieldData const* FindValue(ObjectAccessGuard const& store, Step field) {
  for (FieldData const& value : store->GetValues()) {
    if (value.HasValue() && value.GetField()->GetName().View() == field) return &value;
  }
  return nullptr;
}

String GetText(Object* object, Step attribute) {
  ObjectAccessGuard const store(object);
  String text;
  if (FieldData const* value = FindValue(store, attribute)) {
    orvane_api::GetValue(*store, value->GetField(), text);
    return text;
  }
  // Without a stored value the class supplies the default. The text stays empty if the object has
  // no class or the class has no such attribute.
  auto* const objectClass = store->GetClass();
  auto* const field = objectClass ? objectClass->FindField(attribute, orvane_api::kAttributes) : nullptr;
  return field ? field->GetDefault() : text;
}

bool IsKindOf(Object const* object, short classValue) {
  auto* const objectClass = ObjectAccessGuard(object)->GetClass();
  return objectClass && objectClass->IsSubClass(classValue);
}

Object* GetTarget(ExternalRep const& reference) {
  if (Object* target = reference.GetObject()) return target;
  orvane_api::Handle handle;
  return reference.GetHandle(0, handle) ? handle.GetObject() : nullptr;
}

// `FindSlot` needs a table, so an empty `index_` must take the linear search.
bool ObjectSet::Contains(Object const* object) const {
  if (!index_.empty()) return index_[FindSlot(object)] != 0;
  return std::ranges::find(objects_, object) != objects_.end();
}

// Order plays no part, and an empty set is contained in any other.
bool ObjectSet::Contains(ObjectSet const& others) const {
  return std::ranges::all_of(others, [this](Object const* object) { return Contains(object); });
}

// The table stays at most half full. If `kMany` is 16, the 17th object creates a table of
// bit_ceil(68) = 128 slots; it serves up to 64 objects, and the 65th replaces it with
// bit_ceil(260) = 512 slots.
void ObjectSet::Add(Object* object) {
  if (Contains(object)) return;
  objects_.push_back(object);
  // The object must already be in `objects_`, as `FindSlot` compares through that list. Numbers
  // start at 1 because 0 marks a free slot.
  auto const enter = [this](std::size_t number) {
    index_[FindSlot(objects_[number - 1])] = static_cast<std::uint32_t>(number);
  };
  if (objects_.size() <= std::max(kMany, index_.size() / 2)) {
    if (!index_.empty()) enter(objects_.size());
    return;
  }
  // A slot depends on the size of the table, so all numbers are cleared and entered again.
  index_.assign(std::bit_ceil(objects_.size() * 4), 0);
  for (std::size_t number = 1; number <= objects_.size(); ++number) enter(number);
}

std::size_t ObjectSet::FindSlot(Object const* object) const {
  // The upper half of the product is used, as the low bits of aligned addresses hardly differ.
  std::uint64_t const hash = reinterpret_cast<std::uintptr_t>(object) * 0x9E3779B97F4A7C15u >> 32;
  // The mask works as a remainder because the size is a power of two. The probing below ends
  // because there are always free slots.
  std::size_t slot = hash & (index_.size() - 1);
  while (index_[slot] && objects_[index_[slot] - 1] != object) slot = (slot + 1) & (index_.size() - 1);
  return slot;
}

ObjectSet ObjectSet::Follow(Step step) const {
  ObjectSet reached;
  for (Object* object : objects_) {
    ForEachReached(object, step, [&](Object* target) { reached.Add(target); });
  }
  return reached;
}

ObjectSet ObjectSet::Select(short classValue) const {
  ObjectSet selected;
  for (Object* object : objects_) {
    if (IsKindOf(object, classValue)) selected.Add(object);
  }
  return selected;
}

ObjectSet ObjectSet::GetOwners() const {
  ObjectSet owners;
  for (Object* object : objects_) owners.Add(object->GetOwner());
  return owners;
}

// True for an empty set.
bool ObjectSet::AreAllKindOf(short classValue) const {
  return std::ranges::all_of(objects_, [=](Object const* object) { return IsKindOf(object, classValue); });
}

ObjectSet operator|(ObjectSet first, ObjectSet const& second) {
  for (Object* object : second) first.Add(object);
  return first;
}

ObjectSet operator-(ObjectSet const& first, ObjectSet const& second) {
  ObjectSet rest;
  for (Object* object : first) {
    if (!second.Contains(object)) rest.Add(object);
  }
  return rest;
}

// A target goes to `reached` the first time and to `shared` after that. The targets A, B, B, A
// give A, since the order of `reached` decides and not which one was repeated first.
Object* FindSharedTarget(ObjectSet const& objects, Step step) {
  ObjectSet reached, shared;
  for (Object* object : objects) {
    ForEachReached(object, step,
                   [&](Object* target) { (reached.Contains(target) ? shared : reached).Add(target); });
  }
  for (Object* target : reached) {
    if (shared.Contains(target)) return target;
  }
  return nullptr;
}

}  // namespace orvane60::validation
