/*
 * Turns a linked module into the text of C++ source files that define its enumerations and classes
 * and register the classes. WriteSources deals the classes out by weight and gives each output a
 * SourceWriter of its own, whose Run appends to one stream from top to bottom. The order of the
 * calls is therefore the order of the declarations in the output: tables come before the
 * constructors and accessors that name them, and the class table comes last. Several methods build
 * the same constant's name separately, through helpers such as AccessName, TableName and
 * NamespaceConstant, so a change of a name belongs in the helper.
 */
#include <set>
#include <sstream>

#include "orvane/schema60/compiler/accessors.h"
#include "orvane/schema60/compiler/naming.h"
#include "orvane/schema60/compiler/writer.h"

namespace schema_compiler {
namespace {

// WriteAccessor breaks a definition over three lines if it would be longer than this.
constexpr std::size_t kLineWidth = 110;

/// The constant by which the library knows what a field is.
char const* FieldKindOf(Field const& field) {
  // This test comes first because the kind of such a field is the kind of its value: an integer
  // element would otherwise come out as kIntField.
  if (field.isElement) return "kContentElementField";
  switch (field.kind) {
    case Kind::kLogical:
      return "kLogicalField";
    case Kind::kInt:
      return "kIntField";
    case Kind::kDouble:
      return "kDoubleField";
    case Kind::kString:
      return "kStringField";
    case Kind::kVector:
      return "kVectorField";
    case Kind::kMatrix:
      return "kMatrixField";
    case Kind::kIdRef:
      return "kIdRefField";
    case Kind::kIdRefs:
      return "kIdRefsField";
    case Kind::kUri:
      return "kUriField";
    case Kind::kUris:
      return "kUrisField";
    case Kind::kChild:
      return "kElementField";
    case Kind::kChildren:
      return "kElementsField";
    case Kind::kExternal:
      return "kExternalField";
    // WriteField leaves out `.kind` for a field with an enumeration and writes the address of the
    // enumeration's table instead.
    case Kind::kEnumeration:
      break;
  }
  return "kUnsetField";
}

// DefineNamespaces and the tables that refer to a namespace both get the name here, so they agree:
// "sim" gives kSimNamespace.
std::string NamespaceConstant(std::string const& xmlNamespace) {
  return xmlNamespace.empty() ? "kMainNamespace" : "k" + Raise(xmlNamespace) + "Namespace";
}

/// Classes are registered with their XML namespace, except `Object` and in modules without a schema file.
bool HasNamespace(ClassName const& name, Module const& user) {
  return name.name != "Object" && !user.schemaFile.empty();
}

/// One source file of a module.
class SourceWriter {
 public:
  // Keeps references to all three arguments, so they have to outlive the writer. WriteSources runs
  // it in the expression that makes it.
  SourceWriter(Module const& module, std::vector<Enumeration const*> const& enumerations,
               std::vector<Class const*> const& classes)
      : module_(module), enumerations_(enumerations), classes_(classes) {}

  std::string Run() {
    out_ << "// Generated from " << module_.name << ".schema, which is the file to edit.\n"
         << "#include \"" << HeaderPath(module_) << "\"\n\n"
         << "#include \"orvane/model/internal/classes/class_table.h\"\n"
         << "#include \"orvane/schema60/internal/access.h\"\n\n";
    // This has to come before the module's namespace is opened, because it opens namespaces itself
    // and they would be nested otherwise.
    DeclareEnumerations();
    out_ << "namespace " << module_.cppNamespace << " {\n\n"
         << "using namespace orvane_api::generated;\n";
    DefineNamespaces();
    for (Enumeration const* written : enumerations_) WriteEnumeration(*written);
    for (Class const* written : classes_) WriteClass(*written);
    // Without classes the table would be an array with an empty initializer, which C++ doesn't
    // allow.
    if (!classes_.empty()) WriteModuleTable();
    out_ << "\n}  // namespace " << module_.cppNamespace << "\n";
    return out_.str();
  }

 private:
  void Title(std::string const& name) { out_ << "\n// --- " << name << " ---\n\n"; }

