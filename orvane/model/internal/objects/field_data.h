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

/// One value of an object: the field that it belongs to and a slot that the field's `ValueForm` says how to
/// read. A record whose value was taken away stays, since a field that was set and reset differs from one
/// never set.
///
/// It is plain memory that the object's store moves about and frees.
class FieldData {
 public:
  explicit FieldData(FieldDescriptor* field) : field_(reinterpret_cast<std::uintptr_t>(field)) {}

  FieldDescriptor* GetField() const { return reinterpret_cast<FieldDescriptor*>(field_ & ~kHasValue); }
  ValueForm GetValueForm() const { return GetField()->GetValueForm(); }
  bool HasValue() const { return field_ & kHasValue; }
  /// Holds more than an empty text, id or list, or belongs to a field with a default.
  bool IsSet() const;

  // Each of these is for the value forms that it names, while there is a value.
  int GetInt() const { return slot_.integer; }                            // kInt
  double GetDouble() const { return slot_.real; }                         // kDouble
  StoredNumbers GetNumbers() const ORVANE_LENT { return slot_.numbers; }  // kInts, kDoubles
  StoredText const& GetText() const ORVANE_LENT { return slot_.text; }    // kText, kEnumeration without entry
  /// The one of the field's allowed values that this is; null for a text that isn't one of them.
  String const* GetEntry() const;  // kEnumeration
  /// Of an id reference, or all of a list.
  std::span<StoredId const> GetIds() const ORVANE_LENT;                   // kIdRef, kIdRefs
  std::span<StoredId> EditIds() ORVANE_LENT;                              // kIdRef, kIdRefs
  std::uint32_t GetIdsVersion() const { return slot_.ids.GetVersion(); }  // kIdRefs
  /// Of a reference by URI, or all of a list.
  std::span<ExternalRep* const> GetURIs() const ORVANE_LENT;  // kUri, kUris
  std::span<ExternalRep*> EditURIs() ORVANE_LENT;             // kUri, kUris

  /// The children, at most one in a single field. `UseElements` makes the value when there is none.
  ElementList const& GetElements() const ORVANE_LENT { return slot_.elements; }  // kElement, kElements
  ElementList& UseElements() ORVANE_LENT { return Use().elements; }              // kElement, kElements

  bool HoldsElements() const { return Holds(ValueForm::kElement, ValueForm::kElements); }
  bool HoldsIds() const { return Holds(ValueForm::kIdRef, ValueForm::kIdRefs); }
  bool HoldsURIs() const { return Holds(ValueForm::kUri, ValueForm::kUris); }

  /// The lists for changes, made when there are none.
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

  /// Takes over the value of another record of the same field, children and loaded documents excepted.
  void Copy(FieldData const& other);
  /// Lets go of the value and all that it owns, children excepted: those are the tree's affair.
  void Clear();

  void MoveTo(StoreImage& image);
  void MoveFrom(StoreImage& image);

 private:
  static constexpr std::uintptr_t kHasValue = 1;
  // In the address of an allowed value, and in no `StoredText`. Fields keep those that they allowed once, so
  // a value outlasts changes of its enumeration.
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
  /// Lets go of the former value and opens the slot for the next.
  Slot& Replace();
  template <class Self, class Function>
  static void VisitOwned(Self& value, Function const& function);

  std::uintptr_t field_;
  Slot slot_;
};
static_assert(sizeof(FieldData) == 16);

/// A value that is being made: it goes with the call, unless an object takes it.
class OwnValue : public FieldData {
 public:
  using FieldData::FieldData;
  OwnValue(OwnValue const&) = delete;
  OwnValue& operator=(OwnValue const&) = delete;
  ~OwnValue() { Clear(); }
};

}  // namespace orvane_api
