#pragma once

#include <string_view>
#include <unordered_map>
#include <vector>

#include "orvane/schema_files/internal/schema_document.h"

namespace orvane_api {

/// The global definitions of a schema file and of all that it imports.
class SchemaDefinitions {
 public:
  /// Of several definitions with one name the first counts. The document outlives this instance.
  void Add(SchemaDocument const& document);

  /// `kind` is the name of the defining element: "complexType". Null when there is none.
  SchemaElement const* Find(std::u16string_view kind, XmlQualifiedName const& name) const;
  /// Throws `Exception` 520 when there is none.
  SchemaElement const& Get(std::u16string_view kind, XmlQualifiedName const& name) const;

  /// An element, or the one that it replaces, if that tells its type in its place.
  SchemaElement const& GetTyped(SchemaElement const& element) const;
  XmlQualifiedName GetTypeName(SchemaElement const& element) const;
  /// The type of an element; null for one without a type, and for a simple one.
  SchemaElement const* FindComplexType(SchemaElement const& element) const;
  /// The first element that has a type and stands in the same file; null when there is none.
  SchemaElement const* FindElementOfType(SchemaElement const& type) const;

 private:
  /// Made of the documents' own texts, since the format alone has a thousand definitions.
  struct Key {
    bool operator==(Key const&) const = default;

    std::u16string_view kind;
    std::u16string_view namespaceURI;
    std::u16string_view localName;
  };
  struct Hash {
    std::size_t operator()(Key const& key) const;
  };
  using Table = std::unordered_map<Key, SchemaElement const*, Hash>;

  Table definitions_;
  Table elementsOfType_;  // by the type
};

/// The way from definition to definition, and down through what is nested in them, to tell when it leads
/// back. Most follow it by calls of functions, so no stack lasts for any length.
class DefinitionPath {
 public:
  /// Throws `Exception` 520 for what is on the way already, and at the end of a way that is too long.
  void Enter(SchemaElement const& definition);
  /// The definition is on the way while the function runs.
  template <class Function>
  auto Follow(SchemaElement const& definition, Function function) {
    Enter(definition);
    struct Leaving {
      std::vector<SchemaElement const*>& path;
      ~Leaving() { path.pop_back(); }
    } const leaving{path_};
    return function();
  }

 private:
  std::vector<SchemaElement const*> path_;
};

}  // namespace orvane_api
