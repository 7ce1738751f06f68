#pragma once

#include "orvane/core/pointer.h"

namespace orvane_api {

/// Remembers the files in which one document was replaced by another. Whoever else came from there doesn't
/// lie there any more, and a reference to him must not name the file.
class TakenFiles {
 public:
  /// Must be called when the new document is written, before it is settled; also where the old file was
  /// removed long before. Tells whether a caller has named a file that was there, rather than a save that
  /// needed one beside it.
  static void Add(Pointer const& place, bool isNamed);
  /// Whether a caller had anything replaced there.
  static bool WasNamed(Pointer const& place);

 private:
  struct Named;
  static Named& GetNamed();
};

}  // namespace orvane_api
