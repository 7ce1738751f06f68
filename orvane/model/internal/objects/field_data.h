#pragma once

#include <cstdint>
#include <span>

#include "orvane/model/internal/classes/field_descriptor.h"
#include "orvane/model/internal/encoding/stored_list.h"
#include "orvane/model/internal/encoding/stored_numbers.h"
#include "orvane/model/internal/encoding/stored_text.h"
#include "orvane/model/internal/objects/element_list.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/objects/stored_id.h"

namespace orvane_api {

/// One value of an object: its field, and a slot that is read as the field's `ValueForm` says. The record
/// stays when its value is taken away, since a field that was set and reset differs from one never set.
///
/// Trivially copyable: the object's store moves it in memory, and calls `Clear` in the end.
class FieldData {
 public:
  explicit FieldData(FieldDescriptor* field) : field_(reinterpret_cast<std::uintptr_t>(field)) {}

  FieldDescriptor* GetField() const { return reinterpret_cast<FieldDescriptor*>(field_ & ~kHasValue); }
  ValueForm GetValueForm() const { return GetField()->GetValueForm(); }
  bool HasValue() const { return field_ & kHasValue; }
  /// Whether there is a value other than an empty text, id or list; for a field with a default, any value.
  bool IsSet() const;

  // Each of these is only for the value forms named behind it, while there is a value.
  int GetInt() const { return slot_.integer; }                            // kInt
  double GetDouble() const { return slot_.real; }                         // kDouble
  StoredNumbers GetNumbers() const ORVANE_LENT { return slot_.numbers; }  // kInts, kDoubles
  StoredText const& GetText() const ORVANE_LENT { return slot_.text; }    // kText, kEnumeration without entry
  /// The value as one of the field's allowed values; null for any other text.
  String const* GetEntry() const;  // kEnumeration
  /// The id of a single reference, or all ids of a list.
  std::span<StoredId const> GetIds() const ORVANE_LENT;                   // kIdRef, kIdRefs
  std::span<StoredId> EditIds() ORVANE_LENT;                              // kIdRef, kIdRefs
  std::uint32_t GetIdsVersion() const { return slot_.ids.GetVersion(); }  // kIdRefs
  /// The single reference, or all references of a list.
  std::span<ExternalRep* const> GetURIs() const ORVANE_LENT;  // kUri, kUris
  std::span<ExternalRep*> EditURIs() ORVANE_LENT;             // kUri, kUris

  /// The children, at most one in a single field. `UseElements` makes the value when there is none.
  ElementList const& GetElements() const ORVANE_LENT { return slot_.elements; }  // kElement, kElements
  ElementList& UseElements() ORVANE_LENT { return Use().elements; }              // kElement, kElements

  bool HoldsElements() const { return Holds(ValueForm::kElement, ValueForm::kElements); }
  bool HoldsIds() const { return Holds(ValueForm::kIdRef, ValueForm::kIdRefs); }
  bool HoldsURIs() const { return Holds(ValueForm::kUri, ValueForm::kUris); }

  /// The lists, to be changed; made when there are none.
  StoredList<StoredId>& UseIdList() ORVANE_LENT { return Use().ids; }        // kIdRefs
  StoredList<ExternalRep*>& UseURIList() ORVANE_LENT { return Use().uris; }  // kUris

  // Each of these replaces the value.
  void SetInt(int value);
  void SetDouble(double value);
  void SetNumbers(StoredNumbers value);
  void SetText(StoredText value);  // also of an enumeration, for a text that its table lacks
  void SetEntry(String const* allowedValue);
  void SetId(StoredId value);
  void SetIds(StoredList<StoredId> values);
  void SetURI(ExternalRep* value);
  void SetURIs(StoredList<ExternalRep*> values);

  /// What the value takes beside the record, without the children's own memory.
  void GetMemoryUsage(MemoryUsage& usage) const;

  /// Copies the value of another record of the same field, except children and loaded documents.
  void Copy(FieldData const& other);
  /// Frees the value and all that it owns, except children: the functions for trees delete these.
  void Clear();

  void MoveTo(StoreImage& image);
  void MoveFrom(StoreImage& image);

 private:
  static constexpr std::uintptr_t kHasValue = 1;
  // Marks the address of an allowed value; no `StoredText` has this form. Fields keep the values that they
  // have ever allowed, so the address outlasts changes of the enumeration.
  static constexpr std::uint64_t kEntry = 2;

  union Slot {
    Slot() : bits(0) {}
    std::uint64_t bits;
    int integer;
    double real;
    StoredNumbers numbers;
    StoredText text;
    StoredId id;
    StoredList<StoredId> ids;
    ExternalRep* uri;
    StoredList<ExternalRep*> uris;
    ElementList elements;
  };

  bool Holds(ValueForm one, ValueForm several) const {
    return HasValue() && (GetValueForm() == one || GetValueForm() == several);
  }
  Slot& Use() {
    field_ |= kHasValue;
    return slot_;
  }
  /// Frees the former value, and returns the slot for the next.
  Slot& Replace();
  template <class Self, class Function>
  static void VisitOwned(Self& value, Function const& function);

  std::uintptr_t field_;
  Slot slot_;
};
static_assert(sizeof(FieldData) == 16);

/// A value that is being made. It is freed at the end of the scope, unless an object takes it over.
class OwnValue : public FieldData {
 public:
  using FieldData::FieldData;
  OwnValue(OwnValue const&) = delete;
  OwnValue& operator=(OwnValue const&) = delete;
  ~OwnValue() { Clear(); }
};

}  // namespace orvane_api
