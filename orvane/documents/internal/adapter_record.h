#pragma once

#include <atomic>

#include "orvane/documents/adapter.h"

namespace orvane_api {

class Object;

/// What the library keeps for an adapter.
struct AdapterRecord : Allocator {
  static AdapterRecord& Of(Adapter const& adapter) { return *adapter.record_; }

  /// Takes an adapter that somebody else owns into a chain; false when it stands in one already.
  bool Borrow() { return !previous && !next && !isBorrowed.exchange(true); }

  Adapter* previous = nullptr;
  Adapter* next = nullptr;
  String context;
  bool ownsPrevious = true;
  std::atomic<bool> isBorrowed = false;
  /// The document whose reference had the adapter's chain built.
  Object* currentDocument = nullptr;
};

}  // namespace orvane_api
