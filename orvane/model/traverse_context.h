#pragma once

#include "orvane/core/export.h"

namespace orvane_api {

class Object;
class TraverseContextImpl;

enum orvaneTraverseResult {
  orvaneTraverseContinue = 0,      ///< go on with the object's children
  orvaneTraverseSkipChildren = 1,  ///< go on after the object's children
  orvaneTraverseStop = 2,          ///< end the whole walk
};

/// A visitor of object trees, for `Object::Traverse`. It can be used for several walks, one after the other.
/// A copy has the same setting, but its own state.
class ORVANE_EXPORT TraverseContext {
 public:
  TraverseContext();
  TraverseContext(TraverseContext const& other);
  TraverseContext& operator=(TraverseContext const& other);
  virtual ~TraverseContext();

  /// Called for each object, before its children.
  virtual orvaneTraverseResult Visit(Object* object) = 0;

  /// Whether the walk also visits the documents that resolved URI references lead to, each once. By default
  /// it does.
  int GetFollowURI() const;
  void SetFollowURI(int follow);

  TraverseContextImpl* GetImplementation() const { return impl_; }

 private:
  TraverseContextImpl* impl_;  // owned
};

}  // namespace orvane_api
