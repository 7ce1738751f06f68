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

/// A list of documents, without those that are deleted.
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

  /// Whether `test` is true for one of the documents. Starts at the last match, so that deleting many
  /// documents one after the other stays fast.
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
  /// Removes deleted documents and duplicates.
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

/// The documents to which a document refers, and those that refer to it, if one of the two was loaded for
/// such a reference.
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
