/*
 * Builds the tree of schema elements, either from markup through TreeBuilder or from an object
 * model through ConvertObject. Both store names without prefixes, attributes as name and value,
 * and children that their parent owns and that point back to it. The lookups rely on these links:
 * Find goes down through the children, while names with a prefix are resolved by going up to the
 * nearest declaration.
 */
#include "orvane/schema_files/internal/schema_element.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "orvane/core/exception.h"
#include "orvane/core/map.h"
#include "orvane/core/string_constant.h"
#include "orvane/documents/internal/reading/xerces_parser.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

/// Functions that go through a schema are recursive, so this limits the stack that they need.
constexpr int kDeepest = 500;

// The root counts as depth 1, so 500 levels pass and the 501st is refused.
void CheckDepth(std::size_t depth) {
  if (depth > kDeepest) throw RefuseSchema("The elements of the schema are nested too deeply.");
}

std::unique_ptr<SchemaElement> MakeElement(std::u16string_view name, SchemaElement const* parent) {
  auto made = std::make_unique<SchemaElement>();
  made->name = String(WithoutPrefix(name));
  made->parent = parent;
  return made;
}

class TreeBuilder : public orvane_parser::MarkupReceiver {
 public:
  void StartElement(std::u16string_view name, Texts names, Texts values, Result&) override {
    // Counts the levels within a documentation element: with one child in it the counter goes 1,
    // 2, 1 and back to 0, where reading resumes.
    if (skipped_ > 0 || WithoutPrefix(name) == u"documentation") {
      ++skipped_;
      return;
    }
    SchemaElement* const parent = open_.empty() ? nullptr : open_.back();
    std::unique_ptr<SchemaElement> element = MakeElement(name, parent);
    for (std::size_t i = 0; i < names.size(); ++i) {
      element->attributes.push_back({String(names[i]), String(values[i])});
    }
    // The plain pointer stays valid, as moving the owner below doesn't move the element.
    open_.push_back(element.get());
    CheckDepth(open_.size());
    (parent ? parent->children.emplace_back() : root) = std::move(element);
  }

  void Characters(std::u16string_view text, Result&) override {
    // Text directly in appinfo counts, not that of its children. The pieces before and after a
    // child are joined.
    if (skipped_ == 0 && !open_.empty() && open_.back()->name == u"appinfo") text_ += text;
  }

  void EndElement(std::u16string_view, Result&) override {
    if (skipped_ > 0) {
      --skipped_;
      return;
    }
    if (open_.back()->name == u"appinfo") open_.back()->text = String(std::exchange(text_, {}));
    open_.pop_back();
  }

  std::unique_ptr<SchemaElement> root;

 private:
  std::vector<SchemaElement*> open_;  // the innermost last
  int skipped_ = 0;                   // the depth within an element that is left out
  std::u16string text_;
};

std::unique_ptr<SchemaElement> ConvertObject(Object* object, SchemaElement const* parent, std::size_t depth) {
  CheckDepth(depth);
  std::unique_ptr<SchemaElement> element = MakeElement(object->GetElementName().View(), parent);
  Map<String, String> values;
  object->GetAttributeValues(values);
  for (int i = 0; i < values.GetSize(); ++i) {
    element->attributes.push_back({values.GetKey(i), values.GetValue(i)});
  }
  // The text comes from an attribute here, which also stays in the list.
  element->text = element->Get(u"Content");
  Array<Object*> children;
  object->GetElements(children);
  for (Object* child : children) {
    element->children.push_back(ConvertObject(child, element.get(), depth + 1));
  }
  return element;
}

}  // namespace

String Show(String const& kind, std::initializer_list<std::pair<char const*, String>> attributes) {
  String text = "<" + kind;
  for (auto const& [name, value] : attributes) text += String(" ") + name + "=\"" + value + "\"";
  return text + ">";
}

String ShowType(String const& className) { return Show("xsd:complexType", {{"name", className}}); }

