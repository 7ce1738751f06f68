/*
 * Finds child number n of those that pass a class filter without starting at the front each time.
 * `ClassCounts::Find` copies the remembered count nearest to the number, lets `ClassCount::Seek`
 * walk on from there, and keeps the result as the latest. The counts stay right only if `Remove`
 * is told of children that leave the list.
 */
#include "orvane/model/internal/objects/class_counts.h"

#include <algorithm>

#include "orvane/model/internal/classes/class_link.h"
#include "orvane/model/internal/objects/element_list.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

std::uint32_t GetDistance(std::uint32_t a, std::uint32_t b) { return std::max(a, b) - std::min(a, b); }

}  // namespace

bool ClassFilter::Takes(Object const& child) const {
  return takesDerived ? child.IsSubClass(classValue) : child.Is(classValue);
}

// --- One search ---

ClassCount::ClassCount(ClassFilter filter) : filter_(filter), classChanges_(ClassValues::changes) {}

bool ClassCount::IsFor(ClassFilter filter) const {
  return filter_ == filter && classChanges_ == ClassValues::changes;
}

// Numbers start at 0. A hit leaves the count just before the child found, so deleting that child
// needs no correction, and the same number then leads to its successor.
Object* ClassCount::Seek(ElementList const& children, std::uint32_t number) {
  sought_ = number;
  while (taken_ > number) taken_ -= filter_.Takes(*children.GetAt(--counted_));
  while (Object* const next = children.GetAt(counted_)) {
    bool const isTaken = filter_.Takes(*next);
    if (isTaken && taken_ == number) return next;
    taken_ += isTaken;
    ++counted_;
  }
  return nullptr;
}

void ClassCount::Remove(Object const& child, std::uint32_t index) {
  if (index >= counted_) return;
  --counted_;
  taken_ -= filter_.Takes(child);
}

// --- The last searches ---

Object* ClassCounts::Find(ElementList const& children, ClassFilter filter, std::uint32_t& number) {
  std::lock_guard const lock(lock_);
  ClassCount count = GetNearest(filter, number);
  Object* const found = count.Seek(children, number);
  Keep(filter, count);
  // `Seek` never counts beyond `number`, so this can't wrap: number 7 in a list with 5 matches
  // becomes 2.
  if (!found) number -= count.GetTaken();
  return found;
}

void ClassCounts::Remove(Object const& child, std::uint32_t index) {
  for (ClassCount& count : recent_) count.Remove(child, index);
}

ClassCount ClassCounts::GetNearest(ClassFilter filter, std::uint32_t number) const {
  ClassCount nearest(filter);
  for (ClassCount const& count : recent_) {
    if (!count.IsFor(filter)) continue;
    // On a tie the remembered count wins over a new one. It may have passed many children without
    // a match, which needn't be looked at again.
    if (GetDistance(count.GetTaken(), number) <= GetDistance(nearest.GetTaken(), number)) nearest = count;
  }
  return nearest;
}

/// Replaces a count of the same filter whose search was near this one, or else the oldest count.
void ClassCounts::Keep(ClassFilter filter, ClassCount const& count) {
  constexpr std::uint32_t kLongStep = 64;
  // A loop from 100 to 101 reuses its entry, while a search at 500 gets its own.
  auto former = std::ranges::find_if(recent_, [&](ClassCount const& each) {
    return each.IsFor(filter) && GetDistance(each.GetSought(), count.GetSought()) <= kLongStep;
  });
  if (former == recent_.end()) --former;
  std::rotate(recent_.begin(), former, former + 1);
  recent_.front() = count;
}

}  // namespace orvane_api
