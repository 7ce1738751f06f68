/*
 * Writes a module as an XML Schema file, and a C++ source that embeds such files. XsdWriter writes
 * the body first; on the way, Use notes the modules whose definitions the body names. MakeHead
 * then turns these notes into prefixes and imports, so it has to run last although its text comes
 * first. Types common to all modules are written to the main file, and the rest refer to them with
 * the prefix `ovx`. The small predicates on fields and base classes decide whether a class becomes
 * a plain value, a mixed type or a sequence of children with attributes.
 */
#include <algorithm>
#include <set>
#include <sstream>

#include "orvane/schema60/compiler/naming.h"
#include "orvane/schema60/compiler/writer.h"

namespace schema_compiler {
namespace {

constexpr char kSchemas[] = "http://www.orvane.example/Schemas/ORVANE";
// The module with this schema file carries the common types, and MakeHead makes the other modules
// refer to it.
constexpr char kMainFile[] = "ORVANESchema.xsd";

/// The definitions that all files use. They are in the main file.
constexpr char kCommonTypes[] = R"(
  <xsd:attributeGroup name="idGroup">
    <xsd:attribute name="id" type="xsd:ID"/>
  </xsd:attributeGroup>
  <xsd:attributeGroup name="referenceGroup">
    <xsd:attribute name="location" type="xsd:anyURI"/>
    <xsd:attribute name="load" type="xsd:boolean"/>
  </xsd:attributeGroup>
  <xsd:simpleType name="anyURIType">
    <xsd:restriction base="xsd:anyURI"/>
  </xsd:simpleType>
  <xsd:simpleType name="anyURIListType">
    <xsd:list itemType="xsd:anyURI"/>
  </xsd:simpleType>
  <xsd:simpleType name="VectorType">
    <xsd:restriction base="ovx:doubleListType"><xsd:length value="3"/></xsd:restriction>
  </xsd:simpleType>
  <xsd:simpleType name="MatrixType">
    <xsd:restriction base="ovx:doubleListType"/>
  </xsd:simpleType>
)";

// An empty word gives the main namespace, the one that MakeHead binds to `ovx`.
std::string NamespaceOf(std::string const& word) { return kSchemas + Raise(word) + "Schema"; }
// A module without a prefix uses `ovx`, which each head declares.
std::string PrefixOf(Module const& module) { return module.xmlPrefix.empty() ? "ovx" : module.xmlPrefix; }

std::string Attribute(std::string const& name, std::string value) {
  // The ampersand has to be replaced first. Otherwise the "&" of a new "&lt;" would be replaced in
  // turn and give "&amp;lt;".
  for (auto const& [mark, entity] : {std::pair{"&", "&amp;"}, {"<", "&lt;"}, {"\"", "&quot;"}}) {
    value = Replace(value, mark, entity);
  }
  // An empty value drops the whole attribute. Callers rely on this for optional parts such as a
  // default or a list of targets. The leading space lets calls be joined directly.
  return value.empty() ? "" : " " + name + "=\"" + value + "\"";
}

/// An annotation that only this library reads.
std::string Annotation(std::string const& text) {
  return "<xsd:annotation><xsd:appinfo source=\"ORVANESchemaGenerator\">" + text +
         "</xsd:appinfo></xsd:annotation>";
}

/// The elements of the two kinds of documents have names of their own.
std::string ElementOf(Class const& written) {
  // Where the element's name differs from the class's, WriteType or WriteDocumentType adds an
  // `sdkname` annotation, so that the class can still be found.
  if (written.name == "Document") return "ORVANE";
  return written.name == "RequestDocument" ? "ORVANERequest" : written.name;
}

// This field is the text inside the element, so WriteAttributes leaves it out.
bool IsContent(Field const& field) { return field.name == "Content"; }
bool IsHeader(Field const& field) { return field.name == "Header"; }
// Children are fields that hold objects and also fields whose value is written as an element of
// its own.
bool IsChild(Field const& field) { return HoldsChildren(field.kind) || field.isElement; }
bool HasContent(Class const& written) { return std::ranges::any_of(written.fields, IsContent); }
bool HasOwnChildren(Class const& written) { return std::ranges::any_of(written.fields, IsChild); }

// Looks at the class itself and then at its bases. A null pointer gives false, so WriteType can
// pass the base of a class that has none.
bool HasChildren(Class const* written) {
  while (written && !HasOwnChildren(*written)) written = written->base.target;
  return written != nullptr;
}

// At such a class the kind of content is decided; classes further down follow their base.
bool IsBasic(Class const& written) { return !written.base.target || written.base.name == "IdObject"; }

/// Whether its elements hold a value and nothing else.
bool HoldsValue(Class const& written) {
  // A derived class takes the answer of its base, because XML Schema can extend a type with simple
  // content only by another such type. The recursion ends at the latest at a class without a
  // resolved base.
  return IsBasic(written) ? HasContent(written) && !HasOwnChildren(written)
                          : HoldsValue(*written.base.target);
}

/// Whether an attribute's name begins with a small letter and, for references, ends in "Ref" or "Refs".
bool FollowsRules(Field const& field) {
  // A list must end in "Refs" and a single reference in "Ref": `partRef` follows the rules as a
  // kIdRef, but not as a kIdRefs.
  bool const isList = field.kind == Kind::kIdRefs || field.kind == Kind::kUris;
  bool const endsRight = !HoldsReferences(field.kind) || field.name.ends_with(isList ? "Refs" : "Ref");
  return endsRight && Raise(field.name) != field.name;
}

class XsdWriter {
 public:
  // `module` has to be the element inside `vocabulary` and not a copy, since MakeHead recognizes
  // it by its address.
  XsdWriter(Module const& module, Vocabulary const& vocabulary)
      : module_(module), vocabulary_(vocabulary), isMain_(module.schemaFile == kMainFile) {}

