#pragma once

#include <initializer_list>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Object;
class Stream;

/// What to throw for a schema that can't be used.
inline Exception RefuseSchema(String const& message = String()) { return Exception(kUnfitContent, message); }

/// An element as messages show it: `<attribute name="x" type="y">`.
String Show(String const& kind, std::initializer_list<std::pair<char const*, String>> attributes);
/// The same for the type of a class.
String ShowType(String const& className);

/// A name with the namespace that its prefix stands for.
struct XmlQualifiedName {
  XmlQualifiedName() = default;
  XmlQualifiedName(String const& namespaceURI, String const& localName)
      : localName(localName),
        namespaceURI(namespaceURI),
        text(namespaceURI.IsEmpty() ? localName : namespaceURI + ":" + localName) {}
  /// Reads a text like `text` below. Throws `Exception` 520 for one without a namespace.
  explicit XmlQualifiedName(String const& qualified);

  String localName;
  String namespaceURI;
  /// Both with ":" between them, as the registry knows classes.
  String text;
};

/// An element of a schema file with all that it holds, in the order of the file. Documentation is left out.
struct SchemaElement {
  struct Attribute {
    String name;  // as the file writes it; declarations of namespaces are among them
    String value;
  };

  /// The value of an attribute, empty when it is absent.
  String const& Get(std::u16string_view attribute) const;
  /// The same for an attribute that the format adds to XML Schema, with any prefix.
  String const& GetOfFormat(std::u16string_view attribute) const;
  /// The first element on a path like "complexContent/extension"; null when there is none.
  SchemaElement const* Find(std::u16string_view path) const;
  SchemaElement const& GetRoot() const;
  /// The name of a definition, in the schema's own namespace.
  XmlQualifiedName GetQualifiedName() const;
  /// Only the namespace that `Resolve` returns.
  String const& ResolveNamespace(String const& written) const;
  /// Resolves a name that is written in this element. Without a prefix it belongs to the schema's own
  /// namespace. Throws `Exception` 520 for a prefix that nothing declares.
  XmlQualifiedName Resolve(String const& written) const;

  SchemaElement const* parent = nullptr;
  String name;  // without its prefix
  std::vector<Attribute> attributes;
  std::vector<std::unique_ptr<SchemaElement>> children;
  String text;  // of an "appinfo"
};

inline std::u16string_view WithoutPrefix(std::u16string_view name) {
  return name.substr(name.find(u':') + 1);
}

/// The number that a text begins with, 0 for none.
int ReadNumber(String const& text);

/// Both return the root element; null when there is none, as after an error.
std::unique_ptr<SchemaElement> ReadSchemaFile(Stream& stream, Result& result);
std::unique_ptr<SchemaElement> ReadSchemaObject(Object* root);

}  // namespace orvane_api
