#pragma once

#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/internal/classes/field_key.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/id_table.h"

/// Attaching objects to an owner, and detaching them. Their ids move as well: the root of each tree has a
/// table with the ids of the whole tree.
namespace orvane_api {

/// What happens if the owner has no field for the child, or only a field for a single child that is full.
enum class Misfit {
  kError = 0,
  kWarning = 1,
  kReplace = 2,  ///< Deletes the child in the given field, and attaches the new one there.
};

/// Attaches an object without owner to the given field. An empty name means the first field that takes it.
/// With `resolveIds`, ids that the owner's tree has, too, are replaced if the library generated them, and are
/// errors otherwise. Without it, `ResolveId` finds only the object that had the id in the owner's tree.
Result Attach(Object* child, Object* owner, FieldKey field, Misfit misfit = Misfit::kError,
              bool resolveIds = true);

/// The result for a child for which `owner` has no field, or only a full one.
Result HasNoPlaceFor(Object const* child, Object const* owner, ErrorSeverity severity = ErrorSeverity::Error);

/// Attaches an object without children to a known field: the fast way to build a large tree. `ids` is the
/// table of the tree's root. Returns false when the field is full.
bool AppendChild(Object* child, Object* owner, FieldDescriptor* field, IdTable& ids);

/// Detaches an object from its owner. With `field`, fails unless the object is in that field.
Result Detach(Object* object, String const& field = String());

/// Removes an object from its owner, but leaves the tables of ids as they are: the callers, `Detach` and
/// destructors, update these.
void RemoveFromOwner(Object* object);

}  // namespace orvane_api
