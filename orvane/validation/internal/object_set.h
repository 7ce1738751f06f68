#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "orvane/core/containers.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane60::validation {

using orvane_api::ExternalRep;
using orvane_api::FieldData;
using orvane_api::HashMapOf;
using orvane_api::HashSetOf;
using orvane_api::Object;
using orvane_api::ObjectAccessGuard;
using orvane_api::StoredId;
using orvane_api::String;
using orvane_api::VectorOf;

/// The name of a field that leads from an object to others: to its children, like "Bound", or to the targets
/// of its references, like "masterRef".
using Step = std::u16string_view;

/// The value of a field, null when it has none. Objects have few values, so this is faster than to look the
/// field up.
FieldData const* FindValue(ObjectAccessGuard const& store ORVANE_LENT, Step field);
inline bool HasValue(Object* object, Step field) {
  return FindValue(ObjectAccessGuard(object), field) != nullptr;
}
/// The text of an attribute, or its default.
String GetText(Object* object, Step attribute);

bool IsKindOf(Object const* object, short classValue);

/// Null for an unresolved reference, and for data in other formats.
Object* GetTarget(ExternalRep const& reference);

/// Calls the function for each object that a value leads to. Skips unresolved references.
template <class Function>
void ForEachTarget(ObjectAccessGuard const& store, FieldData const& value, Function function) {
  if (value.HoldsElements()) {
    for (Object* child : value.GetElements()) function(child);
  } else if (value.HoldsIds()) {
    for (StoredId const id : value.GetIds()) {
      if (Object* target = store->ResolveId(id)) function(target);
    }
  } else if (value.HoldsURIs()) {
    for (ExternalRep const* reference : value.GetURIs()) {
      if (Object* target = GetTarget(*reference)) function(target);
    }
  }
}

/// Calls the function for each object that a step leads to.
template <class Function>
void ForEachReached(Object* object, Step step, Function function) {
  ObjectAccessGuard const store(object);
  if (FieldData const* value = FindValue(store, step)) ForEachTarget(store, *value, function);
}
/// The same for several steps, but in no particular order.
template <class Function>
void ForEachReached(Object* object, std::initializer_list<Step> steps, Function function) {
  ObjectAccessGuard const store(object);
  for (FieldData const& value : store->GetValues()) {
    if (!value.HasValue() || std::ranges::find(steps, value.GetField()->GetName().View()) == steps.end())
      continue;
    ForEachTarget(store, value, function);
  }
}

/// Objects in the order in which they were found, each once.
class ObjectSet {
 public:
  ObjectSet() = default;
  explicit ObjectSet(Object* object) { Add(object); }

  bool IsEmpty() const { return objects_.empty(); }
  std::size_t GetSize() const { return objects_.size(); }
  Object* operator[](std::size_t index) const { return objects_[index]; }
  auto begin() const { return objects_.begin(); }
  auto end() const { return objects_.end(); }
  /// Whether they are the same objects in the same order.
  bool operator==(ObjectSet const& other) const { return objects_ == other.objects_; }

  bool Contains(Object const* object) const;
  bool Contains(ObjectSet const& others) const;
  void Add(Object* object);

  /// The objects to which the step leads from all members.
  ObjectSet Follow(Step step) const;
  ObjectSet Select(short classValue) const;
  /// The result contains null if a member is a root, which has no owner.
  ObjectSet GetOwners() const;
  bool AreAllKindOf(short classValue) const;

 private:
  /// The object's slot in `index_`, or the free slot for it.
  std::size_t FindSlot(Object const* object) const;

  VectorOf<Object*> objects_;
  VectorOf<std::uint32_t> index_;  // a hash table of their numbers (from 1 on), used once there are many
};

/// The members of the first set, then the others of the second.
ObjectSet operator|(ObjectSet first, ObjectSet const& second);
/// The members of the first set that aren't in the second.
ObjectSet operator-(ObjectSet const& first, ObjectSet const& second);

inline ObjectSet Follow(Object* object, Step step) { return ObjectSet(object).Follow(step); }

/// The first object to which the step leads more than once from `objects`; null when there is none.
Object* FindSharedTarget(ObjectSet const& objects, Step step);

}  // namespace orvane60::validation
