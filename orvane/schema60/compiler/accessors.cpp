/*
 * Turns fields of a schema into the C++ member functions that generated classes offer for them.
 * `TemplatesOf` picks a table by the field's kind and length, `Fill` puts names and types in place
 * of its marks, and `AccessorsOf` returns the result. `AccessType` names the class on which the
 * filled calls are made, so it and `TemplatesOf` must choose alike. `MemberNames` and
 * `HiddenMembers` take names back out of the filled signatures to find what needs a `using`.
 * Enumerations and bases are followed by pointer, so the schema must be linked first.
 */
#include "orvane/schema60/compiler/accessors.h"

#include <string_view>

#include "orvane/schema60/compiler/naming.h"

namespace schema_compiler {
namespace {

/// An accessor as a template. $F stands for the field's name in accessors and $P for its plural, $T for the
/// type of its value or child, $N for the number of values, $S for the name of a list's only child, $I for
/// the class of all objects with ids.
struct Template {
  char const* returns;
  // A mark may touch the letters after it: with Foo for $F, "Get$FURI" becomes "GetFooURI". No
  // mark is the beginning of another one, so replacing them in turn can't cut one short.
  char const* signature;
  // Passes the parameters on by the names that the signature gives them, so a renamed parameter
  // must change in both strings.
  char const* call;
};
using Templates = std::vector<Template>;

// For a length of 1. The number itself is returned, so without a default a missing one reads as 0,
// just like a stored 0; `Has` tells the two apart.
Templates const kNumber = {
    {"$T", "Get$F() const", "Get(*this)"},
    {"orvane_api::Result", "Set$F($T value)", "Set(*this, value)"},
    {"int", "Has$F() const", "Has(*this)"},
    {"orvane_api::Result", "Unset$F()", "Unset(*this)"},
};

// Needs no $T, since texts are passed as `String`. Setting "" removes the value, which makes it
// equal to `Unset`.
Templates const kText = {
    {"orvane_api::String", "Get$F() const", "Get(*this)"},
    {"orvane_api::Result", "Set$F(orvane_api::String const& text)", "Set(*this, text)"},
    {"int", "Has$F() const", "Has(*this)"},
    {"orvane_api::Result", "Unset$F()", "Unset(*this)"},
};

/// Values that callers pass and get as an object: lists, vectors and transforms.
Templates const kCompound = {
    {"orvane_api::Result", "Get$F($T& value) const", "Get(*this, value)"},
    {"orvane_api::Result", "Set$F($T const& value)", "Set(*this, value)"},
    {"int", "Has$F() const", "Has(*this)"},
    {"orvane_api::Result", "Unset$F()", "Unset(*this)"},
};

/// A fixed number of values in the caller's buffer.
Templates const kBuffer = {
    {"orvane_api::Result", "Get$F($T* values) const", "Get(*this, values, $N)"},
    {"orvane_api::Result", "Set$F($T const* values)", "Set(*this, values, $N)"},
    {"int", "Has$F() const", "Has(*this)"},
    {"orvane_api::Result", "Unset$F()", "Unset(*this)"},
};

// Has no `Has` and no `Unset`: the first value of an enumeration is "unset", so that value itself
// stands for a missing one.
Templates const kEnumeration = {
    {"$T", "Get$F() const", "Get(*this)"},
    {"orvane_api::Result", "Set$F($T const& value)", "Set(*this, value)"},
};

// `Set` doesn't replace a child that is already there, so a caller who wants to exchange it calls
// `Delete` first.
Templates const kChild = {
    {"$T*", "Add$F()", "Add(*this)"},
    {"$T*", "Get$F() const", "Get(*this)"},
    {"orvane_api::Result", "Set$F($T* child)", "Set(*this, child)"},
    {"void", "Delete$F()", "Delete(*this)"},
};

// `Delete$F` is overloaded for an index and a pointer. A literal 0 is an exact match for `int`, so
// it means the first child and not a null pointer.
Templates const kChildren = {
    {"orvane_api::Result", "Add$F($T* child)", "Add(*this, child)"},
    {"$T*", "Add$F()", "Add(*this)"},
    {"$T*", "Get$F(int index) const", "Get(*this, index)"},
    {"void", "Get$P(orvane_api::Array<$T*>& children) const", "Get(*this, children)"},
    {"int", "NumberOf$P() const", "Count(*this)"},
    {"void", "Delete$F(int index)", "Delete(*this, index)"},
    {"void", "Delete$F($T* child)", "Delete(*this, child)"},
    {"void", "Delete$P()", "DeleteAll(*this)"},
};

/// The additional accessors of a list in which most objects have only one child.
Templates const kSingleForms = {
    {"$T*", "Get$F() const", "Get(*this, 0)"},
    {"orvane_api::Result", "Set$F($T* child)", "SetOnly(*this, child, $S)"},
    {"void", "Delete$F()", "DeleteOnly(*this)"},
};

// The getters differ in their parameters and not just in what they return, which C++ requires of
// overloads: one fills a handle and reports a result, the other returns the text.
Templates const kUri = {
    {"orvane_api::Result", "Get$FURI(orvane_api::Handle& handle) const", "Get(*this, handle)"},
    {"orvane_api::String", "Get$FURI() const", "Get(*this)"},
    {"orvane_api::Result", "Set$FURI(orvane_api::Handle const& handle)", "Set(*this, handle)"},
    {"orvane_api::Result", "Set$FURI(orvane_api::String const& uri)", "Set(*this, uri)"},
    {"int", "Has$FURI() const", "Has(*this)"},
    {"orvane_api::Result", "Delete$FURI()", "Delete(*this)"},
    {"orvane_api::Result",
     "Resolve$FURI(orvane_api::Handle& handle, orvane_api::Configuration* configuration)",
     "Resolve(*this, handle, configuration)"},
};

// The plural is an "s" after "URI", not $P: fooRefs gives "AddFooURI" and "DeleteFooURIs".
Templates const kUris = {
    {"orvane_api::Result", "Add$FURI(orvane_api::Handle const& handle)", "Add(*this, handle)"},
    {"orvane_api::Result", "Add$FURI(orvane_api::String const& uri)", "Add(*this, uri)"},
    {"orvane_api::Result", "Get$FURI(int index, orvane_api::Handle& handle) const",
     "Get(*this, index, handle)"},
    {"orvane_api::String", "Get$FURI(int index) const", "Get(*this, index)"},
    {"orvane_api::Result", "Set$FURI(int index, orvane_api::Handle const& handle)",
     "Set(*this, index, handle)"},
    {"orvane_api::Result", "Set$FURI(int index, orvane_api::String const& uri)", "Set(*this, index, uri)"},
    {"orvane_api::Result", "Delete$FURI(int index)", "Delete(*this, index)"},
    {"orvane_api::Result", "Delete$FURIs()", "DeleteAll(*this)"},
    {"int", "Has$FURIs() const", "Has(*this)"},
    {"int", "NumberOf$FURIs() const", "Count(*this)"},
    {"orvane_api::Result",
     "Resolve$FURI(int index, orvane_api::Handle& handle, orvane_api::Configuration* configuration)",
     "Resolve(*this, index, handle, configuration)"},
};

/// The same for references by URI.
Templates const kSingleUriForms = {
    {"orvane_api::Result", "Get$FURI(orvane_api::Handle& handle) const", "Get(*this, 0, handle)"},
    {"orvane_api::String", "Get$FURI() const", "Get(*this, 0)"},
    {"orvane_api::Result", "Set$FURI(orvane_api::Handle const& handle)", "SetOnly(*this, handle)"},
    {"orvane_api::Result", "Set$FURI(orvane_api::String const& uri)", "SetOnly(*this, uri)"},
    {"int", "Has$FURI() const", "Has(*this)"},
    {"orvane_api::Result", "Delete$FURI()", "DeleteAll(*this)"},
    {"orvane_api::Result",
     "Resolve$FURI(orvane_api::Handle& handle, orvane_api::Configuration* configuration)",
     "Resolve(*this, 0, handle, configuration)"},
};

/// The reference to an external document, which an object has at most once.
Templates const kExternalReference = {
    {"orvane_api::Result", "GetExternalRef(orvane_api::Array<orvane_api::Handle>& handles) const",
     "Get(*this, handles)"},
    {"orvane_api::Result", "SetExternalRef(orvane_api::Array<orvane_api::Handle> const& handles)",
     "Set(*this, handles)"},
    {"orvane_api::Result", "SetExternalRef(orvane_api::Handle const& handle)", "Set(*this, handle)"},
    {"orvane_api::Result", "DeleteExternalRef()", "Delete(*this)"},
    {"orvane_api::Result",
     "ResolveExternalRef(orvane_api::Array<orvane_api::Handle>& handles, orvane_api::Configuration* "
     "configuration)",
     "Resolve(*this, handles, configuration)"},
    {"orvane_api::String", "GetExternalRefURI() const", "GetURI(*this)"},
    {"orvane_api::Result", "SetExternalRefURI(orvane_api::String const& uri)", "Set(*this, uri)"},
    {"int", "HasExternalRefURI() const", "Has(*this)"},
    {"int", "GetExternalRefLoad() const", "GetLoad(*this)"},
    {"void", "SetExternalRefLoad(int load)", "SetLoad(*this, load)"},
    {"void*", "GetHandle(int index) const", "GetData(*this, index)"},
    {"int", "NumberOfHandles() const", "Count(*this)"},
    {"void", "AddHandle(void* data)", "AddData(*this, data)"},
    {"void", "SetHandles(int count, void* const* data)", "SetData(*this, count, data)"},
    {"void", "DetachHandles(orvane_api::Array<orvane_api::Handle>& handles)", "Detach(*this, handles)"},
};

// Id and target are two ways to the same reference, hence the endings Id and Ref: barRef gives
// "SetBarId" and "ResolveBarRef". The configuration has no parameter name because the call doesn't
// pass it on: an id is looked up within the document.
Templates const kIdRef = {
    {"orvane_api::String", "Get$FId() const", "Get(*this)"},
    {"int", "Set$FId(orvane_api::String const& id)", "Set(*this, id)"},
    {"int", "Set$FRef($I* target)", "Set(*this, target)"},
    {"int", "Has$FRef() const", "Has(*this)"},
    {"void", "Remove$FRef()", "Remove(*this)"},
    {"$I*", "Resolve$FRef(orvane_api::Configuration*)", "Resolve(*this)"},
};

// `Remove$FRef` takes an id, an index or a target. As in the lists of children, a literal 0
// chooses the index.
Templates const kIdRefs = {
    {"int", "Add$FId(orvane_api::String const& id)", "Add(*this, id)"},
    {"int", "Add$FRef($I* target)", "Add(*this, target)"},
    {"orvane_api::String", "Get$FId(int index) const", "Get(*this, index)"},
    {"void", "Get$FIds(orvane_api::Array<orvane_api::String>& ids) const", "Get(*this, ids)"},
    {"int", "Set$FId(int index, orvane_api::String const& id)", "Set(*this, index, id)"},
    {"int", "Set$FRef(int index, $I* target)", "Set(*this, index, target)"},
    {"int", "Has$FRefs() const", "Has(*this)"},
    {"int", "NumberOf$FRefs() const", "Count(*this)"},
    {"void", "Remove$FRef(orvane_api::String const& id)", "Remove(*this, id)"},
    {"void", "Remove$FRef(int index)", "Remove(*this, index)"},
    {"void", "Remove$FRef($I* target)", "Remove(*this, target)"},
    {"void", "Remove$FRefs()", "RemoveAll(*this)"},
    {"$I*", "Resolve$FRef(int index, orvane_api::Configuration*)", "Resolve(*this, index)"},
    {"void", "Resolve$FRefs(orvane_api::Array<$I*>& targets, orvane_api::Configuration*)",
     "Resolve(*this, targets)"},
};

/// The members of `orvane_api::Object`: a class that declares one of these names keeps them by a `using`.
constexpr char kObjectMembers[] =
    " AddAttributeValue AddChildElement AddElement AttributesOwner BoundOwner Copy DeleteAttribute "
    "DeleteChildElement DeleteElement DeleteElements DeleteElementsByClass DeleteElementsByField "
    "DescriptionOwner GetAttributeTypes GetAttributeValue GetAttributeValues GetChildElementName "
    "GetChildElementTypes GetChildElements GetClassDescriptor GetClassName GetContent GetDocument "
    "GetDocumentBase GetDocumentBaseRoot GetDocumentRoot GetElementName GetElements "
    "GetElementsByClass GetElementsByField GetId GetObjectDescription GetOwner GetRoot "
    "GetUserPointer GetXML HasAttribute HasAttributeValue HasContent HasField Is IsSubClass "
    "ResetAttributeValue ResetContent ResolveAttribute ResolveAttributeValue ResolveId "
    "ResolveIdConflict Save Select SelectElements SetAttributeValue SetContent SetId "
    "SetObjectDescription SetOwner SetUserPointer Traverse Validate ";

// Looks for whole words by adding a blank on both sides. "GetElement" isn't found although
// "GetElements" is in the list. This needs a blank before the first name, after the last one and
// at each joint between the string pieces.
bool IsObjectMember(std::string const& name) {
  return std::string_view(kObjectMembers).find(" " + name + " ") != std::string_view::npos;
}

// Returns a reference to a table with static lifetime, so callers may keep it.
Templates const& TemplatesOf(Field const& field) {
  switch (field.kind) {
    case Kind::kLogical:
    case Kind::kInt:
    case Kind::kDouble:
      // `int` has length 1 and gets `kNumber`, `int[]` has length 0 and gets `kCompound`, and
      // `int[3]` gets `kBuffer`, whose calls pass the 3 on for $N.
      return field.length == 1 ? kNumber : field.length == 0 ? kCompound : kBuffer;
    case Kind::kString:
      return kText;
    case Kind::kVector:
    // Comes before any look at the length: a vector has length 3 but is passed as one object, not
    // as a buffer of three numbers.
    case Kind::kMatrix:
      return kCompound;
    case Kind::kEnumeration:
      return kEnumeration;
    case Kind::kIdRef:
      return kIdRef;
    case Kind::kIdRefs:
      return kIdRefs;
    case Kind::kUri:
      return kUri;
    case Kind::kUris:
      return kUris;
    case Kind::kChild:
      return kChild;
    case Kind::kChildren:
      return kChildren;
    case Kind::kExternal:
      break;
  }
  // The accessors of "location" also cover "load", which belongs to the same reference.
  static Templates const none;
  // An external field with another name, such as "load" or "file", gets the empty table and so no
  // accessors.
  return field.name == "location" ? kExternalReference : none;
}

/// The type of the field's value in C++.
std::string ValueType(Field const& field, Module const& user) {
  // Kinds that end in the default return "", which does no harm because their tables don't contain
  // $T. A new template with $T for such a kind needs a case here.
  switch (field.kind) {
    case Kind::kDouble:
      return field.length == 0 ? "orvane_api::Array<double>" : "double";
    case Kind::kLogical:
    case Kind::kInt:
      return field.length == 0 ? "orvane_api::Array<int>" : "int";
    case Kind::kVector:
      return "orvane_api::Vector";
    case Kind::kMatrix:
      return "orvane_api::Transf";
    case Kind::kEnumeration:
      // The enumeration is dereferenced twice, so it must have been linked. The module of the user
      // decides whether the name needs its namespace.
      return Qualify(EnumerationClass(*field.enumeration), *field.enumeration->module, user);
    case Kind::kChild:
    case Kind::kChildren:
      // Where a field allows several classes, the first one gives the type of all its accessors.
      return TargetClass(field.classes[0], user);
    default:
      return "";
  }
}

// Works out all parts for each text, whether or not their marks occur in it. For a list named
// Piece with children of class Item, "Add$F($T* child)" becomes "AddPiece(Item* child)".
std::string Fill(std::string text, Field const& field, Module const& user) {
  std::pair<char const*, std::string> const parts[] = {
      {"$F", AccessorName(field)},
      {"$P", AccessorPlural(field)},
      {"$T", ValueType(field, user)},
      {"$N", std::to_string(field.length)},
      {"$S", Quote(field.singleName)},
      {"$I", user.cppNamespace == "orvane60" ? "IdObject" : "orvane60::IdObject"},
  };
  // Each pass also scans what the passes before it have put in, so a part must not contain a mark
  // that comes later in the list.
  for (auto const& [mark, part] : parts) text = Replace(std::move(text), mark, part);
  return text;
}

/// The name that a declaration declares: what stands before its parameters.
std::string DeclaredName(std::string const& declaration) {
  auto const end = declaration.find('(');
  // Comments and members without parameters declare no function; "" stands for them, and
  // `MemberNames` drops it.
  if (end == std::string::npos || declaration.starts_with("//")) return "";
  // In "int GetArea() const;" the last separator before the parenthesis is the blank at 3, which
  // leaves "GetArea". A signature such as "GetArea() const" has none: `npos` + 1 wraps to 0, so
  // the name begins at the start and the length comes out right too.
  auto const begin = declaration.find_last_of(" *&", end);
  return declaration.substr(begin + 1, end - begin - 1);
}

}  // namespace

// `user` is the module in whose code the accessors will stand. It affects how types are qualified,
// not which accessors there are.
std::vector<Accessor> AccessorsOf(Field const& field, Module const& user) {
  std::vector<Accessor> accessors;
  // Leaves `GetContent` and `SetContent` to `orvane_api::Object`, which has them already.
  if (field.name.empty() || field.name == "Content") return accessors;
  auto const add = [&](Templates const& templates) {
    for (auto const& [returns, signature, call] : templates) {
      accessors.push_back(
          {Fill(returns, field, user), Fill(signature, field, user), Fill(call, field, user)});
    }
  };
  add(TemplatesOf(field));
  // These are added to the list's own accessors, not put in their place. They share names with
  // them, so "GetPiece() const" stands beside "GetPiece(int index) const" as an overload.
  if (!field.singleName.empty()) add(field.kind == Kind::kUris ? kSingleUriForms : kSingleForms);
  return accessors;
}

// The cases must match `TemplatesOf`, because the filled calls are made on this type. For
// `double[3]` the result is "Buffer<double>" with "Get(*this, values, 3)"; for `double[]` it is
// "Compound<orvane_api::Array<double>>".
std::string AccessType(Field const& field, Module const& user) {
  std::string const value = ValueType(field, user);
  switch (field.kind) {
    case Kind::kLogical:
    case Kind::kInt:
    case Kind::kDouble:
      return (field.length == 1 ? "Number<" : field.length == 0 ? "Compound<" : "Buffer<") + value + ">";
    case Kind::kString:
      return "Text";
    case Kind::kVector:
    case Kind::kMatrix:
      return "Compound<" + value + ">";
    case Kind::kEnumeration:
      return "Enumeration<" + value + ">";
    case Kind::kIdRef:
      return "IdRef";
    case Kind::kIdRefs:
      return "IdRefs";
    case Kind::kUri:
      return "Uri";
    case Kind::kUris:
      return "Uris";
    case Kind::kChild:
      return "Child<" + value + ">";
    case Kind::kChildren:
      return "Children<" + value + ">";
    case Kind::kExternal:
      // Doesn't depend on the field's name, unlike the choice of the table: "load" has this type
      // too, but no accessors.
      return "ExternalReference";
  }
  return "";
}

// Overloads fall together into one name, which is enough because hiding in C++ goes by name and
// not by parameters.
std::set<std::string> MemberNames(Class const& owner) {
  std::set<std::string> names;
  for (std::string const& member : owner.members) names.insert(DeclaredName(member));
  for (Field const& field : owner.fields) {
    for (Accessor const& accessor : AccessorsOf(field, *owner.module))
      names.insert(DeclaredName(accessor.signature));
  }
  names.erase("");
  // Constructors among the members bear the name of the class and hide nothing in a base.
  names.erase(owner.name);
  return names;
}

// A function in a class hides all functions of that name in its bases, whatever their parameters,
// unless a `using` brings them back. The result lists the nearest base first.
std::vector<std::string> HiddenMembers(Class const& owner) {
  std::vector<std::string> hidden;
  std::set<std::string> names = MemberNames(owner);
  // Stops at the first class without a linked base, or as soon as no name is left to look for.
  for (Class const* base = owner.base.target; base && !names.empty(); base = base->base.target) {
    for (std::string const& name : MemberNames(*base)) {
      // Erasing the name makes the nearest base the only one listed for it. That is sufficient,
      // since this base has its own `using` for what it would hide further up. The loop runs over
      // another set, so erasing doesn't disturb it.
      if (names.erase(name))
        hidden.push_back(Qualify(base->name, *base->module, *owner.module) + "::" + name);
    }
  }
  // What is left was declared by no base in the schema, so only `orvane_api::Object` can still
  // have it.
  for (std::string const& name : names) {
    if (IsObjectMember(name)) hidden.push_back("orvane_api::Object::" + name);
  }
  return hidden;
}

}  // namespace schema_compiler
