#pragma once

#include "orvane/core/array.h"
#include "orvane/core/map.h"
#include "orvane/core/string.h"

namespace orvane_api {

class FieldDescriptor;

/// A read-only view of one field of a class, valid as long as the class. A default-constructed one describes
/// a field without any properties.
class ORVANE_EXPORT FieldInfo {
 public:
  FieldInfo() = default;
  FieldInfo(FieldDescriptor* descriptor) : descriptor_(descriptor) {}

  String const& GetName() const;
  /// 1 for a boolean, 2 `int`, 3 `double`, 4 text, 5 one reference by id, 6 several, 7 one element, 8
  /// several, 9 one reference by URI, 10 several, 11 an external document, 13 an element that holds only a
  /// value, 19 a matrix, 20 a vector. Each enumeration has its own type, from 10001 on. `RegisterField` takes
  /// the same numbers.
  int GetType() const;
  /// The class of the elements or reference targets that the field takes; -999 when it names none.
  short GetClass() const;
  String const& GetClassString() const;
  String const& GetDefaultValue() const;
  int HasDefaultValue() const;
  /// The number of values that an array field takes: 0 for any number, and for fields that aren't arrays.
  int GetArrayLength() const;
  int IsVariableLengthArray() const;
  /// Appends the texts that an enumeration field allows. Returns 0 for other fields.
  int GetEnumerationValues(Array<String>& values) const;

  int IsArray() const;
  int IsAttribute() const;
  int IsContent() const;
  int IsElement() const;
  int IsEnum() const;
  int IsReference() const;
  int IsDeprecated() const;
  int IsRequired() const;

  FieldDescriptor* GetDescriptor() const { return descriptor_; }

  friend bool operator==(FieldInfo const& a, FieldInfo const& b) { return a.descriptor_ == b.descriptor_; }
  friend bool operator<(FieldInfo const& a, FieldInfo const& b) { return a.descriptor_ < b.descriptor_; }

 private:
  FieldDescriptor* descriptor_ = nullptr;
};

extern template class ORVANE_EXPORT Map<FieldInfo, FieldInfo>;

}  // namespace orvane_api