  /// The XML namespaces that the tables below use, except the format's own.
  void DefineNamespaces() {
    // Maps each XML namespace to its prefix. The map gives one constant per namespace however many
    // classes use it, in an order that doesn't depend on the order of the fields.
    std::map<std::string, std::string> prefixes;
    auto const add = [&](ClassName const& name) {
      // The lookup makes an entry even for a name without a target, so the constant that the
      // tables refer to is still defined.
      std::string& prefix = prefixes[XmlNamespace(name.space, module_)];
      if (name.target) prefix = name.target->module->xmlPrefix;
    };
    for (Class const* user : classes_) {
      // Set inside the loop, so a file with enumerations alone gets no constant that nothing in it
      // uses.
      prefixes[module_.xmlNamespace] = module_.xmlPrefix;
      add(user->base);
      for (Field const& field : user->fields) {
        for (ClassName const& name : field.classes) add(name);
      }
    }
    // The empty key is the format's own namespace. If it stayed, a second kMainNamespace would be
    // written here.
    prefixes.erase("");
    if (!prefixes.empty()) out_ << "\n";
    for (auto const& [name, prefix] : prefixes) {
      // For "sim" the path is "/Schemas/ORVANESimSchema". It has to match the end of the URI that
      // NamespaceOf in xsd_writer.cpp builds for the same namespace.
      out_ << "static constexpr NamespaceTable " << NamespaceConstant(name) << " = {\"/Schemas/ORVANE"
           << Raise(name) << "Schema\", " << Quote(prefix) << "};\n";
    }
  }

  // --- Enumerations ---

  static std::string TableName(Enumeration const& enumeration) { return "k" + enumeration.name + "Table"; }

  /// Fields of this file may use enumerations whose tables other files define.
  void DeclareEnumerations() {
    // Table names by C++ namespace. The sets drop duplicates when several fields use the same
    // enumeration.
    std::map<std::string, std::set<std::string>> names;
    // The file's own tables are declared too: a constant at namespace scope is local to its file
    // unless an extern declaration comes first, and other files could not link to it.
    for (Enumeration const* own : enumerations_) names[own->module->cppNamespace].insert(TableName(*own));
    for (Class const* user : classes_) {
      for (Field const& field : user->fields) {
        if (field.enumeration)
          names[field.enumeration->module->cppNamespace].insert(TableName(*field.enumeration));
      }
    }
    for (auto const& [space, tables] : names) {
      out_ << "namespace " << space << " {\n";
      for (std::string const& table : tables) out_ << "extern orvane_api::EnumTable const " << table << ";\n";
      out_ << "}  // namespace " << space << "\n\n";
    }
  }

  // `texts` needs at least one entry, since the size of the array comes from its initializer.
  // WriteFields therefore skips fields without allowed values.
  void WriteTexts(std::string const& name, std::vector<std::string> const& texts) {
    out_ << "static constexpr char const* " << name << "[] = {";
    char const* separator = "";
    for (std::string const& text : texts) {
      out_ << separator << Quote(text);
      separator = ", ";
    }
    out_ << "};\n";
  }

  // Writes the texts, the kind number, the table and then the members and constants that use the
  // table. The table takes the address of the kind number, not its value, so it can be constinit
  // while Init supplies the number.
  void WriteEnumeration(Enumeration const& written) {
    std::string const name = EnumerationClass(written);
    std::string const table = TableName(written);
    std::string const kind = "orvaneFieldEnum" + written.name;
    Title(name);
    std::vector<std::string> texts;
    for (Value const& value : written.values) texts.push_back(value.text);
    WriteTexts("k" + written.name + "Texts", texts);
    out_ << "int " << kind << " = orvane_api::EnumBase::Init();\n"
         << "constinit EnumTable const " << table << "(" << Quote(written.name) << ", k" << written.name
         << "Texts, &" << kind << ");\n\n"
         << name << "::" << name << "() : EnumBase(" << table << ", Entry{0}) {}\n"
         << name << "::" << name << "(char const* text) : EnumBase(" << table << ", text) {}\n"
         << name << "::" << name << "(orvane_api::String const& text) : EnumBase(" << table
         << ", text) {}\n\n";
    // Both loops go through the values in the same order, so an entry's number is the index of its
    // text: the third value gets Entry{2}. The default constructor above takes Entry{0}, the first
    // value.
    int position = 0;
    for (Value const& value : written.values) {
      out_ << "constinit " << name << " " << name << value.word << "(" << table << ", " << name << "::Entry{"
           << position++ << "});\n";
    }
  }

  // --- Classes ---

  void WriteClass(Class const& written) {
    Title(written.name);
    out_ << "short orvaneClass" << written.name << " = kUnregisteredClass;\n";
    if (!written.formerName.empty()) {
      out_ << "short orvaneClass" << written.formerName << " = kUnregisteredClass;\n";
    }
    // The constructors and accessors below call the access constants that this writes, so it has
    // to come first.
    if (!written.fields.empty()) WriteFields(written);
    out_ << "\n";
    WriteConstructors(written);
    for (Field const& field : written.fields) {
      auto const accessors = AccessorsOf(field, module_);
      if (!accessors.empty()) out_ << "\n";
      for (Accessor const& accessor : accessors) WriteAccessor(written, field, accessor);
    }
  }

