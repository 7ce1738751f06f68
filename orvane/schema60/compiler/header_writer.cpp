/*
 * Writes the C++ header of one schema module as a string. `Run` fixes the order that C++ needs:
 * includes, forward declarations, enumerations, then classes with their bases first. The accessors
 * and the `using` lines of a class come from `AccessorsOf` and `HiddenMembers`, so the module must
 * be linked. All steps append to one stream, which makes the order of the calls the order of the
 * text.
 */
#include <set>
#include <sstream>

#include "orvane/schema60/compiler/accessors.h"
#include "orvane/schema60/compiler/naming.h"
#include "orvane/schema60/compiler/writer.h"

namespace schema_compiler {
namespace {

// Here a lone $ is the mark, and it stands for the name of the class. The text begins with a line
// break, which sets a blank line before each enumeration.
constexpr char kEnumerationClass[] = R"(
class ORVANE_EXPORT $ : public orvane_api::EnumBase {
 public:
  $();
  $(char const* text);
  $(orvane_api::String const& text);
  using EnumBase::Entry;
  constexpr $(orvane_api::EnumTable const& table, Entry entry) : EnumBase(table, entry) {}

  /// Both throw `Exception` 2 for a text outside the table.
  $ const& operator=(char const* text) { return Assign(text), *this; }
  $ const& operator=(orvane_api::String const& text) { return Assign(text), *this; }

  friend int operator==($ const& a, $ const& b) { return a.Equals(b); }
  friend int operator!=($ const& a, $ const& b) { return !a.Equals(b); }
};
)";

/// The contract of all accessors, which stands once in each header: there are too many to repeat it.
constexpr char kContract[] = R"(///
/// An object has accessors for each field of its class and of the bases. The comment above them has the
/// field's name and type, as in the schema file.
/// - Reading: a field without a value reads as its default. If it has no default either, texts read as "" or
///   "unset", other results as 0 or null. A number, vector or array that is passed in stays unchanged then,
///   and the result is a warning, which `Ok` counts as success. `Has...` returns 1 for a value and for a
///   default.
/// - Writing: an empty text, an empty array or a null pointer removes the value.
/// - Children: `Add...` and `Set...` take ownership of the child that is passed in, unless they return an
///   error. They never replace a child. `Add...()` creates one, and returns null if the object can't take it.
///   `Delete...` destroys children.
/// - References: a URI has a target after it was resolved or set from a handle. `Resolve...` loads documents
///   if necessary. References by id stay within the document. Functions that add or set one return 1, or 0 if
///   they fail.
/// - Arrays that are passed in: numbers and children replace the array's contents; ids, handles and the
///   targets of references are appended.
/// - An index out of range gives null, 0 or error 16. A function that can't return any of these throws
///   `Exception` 16.
)";

// Meant for one run: the stream is never cleared, so a second `Run` would return the header twice
// in one string.
class HeaderWriter {
 public:
  // Keeps a reference, so the module must outlive the writer.
  explicit HeaderWriter(Module const& module) : module_(module) {}

  std::string Run() {
    out_ << "// Generated from " << module_.name << ".schema, which is the file to edit.\n#pragma once\n\n";
    for (std::string const& header : module_.includes) out_ << "#include \"" << header << "\"\n";
    if (!module_.enumerations.empty()) out_ << "#include \"orvane/model/enum_base.h\"\n";
    out_ << "#include \"orvane/model/object.h\"\n";
    for (Module const* needed : module_.needed) out_ << "#include \"" << HeaderPath(*needed) << "\"\n";
    WriteForwardDeclarations();
    // `kContract` begins with an empty comment line, so it carries on the comment that the
    // module's description opens. It ends with a line break, so the namespace isn't swallowed by
    // the comment.
    out_ << "\n/// " << module_.about << "\n" << kContract << "namespace " << module_.cppNamespace << " {\n";
    for (Enumeration const& enumeration : module_.enumerations) WriteEnumeration(enumeration);
    // Uses `ordered` and not `classes`, because a base must be defined before the classes that
    // derive from it.
    for (Class const* written : module_.ordered) WriteClass(*written);
    out_ << "\n}  // namespace " << module_.cppNamespace << "\n";
    return out_.str();
  }