  std::string Run() {
    if (isMain_) WriteListTypes();
    for (Enumeration const& written : module_.enumerations) {
      std::vector<std::string> texts;
      for (Value const& value : written.values) texts.push_back(value.text);
      WriteEnumeration("  ", Attribute("name", written.name), texts);
    }
    for (std::string const& name : module_.unregistered) WriteUnregistered(name);
    for (Class const& written : module_.classes) WriteClass(written);
    // MakeHead reads the modules that the calls above have noted, so the body must be complete by
    // now.
    return MakeHead() + (isMain_ ? kCommonTypes : "\n") + body_.str() + "</xsd:schema>\n";
  }

 private:
  std::string MakeHead() const {
    std::string prefixes;
    std::string imports;
    // Starts with the main namespace, whose prefix is written in the fixed text below. The set
    // keeps modules that share a namespace from declaring it twice, which XML forbids.
    std::set<std::string> namespaces = {""};
    for (Module const& other : vocabulary_) {
      // The main file is always needed, because many types are written with a plain "ovx:" and
      // don't go through Use.
      bool const isNeeded = other.schemaFile == kMainFile || used_.contains(&other);
      std::string const uri = NamespaceOf(other.xmlNamespace);
      if (&other != &module_ && !isNeeded) continue;
      if (namespaces.insert(other.xmlNamespace).second)
        prefixes += "\n    xmlns:" + other.xmlPrefix + "=\"" + uri + "\"";
      // The module itself gets its prefix declared above, but it must not import itself.
      if (&other == &module_) continue;
      // XML Schema joins files of one target namespace by include, and files of different ones by
      // import, which also names the namespace.
      bool const isSame = other.xmlNamespace == module_.xmlNamespace;
      imports += (isSame ? "  <xsd:include" : "  <xsd:import" + Attribute("namespace", uri)) +
                 Attribute("schemaLocation", other.schemaFile) + "/>\n";
    }
    // The description ends up in an XML comment, so it can't contain two hyphens in a row.
    return "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<!-- " + module_.about +
           " -->\n<xsd:schema xmlns:xsd=\"http://www.w3.org/2001/XMLSchema\"\n    xmlns:ovx=\"" +
           NamespaceOf("") + "\"" + prefixes + "\n   " +
           Attribute("targetNamespace", NamespaceOf(module_.xmlNamespace)) +
           " elementFormDefault=\"qualified\">\n  <xsd:annotation><xsd:appinfo><SchemaInfo" +
           Attribute("name", module_.schemaFile) + Attribute("version", module_.version) +
           "/></xsd:appinfo></xsd:annotation>\n" + imports;
  }

  /// The qualified name of a definition. Notes that this file needs the one of that module.
  std::string Use(Module const& owner, std::string const& name) {
    // A reference that skips this call may leave the file without the prefix and the import that
    // it needs.
    used_.insert(&owner);
    return PrefixOf(owner) + ":" + name;
  }

  // --- Values ---

