#pragma once

#include <memory>

#include "orvane/core/allocator.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

/// Gets a callback for each change in a tree, to keep cached data about the tree up to date. The tree's root
/// owns its observers. Callbacks can't make a change fail: they must handle their errors themselves.
class TreeObserver : public Allocator {
 public:
  virtual ~TreeObserver() = default;

  /// An object has come into the tree, with all below it, or is about to leave.
  virtual void Join(Object*) noexcept {}
  virtual void Leave(Object*) noexcept {}
  /// The values of an object may have changed.
  virtual void Change(Object*) noexcept {}
  /// A reference leads to an object of another tree, or may do so now that the object has left this one.
  virtual void LeadTo(Object*) noexcept {}

  TreeObserver* GetNext() const { return next_.get(); }

 private:
  friend class ClassData;

  std::unique_ptr<TreeObserver> next_;
};

/// The tree's observer of type `Observer`; made when there is none.
template <class Observer>
Observer& UseObserver(Object* root) {
  ObjectAccessGuard const store(root);
  for (TreeObserver* each = store->GetObservers(); each; each = each->GetNext()) {
    if (auto* const found = dynamic_cast<Observer*>(each)) return *found;
  }
  std::unique_ptr<Observer> made(New<Observer>());
  Observer& observer = *made;
  store->AddObserver(std::move(made));
  return observer;
}

}  // namespace orvane_api
