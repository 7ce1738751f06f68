#pragma once

#include "orvane/schema60/compiler/model.h"

namespace schema_compiler {

/// Resolves the names of classes and enumerations, and makes the checks that need all files. Orders each
/// module's classes so that a base comes before the classes that derive from it. Throws `SchemaError`.
void Link(Vocabulary& vocabulary);

}  // namespace schema_compiler
