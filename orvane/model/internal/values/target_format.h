#pragma once

#include "orvane/core/string.h"

namespace orvane_api {

class ExternalRep;
class FieldDescriptor;
class Object;

/// Some elements refer to a file and know its format: representations, external files, and the locators in
/// either. Their attribute "format" equals the format of their reference to the file. What else they refer to
/// may have any format.

/// Whether a field of such an element is the reference to its file.
bool LeadsToFile(FieldDescriptor const* field);
/// The format of the file that an element refers to; empty when the element has none. For a locator within a
/// file, `related` becomes the element that refers to the file.
String FindFileFormat(Object* element, Object** related = nullptr);
/// The format of a reference's target; empty when it isn't known.
String GetTargetFormat(ExternalRep const& value);

/// Makes an object the target of a reference, and keeps its document alive as long as the owner's. The
/// object's id becomes the text, unless there is a text and `keepText` is set.
void SetTargetObject(ExternalRep& value, Object* owner, Object* target, bool keepText = false);
/// The same for a reference that a caller sets. Also sets the element's format to that of the target if
/// `field` refers to the element's file, or is the "baseRef" of a shape that has neither a file nor a format.
void SetTargetObject(ExternalRep& value, Object* owner, FieldDescriptor const* field, Object* target,
                     bool keepText = false);

}  // namespace orvane_api
