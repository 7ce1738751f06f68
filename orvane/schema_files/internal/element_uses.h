#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "orvane/schema_files/internal/schema_definitions.h"

namespace orvane_api {

/// An element that a type allows, and whether there can be several of it.
struct ElementUse {
  std::u16string name;  // qualified
  SchemaElement const* element;
  bool isList;
};

/// The elements that a type or a group allows, each once, in the order in which they first occur.
class ElementUses {
 public:
  std::vector<ElementUse> const& GetAll() const { return all_; }
  void Add(SchemaElement const& element);
  /// Adds elements that come in addition to the present ones or, with `areAlternatives`, in place of them.
  void Merge(ElementUses const& others, bool areAlternatives);
  void Repeat();

 private:
  std::vector<ElementUse> all_;
  std::unordered_map<std::u16string, std::size_t> places_;  // by name
};

/// Finds the elements of types, also those that stand in groups.
class ElementCollector {
 public:
  explicit ElementCollector(SchemaDefinitions const& definitions) : definitions_(definitions) {}

  /// Throws `Exception` 520 for groups that are missing, or hold themselves.
  ElementUses Collect(SchemaElement const& holder);

 private:
  ElementUses const& CollectGroup(SchemaElement const& group);

  SchemaDefinitions const& definitions_;
  std::unordered_map<SchemaElement const*, ElementUses> groups_;
  DefinitionPath path_;
};

}  // namespace orvane_api