XmlQualifiedName::XmlQualifiedName(String const& qualified) : text(qualified) {
  if (!qualified.StartsWith("http://")) throw RefuseSchema();
  // The last colon divides, since the namespace has one of its own after http.
  int const colon = qualified.FindLast(":");
  namespaceURI = qualified.Substring(0, colon);
  localName = qualified.Substring(colon + 1);
}

// A missing attribute can't be told from an empty one. The result is a reference, so a view of a
// found value lasts only as long as the element keeps that attribute.
String const& SchemaElement::Get(std::u16string_view attribute) const {
  for (Attribute const& known : attributes) {
    if (known.name.View() == attribute) return known.value;
  }
  return String::EmptyString();
}

String const& SchemaElement::GetOfFormat(std::u16string_view attribute) const {
  for (auto const& [name, value] : attributes) {
    // The name must have a prefix. It is compared first, so that Resolve, which throws for an
    // undeclared prefix, runs only for a match.
    bool const hasName = name.Find(":") > 0 && WithoutPrefix(name.View()) == attribute;
    if (hasName && Resolve(name).namespaceURI == kFormatNamespace) return value;
  }
  return String::EmptyString();
}

SchemaElement const* SchemaElement::Find(std::u16string_view path) const {
  std::size_t const slash = path.find(u'/');
  for (auto const& child : children) {
    if (child->name.View() != path.substr(0, slash)) continue;
    // When the rest of the path fails below this child, the loop goes on to the next one of the
    // same name, so a SchemaInfo in a second annotation is found.
    SchemaElement const* found = slash == path.npos ? child.get() : child->Find(path.substr(slash + 1));
    if (found) return found;
  }
  return nullptr;
}

SchemaElement const& SchemaElement::GetRoot() const {
  SchemaElement const* root = this;
  while (root->parent) root = root->parent;
  return *root;
}

XmlQualifiedName SchemaElement::GetQualifiedName() const {
  return {GetRoot().Get(u"targetNamespace"), Get(u"name")};
}

String const& SchemaElement::ResolveNamespace(String const& written) const {
  constexpr std::u16string_view kDeclaration = u"xmlns:";
  std::size_t const colon = written.View().find(u':');
  // A name without a prefix belongs to the schema's target namespace; a default xmlns declaration
  // isn't consulted.
  if (colon == written.View().npos) return GetRoot().Get(u"targetNamespace");
  std::u16string_view const prefix = written.View().substr(0, colon);
  // Goes outwards, so the innermost declaration of a prefix wins. One with an empty value is
  // passed over.
  for (SchemaElement const* user = this; user; user = user->parent) {
    for (auto const& [name, uri] : user->attributes) {
      bool const isDeclaration = name.View().starts_with(kDeclaration) && !uri.IsEmpty();
      if (isDeclaration && name.View().substr(kDeclaration.size()) == prefix) return uri;
    }
  }
  throw RefuseSchema();
}

XmlQualifiedName SchemaElement::Resolve(String const& written) const {
  return {ResolveNamespace(written), String(WithoutPrefix(written.View()))};
}

int ReadNumber(String const& text) {
  long const number = text.IsEmpty() ? 0 : std::strtol(text, nullptr, 10);
  // A value beyond the range of int ends at its limit: 3000000000 becomes 2147483647.
  return static_cast<int>(std::clamp<long>(number, INT_MIN, INT_MAX));
}

std::unique_ptr<SchemaElement> ReadSchemaFile(Stream& stream, Result& result) {
  // Kept apart from the caller's result, so that errors it had before don't discard this tree.
  Result read;
  TreeBuilder builder;
  orvane_parser::ReadMarkup(stream, builder, read);
  result.Merge(read);
  return read.HasError() ? nullptr : std::move(builder.root);
}

std::unique_ptr<SchemaElement> ReadSchemaObject(Object* root) { return ConvertObject(root, nullptr, 1); }

}  // namespace orvane_api