 private:
  /// Accessors name classes that are declared later, or in headers that aren't included.
  void WriteForwardDeclarations() {
    // The map and its sets open each namespace once and name each class in it once, however many
    // fields use it. They also sort the names, so the output doesn't depend on the order of the
    // fields.
    std::map<std::string, std::set<std::string>> names;
    for (Class const& user : module_.classes) {
      names[module_.cppNamespace].insert(user.name);
      for (Field const& field : user.fields) {
        // Fields with children are the ones whose accessors name other classes of the schema;
        // references use handles and `IdObject`. Only the first class matters, since `ValueType`
        // takes the same one. Without a target there is no module to take the namespace from.
        if (!HoldsChildren(field.kind) || !field.classes[0].target) continue;
        names[field.classes[0].target->module->cppNamespace].insert(field.classes[0].name);
      }
    }
    for (auto const& [space, classes] : names) {
      out_ << "\nnamespace " << space << " {\n";
      for (std::string const& name : classes) out_ << "class " << name << ";\n";
      out_ << "}  // namespace " << space << "\n";
    }
  }

  void WriteEnumeration(Enumeration const& enumeration) {
    std::string const name = EnumerationClass(enumeration);
    out_ << Replace(kEnumerationClass, "$", name);
    for (Value const& value : enumeration.values) {
      // Each value becomes a variable that starts with the name of the class, which keeps equal
      // words of two enumerations apart.
      out_ << "extern ORVANE_EXPORT " << name << " " << name << value.word << ";\n";
    }
    out_ << "extern ORVANE_EXPORT int orvaneFieldEnum" << enumeration.name << ";\n";
  }

  void WriteClass(Class const& written) {
    std::string const base = TargetClass(written.base, module_);
    out_ << "\nclass ORVANE_EXPORT " << written.name << " : public " << base << " {\n"
         << " public:\n"
         << "  " << written.name << "();\n"
         << "  explicit " << written.name << "(orvane_api::Object* owner);\n"
         << "  ~" << written.name << "() override;\n";
    // Deleting the copies in the topmost class is enough: the implicit copy functions of a derived
    // class are then deleted as well.
    if (!written.base.target) {
      out_ << "  " << written.name << "(" << written.name << " const&) = delete;\n"
           << "  " << written.name << "& operator=(" << written.name << " const&) = delete;\n";
    }
    for (Field const& field : written.fields) {
      auto const accessors = AccessorsOf(field, module_);
      // A field without accessors gets no comment either, which would otherwise seem to belong to
      // the next group.
      if (!accessors.empty()) out_ << "\n  // " << field.text << "\n";
      for (Accessor const& accessor : accessors) {
        out_ << "  " << accessor.returns << " " << accessor.signature << ";\n";
      }
    }
    if (!written.members.empty()) out_ << "\n";
    for (std::string const& member : written.members) out_ << "  " << member << "\n";
    // Stands after the members but still in the public part, so the functions that are brought
    // back stay public. For a class that declares name again, this writes "using Base::GetName;".
    auto const hidden = HiddenMembers(written);
    if (!hidden.empty()) out_ << "\n";
    for (std::string const& member : hidden) out_ << "  using " << member << ";\n";
    out_ << "};\n"
         << "extern ORVANE_EXPORT short orvaneClass" << written.name << ";\n";
    // The former name gets just a variable of its own; no class is declared under it.
    if (!written.formerName.empty()) {
      out_ << "extern ORVANE_EXPORT short orvaneClass" << written.formerName << ";\n";
    }
  }

  Module const& module_;
  std::ostringstream out_;
};

}  // namespace

std::string WriteHeader(Module const& module) { return HeaderWriter(module).Run(); }

}  // namespace schema_compiler
