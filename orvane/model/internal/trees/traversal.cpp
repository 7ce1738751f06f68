#include "orvane/model/internal/trees/traversal.h"

#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {

namespace {

/// A nested call of `Traverse` with the same context belongs to the same walk, and keeps its `documents`.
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

  // If the walk starts at a document, it has entered the document of each object that it visits. The siblings
  // of these objects are in the same documents, so references to them lead to nothing new.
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
      walker.LeaveField();  // any other answer skips the rest of the list
    }
  }
  return orvaneTraverseContinue;
}

}  // namespace orvane_api
