#pragma once

#include "orvane/core/containers.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

class ExternalRep;
class FieldDescriptor;
class Object;

/// One reference by URI: the value of a field, or one entry of its list.
struct ReferenceData {
  Object* owner;
  FieldDescriptor* field;
  int index;

  /// The reference's value, or null when it has been removed since. Keeps the owner in memory.
  class Value {
   public:
    explicit Value(ReferenceData const& reference);
    explicit operator bool() const { return value_; }
    ExternalRep& operator*() const { return *value_; }
    ExternalRep* operator->() const { return value_; }

   private:
    ObjectAccessGuard owner_;
    ExternalRep* value_;
  };
  Value FindValue() const { return Value(*this); }
  auto operator<=>(ReferenceData const&) const = default;
};
using ReferenceList = VectorOf<ReferenceData>;

}  // namespace orvane_api
