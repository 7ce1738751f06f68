#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "orvane/core/string.h"

namespace orvane_api {

class ClassData;
class Object;
class SerialisationCallback;

/// Has the stores of idle objects leave memory, and come back when they are used. Only those may leave whose
/// objects were made while this is on: such an object holds a ticket in place of its store's address.
///
/// Stores that were made one after the other share a page and leave together, unless a program keeps them
/// itself. A page stays while a guard is open on one of its stores. Otherwise the one that was unused longest
/// goes first. Threads that each use trees of their own may do so at the same time.
class IdleStores {
 public:
  struct Settings {
    std::size_t threshold = 1'000'000;          ///< So many stores may stay in memory,
    std::size_t lastUsed = 100;                 ///< and those that were used last in any case.
    String folder;                              ///< Of the file that takes them; empty for the usual one.
    SerialisationCallback* callback = nullptr;  ///< Takes them in place of the file.
  };

  /// Once it is on, only the numbers count. Throws `Exception` 527 when there is no file.
  static void Start(Settings const& settings);
  /// What has left comes back as before, but no further store may leave.
  static void Stop();
  /// Stops, and reads back what a program's own store holds.
  static void Terminate();
  static bool IsOn() { return isOn_.load(std::memory_order_relaxed); }

  /// Makes the store of an object, and answers its ticket.
  static ClassData* Make(Object* object);
  static bool IsTicket(ClassData const* store) { return reinterpret_cast<std::uintptr_t>(store) & 1; }
  /// Gives the store of a ticket, which stays until `Close`. Throws `Exception` 527 when it can't be read.
  static ClassData* Open(ClassData* ticket);
  static void Close(ClassData* ticket) noexcept;
  /// Ends an open store that has a ticket.
  static void Delete(ClassData* store) noexcept;
  /// Gives up a store, which may have a ticket, because its object goes though something can't be read. The
  /// owner's list still holds the object, so that has to stay, and gets the ticket that this answers.
  static ClassData* Abandon(ClassData* ticket) noexcept;
  /// Whether that ever happened.
  static bool HasAbandoned() { return hasAbandoned_.load(std::memory_order_relaxed); }
  /// Whether an object with this ticket is gone.
  static bool IsAbandoned(ClassData const* ticket) {
    return HasAbandoned() && ticket == GetAbandonedTicket();
  }

 private:
  class State;
  friend union LastingState;

  static ClassData* GetAbandonedTicket() { return reinterpret_cast<ClassData*>(~std::uintptr_t{0}); }

  static inline constinit std::atomic<bool> isOn_ = false;
  static inline constinit std::atomic<bool> hasAbandoned_ = false;
};

}  // namespace orvane_api
