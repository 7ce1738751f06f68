/*
 * Builds the qualified names under which the registry knows generated classes, and hands a
 * module's table to the registry while its node is constructed.
 */
#include "orvane/model/internal/classes/class_table.h"

#include "orvane/core/string_constant.h"
#include "orvane/model/internal/classes/class_registry.h"

namespace orvane_api {

String GetURI(NamespaceTable const& space) {
  std::u16string_view format = kFormatNamespace;
  // Cutting the main path off leaves the part that the URIs share, so a table stores only paths.
  format.remove_suffix(std::string_view(kMainNamespace.path).size());
  return String(format) + space.path;
}

String Qualify(NamespaceTable const* space, char const* names) {
  if (!space) return names;
  String uri = GetURI(*space);
  uri += u':';
  Array<String> parts;
  String(names).Split(u" ", parts);
  String text;
  for (String const& name : parts) {
    if (!text.IsEmpty()) text += u' ';
    text += uri;
    text += name;
  }
  return text;
}

ModuleNode::ModuleNode(ModuleTable const& table) : table_(table) { ClassRegistry::Get().Announce(*this); }

}  // namespace orvane_api
