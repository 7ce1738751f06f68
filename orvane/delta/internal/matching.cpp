/*
 * Pairs the elements of two trees and finds either partner from the other. The pairs lie in one
 * list, in the order of adding, and two hash tables of equal size hold their numbers, one for each
 * side. `MatchTrees` compares the roots, then `Matching::Run` pairs them, then elements with
 * common labels, and last the remaining children below each pair. That last step reads the same
 * list that it extends, so it works its way down the trees.
 */
#include "orvane/delta/internal/matching.h"

#include <bit>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/trees/children.h"

namespace orvane_api {

// --- Pairs ---

std::size_t Pairs::FindSlot(Index const& index, Object const* object) const {
  // The number of slots is a power of two, and the shift keeps as many top bits as an index needs:
  // with 16 slots and a 64-bit `size_t`, it is 60 and leaves 4 bits. There must be a free slot, or
  // the search for an unknown object would never end.
  constexpr std::uint64_t kGoldenRatio = 0x9e3779b97f4a7c15;
  std::size_t const last = index.slots.size() - 1;
  std::size_t slot = (reinterpret_cast<std::uintptr_t>(object) * kGoldenRatio) >> std::countl_zero(last);
  while (index.slots[slot] && pairs_[index.slots[slot] - 1].*index.side != object) slot = (slot + 1) & last;
  return slot;
}

Pairs::Pair Pairs::GetPair(Index const& index, Object const* object) const {
  std::uint32_t const number = index.slots.empty() ? 0 : index.slots[FindSlot(index, object)];
  return number && pairs_[number - 1].master ? pairs_[number - 1] : Pair();
}

void Pairs::Grow(Index& index) const {
  index.slots.assign(std::max<std::size_t>(16, 2 * index.slots.size()), 0);
  for (std::uint32_t number = 1; number <= pairs_.size(); ++number) {
    index.slots[FindSlot(index, pairs_[number - 1].*index.side)] = number;
  }
}

bool Pairs::Add(Object* master, Object* modified) {
  // Grows once three quarters of the slots are used: of 16 slots, 12 are filled when the 13th pair
  // comes, and 16 * 3 <= 12 * 4 holds. Both tables grow together, so one check is enough.
  if (byMaster_.slots.size() * 3 <= pairs_.size() * 4) {
    Grow(byMaster_);
    Grow(byModified_);
  }
  // Must come after growing, which refills the table and would leave this reference dangling.
  std::uint32_t& slot = byMaster_.slots[FindSlot(byMaster_, master)];
  if (slot) return false;
  pairs_.push_back({master, modified});
  slot = static_cast<std::uint32_t>(pairs_.size());
  byModified_.slots[FindSlot(byModified_, modified)] = slot;
  return true;
}

// The slots stay filled, so that searches still pass over them to objects further on. The old
// master no longer matches and can be paired again. An `Add` must have come before, as there are
// no slots until then.
void Pairs::Separate(Object const* modified) {
  std::uint32_t const number = byModified_.slots[FindSlot(byModified_, modified)];
  if (number) pairs_[number - 1].master = nullptr;
}

// Tries the pairs that follow the two latest finds before it turns to the hash table. A find in
// the table replaces the position used less recently, and an object without a pair moves neither.
Pairs::Pair PairWalk::Find(Pairs::Index const& index, Object const* object) {
  for (int i : {last_, 1 - last_}) {
    if (next_[i] >= pairs_.GetSize() || pairs_.GetAt(next_[i]).*index.side != object) continue;
    last_ = i;
    Pairs::Pair const& pair = pairs_.GetAt(next_[i]++);
    return pair.master ? pair : Pairs::Pair();
  }
  if (index.slots.empty()) return {};
  std::uint32_t const number = index.slots[pairs_.FindSlot(index, object)];
  if (!number) return {};
  last_ = 1 - last_;
  // Numbers start at 1 and indexes at 0, so this is already the index of the following pair: pair
  // 7 lies at index 6.
  next_[last_] = number;
  return pairs_.GetAt(number - 1).master ? pairs_.GetAt(number - 1) : Pairs::Pair();
}

// --- Matching ---

namespace {

/// Whether two elements have the same class and element name. Only such elements can be paired.
bool IsSameKind(Object const* a, Object const* b) {
  ElementName nameOfA, nameOfB;
  {
    ObjectAccessGuard storeOfA(a), storeOfB(b);
    if (storeOfA->GetClassValue() != storeOfB->GetClassValue()) return false;
    nameOfA = storeOfA->GetElementName();
    nameOfB = storeOfB->GetElementName();
  }
  if (nameOfA == nameOfB && nameOfA == ElementName::kOutputNameOfClass) return true;
  return GetElementName(a) == GetElementName(b);
}

class Matching {
 public:
  Matching(Object* master, Labels& masterLabels, Pairs& pairs, bool hasNamedUserData)
      : master_(master),
        isWhole_(!master->GetOwner()),
        labels_(masterLabels),
        pairs_(pairs),
        hasNamedUserData_(hasNamedUserData) {}

