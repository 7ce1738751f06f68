#pragma once

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/string.h"

namespace orvane_xpath {

/// Evaluates an expression of XPath 1.0 with an object as the context node.
///
/// Appends an object and a text for each node: for an element, the element and an empty text; for an
/// attribute or a text, the object to which it belongs and the value. An expression that gives no nodes
/// appends only its text, or throws with `onlyNodes`. Throws `Exception` 2 for a wrong expression, and then
/// appends nothing.
void Select(orvane_api::Object* context, orvane_api::String const& expression, bool onlyNodes,
            orvane_api::Array<orvane_api::Handle>& objects, orvane_api::Array<orvane_api::String>& texts);

}  // namespace orvane_xpath
