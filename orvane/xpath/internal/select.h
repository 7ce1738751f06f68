#pragma once

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/string.h"

namespace orvane_xpath {

/// Evaluates an expression of XPath 1.0 with an object as the context node.
///
/// Each node that is found appends an object and a text: an element itself and an empty text, an attribute or
/// a text the object that it belongs to and its value. An expression that gives no nodes appends its text
/// alone, unless only nodes are wanted. Throws `Exception` 2 for an expression that is wrong, and then
/// appends nothing.
void Select(orvane_api::Object* context, orvane_api::String const& expression, bool onlyNodes,
            orvane_api::Array<orvane_api::Handle>& objects, orvane_api::Array<orvane_api::String>& texts);

}  // namespace orvane_xpath
