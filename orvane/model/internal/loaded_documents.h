#pragma once

#include <vector>

#include "orvane/core/allocator.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/object_link.h"

namespace orvane_api {

/// The documents that were loaded for the references of one document. Those that are gone count no more.
class LoadedDocuments : public Allocator {
 public:
  LoadedDocuments() = default;
  LoadedDocuments(LoadedDocuments const&) = delete;
  LoadedDocuments& operator=(LoadedDocuments const&) = delete;
  ~LoadedDocuments() {
    for (ObjectLink* link : links_) link->Release();
  }

  void Add(Object* document) {
    // Many references in a row lead to one document.
    if (!links_.empty() && links_.back()->GetObject() == document) return;
    links_.push_back(ObjectAccessGuard(document)->ShareLink());
  }

  template <class Function>
  void ForEach(Function function) const {
    for (ObjectLink* link : links_) {
      if (link->GetObject()) function(link->GetObject());
    }
  }

 private:
  std::vector<ObjectLink*, StandardAllocator<ObjectLink*>> links_;
};

}  // namespace orvane_api
