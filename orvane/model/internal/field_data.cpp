#include "orvane/model/internal/field_data.h"

namespace orvane_api {

bool FieldData::IsSet() const {
  if (!HasValue()) return false;
  if (GetField()->HasDefault()) return true;
  switch (GetStorage()) {
    case Storage::kNone:
      return false;
    case Storage::kInt:
    case Storage::kDouble:
      return true;
    case Storage::kInts:
    case Storage::kDoubles:
      return slot_.numbers.GetSize() > 0;
    case Storage::kText:
      return !slot_.text.IsEmpty();
    case Storage::kEnumeration:
      return GetEntry() || !slot_.text.IsEmpty();
    case Storage::kIdRef:
      return !slot_.id.IsEmpty();
    case Storage::kIdRefs:
      return slot_.ids.GetSize() > 0;
    case Storage::kElement:
    case Storage::kElements:
      return slot_.elements.GetSize() > 0;
    case Storage::kUri:
      return slot_.uri->IsSet();
    case Storage::kUris:
      return slot_.uris.GetSize() > 0;
  }
  return false;
}

String const* FieldData::GetEntry() const {
  return (slot_.bits & 3) == kEntry ? reinterpret_cast<String const*>(slot_.bits - kEntry) : nullptr;
}

std::span<StoredId const> FieldData::GetIds() const {
  if (GetStorage() == Storage::kIdRef) return {&slot_.id, 1};
  return slot_.ids.GetAll();
}

std::span<StoredId> FieldData::EditIds() {
  if (GetStorage() == Storage::kIdRef) return {&slot_.id, 1};
  return slot_.ids.GetAll();
}

std::span<ExternalRep* const> FieldData::GetURIs() const {
  if (GetStorage() == Storage::kUri) return {&slot_.uri, 1};
  return slot_.uris.GetAll();
}

FieldData::Slot& FieldData::Replace() {
  Clear();
  return Use();
}

void FieldData::SetInt(int value) { Replace().integer = value; }
void FieldData::SetDouble(double value) { Replace().real = value; }
void FieldData::SetNumbers(StoredNumbers value) { Replace().numbers = value; }
void FieldData::SetText(StoredText value) { Replace().text = value; }
void FieldData::SetEntry(String const* allowedValue) {
  Replace().bits = reinterpret_cast<std::uint64_t>(allowedValue) + kEntry;
}
void FieldData::SetId(StoredId value) { Replace().id = value; }
void FieldData::SetIds(StoredList<StoredId> values) { Replace().ids = values; }
void FieldData::SetURI(ExternalRep* value) { Replace().uri = value; }
void FieldData::SetURIs(StoredList<ExternalRep*> values) { Replace().uris = values; }

void FieldData::Copy(FieldData const& other) {
  if (!other.HasValue()) return Clear();
  switch (other.GetStorage()) {
    case Storage::kNone:
    case Storage::kElement:
    case Storage::kElements:
      return;
    case Storage::kInt:
    case Storage::kDouble:
      Replace() = other.slot_;
      return;
    case Storage::kInts:
    case Storage::kDoubles:
      return SetNumbers(other.slot_.numbers.Copy());
    case Storage::kText:
      return SetText(other.slot_.text.Share());
    case Storage::kEnumeration:
      if (other.GetEntry()) return SetEntry(other.GetEntry());
      return SetText(other.slot_.text.Share());
    case Storage::kIdRef:
      return SetId(other.slot_.id.Share());
    case Storage::kIdRefs: {
      StoredList<StoredId> ids;
      ids.Reserve(other.GetIds().size());
      for (StoredId id : other.GetIds()) ids.Append(id.Share());
      return SetIds(ids);
    }
    case Storage::kUri:
      return SetURI(other.slot_.uri->Copy());
    case Storage::kUris: {
      StoredList<ExternalRep*> uris;
      uris.Reserve(other.GetURIs().size());
      for (ExternalRep const* uri : other.GetURIs()) uris.Append(uri->Copy());
      return SetURIs(uris);
    }
  }
}

void FieldData::Clear() {
  if (!HasValue()) return;
  switch (GetStorage()) {
    case Storage::kNone:
    case Storage::kInt:
    case Storage::kDouble:
      break;
    case Storage::kInts:
    case Storage::kDoubles:
      slot_.numbers.Free();
      break;
    case Storage::kText:
      slot_.text.Release();
      break;
    case Storage::kEnumeration:
      if (!GetEntry()) slot_.text.Release();
      break;
    case Storage::kIdRef:
      slot_.id.Release();
      break;
    case Storage::kIdRefs:
      for (StoredId id : GetIds()) id.Release();
      slot_.ids.Free();
      break;
    case Storage::kElement:
    case Storage::kElements:
      slot_.elements.Free();
      break;
    case Storage::kUri:
      delete slot_.uri;
      break;
    case Storage::kUris:
      for (ExternalRep* uri : GetURIs()) delete uri;
      slot_.uris.Free();
      break;
  }
  slot_ = Slot();
  field_ &= ~kHasValue;
}

}  // namespace orvane_api
