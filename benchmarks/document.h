#pragma once

#include <string>

/// Writes a document like real product data: an assembly with nearly two instances of each part. Each part
/// has a name, user values and a representation with its bound, each instance has a transform. That makes 14
/// elements and 1.1 kB for each part. Another seed gives a document of the same size with other values.
/// Returns the number of elements.
int WriteDocument(std::string const& path, int parts, unsigned seed);
