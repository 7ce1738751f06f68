/*
 * Makes class descriptions from the top-level types and elements of one schema document and hands
 * them to ClassRegistration. Run first makes classes for simple types that ask for one, then for
 * complex types, then for elements, which look up the classes of their types. MakeClass sets the
 * base, then adds the value, the attributes and the child elements. Classes are named by `names_`
 * throughout, and ReferToClass also announces a class that is still to be registered, so a
 * definition may refer to a later one.
 */
#include "orvane/schema_files/internal/class_maker.h"

#include <algorithm>
#include <mutex>

#include "orvane/core/exception.h"
#include "orvane/core/string_constant.h"
#include "orvane/model/generic_object.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/schema_files/internal/app_info.h"
#include "orvane/schema_files/internal/attributes.h"

namespace orvane_api {
namespace {

// Tests for ASCII letters only, so a name that starts with an underscore passes the check in
// AddElement.
bool IsLower(String const& name) {
  return !name.IsEmpty() && name.View()[0] >= u'a' && name.View()[0] <= u'z';
}

bool HasValueClass(SchemaElement const& definition) {
  return definition.name == u"simpleType" && GetAppInfo(definition, u"createClass") == u"true";
}

/// The class of a field's values in child elements. Values that aren't numbers are kept as texts.
String GetValueClass(SimpleType const& type) {
  bool const isNumber = type.fieldClass == "Integer" || type.fieldClass == "Double";
  return isNumber ? type.fieldClass : String("String");
}

}  // namespace

ClassMaker::ClassMaker(SchemaDocument const& document, SchemaDefinitions const& definitions,
                       ClassRegistration& classes)
    : document_(document),
      definitions_(definitions),
      names_(definitions),
      classes_(classes),
      types_(definitions),
      elements_(definitions),
      users_(document.CollectUsers()) {}

// Counts without making anything, so it can be called before Run. A complex type with
// "output=ignore" is counted as well, though MakeClass makes no class for it.
int ClassMaker::CountNewClasses() const {
  return static_cast<int>(std::ranges::count_if(document_.GetRoot().children, [&](auto const& child) {
    bool const hasClass =
        child->name == u"complexType" || HasValueClass(*child) || names_.HasOwnClass(*child);
    return hasClass && !FindClass(names_.Get(*child));
  }));
}

void ClassMaker::Run() {
  auto const forEach = [&](auto isMeant, auto function) {
    for (auto const& child : document_.GetRoot().children) {
      if (isMeant(*child)) function(*child);
    }
  };
  auto const isElement = [](SchemaElement const& each) { return each.name == u"element"; };
  // Comes before the other passes, which ask `names_` for the names of their classes.
  if (classes_.IsOfProgram()) forEach(isElement, [&](auto& element) { names_.MakeRoomFor(element); });
  forEach(HasValueClass, [&](auto& type) { MakeValueClass(type); });
  forEach([](auto& each) { return each.name == u"complexType"; }, [&](auto& type) { MakeClass(type); });
  // Elements come last, as MakeClassOfElement decides by whether the class of the type exists or
  // is expected.
  forEach(isElement, [&](auto& element) { MakeClassOfElement(element); });
}

// --- Classes ---

/// Makes a class as for a complex type of the same name that holds the value.
void ClassMaker::MakeValueClass(SchemaElement const& simpleType) {
  auto const add = [](SchemaElement& parent, char16_t const* name, SchemaElement::Attribute attribute) {
    // The children are held by pointers of their own, so the address returned stays valid while
    // the list grows.
    auto& added = *parent.children.emplace_back(std::make_unique<SchemaElement>());
    added.parent = &parent;
    added.name = name;
    if (!attribute.name.IsEmpty()) added.attributes.push_back(attribute);
    return &added;
  };
  String const& name = simpleType.Get(u"name");
  SchemaElement schema;
  // Links the made-up tree to the real schema without adding it to the children there. For a
  // simple type "Length" and the prefix "a", the tree is a complexType "Length" whose
  // simpleContent extends "a:Length". As that base isn't a complex type, MakeClass gives the class
  // the base "Object" and a value. The tree is freed on return.
  schema.parent = simpleType.parent;
  SchemaElement* const type = add(schema, u"complexType", {"name", name});
  add(*add(*type, u"simpleContent", {}), u"extension", {"base", document_.GetPrefix() + ":" + name});
  MakeClass(*type);
}

void ClassMaker::MakeClass(SchemaElement const& type) {
  String const& typeName = type.Get(u"name");
  // Comes before the output check, so a mixed type needs "allowMixed" even if it is left out.
  if (type.Get(u"mixed") == u"true" && GetMixedContent(type) == MixedContent::kRefused) {
    throw RefuseSchema("Mixed content mode is not supported. " +
                       Show("complexType", {{"name", typeName}, {"mixed", "true"}}));
  }
  if (!IsOutput(type)) return;
  ClassRegistry& classes = ClassRegistry::Get();
  String const substitute = GetAppInfo(type, u"substituteType");
  if (!substitute.IsEmpty()) {
    // The named class stands in for the type, so nothing is made. It must be registered already,
    // as this isn't put off until later.
    if (classes.Find(substitute)) return;
    throw RefuseSchema("Unable to find substitute ClassDescriptor: " + substitute);
  }
  DescribedClass made = Describe(names_.Get(type).localName);
  // Has to come before AddAttributes, which replaces the base "Object" for a type with an ID. Set
  // afterwards, the base would undo that.
  SetBase(*made, type);
  // Keeps the name from the schema, from which the name of the class may differ.
  made->SetSchemaName(typeName);
  if (SchemaElement const* element = names_.FindElement(type)) {
    made->SetHasElement();
    SetEquivalence(*made, *element);
  }
  made->SetDeprecated(IsDeprecated(type));

  AddContent(*made, type);
  AddAttributes(*made, type, definitions_, types_);
  AddElements(*made, type);
  // The class is handed over only when complete, so an exception from any step above leaves it out
  // of the registration.
  classes_.Add(std::move(made), type);
}

/// The element uses the class of its type, or gets a class that adds no fields to that one.
void ClassMaker::MakeClassOfElement(SchemaElement const& element) {
  if (definitions_.GetTypeName(element).localName.IsEmpty() || !IsOutput(element)) return;
  SchemaElement const* const type = definitions_.FindComplexType(element);
  ClassDescriptorImpl* const known = FindClass(element.GetQualifiedName());
  // A complex type needs a class that is registered or still to come, and ReferToClass announces
  // the latter. Without a complex type, it is enough that the element holds a plain value.
  bool const hasType =
      type ? FindClass(ReferToClass(*type)) || IsRegisteredLater(*type) : HoldsValue(element);
  if (!hasType) {
    bool const isOwn = type && &type->GetRoot() == &document_.GetRoot();  // it was left out on purpose
    // A missing type is noted instead of thrown, and only if no class has the element's name
    // either.
    if (!isOwn && !known) classes_.NoteMissingType(definitions_.GetTypeName(element).text);
  } else if (names_.HasOwnClass(element)) {
    DescribedClass made = Describe(element.Get(u"name"));
    made->SetBaseClass(names_.Get(*type).text);
    made->SetHasElement();
    SetEquivalence(*made, element);
    classes_.Add(std::move(made), element);
  } else if (known && known->IsGeneric()) {
    known->SetHasElement();
    // A type in another file may not know the element.
    if (known->GetEquivalenceClassName().IsEmpty()) SetEquivalence(*known, element);
  }
}

DescribedClass ClassMaker::Describe(String const& className) const {
  String const& uri = document_.GetNamespace();
  // A schema without a namespace passes, but one with a namespace needs a prefix for it.
  if (!uri.IsEmpty() && document_.GetPrefix().IsEmpty())
    throw RefuseSchema("Unable to find prefix for: \"" + uri + "\"");
  DescribedClass made(ClassRegistry::Get().Create());
  made->SetName(className);
  made->SetNamespace(uri, document_.GetPrefix());
  made->SetGenericMakeFunction(GenericObject::MakeFunction);
  made->SetVersion(document_.GetVersion() + " " + document_.GetName());
  return made;
}

// Gives the complex type from which another derives, or null when the base is a simple or built-in
// type. An extension of "xsd:double" within simpleContent gives null, so SetBase takes "Object"
// and AddContent adds the value. Only an extension within complexContent must name its base; the
// forms of simpleContent give null without one.
SchemaElement const* ClassMaker::FindBase(SchemaElement const& type) const {
  SchemaElement const* derivation = type.Find(u"complexContent/extension");
  if (derivation && derivation->Get(u"base").IsEmpty()) {
    throw RefuseSchema("No 'base' attribute on <xsd:extension> specified for: <complexType name=\"" +
                       type.Get(u"name") + "\"/>.");
  }
  if (!derivation) derivation = type.Find(u"simpleContent/extension");
  if (!derivation) derivation = type.Find(u"simpleContent/restriction");
  if (!derivation || derivation->Get(u"base").IsEmpty()) return nullptr;
  return definitions_.Find(u"complexType", derivation->Resolve(derivation->Get(u"base")));
}

XmlQualifiedName ClassMaker::ReferToClass(SchemaElement const& definition) {
  XmlQualifiedName const name = names_.Get(definition);
  if (IsRegisteredLater(definition)) classes_.Expect(name.text);
  return name;
}

XmlQualifiedName ClassMaker::ReferToClass(SchemaElement const& element, SchemaElement const& type) {
  bool const isOfFormat = element.GetQualifiedName().namespaceURI == kFormatNamespace;
  // A reference leads to the element's own class if it has one. Elements of the format, and those
  // that are left out, lead to the class of their type.
  return ReferToClass(!isOfFormat && names_.HasOwnClass(element) && IsOutput(element) ? element : type);
}

void ClassMaker::SetBase(ClassDescriptorImpl& made, SchemaElement const& type) {
  SchemaElement const* base = FindBase(type);
  made.SetBaseClass(base ? ReferToClass(*base).text : String("Object"));
  DefinitionPath path;
  // Enters the type and all its bases in one path. Nothing else in this loop would end it if types
  // derived from each other in a circle.
  for (SchemaElement const* each = &type; each; each = FindBase(*each)) path.Enter(*each);
}

void ClassMaker::SetEquivalence(ClassDescriptorImpl& made, SchemaElement const& element) {
  if (element.Get(u"substitutionGroup").IsEmpty()) return;
  auto const getReplaced = [&](SchemaElement const& replacing) {
    String const& name = replacing.Get(u"substitutionGroup");
    return name.IsEmpty() ? nullptr : &definitions_.Get(u"element", replacing.Resolve(name));
  };
  DefinitionPath path;
  // Follows the chain of replaced elements to its end, as SetBase does with the bases. Only the
  // first one replaced sets the equivalence class.
  for (SchemaElement const* each = &element; each; each = getReplaced(*each)) path.Enter(*each);
  SchemaElement const* replaced = getReplaced(element);
  // The replaced element must have a complex type, as its class is needed below.
  SchemaElement const& replacedType = definitions_.Get(u"complexType", definitions_.GetTypeName(*replaced));
  XmlQualifiedName const replacedClass = ReferToClass(*replaced, replacedType);
  bool const isOfFormat = replacedClass.namespaceURI == kFormatNamespace;
  // Classes of the format go by their local names, all others by the name with its namespace.
  made.SetEquivalenceClass(isOfFormat ? replacedClass.localName : replacedClass.text);
}

// --- Content and elements ---

/// Adds the value between the tags. A class whose base is a complex type inherits the value.
void ClassMaker::AddContent(ClassDescriptorImpl& made, SchemaElement const& type) {
  SchemaElement const* extension = type.Find(u"simpleContent/extension");
  if (!extension) return;
  if (extension->Get(u"base").IsEmpty()) {
    throw RefuseSchema("Expected 'base' attribute for <extension> of <complexType name=\"" + made.GetName() +
                       "\"><simpleType>");
  }
  // Null here means that the base is a simple type, whose value this class has to hold itself.
  if (FindBase(type)) return;
  SimpleType const& value = types_.Get(extension->Get(u"base"), *extension);
  if (value.allowedValues)
    throw RefuseSchema("<simpleContent> based on enumerations are not implemented yet.");
  if (FieldDescriptor* const field = made.RegisterField("Content", value.kind))
    field->SetLength(value.length);
}

void ClassMaker::AddElements(ClassDescriptorImpl& made, SchemaElement const& type) {
  ElementUses const uses = elements_.Collect(type);
  String const occurrences = GetAppInfo(type, u"ChildElementOccurrences");
  for (ElementUse const& use : uses.GetAll()) {
    // The annotation is read where the element is used, so a reference can be left out while its
    // declaration stays in use elsewhere.
    if (IsOutput(*use.element)) AddElement(made, *use.element, use.isList, occurrences);
  }
  for (auto const& [elementClass, name] : GetAdditionalElements(type)) {
    // A line that repeats a child element of the schema is refused. The class name in it is taken
    // as written and not resolved by the prefixes of the file.
    if (made.FindExactField(name.View(), kElements)) {
      throw RefuseSchema("\t" + Show("element", {{"name", name}, {"type", elementClass.text}}) +
                         " already exists in: \"" + made.GetQualifiedName() + "\".");
    }
    made.RegisterField(name, kElementsField)->SetClass(elementClass.text, false);
  }
  SchemaElement const* extension = type.Find(u"complexContent/extension");
  // With an extension, the sequence lies inside it, otherwise directly in the type. The wildcard
  // becomes a list field without a name that takes any "Object".
  if ((extension ? extension : &type)->Find(u"sequence/any")) {
    made.RegisterField(String(), kElementsField)->SetClass(String("Object"), false);
  }
}

void ClassMaker::AddElement(ClassDescriptorImpl& made, SchemaElement const& element, bool isList,
                            String const& occurrences) {
  bool const isReference = element.Get(u"name").IsEmpty();
  if (isReference && element.Get(u"ref").IsEmpty())
    throw RefuseSchema("Expected 'ref' attribute for <element> of: " + ShowType(made.GetName()));
  // A reference takes its name and type from the declaration it leads to, while whether it is a
  // list or deprecated depends on the place of use.
  SchemaElement const& declaration =
      isReference ? definitions_.Get(u"element", element.Resolve(element.Get(u"ref"))) : element;
  String const& name = declaration.Get(u"name");
  if (isReference) UseNamespace(declaration, element.Get(u"ref"));

  // A single element of type "xsd:string" becomes a content element field. One that may occur
  // several times has no value here and becomes a list of objects, whose class GetElementClass
  // chooses. A single one of a complex type becomes an element field.
  SimpleType const* value = isList ? nullptr : FindValueType(declaration);
  int kind = value ? kContentElementField : isList ? kElementsField : kElementField;
  if (!occurrences.IsEmpty()) {
    // The annotation belongs to the whole type, so each child element that is output must be a
    // list, and 1 is the one number accepted. It turns those lists into single elements.
    if (kind != kElementsField || ReadNumber(occurrences) != 1)
      throw RefuseSchema("Unsupported use of the 'ChildElementOccurrences' custom attribute.");
    kind = kElementField;
  }
  if (IsLower(name))
    throw RefuseSchema("<element name=\"" + name + "\"/> must start with an uppercase character.");
  if (value && value->fieldClass.IsEmpty()) {
    throw RefuseSchema("Unable to resolve type of: " +
                       Show("element", {{"name", name}, {"type", declaration.Get(u"type")}}));
  }
  String const fieldClass = value ? GetValueClass(*value) : GetElementClass(declaration, isReference);

  FieldDescriptor& field = *made.RegisterField(name, kind);  // several elements may share a name
  field.SetClass(fieldClass, false);
  field.SetDeclaresElements(!isReference);
  if (value) field.SetLength(value->length);
  field.SetDeprecated(IsDeprecated(element));
}

/// Registers the namespace of a referenced element. An element that holds only a value has no class that
/// would do so. A file that comes later registers its own namespace with its classes.
void ClassMaker::UseNamespace(SchemaElement const& declaration, String const& reference) {
  String const& uri = declaration.GetRoot().Get(u"targetNamespace");
  int const prefixEnd = reference.Find(":");
  // Nothing is registered for the document's own namespace or for a reference without a prefix.
  // For "a:Part", the colon is at 1 and the prefix is "a".
  if (uri == document_.GetNamespace() || prefixEnd <= 0 || IsRegisteredLater(declaration)) return;
  // Held over both the search and the registration, so that no other thread that takes the lock
  // can register the same URI in between. A namespace that is known keeps its prefix.
  std::lock_guard const lock(ClassRegistry::Get().GetMutex());
  if (!Namespace::FindByURI(uri)) Namespace::Register(uri, reference.Substring(0, prefixEnd));
}

bool ClassMaker::HoldsValue(SchemaElement const& declaration) const {
  XmlQualifiedName const type = definitions_.GetTypeName(declaration);
  return type.namespaceURI == kXmlSchemaNamespace || definitions_.Find(u"simpleType", type);
}

SimpleType const* ClassMaker::FindValueType(SchemaElement const& declaration) {
  SchemaElement const& typed = definitions_.GetTyped(declaration);
  // The name of the type is resolved where it is written, in the declaration that GetTyped found,
  // as another file may bind the prefix differently.
  return HoldsValue(typed) ? &types_.Get(typed.Get(u"type"), typed) : nullptr;
}

String ClassMaker::GetElementClass(SchemaElement const& declaration, bool isReference) {
  XmlQualifiedName const name = definitions_.GetTypeName(declaration);
  if (name.namespaceURI == kXmlSchemaNamespace) return SimpleTypes::GetElementClass(name);
  SchemaElement const* type = definitions_.Find(u"complexType", name);
  // A reference may lead to the element's own class, while an element declared in place uses the
  // class of its type.
  if (type) return (isReference ? ReferToClass(declaration, *type) : ReferToClass(*type)).text;
  type = definitions_.Find(u"simpleType", name);
  if (!type) definitions_.Get(u"complexType", name);  // throws, as the type is missing
  // Only a referenced element whose simple type directly restricts "xsd:string" becomes a
  // StringField here. One declared in place goes on to the choices below.
  SchemaElement const* restriction = isReference ? type->Find(u"restriction") : nullptr;
  bool const isText = restriction && restriction->Resolve(restriction->Get(u"base")).text ==
                                         kXmlSchemaNamespace + String(":string");
  if (isText) return "StringField";
  if (HasValueClass(*type)) return names_.Get(*type).text;
  SimpleType const& value = types_.Get(*type);
  String const valueClass = GetValueClass(value);
  bool const isNumber = valueClass != "String";
  // Numbers of any length but 1 need a list class: three doubles give "RealFieldList", while a
  // single one goes on to the class for "double".
  if (isNumber && value.length != 1) return valueClass == "Integer" ? "IntegerFieldList" : "RealFieldList";
  char const* builtIn = valueClass == "Integer" ? "int" : valueClass == "Double" ? "double" : "string";
  // Everything that isn't a number ends up as "string", like the texts of GetValueClass.
  return SimpleTypes::GetElementClass({kXmlSchemaNamespace, builtIn});
}

}  // namespace orvane_api
