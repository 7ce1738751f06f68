#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "orvane/core/allocator.h"
#include "orvane/model/internal/objects/generation.h"

namespace orvane_api {

class SavedCopies;
class Object;

/// References to an object hold this link in place of its address. It leads to the object as long as that
/// lives; afterwards it tells the object's last id and the saved copies of its document. An object has one
/// link at most, made when the first reference needs it.
class ObjectLink : public Allocator {
 public:
  /// For caches of the targets of references: it ends when a reference loses its target, or is destroyed.
  static inline constinit Generation targets;

  /// The first use belongs to the object itself.
  explicit ObjectLink(Object* object) : object_(object) {}

  /// Null once the object is gone.
  Object* GetObject() const { return object_; }
  void SetObject(Object* object) {
    targets.End();
    object_ = object;
  }
  /// The bits of a deleted object's `StoredId`.
  std::uint64_t GetLastId() const { return lastId_; }

  /// The saved copies of the last document that the object left, or was deleted with. Null when it was never
  /// in a document, or was deleted in a tree that is none.
  SavedCopies const* GetLastCopies() const { return lastCopies_; }

  /// Takes over one use of `copies`.
  void SetLastCopies(SavedCopies* copies);
  /// Ends the object's own use; takes over the id.
  void Detach(std::uint64_t lastId);

  /// Whether the link has other holders than the object and the caller.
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
  SavedCopies* lastCopies_ = nullptr;
  std::atomic<std::uint32_t> uses_ = 1;
};

/// Releases a shared object.
struct EndUse {
  void operator()(auto* shared) const { shared->Release(); }
};
/// Holds a link, and releases it in the end.
using ObjectLinkUse = std::unique_ptr<ObjectLink, EndUse>;

}  // namespace orvane_api
