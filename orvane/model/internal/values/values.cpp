/*
 * Reads, writes and clears the values of an object's attributes and content, and converts between
 * the stored form and the type that the caller asks for. The typed functions first turn the key
 * into a field through `FindField`, which may also move an older value over to that field, and
 * then look for the field's record in the store. Reads fall back to the field's default text when
 * no record is set. Most writes build the new value apart from the store and hand it to
 * `StoreValue`, so a refusal on the way leaves the object as it was. Ids are an exception, since
 * the store holds them outside the records.
 */
#include "orvane/model/internal/values/values.h"

#include <algorithm>
#include <new>
#include <utility>

#include "orvane/core/internal/codes.h"
#include "orvane/core/map.h"
#include "orvane/model/field_info.h"
#include "orvane/model/internal/encoding/transform_text.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/text_values.h"
#include "orvane/model/internal/values/value_errors.h"

namespace orvane_api {
namespace {

bool HoldsInts(ValueForm form) { return form == ValueForm::kInt || form == ValueForm::kInts; }
bool HoldsDoubles(ValueForm form) { return form == ValueForm::kDouble || form == ValueForm::kDoubles; }

// A matrix is refused even though it has doubles. A list passes whatever its present length, so a
// reader must still check that there are three numbers.
bool HoldsVector(FieldDescriptor const* field) {
  return field->GetValueForm() == ValueForm::kDoubles && field->GetType() != kMatrixField &&
         (field->GetType() == kVectorField || field->IsList() || field->GetLength() == 3);
}

// A list of doubles passes whatever it holds at the moment; `ReadDoubles` is what turns down one
// with fewer than `kTransformSize` numbers.
bool HoldsTransform(FieldDescriptor const* field) {
  if (field->GetValueForm() != ValueForm::kDoubles) return false;
  return field->GetType() == kMatrixField || (field->GetType() == kContentElementField &&
                                              (field->IsList() || field->GetLength() == kTransformSize));
}

/// Whether the field can hold `count` numbers.
bool Takes(FieldDescriptor const* field, std::size_t count) {
  // The length of a list says nothing about how many numbers it may hold, so only other fields are
  // compared with it.
  return field->IsList() || count == static_cast<std::size_t>(field->GetLength());
}

// --- Defaults: texts that read as numbers ---

void ParseDefault(FieldDescriptor const* field, NumberList<int>& values) {
  ForEachToken(field->GetDefault().View(), kBlankOrComma, [&](std::u16string_view word) {
    // The word is first read as a logical value, and for a field that isn't logical `ParseNumbers`
    // gets the same variable to write its number over that. The default "0 1 true" of a logical
    // field gives 0, 1, 1.
    int value = ParseLogicalDefault(word);
    if (!field->IsLogical()) ParseNumbers(word, {&value, 1});
    values.push_back(value);
  });
}

void ParseDefault(FieldDescriptor const* field, NumberList<double>& values) {
  ForEachToken(field->GetDefault().View(), kBlankOrComma, [&](std::u16string_view word) {
    // The element is added first and parsed in place, so each word yields exactly one number and
    // positions stay aligned: "0,0,1" gives three.
    ParseNumbers(word, {&values.emplace_back(), 1});
  });
}

template <class Number>
void Assign(NumberList<Number> const& from, Array<Number>& to) {
  // Emptying comes first because the caller's array may already hold numbers, which would
  // otherwise stay ahead of the new ones.
  to.RemoveAll();
  to.Add(static_cast<int>(from.size()), from.data());
}

// --- The numbers of a value, one or many ---

void GetNumbers(FieldData const& value, NumberList<int>& numbers) {
  // The form of the stored value decides here. Whatever isn't a single int is taken for a list of
  // numbers, so callers must have made sure that the field holds ints.
  if (value.GetValueForm() == ValueForm::kInt) return numbers.assign(1, value.GetInt());
  numbers = value.GetNumbers().GetAll<int>();
}

void GetNumbers(FieldData const& value, NumberList<double>& numbers) {
  if (value.GetValueForm() == ValueForm::kDouble) return numbers.assign(1, value.GetDouble());
  numbers = value.GetNumbers().GetAll<double>();
}

void SetNumbers(FieldData& value, std::span<int const> numbers) {
  // A list keeps its numbers as given, even for a logical field: {3, 0} stays 3, 0. Only the
  // single form below reduces a logical to 0 or 1, so 5 becomes 1 and -5 becomes 0. That form
  // reads `numbers[0]`, so the span must not be empty.
  if (value.GetValueForm() == ValueForm::kInts) return value.SetNumbers(StoredNumbers::From(numbers));
  value.SetInt(value.GetField()->IsLogical() ? numbers[0] > 0 : numbers[0]);
}

void SetNumbers(FieldData& value, std::span<double const> numbers) {
  // The single form would silently drop all numbers after the first, so the count has to be
  // checked before this call, as `StoreDoubles` does with `Takes`.
  if (value.GetValueForm() == ValueForm::kDoubles) return value.SetNumbers(StoredNumbers::From(numbers));
  value.SetDouble(numbers[0]);
}

/// Reads the number of a field that holds exactly one, or else the first number of the default.
template <class Number>
bool ReadOne(FieldDescriptor const* field, FieldData const* value, Number& number) {
  NumberList<Number> numbers;
  if (value && value->IsSet()) {
    // A field of fixed length other than 1 never reads as one number, while a list does as long as
    // it holds exactly one at the moment.
    if (!field->IsList() && field->GetLength() != 1) return false;
    GetNumbers(*value, numbers);
    if (numbers.size() != 1) return false;
  } else {
    if (!field->HasDefault()) return false;
    ParseDefault(field, numbers);
    // A default without any words leaves the list empty; this guarantees that `numbers[0]` exists.
    // Of a default with several numbers, only the first is used.
    numbers.resize(std::max<std::size_t>(numbers.size(), 1));
  }
  number = numbers[0];
  return true;
}

template <class Number>
Result ReadAll(FieldKey key, FieldDescriptor const* field, FieldData const* value, bool hasForm,
               Array<Number>& out) {
  NumberList<Number> numbers;
  if (value && value->IsSet()) {
    // A value of another form answers like a missing one. All early returns come before `Assign`,
    // so they leave the caller's array untouched.
    if (!hasForm) return kNotSetWarning(key.GetName());
    GetNumbers(*value, numbers);
  } else {
    if (!field->HasDefault()) return kNotSetWarning(key.GetName());
    // There is a default, but for a field of another form it isn't parsed as numbers; this is the
    // one case that answers `kFailure` and not the warning.
    if (!hasForm) return Result(kFailure);
    ParseDefault(field, numbers);
  }
  Assign(numbers, out);
  return Result();
}

FieldDescriptor* FindFieldAsNamed(ClassData& store, FieldKey key, unsigned mask) {
  store.BindClass();
  FieldDescriptor* field = key.GetField();
  // The shared fields "load" and "location" stand for the class's own field for an external document.
  bool const isShown =
      field && !field->GetOwner() &&
      (field == FieldDescriptor::GetLoadField() || field == FieldDescriptor::GetLocationField());
  // A key that already carries a field skips the search by name, and `mask` isn't applied to it.
  if (field && !isShown) return field;

  ClassDescriptorImpl* const objectClass = store.GetClass();
  if (!objectClass) return nullptr;
  std::u16string_view const name = key.GetName().View();
  // The class's own field of that name goes first. The search for an external field below is only
  // for classes that have none called "load" or "location".
  if (FieldDescriptor* found = objectClass->FindField(name, mask)) return found;
  if (!(mask & kAttributes) || (name != u"load" && name != u"location")) return nullptr;
  // Callers know an external document by these names, whatever its field is called.
  for (FieldDescriptor* candidate : objectClass->GetAllFields()) {
    // The first external field in the class's order wins if there are several.
    if (candidate->GetType() == kExternalField) return candidate;
  }
  return nullptr;
}

/// If the object still has its value in a former field that `field` has replaced, converts it to a value of
/// `field`. A value that can't be converted stays in the former field.
void UpdateValue(ClassData& store, FieldDescriptor* field) {
  // A record under the new field, even an empty one, ends the matter: the former fields aren't
  // consulted.
  if (store.FindValue(field)) return;
  FieldData* record = nullptr;
  // Stops at the nearest former field that has a record. If that record is empty, nothing older is
  // tried.
  for (FieldDescriptor* former = field->GetFormer(); former && !record; former = former->GetFormer()) {
    record = store.FindValue(former);
  }
  if (!record || !record->HasValue() || record->HoldsElements() != field->IsElement()) return;
  // A copy is needed because the record itself is turned into one of the new field below, and the
  // copy is what a failed conversion goes back to.
  FieldData old = *record;
  if (old.HoldsElements()) {
    // A field for a single element can't take over several, so they stay where they are.
    if (field->GetType() == kElementField && old.GetElements().GetSize() > 1) return;
    *record = FieldData(field);
    record->UseElements() = old.GetElements();
    return;
  }
  // Other values travel as text: written out in the old field's form, then parsed in the new
  // one's, so the two forms needn't match.
  TextBuffer text;
  AppendText(store, old, text);
  String const value(text.data(), static_cast<int>(text.size()));
  *record = FieldData(field);
  auto const restore = [&] {
    // The record now belongs to `field`, so it is found under that field, and it is looked up anew
    // and not through the pointer taken before `SetText` ran. Assigning `old` gives it back its
    // former field too.
    FieldData& failed = *store.FindValue(field);
    failed.Clear();
    failed = old;
  };
  try {
    // `markChanged` is off because this also runs during plain reads, which must not mark the
    // document as changed. A warning counts as success; only an error brings the old value back.
    SetText(store, field, value.View(), {.markChanged = false}).HasError() ? restore() : old.Clear();
  } catch (std::bad_alloc const&) {
    // Running out of memory halfway must not cost the object its value, so it is put back before
    // the exception goes on.
    restore();
    throw;
  }
}

/// A new value of `field` also replaces the values that `UpdateValue` couldn't convert, and those of other
/// fields with its name: a newer schema may have moved the attribute to or from a base class.
void ClearFormerValues(ClassData& store, FieldDescriptor const* field) {
  for (FieldDescriptor* former = field->GetFormer(); former; former = former->GetFormer()) {
    if (FieldData* record = store.FindValue(former)) record->Clear();
  }
  ClassDescriptorImpl const* const objectClass = store.GetClass();
  // Only generic classes go through the comparison by name below; for the others, clearing the
  // chain of former fields is enough.
  if (field->IsElement() || !objectClass || !objectClass->IsGeneric()) return;
  for (FieldData& record : store.GetValues()) {
    FieldDescriptor const* const other = record.GetField();
    // Fields are compared by address first, so the record that was just written is spared although
    // its name is equal. Elements of the same name are left alone.
    if (other != field && !other->IsElement() && other->GetName() == field->GetName()) record.Clear();
  }
}

}  // namespace

// --- Fields ---

FieldDescriptor* FindField(ClassData& store, FieldKey key, unsigned mask) {
  FieldDescriptor* const found = FindFieldAsNamed(store, key, mask);
  // Once a value is converted, the new field has a record and later calls return at once. One that
  // couldn't be converted is tried again at each lookup.
  if (found && found->GetFormer()) UpdateValue(store, found);
  return found;
}

Result NoSuchField(ClassData& store, FieldKey key) {
  ClassDescriptorImpl* const objectClass = store.GetClass();
  return kNoSuchAttribute(key.GetName(), objectClass ? objectClass->GetName() : String::EmptyString());
}

namespace {

/// Unknown elements may have several attributes whose names differ only in the namespace. For a name without
/// a namespace, this prefers one that has a value.
FieldDescriptor* FindFieldToRead(ClassData& store, FieldKey key, unsigned mask) {
  FieldDescriptor* const found = FindField(store, key, mask);
  // The class can't be null at this point: without a field in the key, `found` can only have come
  // from the class. A key that carries its field is taken at its word, with no search for a better
  // match.
  if (!found || key.GetField() || !store.GetClass()->IsForeign() || found->IsId() || store.FindValue(found))
    return found;
  for (FieldData const& value : store.GetValues()) {
    FieldDescriptor* const field = value.GetField();
    if (field->IsQualified() && value.HasValue() && field->MatchesName(key.GetName().View(), mask))
      return field;
  }
  // No better match has a value, so the first one stays, and with it its default.
  return found;
}

}  // namespace

int HasField(ClassData& store, FieldKey key, unsigned mask) {
  FieldDescriptor* const field = FindFieldToRead(store, key, mask);
  // Callers may also give an id to an object whose class has no ids.
  bool const isId = field ? field->IsId() : key.GetName() == u"id" || key.GetName() == u"Id";
  // The id is held by the store itself and has no record to look up, so it is answered before the
  // search for one.
  if (isId) return (mask & kAttributes) && !store.GetStoredId().IsEmpty();
  if (!field) return 0;
  FieldData const* const value = store.FindValue(field);
  // An empty text that was kept counts as present, but a field for elements has to hold some.
  if (value && value->HasValue()) return !value->HoldsElements() || value->IsSet();
  // Also reached when the record was cleared, so a field with a default is still reported after a
  // reset, unlike in `HasValue`.
  return (mask & kAttributes) && field->Admits(kAttributes) && field->HasDefault();
}

int HasValue(ClassData& store, FieldKey key, int& hasValue) {
  FieldDescriptor* const field = FindFieldToRead(store, key, kAttributes);
  if (!field) return 0;
  if (FieldData const* value = store.FindValue(field)) {
    // A cleared record answers 0 even if the field has a default, and `hasValue` stays as it was.
    // That is how a reset field differs from one never set, which returns 1 with `hasValue` 0.
    if (!value->HasValue()) return 0;
    hasValue = 1;
    return 1;
  }
  if (!field->HasDefault()) return 0;
  hasValue = 0;
  return 1;
}

void CheckRequiredAttributes(ClassData& store, Result& result, std::span<std::u16string_view const> present) {
  result = Result();
  ClassDescriptorImpl* const objectClass = store.GetClass();
  auto const isWaivedBelow = [&](ClassDescriptorImpl* owner, String const& name) {
    // Walks from the object's class up to the owner but not into it, so a class can waive what its
    // bases require and never its own requirement.
    for (ClassDescriptorImpl* derived = objectClass; derived != owner; derived = derived->GetBaseClass()) {
      if (derived->IsOptionalAttribute(name)) return true;
    }
    return false;
  };
  for (ClassDescriptorImpl* owner = objectClass; owner; owner = owner->GetBaseClass()) {
    for (FieldDescriptor* field : owner->GetOwnFields()) {
      // A record is enough to satisfy the requirement here, whatever it holds.
      if (!field->GetRequired() || field->IsElement() || store.FindValue(field)) continue;
      String const& name = field->GetName();
      if (std::ranges::find(present, name.View()) != present.end() || isWaivedBelow(owner, name)) continue;
      // Merging keeps the earlier findings, so one pass reports all missing attributes and not
      // just the first.
      result.Merge(kMissing(name, owner->GetName()));
    }
  }
}

// --- Reading ---

Result GetValue(ClassData& store, FieldKey key, int& value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  FieldData const* const stored = store.FindValue(field);
  if (stored && stored->HasValue() && stored->GetValueForm() == ValueForm::kInt) {
    value = stored->GetInt();
    return Result();
  }
  if (field->IsId()) {
    unsigned number;
    // An id is text, and not every id stands for a number; `value` is left alone if this one
    // doesn't.
    if (!store.GetStoredId().ToId().GetNumber(number)) return kIdIsNoNumber();
    value = static_cast<int>(number);
    return Result();
  }
  // The check for a set value has to come before the access to entry 0.
  if (key.MeansLoadFlag(field) && stored && stored->IsSet()) {
    value = stored->GetURIs()[0]->GetLoad();
    return Result();
  }
  // An unset field may be of any form, since its default is text: a string field with the default
  // "7" reads as 7. A value that is set must hold ints.
  bool const isReadable = HoldsInts(field->GetValueForm()) || !stored || !stored->IsSet();
  if (!isReadable || !ReadOne(field, stored, value)) return kNotSet(key.GetName());
  // Lists keep logical numbers as they were given, so a list holding just 3 is brought to 1 here.
  if (field->IsLogical()) value = value > 0;
  return Result();
}

Result GetValue(ClassData& store, FieldKey key, double& value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  FieldData const* const stored = store.FindValue(field);
  if (stored && stored->HasValue() && stored->GetValueForm() == ValueForm::kDouble) {
    value = stored->GetDouble();
    return Result();
  }
  bool const isReadable = HoldsDoubles(field->GetValueForm()) || !stored || !stored->IsSet();
  // Unlike the reading of an int, which answers with an error, a missing double is only a warning.
  return isReadable && ReadOne(field, stored, value) ? Result() : kNotSetWarning(key.GetName());
}

Result GetValue(ClassData& store, FieldKey key, String& value) {
  FieldDescriptor* const field = FindFieldToRead(store, key, kAttributes | kContent);
  if (!field) return NoSuchField(store, key);
  FieldData const* const stored = store.FindValue(field);
  if (field->IsId()) {
    value = store.GetStoredId().ToString();
  } else if (!stored || !stored->IsSet()) {
    value = field->GetDefault();
  } else if (stored->GetValueForm() == ValueForm::kText) {
    value = stored->GetText().ToString();
  } else if (stored->GetValueForm() == ValueForm::kEnumeration && stored->GetEntry()) {
    // A word outside the enumeration has no entry and falls through to `AppendText`.
    value = *stored->GetEntry();
  } else if (key.MeansLoadFlag(field)) {
    // Must be decided before the branch for external fields, which would otherwise see a request
    // for the flag.
    value = stored->GetURIs()[0]->GetLoad() ? "true" : "false";
  } else if (field->GetType() == kExternalField && key.GetName() != u"location" &&
             field->GetName() != u"location") {
    return kUnsupported();  // callers can read only "load" and "location"
  } else {
    TextBuffer text;
    AppendText(store, *stored, text);
    value = String(text.data(), static_cast<int>(text.size()));
  }
  return Result();
}

Result GetValue(ClassData& store, FieldKey key, Array<int>& values) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  return ReadAll(key, field, store.FindValue(field), HoldsInts(field->GetValueForm()), values);
}

