#pragma once

#include <atomic>

#include "orvane/documents/adapter.h"

namespace orvane_api {

class FileReplacements;
class Object;
class ReferenceResolver;

/// What the library keeps for an adapter.
struct AdapterRecord : Allocator {
  static AdapterRecord& Of(Adapter const& adapter) { return *adapter.record_; }

  /// Takes an adapter that somebody else owns into a chain; false when it stands in one already.
  bool Borrow() {
    if (isBorrowed.exchange(true)) return false;
    bool isFree = !previous && !next;  // its owner may have put it into a chain of his own
    if (!isFree) isBorrowed = false;
    return isFree;
  }

  Adapter* previous = nullptr;
  Adapter* next = nullptr;
  String context;
  bool ownsPrevious = true;
  std::atomic<bool> isBorrowed = false;
  /// The document whose reference had the adapter's chain built.
  Object* currentDocument = nullptr;
  /// That resolves the references of what the adapter loads; null when the load does so itself.
  ReferenceResolver* references = nullptr;
  /// With which the files take their places that the adapter opens for writing; null when each does by
  /// itself.
  FileReplacements* replacements = nullptr;
  bool opensNewFiles = false;  ///< They mustn't replace any.
};

}  // namespace orvane_api
