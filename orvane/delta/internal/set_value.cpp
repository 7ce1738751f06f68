/*
 * Carries out one modify operation on an attribute or the content of an element. `SetValue` makes
 * sure that a generic class has the field, looks the field up, translates the ids in its new
 * values, and then branches by the kind of operation. Additions skip references that are present,
 * and removals go by target objects instead of text. At the end it warns of references that lead
 * nowhere; all problems are collected in `result`.
 */
#include "orvane/delta/internal/set_value.h"

#include <string_view>

#include "orvane/core/internal/codes.h"
#include "orvane/delta/internal/references.h"
#include "orvane/documents/internal/reading/run_time_classes.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

// Compares the resolved objects, so the way a reference is written doesn't matter. With references
// to A, B and A and the target A, only B is left. If no reference matches, the attribute isn't
// written at all.
void RemoveReferences(Object& element, String const& name, VectorOf<Object*> const& targets, Result& result) {
  ElementSet const removed(targets.begin(), targets.end());
  Array<Reference> references, left;
  element.ResolveAttributeValue(name, references, nullptr);
  for (Reference const& reference : references) {
    if (!removed.contains(reference.GetHandle().GetObject())) left.Add(reference);
  }
  if (left.GetSize() != references.GetSize()) result.Merge(element.SetAttributeValue(name, left));
}

/// Whether the attribute belongs to a reference to an external document: it holds one location at most.
bool HoldsLocation(Object& element, String const& name) {
  FieldDescriptor const* const field = FindField(*ObjectAccessGuard(&element), name, kAttributes);
  return field && field->GetType() == kExternalField;
}

/// Appends values to an attribute. Values that it has already aren't added: the delta may be applied twice,
/// or after somebody made the same change by hand.
void AddValues(Object& element, String const& name, bool areReferences, VectorOf<Object*> const& targets,
               String const& values, Result& result) {
  String present;
  element.GetAttributeValue(name, present);
  // Two empty texts don't end it here: adding nothing to an attribute without references still
  // writes an empty value.
  if (present == values && !values.IsEmpty()) return;
  // Stands before both ways of appending, since a second location can't be put beside the first:
  // the new one replaces it.
  if (HoldsLocation(element, name)) return result.Merge(element.SetAttributeValue(name, values));
  if (!areReferences) {
    // "1 2" and "3" give "1 2 3"; the space is left out if either side is empty.
    bool const isBeside = !present.IsEmpty() && !values.IsEmpty();
    return result.Merge(element.SetAttributeValue(name, present + (isBeside ? " " : "") + values));
  }
  // Holds views of the text in `present`. That is a local copy, so it doesn't change while
  // references are added to the element.
  HashSetOf<std::u16string_view> known;
  ForEachToken(present.View(), kWhiteSpace,
               [&](std::u16string_view token) { known.insert(GetNamedId(token)); });
  auto const add = [&](std::u16string_view id, Reference const& reference) {
    if (!known.contains(id)) result.Merge(element.AddAttributeValue(name, reference));
  };
  // Targets that were found are added as objects, the remaining values as text. With "#a #b"
  // present, the value "b" is skipped, because ids are compared without "#".
  for (Object* target : targets) add(target->GetId().View(), Reference(Handle(target)));
  ForEachToken(values.View(), kWhiteSpace,
               [&](std::u16string_view token) { add(GetNamedId(token), Reference(String(token))); });
}

/// Adds the field to a class that nobody described: its elements take any attribute, and any text.
void UseField(Object& element, String const& name) {
  ClassDescriptorImpl& elementClass = *ObjectAccessGuard(&element)->GetClass();
  if (!elementClass.IsGeneric()) return;
  if (name.IsEmpty()) {
    UseContentField(elementClass);
    return;
  }
  // A name can carry its namespace in braces: "{urn:x}size" has its "}" at 6, which gives the URI
  // "urn:x" and the name "size". Without a closing brace the whole text is taken as a plain name.
  std::size_t const end = name.StartsWith("{") ? name.View().find(u'}') : name.View().npos;
  if (end == name.View().npos) {
    UseAttributeField(elementClass, name.View(), nullptr);
    return;
  }
  String const uri(name.View().substr(1, end - 1));
  // A namespace that is known already lends its prefix; otherwise the prefix is empty.
  Namespace const* const known = Namespace::FindByURI(uri);
  Namespace const space(uri, known ? known->GetPrefix() : String());
  UseAttributeField(elementClass, name.View().substr(end + 1), &space);
}

}  // namespace

void SetValue(Object& element, orvane60::DeltaModify const& modify, VectorOf<Object*> const& targets,
              IdChanges const& idChanges, Result& result) {
  String name = modify.GetAttributeName();
  bool const isContent = name.IsEmpty();
  // Must come before the name is set to "Content", because `UseField` knows the content by its
  // empty name, and before `GetField`, which would not find a field that a generic class lacks.
  UseField(element, name);
  if (isContent) name = "Content";
  FieldInfo field;
  unsigned const mask = isContent ? kContent : kAttributes;
  Result const known = element.GetClassDescriptor()->GetField(name, field, mask);
  // Nothing in the element has been set yet, so an unknown name leaves its values as they were.
  if (known.HasError()) return result.Merge(known);
  String values;
  isContent ? modify.GetContent(values) : modify.GetAttributeValue("values", values);
  // Only references are translated: in other values, a word that equals a former id is just text.
  if (field.IsReference()) values = idChanges.Translate(values);

  orvane60::eDeltaModifyOpType const op = modify.GetOp();
  if (op == orvane60::eDeltaModifyOpTypeAdd) {
    AddValues(element, name, field.IsReference(), targets, values, result);
  } else if (op == orvane60::eDeltaModifyOpTypeReplace) {
    result.Merge(element.SetAttributeValue(name, values));
  } else if (op == orvane60::eDeltaModifyOpTypeDelete) {
    result.Merge(element.ResetAttributeValue(name));
  } else if (op != orvane60::eDeltaModifyOpTypeRemove) {
    result.AddError(kFailure, "Unknown Modify op");
  } else if (!field.IsReference()) {
    result.AddError(kFailure, "Remove non-reference not implemented");
  } else {
    // Removal goes by `targets`, so the text in `values` has no part in it.
    RemoveReferences(element, name, targets, result);
  }

  // The check comes after the change and reads the stored field, so it also covers references that
  // were there before. An operation without values brings no new references and needs none.
  if (!field.IsReference() || values.IsEmpty()) return;
  ObjectAccessGuard const store(&element);
  FieldData const* const value = store->FindValue(field.GetDescriptor());
  if (value) WarnOfMissingTargets(*store, *value, &element, result);
}

}  // namespace orvane_api
