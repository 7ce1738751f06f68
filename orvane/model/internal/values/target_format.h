#pragma once

#include "orvane/core/string.h"

namespace orvane_api {

class ExternalRep;
class FieldDescriptor;
class Object;

/// Some elements know the format of a file: representations, files, and the locators in either. Their
/// references to it and their attributes "format" say the same. What else they refer to may have any other
/// format.

/// Whether a field of such an element leads to its file.
bool LeadsToFile(FieldDescriptor const* field);
/// The format of the file that an element belongs to; empty when it doesn't know any. For a locator within a
/// file, `related` is the element that refers to that.
String FindFileFormat(Object* element, Object** related = nullptr);
/// The format of what a reference leads to, as far as it is known.
String GetTargetFormat(ExternalRep const& value);

/// Makes an object the target, whose document stays as long as the owner of the reference. The object's id
/// becomes the text, unless there is one to keep.
void SetTargetObject(ExternalRep& value, Object* owner, Object* target, bool keepText = false);
/// The same for a caller, from whom the element can learn the format of its file. A shape that has no file,
/// and doesn't know its format yet, gets that of the shape on which it is based.
void SetTargetObject(ExternalRep& value, Object* owner, FieldDescriptor const* field, Object* target,
                     bool keepText = false);

}  // namespace orvane_api
