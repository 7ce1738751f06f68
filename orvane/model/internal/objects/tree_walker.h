#pragma once

#include <cstdint>

#include "orvane/core/containers.h"

namespace orvane_api {

class FieldDescriptor;
class Object;

/// Steps through a tree: an object comes before its children, and these come field by field, those of the
/// object's own class before those of its bases (in files it is the other way round). The tree may change
/// between two steps.
class TreeWalker {
 public:
  /// Which targets of references by URI come among the children. `kNotBeside` skips a field whose references
  /// all lead to siblings of its object, as most do: these targets are in the same document.
  enum class Targets : std::uint8_t { kNone, kNotBeside, kAll };

  explicit TreeWalker(Targets targets = Targets::kNone) : targets_(targets) {}

  /// Makes the children of an object come next.
  void Enter(Object* object);
  /// Null at the end.
  Object* Next();

  /// These are about the object that `Next` returned last, and only valid before a call of `Enter`: the
  /// object and the field that hold it, and whether it is only a reference's target.
  Object* GetHolder() const { return places_.back().holder; }
  FieldDescriptor* GetField() const { return places_.back().field; }
  bool IsReferenceTarget() const;
  /// Passes over the rest of that field.
  void LeaveField() { places_.pop_back(); }

 private:
  struct Place {
    Object* holder;
    FieldDescriptor* field;
    std::uint32_t next;
  };

  VectorOf<Place> places_;
  Targets targets_;
};

/// Calls the function for an object and for all below it.
template <class Function>
void ForEachInTree(Object* root, Function function) {
  TreeWalker walker;
  for (Object* object = root; object; object = walker.Next()) {
    function(object);
    walker.Enter(object);
  }
}

}  // namespace orvane_api
