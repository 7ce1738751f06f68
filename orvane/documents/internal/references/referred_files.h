#pragma once

#include <set>

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Object;

/// The text that all locators of a file or member have in common. In names of members, case doesn't matter.
String GetRealFile(Pointer const& document);
/// The same for the target of a reference in `document`. Empty when the reference leads to no other file.
String GetReferredFile(String const& reference, Pointer const& document);
/// The same for all references of a document that isn't in memory, read from its file. None if that fails.
std::set<String> ReadReferredFiles(Pointer const& document);

/// The schema file that an element names. An invalid pointer if there is none, or the document lies nowhere.
Pointer FindSchema(Object* element);

}  // namespace orvane_api