Result GetValue(ClassData& store, FieldKey key, Array<double>& values) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  return ReadAll(key, field, store.FindValue(field), HoldsDoubles(field->GetValueForm()), values);
}

bool ReadDoubles(ClassData const& store, FieldDescriptor* field, std::span<double> values) {
  FieldData const* const stored = store.FindValue(field);
  if (stored && stored->IsSet()) {
    // A value that is set but too short fails at once; the default isn't used to fill it up.
    // Nothing is written to `values` in that case.
    if (stored->GetNumbers().GetSize() < static_cast<int>(values.size())) return false;
    stored->GetNumbers().Read(values);
    return true;
  }
  NumberList<double> numbers;
  ParseDefault(field, numbers);
  if (numbers.size() < values.size()) return false;
  // Further numbers of the default are ignored. A field without a default gives an empty list and
  // fails at the check above.
  std::copy_n(numbers.begin(), values.size(), values.begin());
  return true;
}

Result GetValue(ClassData& store, FieldKey key, Transf& value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (!HoldsTransform(field)) return kWrongType(key.GetName());
  double columns[4][4], matrix[4][4];
  if (!ReadDoubles(store, field, {columns[0], kTransformSize})) return kNotSetWarning(key.GetName());
  for (int row = 0; row < 4; ++row) {
    // The numbers are stored column by column, while `Transf` takes rows. The stored number at
    // index 13 is `columns[3][1]` and lands in `matrix[1][3]`.
    for (int column = 0; column < 4; ++column) matrix[row][column] = columns[column][row];
  }
  value.FromMatrix4x4(matrix);
  return Result();
}

