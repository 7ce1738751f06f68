#include "orvane/model/internal/trees/traversal.h"

#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {

namespace {

/// A visit may start a walk of its own with the same context: it then belongs to the one that it interrupts.
class WalkScope {
 public:
  explicit WalkScope(TraverseContextImpl& state) : state_(state) {
    if (state_.depth++ == 0) state_.documents.clear();
  }
  ~WalkScope() { --state_.depth; }

 private:
  TraverseContextImpl& state_;
};

orvaneTraverseResult Visit(Object* object, TraverseContext& context) {
  ClassDescriptorImpl* objectClass = ObjectAccessGuard(object)->GetClass();
  if (objectClass && objectClass->IsDocumentBase()) context.GetImplementation()->documents.insert(object);
  return context.Visit(object);
}

}  // namespace

orvaneTraverseResult Traverse(Object* start, TraverseContext& context) {
  TraverseContextImpl& state = *context.GetImplementation();
  WalkScope scope(state);
  orvaneTraverseResult answer = Visit(start, context);
  if (answer == orvaneTraverseSkipChildren) return orvaneTraverseContinue;
  if (answer != orvaneTraverseContinue) return answer;

  // From a document on, every object that refers to another one is in a document that the walk has entered.
  using enum TreeWalker::Targets;
  TreeWalker walker(!state.followsURIs ? kNone : state.documents.count(start) ? kNotBeside : kAll);
  walker.Enter(start);
  while (Object* object = walker.Next()) {
    if (walker.IsReferenceTarget()) {
      object = object->GetDocumentBase();
      if (!object || state.documents.count(object)) continue;
    }
    bool isInList = walker.GetField()->GetValueForm() == ValueForm::kElements;
    answer = Visit(object, context);
    if (answer == orvaneTraverseStop) return answer;
    if (answer == orvaneTraverseContinue) {
      walker.Enter(object);
    } else if (answer != orvaneTraverseSkipChildren && isInList) {
      walker.LeaveField();
    }
  }
  return orvaneTraverseContinue;
}

}  // namespace orvane_api
