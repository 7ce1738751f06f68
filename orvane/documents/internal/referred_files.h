#pragma once

#include <set>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The file that a reference leads to, by `GetRealPath`, as seen from the document that holds it. Empty when
/// it leads to no other file.
String GetReferredFile(String const& reference, Pointer const& document);

/// The files to which the document refers that lies in a place now; none when there is no such document.
std::set<String> ReadReferredFiles(Pointer const& place);

}  // namespace orvane_api
