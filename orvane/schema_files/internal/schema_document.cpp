/*
 * Checks the root of a schema tree and takes from it the name, version, imports and own prefix.
 * The constructor does all of this, and a failed check throws, so no half-read instance remains.
 * Links to importing files come later through AddUser, and CollectUsers follows them from user to
 * user.
 */
#include "orvane/schema_files/internal/schema_document.h"

#include <algorithm>

#include "orvane/core/exception.h"
#include "orvane/core/string_constant.h"

namespace orvane_api {
namespace {

void Check(bool isRight, char const* message, int code = kUnfitContent) {
  if (!isRight) throw Exception(code, message);
}

}  // namespace

SchemaDocument::SchemaDocument(std::shared_ptr<SchemaElement const> root, Pointer const& place)
    : root_(std::move(root)), place_(place) {
  // ReadPrefixes comes last because it compares the declared namespaces with the imports gathered
  // before it. Imports precede includes in the list, whatever their order in the file.
  CheckForms();
  ReadInfo();
  ReadImports(u"import");
  ReadImports(u"include");
  ReadPrefixes();
}

std::unordered_set<SchemaElement const*> SchemaDocument::CollectUsers() const {
  std::unordered_set<SchemaElement const*> roots;
  std::vector<SchemaDocument const*> open = {this};
  while (!open.empty()) {
    SchemaDocument const* const used = open.back();
    open.pop_back();
    for (SchemaDocument const* user : used->users_) {
      // A root already in the set isn't queued again, which ends the loop when files import each
      // other. If A and B do, the walk from A collects B, then A itself, and the erase below
      // leaves B.
      if (roots.insert(&user->GetRoot()).second) open.push_back(user);
    }
  }
  roots.erase(&GetRoot());
  return roots;
}

void SchemaDocument::CheckForms() const {
  if (root_->name != u"schema") {
    throw RefuseSchema("Unexpected root object type. Should be: \"schema\" but is: " + root_->name);
  }
  // This attribute is required, as a missing one reads as empty and fails; attributeFormDefault
  // may be missing.
  Check(root_->Get(u"elementFormDefault") == u"qualified",
        "schema::elementFormDefault must have a value of \"qualified\"", kWrongWord);
  String const& form = root_->Get(u"attributeFormDefault");
  Check(form.IsEmpty() || form == u"unqualified",
        "schema::attributeFormDefault must have a value of \"unqualified\"", kWrongWord);
}

void SchemaDocument::ReadInfo() {
  SchemaElement const* info = root_->Find(u"annotation/appinfo/SchemaInfo");
  Check(info, "Unable to find a required <SchemaInfo> element for the schema");
  // Looks at children of the root only, so attributes declared within types pass.
  Check(!root_->Find(u"attribute"), "Global attributes are not supported");
  Check(!root_->Find(u"element/complexType") && !root_->Find(u"element/simpleType"),
        "<element> declaration containing either <complexType> or <simpleType> declarations are not "
        "supported.");
  name_ = info->Get(u"name");
  Check(!name_.IsEmpty(), "<SchemaInfo> 'name' attribute is not defined");
  version_ = info->Get(u"version");
  Check(!version_.IsEmpty(), "<SchemaInfo> 'version' attribute is not defined");
}

void SchemaDocument::ReadImports(char16_t const* kind) {
  for (auto const& child : root_->children) {
    if (child->name != kind) continue;
    String const& location = child->Get(u"schemaLocation");
    Check(!location.IsEmpty(), "Unable to get schema location.");
    // An included file belongs to this file's own namespace.
    String const& uri = child->name == u"include" ? GetNamespace() : child->Get(u"namespace");
    Check(!uri.IsEmpty() || child->name == u"include", "Unable to get import namespace.");
    // The prefix stays empty until ReadPrefixes has found the file's own.
    imports_.push_back({location, uri, {}});
  }
}

/// Each namespace for which the file has a prefix must be imported.
void SchemaDocument::ReadPrefixes() {
  for (SchemaElement::Attribute const& declaration : root_->attributes) {
    String const& uri = declaration.value;
    if (!declaration.name.StartsWith("xmlns:") || uri.IsEmpty()) continue;
    bool const isOwn = uri == GetNamespace();
    // Drops the six characters before the prefix, so xmlns:ab gives ab. With several prefixes for
    // this namespace the last one stays.
    if (isOwn) prefix_ = declaration.name.Substring(6);
    bool const isImported =
        std::ranges::any_of(imports_, [&](Import const& import) { return import.namespaceURI == uri; });
    // A file without a namespace of its own may use that of the format without an import.
    bool const isFormat = GetNamespace().IsEmpty() && uri == kFormatNamespace;
    if (isOwn || isImported || isFormat || uri.StartsWith("http://www.w3.org/")) continue;
    throw RefuseSchema("Unable to find schema for namespace: \"" + uri + "\".");
  }
  // Needs its own loop, as the prefix is settled only when all declarations have been read.
  for (Import& import : imports_) {
    if (import.namespaceURI == GetNamespace()) import.prefix = prefix_;
  }
}

}  // namespace orvane_api
