#pragma once

#include "orvane/schema60/compiler/model.h"

namespace schema_compiler {

/// Finds the classes and enumerations that the files name, and checks what can only be checked with all files
/// at hand. Orders each module's classes so that a base stands before what derives from it. Throws
/// `SchemaError`.
void Link(Vocabulary& vocabulary);

}  // namespace schema_compiler
