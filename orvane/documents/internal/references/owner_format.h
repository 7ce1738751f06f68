#pragma once

#include "orvane/core/pointer.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/plugins/permission.h"

namespace orvane_api {

/// The format of a reference's target, if the element with the reference determines it; else empty. For the
/// file of the element it always does, for any other target only if `text` tells no format. If the element is
/// a locator within a file, `related` becomes the element that refers to the file.
String FindOwnerFormat(ReferenceSite site, String const& text, Object** related = nullptr);

/// The text of a reference to `target`. It tells a load the target's format, and can't be mistaken for an id.
String GetReferenceText(ReferenceSite site, Pointer const& target);

}  // namespace orvane_api
