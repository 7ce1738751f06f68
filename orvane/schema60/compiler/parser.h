#pragma once

#include <string>

#include "orvane/schema60/compiler/model.h"

namespace schema_compiler {

/// Reads one schema file's text; `file` names it in the errors. Names of classes and enumerations are stored
/// as they are: `Link` resolves them after all files are read. Throws `SchemaError`.
Module Parse(std::string const& file, std::string const& text);

}  // namespace schema_compiler
