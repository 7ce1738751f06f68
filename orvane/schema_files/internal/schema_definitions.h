#pragma once

#include <string_view>
#include <unordered_map>
#include <vector>

#include "orvane/schema_files/internal/schema_document.h"

namespace orvane_api {

/// The global definitions of a schema file and of all that it imports.
class SchemaDefinitions {
 public:
  /// Of several definitions with one name the first counts. The document must outlive this instance.
  void Add(SchemaDocument const& document);

  /// `kind` is the name of the defining element: "complexType". Null when there is none.
  SchemaElement const* Find(std::u16string_view kind, XmlQualifiedName const& name) const;
  /// Throws `Exception` 520 when there is none.
  SchemaElement const& Get(std::u16string_view kind, XmlQualifiedName const& name) const;

  /// The element itself or, if it names no type, the one that it replaces and whose type it has.
  SchemaElement const& GetTyped(SchemaElement const& element) const;
  XmlQualifiedName GetTypeName(SchemaElement const& element) const;
  /// The type of an element; null for one without a type, and for a simple one.
  SchemaElement const* FindComplexType(SchemaElement const& element) const;
  /// The first element of this type in the type's own file; null when there is none.
  SchemaElement const* FindElementOfType(SchemaElement const& type) const;

 private:
  /// Refers to the documents' texts instead of copying them: the format alone has a thousand definitions.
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

/// The path from definition to definition, and down through nested elements. It detects circles, and limits
/// the length, as most callers follow it by recursion.
class DefinitionPath {
 public:
  /// Throws `Exception` 520 for a definition that is on the path already, and when the path gets too long.
  void Enter(SchemaElement const& definition);
  /// The definition is on the path while the function runs.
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
