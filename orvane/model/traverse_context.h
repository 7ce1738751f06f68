#pragma once

#include "orvane/core/export.h"

namespace orvane_api {

class Object;
class TraverseContextImpl;

enum orvaneTraverseResult {
  orvaneTraverseContinue = 0,      ///< go on into the children
  orvaneTraverseSkipChildren = 1,  ///< go on behind them
  orvaneTraverseStop = 2,          ///< end the whole walk
};

/// A visitor of object trees, handed to `Object::Traverse`. It may be used for one walk after another; a copy
/// starts with a state of its own and the same setting.
class ORVANE_EXPORT TraverseContext {
 public:
  TraverseContext();
  TraverseContext(TraverseContext const& other);
  TraverseContext& operator=(TraverseContext const& other);
  virtual ~TraverseContext();

  /// Called for each object, before its children.
  virtual orvaneTraverseResult Visit(Object* object) = 0;

  /// Whether the walk goes on into the documents that resolved URI references lead to, each once. It does
  /// unless it is told not to.
  int GetFollowURI() const;
  void SetFollowURI(int follow);

  TraverseContextImpl* GetImplementation() const { return impl_; }

 private:
  TraverseContextImpl* impl_;  // this one's own
};

}  // namespace orvane_api