  void WriteEnumeration(std::string const& indent, std::string const& name,
                        std::vector<std::string> const& texts) {
    // `name` is a finished attribute, or empty for a type without a name inside an attribute's
    // definition.
    body_ << indent << "<xsd:simpleType" << name << ">\n"
          << indent << "  <xsd:restriction base=\"xsd:string\">\n";
    for (std::string const& text : texts) {
      body_ << indent << "    <xsd:enumeration" << Attribute("value", text) << "/>\n";
    }
    body_ << indent << "  </xsd:restriction>\n" << indent << "</xsd:simpleType>\n";
  }

  static std::string ListTypeOf(Field const& field) {
    std::string const item = field.kind == Kind::kLogical ? "boolean"
                             : field.kind == Kind::kInt   ? "int"
                                                          : "double";
    // A length of 0 means a list of any length: a double field gives "doubleListType" with 0 and
    // "doubleList3Type" with 3.
    return item + "List" + (field.length == 0 ? "" : std::to_string(field.length)) + "Type";
  }

  /// Writes the types for all lists of values in the vocabulary.
  void WriteListTypes() {
    std::set<std::string> written;
    // The lists of any length are written even if no field uses them, since the limited lists and
    // the vector and matrix types are based on them.
    for (std::string const item : {"boolean", "double", "int"}) {
      body_ << "  <xsd:simpleType name=\"" << item << "ListType\">\n    <xsd:list itemType=\"xsd:" << item
            << "\"/>\n  </xsd:simpleType>\n";
      written.insert(item + "ListType");
    }
    // Goes through all modules and not just this one, because ValueTypeOf refers to list types in
    // the main namespace whichever module the field is in.
    for (Module const& module : vocabulary_) {
      for (Class const& user : module.classes) {
        for (Field const& field : user.fields) WriteListType(field, written);
      }
    }
  }

  void WriteListType(Field const& field, std::set<std::string>& written) {
    std::string const name = ListTypeOf(field);
    // Lengths 0 and 1 need no type here: the first is written above and the second is a single
    // value. The set then lets each name through once.
    if (field.length < 2 || !written.insert(name).second) return;
    // Taking the length out of the name gives the base: "doubleList3Type" restricts
    // "doubleListType" to a length of 3.
    body_ << "  <xsd:simpleType name=\"" << name
          << "\">\n    <xsd:restriction base=\"ovx:" << Replace(name, std::to_string(field.length), "")
          << "\"><xsd:length value=\"" << field.length << "\"/></xsd:restriction>\n  </xsd:simpleType>\n";
  }

  std::string ValueTypeOf(Field const& field) {
    // Kinds with a type of their own return here whatever their length. Logical values and numbers
    // go on to the test of the length below.
    switch (field.kind) {
      case Kind::kVector:
        return "ovx:VectorType";
      case Kind::kMatrix:
        return "ovx:MatrixType";
      case Kind::kIdRef:
        return "xsd:IDREF";
      case Kind::kIdRefs:
        return "xsd:IDREFS";
      case Kind::kUri:
        return "xsd:anyURI";
      case Kind::kUris:
        return "ovx:anyURIListType";
      case Kind::kEnumeration:
        return Use(*field.enumeration->module, field.enumeration->name);
      case Kind::kString:
        return "xsd:string";
      default:
        break;
    }
    if (field.length != 1) return "ovx:" + ListTypeOf(field);
    return field.kind == Kind::kLogical ? "xsd:boolean" : field.kind == Kind::kInt ? "xsd:int" : "xsd:double";
  }

  // --- Classes ---

  std::string TypeOf(ClassName const& name) {
    // A name without a target gets the pattern of name that WriteUnregistered defines.
    return name.target ? Use(*name.target->module, name.target->typeName) : "ovx:" + name.name + "Type";
  }

  /// Documents may refer to such classes, but no module registers them.
  void WriteUnregistered(std::string const& name) {
    auto const isInMain = [&](Module const& other) {
      auto const& names = other.unregistered;
      return other.schemaFile == kMainFile && std::ranges::find(names, name) != names.end();
    };
    // The main file is part of each schema anyway, so a type that it defines isn't repeated here.
    if (!isMain_ && std::ranges::any_of(vocabulary_, isInMain)) return;
    body_ << "  <xsd:complexType name=\"" << name << "Type\">" << Annotation("output=ignore")
          << "</xsd:complexType>\n";
  }

