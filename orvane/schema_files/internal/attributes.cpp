/*
 * Turns the attribute declarations of a complex type into fields of the class being described. One
 * AttributeMaker serves one class: it walks the type, then each group that the type refers to, and
 * remembers names and groups on the way. The types of the values come from SimpleTypes, and
 * annotations can leave an attribute out or add one. An attribute of type ID or the format's
 * idGroup can also replace the base class "Object", so the caller must set the base before.
 */
#include "orvane/schema_files/internal/attributes.h"

#include <set>
#include <unordered_set>

#include "orvane/core/exception.h"
#include "orvane/core/string_constant.h"
#include "orvane/model/enum_base.h"
#include "orvane/schema_files/internal/app_info.h"

namespace orvane_api {
namespace {

constexpr char kIdObject[] = ORVANE_SCHEMAS "ORVANESchema:IdObject";

bool IsUpper(String const& name) {
  return !name.IsEmpty() && name.View()[0] >= u'A' && name.View()[0] <= u'Z';
}

/// The classes that a reference may lead to.
void SetTargets(FieldDescriptor& field, SchemaElement const& attribute, SimpleType const& type) {
  Array<String> types;
  attribute.GetOfFormat(u"refType").Split(" ", types);
  String classes;
  for (String const& name : types) {
    // Resolves each prefix where the attribute stands and joins the full names with blanks.
    classes += (classes.IsEmpty() ? String() : String(" ")) + attribute.Resolve(name).text;
  }
  bool const isById = type.kind == kIdRefField || type.kind == kIdRefsField;
  // Without a "refType", a reference by id takes the class that its type names. A reference by URI
  // gets no class at all.
  if (classes.IsEmpty() && isById) classes = type.fieldClass;
  // Two or more names become a list of allowed classes, a single one the class of the field
  // itself.
  if (types.GetSize() > 1) {
    field.SetAllowedClasses(classes);
  } else if (!classes.IsEmpty()) {
    field.SetClass(classes, false);
  }
}

/// Names of references must end in "Ref" or "Refs", by which they are recognised.
void CheckAttributeName(FieldDescriptor const& field) {
  String const& name = field.GetName();
  if (IsUpper(name))
    throw Exception(kUnknownName,
                    Show("attribute", {{"name", name}}) + " must start with a lowercase character.");
  int const kind = field.GetType();
  // A list named "partRef" is refused for its missing "s", and so is a single reference named
  // "partRefs", as that doesn't end in "Ref".
  bool const isList = field.IsReferenceList();
  bool const isSingle = kind == kIdRefField || kind == kUriField || kind == kExternalField;
  if ((isList && !name.EndsWith("Refs")) || (isSingle && !name.EndsWith("Ref"))) {
    throw RefuseSchema("Incorrectly named attribute: \"" + name + "\". Names of attributes of type " +
                       (isList ? "IDREFs/URIs must end in 'Refs'" : "IDREF/URI must end in 'Ref'"));
  }
}

class AttributeMaker {
 public:
  AttributeMaker(ClassDescriptorImpl& made, SchemaDefinitions const& definitions, SimpleTypes& types)
      : made_(made), definitions_(definitions), types_(types) {}

  /// Adds the attributes of a type or a group.
  void AddAll(SchemaElement const& declaration);

 private:
  void Find(SchemaElement const& holder, char16_t const* kind);
  void Add(SchemaElement const& attribute);
  void AddGroup(SchemaElement const& reference);
  SimpleType const& GetType(SchemaElement const& attribute);

