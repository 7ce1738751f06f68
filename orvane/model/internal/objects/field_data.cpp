#include "orvane/model/internal/objects/field_data.h"

namespace orvane_api {
namespace {

/// Moves the parts of a value into an image.
struct MoveIn {
  StoreImage& image;

  void operator()(auto& part) const { part.MoveTo(image); }
  template <class T>
  void operator()(StoredList<T>& list) const {
    list.MoveTo(image, *this);
  }
  void operator()(ExternalRep*& uri) const {
    if (image.IsMoved(uri)) return;
    uri->MoveTo(image);
    image.PushBlock(uri, sizeof(ExternalRep));
  }
};

/// Moves them back.
struct MoveOut {
  StoreImage& image;

  void operator()(auto& part) const { part.MoveFrom(image); }
  template <class T>
  void operator()(StoredList<T>& list) const {
    list.MoveFrom(image, *this);
  }
  void operator()(ExternalRep*& uri) const {
    image.PopBlock(uri);
    uri->MoveFrom(image);
  }
};

}  // namespace

bool FieldData::IsSet() const {
  if (!HasValue()) return false;
  if (GetField()->HasDefault()) return true;
  switch (GetValueForm()) {
    case ValueForm::kNone:
      return false;
    case ValueForm::kInt:
    case ValueForm::kDouble:
      return true;
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      return slot_.numbers.GetSize() > 0;
    case ValueForm::kText:
      return !slot_.text.IsEmpty();
    case ValueForm::kEnumeration:
      return GetEntry() || !slot_.text.IsEmpty();
    case ValueForm::kIdRef:
      return !slot_.id.IsEmpty();
    case ValueForm::kIdRefs:
      return slot_.ids.GetSize() > 0;
    case ValueForm::kElement:
    case ValueForm::kElements:
      return !slot_.elements.IsEmpty();
    case ValueForm::kUri:
      return slot_.uri->IsSet();
    case ValueForm::kUris:
      return slot_.uris.GetSize() > 0;
  }
  return false;
}

String const* FieldData::GetEntry() const {
  return (slot_.bits & 3) == kEntry ? reinterpret_cast<String const*>(slot_.bits - kEntry) : nullptr;
}

std::span<StoredId const> FieldData::GetIds() const {
  if (GetValueForm() == ValueForm::kIdRef) return {&slot_.id, 1};
  return slot_.ids.GetAll();
}

std::span<StoredId> FieldData::EditIds() {
  if (GetValueForm() == ValueForm::kIdRef) return {&slot_.id, 1};
  return slot_.ids.EditAll();
}

std::span<ExternalRep* const> FieldData::GetURIs() const {
  if (GetValueForm() == ValueForm::kUri) return {&slot_.uri, 1};
  return slot_.uris.GetAll();
}

std::span<ExternalRep*> FieldData::EditURIs() {
  if (GetValueForm() == ValueForm::kUri) return {&slot_.uri, 1};
  return slot_.uris.EditAll();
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

void FieldData::GetMemoryUsage(MemoryUsage& usage) const {
  if (!HasValue()) return;
  switch (GetValueForm()) {
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      return slot_.numbers.GetMemoryUsage(usage);
    case ValueForm::kText:
      return slot_.text.GetMemoryUsage(usage);
    case ValueForm::kEnumeration:
      return GetEntry() ? void() : slot_.text.GetMemoryUsage(usage);
    case ValueForm::kIdRefs:
      slot_.ids.GetMemoryUsage(usage);
      [[fallthrough]];
    case ValueForm::kIdRef:
      for (StoredId const id : GetIds()) id.GetMemoryUsage(usage);
      return;
    case ValueForm::kUris:
      slot_.uris.GetMemoryUsage(usage);
      [[fallthrough]];
    case ValueForm::kUri:
      for (ExternalRep const* uri : GetURIs()) uri->GetMemoryUsage(usage);
      return;
    case ValueForm::kElement:
    case ValueForm::kElements:
      return slot_.elements.GetMemoryUsage(usage);
    case ValueForm::kNone:
    case ValueForm::kInt:
    case ValueForm::kDouble:
      return;
  }
}

void FieldData::Copy(FieldData const& other) {
  if (!other.HasValue()) return Clear();
  switch (other.GetValueForm()) {
    case ValueForm::kNone:
    case ValueForm::kElement:
    case ValueForm::kElements:
      return;
    case ValueForm::kInt:
    case ValueForm::kDouble:
      Replace() = other.slot_;
      return;
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      return SetNumbers(other.slot_.numbers.Copy());
    case ValueForm::kText:
      return SetText(other.slot_.text.Share());
    case ValueForm::kEnumeration:
      if (other.GetEntry()) return SetEntry(other.GetEntry());
      return SetText(other.slot_.text.Share());
    case ValueForm::kIdRef:
      return SetId(other.slot_.id.Share());
    case ValueForm::kIdRefs: {
      StoredList<StoredId> ids;
      ids.Reserve(other.GetIds().size());
      for (StoredId id : other.GetIds()) ids.Append(id.Share());
      return SetIds(ids);
    }
    case ValueForm::kUri:
      return SetURI(other.slot_.uri->Copy());
    case ValueForm::kUris: {
      StoredList<ExternalRep*> uris;
      uris.Reserve(other.GetURIs().size());
      for (ExternalRep const* uri : other.GetURIs()) uris.Append(uri->Copy());
      return SetURIs(uris);
    }
  }
}

void FieldData::Clear() {
  if (!HasValue()) return;
  switch (GetValueForm()) {
    case ValueForm::kNone:
    case ValueForm::kInt:
    case ValueForm::kDouble:
      break;
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      slot_.numbers.Free();
      break;
    case ValueForm::kText:
      slot_.text.Release();
      break;
    case ValueForm::kEnumeration:
      if (!GetEntry()) slot_.text.Release();
      break;
    case ValueForm::kIdRef:
      slot_.id.Release();
      break;
    case ValueForm::kIdRefs:
      for (StoredId id : GetIds()) id.Release();
      slot_.ids.Free();
      break;
    case ValueForm::kElement:
    case ValueForm::kElements:
      slot_.elements.Free();
      break;
    case ValueForm::kUri:
      delete slot_.uri;
      break;
    case ValueForm::kUris:
      for (ExternalRep* uri : GetURIs()) delete uri;
      slot_.uris.Free();
      break;
  }
  slot_ = Slot();
  field_ &= ~kHasValue;
}

template <class Move>
void FieldData::MoveValue(Move const& move) {
  if (!HasValue()) return;
  switch (GetValueForm()) {
    case ValueForm::kNone:
    case ValueForm::kInt:
    case ValueForm::kDouble:
      return;
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      return move(slot_.numbers);
    case ValueForm::kEnumeration:
      if (GetEntry()) return;
      [[fallthrough]];
    case ValueForm::kText:
      return move(slot_.text);
    case ValueForm::kIdRef:
      return move(slot_.id);
    case ValueForm::kIdRefs:
      return move(slot_.ids);
    case ValueForm::kElement:
    case ValueForm::kElements:
      return move(slot_.elements);
    case ValueForm::kUri:
      return move(slot_.uri);
    case ValueForm::kUris:
      return move(slot_.uris);
  }
}

void FieldData::MoveTo(StoreImage& image) { MoveValue(MoveIn{image}); }
void FieldData::MoveFrom(StoreImage& image) { MoveValue(MoveOut{image}); }

}  // namespace orvane_api
