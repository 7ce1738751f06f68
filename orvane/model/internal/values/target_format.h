#pragma once

#include "orvane/core/string.h"

namespace orvane_api {

class ExternalRep;
class Object;

/// Some elements know the format of what they refer to, or of what lies below them: representations, files,
/// and the locators in either. Their references and their attributes "format" say the same.

/// The format that the elements around a reference tell; empty when they don't. For a locator within a
/// file, `related` is the element that refers to that file.
String FindTargetFormat(Object* owner, Object** related = nullptr);
/// The same, else the format that the reference itself has.
String GetTargetFormat(ExternalRep& value, Object* owner);

/// Makes an object the target. Its id becomes the text, unless there is one to keep.
void SetTargetObject(ExternalRep& value, Object* owner, Object* target, bool keepText = false);

}  // namespace orvane_api
