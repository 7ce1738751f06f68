#pragma once

#include "orvane/core/array.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/classes/field_key.h"
#include "orvane/model/internal/objects/class_data.h"

/// The children of an object: making, finding and deleting them by their classes and fields.
namespace orvane_api {

/// Makes a child and attaches it. Without a class it is of the field's class, without a field it goes into
/// the first that takes it.
Result AddElement(Object* owner, String const& className, FieldKey field, Object*& child);
/// The same, but every child gets an id, also where the class needs none.
Result AddElement(Object* owner, short classValue, FieldKey field, Object*& child);

Result DeleteElement(Object* child);
Result DeleteElements(Object* owner);
Result DeleteElementsByClass(Object* owner, String const& className);
Result DeleteElementsByField(Object* owner, FieldKey field);

/// Each appends to the array. Of the fields, the one that first got a child last comes first.
void GetElements(Object const* owner, Array<Object*>& children);
Result GetElementsByClass(Object const* owner, String const& className, Array<Object*>& children);
Result GetElementsByField(Object const* owner, FieldKey field, Array<Object*>& children);
/// The number of children, and one of them by its place in these lists, without making one. The empty name
/// stands for all fields. Null for an index outside.
int CountElements(Object const* owner, String const& field);
int CountElements(Object const* owner, ClassFilter filter, String const& field = {});
Object* GetElementAt(Object const* owner, String const& field, int index);
Object* GetElementAt(Object const* owner, ClassFilter filter, int index, String const& field = {});

/// The field in which an owner holds a child, null when it doesn't.
FieldDescriptor* FindFieldOf(Object const* owner, Object const* child);
/// The name and, when asked for, the prefix of the element that a child is written as. Empty when the child
/// isn't one of the owner's.
String const& GetChildElementName(Object const* owner, Object const* child, String* prefix = nullptr);
String const& GetElementName(Object const* object);
/// The name of the element that a document of the class is written as.
String const& GetDocumentElementName(ClassDescriptorImpl const& documentClass);

/// How documents write the element of a child.
struct ElementTag {
  String const& name;
  ClassDescriptorImpl& namespaceClass;  ///< The name is in the namespace of this class.
};
/// For any child of a class in a field. Chooses the name where the child doesn't know it yet.
ElementTag GetElementTag(ClassDescriptorImpl& childClass, FieldDescriptor& field, ElementName name);
/// The name by which documents write an attribute that isn't a qualified one.
String GetAttributeName(FieldDescriptor const& attribute);
bool HasAttributeName(FieldDescriptor const& attribute, std::u16string_view name);

}  // namespace orvane_api
