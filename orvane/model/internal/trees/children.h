#pragma once

#include "orvane/core/array.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/classes/field_key.h"
#include "orvane/model/internal/objects/class_data.h"

/// The children of an object: making, finding and deleting them by their classes and fields.
namespace orvane_api {

/// Creates a child and attaches it. If `className` is empty, the child has the field's class; if the field's
/// name is empty, the child goes into the first field that takes it.
Result AddElement(Object* owner, String const& className, FieldKey field, Object*& child);
/// The same, but the child always gets an id, even if its class needs none.
Result AddElement(Object* owner, short classValue, FieldKey field, Object*& child);

Result DeleteElement(Object* child);
Result DeleteElements(Object* owner);
Result DeleteElementsByClass(Object* owner, String const& className);
Result DeleteElementsByField(Object* owner, FieldKey field);

/// Each appends to the array. The fields come in the reverse order in which they first got a child.
void GetElements(Object const* owner, Array<Object*>& children);
Result GetElementsByClass(Object const* owner, String const& className, Array<Object*>& children);
Result GetElementsByField(Object const* owner, FieldKey field, Array<Object*>& children);
/// The number of children, and the child at an index, without filling an array. An empty name means all
/// fields. Null for an index out of range.
int CountElements(Object const* owner, String const& field);
int CountElements(Object const* owner, ClassFilter filter, String const& field = {});
Object* GetElementAt(Object const* owner, String const& field, int index);
Object* GetElementAt(Object const* owner, ClassFilter filter, int index, String const& field = {});

/// The field of `owner` that holds `child`; null when none does.
FieldDescriptor* FindFieldOf(Object const* owner, Object const* child);
/// The name, and with `prefix` also the prefix, of the element that a child is written as. Empty if `owner`
/// doesn't have that child.
String const& GetChildElementName(Object const* owner, Object const* child, String* prefix = nullptr);
String const& GetElementName(Object const* object);
/// The name of the element that a document of the class is written as.
String const& GetDocumentElementName(ClassDescriptorImpl const& documentClass);

/// How documents write the element of a child.
struct ElementTag {
  String const& name;
  ClassDescriptorImpl& namespaceClass;  ///< The name is in the namespace of this class.
};
/// The tag of a child of `childClass` in `field`. If `name` is `kUnset`, chooses where the name comes from.
ElementTag GetElementTag(ClassDescriptorImpl& childClass, FieldDescriptor& field, ElementName name);
/// The name of an attribute in documents. The attribute must not be a qualified one.
String GetAttributeName(FieldDescriptor const& attribute);
bool HasAttributeName(FieldDescriptor const& attribute, std::u16string_view name);

}  // namespace orvane_api
