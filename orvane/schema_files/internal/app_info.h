#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "orvane/schema_files/internal/schema_element.h"

/// Reads what a declaration tells this library beyond XML Schema, in annotations of its own:
///
///     <xsd:appinfo source="ORVANESchemaGenerator">sdkname=Gadget;validate=skipName</xsd:appinfo>
///
/// Each function throws `Exception` 520 for an annotation that it can't read.
namespace orvane_api {

/// The value of a key, empty when the declaration has none.
String GetAppInfo(SchemaElement const& declaration, std::u16string_view key);

/// "output=ignore" leaves the declaration out.
bool IsOutput(SchemaElement const& declaration);
/// "ovx:deprecated".
bool IsDeprecated(SchemaElement const& declaration);
/// "validate=skipName" allows an attribute any name.
bool IsNameChecked(SchemaElement const& declaration);

enum class MixedContent { kRefused, kIgnored, kKept };
/// "allowMixed": "true" ignores the text between the elements, "content" keeps it in a field "Content".
MixedContent GetMixedContent(SchemaElement const& declaration);

/// "AdditionalAttributes" describes one attribute, as `name['hint'] type['xsd:string']`. Null when there is
/// none.
std::unique_ptr<SchemaElement> MakeAdditionalAttribute(SchemaElement const& declaration);

/// "AdditionalElements" has a line for each element: the qualified name of its class, and its own.
struct AdditionalElement {
  XmlQualifiedName elementClass;
  String name;
};
std::vector<AdditionalElement> GetAdditionalElements(SchemaElement const& declaration);

}  // namespace orvane_api
