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

  /// Reserves an adapter of another owner for a chain. False when it belongs to one already.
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
  /// The document with the reference for which the adapter's chain was built.
  Object* currentDocument = nullptr;
  /// Resolves the references in documents that the adapter loads; null when the load does so itself.
  ReferenceResolver* references = nullptr;
  /// Collects the files that the adapter writes, to put them in place together. When null, each file replaces
  /// the old one as soon as it is closed.
  FileReplacements* replacements = nullptr;
  bool opensNewFiles = false;  ///< These files mustn't replace existing ones.
};

}  // namespace orvane_api
