/*
 * Answers questions about a field by passing them on to its descriptor. Without a descriptor the
 * getters fall back to an empty text, 0, or kNoClass for the class. IsArray and IsEnum include
 * that null check, so methods that ask them first use the descriptor directly.
 */
#include "orvane/model/field_info.h"

#include "orvane/model/internal/classes/field_descriptor.h"

namespace orvane_api {

String const& FieldInfo::GetName() const {
  // The result is a reference, so the fallback has to be a String that outlives the call.
  return descriptor_ ? descriptor_->GetName() : String::EmptyString();
}

int FieldInfo::GetType() const { return descriptor_ ? descriptor_->GetType() : 0; }

short FieldInfo::GetClass() const { return descriptor_ ? descriptor_->GetClassValue() : kNoClass; }

String const& FieldInfo::GetClassString() const {
  return descriptor_ ? descriptor_->GetClassName() : String::EmptyString();
}

String const& FieldInfo::GetDefaultValue() const {
  return descriptor_ ? descriptor_->GetDefault() : String::EmptyString();
}

int FieldInfo::HasDefaultValue() const { return descriptor_ && descriptor_->HasDefault(); }

int FieldInfo::GetArrayLength() const { return IsArray() ? descriptor_->GetLength() : 0; }

int FieldInfo::IsVariableLengthArray() const { return IsArray() && descriptor_->IsList(); }

int FieldInfo::GetEnumerationValues(Array<String>& values) const {
  if (!IsEnum()) return 0;
  Array<String> const& allowed = descriptor_->GetAllowedValues();
  // Texts already in the array stay: two before and three allowed ones make five.
  values.Add(allowed.GetSize(), allowed.GetData());
  return 1;
}

int FieldInfo::IsArray() const { return descriptor_ && descriptor_->IsArray(); }
int FieldInfo::IsAttribute() const { return descriptor_ && descriptor_->IsAttribute(); }
int FieldInfo::IsContent() const { return descriptor_ && descriptor_->IsContent(); }
int FieldInfo::IsElement() const { return descriptor_ && descriptor_->IsElement(); }
int FieldInfo::IsEnum() const { return descriptor_ && descriptor_->IsEnum(); }
int FieldInfo::IsReference() const { return descriptor_ && descriptor_->IsReference(); }
int FieldInfo::IsDeprecated() const { return descriptor_ && descriptor_->GetDeprecated(); }
int FieldInfo::IsRequired() const { return descriptor_ && descriptor_->GetRequired(); }

// The header declares this instantiation extern, so one source file has to supply it.
template class Map<FieldInfo, FieldInfo>;

}  // namespace orvane_api
