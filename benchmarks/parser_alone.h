#pragma once

#include <cstddef>
#include <string>

/// Has the XML parser beneath the library read a text and do nothing with it but count: the floor of every
/// load. Answers the number of elements.
std::size_t CountElements(std::string const& xml);
