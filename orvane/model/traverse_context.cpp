/*
 * Gives each context an implementation object of its own on the heap, which holds the follow
 * setting; copying a context carries over that setting and never shares the object.
 */
#include "orvane/model/traverse_context.h"

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/trees/traversal.h"

namespace orvane_api {

TraverseContext::TraverseContext() : impl_(New<TraverseContextImpl>()) {}

// Delegation allocates impl_ before the assignment writes through it.
TraverseContext::TraverseContext(TraverseContext const& other) : TraverseContext() { *this = other; }

TraverseContext& TraverseContext::operator=(TraverseContext const& other) {
  SetFollowURI(other.GetFollowURI());
  return *this;
}

TraverseContext::~TraverseContext() { delete impl_; }

int TraverseContext::GetFollowURI() const { return impl_->followsURIs; }

void TraverseContext::SetFollowURI(int follow) { impl_->followsURIs = follow; }

}  // namespace orvane_api
