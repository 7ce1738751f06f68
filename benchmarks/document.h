#pragma once

#include <string>

/// Writes a document as product data comes: an assembly in which nearly two instances use each part, and
/// every part has a name, user values and a representation with its bound, every instance a transform. That
/// is 14 elements and 1.1 kB for each part. Seeds give documents of the same size with other values. Answers
/// the number of elements.
int WriteDocument(std::string const& path, int parts, unsigned seed);
