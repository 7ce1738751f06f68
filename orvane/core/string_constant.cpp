/*
 * Looks up constant texts by index in a table that the first call builds. `MakeTable` constructs
 * one `String` for each literal in `kTexts`, so a literal's position is its index, and inserting
 * one in the middle would renumber those behind it. `Get` returns references into that table,
 * which stay valid until the process ends.
 */
#include "orvane/core/string_constant.h"

#include <new>

#include "orvane/core/internal/memory.h"

namespace orvane_api {
namespace {

// clang-format off
constexpr char16_t const* kTexts[StringConstant::kCount] = {
    /*  0 */ u"/", u":", u"xmlns", u"schemaLocation", u"format",
    /*  5 */ u"xmlns:", u":schemaLocation", u"http://www.w3.org/2001/XMLSchema-instance", u"id", u"IdObject",
    /* 10 */ u"DocumentBase", u"Bound", u" ", u"%20", u"%23",
    /* 15 */ u"#", kFormatNamespace, u"Document", u"ORVANE", u"http://",
    /* 20 */ u",", u"" ORVANE_SCHEMAS "ORVANESchema:IdObject", u"http://www.w3.org/2001/XMLSchema", u"http:", u"::",
    /* 25 */ u"..", u"#ORVANE(", u"%23ORVANE(", u"xsi", u"Content",
    /* 30 */ u"Ref", u"Refs", u"Integer", u"Int", u"Double",
    /* 35 */ u"String", u"/.", u"/..", u"qZV", u"location",
    /* 40 */ u"load", u"partRef", u"ORVANE(", u"orvane(", u"qZV(",
    /* 45 */ u")", u"qZV-doc", u"ORVANE-doc", u"/qZVDef/", u"/qZVDef/ORVANE-doc/",
    /* 50 */ u"ORVANE-doc/ORVANE-doc", u"-doc", u"name", u"value", u"Configuration",
    /* 55 */ u"%23%23", u"##", u"unset", u".", u"Load",
    /* 60 */ u"true", u" ,", u" \n\r\t", u"Description", u"false",
    /* 65 */ u";:,", u"FILE_EXTENSIONS", u"", u"Object", u"legacy/",
    /* 70 */ u"" ORVANE_SCHEMAS "ORVANESchema:DocumentBase", u"Instance", u"type", u"Transform", u"Representation",
    /* 75 */ u"CompoundRep", u"adapters/substitute", u"validation/rule/exclude", u"Schema", u"" ORVANE_SCHEMAS "ORVANESchema:Part",
    /* 80 */ u"EntityMaterial", u"instance", u"%", u"%25", u"%2f",
    /* 85 */ u"?", u"%3f", u"%3a", u"@", u"%40",
    /* 90 */ u"%2c", u"$", u"%24", u"\\", u"",
};
// clang-format on

/// Never freed: other static objects may use the texts until the process ends.
String const* MakeTable() {
  // Raw memory instead of a static array of `String`: no destructor is registered that would free
  // the texts at exit.
  auto* table = static_cast<String*>(AllocateOrThrow(sizeof(String) * StringConstant::kCount));
  for (int i = 0; i < StringConstant::kCount; ++i) new (table + i) String(kTexts[i]);
  return table;
}

}  // namespace

String const& StringConstant::Get(int index) {
  // The language runs this initialiser once, even if several threads make the first call together;
  // the others wait for it.
  static String const* const table = MakeTable();
  return table[index];
}

}  // namespace orvane_api
