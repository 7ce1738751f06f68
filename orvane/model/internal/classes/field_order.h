#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "orvane/core/containers.h"
#include "orvane/model/internal/classes/class_descriptor_impl.h"

namespace orvane_api {

/// The fields of a class in the order of documents: a document's header, then those of each base class before
/// those of the class itself.
class FieldOrder {
 public:
  explicit FieldOrder(ClassDescriptorImpl& objectClass);

  std::span<FieldDescriptor* const> GetFields() const { return fields_; }
  /// The index of a value's field. Objects of one class mostly have the same values, so this caches the last
  /// field for each position. A field that the class no longer has is added at the end.
  int Find(FieldDescriptor* field, std::size_t position) {
    if (position >= remembered_.size()) remembered_.resize(position + 1);
    int& index = remembered_[position];
    if (fields_.empty() || fields_[index] != field) index = Search(field);
    return index;
  }

 private:
  void AddFields(ClassDescriptorImpl* declaring);
  int Search(FieldDescriptor* field);

  VectorOf<FieldDescriptor*> fields_;
  VectorOf<int> remembered_;
};

}  // namespace orvane_api
