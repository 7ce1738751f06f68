#pragma once

#include <functional>
#include <string_view>

#include "orvane/core/array.h"
#include "orvane/core/reference.h"
#include "orvane/core/result.h"
#include "orvane/model/internal/classes/field_key.h"
#include "orvane/model/internal/objects/class_data.h"

/// The references that an object holds, by id and by URI. The results are those of `values.h`.
namespace orvane_api {

class Configuration;

/// With `resolve`, references find their targets first, also in documents that have to be loaded. The array
/// is replaced, but a field of one id appends to it.
Result GetValue(ClassData& store, FieldKey key, Array<Reference>& values, bool resolve = false,
                Configuration* options = nullptr);
Result GetValue(ClassData& store, FieldKey key, Reference& value, bool resolve = false,
                Configuration* options = nullptr);
Result SetValue(ClassData& store, FieldKey key, Array<Reference> const& values);
Result SetValue(ClassData& store, FieldKey key, Reference const& value);

/// Appends to a list of references; the flag 2 refuses one that the list holds already.
Result AddReference(ClassData& store, FieldKey key, Reference const& value, unsigned flags = 0);
/// Appends a reference to an object, or makes it the only one of a field that takes one. This is the fast way
/// to build structures.
Result AddReferenceTo(ClassData& store, FieldKey key, Object* target);
/// Replaces one entry of a list of references and leaves the others as they are; an empty reference takes
/// the entry out. Code 16 for an index outside the list.
Result SetReferenceAt(ClassData& store, FieldKey key, int index, Reference const& value);
Result RemoveReferenceAt(ClassData& store, FieldKey key, int index);
/// Takes the first reference to the object out of a list of references by id, if there is one. Null stands
/// for references that lead nowhere.
Result RemoveReferenceTo(ClassData& store, FieldKey key, Object const* target);

/// The id that a reference within a document names. A reference by URI has a "#" in front of it.
inline std::u16string_view GetNamedId(std::u16string_view reference) {
  return reference.substr(reference.starts_with(u'#') ? 1 : 0);
}

/// What a reference by id leads to that an object of this tree holds; null for one that leads nowhere.
inline Object* FindTarget(ClassData const& store, StoredId reference) {
  Object* const linked = reference.GetObject();
  return linked ? linked : store.ResolveId(reference);
}

/// What a message calls an attribute: "instanceRefs" of "id5", or of the element's name when it has no id.
String NameAttribute(ClassData const& owner, FieldDescriptor const* field);
/// Warns of the ids that a value's references name and, as the test says, no element has. References that
/// have their targets are passed over.
void WarnOfMissing(ClassData const& owner, FieldData const& value,
                   std::function<bool(StoredId id)> const& isMissing, Result& result);

/// Instances name their part by its id alone: a text without "#" means an id there, not a document.
bool IsPartReference(ClassData& store, FieldDescriptor const* field);
/// The reference to an external document, which "location" and "load" are two sides of; null when it isn't
/// set.
ExternalRep* GetExternalReference(ClassData const& store ORVANE_LENT);
/// The value of a field for one reference by URI, made when there is none.
ExternalRep* UseURI(ClassData& store ORVANE_LENT, FieldDescriptor* field);

}  // namespace orvane_api
