#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "orvane/validation/internal/object_set.h"

namespace orvane60::validation {

/// Tells which objects lie on a loop of steps, for steps of one kind. Whatever can be reached from an object
/// is gone through once, however many objects are asked about.
class Loops {
 public:
  /// A longer one counts as none, unless there are too many ways to go them all.
  static constexpr int kLongest = 1001;

  /// What an object leads to in one step.
  using Next = ObjectSet (*)(Object* object);

  explicit Loops(Next next) : next_(next) {}

  bool Contain(Object* object);

 private:
  using Index = std::uint32_t;

  struct Place {
    Index order;         // in which the search came here
    Index lowest;        // of the places that the search can get back to from here
    bool isOpen = true;  // whether it still belongs to no group
    bool isOnLoop = false;
  };
  struct Visit {
    Object* object;
    Place* place;
    ObjectSet next;
    std::size_t done = 0;
  };

  void Search(Object* start);
  void Close(std::span<Object* const> group);

  Next next_;
  orvane_api::HashMapOf<Object const*, Place> places_;
};

}  // namespace orvane60::validation