Result GetValue(ClassData& store, FieldKey key, Vector& value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (!HoldsVector(field)) return kWrongType(key.GetName());
  double xyz[3];
  if (!ReadDoubles(store, field, xyz)) return kNotSetWarning(key.GetName());
  value = Vector(xyz);
  return Result();
}

Result GetValues(ClassData& store, Map<String, String>& values) {
  values.RemoveAll();
  ClassDescriptorImpl* const objectClass = store.GetClass();
  if (!objectClass) return Result();
  Array<FieldInfo> fields;
  Result result = objectClass->GetDescriptor()->GetFields(fields, kAttributes | kContent, 1);
  if (result.HasError()) return kValuesNotRead(result.GetMessage());
  for (FieldInfo const& info : fields) {
    FieldDescriptor* const field = info.GetDescriptor();
    // A default counts as well, so the map also receives attributes that the object itself never
    // set.
    if (!HasField(store, field, kAttributes | kContent)) continue;
    String text;
    result.Merge(GetValue(store, field, text));
    // Warnings pile up in `result` and reading goes on. An error ends it, and the map then holds
    // only the fields before this one.
    if (result.HasError()) return kValueNotRead(field->GetName(), result.GetMessage());
    values.Add(field->GetName(), text);
  }
  return result;
}

// --- Writing ---

