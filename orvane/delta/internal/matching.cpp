#include "orvane/delta/internal/matching.h"

#include <bit>

#include "orvane/model/internal/children.h"
#include "orvane/model/internal/document_place.h"
#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/tree_walker.h"

namespace orvane_api {

// --- Pairs ---

std::size_t Pairs::GetHome(Object const* object) const {
  constexpr std::uint64_t kGoldenRatio = 0x9e3779b97f4a7c15;
  return (reinterpret_cast<std::uintptr_t>(object) * kGoldenRatio) >>
         (64 - std::countr_zero(byMaster_.size()));
}

Pairs::Pair Pairs::Find(Object const* object, Object* Pair::*side, Places const& places) const {
  if (places.empty()) return {};
  for (std::size_t place = GetHome(object); places[place]; place = (place + 1) & (places.size() - 1)) {
    Pair const& pair = pairs_[places[place] - 1];
    if (pair.*side == object) return pair.master ? pair : Pair();
  }
  return {};
}

void Pairs::Enter(std::uint32_t number, Object* Pair::*side, Places& places) const {
  std::size_t place = GetHome(pairs_[number - 1].*side);
  while (places[place]) place = (place + 1) & (places.size() - 1);
  places[place] = number;
}

void Pairs::Add(Object* master, Object* modified) {
  pairs_.push_back({master, modified});
  std::size_t firstToEnter = pairs_.size();
  if (byMaster_.size() * 3 < pairs_.size() * 4) {
    std::size_t const size = std::max<std::size_t>(16, 2 * byMaster_.size());
    byMaster_.assign(size, 0);
    byModified_.assign(size, 0);
    firstToEnter = 1;
  }
  for (std::size_t number = firstToEnter; number <= pairs_.size(); ++number) {
    Enter(static_cast<std::uint32_t>(number), &Pair::master, byMaster_);
    Enter(static_cast<std::uint32_t>(number), &Pair::modified, byModified_);
  }
}

void Pairs::Separate(Object const* modified) {
  for (std::size_t place = GetHome(modified); byModified_[place];
       place = (place + 1) & (byModified_.size() - 1)) {
    Pair& pair = pairs_[byModified_[place] - 1];
    if (pair.modified == modified) pair.master = nullptr;
  }
}

// --- Matching ---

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

namespace {

class Matching {
 public:
  Matching(Object* master, Labels& masterLabels, Pairs& pairs)
      : master_(master), isWhole_(!master->GetOwner()), labels_(masterLabels), pairs_(pairs) {}

  void Run(Object* modified) {
    pairs_.Add(master_, modified);
    TreeWalker walker;
    walker.Enter(modified);
    while (Object* element = walker.Next()) {
      PairByLabel(element);
      walker.Enter(element);
    }
    // Pairs that are made here have their own turn.
    for (std::size_t i = 0; i < pairs_.GetSize(); ++i) {
      Pairs::Pair const pair = pairs_.GetAt(i);
      if (HasLooseChild(pair.modified)) PairChildren(pair.master, pair.modified);
    }
  }

 private:
  void PairByLabel(Object* element) {
    Object* const master = labels_.Find(element, [&](Object* candidate) {
      return IsSameKind(candidate, element) && !pairs_.FindModified(candidate) && IsInMaster(candidate);
    });
    if (master) pairs_.Add(master, element);
  }

  bool IsInMaster(Object* candidate) const {
    if (isWhole_) return true;
    while (candidate && candidate != master_) candidate = candidate->GetOwner();
    return candidate != nullptr;
  }

  /// Whether an element of the modified tree has no partner, and may have one that its label doesn't tell.
  bool IsLoose(Object* element) const { return !labels_.IsLabelled(element) && !pairs_.FindMaster(element); }

  bool HasLooseChild(Object* owner) const {
    for (FieldData const& value : ObjectAccessGuard(owner)->GetValues()) {
      if (!value.HoldsElements()) continue;
      for (Object* child : value.GetElements()) {
        if (IsLoose(child)) return true;
      }
    }
    return false;
  }

  void PairChildren(Object* master, Object* modified) {
    // By class and element name: the elements that are left, and how many were taken.
    struct Row {
      std::vector<Object*> elements;
      std::size_t next = 0;
    };
    std::unordered_map<std::u16string, Row> rows;
    auto const getRow = [&](Object* child) -> Row& {
      std::u16string key(GetElementName(child).View());
      key += static_cast<char16_t>(ObjectAccessGuard(child)->GetClassValue());
      if (IsApplicationRef(child)) key += GetText(child);
      return rows[key];
    };
    ForEachChild(master, [&](Object* child) {
      if (!labels_.IsLabelled(child) && !pairs_.FindModified(child)) getRow(child).elements.push_back(child);
    });
    ForEachChild(modified, [&](Object* child) {
      if (!IsLoose(child)) return;
      Row& row = getRow(child);
      if (row.next < row.elements.size()) pairs_.Add(row.elements[row.next++], child);
    });
  }

  /// An `ApplicationRef` is another one when it says anything else.
  static std::u16string GetText(Object* applicationRef) {
    ApplicationLabels::Label const label(applicationRef);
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
};

/// Two documents are always versions of one. Other trees are unless their labels tell them apart.
bool AreVersions(Object* master, Object* modified, Labels& masterLabels) {
  if (!IsSameKind(master, modified)) return false;
  if (IsDocument(master)) return true;
  if (!masterLabels.IsLabelled(master) && !masterLabels.IsLabelled(modified)) return true;
  return masterLabels.Find(modified, [&](Object* candidate) { return candidate == master; }) != nullptr;
}

}  // namespace

void MatchTrees(Object* master, Object* modified, Labels& masterLabels, Pairs& pairs) {
  if (AreVersions(master, modified, masterLabels)) Matching(master, masterLabels, pairs).Run(modified);
}

}  // namespace orvane_api