  ClassDescriptorImpl& made_;
  SchemaDefinitions const& definitions_;
  SimpleTypes& types_;
  std::set<String> names_;                           // that the class has already
  std::unordered_set<SchemaElement const*> groups_;  // the same
  DefinitionPath path_;
};

// Runs for the type and again for each group, so the annotations of a group count like those of
// the type. Attributes declared directly come before those of groups, which fixes the order in
// which the fields are added.
void AttributeMaker::AddAll(SchemaElement const& declaration) {
  Find(declaration, u"attribute");
  Find(declaration, u"attributeGroup");
  if (GetMixedContent(declaration) == MixedContent::kKept) made_.RegisterField("Content", kStringField);
  if (auto const additional = MakeAdditionalAttribute(declaration)) Add(*additional);
}

void AttributeMaker::Find(SchemaElement const& holder, char16_t const* kind) {
  for (auto const& child : holder.children) {
    if (child->name == u"annotation") continue;
    if (!(child->name == kind)) {
      // Declarations may lie deeper, as within complexContent/extension, so any child of another
      // kind is searched in turn.
      path_.Follow(*child, [&] { Find(*child, kind); });
    } else if (child->name == u"attribute") {
      Add(*child);
    } else {
      AddGroup(*child);
    }
  }
}

void AttributeMaker::Add(SchemaElement const& attribute) {
  String const& name = attribute.Get(u"name");
  String const& typeName = attribute.Get(u"type");
  // Checked before the output annotation, so even an attribute that is left out needs a name.
  if (name.IsEmpty())
    throw RefuseSchema("Unable to find name attribute for an <xsd:attribute> of: " +
                       ShowType(made_.GetName()));
  if (!IsOutput(attribute)) return;

  SimpleType const& type = GetType(attribute);
  // An attribute with an anonymous type has no type name to resolve and so never counts as an ID
  // here.
  bool const isId =
      !typeName.IsEmpty() && attribute.Resolve(typeName).text == u"http://www.w3.org/2001/XMLSchema:ID";
  // Only a class that still derives directly from "Object" gets the new base; one with a base type
  // keeps it. IdObject itself is excepted, or it would become its own base.
  if (isId && made_.GetBaseClassName() == "Object" && !(made_.GetQualifiedName() == kIdObject))
    made_.SetBaseClass(kIdObject);
  // Returns before the name is noted, so an "id" that comes from both the type and a group isn't
  // refused as a duplicate.
  if (name == u"id" && made_.IsIdObject()) return;  // all such objects share the field

  // The set has only the names added here for this class and its groups. Inherited fields aren't
  // compared.
  if (!names_.insert(name).second)
    throw RefuseSchema("The field: \"" + name + "\" already exists in: \"" + made_.GetQualifiedName() +
                       "\".");
  String const& use = attribute.Get(u"use");
  if (!use.IsEmpty() && !(use == u"required") && !(use == u"optional")) {
    throw RefuseSchema("Unsupported value for 'use' attribute: \"" + use +
                       "\" for: " + Show("attribute", {{"name", name}, {"type", typeName}}) +
                       " of: " + ShowType(made_.GetName()));
  }
  int const kind = type.kind == SimpleType::kEnumeration ? EnumBase::Init() : type.kind;
  FieldDescriptor& field = made_.AddField(name, kind, made_.GetNamespacePrefix(), true);
  field.SetLength(type.length);
  field.SetRequired(use == u"required");
  if (type.allowedValues) field.ReplaceAllowedValues(type.allowedValues);
  // An empty default counts as none.
  if (!attribute.Get(u"default").IsEmpty()) field.SetDefault(attribute.Get(u"default"));
  field.SetDeprecated(IsDeprecated(attribute));
  SetTargets(field, attribute, type);
  // The check reads the name, the kind and whether it is a list from the field, so it has to
  // follow AddField.
  if (IsNameChecked(attribute)) CheckAttributeName(field);
}

SimpleType const& AttributeMaker::GetType(SchemaElement const& attribute) {
  String const& typeName = attribute.Get(u"type");
  // A named type takes precedence; a nested simpleType is looked for only without one.
  if (!typeName.IsEmpty()) return types_.Get(typeName, attribute);
  SchemaElement const* anonymous = attribute.Find(u"simpleType");
  if (!anonymous)
    throw RefuseSchema(
        "Expected anonymous type for: " + Show("attribute", {{"name", attribute.Get(u"name")}}) + ".");
  return types_.Get(*anonymous);
}

void AttributeMaker::AddGroup(SchemaElement const& reference) {
  if (reference.Get(u"ref").IsEmpty()) {
    throw RefuseSchema("Unable to find ref attribute for an <attributeGroup> of: " +
                       Show("complexType", {{"name", made_.GetName()}}));
  }
  XmlQualifiedName const name = reference.Resolve(reference.Get(u"ref"));
  // These two groups of the format are known by name and handled without a look at their
  // definitions, so a schema can use them even if those aren't among the loaded ones.
  bool const isOfFormat = name.namespaceURI == kFormatNamespace;
  if (isOfFormat && name.localName == u"referenceGroup") {
    made_.RegisterField("location", kExternalField);
    made_.RegisterField("load", kExternalField);
  } else if (isOfFormat && name.localName == u"idGroup") {
    if (made_.GetBaseClassName() == "Object" && !(made_.GetQualifiedName() == kIdObject))
      made_.SetBaseClass(String("IdObject"));
  } else {
    SchemaElement const& group = definitions_.Get(u"attributeGroup", name);
    path_.Follow(group, [&] {
      // A group can be reached by several routes, as when two groups refer to a third. Its
      // attributes are added the first time only, since Add would refuse their names the second
      // time.
      if (groups_.insert(&group).second) AddAll(group);
    });
  }
}

}  // namespace

void AddAttributes(ClassDescriptorImpl& made, SchemaElement const& type, SchemaDefinitions const& definitions,
                   SimpleTypes& types) {
  AttributeMaker(made, definitions, types).AddAll(type);
}

}  // namespace orvane_api