Result StoreValue(ClassData& store, FieldKey key, OwnValue& value, bool markChanged) {
  // The record follows the field inside `value`; the key serves only for the error message.
  FieldData* const record = store.GetOrAddValue(value.GetField());
  if (!record) {
    ClassDescriptorImpl* const objectClass = store.GetClass();
    return kNotCreated(key.GetName(), objectClass ? objectClass->GetName() : String::EmptyString());
  }
  // The former value is destroyed later: that can delete documents, whose destructors may use this object.
  std::swap<FieldData>(*record, value);
  // Nothing to clear in a load, which sets each attribute once, or if the field had a value already.
  bool const isFirst = markChanged && !value.HasValue();
  if (isFirst || record->GetField()->GetFormer()) ClearFormerValues(store, record->GetField());
  if (markChanged) store.MarkRootChanged();
  return Result();
}

namespace {

Result StoreDoubles(ClassData& store, FieldKey key, FieldDescriptor* field, std::span<double const> values) {
  // Checked before anything is built or stored, so a wrong count leaves the object unchanged.
  if (!Takes(field, values.size())) return kRefused(key.GetName());
  OwnValue made(field);
  SetNumbers(made, values);
  Result result = StoreValue(store, key, made);
  // Comes after the store because it fits the type to the numbers that the object now has.
  if (IsTransformContent(store, field)) FitTransformType(store);
  return result;
}

}  // namespace

