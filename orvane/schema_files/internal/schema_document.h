#pragma once

#include <memory>
#include <unordered_set>
#include <vector>

#include "orvane/core/pointer.h"
#include "orvane/schema_files/internal/schema_element.h"

namespace orvane_api {

inline constexpr char16_t kXmlSchemaNamespace[] = u"http://www.w3.org/2001/XMLSchema";

/// One schema file: the information at its head, and its definitions.
class SchemaDocument {
 public:
  /// A further file whose definitions this one uses.
  struct Import {
    String location;
    String namespaceURI;  // of those definitions
    String prefix;        // for this namespace, if the file is included
  };

  /// Throws `Exception` for a file without what the library needs, or with types that can't become classes.
  SchemaDocument(std::shared_ptr<SchemaElement const> root, Pointer const& place);

  SchemaElement const& GetRoot() const { return *root_; }
  /// Where the file lies.
  Pointer const& GetPlace() const { return place_; }
  String const& GetNamespace() const { return root_->Get(u"targetNamespace"); }
  /// The prefix that the file has for its own namespace, empty for none.
  String const& GetPrefix() const { return prefix_; }
  /// The name and the version in the file's `SchemaInfo`. Its classes have both as their version.
  String const& GetName() const { return name_; }
  String const& GetVersion() const { return version_; }
  std::vector<Import> const& GetImports() const { return imports_; }

  void AddUser(SchemaDocument const& importing) { users_.push_back(&importing); }
  /// The roots of all files that import this one, directly or through others, without its own.
  std::unordered_set<SchemaElement const*> CollectUsers() const;

 private:
  void CheckForms() const;
  void ReadInfo();
  void ReadImports(char16_t const* kind);
  void ReadPrefixes();

  std::shared_ptr<SchemaElement const> root_;
  Pointer place_;
  String prefix_;
  String name_;
  String version_;
  std::vector<Import> imports_;
  std::vector<SchemaDocument const*> users_;
};

}  // namespace orvane_api
