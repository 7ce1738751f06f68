/*
 * Looks up the value behind a stored reference at the time of use, so a removed value gives null
 * rather than a stale pointer.
 */
#include "orvane/documents/internal/reference_data.h"

#include "orvane/model/internal/values/reference_values.h"

namespace orvane_api {
namespace {

ExternalRep* FindReference(ClassData& owner ORVANE_LENT, FieldDescriptor const* field, std::size_t index) {
  // An external field has a single value, so the index plays no part.
  if (field->GetType() == kExternalField) return GetExternalReference(owner);
  FieldData const* const value = owner.FindValue(field);
  if (!value || !value->HoldsURIs()) return nullptr;
  auto const uris = value->GetURIs();
  // A negative `index` arrives here as a huge number and gives null too.
  return index < uris.size() ? uris[index] : nullptr;
}

}  // namespace

// `owner_` is declared first, so the guard is in place before the search reads the owner's data.
ReferenceData::Value::Value(ReferenceData const& reference)
    : owner_(reference.owner), value_(FindReference(*owner_, reference.field, reference.index)) {}

}  // namespace orvane_api
