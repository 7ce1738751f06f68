/*
 * Derives C++ names, header paths and string literals from the names and texts of the schema
 * files. The functions keep no state and build on each other: the plural accessor starts from the
 * singular one, and a target's class name goes through Qualify. The linker also builds the keys of
 * its class map with XmlNamespace.
 */
#include "orvane/schema60/compiler/naming.h"

#include <algorithm>
#include <cctype>

namespace schema_compiler {
namespace {

// A name that consists of the ending alone is kept, so the result is empty only for an empty name.
std::string WithoutEnding(std::string const& name, std::string const& ending) {
  bool const isLonger = name.size() > ending.size() && name.ends_with(ending);
  return isLonger ? name.substr(0, name.size() - ending.size()) : name;
}

}  // namespace

bool IsCppName(std::string const& text) {
  // The character functions are undefined for negative values, hence the unsigned char.
  return !text.empty() && !std::isdigit(static_cast<unsigned char>(text[0])) &&
         std::all_of(text.begin(), text.end(), [](unsigned char c) { return std::isalnum(c) || c == '_'; });
}

std::string Raise(std::string const& name) {
  std::string raised = name;
  if (!raised.empty()) raised[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(raised[0])));
  return raised;
}

std::string Pluralise(std::string const& name) {
  // This has to come before the test for "x", which would turn "Vertex" into "Vertexes".
  if (name.ends_with("ex")) return WithoutEnding(name, "ex") + "ices";
  if (name.ends_with("x") || name.ends_with("s") || name.ends_with("ch")) return name + "es";
  // The length is tested first because a lone "y" has no letter before it. "Key" has a vowel there
  // and gives "Keys".
  bool const endsInConsonantAndY = name.size() > 1 && name.back() == 'y' &&
                                   std::string("aeiou").find(name[name.size() - 2]) == std::string::npos;
  return endsInConsonantAndY ? WithoutEnding(name, "y") + "ies" : name + "s";
}

std::string AccessorName(Field const& field) {
  if (!field.accessorName.empty()) return field.accessorName;
  if (!HoldsReferences(field.kind)) return Raise(field.name);
  // "materialRefs" loses "Refs" here. "materialRef" comes back unchanged, which is the sign to try
  // "Ref".
  std::string const base = WithoutEnding(field.name, "Refs");
  return Raise(base == field.name ? WithoutEnding(field.name, "Ref") : base);
}

std::string AccessorPlural(Field const& field) {
  return field.accessorPlural.empty() ? Pluralise(AccessorName(field)) : field.accessorPlural;
}

std::string EnumerationClass(Enumeration const& enumeration) { return "e" + enumeration.name; }

std::string Qualify(std::string const& name, Module const& owner, Module const& user) {
  return owner.cppNamespace == user.cppNamespace ? name : owner.cppNamespace + "::" + name;
}

std::string TargetClass(ClassName const& name, Module const& user) {
  // A null target means Object or an unregistered class, for which no module can tell the
  // namespace.
  return name.target ? Qualify(name.name, *name.target->module, user) : "orvane_api::" + name.name;
}

std::string XmlNamespace(std::string const& word, Module const& user) {
  if (word.empty()) return user.xmlNamespace;
  return word == "format" ? "" : word;
}

std::string HeaderPath(Module const& module) { return "orvane/schema60/" + module.name + ".h"; }

std::string Replace(std::string text, std::string const& mark, std::string const& replacement) {
  // The search goes on behind the replacement, so a mark inside it is not replaced again. The mark
  // must not be empty, or the loop would not end.
  for (auto at = text.find(mark); at != std::string::npos; at = text.find(mark, at + replacement.size())) {
    text.replace(at, mark.size(), replacement);
  }
  return text;
}

std::string Quote(std::string const& text) {
  std::string quoted = "\"";
  for (char const c : text) {
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '"';
}

}  // namespace schema_compiler
