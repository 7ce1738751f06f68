#pragma once

#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

/// The children in a field of an object; none when `field` is null. The object's store stays in memory as
/// long as this lives. Meanwhile, no child may be added or removed.
class OpenChildren {
 public:
  OpenChildren(Object const& owner, FieldDescriptor const* field) : owner_(&owner) {
    FieldData const* const value = field ? owner_->FindValue(field) : nullptr;
    if (value && value->HoldsElements()) children_ = value->GetElements();
  }

  int GetSize() const { return static_cast<int>(children_.GetSize()); }
  /// Null for an index outside the list.
  Object* GetAt(int index) const { return children_.GetAt(static_cast<std::uint32_t>(index)); }
  ElementList::Iterator begin() const { return children_.begin(); }
  ElementList::Iterator end() const { return children_.end(); }

 private:
  ObjectAccessGuard owner_;
  ElementList children_;
};

}  // namespace orvane_api