  void WriteElement(Class const& written, std::string const& name) {
    // Goes up the bases to the class named by `equivalent`. If there is none, the pointer ends as
    // null and the element joins no substitution group; otherwise documents may use it wherever
    // the other element is referred to.
    Class const* replaced = written.base.target;
    while (replaced && replaced->name != written.equivalent) replaced = replaced->base.target;
    body_ << "  <xsd:element" << Attribute("name", name) << Attribute("type", Use(module_, written.typeName));
    if (replaced) body_ << Attribute("substitutionGroup", Use(*replaced->module, ElementOf(*replaced)));
    body_ << "/>\n";
  }

  void WriteClass(Class const& written) {
    WriteElement(written, ElementOf(written));
    // The former name becomes a second element of the same type, so documents that use it still
    // match the schema.
    if (!written.formerName.empty()) WriteElement(written, written.formerName);
    std::ranges::any_of(written.fields, IsHeader) ? WriteDocumentType(written) : WriteType(written);
  }

  /// The header of a document comes before the children from its bases, which an extension can't express. So
  /// the type has no base, and an annotation tells the library which class it means.
  void WriteDocumentType(Class const& written) {
    // Without a base to extend, the type has to list the children and attributes of all its bases
    // itself, in the order in which extensions would have added them.
    std::vector<Class const*> parts;  // the farthest base first
    for (Class const* part = &written; part; part = part->base.target) parts.insert(parts.begin(), part);
    body_ << "  <xsd:complexType" << Attribute("name", written.typeName) << ">\n    "
          << Annotation("sdkname=" + written.name + ";substituteType=" + written.name)
          << "\n      <xsd:sequence>\n";
    // The search can't fail, because WriteClass calls this method only for a class with a header
    // of its own. The loop below skips the field, so it isn't written twice.
    WriteChild(*std::ranges::find_if(written.fields, IsHeader));
    for (Class const* part : parts) {
      for (Field const& field : part->fields) {
        if (!IsHeader(field)) WriteChild(field);
      }
    }
    body_ << "      </xsd:sequence>\n";
    for (Class const* part : parts) WriteAttributes(*part);
    body_ << "  </xsd:complexType>\n";
  }

  void WriteType(Class const& written) {
    // Mixed means text beside child elements. It is left out if a base has children, because XML
    // Schema doesn't let an extension turn element-only content into mixed content.
    bool const isMixed = HasContent(written) && !HoldsValue(written) && !HasChildren(written.base.target);
    std::string annotations = ElementOf(written) == written.name ? "" : "sdkname=" + written.name;
    if (isMixed) annotations += "allowMixed=content";
    body_ << "  <xsd:complexType" << Attribute("name", written.typeName) << (isMixed ? " mixed=\"true\"" : "")
          << ">\n";
    if (!annotations.empty()) body_ << "    " << Annotation(annotations) << "\n";

    bool const isValue = HoldsValue(written);
    std::string base = written.base.target ? TypeOf(written.base) : "";
    // The first class that holds a value extends the type of that value, such as xsd:double, and
    // so can't extend its base class as well. Classes derived from it extend its type in the usual
    // way.
    if (isValue && IsBasic(written)) base = ValueTypeOf(*std::ranges::find_if(written.fields, IsContent));
    char const* const content = isValue ? "simpleContent" : "complexContent";
    // A class without a base has no extension; its sequence and attributes then stand directly in
    // the type. The closing tags below depend on the same test.
    if (!base.empty()) {
      body_ << "    <xsd:" << content << "><xsd:extension" << Attribute("base", base) << ">\n";
    }
    WriteSequence(written);
    WriteAttributes(written);
    if (!base.empty()) body_ << "    </xsd:extension></xsd:" << content << ">\n";
    body_ << "  </xsd:complexType>\n";
  }

  void WriteSequence(Class const& written) {
    if (!HasOwnChildren(written)) return;
    body_ << "      <xsd:sequence>\n";
    for (Field const& field : written.fields) WriteChild(field);
    body_ << "      </xsd:sequence>\n";
  }

  void WriteChild(Field const& field) {
    // Callers pass all fields, and attributes and content are dropped here.
    if (!IsChild(field)) return;
    // MakeParticle leaves its tag open for the occurrences added here. Children are optional even
    // if the field is marked as required.
    body_ << "        " << MakeParticle(field) << " minOccurs=\"0\""
          << (field.kind == Kind::kChildren ? " maxOccurs=\"unbounded\"" : "") << "/>\n";
  }

