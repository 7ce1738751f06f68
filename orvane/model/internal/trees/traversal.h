#pragma once

#include <unordered_set>

#include "orvane/core/allocator.h"
#include "orvane/model/traverse_context.h"

namespace orvane_api {

/// The state of the walk that a context is used for.
class TraverseContextImpl : public Allocator {
 public:
  int depth = 0;  // how many calls of `Traverse` are nested in this walk
  int followsURIs = 1;
  std::unordered_set<Object*> documents;  // those that the walk has entered
};

/// Walks the tree of an object with a visitor, and the documents that it refers to.
orvaneTraverseResult Traverse(Object* start, TraverseContext& context);

}  // namespace orvane_api
