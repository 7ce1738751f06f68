#pragma once

#include <span>
#include <string_view>

#include "orvane/core/array.h"
#include "orvane/core/result.h"
#include "orvane/core/transf.h"
#include "orvane/core/vector.h"
#include "orvane/model/internal/classes/field_key.h"
#include "orvane/model/internal/objects/class_data.h"

/// The values of an object, as callers read and write them. The functions for references and for the texts
/// that documents hold are in `reference_values.h` and `text_values.h`.
///
/// Each function that returns a `Result` fails with code 525 if the class has no such field. A write that
/// fails changes nothing.
namespace orvane_api {

template <class Key, class Value>
class Map;

/// The field that the key means in the object's class; null when there is none. If the object still has the
/// value of a field that this one has replaced, that value is converted first.
FieldDescriptor* FindField(ClassData& store, FieldKey key, unsigned mask = kAttributes | kContent);
/// The result to return when `FindField` finds none.
Result NoSuchField(ClassData& store, FieldKey key);

int HasField(ClassData& store, FieldKey key, unsigned mask);
int HasValue(ClassData& store, FieldKey key, int& hasValue);

/// If the field has no value or default of this type, a `String` becomes empty, and other variables stay as
/// they are. Arrays are replaced.
Result GetValue(ClassData& store, FieldKey key, int& value);
Result GetValue(ClassData& store, FieldKey key, double& value);
Result GetValue(ClassData& store, FieldKey key, String& value);
Result GetValue(ClassData& store, FieldKey key, Array<int>& values);
Result GetValue(ClassData& store, FieldKey key, Array<double>& values);
Result GetValue(ClassData& store, FieldKey key, Transf& value);
Result GetValue(ClassData& store, FieldKey key, Vector& value);
/// All attributes and the content, as texts by their names.
Result GetValues(ClassData& store, Map<String, String>& values);
/// Reads the first numbers of a field of doubles, or of its default, into `values`; false if it has fewer.
bool ReadDoubles(ClassData const& store, FieldDescriptor* field, std::span<double> values);

Result SetValue(ClassData& store, FieldKey key, String const& value);
Result SetValue(ClassData& store, FieldKey key, int value);
Result SetValue(ClassData& store, FieldKey key, double value);
Result SetValue(ClassData& store, FieldKey key, Array<int> const& values);
Result SetValue(ClassData& store, FieldKey key, Array<double> const& values);
Result SetValue(ClassData& store, FieldKey key, Transf const& value);
Result SetValue(ClassData& store, FieldKey key, Vector const& value);
Result ResetValue(ClassData& store, FieldKey key);
/// Stores `value` in its field, and puts the field's former value into `value`.
Result StoreValue(ClassData& store, FieldKey key, OwnValue& value, bool markChanged = true);

/// Warns of each required attribute that has no value and isn't in `present`, the names of the attributes
/// that the element was read with.
void CheckRequiredAttributes(ClassData& store, Result& result, std::span<std::u16string_view const> present);

}  // namespace orvane_api
