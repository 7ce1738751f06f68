#pragma once

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "orvane/core/allocator.h"
#include "orvane/core/containers.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/object_link.h"

namespace orvane_api {

/// Documents, each as long as it is there.
class DocumentList {
 public:
  void GetMemoryUsage(MemoryUsage& usage) const {
    AddBlock(usage, links_.capacity() * sizeof(ObjectLinkUse), links_.size() * sizeof(ObjectLinkUse));
  }

  void Add(Object* document) {
    // Many references in a row lead to one document.
    if (!links_.empty() && links_.back()->GetObject() == document) return;
    if (links_.size() >= limit_) Compact();
    links_.emplace_back(ObjectAccessGuard(document)->ShareLink());
  }

  /// Calls the function with each document. One may come twice.
  template <class Function>
  void ForEach(Function function) const {
    for (ObjectLinkUse const& link : links_) {
      if (link->GetObject()) function(link->GetObject());
    }
  }

  /// Whether the test holds for one of them. It begins with the one for which it held last: there may be
  /// many, which go one after the other.
  template <class Test>
  bool Has(Test test) {
    for (std::size_t count = links_.size(); count > 0; --count, ++lastFound_) {
      if (lastFound_ >= links_.size()) lastFound_ = 0;
      Object* const document = links_[lastFound_]->GetObject();
      if (document && test(document)) return true;
    }
    return false;
  }

 private:
  /// Drops those that are gone, and those that are there already.
  void Compact() {
    std::unordered_set<Object*> known;
    std::erase_if(links_, [&](ObjectLinkUse const& link) {
      return !link->GetObject() || !known.insert(link->GetObject()).second;
    });
    limit_ = std::max(kFirstLimit, 2 * links_.size());
  }

  static constexpr std::size_t kFirstLimit = 16;

  VectorOf<ObjectLinkUse> links_;
  std::size_t limit_ = kFirstLimit;
  std::size_t lastFound_ = 0;
};

/// The documents that are tied to one by references, as far as one of the two was loaded for that.
struct LoadedDocuments : Allocator {
  void GetMemoryUsage(MemoryUsage& usage) const {
    AddBlock(usage, sizeof *this, sizeof *this);
    targets.GetMemoryUsage(usage);
    referrers.GetMemoryUsage(usage);
  }

  DocumentList targets;
  DocumentList referrers;
};

}  // namespace orvane_api
