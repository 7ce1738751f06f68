#pragma once

#include "orvane/core/pointer.h"

namespace orvane_api {

class Object;

/// Remembers the files in which one document was replaced by another. Whoever else came from there doesn't
/// lie there any more, and a reference to him must not name the file.
class TakenFiles {
 public:
  /// Must be called when the new document is written, before it is settled. Tells whether a caller has named
  /// the file, rather than a save that needed one beside it.
  static void Add(Pointer const& place, bool isNamed);
  /// Whether a document that came from a place doesn't lie there any more.
  static bool HasLost(Object* document, Pointer const& place);
  /// Whether a caller had anything replaced there.
  static bool WasNamed(Pointer const& place);

 private:
  struct State;
  static State& Get();
};

}  // namespace orvane_api
