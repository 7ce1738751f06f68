/*
 * Finds and removes entries in lists of ids, by a plain scan for short lists and through an index
 * for long ones. The index belongs to an observer of the tree's root and is built by the first
 * search that needs it. Later searches read only what was appended, as long as the version of the
 * list is the same. `Leave` and `Change` drop what changes in the tree make stale.
 */
#include "orvane/structure/internal/long_lists.h"

#include <algorithm>
#include <cassert>

#include "orvane/core/internal/long_list.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {

/// A list of ids as the document holds it.
class IdList {
 public:
  IdList(Object* owner, char16_t const* attribute) : owner_(owner), field_(FindAttribute(owner, attribute)) {}

  Object* GetOwner() const { return owner_; }
  FieldDescriptor* GetField() const { return field_; }
  std::size_t GetSize() const {
    if (!field_) return 0;  // a wrong reference may lead to an object without this attribute
    ObjectAccessGuard const store(owner_);
    FieldData const* const value = store->FindValue(field_);
    return value && value->HoldsIds() ? value->GetIds().size() : 0;
  }
  // Needs a value that holds ids, so callers ask only for lists that `GetSize` found to be long.
  std::uint32_t GetVersion() const {
    ObjectAccessGuard const store(owner_);
    return store->FindValue(field_)->GetIdsVersion();
  }
  /// Null for an id that leads nowhere.
  Object* operator[](std::size_t index) const {
    ObjectAccessGuard const store(owner_);
    return FindTarget(*store, store->FindValue(field_)->GetIds()[index]);
  }

 private:
  Object* owner_;
  FieldDescriptor* field_;
};

namespace {

// Null also when the references can't be resolved or there are several instances.
Object* GetOnlyInstance(Object* occurrence) {
  Targets instances;
  if (ResolveTargets(occurrence, u"instanceRefs", instances).HasError() || instances.size() != 1)
    return nullptr;
  return instances[0].object;
}

Object* GetKey(Object* entry, LongLists::By by) {
  return entry && by == LongLists::By::kInstance ? GetOnlyInstance(entry) : entry;
}

}  // namespace

// --- For callers ---

Object* LongLists::Find(Object* owner, char16_t const* attribute, Object const* sought, By by) {
  IdList const ids(owner, attribute);
  std::size_t const index = FindIndex(ids, sought, by);
  return index == kNone ? nullptr : ids[index];
}

Result LongLists::Remove(Object* owner, char16_t const* attribute, Object const* entry) {
  IdList const ids(owner, attribute);
  std::size_t const index = FindIndex(ids, entry, By::kObject);
  if (index == kNone) return Result();
  // Taken before the removal, which may bring the list below the limit although it has an index.
  bool const isLong = ids.GetSize() >= kLongList;
  Result const result = RemoveReferenceAt(*ObjectAccessGuard(owner), ids.GetField(), static_cast<int>(index));
  if (!isLong || result.HasError()) return result;
  List& list = UseObserver<LongLists>(owner->GetRoot()).lists_[owner];
  // With the version from after the removal, the next search keeps this index instead of building
  // it anew.
  list.version = ids.GetVersion();
  list.order.erase(list.order.begin() + index);
  list.numbers.erase(entry);
  return result;
}

// --- The index ---

std::size_t LongLists::FindIndex(IdList const& ids, Object const* sought, By by) {
  auto const search = [&] {
    std::size_t index = 0;
    while (index < ids.GetSize() && GetKey(ids[index], by) != sought) ++index;
    return index < ids.GetSize() ? index : kNone;
  };
  if (ids.GetSize() < kLongList) return search();
  std::size_t const index = UseObserver<LongLists>(ids.GetOwner()->GetRoot()).FindKnown(ids, sought, by);
  // This repeats the whole scan, so builds with assertions don't gain speed from the index.
  assert(index == search());
  return index;
}

std::size_t LongLists::FindKnown(IdList const& ids, Object const* sought, By by) {
  List& list = lists_[ids.GetOwner()];
  // `Read` starts behind the entries it knows, so it needs an empty index once the version
  // differs.
  if (list.version != ids.GetVersion()) list = List();
  list.version = ids.GetVersion();
  Read(ids, by, list);
  auto const find = [&](std::uint32_t number) {
    // Numbers only grow along the list, which allows a binary search. After the second of the
    // entries 0, 1, 2, 3 is removed, `order` holds 0, 2, 3, and number 3 leads to index 2.
    auto const place = std::ranges::lower_bound(list.order, number);
    if (place == list.order.end() || *place != number) return kNone;
    std::size_t const index = place - list.order.begin();
    return GetKey(ids[index], by) == sought ? index : kNone;
  };
  auto const known = list.numbers.find(sought);
  std::size_t index = known == list.numbers.end() ? kNone : find(known->second);
  for (auto number = list.open.begin(); index == kNone && number != list.open.end(); ++number)
    index = find(*number);
  return index;
}

/// Adds the entries that were appended since the last call.
void LongLists::Read(IdList const& ids, By by, List& list) {
  for (std::size_t i = list.order.size(); i < ids.GetSize(); ++i) {
    Object* const entry = ids[i];
    Object const* const key = GetKey(entry, by);
    // Null keys are recorded too, so that `Change` notices when an occurrence gets its only
    // instance later.
    if (entry && by == By::kInstance) instances_[entry] = key;
    if (!key || !list.numbers.emplace(key, list.next).second) list.open.push_back(list.next);
    list.order.push_back(list.next++);
  }
}

void LongLists::Forget() {
  lists_.clear();
  instances_.clear();
}

// --- Changes in the tree ---

void LongLists::Leave(Object* object) noexcept {
  if (lists_.empty()) return;
  try {
    // Both maps go by address, so a record left behind could be taken for that of a later object
    // at the same place.
    ForEachInTree(object, [&](Object const* each) {
      lists_.erase(each);
      instances_.erase(each);
    });
  } catch (...) {
    Forget();
  }
}

void LongLists::Change(Object* object) noexcept {
  auto const instance = instances_.find(object);
  if (instance == instances_.end()) return;
  try {
    // The record doesn't tell which list the entry is in, so all of them go. The next search
    // builds its index anew.
    if (GetOnlyInstance(object) != instance->second) Forget();
  } catch (...) {
    Forget();
  }
}

}  // namespace orvane_api
