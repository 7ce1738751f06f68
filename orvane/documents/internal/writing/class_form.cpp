/*
 * Prepares the markup that elements of one class share, so that a writer only has to fill in
 * values. ClassForm turns each field into a FieldForm in document order and notes which fields are
 * written even when empty. Tags depend on the owner's field as well, so GetTag makes them on
 * demand and keeps them.
 */
#include "orvane/documents/internal/writing/class_form.h"

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/model/internal/trees/children.h"

namespace orvane_api {
namespace {

/// A name as markup holds it.
TextBuffer ToMarkup(String const& name) { return TextBuffer(ToUtf8(name.GetUTF8XMLString().View())); }

TextBuffer MakeQualifiedName(String const& prefix, String const& name) {
  TextBuffer written = ToMarkup(prefix);
  if (!written.empty()) written += ':';
  return written += ToMarkup(name);
}

FieldForm::Kind GetKind(FieldDescriptor const& field) {
  if (field.IsElement()) return FieldForm::kChildren;
  // The schema field is tested before IsContent, so it becomes markup whatever that would say.
  if (&field == FieldDescriptor::GetSchemaField()) return FieldForm::kMarkup;
  if (field.IsContent()) return FieldForm::kContent;
  return field.GetType() == kContentElementField ? FieldForm::kContentElement : FieldForm::kAttribute;
}

TextBuffer MakeAttributeName(FieldDescriptor const& field, WrittenNamespaces const& namespaces) {
  if (field.IsQualified()) return MakeQualifiedName(namespaces.GetPrefix(field), field.GetBaseName());
  return ToMarkup(GetAttributeName(field));
}

}  // namespace

TagForm MakeTag(WrittenNamespaces const& namespaces, ClassDescriptorImpl const& namespaceClass,
                String const& name) {
  TextBuffer const written = MakeQualifiedName(namespaces.GetPrefix(namespaceClass), name);
  TagForm tag;
  tag.unprefixed = namespaces.GetUnprefixed(namespaceClass);
  // The start tag is left open for attributes: prefix "a" and name "b" give "<a:b" after a line
  // break, and "</a:b>" as the end tag.
  tag.opening = "\n<" + written;
  tag.closing = "</" + written + ">";
  return tag;
}

ClassForm::ClassForm(ClassDescriptorImpl& objectClass, WrittenNamespaces const& namespaces)
    : class_(objectClass),
      namespaces_(namespaces),
      hasId_(objectClass.IsIdObject() && !objectClass.IsDocumentBase()),
      isTransform_(objectClass.IsTransform()),
      order_(objectClass) {
  for (FieldDescriptor* field : order_.GetFields()) AddField(field);
}

FieldForm ClassForm::MakeForm(FieldDescriptor* field) const {
  FieldForm form;
  form.field = field;
  form.kind = GetKind(*field);
  form.isRequired = field->GetRequired();
  form.isList = field->IsReferenceList();
  form.isLoadFlag = field->GetType() == kExternalField && field->GetName() == u"load";
  form.defaultText = ToUtf8(field->GetDefault().View());
  // The opening ends with the quote before the value; the quote after it isn't part of the form.
  if (form.kind == FieldForm::kAttribute) form.opening = " " + MakeAttributeName(*field, namespaces_) + "=\"";
  if (form.kind == FieldForm::kContentElement) {
    TagForm const tag = MakeTag(namespaces_, *field->GetOwner(), field->GetName());
    form.opening = tag.opening;
    form.closing = tag.closing;
    form.unprefixed = tag.unprefixed;
  }
  return form;
}

// The index of a form must match the one that order_ gives its field. FindField therefore calls
// this when order_ returns an index just past the end, and the new form goes there.
void ClassForm::AddField(FieldDescriptor* field) {
  fields_.push_back(MakeForm(field));
  FieldForm const& form = fields_.back();
  int const index = static_cast<int>(fields_.size()) - 1;
  if (field->GetType() == kExternalField) external_.push_back(index);
  // A class may redefine an attribute of its base, and then only its own counts.
  auto const isHidden = [&] {
    return !field->IsQualified() && class_.FindField(field->GetName().View(), kAttributes) != field;
  };
  // A default alone doesn't make an attribute lasting; it must be required and not redefined. For
  // content it is the default that counts, and children are never included.
  bool const isLasting =
      form.kind == FieldForm::kAttribute ? form.isRequired && !isHidden() : !form.defaultText.empty();
  if (isLasting && form.kind != FieldForm::kChildren) lasting_.push_back(index);
}

TagForm const& ClassForm::GetTag(FieldDescriptor* field, ElementName name, Result& result) {
  for (TagForm const& tag : tags_) {
    // A tag that was made before is returned here, which is why the warning below comes only once
    // for each field and name.
    if (tag.field == field && tag.name == name) return tag;
  }
  auto const [written, namespaceClass] = GetElementTag(class_, *field, name);
  ClassDescriptorImpl* readClass = field->GetFieldClass();
  // The schemas of two documents may disagree about a child's type, like text or number: a load takes both.
  auto const takesAnything = [&] {
    return readClass->IsGeneric() || (readClass->HoldsValueAlone() && class_.HoldsValueAlone());
  };
  bool const isTaken = !readClass || readClass == &class_ || (!class_.IsGeneric() && takesAnything());
  // No warning is needed when the tag bears the class's own output name, as the class can then be
  // told from it.
  if (!isTaken && !(written == class_.GetOutputName())) {
    result.AddError(kUnfitContent, ErrorSeverity::Warning,
                    "Each " + class_.GetName() + " is written as <" + written + ">, without its class.");
  }
  TagForm& tag = tags_.emplace_back(MakeTag(namespaces_, namespaceClass, written));
  tag.field = field;
  tag.name = name;
  return tag;
}

}  // namespace orvane_api
