#pragma once

#include "orvane/core/result.h"
#include "orvane/model/internal/objects/id_table.h"

/// The root of a tree has a table of the tree's ids, as soon as any other object has an id. These functions
/// update the tables when trees are joined and split.
namespace orvane_api {

/// Moves the ids of a former root, and of all objects below it, to the table of `root`.
void JoinIds(Object* object, Object* root);
/// Allocates the memory that `JoinIds` and `EnsureId` need.
void PrepareToJoinIds(Object* object, Object* root);
/// Moves the ids of an object that is about to leave its tree, and of all below it, to a table of their own.
void SplitIds(Object* object, Object* root);

/// Generates an id for an object of the tree if its class needs one and it has none.
void EnsureId(Object* object, Object* root);

/// Gives new ids to the objects of the tree `root` whose ids the tree of `other` has, too, and updates the
/// references in the tree `root`. With `mode` 0, such an id is an error unless the library generated it.
Result ResolveIdConflicts(Object* root, Object* other, int mode);

/// Whether all ids of `former`, an earlier state of the tree, still mean the same objects.
bool KeepsIdsOf(Object* root, Object* former);

}  // namespace orvane_api
