#pragma once

#include <cstdint>
#include <span>

#include "orvane/model/internal/classes/enum_table.h"
#include "orvane/model/internal/classes/field_descriptor.h"

/// The generated classes as constant data. The schema compiler writes these tables, one `ModuleTable` for
/// each schema file, and announces it with a global `ModuleNode`; the registry makes the classes when
/// somebody first needs one.
namespace orvane_api {

class Object;

/// An XML namespace, by the path of its URI below the format's host.
struct NamespaceTable {
  char const* path;
  char const* prefix;
};
inline constexpr NamespaceTable kMainNamespace = {"/Schemas/ORVANESchema", ""};

/// `GetURI` returns the URI of a namespace. `Qualify` puts it and ":" in front of each class name, as in the
/// registry.
String GetURI(NamespaceTable const& space);
String Qualify(NamespaceTable const* space, char const* names);

struct FieldTable {
  char const* name;         // "" for the children without a field of their own
  std::int16_t kind = 0;    // a `FieldKind`; not read for enumerations
  std::int16_t length = 1;  // 0 for any number of values
  bool isRequired = false;
  bool isDeprecated = false;
  bool isWithoutId = false;                // children are written without their ids
  EnumTable const* enumeration = nullptr;  // its name is the field's class name, its texts the allowed values
  char const* classes = nullptr;           // the class or the allowed classes, with blanks between them
  // The namespace of all `classes`; null for "Double", "Object" and the like.
  NamespaceTable const* classNamespace = nullptr;
  char const* defaultText = nullptr;
};

struct ClassTable {
  char const* name;
  char const* base = "Object";
  NamespaceTable const* baseNamespace = nullptr;  // null for `Object`
  char const* equivalent = "";
  char const* optionalAttributes = "";  // with blanks between them
  bool isAbstract = false;
  short* classValue;                  // the exported `orvaneClass…`
  char const* formerName = nullptr;   // a former name, which still finds the class
  short* formerClassValue = nullptr;  // the exported variable with the former name
  Object* (*make)();
  std::span<FieldTable const> fields = {};
  FieldPlace* places = nullptr;  // one for each field
};

/// The classes of one schema file.
struct ModuleTable {
  char const* version;  // and, after a blank, the schema file: "6.0 ORVANESchema.xsd"
  NamespaceTable const* classNamespace;
  std::span<ClassTable const> classes;
};

/// Announces a module to the registry. The node and its table live as long as the library.
class ModuleNode {
 public:
  explicit ModuleNode(ModuleTable const& table);
  ModuleNode(ModuleNode const&) = delete;
  ModuleNode& operator=(ModuleNode const&) = delete;

 private:
  friend class ClassRegistry;

  ModuleTable const& table_;
  ModuleNode* next_ = nullptr;
  bool isPending_ = true;
};

}  // namespace orvane_api
