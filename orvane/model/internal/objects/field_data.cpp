/*
 * Keeps the value of a field in one slot, whose live member follows from the field's value form
 * and, for an enumeration, also from the slot's two low bits. The setters go through `Replace`,
 * which drops the former value first. Work on owned memory goes through `VisitOwned`: it picks the
 * member and hands it to a functor that measures, copies, frees or moves it. A new value form
 * needs a case there and an overload wherever a functor's general one doesn't fit.
 */
#include "orvane/model/internal/objects/field_data.h"

#include <utility>

namespace orvane_api {
namespace {

/// Adds up the memory of the parts of a value.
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

/// Gives a bitwise copy of a value parts of its own. If memory runs out, it has those made by then.
struct MakeOwn {
  void operator()(auto& shared) const { shared.Share(); }
  // The slot is emptied before `Copy` runs. If that throws, the record holds nothing, rather than
  // a block of the source that `Clear` would free.
  void operator()(StoredNumbers& numbers) const { numbers = std::exchange(numbers, {}).Copy(); }
  void operator()(ElementList& children) const { children = {}; }  // they stay in their tree
  template <class T>
  void operator()(StoredList<T>& list) const {
    // The span still reads the source's block. Room is reserved first, so that `Append` needn't
    // allocate while only the local `item` holds a new part.
    std::span<T const> const items = std::exchange(list, {}).GetAll();
    list.Reserve(items.size());
    for (T item : items) {
      (*this)(item);
      list.Append(item);
    }
  }
  // Null stands in during the copy, since deleting null does nothing.
  void operator()(ExternalRep*& uri) const { uri = std::exchange(uri, nullptr)->Copy(); }
};

/// Frees the parts of a value.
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
    // The parts go in before the block that refers to them. `MoveOut` needs the block back before
    // it can reach them, so it runs in reverse.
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
      // A number has no empty state, so 0 counts as set.
      return true;
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      return slot_.numbers.GetSize() > 0;
    case ValueForm::kText:
      return !slot_.text.IsEmpty();
    case ValueForm::kEnumeration:
      // The entry is tested first, because its marked address must not be read as a text.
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
  // An allowed value at 0x1000 is stored as 0x1002: the low bits give 2, and subtracting 2
  // restores the address. This needs addresses divisible by 4.
  return (slot_.bits & 3) == kEntry ? reinterpret_cast<String const*>(slot_.bits - kEntry) : nullptr;
}

std::span<StoredId const> FieldData::GetIds() const {
  // The span covers the slot itself, so it has one item even for an empty id, and ends with the
  // record's place in memory.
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

// The setters store their argument as it is and so take over what it owns. It must not be the
// record's present value, which is freed before the assignment.
FieldData::Slot& FieldData::Replace() {
  Clear();
  return Use();
}

void FieldData::SetInt(int value) { Replace().integer = value; }
void FieldData::SetDouble(double value) { Replace().real = value; }
void FieldData::SetNumbers(StoredNumbers value) { Replace().numbers = value; }
void FieldData::SetText(StoredText value) { Replace().text = value; }
// Null isn't allowed: `GetEntry` would return null, and the bare mark would pass for a text.
void FieldData::SetEntry(String const* allowedValue) {
  Replace().bits = reinterpret_cast<std::uint64_t>(allowedValue) + kEntry;
}
void FieldData::SetId(StoredId value) { Replace().id = value; }
void FieldData::SetIds(StoredList<StoredId> values) { Replace().ids = values; }
void FieldData::SetURI(ExternalRep* value) { Replace().uri = value; }
void FieldData::SetURIs(StoredList<ExternalRep*> values) { Replace().uris = values; }

/// Calls `function` with the member of the slot that the value form says, unless the value owns nothing.
template <class Self, class Function>
void FieldData::VisitOwned(Self& value, Function const& function) {
  // Without a value the slot is zero, and some functors would follow a null reference.
  if (!value.HasValue()) return;
  switch (value.GetValueForm()) {
    case ValueForm::kNone:
    case ValueForm::kInt:
    case ValueForm::kDouble:
      return;
    case ValueForm::kInts:
    case ValueForm::kDoubles:
      return function(value.slot_.numbers);
    case ValueForm::kEnumeration:
      // An entry belongs to the field, not to this value.
      if (value.GetEntry()) return;
      [[fallthrough]];
    case ValueForm::kText:
      return function(value.slot_.text);
    case ValueForm::kIdRef:
      return function(value.slot_.id);
    case ValueForm::kIdRefs:
      return function(value.slot_.ids);
    case ValueForm::kElement:
    case ValueForm::kElements:
      return function(value.slot_.elements);
    case ValueForm::kUri:
      return function(value.slot_.uri);
    case ValueForm::kUris:
      return function(value.slot_.uris);
  }
}

void FieldData::GetMemoryUsage(MemoryUsage& usage) const { VisitOwned(*this, Measure{usage}); }

void FieldData::Copy(FieldData const& other) {
  if (!other.HasValue()) return Clear();
  // The copy is built aside, so this record is unchanged if `MakeOwn` throws. After the swap, the
  // former value is freed with `copy`.
  OwnValue copy(GetField());
  copy.Use() = other.slot_;
  VisitOwned(copy, MakeOwn());
  std::swap(*this, static_cast<FieldData&>(copy));
}

void FieldData::Clear() {
  // Freeing reads the flag and the slot, so both are reset afterwards. A second call then does
  // nothing.
  VisitOwned(*this, Free());
  slot_ = Slot();
  field_ &= ~kHasValue;
}

void FieldData::MoveTo(StoreImage& image) { VisitOwned(*this, MoveIn{image}); }
void FieldData::MoveFrom(StoreImage& image) { VisitOwned(*this, MoveOut{image}); }

}  // namespace orvane_api
