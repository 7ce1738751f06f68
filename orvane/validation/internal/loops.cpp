#include "orvane/validation/internal/loops.h"

#include <algorithm>
#include <limits>

namespace orvane60::validation {
namespace {

/// Objects that all lead to one another (a strongly connected component), by their indexes.
class Group {
 public:
  using Index = std::uint32_t;
  using Steps = VectorOf<VectorOf<Index>>;

  Group(std::span<Object* const> members, Loops::Next next)
      : forwards_(members.size()),
        backwards_(members.size()),
        isOnLoop_(members.size()),
        stepsLeft_(std::max(kFewSteps, 2 * Loops::kLongest * members.size())) {
    HashMapOf<Object const*, Index> numbers;
    for (Index i = 0; i < members.size(); ++i) numbers.emplace(members[i], i);
    for (Index from = 0; from < members.size(); ++from) {
      for (Object* object : next(members[from])) {
        auto const to = numbers.find(object);
        if (to == numbers.end()) continue;
        forwards_[from].push_back(to->second);
        backwards_[to->second].push_back(from);
      }
    }
  }

  /// Whether each member lies on a loop of at most `kLongest` steps.
  std::vector<bool> FindLoops() {
    // For most members, a loop through the first member is short enough.
    VectorOf<int> const from = GetDistances(0, forwards_), to = GetDistances(0, backwards_);
    for (Index i = 0; i < isOnLoop_.size(); ++i) isOnLoop_[i] = i > 0 && from[i] + to[i] <= Loops::kLongest;
    for (Index i = 0; i < isOnLoop_.size(); ++i) {
      if (!isOnLoop_[i]) SearchLoop(i);
    }
    return std::move(isOnLoop_);
  }

 private:
  static constexpr Index kNone = std::numeric_limits<Index>::max();
  /// The searches may always take so many steps in all: these cost little time.
  static constexpr std::size_t kFewSteps = 100'000'000;

  static VectorOf<int> GetDistances(Index start, Steps const& steps) {
    VectorOf<int> distances(steps.size(), -1);
    VectorOf<Index> reached = {start};
    distances[start] = 0;
    for (std::size_t i = 0; i < reached.size(); ++i) {
      for (Index const next : steps[reached[i]]) {
        if (distances[next] >= 0) continue;
        distances[next] = distances[reached[i]] + 1;
        reached.push_back(next);
      }
    }
    return distances;
  }

  /// Searches the shortest loop through `start`, breadth first. All members on this loop are marked with it.
  void SearchLoop(Index start) {
    if (stepsLeft_ == 0) {
      isOnLoop_[start] = true;
      return;
    }
    cameFrom_.resize(forwards_.size(), kNone);
    VectorOf<Index> reached = {start};
    std::size_t done = 0;
    bool isFound = false;
    for (int length = 1; length <= Loops::kLongest && !isFound && done < reached.size(); ++length) {
      for (std::size_t const end = reached.size(); done < end && !isFound; ++done) {
        VectorOf<Index> const& steps = forwards_[reached[done]];
        stepsLeft_ -= std::min(stepsLeft_, steps.size());
        for (Index const next : steps) {
          if (cameFrom_[next] != kNone) continue;
          cameFrom_[next] = reached[done];
          if (next == start) {
            isFound = true;
            break;
          }
          reached.push_back(next);
        }
      }
    }
    if (isFound) {
      Index member = start;
      do isOnLoop_[member] = true;
      while ((member = cameFrom_[member]) != start);
    }
    for (Index const member : reached) cameFrom_[member] = kNone;
  }

  Steps forwards_, backwards_;
  std::vector<bool> isOnLoop_;
  VectorOf<Index> cameFrom_;
  std::size_t stepsLeft_;  // for all searches together: on average, each may go around the longest loop twice
};

}  // namespace

bool Loops::Contain(Object* object) {
  if (!places_.contains(object)) Search(object);
  return places_.at(object).isOnLoop;
}

/// Finds the strongly connected components, as every loop lies within one of them: Tarjan's algorithm without
/// recursion. An object stays in `open` until its component is complete.
void Loops::Search(Object* start) {
  VectorOf<Visit> way;
  VectorOf<Object*> open;
  auto const enter = [&](Object* object) {
    Index const order = static_cast<Index>(places_.size());
    Place& place = places_.emplace(object, Place{order, order}).first->second;
    way.push_back({object, &place, next_(object)});
    open.push_back(object);
  };
  enter(start);
  while (!way.empty()) {
    Visit& visit = way.back();
    if (visit.done < visit.next.GetSize()) {
      Object* const next = visit.next[visit.done++];
      auto const known = places_.find(next);
      if (known == places_.end()) {
        enter(next);
      } else if (known->second.isOpen) {
        visit.place->lowest = std::min(visit.place->lowest, known->second.order);
      }
      continue;
    }
    Place const& place = *visit.place;
    if (place.lowest == place.order) {
      auto const first = std::ranges::find(open.rbegin(), open.rend(), visit.object).base() - 1;
      Close({first, open.end()});
      open.erase(first, open.end());
    }
    way.pop_back();
    if (!way.empty()) way.back().place->lowest = std::min(way.back().place->lowest, place.lowest);
  }
}

void Loops::Close(std::span<Object* const> group) {
  std::vector<bool> isOnLoop(group.size(), true);
  if (group.size() == 1) {
    isOnLoop[0] = next_(group[0]).Contains(group[0]);
  } else if (group.size() > kLongest) {
    isOnLoop = Group(group, next_).FindLoops();
  }
  for (std::size_t i = 0; i < group.size(); ++i) {
    Place& place = places_.at(group[i]);
    place.isOpen = false;
    place.isOnLoop = isOnLoop[i];
  }
}

}  // namespace orvane60::validation
