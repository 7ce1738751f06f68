#pragma once

#include <cstdint>
#include <span>

#include "orvane/core/allocator.h"
#include "orvane/core/containers.h"
#include "orvane/core/result.h"
#include "orvane/documents/internal/writing/written_namespaces.h"
#include "orvane/model/internal/classes/field_order.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/class_data.h"

namespace orvane_api {

/// How a field's values are written. The markup is ready, in escaped UTF-8.
struct FieldForm {
  enum Kind : std::uint8_t { kAttribute, kContent, kContentElement, kMarkup, kChildren };

  FieldDescriptor* field = nullptr;
  Kind kind = kAttribute;
  bool isRequired = false;
  bool isList = false;      // of references
  bool isLoadFlag = false;  // the attribute "load" of an external reference
  TextBuffer opening;       // the markup before the value
  TextBuffer closing;       // the end tag of a content element
  TextBuffer defaultText;
  String const* unprefixed = nullptr;  // for a content element: see `TagForm`
};

/// The beginning of an element's start tag, with its name, and its end tag.
struct TagForm {
  FieldDescriptor const* field = nullptr;  // in which its owner holds it
  ElementName name = ElementName::kUnset;
  TextBuffer opening;
  TextBuffer closing;
  String const* unprefixed = nullptr;  // the namespace to which the name belongs; null when it has a prefix
};

/// `namespaceClass` is a class in the namespace of the name.
TagForm MakeTag(WrittenNamespaces const& namespaces ORVANE_LENT, ClassDescriptorImpl const& namespaceClass,
                String const& name);

/// The markup and the order of fields that all elements of one class share, prepared once for each text.
class ClassForm : public Allocator {
 public:
  /// The namespaces must outlive the instance.
  ClassForm(ClassDescriptorImpl& objectClass, WrittenNamespaces const& namespaces);

  /// The root element of a document is written without an id.
  bool HasId() const { return hasId_; }
  bool IsTransform() const { return isTransform_; }

  /// The fields in the order in which documents hold them.
  FieldForm const& GetField(int index) const { return fields_[index]; }
  /// The index of a value's field. The position is that of the value in its object.
  int FindField(FieldDescriptor* field, std::size_t position) {
    int const index = order_.Find(field, position);
    if (index == static_cast<int>(fields_.size())) AddField(field);
    return index;
  }
  /// Those that are written even without a value: required ones, and content with a default.
  std::span<int const> GetLastingFields() const { return lasting_; }

  /// The attributes with which an external reference is written.
  std::span<int const> GetExternalFields() const { return external_; }

  /// The tags of the class's elements in a field of their owner. Adds a warning, once, when they will be read
  /// as objects of the field's own class.
  TagForm const& GetTag(FieldDescriptor* field, ElementName name, Result& result);

 private:
  FieldForm MakeForm(FieldDescriptor* field) const;
  void AddField(FieldDescriptor* field);

  ClassDescriptorImpl& class_;
  WrittenNamespaces const& namespaces_;
  bool hasId_;
  bool isTransform_;
  FieldOrder order_;
  VectorOf<FieldForm> fields_;  // in that order
  VectorOf<int> lasting_;
  VectorOf<int> external_;
  DequeOf<TagForm> tags_;  // their addresses stay
};

}  // namespace orvane_api
