#pragma once

#include <string>
#include <vector>

#include "orvane/schema60/compiler/model.h"

namespace schema_compiler {

/// The header of a module: its enumerations and classes with their accessors.
std::string WriteHeader(Module const& module);

/// The definitions for the header, except members written by hand, in `count` files of about the same size.
std::vector<std::string> WriteSources(Module const& module, int count);

/// The module as an XML Schema file, for those who describe further types or check documents.
std::string WriteXmlSchema(Module const& module, Vocabulary const& vocabulary);

/// A source that embeds those files in the library, by their names.
std::string WriteCarriedFiles(std::vector<std::pair<std::string, std::string>> const& files);

}  // namespace schema_compiler
