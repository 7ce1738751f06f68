#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "orvane/core/string.h"

namespace orvane_api {

class ClassData;
class Object;
class SerialisationCallback;

/// Moves the stores (`ClassData`) of idle objects out of memory, and back when they are used. Only stores
/// that were made while this is on may leave: their objects hold tickets in place of store addresses.
///
/// Stores that were made one after the other share a page and leave together, unless a program keeps them
/// itself. A page stays in memory while an `ObjectAccessGuard` is open on one of its stores. Of the others,
/// the least recently used leave first. Threads may use this at the same time if each has trees of its own.
class IdleStores {
 public:
  struct Settings {
    std::size_t threshold = 1'000'000;          ///< How many stores may stay in memory.
    std::size_t lastUsed = 100;                 ///< How many of the last used stay in any case.
    String folder;                              ///< The file's folder; empty for the usual one.
    SerialisationCallback* callback = nullptr;  ///< Takes the stores in place of the file.
  };

  /// If it is on already, only the two numbers count. Throws `Exception` 527 when the file can't be made.
  static void Start(Settings const& settings);
  /// No further store leaves memory. Those that have left still come back when they are used.
  static void Stop();
  /// Stops, and reads back the stores that a program keeps.
  static void Terminate();
  static bool IsOn() { return isOn_.load(std::memory_order_relaxed); }

  /// Makes the store of an object, and returns its ticket.
  static ClassData* Make(Object* object);
  static bool IsTicket(ClassData const* store) { return reinterpret_cast<std::uintptr_t>(store) & 1; }
  /// Returns the store of a ticket. It stays in memory until `Close`. Throws `Exception` 527 on failure.
  static ClassData* Open(ClassData* ticket);
  static void Close(ClassData* ticket) noexcept;
  /// Destroys and closes an open store that has a ticket.
  static void Delete(ClassData* store) noexcept;
  /// Gives up the store of an object that is destroyed although something can't be read back. The owner's
  /// list still holds the object's address: its memory must stay, and it gets the returned ticket.
  static ClassData* Abandon(ClassData* ticket) noexcept;
  /// Whether any store was ever given up.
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
