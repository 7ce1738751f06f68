#pragma once

#include <string_view>

#include "orvane/model/internal/classes/class_descriptor_impl.h"

namespace orvane_api {

class Namespace;

// Classes and fields for what a document holds and no registered class describes. They stay registered, so
// that other documents find them; a field that is there already is the answer.

/// A class for the elements of a name, in a namespace or, given null, in none. It takes the place of `model`,
/// when that is given, wherever an object of that class can stand.
ClassDescriptorImpl* MakeRunTimeClass(std::u16string_view name, Namespace const* space,
                                      ClassDescriptorImpl* model);

/// A field for any number of children.
FieldDescriptor* UseChildField(ClassDescriptorImpl& parentClass, std::u16string_view name,
                               ClassDescriptorImpl& childClass);

/// The field of a described class in which an element of an unknown name lies: the list of the nearest class
/// whose described elements have an id, and apart from that only texts that they can do without; else the
/// stray field. Null when the class has no children.
FieldDescriptor* FindFieldForUnknown(ClassDescriptorImpl& parentClass);

/// The field for an attribute without a prefix, null when there is none. The attributes of foreign elements
/// differ when their names do in anything, others are known by similar names, too.
FieldDescriptor* FindAttributeField(ClassDescriptorImpl& objectClass, std::u16string_view name);

/// A text attribute, of a namespace or, given null, of none; for the name "id" the id, which objects of the
/// class have from then on. Null when the class refuses it.
FieldDescriptor* UseAttributeField(ClassDescriptorImpl& objectClass, std::u16string_view name,
                                   Namespace const* space);

FieldDescriptor* UseContentField(ClassDescriptorImpl& objectClass);

}  // namespace orvane_api
