#pragma once

#include "orvane/core/string.h"
#include "orvane/model/internal/classes/field_descriptor.h"

namespace orvane_api {

/// Says which field a call is about: the field itself, or the name that a caller gave for it. Accessors,
/// reader and writer know the field, which saves the look-up.
class FieldKey {
 public:
  FieldKey(FieldDescriptor* field) : field_(field) {}
  FieldKey(String const& name) : name_(&name) {}

  FieldDescriptor* GetField() const { return field_; }  // null for a name
  /// The name of the field in messages.
  String const& GetName() const {
    if (name_) return *name_;
    return field_ ? field_->GetName() : String::EmptyString();
  }
  /// An external reference shows its place and its load flag as two attributes; the name tells which of them
  /// is meant.
  bool MeansLoadFlag(FieldDescriptor const* field) const {
    return field->GetType() == kExternalField && (GetName() == u"load" || GetName() == u"Load");
  }

 private:
  FieldDescriptor* field_ = nullptr;
  String const* name_ = nullptr;
};

}  // namespace orvane_api
