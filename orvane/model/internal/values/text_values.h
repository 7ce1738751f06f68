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
  bool keepEmpty = false;         ///< Stores an empty text as a value, if the field can hold one.
  bool markChanged = true;        ///< Marks the document as changed.
  bool isChecked = false;         ///< A parser has checked that XML allows all characters.
  RecentTexts* recent = nullptr;  ///< Lets equal texts share their memory.
};

Result SetText(ClassData& store, FieldKey key, std::u16string_view text, TextOptions const& options);
/// Appends a value as UTF-8, without escapes. Appends nothing for children.
void AppendText(ClassData& store, FieldData const& value, TextBuffer& out);

/// Whether the field holds the numbers of a "Transform" element, whose text depends on its "type".
bool IsTransformContent(ClassData& store, FieldDescriptor const* field);
/// If there are as many numbers as in the text of that "type", expands them to all sixteen.
Result CompleteTransform(ClassData& store, NumberList<double>& numbers);
Result SetTransformContent(ClassData& store, std::u16string_view text);
/// Sets a transform's "type" to "general" if a save with the present type would lose numbers.
void FitTransformType(ClassData& store);

}  // namespace orvane_api
