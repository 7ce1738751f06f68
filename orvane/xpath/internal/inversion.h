#pragma once

#include <optional>

#include "orvane/xpath/internal/expression.h"

namespace orvane_xpath {

/// Inverts a test of nodes: makes a path from the document to all nodes that pass the test, and to no others.
/// Only for attributes the path isn't reliable. "a[b]/c" becomes "//c/parent::a[b]/parent::node()".
///
/// The test must be a relative path, or compare one with a value that is the same for all nodes. No value for
/// other tests, and for paths that count positions or go on from attributes.
std::optional<Expression> Invert(Expression const& test);

}  // namespace orvane_xpath
