/*
 * Ends what a link holds: `Detach` gives up the object's own use, and the last release anywhere
 * comes to `Free`.
 */
#include "orvane/model/internal/objects/object_link.h"

#include "orvane/model/internal/objects/saved_copies.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

void ObjectLink::SetLastCopies(SavedCopies* copies) {
  if (lastCopies_) lastCopies_->Release();
  lastCopies_ = copies;
}

void ObjectLink::Detach(std::uint64_t lastId) {
  targets.End();
  object_ = nullptr;
  lastId_ = lastId;
  // May delete this link, so it comes last.
  Release();
}

void ObjectLink::Free() {
  StoredId::FromBits(lastId_).Release();
  if (lastCopies_) lastCopies_->Release();
  delete this;
}

}  // namespace orvane_api
