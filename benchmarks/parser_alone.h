#pragma once

#include <cstddef>
#include <string>

/// Parses a text with the XML parser that the library uses, and only counts the elements. No load can take
/// less time. Returns the number of elements.
std::size_t CountElements(std::string const& xml);
