#pragma once

#include <optional>

#include "orvane/xpath/internal/expression.h"

namespace orvane_xpath {

/// Turns a test of nodes around: makes a path from the document on that leads to all nodes for which it
/// holds, and to no others but attributes. "a[b]/c" becomes "//c/parent::a[b]/parent::node()".
///
/// Nothing for tests other than relative paths and their comparisons with what is the same for all nodes, and
/// for paths that count positions or go on from attributes.
std::optional<Expression> Invert(Expression const& test);

}  // namespace orvane_xpath
