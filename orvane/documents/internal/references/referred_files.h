#pragma once

#include <set>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// A text that all places of one file have in common, or of one member of a package. There, case tells no
/// names apart.
String GetRealFile(Pointer const& document);
/// The same for what a reference leads to, as seen from the document that holds it. Empty when it leads to no
/// other file.
String GetReferredFile(String const& reference, Pointer const& document);
/// The same for all references of a document that isn't loaded. None for what can't be read.
std::set<String> ReadReferredFiles(Pointer const& document);

}  // namespace orvane_api
