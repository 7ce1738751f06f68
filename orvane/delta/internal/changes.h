#pragma once

#include "orvane/core/containers.h"
#include "orvane/delta/internal/stand_ins.h"

namespace orvane_api {

/// What became of one value of an element.
struct Change {
  enum Kind { kAdded, kReplaced, kRemoved };

  String name;  // of the attribute; empty for the content
  String text;
  Kind kind;
};

/// Finds the changes between the values of partners.
class ChangeFinder {
 public:
  explicit ChangeFinder(StandIns& standIns) : standIns_(standIns) {}

  /// The changes that make the values of the first those of the second, in an order in which they can be
  /// made. Valid until the next call.
  VectorOf<Change> const& Find(Object* master, Object* modified);

 private:
  void AddExternal(Object const* owner, FieldData const* master, FieldData const* modified);
  void AddReferences(FieldDescriptor* field, FieldData const* master, FieldData const* modified);
  void Add(String const& name, String const& before, String const& after);

  StandIns& standIns_;
  VectorOf<Change> changes_;
};

}  // namespace orvane_api
