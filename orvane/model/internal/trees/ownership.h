#pragma once

#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/classes/field_key.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/id_table.h"

/// How objects come to lie in an owner, and leave it. The ids go with them: an object's id is found through
/// the root of its tree, whose table holds the ids of the whole tree.
namespace orvane_api {

/// What happens to a child for which the owner has no field, or only a single one that holds a child.
enum class Misfit {
  kError = 0,
  kWarning = 1,
  kReplace = 2,  ///< It takes the place of the child that the given field holds, which is destroyed.
};

/// Attaches an object without owner, in the given field or in the first that takes it. The empty name stands
/// for any field. With `resolveIds`, those of its ids that the owner's tree has too are renumbered first;
/// without, such objects are found no longer.
Result Attach(Object* child, Object* owner, FieldKey field, Misfit misfit = Misfit::kError,
              bool resolveIds = true);

/// What is said of a child for which an owner has no field, or only one that is full.
Result HasNoPlaceFor(Object const* child, Object const* owner, ErrorSeverity severity = ErrorSeverity::Error);

/// Attaches an object without children where nothing has to be looked for: the way to build a large tree. The
/// table is that of the tree's root. Answers false when the field is a single one that holds a child.
bool AppendChild(Object* child, Object* owner, FieldDescriptor* field, IdTable& ids);

/// Makes an object the root of a tree of its own. With a name, it is only looked for in that field.
Result Detach(Object* object, String const& field = String());

/// Cuts the tie between an object and its owner, for `Detach` and for what is being destroyed: they see to
/// the ids.
void Withdraw(Object* object);

}  // namespace orvane_api
