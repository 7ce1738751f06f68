#pragma once

#include <string>

#include "orvane/schema60/compiler/model.h"

/// The rules that turn names of the schema files into names of C++.
namespace schema_compiler {

bool IsCppName(std::string const& text);

/// With the first letter in upper case.
std::string Raise(std::string const& name);

/// "Property" gives "Properties", "Fix" gives "Fixes", "Vertex" gives "Vertices".
std::string Pluralise(std::string const& name);

/// The name in the accessors of a field: "materialRef" gives "Material", "alphaOverride" gives
/// "AlphaOverride".
std::string AccessorName(Field const& field);
std::string AccessorPlural(Field const& field);

/// The class behind an enumeration: "BoundingType" gives "eBoundingType".
std::string EnumerationClass(Enumeration const& enumeration);

/// A class or enumeration's name as code in `user`'s namespace writes it.
std::string Qualify(std::string const& name, Module const& owner, Module const& user);
std::string TargetClass(ClassName const& name, Module const& user);

/// The XML namespace that a word in a schema file stands for: no word means the file's own, "format" that of
/// the format, whose name is empty.
std::string XmlNamespace(std::string const& word, Module const& user);

/// "orvane/schema60/main.h"
std::string HeaderPath(Module const& module);

/// The text with each mark replaced.
std::string Replace(std::string text, std::string const& mark, std::string const& replacement);

/// A C++ string literal.
std::string Quote(std::string const& text);

}  // namespace schema_compiler
