/*
 * Translates simple types of a schema into the kind, length and class of a field. A name leads
 * either to a row of the table of built-in types or to a definition, whose list or restriction is
 * followed down to its base, so the two `Get` functions and `Translate` call each other. Results
 * are kept by the address of the schema element, so the elements must outlive this instance.
 * References to the results stay valid while others are added, as an `unordered_map` doesn't move
 * its values.
 */
#include "orvane/schema_files/internal/simple_types.h"

#include <algorithm>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/string_constant.h"

namespace orvane_api {
namespace {

// `ORVANE_SCHEMAS` has to be a literal, as the compiler joins it with the texts beside it.
#define ORVANE_FORMAT ORVANE_SCHEMAS "ORVANESchema:"

/// What the built-in types of one kind have in common.
struct BuiltInTypes {
  // A name added without its blanks is not found, or is taken for a part of its neighbour.
  char const* names;  // with a blank before and behind each
  int kind;
  char const* fieldClass;
  char const* elementClass;
};
constexpr BuiltInTypes kBuiltInTypes[] = {
    {" string dateTime date duration hexBinary base64Binary time language normalizedString stringtype gDay "
     "gMonth gMonthDay gYear gYearMonth ",
     kStringField, "String", ORVANE_FORMAT "StringField"},
    {" NMTOKEN NMTOKENS Name ", SimpleType::kEnumeration, "", ""},
    {" boolean ", kLogicalField, "Logical", ORVANE_FORMAT "LogicalField"},
    {" positiveInteger integer nonNegativeInteger negativeInteger unsignedLong int long nonPositiveInteger "
     "short unsignedByte byte unsignedInt unsignedShort ",
     kIntField, "Integer", ORVANE_FORMAT "IntegerField"},
    {" double float decimal decimal-with-fractionDigits decimal-with-totalDigits ", kDoubleField, "Double",
     ORVANE_FORMAT "RealField"},
    {" anyURI ", kUriField, "", ""},
    {" IDREF ", kIdRefField, ORVANE_FORMAT "IdObject", ORVANE_FORMAT "IdObject"},
    {" IDREFS ", kIdRefsField, ORVANE_FORMAT "IdObject", ORVANE_FORMAT "IdObject"},
    {" ID ", kStringField, "String", "String"},
};

BuiltInTypes const& FindBuiltIn(XmlQualifiedName const& type) {
  // The blanks make it match whole names only: " ID " isn't found in " IDREF ", nor " int " in "
  // integer ". So the order of the rows doesn't matter.
  String const name = " " + type.localName + " ";
  for (BuiltInTypes const& types : kBuiltInTypes) {
    if (String(types.names).Find(name) >= 0) return types;
  }
  throw RefuseSchema("Unsupported type: \"" + type.text + "\"");
}

/// `declaration` may hold the values that the type is restricted to.
SimpleType TranslateBuiltIn(XmlQualifiedName const& type, SchemaElement const& declaration) {
  BuiltInTypes const& known = FindBuiltIn(type);
  SimpleType translated = {.kind = known.kind, .fieldClass = known.fieldClass, .allowedValues = {}};
  Array<String> values;
  // Comes first, so it has index 0. The loop skips an "unset" of the file, which would be there
  // twice.
  values.Add("unset");
  for (auto const& child : declaration.children) {
    if (child->name != u"enumeration" || child->Get(u"value") == u"unset") continue;
    values.Add(child->Get(u"value"));
  }
  // A string that allows "a" and "b" has three values here and becomes an enumeration. One without
  // any has only "unset" and stays a string. The NMTOKEN types and "Name" are enumerations even
  // then, while values listed for other types, such as "int", are ignored.
  bool const isEnumeration =
      known.kind == SimpleType::kEnumeration || (type.localName == u"string" && values.GetSize() > 1);
  if (!isEnumeration) return translated;
  translated.kind = SimpleType::kEnumeration;
  translated.fieldClass = String();
  translated.allowedValues = ValueTable::MakeShared(std::move(values));
  return translated;
}

/// Simple types of the format whose fields have special kinds, which their definitions don't tell.
SimpleType const* FindSpecialType(XmlQualifiedName const& type) {
  static SimpleType const uri = {.kind = kUriField, .fieldClass = {}, .allowedValues = {}};
  static SimpleType const vector = {
      .kind = kVectorField, .length = 3, .fieldClass = "Double", .allowedValues = {}};
  static SimpleType const matrix = {
      .kind = kMatrixField, .length = 0, .fieldClass = "Double", .allowedValues = {}};
  if (!(type.namespaceURI == kFormatNamespace)) return nullptr;
  if (type.localName == u"anyURIType") return &uri;
  if (type.localName == u"VectorType") return &vector;
  return type.localName == u"MatrixType" ? &matrix : nullptr;
}

// A list of "double" keeps its kind and gets the length 0, while one of "IDREF" changes to the
// kind for several references. The enumeration must be replaced first, as this sets the whole type
// anew, with the length 1.
void MakeList(SimpleType& type) {
  if (type.kind == SimpleType::kEnumeration) {  // such a field has room for one value only
    type = {.kind = kStringField, .fieldClass = "String", .allowedValues = {}};
  }
  if (type.kind == kUriField) type.kind = kUrisField;
  if (type.kind == kIdRefField) type.kind = kIdRefsField;
  type.length = 0;
}

}  // namespace

SimpleType const& SimpleTypes::Get(String const& typeName, SchemaElement const& user) {
  XmlQualifiedName const type = user.Resolve(typeName);
  if (!(type.namespaceURI == kXmlSchemaNamespace)) return Get(definitions_.Get(u"simpleType", type));
  // Kept by the element that uses the type, not by the type's name: two elements may both restrict
  // "string" but allow different values.
  return known_[&user] = TranslateBuiltIn(type, user);
}

SimpleType const& SimpleTypes::Get(SchemaElement const& simpleType) {
  auto const known = known_.find(&simpleType);
  if (known != known_.end()) return known->second;
  // The translation may add other types to `known_`, so `known` must not be used after it. If it
  // throws, nothing is kept for this type.
  SimpleType translated = path_.Follow(simpleType, [&] { return Translate(simpleType); });
  return known_[&simpleType] = std::move(translated);
}

SimpleType SimpleTypes::Translate(SchemaElement const& simpleType) {
  XmlQualifiedName const name = simpleType.GetQualifiedName();
  // Has to come before the definition is looked at, which would give another kind.
  if (SimpleType const* special = FindSpecialType(name)) return *special;

  SchemaElement const* list = simpleType.Find(u"list");
  if (list && !list->Get(u"itemType").IsEmpty()) {
    // A copy, as `MakeList` would otherwise change the kept type of the single item for its other
    // users.
    SimpleType items = Get(list->Get(u"itemType"), *list);
    MakeList(items);
    return items;
  }
  if (SchemaElement const* restriction = simpleType.Find(u"restriction")) {
    String const& base = restriction->Get(u"base");
    if (base.IsEmpty()) {
      throw RefuseSchema("expected <restriction base> for: <simpleType name=\"" +
                         (name.localName.IsEmpty() ? String("unknown") : name.localName) + "\">");
    }
    SimpleType restricted = Get(base, *restriction);
    // For a string the length counts characters, not values, so it is left alone. A restriction of
    // a list of "double" with the length 16 gets 16 here instead of 0. A negative number becomes
    // 0.
    SchemaElement const* length = restriction->Find(u"length");
    if (length && restricted.kind != kStringField)
      restricted.length = std::max(0, ReadNumber(length->Get(u"value")));
    return restricted;
  }
  // A union allows values of several types, so it is kept as a text.
  return {.kind = kStringField, .fieldClass = "String", .allowedValues = {}};
}

String SimpleTypes::GetElementClass(XmlQualifiedName const& builtIn) {
  // Empty for types whose row names no such class, as "anyURI". Throws for a name that isn't in
  // the table.
  return FindBuiltIn(builtIn).elementClass;
}

}  // namespace orvane_api