Result SetValue(ClassData& store, FieldKey key, String const& value) {
  return SetText(store, key, value.View(), {.keepEmpty = KeepsEmptyAttributes()});
}

Result SetValue(ClassData& store, FieldKey key, int value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (field->IsId()) {
    // The number is converted to unsigned, so a negative one becomes a large id.
    store.SetId(StoredId::FromId(Id(static_cast<unsigned>(value))));
    return Result();
  }
  if (key.MeansLoadFlag(field)) {
    // Only the flag changes and the location beside it stays. As this goes past `StoreValue`, the
    // change has to be marked here.
    UseURI(store, field)->SetLoad(value > 0);
    store.MarkRootChanged();
    return Result();
  }
  // A list takes a single number too, so only a fixed length above 1 is refused.
  if (!HoldsInts(field->GetValueForm()) || field->GetLength() > 1) return kWrongType(key.GetName());
  OwnValue made(field);
  SetNumbers(made, std::span<int const>(&value, 1));
  return StoreValue(store, key, made);
}

Result SetValue(ClassData& store, FieldKey key, double value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (field->GetType() != kDoubleField || field->GetLength() != 1) return kWrongType(key.GetName());
  double standard;
  // Writing the default to a field without a record stores nothing. After a reset the record is
  // still there, so the same write does store it. `standard` is compared only if `ReadOne` has
  // filled it.
  bool const isDefault = !store.FindValue(field) && ReadOne(field, nullptr, standard) && standard == value;
  if (isDefault && !field->HasOtherDefault()) return Result();
  OwnValue made(field);
  SetNumbers(made, std::span<double const>(&value, 1));
  return StoreValue(store, key, made);
}

