#pragma once

#include <string>
#include <vector>

#include "orvane/schema60/compiler/model.h"

namespace schema_compiler {

/// The header of a module: its enumerations and classes with their accessors.
std::string WriteHeader(Module const& module);

/// What the header declares, except the members written by hand, in `count` files of about the same size.
std::vector<std::string> WriteSources(Module const& module, int count);

}  // namespace schema_compiler