  void Run(Object* modified) {
    // The roots come first, so that `Add` refuses `master_` to an element further down that shares
    // its label.
    pairs_.Add(master_, modified);
    TreeWalker walker;
    walker.Enter(modified);
    while (Object* element = walker.Next()) {
      PairByLabel(element);
      walker.Enter(element);
    }
    // `PairChildren` adds further pairs at the end, so the loop reaches their children, too.
    PairWalk walk(pairs_);
    for (std::size_t i = 0; i < pairs_.GetSize(); ++i) {
      Pairs::Pair const pair = pairs_.GetAt(i);
      if (CanPairChildren(pair.modified, walk)) PairChildren(pair.master, pair.modified);
    }
  }

 private:
  // The test itself adds the pair, so the result of `Find` isn't needed. A candidate of another
  // kind or outside `master_` may still suit another element, but one that `Add` refuses has its
  // partner already.
  void PairByLabel(Object* element) {
    labels_.Find(element, [&](Object* candidate) {
      if (!IsSameKind(candidate, element) || !IsInMaster(candidate)) return Labels::Match::kNo;
      return pairs_.Add(candidate, element) ? Labels::Match::kYes : Labels::Match::kNever;
    });
  }

  bool IsInMaster(Object* candidate) const {
    if (isWhole_) return true;
    while (candidate && candidate != master_) candidate = candidate->GetOwner();
    return candidate != nullptr;
  }

  /// Whether an element of the modified tree has neither partner nor label, so that its order can pair it.
  bool CanPairByOrder(Object* element) const {
    return !pairs_.FindMaster(element) && !labels_.IsLabelled(element);
  }

  // Asks the same as `CanPairByOrder`, but through the walk, and spares `PairChildren` its rows
  // when no child is left to pair.
  bool CanPairChildren(Object* owner, PairWalk& walk) const {
    ObjectAccessGuard store(owner);
    for (FieldData const& value : store->GetValues()) {
      if (!value.HoldsElements()) continue;
      for (Object* child : value.GetElements()) {
        if (!walk.FindMaster(child) && !labels_.IsLabelled(child)) return true;
      }
    }
    return false;
  }

  // Each child takes the next unused element from the master's row of its kind. With A1, A2, A3 in
  // the master and B1, B2 in the other tree, A1-B1 and A2-B2 become pairs, and A3 stays without a
  // partner.
  void PairChildren(Object* master, Object* modified) {
    // The master's unpaired children with one class and element name. Those before `next` are paired by now.
    struct Row {
      VectorOf<Object*> elements;
      std::size_t next = 0;
    };
    HashMapOf<std::u16string, Row> rows;
    auto const getRow = [&](Object* child) -> Row& {
      std::u16string key(1, static_cast<char16_t>(ObjectAccessGuard(child)->GetClassValue()));
      key += GetElementName(child).View();
      if (IsApplicationRef(child)) key += GetText(child);
      if (hasNamedUserData_) key += GetUserDataName(child).View();
      return rows[key];
    };
    ForEachChild(master, [&](Object* child) {
      if (!labels_.IsLabelled(child) && !pairs_.FindModified(child)) getRow(child).elements.push_back(child);
    });
    ForEachChild(modified, [&](Object* child) {
      if (!CanPairByOrder(child)) return;
      Row& row = getRow(child);
      if (row.next < row.elements.size()) pairs_.Add(row.elements[row.next++], child);
    });
  }

  /// `ApplicationRef`s are paired only if this text is the same.
  static std::u16string GetText(Object* applicationRef) {
    ApplicationLabels::Label const label(applicationRef);
    // The line break after each part keeps `ab` with `c` apart from `a` with `bc`.
    std::u16string text;
    for (String const* part : {&label.application, &label.label, &label.version}) {
      text += part->View();
      text += u'\n';
    }
    return text;
  }

  template <class Function>
  static void ForEachChild(Object* owner, Function function) {
    Array<Object*> children;
    GetElements(owner, children);
    for (Object* child : children) function(child);
  }

  Object* master_;
  bool isWhole_;
  Labels& labels_;
  Pairs& pairs_;
  bool hasNamedUserData_;
};

/// Two documents always count as versions of one. So do other trees, unless their labels differ.
bool AreVersions(Object* master, Object* modified, Labels& masterLabels) {
  if (!IsSameKind(master, modified)) return false;
  if (IsDocument(master)) return true;
  // If either root has a label, only a common label that leads to `master` itself counts.
  if (!masterLabels.IsLabelled(master) && !masterLabels.IsLabelled(modified)) return true;
  return masterLabels.Find(modified, [&](Object* candidate) {
    return candidate == master ? Labels::Match::kYes : Labels::Match::kNo;
  }) != nullptr;
}

}  // namespace

void MatchTrees(Object* master, Object* modified, Labels& masterLabels, Pairs& pairs, bool hasNamedUserData) {
  if (!AreVersions(master, modified, masterLabels)) return;
  Matching(master, masterLabels, pairs, hasNamedUserData).Run(modified);
}

}  // namespace orvane_api
