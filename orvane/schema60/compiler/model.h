#pragma once

#include <deque>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

/// The vocabulary as the schema files tell it, before anything is written from it.
namespace schema_compiler {

/// A fault of a schema file: "FILE:LINE: REASON".
class SchemaError : public std::runtime_error {
 public:
  SchemaError(std::string const& file, int line, std::string const& reason)
      : std::runtime_error(file + ":" + std::to_string(line) + ": " + reason) {}
};

struct Class;
struct Module;

/// One text of an enumeration, and the word that names it in C++.
struct Value {
  std::string text;
  std::string word;
};

struct Enumeration {
  std::string name;
  int line = 0;
  std::vector<Value> values;
  Module const* module = nullptr;
};

enum class Kind {
  kLogical,
  kInt,
  kDouble,
  kString,
  kVector,
  kMatrix,  ///< The sixteen numbers of a transform.
  kEnumeration,
  kIdRef,
  kIdRefs,
  kUri,
  kUris,
  kChild,
  kChildren,
  kExternal,  ///< A reference to an external document.
};

constexpr bool HoldsReferences(Kind kind) {
  return kind == Kind::kIdRef || kind == Kind::kIdRefs || kind == Kind::kUri || kind == Kind::kUris;
}
constexpr bool HoldsChildren(Kind kind) { return kind == Kind::kChild || kind == Kind::kChildren; }

/// The name of a class as a schema file writes it: `Part`, or `classification:AdminClass` for a class of
/// another XML namespace.
struct ClassName {
  std::string space;
  std::string name;
  Class const* target = nullptr;  ///< Found by `Link`; null for `Object` and names that no module registers.
};

struct Field {
  std::string name;  ///< Empty for the children without a field of their own.
  int line = 0;
  std::string text;  ///< The field as the file has it.
  Kind kind = Kind::kString;
  bool isElement = false;  ///< A value that stands in a child element, not in an attribute.
  int length = 1;          ///< 0 stands for any number of values.

  std::string enumerationName;
  Enumeration const* enumeration = nullptr;
  std::vector<ClassName> classes;
  std::vector<std::string> allowed;  ///< The field's values, if they differ from the enumeration's.

  std::string defaultText;
  bool isRequired = false;
  bool isDeprecated = false;
  bool isWithoutId = false;  ///< The child is written without its id.
  bool isStored = false;     ///< Constructors store the default as a value.
  std::string singleName;    ///< For a list with accessors of a single child: its name in messages.
  std::string accessorName;  ///< Overrides of the names that the rule gives.
  std::string accessorPlural;
};

struct Class {
  std::string name;
  int line = 0;
  Module const* module = nullptr;
  bool isAbstract = false;
  ClassName base;          ///< `Object` when the file names none.
  std::string typeName;    ///< Of the XML Schema type.
  std::string equivalent;  ///< Empty for none.
  std::string formerName;
  std::vector<std::string> optional;  ///< Attributes that a base requires and this class doesn't.
  std::vector<Field> fields;
  std::vector<std::string> members;  ///< Lines of C++ that declare what is written by hand.
};

/// One schema file.
struct Module {
  std::string name;  ///< Of the file and of the header, without the ending.
  std::string file;
  std::string about;
  std::string schemaFile;  ///< Empty for a module that no XML Schema file describes.
  std::string version;
  std::string cppNamespace;
  std::string xmlNamespace;  ///< Empty for the format's own.
  std::string xmlPrefix;
  std::vector<std::string> unregistered;  ///< Names of classes that documents use and no module registers.
  std::vector<std::string> includes;      ///< Headers that the members written by hand need.
  std::deque<Enumeration> enumerations;
  std::deque<Class> classes;

  // What linking finds.
  std::vector<Class const*> ordered;  ///< The classes, each after its base.
  std::vector<Module const*> needed;  ///< The modules whose headers this one's header needs.
};

using Vocabulary = std::deque<Module>;

}  // namespace schema_compiler
