#include "orvane/model/internal/objects/field_data.h"

namespace orvane_api {
namespace {

/// Adds up what the parts of a value take.
struct Measure {
  MemoryUsage& usage;

  void operator()(auto const& part) const { part.GetMemoryUsage(usage); }
  template <class T>
  void operator()(StoredList<T> const& list) const {
    list.GetMemoryUsage(usage);
    for (T const& item : list.GetAll()) (*this)(item);
  }
  void operator()(ExternalRep* const& uri) const { uri->GetMemoryUsage(usage); }
};

/// Has a value that was copied bit by bit own its parts.
struct MakeOwn {
  void operator()(auto& shared) const { shared = shared.Share(); }
  void operator()(StoredNumbers& numbers) const { numbers = numbers.Copy(); }
  void operator()(ElementList& children) const { children = ElementList(); }  // they stay in their tree
  template <class T>
  void operator()(StoredList<T>& list) const {
    StoredList<T> own;
    own.Reserve(list.GetSize());
    for (T item : list.GetAll()) {
      (*this)(item);
      own.Append(item);
    }
    list = own;
  }
  void operator()(ExternalRep*& uri) const { uri = uri->Copy(); }
};

/// Lets go of the parts of a value.
struct Free {
  void operator()(auto& block) const { block.Free(); }
  void operator()(StoredText& text) const { text.Release(); }
  void operator()(StoredId& id) const { id.Release(); }
  template <class T>
  void operator()(StoredList<T>& list) const {
    for (T item : list.GetAll()) (*this)(item);
    list.Free();
  }
  void operator()(ExternalRep*& uri) const { delete uri; }
};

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
  return IsEntry(slot_.bits) ? reinterpret_cast<String const*>(slot_.bits - kEntry) : nullptr;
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

/// Calls the function with the part of a slot that its form says; not at all for a value that owns nothing.
template <class AnySlot, class Function>
void FieldData::VisitOwned(ValueForm form, AnySlot& slot, Function const& function) {
  switch (form) {
    case ValueForm::kNone:
    case ValueForm::kInt:
    case ValueForm::kDouble:
      return;
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      return function(slot.numbers);
    case ValueForm::kEnumeration:
      if (IsEntry(slot.bits)) return;
      [[fallthrough]];
    case ValueForm::kText:
      return function(slot.text);
    case ValueForm::kIdRef:
      return function(slot.id);
    case ValueForm::kIdRefs:
      return function(slot.ids);
    case ValueForm::kElement:
    case ValueForm::kElements:
      return function(slot.elements);
    case ValueForm::kUri:
      return function(slot.uri);
    case ValueForm::kUris:
      return function(slot.uris);
  }
}

void FieldData::GetMemoryUsage(MemoryUsage& usage) const {
  if (HasValue()) VisitOwned(GetValueForm(), slot_, Measure{usage});
}

void FieldData::Copy(FieldData const& other) {
  if (!other.HasValue()) return Clear();
  if (other.HoldsElements()) return;
  Slot copy = other.slot_;
  VisitOwned(other.GetValueForm(), copy, MakeOwn());
  Replace() = copy;
}

void FieldData::Clear() {
  if (!HasValue()) return;
  VisitOwned(GetValueForm(), slot_, Free());
  slot_ = Slot();
  field_ &= ~kHasValue;
}

void FieldData::MoveTo(StoreImage& image) {
  if (HasValue()) VisitOwned(GetValueForm(), slot_, MoveIn{image});
}
void FieldData::MoveFrom(StoreImage& image) {
  if (HasValue()) VisitOwned(GetValueForm(), slot_, MoveOut{image});
}

}  // namespace orvane_api
