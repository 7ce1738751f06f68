#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "orvane/core/allocator.h"
#include "orvane/model/internal/objects/generation.h"

namespace orvane_api {

class DocumentPlace;
class Object;

/// What references to an object hold in place of its address: it tells the object as long as that lives, and
/// from then on the id that it had in the end, and where its document lay. An object has one link at most,
/// made when the first reference needs it.
class ObjectLink : public Allocator {
 public:
  /// Of all targets that references lead to: it ends when one loses its own, or goes itself.
  static inline constinit Generation targets;

  /// The first use belongs to the object itself.
  explicit ObjectLink(Object* object) : object_(object) {}

  /// Null once the object is gone.
  Object* GetObject() const { return object_; }
  void SetObject(Object* object) {
    targets.End();
    object_ = object;
  }
  /// The bits of the `StoredId` that an object which is gone had.
  std::uint64_t GetLastId() const { return lastId_; }

  /// That of the last document which the object left, or went with. Null when it has never lain in one, or
  /// went out of a tree that is none.
  DocumentPlace const* GetLastPlace() const { return lastPlace_; }

  /// Takes over one use of the place.
  void SetLastPlace(DocumentPlace* place);
  /// Ends the object's own use; takes over the id.
  void Detach(std::uint64_t lastId);

  /// Whether anything but the object and its asker holds the link.
  bool IsSharedFurther() const { return uses_.load(std::memory_order_relaxed) > 2; }

  ObjectLink* Share() {
    uses_.fetch_add(1, std::memory_order_relaxed);
    return this;
  }
  void Release() {
    if (uses_.fetch_sub(1, std::memory_order_acq_rel) == 1) Free();
  }

 private:
  void Free();

  Object* object_;
  std::uint64_t lastId_ = 0;
  DocumentPlace* lastPlace_ = nullptr;
  std::atomic<std::uint32_t> uses_ = 1;
};

/// Ends one use of what is shared.
struct EndUse {
  void operator()(auto* shared) const { shared->Release(); }
};
/// One use of a link, which ends with it.
using ObjectLinkUse = std::unique_ptr<ObjectLink, EndUse>;

}  // namespace orvane_api
