#pragma once

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

/// The id that a `StoredId` stands for: for a link, the id that its object has, or had last; otherwise the
/// same id. The object of a link stays in memory as long as this lives.
class IdValue {
 public:
  explicit IdValue(StoredId id)
      : target_(id.GetObject()),
        id_(target_.Get() ? target_->GetStoredId()
            : id.IsLink() ? StoredId::FromBits(id.GetLink()->GetLastId())
                          : id) {}

  StoredId operator*() const ORVANE_LENT { return id_; }
  StoredId const* operator->() const ORVANE_LENT { return &id_; }

 private:
  ObjectAccessGuard target_;
  StoredId id_;
};

}  // namespace orvane_api
