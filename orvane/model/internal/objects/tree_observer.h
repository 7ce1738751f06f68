#pragma once

#include "orvane/core/allocator.h"

namespace orvane_api {

class Object;

/// Hears what changes in a tree, so that what somebody remembers of it stays true. The tree's root owns it.
/// Changes don't fail for its sake: what goes wrong here, it has to get over by itself.
class TreeObserver : public Allocator {
 public:
  virtual ~TreeObserver() = default;

  /// An object has come into the tree, with all below it, or is about to leave.
  virtual void Join(Object* object) noexcept = 0;
  virtual void Leave(Object* object) noexcept = 0;
  /// An object may have other values.
  virtual void Change(Object* object) noexcept = 0;
  /// A reference leads to an object of another tree.
  virtual void LeadTo(Object* target) noexcept = 0;
};

}  // namespace orvane_api
