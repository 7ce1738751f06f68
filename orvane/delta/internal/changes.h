#pragma once

#include "orvane/core/containers.h"
#include "orvane/delta/internal/stand_ins.h"

namespace orvane_api {

/// The change of one value of an element.
struct Change {
  enum Kind { kAdded, kReplaced, kRemoved };

  String name;  // of the attribute; empty for the content
  String text;
  Kind kind;
};

/// Finds the changes between the values of two paired elements.
class ChangeFinder {
 public:
  explicit ChangeFinder(StandIns& standIns) : standIns_(standIns) {}

  /// Returns the changes that turn the values of `master` into those of `modified`, in the order in which to
  /// apply them. Valid until the next call.
  VectorOf<Change> const& Find(Object* master, Object* modified);

 private:
  void AddExternal(Object const* owner, FieldData const* master, FieldData const* modified);
  void AddReferences(FieldDescriptor* field, FieldData const* master, FieldData const* modified);
  void Add(String const& name, String const& before, String const& after);

  StandIns& standIns_;
  VectorOf<Change> changes_;
};

}  // namespace orvane_api
