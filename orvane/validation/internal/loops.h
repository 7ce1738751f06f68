#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "orvane/validation/internal/object_set.h"

namespace orvane60::validation {

/// Tells whether objects lie on a loop of steps of one kind. Each object is visited once, however many
/// objects the caller asks about.
class Loops {
 public:
  /// Longer loops don't count, unless there are too many steps to measure them all.
  static constexpr int kLongest = 1001;

  /// The objects to which an object leads in one step.
  using Next = ObjectSet (*)(Object* object);

  explicit Loops(Next next) : next_(next) {}

  bool Contain(Object* object);

 private:
  using Index = std::uint32_t;

  struct Place {
    Index order;         // the number of the object in the order of the search
    Index lowest;        // the lowest `order` that can be reached again from here
    bool isOpen = true;  // until the group to which it belongs is complete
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