  // A field `color` of a class `Link` gives kLink_color. WriteFields appends "Texts" and "Table"
  // to the same name for the field's own list of values.
  static std::string AccessName(Class const& owner, Field const& field) {
    return "k" + owner.name + "_" + field.name;
  }

  void WriteFields(Class const& written) {
    for (Field const& field : written.fields) {
      if (field.allowed.empty()) continue;
      std::string const name = AccessName(written, field);
      WriteTexts(name + "Texts", field.allowed);
      // A field that allows part of an enumeration gets a table with its own texts, but with the
      // name and the kind number of the whole enumeration. A field with allowed values must
      // therefore have its enumeration set.
      out_ << "static constinit EnumTable const " << name << "Table(" << Quote(field.enumeration->name)
           << ", " << name << "Texts, &"
           << Qualify("orvaneFieldEnum" + field.enumeration->name, *field.enumeration->module, module_)
           << ");\n";
    }
    // The field table is constant, while the places are an array of the same length that can
    // change at run time. The same index means the same field in both.
    out_ << "static constexpr FieldTable k" << written.name << "Fields[] = {\n";
    for (Field const& field : written.fields) WriteField(written, field);
    out_ << "};\n"
         << "static constinit FieldPlace places" << written.name << "[" << written.fields.size()
         << "] = {};\n";
    int position = 0;
    for (Field const& field : written.fields) {
      if (!AccessorsOf(field, module_).empty()) {
        out_ << "static constexpr access::" << AccessType(field, module_) << " " << AccessName(written, field)
             << "(k" << written.name << "Fields[" << position << "], places" << written.name << "["
             << position << "]);\n";
      }
      // Counts fields without accessors too, because they also take up an element in both arrays.
      // If the second of three fields has none, the third still uses index 2.
      ++position;
    }
  }

  // C++ wants designated initializers in the order of the members, so these parts can't be
  // reordered without changing FieldTable. Parts with the usual value are left out, such as a
  // length of 1.
  void WriteField(Class const& owner, Field const& field) {
    out_ << "    {.name = " << Quote(field.name);
    if (!field.enumeration) out_ << ", .kind = " << FieldKindOf(field);
    if (field.length != 1) out_ << ", .length = " << field.length;
    if (field.isRequired) out_ << ", .isRequired = true";
    if (field.isDeprecated) out_ << ", .isDeprecated = true";
    if (field.isWithoutId) out_ << ", .isWithoutId = true";
    if (field.enumeration) {
      out_ << ", .enumeration = &"
           << (field.allowed.empty()
                   ? Qualify(TableName(*field.enumeration), *field.enumeration->module, module_)
                   : AccessName(owner, field) + "Table");
    }
    WriteFieldClasses(field);
    if (!field.defaultText.empty()) out_ << ", .defaultText = " << Quote(field.defaultText);
    out_ << "},\n";
  }

  void WriteFieldClasses(Field const& field) {
    // A value element has no class in the schema, so the name of its value type is written in that
    // place. Kinds other than string and integer count as "Double".
    if (field.isElement) {
      out_ << ", .classes = "
           << (field.kind == Kind::kString ? "\"String\""
               : field.kind == Kind::kInt  ? "\"Integer\""
                                           : "\"Double\"");
    }
    if (field.classes.empty()) return;
    std::string names;
    for (ClassName const& name : field.classes) names += (names.empty() ? "" : " ") + name.name;
    out_ << ", .classes = " << Quote(names);
    // One namespace stands for the whole list of names, and it is taken from the first class.
    if (HasNamespace(field.classes[0], module_)) {
      out_ << ", .classNamespace = &" << NamespaceConstant(XmlNamespace(field.classes[0].space, module_));
    }
  }

  void WriteConstructors(Class const& written) {
    std::string const name = written.name;
    out_ << name << "::" << name << "() {\n  InitData(orvaneClass" << name << ");\n";
    for (Field const& field : written.fields) {
      if (!field.isStored) continue;
      // A stored field starts as 1 if its default text is exactly "true", and as 0 otherwise, also
      // without a default. The call needs the access constant, which WriteFields writes for fields
      // with accessors.
      out_ << "  " << AccessName(written, field) << ".Set(*this, " << (field.defaultText == "true" ? 1 : 0)
           << ");\n";
    }
    // The constructor with an owner delegates to the default one, so the data is set up before the
    // object is attached.
    out_ << "}\n"
         << name << "::" << name << "(orvane_api::Object* owner) : " << name
         << "() { AttachTo(*this, owner); }\n"
         << name << "::~" << name << "() = default;\n";
  }

