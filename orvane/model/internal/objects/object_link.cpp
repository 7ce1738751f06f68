#include "orvane/model/internal/objects/object_link.h"

#include "orvane/model/internal/objects/document_place.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

void ObjectLink::SetLastPlace(DocumentPlace* place) {
  if (lastPlace_) lastPlace_->Release();
  lastPlace_ = place;
}

void ObjectLink::Detach(std::uint64_t lastId) {
  targets.End();
  object_ = nullptr;
  lastId_ = lastId;
  Release();
}

void ObjectLink::Free() {
  StoredId::FromBits(lastId_).Release();
  if (lastPlace_) lastPlace_->Release();
  delete this;
}

}  // namespace orvane_api
