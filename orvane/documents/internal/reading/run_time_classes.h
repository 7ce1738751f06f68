#pragma once

#include <string_view>

#include "orvane/model/internal/classes/class_descriptor_impl.h"

namespace orvane_api {

class Namespace;

// Classes and fields for elements and attributes that no registered class describes. They stay registered, so
// that other documents find them. If there is a fitting one already, the functions return that.

/// A class for the elements with this name in the namespace `space`, or in none if that is null. If `model`
/// is given, the class derives from it, and its objects can stand wherever those of `model` can.
ClassDescriptorImpl* MakeRunTimeClass(std::u16string_view name, Namespace const* space,
                                      ClassDescriptorImpl* model);

/// A field for any number of children.
FieldDescriptor* UseChildField(ClassDescriptorImpl& parentClass, std::u16string_view name,
                               ClassDescriptorImpl& childClass);

/// The field for an unknown element in an object of a described class: a list whose own class has an id, and
/// no other attributes than optional texts. Of several, it is one of the most derived class; if there is
/// none, it is the stray field. Null when the class has no children.
FieldDescriptor* FindFieldForUnknown(ClassDescriptorImpl& parentClass);

/// The field for an attribute without a prefix, null when there is none. In a foreign class the name must
/// match exactly; other classes also accept similar names.
FieldDescriptor* FindAttributeField(ClassDescriptorImpl& objectClass, std::u16string_view name);

/// The field for a text attribute in the namespace `space`, or in none if that is null. For the name "id", it
/// is the id, which objects of the class can have from then on. Null when the class refuses the attribute.
FieldDescriptor* UseAttributeField(ClassDescriptorImpl& objectClass, std::u16string_view name,
                                   Namespace const* space);

FieldDescriptor* UseContentField(ClassDescriptorImpl& objectClass);

}  // namespace orvane_api
