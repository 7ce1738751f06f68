#pragma once

#include <string_view>

#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/services.h"

/// Questions about fields that reading and writing values have in common.
namespace orvane_api {

inline constexpr unsigned kValueFields = kAttributes | kContent;

inline bool IsId(FieldDescriptor const* field) {
  return !field->GetOwner() && field == FieldDescriptor::GetIdField();
}

inline bool IsLogical(FieldDescriptor const* field) { return field->GetType() == kLogicalField; }

/// An external reference shows its place and its load flag as two attributes; the caller's name tells which
/// is meant.
inline bool IsLoadFlag(FieldKey key, FieldDescriptor const* field) {
  std::u16string_view const name =
      field->GetType() == kExternalField ? key.GetName().View() : std::u16string_view();
  return name == u"load" || name == u"Load";
}

/// Whether the active configuration counts empty attributes as set.
inline bool KeepsEmptyAttributes() {
  auto const keeps = GetDocumentServices().keepsEmptyAttributes;
  return keeps && keeps();
}

}  // namespace orvane_api
