#pragma once

#include <functional>
#include <string_view>

#include "orvane/core/array.h"
#include "orvane/core/reference.h"
#include "orvane/core/result.h"
#include "orvane/model/internal/classes/field_key.h"
#include "orvane/model/internal/objects/class_data.h"

/// The references that an object holds, by id and by URI. They fail like the functions in `values.h`.
namespace orvane_api {

class Configuration;

/// With `resolve`, first finds the targets, for which it may load other documents. The array is replaced, but
/// a single reference by id is appended.
Result GetValue(ClassData& store, FieldKey key, Array<Reference>& values, bool resolve = false,
                Configuration* options = nullptr);
Result GetValue(ClassData& store, FieldKey key, Reference& value, bool resolve = false,
                Configuration* options = nullptr);
Result SetValue(ClassData& store, FieldKey key, Array<Reference> const& values);
Result SetValue(ClassData& store, FieldKey key, Reference const& value);

/// Appends to a list of references. With the flag 2, a reference that the list has already is an error.
Result AddReference(ClassData& store, FieldKey key, Reference const& value, unsigned flags = 0);
/// Appends a reference to an object or, in a field for one reference, replaces the former one. This is the
/// fast way to build structures.
Result AddReferenceTo(ClassData& store, FieldKey key, Object* target);
/// Replaces one entry of a list of references, or removes it if `value` is empty. Returns code 16 for an
/// index outside the list.
Result SetReferenceAt(ClassData& store, FieldKey key, int index, Reference const& value);
Result RemoveReferenceAt(ClassData& store, FieldKey key, int index);
/// Removes the first reference to `target` from a list of references by id, if there is one. Null removes the
/// first reference without a target.
Result RemoveReferenceTo(ClassData& store, FieldKey key, Object const* target);

/// The id that a reference within a document names. A reference by URI has a "#" in front of it.
inline std::u16string_view GetNamedId(std::u16string_view reference) {
  return reference.substr(reference.starts_with(u'#') ? 1 : 0);
}

/// The target of a reference by id that an object of this tree holds; null when there is none.
inline Object* FindTarget(ClassData const& store, StoredId reference) {
  Object* const linked = reference.GetObject();
  return linked ? linked : store.ResolveId(reference);
}

/// Names an attribute in a message: "instanceRefs" of "id5", or of the element's name when it has no id.
String NameAttribute(ClassData const& owner, FieldDescriptor const* field);
/// Warns of the ids in a value's references that no element has, according to `isMissing`. References that
/// already have their targets are skipped.
void WarnOfMissing(ClassData const& owner, FieldData const& value,
                   std::function<bool(StoredId id)> const& isMissing, Result& result);

/// Whether the field is the "partRef" of an instance: there, a text without "#" is an id, not a document.
bool IsPartReference(ClassData& store, FieldDescriptor const* field);
/// The reference to an external document, which callers see as "location" and "load"; null when it isn't set.
ExternalRep* GetExternalReference(ClassData const& store ORVANE_LENT);
/// The value of a field for one reference by URI, created when there is none.
ExternalRep* UseURI(ClassData& store ORVANE_LENT, FieldDescriptor* field);

}  // namespace orvane_api
