#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "orvane/core/containers.h"
#include "orvane/model/internal/classes/field_descriptor.h"

namespace orvane_api {

/// Finds the fields of a class and its bases by name with one hash. Any thread may search while another one,
/// under the registry's lock, adds a field.
class FieldIndex {
 public:
  /// Earlier fields win over later ones.
  explicit FieldIndex(std::span<FieldDescriptor* const> fields);

  /// Adds a field that has just become the last of the class's own. Returns false when a new index must be
  /// made: because there is no room, or because the field hides one that the class inherits.
  bool Add(FieldDescriptor* field);

  /// Of the fields that the mask admits, the one of exactly that name, else the first that matches leniently.
  FieldDescriptor* Find(std::u16string_view name, unsigned mask, bool exactly) const;

 private:
  struct Slot {
    std::atomic<FieldDescriptor*> field = nullptr;
    std::uint32_t hash = 0;
  };

  void AddName(std::u16string_view name, FieldDescriptor* field);
  bool IsInherited(std::u16string_view name, ClassDescriptorImpl const* heir) const;

  VectorOf<Slot> slots_;  // a power of two, never full
  std::size_t last_ = 0;
  std::size_t used_ = 0;
};

}  // namespace orvane_api
