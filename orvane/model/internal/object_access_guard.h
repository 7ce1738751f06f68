#pragma once

#include "orvane/model/internal/class_data.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// The only way to an object's store, open for as long as the guard lives. Nothing keeps the address of a
/// store or of a value beyond it: stores of idle objects may leave memory between two accesses.
class ObjectAccessGuard {
 public:
  explicit ObjectAccessGuard(Object const* object) : store_(object ? object->m_pImpl : nullptr) {}
  ObjectAccessGuard(ObjectAccessGuard const&) = delete;
  ObjectAccessGuard& operator=(ObjectAccessGuard const&) = delete;

  ClassData* operator->() const { return store_; }
  ClassData& operator*() const { return *store_; }
  ClassData* Get() const { return store_; }

 private:
  ClassData* store_;
};

}  // namespace orvane_api
