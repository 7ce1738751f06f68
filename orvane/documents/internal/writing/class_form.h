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
  bool isLoadFlag = false;  // of an external reference, whose other attribute is its place
  TextBuffer opening;       // what stands before the value
  TextBuffer closing;       // the end tag of a content element
  TextBuffer defaultText;
  String const* unprefixed = nullptr;  // of a content element, as in its tag
};

/// The beginning of an element's start tag, with its name, and its end tag.
struct TagForm {
  FieldDescriptor const* field = nullptr;  // in which its owner holds it
  ElementName name = ElementName::kUnset;
  TextBuffer opening;
  TextBuffer closing;
  String const* unprefixed = nullptr;  // the namespace to which the name belongs; null when it has a prefix
};

/// The class tells the namespace of the name.
TagForm MakeTag(WrittenNamespaces const& namespaces ORVANE_LENT, ClassDescriptorImpl const& namespaceClass,
                String const& name);

/// What is the same for all elements of one class, worked out once for each text.
class ClassForm : public Allocator {
 public:
  /// The namespaces must outlive the instance.
  ClassForm(ClassDescriptorImpl& objectClass, WrittenNamespaces const& namespaces);

  /// Elements of documents themselves have no id.
  bool HasId() const { return hasId_; }
  bool IsTransform() const { return isTransform_; }

  /// The fields in the order of documents.
  FieldForm const& GetField(int index) const { return fields_[index]; }
  /// The index of a value's field. The position is that of the value in its object.
  int FindField(FieldDescriptor* field, std::size_t position) {
    int const index = order_.Find(field, position);
    if (index == static_cast<int>(fields_.size())) AddField(field);
    return index;
  }
  /// Those that are written even without a value: required ones, and content with a default.
  std::span<int const> GetLastingFields() const { return lasting_; }

  /// The attributes that an external reference shows.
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
