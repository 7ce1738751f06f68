#pragma once

#include <atomic>
#include <cstdint>

#include "orvane/core/allocator.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Object;

/// Whether an object is a document, not an element of one.
bool IsDocument(Object* object);

/// Where a document was last read from, or written to, as a whole. References to its elements go on knowing
/// it when the document is gone.
class DocumentPlace : public Allocator {
 public:
  String const& GetLocator() const { return locator_; }
  void SetLocator(String const& locator) { locator_ = locator; }

  DocumentPlace* Share() {
    uses_.fetch_add(1, std::memory_order_relaxed);
    return this;
  }
  void Release() {
    if (uses_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

 private:
  String locator_;
  std::atomic<std::uint32_t> uses_ = 1;
};

/// A use of a document's place for the caller; null when it has none.
DocumentPlace* SharePlace(Object* document);
/// Empty for a document that was neither read nor written yet.
String const& GetPlace(Object* document);
/// From now on the document counts as the same that lies there, until something in it changes.
void SetPlace(Object* document, String const& locator);

}  // namespace orvane_api
