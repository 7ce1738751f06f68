#pragma once

#include <vector>

#include "orvane/core/allocator.h"
#include "orvane/core/standard_allocator.h"
#include "orvane/model/internal/class_data.h"
#include "orvane/model/internal/object_access_guard.h"
#include "orvane/model/internal/object_link.h"

namespace orvane_api {

/// The documents to which references of one document lead, and those that have references to it, as far as
/// they were loaded for that. Those that are gone count no more.
class LoadedDocuments : public Allocator {
 public:
  LoadedDocuments() = default;
  LoadedDocuments(LoadedDocuments const&) = delete;
  LoadedDocuments& operator=(LoadedDocuments const&) = delete;
  ~LoadedDocuments() {
    for (Tie const& tie : ties_) tie.link->Release();
  }

  void Add(Object* document, bool isReferrer) {
    // Many references in a row lead to one document.
    if (!ties_.empty() && ties_.back().link->GetObject() == document && ties_.back().isReferrer == isReferrer)
      return;
    ties_.push_back({ObjectAccessGuard(document)->ShareLink(), isReferrer});
  }

  /// Calls the function with each document, and with whether that is the one which refers to this.
  template <class Function>
  void ForEach(Function function) const {
    for (Tie const& tie : ties_) {
      if (tie.link->GetObject()) function(tie.link->GetObject(), tie.isReferrer);
    }
  }

 private:
  struct Tie {
    ObjectLink* link;
    bool isReferrer;
  };

  std::vector<Tie, StandardAllocator<Tie>> ties_;
};

}  // namespace orvane_api
