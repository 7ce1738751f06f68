#pragma once

#include <string_view>

#include "orvane/core/result.h"
#include "orvane/model/internal/classes/field_key.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/class_data.h"

/// The values of an object as the texts that documents hold.
namespace orvane_api {

class RecentTexts;

/// How a text is written to a field.
struct TextOptions {
  bool keepEmpty = false;         ///< An empty text is a value too, where the field can hold one.
  bool markChanged = true;        ///< The document counts as changed.
  bool isChecked = false;         ///< A parser has seen that XML allows all characters.
  RecentTexts* recent = nullptr;  ///< Where equal texts are found again.
};

Result SetText(ClassData& store, FieldKey key, std::u16string_view text, TextOptions const& options);
/// Appends a value in UTF-8, not escaped. Nothing for children.
void AppendText(ClassData& store, FieldData const& value, TextBuffer& out);

/// Whether the field holds the numbers of a "Transform" element, whose "type" says what their text is.
bool IsTransformContent(ClassData& store, FieldDescriptor const* field);
/// Where so many numbers are what that text holds, gives all sixteen in their place.
Result CompleteTransform(ClassData& store, NumberList<double>& numbers);
Result SetTransformContent(ClassData& store, std::u16string_view text);
/// Makes a transform a general one when its "type" can't express its numbers, so that none get lost.
void FitTransformType(ClassData& store);

}  // namespace orvane_api
