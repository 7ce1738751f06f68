#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/plugins/permission.h"

namespace orvane_api {

/// The format that an element gives to what one of its references leads to: to its file, whatever the text
/// says, and to anything else where the text tells no format. Empty when it gives none. For a locator within
/// a file, `related` is the element that refers to that.
String FindOwnerFormat(ReferenceSite site, String const& text, Object** related = nullptr);

/// The text with which a reference leads to a place, so that a reader knows its format, and takes it for no
/// id.
String GetReferenceText(ReferenceSite site, Pointer const& target);

}  // namespace orvane_api