  void WriteAccessor(Class const& written, Field const& field, Accessor const& accessor) {
    std::string const head = accessor.returns + " " + written.name + "::" + accessor.signature + " {";
    std::string const body = "return " + AccessName(written, field) + "." + accessor.call + ";";
    // The 3 counts the two spaces and the closing brace. A head of 60 and a body of 47 characters
    // make 110 and stay on one line; one character more breaks it.
    bool const fits = head.size() + body.size() + 3 <= kLineWidth;
    out_ << head << (fits ? " " : "\n  ") << body << (fits ? " " : "\n") << "}\n";
  }

  // --- Registration ---

  void WriteModuleTable() {
    // An output file with classes has its own module table, which lists the classes of that file
    // alone.
    Title("Registration");
    out_ << "static constexpr ClassTable kClasses[] = {\n";
    for (Class const* written : classes_) WriteClassTable(*written);
    out_ << "};\n"
         << "static constexpr ModuleTable kModule = {.version = "
         << Quote(module_.version + (module_.schemaFile.empty() ? "" : " " + module_.schemaFile))
         << ", .classNamespace = &" << NamespaceConstant(module_.xmlNamespace) << ", .classes = kClasses};\n"
         << "static ModuleNode const moduleNode(kModule);\n";
  }

  // As in WriteField, the order of the parts is bound to the order of the members, here those of
  // ClassTable.
  void WriteClassTable(Class const& written) {
    out_ << "    {.name = " << Quote(written.name) << ",\n";
    if (written.base.target) out_ << "     .base = " << Quote(written.base.name) << ",\n";
    if (HasNamespace(written.base, module_)) {
      out_ << "     .baseNamespace = &" << NamespaceConstant(XmlNamespace(written.base.space, module_))
           << ",\n";
    }
    if (!written.equivalent.empty()) out_ << "     .equivalent = " << Quote(written.equivalent) << ",\n";
    if (!written.optional.empty()) {
      std::string names;
      for (std::string const& name : written.optional) names += (names.empty() ? "" : " ") + name;
      out_ << "     .optionalAttributes = " << Quote(names) << ",\n";
    }
    if (written.isAbstract) out_ << "     .isAbstract = true,\n";
    out_ << "     .classValue = &orvaneClass" << written.name << ",\n";
    if (!written.formerName.empty()) {
      out_ << "     .formerName = " << Quote(written.formerName) << ",\n"
           << "     .formerClassValue = &orvaneClass" << written.formerName << ",\n";
    }
    out_ << "     .make = Make<" << written.name << ">";
    // WriteClass writes these two arrays under the same condition, so the names exist whenever
    // they are used here.
    if (!written.fields.empty()) {
      out_ << ",\n     .fields = k" << written.name << "Fields,\n     .places = places" << written.name;
    }
    out_ << "},\n";
  }

  Module const& module_;
  std::vector<Enumeration const*> const& enumerations_;
  std::vector<Class const*> const& classes_;
  std::ostringstream out_;
};

/// Roughly, how much work a class is for the C++ compiler.
std::size_t WeightOf(Class const& written) { return 2 + written.fields.size(); }

}  // namespace

// Gives exactly `count` texts, some perhaps without classes. Classes stay in the module's order,
// and file i takes more while the weight done is below (i + 1) / count of the total. With weights
// 4, 6 and 2 and two files, the first takes 4 and 6, as 4 is below 6, and the second takes 2.
std::vector<std::string> WriteSources(Module const& module, int count) {
  std::size_t total = 0;
  for (Class const& written : module.classes) total += WeightOf(written);

  std::vector<std::string> sources;
  std::size_t done = 0;
  auto next = module.classes.begin();
  for (int i = 0; i < count; ++i) {
    std::vector<Enumeration const*> enumerations;
    // Enumerations go to the first file alone, so each table is defined once. The others reach
    // them through DeclareEnumerations.
    if (i == 0) {
      for (Enumeration const& enumeration : module.enumerations) enumerations.push_back(&enumeration);
    }
    std::vector<Class const*> classes;
    // Multiplying both sides avoids the rounding of a division. For the last file the test holds
    // until the whole weight is done, so no class is left over.
    for (; next != module.classes.end() && done * count < total * (i + 1); ++next) {
      classes.push_back(&*next);
      done += WeightOf(*next);
    }
    sources.push_back(SourceWriter(module, enumerations, classes).Run());
  }
  return sources;
}

}  // namespace schema_compiler