Result SetValue(ClassData& store, FieldKey key, Array<int> const& values) {
  // An empty array means a reset, which also keeps empty spans away from `SetNumbers`.
  if (values.GetSize() == 0) return ResetValue(store, key);
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (!HoldsInts(field->GetValueForm())) return kWrongType(key.GetName());
  if (!Takes(field, values.GetSize())) return kRefused(key.GetName());
  OwnValue made(field);
  SetNumbers(made, std::span<int const>(values.begin(), values.end()));
  return StoreValue(store, key, made);
}

Result SetValue(ClassData& store, FieldKey key, Array<double> const& values) {
  if (values.GetSize() == 0) return ResetValue(store, key);
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (HoldsDoubles(field->GetValueForm())) {
    // A copy, because `CompleteTransform` changes the list: a translation given as three numbers
    // has to become a full matrix before `StoreDoubles` checks the count.
    NumberList<double> numbers(values.begin(), values.end());
    Result const result = IsTransformContent(store, field) ? CompleteTransform(store, numbers) : Result();
    return result.Ok() ? StoreDoubles(store, key, field, numbers) : result;
  }
  return field->GetType() == kContentElementField ? kWrongType(key.GetName()) : kRefused(key.GetName());
}

Result SetValue(ClassData& store, FieldKey key, Transf const& value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (!HoldsTransform(field)) return kWrongType(key.GetName());
  double columns[4][4], matrix[4][4];
  value.ToMatrix4x4(matrix);
  for (int row = 0; row < 4; ++row) {
    // The reverse of the reading: rows of the matrix become the stored columns.
    for (int column = 0; column < 4; ++column) columns[column][row] = matrix[row][column];
  }
  return StoreDoubles(store, key, field, {columns[0], kTransformSize});
}

Result SetValue(ClassData& store, FieldKey key, Vector const& value) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  if (!HoldsVector(field)) return kWrongType(key.GetName());
  return StoreDoubles(store, key, field, std::initializer_list<double>{value.x(), value.y(), value.z()});
}

Result ResetValue(ClassData& store, FieldKey key) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  FieldData* const value = store.FindValue(field);
  // With nothing to clear, the document isn't marked as changed and no record is made.
  if (!value) return Result();
  // "load" may share its value with "location", which stays.
  ExternalRep* const shared = key.MeansLoadFlag(field) && value->IsSet() ? value->GetURIs()[0] : nullptr;
  if (shared) shared->SetLoad(false);
  // Turning the flag off may leave nothing in the shared value; only then is it cleared. Clearing
  // keeps the record, by which `HasValue` recognises a reset field.
  if (!shared || !shared->IsSet()) value->Clear();
  store.MarkRootChanged();
  return Result();
}

}  // namespace orvane_api
