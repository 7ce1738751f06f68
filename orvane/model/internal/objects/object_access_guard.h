#pragma once

#include "orvane/model/internal/idle/idle_stores.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/object.h"

namespace orvane_api {

/// The only way to an object's store, which stays in memory while the guard lives. Don't use the address of a
/// store or of a value after that: idle stores may leave memory between two accesses.
class ObjectAccessGuard {
 public:
  /// Throws `Exception` 527 when the store has left memory and can't be read back.
  explicit ObjectAccessGuard(Object const* object) : address_(object ? object->m_pImpl : nullptr) {
    store_ = IdleStores::IsTicket(address_) ? IdleStores::Open(address_) : address_;
  }
  /// Whether an object is destroyed, though its owner still lists it: see `IdleStores::Abandon`.
  static bool IsGone(Object const* object) { return IdleStores::IsAbandoned(object->m_pImpl); }
  static bool AreSomeGone() { return IdleStores::HasAbandoned(); }
  ~ObjectAccessGuard() {
    if (IdleStores::IsTicket(address_)) IdleStores::Close(address_);
  }
  ObjectAccessGuard(ObjectAccessGuard const&) = delete;
  ObjectAccessGuard& operator=(ObjectAccessGuard const&) = delete;

  ClassData* operator->() const ORVANE_LENT { return store_; }
  ClassData& operator*() const ORVANE_LENT { return *store_; }
  ClassData* Get() const ORVANE_LENT { return store_; }

 private:
  ClassData* address_;  // or the ticket of a store that may leave memory
  ClassData* store_;
};

}  // namespace orvane_api