  std::string MakeParticle(Field const& field) {
    // A child field without a name accepts elements of any name, and "lax" checks them only where
    // a definition is known.
    if (field.name.empty()) return "<xsd:any processContents=\"lax\"";
    if (field.isElement) {
      return "<xsd:element" + Attribute("name", field.name) + Attribute("type", ValueTypeOf(field));
    }
    Class const* child = field.classes[0].target;
    // A reference keeps substitution groups working, which a local element doesn't. It needs the
    // same name and the same namespace, because the child would otherwise appear in documents
    // under the other module's namespace.
    bool const isNamedByClass =
        child && ElementOf(*child) == field.name && child->module->xmlNamespace == module_.xmlNamespace;
    if (isNamedByClass) return "<xsd:element" + Attribute("ref", Use(*child->module, field.name));
    return "<xsd:element" + Attribute("name", field.name) + Attribute("type", TypeOf(field.classes[0]));
  }

  void WriteAttributes(Class const& written) {
    // Other classes get the id by extending the type of IdObject. A value class directly below it
    // extends a value type instead, so the group has to be added again.
    bool const hasId = written.name == "IdObject" || (HoldsValue(written) && written.base.name == "IdObject");
    if (hasId) body_ << "      <xsd:attributeGroup ref=\"ovx:idGroup\"/>\n";
    for (Field const& field : written.fields) {
      if (!IsChild(field) && !IsContent(field)) WriteAttribute(field);
    }
  }

  void WriteAttribute(Field const& field) {
    if (field.kind == Kind::kExternal) {
      // The group brings both `location` and `load`, so it is written for one external field and
      // the others add nothing.
      if (field.name == "location") body_ << "      <xsd:attributeGroup ref=\"ovx:referenceGroup\"/>\n";
      return;
    }
    std::string targets;
    for (ClassName const& name : field.classes) {
      // The prefix matters inside the attribute's value too, so Use has to note the module here as
      // well.
      std::string const target = name.target ? Use(*name.target->module, name.name) : "ovx:" + name.name;
      targets += (targets.empty() ? "" : " ") + target;
    }
    // An attribute can't have both a named type and one written inside it, so a limited one goes
    // without `type` and gets its values below.
    bool const isLimited = !field.allowed.empty();
    // Lists in XML are separated by spaces, so a default of "1,0,0" is written as "1 0 0". With a
    // length of 1 the text stays as it is, since a comma may belong to it.
    body_ << "      <xsd:attribute" << Attribute("name", field.name)
          << (isLimited ? "" : Attribute("type", ValueTypeOf(field))) << Attribute("ovx:refType", targets)
          << (field.isRequired ? " use=\"required\"" : "")
          << Attribute("default",
                       field.length == 1 ? field.defaultText : Replace(field.defaultText, ",", " "))
          << (field.isDeprecated ? " ovx:deprecated=\"true\"" : "");
    if (!isLimited && FollowsRules(field)) {
      body_ << "/>\n";
      return;
    }
    body_ << ">\n";
    // XML Schema wants the annotation before the type inside an attribute, so these two lines
    // can't be swapped.
    if (!FollowsRules(field)) body_ << "        " << Annotation("validate=skipName") << "\n";
    if (isLimited) WriteEnumeration("        ", "", field.allowed);
    body_ << "      </xsd:attribute>\n";
  }

  Module const& module_;
  Vocabulary const& vocabulary_;
  bool const isMain_;
  // Filled by Use and read by MakeHead. It holds addresses, so the modules must stay where they
  // are while the writer runs.
  std::set<Module const*> used_;
  std::ostringstream body_;
};

}  // namespace

std::string WriteXmlSchema(Module const& module, Vocabulary const& vocabulary) {
  return XsdWriter(module, vocabulary).Run();
}

std::string WriteCarriedFiles(std::vector<std::pair<std::string, std::string>> const& files) {
  std::string source =
      "// Generated from the .schema files, which are the ones to edit.\n"
      "#include \"orvane/schema_files/internal/carried_file.h\"\n\n"
      "namespace orvane_api {\n";
  // Numbers the variables file1, file2 and so on, because the names of the files need not be valid
  // in C++.
  int number = 0;
  for (auto const& [name, text] : files) {
    // The raw string lets the text keep its quotes and line breaks. It ends at the first closing
    // parenthesis followed by xsd and a quote, so no file may contain that sequence.
    source += "\nstatic CarriedFile const file" + std::to_string(++number) + "(" + Quote(name) + ", R\"xsd(" +
              text + ")xsd\");\n";
  }
  return source + "\n}  // namespace orvane_api\n";
}

}  // namespace schema_compiler
