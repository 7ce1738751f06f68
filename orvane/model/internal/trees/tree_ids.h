#pragma once

#include "orvane/core/result.h"
#include "orvane/model/internal/objects/id_table.h"

/// The ids of a tree lie in the table of its root, which has one as soon as another object than the root has
/// an id. Here they follow when trees are joined and split.
namespace orvane_api {

/// Enters the ids of an object that was a root itself, and of all below it.
void JoinIds(Object* object, Object* root);
/// Takes the memory that `JoinIds` and `CompleteId` need.
void PrepareToJoinIds(Object* object, Object* root);
/// Moves the ids of an object that is about to leave its tree, and of all below it, to a table of their own.
void SplitIds(Object* object, Object* root);

/// Gives an object of the tree an id, if its class asks for one and it has none.
void CompleteId(Object* object, Object* root);

/// Gives new ids to those objects below `root` whose ids the tree of `other` has too, and has the references
/// below `root` follow. Without a mode, an id that the library didn't give by itself is an error.
Result ResolveIdConflicts(Object* root, Object* other, int mode);

/// Whether all ids of a tree's former state, from which it comes, still mean the same objects.
bool KeepsIdsOf(Object* root, Object* former);

}  // namespace orvane_api
