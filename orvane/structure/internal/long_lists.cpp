#include "orvane/structure/internal/long_lists.h"

#include <algorithm>

#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/structure/internal/steps.h"

namespace orvane_api {

/// A list as it stands in the document.
class IdList {
 public:
  IdList(Object* owner, char16_t const* attribute) : owner_(owner), field_(FindAttribute(owner, attribute)) {}

  Object* GetOwner() const { return owner_; }
  FieldDescriptor* GetField() const { return field_; }
  std::size_t GetSize() const {
    if (!field_) return 0;  // a wrong reference may lead to any class
    ObjectAccessGuard const store(owner_);
    FieldData const* const value = store->FindValue(field_);
    return value && value->HoldsIds() ? value->GetIds().size() : 0;
  }
  /// Without finding what the ids lead to.
  bool Names(Object const* object) const {
    ObjectAccessGuard const store(owner_), target(object);
    StoredId const id = target->GetStoredId();
    return std::ranges::any_of(store->FindValue(field_)->GetIds(), [&](StoredId const each) {
      Object const* const linked = each.GetObject();
      return linked ? linked == object : each.Equals(id);
    });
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

/// What shorter lists hold isn't worth remembering.
constexpr std::size_t kLong = 64;

Object* GetOnlyInstance(Object* occurrence) {
  Targets instances;
  if (ResolveTargets(occurrence, u"instanceRefs", instances).HasError() || instances.size() != 1)
    return nullptr;
  return instances[0].object;
}

Object* GetKey(Object* entry, LongLists::By by) {
  return entry && by == LongLists::By::kInstance ? GetOnlyInstance(entry) : entry;
}

/// Sets a flag for as long as it lives.
class Flag {
 public:
  explicit Flag(bool& flag) : flag_(flag) { flag_ = true; }
  Flag(Flag const&) = delete;
  Flag& operator=(Flag const&) = delete;
  ~Flag() { flag_ = false; }

 private:
  bool& flag_;
};

}  // namespace

// --- For callers ---

Object* LongLists::Find(Object* owner, char16_t const* attribute, Object const* sought, By by) {
  IdList const ids(owner, attribute);
  if (ids.GetSize() >= kLong) {
    std::size_t const index = UseObserver<LongLists>(owner->GetRoot()).FindIndex(ids, sought, by);
    return index == kNone ? nullptr : ids[index];
  }
  for (std::size_t i = 0; i < ids.GetSize(); ++i) {
    if (GetKey(ids[i], by) == sought) return ids[i];
  }
  return nullptr;
}

Result LongLists::Append(Object* owner, char16_t const* attribute, Object* entry) {
  if (IdList(owner, attribute).GetSize() < kLong) return AddReference(owner, attribute, entry);
  Flag const own(UseObserver<LongLists>(owner->GetRoot()).isOwnChange_);
  return AddReference(owner, attribute, entry);
}

Result LongLists::Remove(Object* owner, char16_t const* attribute, Object const* entry) {
  IdList const ids(owner, attribute);
  if (ids.GetSize() < kLong)
    return RemoveReferenceTo(*ObjectAccessGuard(owner), String(attribute, -1), entry);
  auto& lists = UseObserver<LongLists>(owner->GetRoot());
  std::size_t const index = lists.FindIndex(ids, entry, By::kObject);
  if (index == kNone) return Result();
  Flag const own(lists.isOwnChange_);
  Result const result = RemoveReferenceAt(*ObjectAccessGuard(owner), ids.GetField(), static_cast<int>(index));
  if (result.HasError()) return result;
  List& list = lists.lists_[owner];
  list.order.erase(list.order.begin() + index);
  list.numbers.erase(entry);
  return result;
}

// --- What is known ---

std::size_t LongLists::FindIndex(IdList const& ids, Object const* sought, By by) {
  List& list = lists_[ids.GetOwner()];
  for (bool isAnew : {false, true}) {
    if (isAnew && by == By::kObject && !ids.Names(sought)) break;
    if (isAnew) list = List();
    Read(ids, by, list);
    auto const known = list.numbers.find(sought);
    if (known != list.numbers.end()) {
      std::size_t const index = std::ranges::lower_bound(list.order, known->second) - list.order.begin();
      if (GetKey(ids[index], by) == sought) return index;
    } else if (list.isCurrent) {
      for (std::uint32_t const number : list.open) {
        auto const place = std::ranges::lower_bound(list.order, number);
        if (place == list.order.end() || *place != number) continue;
        std::size_t const index = place - list.order.begin();
        if (GetKey(ids[index], by) == sought) return index;
      }
      break;
    }
  }
  return kNone;
}

/// Goes on behind the entries that are known.
void LongLists::Read(IdList const& ids, By by, List& list) {
  std::size_t const size = ids.GetSize();
  if (size < list.order.size()) list = List();
  for (std::size_t i = list.order.size(); i < size; ++i) {
    Object* const entry = ids[i];
    Object const* const key = GetKey(entry, by);
    if (entry && by == By::kInstance) instances_[entry] = key;
    if (!key || !list.numbers.emplace(key, list.next).second) list.open.push_back(list.next);
    list.order.push_back(list.next++);
  }
}

void LongLists::Forget() {
  lists_.clear();
  instances_.clear();
}

// --- What happens in the tree ---

void LongLists::Leave(Object* object) noexcept {
  if (lists_.empty()) return;
  try {
    ForEachInTree(object, [&](Object const* each) {
      lists_.erase(each);
      instances_.erase(each);
    });
  } catch (...) {
    Forget();
  }
}

void LongLists::Change(Object* object) noexcept {
  if (isOwnChange_) return;
  auto const list = lists_.find(object);
  if (list != lists_.end()) list->second.isCurrent = false;
  auto const instance = instances_.find(object);
  if (instance == instances_.end()) return;
  try {
    if (GetOnlyInstance(object) != instance->second) Forget();
  } catch (...) {
    Forget();
  }
}

}  // namespace orvane_api
