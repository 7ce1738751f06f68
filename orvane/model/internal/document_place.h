#pragma once

#include "orvane/core/allocator.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Object;

/// Whether an object is a document, not an element of one.
bool IsDocument(Object* object);

/// Where a document was last read from, or written to, as a whole.
struct DocumentPlace : Allocator {
  String locator;
};

/// Empty for a document that was neither read nor written yet.
String const& GetPlace(Object* document);
/// From now on the document counts as the same that lies there, until something in it changes.
void SetPlace(Object* document, String const& locator);

}  // namespace orvane_api
