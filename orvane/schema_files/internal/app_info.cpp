/*
 * Searches the annotations of a schema declaration for a key and turns its value into a decision
 * or a list for the class makers. GetAppInfo does the search, and the other functions interpret
 * what it returns, except that IsDeprecated reads an attribute. A missing key gives an empty
 * string, which each of them takes as its default, while most values they don't know are refused
 * or count as the default, too.
 */
#include "orvane/schema_files/internal/app_info.h"

#include "orvane/core/array.h"
#include "orvane/core/exception.h"

namespace orvane_api {
namespace {

// Annotations from any other source are skipped, so they may have any syntax.
bool IsForThisLibrary(SchemaElement const& info) {
  String const& source = info.Get(u"source");
  return source == u"ORVANESchemaGenerator" || source == u"http://www.orvane.example/tools/CodeGenerator";
}

Exception Refuse(String const& value) {
  return RefuseSchema("Invalid specified appInfo: \"" + value + "\".");
}

}  // namespace

// The first match wins, and items after it aren't checked. Only the key is trimmed: ";
// validate=skipName" is found as "validate", but a blank after the "=" would stay in the value. An
// item with two "=" is refused.
String GetAppInfo(SchemaElement const& declaration, std::u16string_view key) {
  for (auto const& annotation : declaration.children) {
    if (annotation->name != u"annotation") continue;
    for (auto const& info : annotation->children) {
      if (info->name != u"appinfo" || !IsForThisLibrary(*info)) continue;
      Array<String> items;
      info->text.Trim().Split(";", items);
      for (String const& item : items) {
        Array<String> parts;
        item.Split("=", parts);
        if (parts.GetSize() != 2) throw RefuseSchema("Incorrectly specified appInfo: " + item);
        if (parts[0].Trim().View() == key) return parts[1];
      }
    }
  }
  return String();
}

bool IsOutput(SchemaElement const& declaration) { return !(GetAppInfo(declaration, u"output") == u"ignore"); }

bool IsDeprecated(SchemaElement const& declaration) {
  String const& value = declaration.GetOfFormat(u"deprecated");
  if (value.IsEmpty() || value == u"true" || value == u"false") return value == u"true";
  throw RefuseSchema("Unsupported value for 'ovx:deprecated': \"" + value + "\".");
}

bool IsNameChecked(SchemaElement const& declaration) {
  return !(GetAppInfo(declaration, u"validate") == u"skipName");
}

MixedContent GetMixedContent(SchemaElement const& declaration) {
  String const value = GetAppInfo(declaration, u"allowMixed");
  if (value.IsEmpty() || value == u"false") return MixedContent::kRefused;
  if (value == u"true") return MixedContent::kIgnored;
  if (value == u"content") return MixedContent::kKept;
  throw RefuseSchema("Unsupported <xsd:appInfo> value: " + value);
}

std::unique_ptr<SchemaElement> MakeAdditionalAttribute(SchemaElement const& declaration) {
  String const value = GetAppInfo(declaration, u"AdditionalAttributes");
  if (value.IsEmpty()) return nullptr;
  auto attribute = std::make_unique<SchemaElement>();
  attribute->name = u"attribute";
  // AttributeMaker::Add resolves the type name against this element, whose only link to the schema
  // is its parent. The declaration must outlive it.
  attribute->parent = &declaration;
  Array<String> items;
  value.Split(" \t\r\n", items);
  for (String const& item : items) {
    int const start = item.Find("['");
    int const end = item.FindLast("']");
    // For "name['hint']", start is 4 and end is 10, so the name is the first 4 characters and the
    // value the 4 from place 6. An empty value has end == start + 2 and is allowed.
    if (start < 0 || end < start + 2) throw Refuse(value);
    attribute->attributes.push_back({item.Substring(0, start), item.Substring(start + 2, end - start - 2)});
  }
  return attribute;
}

std::vector<AdditionalElement> GetAdditionalElements(SchemaElement const& declaration) {
  String const value = GetAppInfo(declaration, u"AdditionalElements");
  Array<String> lines;
  value.Split("\r\n\t", lines);
  std::vector<AdditionalElement> elements;
  for (String const& line : lines) {
    Array<String> words;
    line.Split(" ", words);
    // A line without words adds nothing, but a class without an element name is refused.
    if (words.GetSize() == 0) continue;
    if (words.GetSize() == 1) throw Refuse(value);
    elements.push_back({XmlQualifiedName(words[0]), words[1]});
  }
  return elements;
}

}  // namespace orvane_api
