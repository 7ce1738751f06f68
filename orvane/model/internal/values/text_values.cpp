/*
 * Converts between the texts of attributes or contents and the stored values. `SetText` deals with
 * ids, empty texts and implied defaults, then converts the text into a temporary value and stores
 * that only if the conversion had no error, so a refused text leaves the former value in place.
 * Single references by URI are the exception: they are edited where they are stored. `AppendText`
 * goes the other way. The numbers of a transform are read and written by its "type", so that has
 * to be set before the content's text is converted.
 */
#include "orvane/model/internal/values/text_values.h"

#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/encoding/transform_text.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/value_errors.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

/// Whether an empty text can be a value of the field, instead of removing the value.
bool CanBeEmpty(FieldDescriptor const* field) {
  // For the other types an empty text removes the value even with `keepEmpty`, as there is no
  // number or word to store.
  switch (field->GetType()) {
    case kStringField:
    case kIdRefField:
    case kIdRefsField:
    case kUriField:
    case kUrisField:
      return true;
    default:
      return false;
  }
}

// A list takes as many numbers as the text has, so it starts empty. Otherwise the field fixes the
// count, and the buffer gets its size before parsing.
void ConvertDoubles(std::u16string_view text, FieldData& made) {
  FieldDescriptor const* field = made.GetField();
  if (made.GetValueForm() == ValueForm::kDouble) {
    double value;
    ParseNumbers(text, {&value, 1});
    return made.SetDouble(value);
  }
  NumberList<double> numbers;
  if (field->IsList()) {
    ParseNumberList(text, numbers);
  } else {
    numbers.resize(field->GetLength());
    ParseNumbers(text, numbers);
  }
  made.SetNumbers(StoredNumbers::From(std::span<double const>(numbers)));
}

// Handles a word that the field doesn't list. The text is stored before the check, so the value is
// kept and the caller gets just a warning. A field without any allowed values accepts every word
// silently.
Result ConvertWord(std::u16string_view text, StoredText stored, FieldData& made) {
  FieldDescriptor const* field = made.GetField();
  made.SetText(stored);
  if (field->GetAllowedValues().GetSize() == 0) return Result();
  String const& enumeration = field->GetClassName();  // one of a schema file has no name
  return kUnknownWord(String(text), enumeration.IsEmpty() ? field->GetName() : enumeration);
}

// Goes through the text twice, to reserve the memory once: "a b c" is counted as 3, then appended
// item by item. A blank text gives an empty list.
template <class Item, class Make>
StoredList<Item> MakeList(std::u16string_view text, Make make) {
  std::size_t count = 0;
  ForEachToken(text, kWhiteSpace, [&](std::u16string_view) { ++count; });
  StoredList<Item> list;
  list.Reserve(count);
  ForEachToken(text, kWhiteSpace, [&](std::u16string_view token) { list.Append(make(token)); });
  return list;
}

ExternalRep* ParseURI(std::u16string_view text) {
  auto* uri = New<ExternalRep>();
  uri->SetString(text, true);
  return uri;
}

// The argument of `append` is a dummy whose type selects the number type. Every form but `kInts`
// is read as doubles, so call this for `kInts` and `kDoubles` only.
void AppendNumbersOf(FieldData const& value, TextBuffer& out) {
  auto append = [&]<class Number>(Number) {
    NumberList<Number> const numbers = value.GetNumbers().GetAll<Number>();
    AppendNumbers(std::span<Number const>(numbers), out);
  };
  value.GetValueForm() == ValueForm::kInts ? append(int()) : append(double());
}

template <class Items, class Append>
void AppendAll(Items const& items, TextBuffer& out, Append append) {
  // A flag is needed because `out` may already hold other text, so its being empty can't tell
  // which item is the first.
  bool isFirst = true;
  for (auto const& item : items) {
    if (!isFirst) out.push_back(' ');
    isFirst = false;
    append(item);
  }
}

}  // namespace

// --- Transforms ---

namespace {

/// The form that the "type" of a transform names; null for an unknown type.
TransformForm const* GetTransformForm(ClassData& store) {
  for (FieldData const& value : store.GetValues()) {
    bool const isText =
        value.GetValueForm() == ValueForm::kEnumeration || value.GetValueForm() == ValueForm::kText;
    if (!isText || !value.HasValue() || value.GetField()->GetName() != u"type") continue;
    // A listed word is held as an entry and an unlisted one as text, so both have to be looked at.
    // An unlisted "type" then leads to a null form if `FindTransformForm` doesn't know it.
    String const* const entry = value.GetEntry();
    return FindTransformForm(entry ? entry->View() : value.GetText().ToString().View());
  }
  return FindTransformForm({});
}

// Expands the few numbers of the "type" to a full matrix. On failure `made` stays without a value.
Result ConvertTransform(ClassData& store, std::u16string_view text, FieldData& made) {
  TransformForm const* const form = GetTransformForm(store);
  if (!form) return kUnknownTransform();
  double values[kTransformSize];
  if (!ParseTransform(text, *form, values)) return kZeroScale();
  made.SetNumbers(StoredNumbers::From(std::span<double const>(values)));
  return Result();
}

}  // namespace

bool IsTransformContent(ClassData& store, FieldDescriptor const* field) {
  // Other classes can have matrix fields too; their numbers are converted as plain doubles.
  return field->GetType() == kMatrixField && field->GetValueForm() == ValueForm::kDoubles &&
         store.GetClass()->IsTransform();
}

Result CompleteTransform(ClassData& store, NumberList<double>& numbers) {
  TransformForm const* const form = GetTransformForm(store);
  // A count that doesn't fit the "type" is no error here; the numbers are left as they are. With a
  // form of three places, three numbers grow to sixteen, but four stay four.
  if (!form || numbers.size() == kTransformSize || numbers.size() != form->places.size()) return Result();
  double values[kTransformSize];
  if (!PlaceNumbers(numbers, *form, values)) return kZeroScale();
  numbers.assign(std::begin(values), std::end(values));
  return Result();
}

// Unlike `SetText`, this parses an empty text like any other instead of removing the value.
Result SetTransformContent(ClassData& store, std::u16string_view text) {
  ClassDescriptorImpl* const objectClass = store.GetClass();
  FieldDescriptor* const field = objectClass ? objectClass->GetContentField() : nullptr;
  if (!field || field->GetType() != kMatrixField || field->GetValueForm() != ValueForm::kDoubles) {
    return kNoTransformContent();
  }
  OwnValue made(field);
  Result result = ConvertTransform(store, text, made);
  if (result.Ok()) result.Merge(StoreValue(store, field, made));
  return result;
}

void FitTransformType(ClassData& store) {
  if (store.GetValues().size() < 2) return;  // the content alone: most transforms have no type
  FieldDescriptor* const field = store.GetClass()->GetContentField();
  FieldData const* const content = field ? store.FindValue(field) : nullptr;
  if (!content || !content->HasValue() || !IsTransformContent(store, field)) return;
  TransformForm const* const form = GetTransformForm(store);
  double values[kTransformSize];
  // The order matters: `values` is filled by `ReadDoubles` before `CanExpress` looks at it. An
  // unknown "type" or unreadable numbers also end in "general".
  if (form && ReadDoubles(store, field, values) && CanExpress(*form, values)) return;
  SetText(store, String(u"type"), u"general", {.markChanged = false});
}

// --- Writing ---

namespace {

// Unlike doubles, integers report a failed parse. The error quotes the whole text, not the number
// at fault, and `made` is left without a value.
Result ConvertInts(std::u16string_view text, FieldData& made) {
  FieldDescriptor const* field = made.GetField();
  if (made.GetValueForm() == ValueForm::kInt) {
    int value;
    if (!ParseNumbers(text, {&value, 1})) return kOverflow(String(text));
    made.SetInt(value);
    return Result();
  }
  NumberList<int> numbers(field->IsList() ? 0 : field->GetLength());
  if (!(field->IsList() ? ParseNumberList(text, numbers) : ParseNumbers(text, numbers)))
    return kOverflow(String(text));
  made.SetNumbers(StoredNumbers::From(std::span<int const>(numbers)));
  return Result();
}

void ConvertLogicals(ClassData& store, std::u16string_view text, FieldData& made) {
  FieldDescriptor const* field = made.GetField();
  if (field->IsList()) {
    // The first call has no room for results and serves to count the words; the second one fills
    // the list.
    NumberList<int> values(ParseLogicals(text, {}));
    ParseLogicals(text, values);
    return made.SetNumbers(StoredNumbers::From(std::span<int const>(values)));
  }
  // If the text has too few words, the other places keep their former values, or the default.
  NumberList<int> values(field->GetLength());
  // With the former values true, true, false, the text "false" gives false, true, false. This is
  // why the object is needed here, and not just the text.
  FieldData const* const former = store.FindValue(field);
  if (!former || !former->HasValue()) {
    ForEachToken(field->GetDefault().View(), kBlankOrComma, [&, i = 0u](std::u16string_view word) mutable {
      // Words of the default beyond the field's length are dropped.
      if (i < values.size()) values[i++] = ParseLogicalDefault(word);
    });
  } else if (made.GetValueForm() == ValueForm::kInt) {
    values[0] = former->GetInt();
  } else {
    former->GetNumbers().Read(values);
  }
  ParseLogicals(text, values);
  if (made.GetValueForm() == ValueForm::kInt) return made.SetInt(values[0]);
  made.SetNumbers(StoredNumbers::From(std::span<int const>(values)));
}

/// Sets the value of `made`, which has none yet, from a text.
Result ConvertText(ClassData& store, std::u16string_view text, RecentTexts* recent, FieldData& made) {
  FieldDescriptor const* field = made.GetField();
  // Made on demand, as only plain texts and unlisted words need it. With `recent`, equal texts
  // share one copy.
  auto const makeText = [&] { return recent ? recent->Get(text) : StoredText::FromUTF16(text); };
  switch (made.GetValueForm()) {
    case ValueForm::kInt:
    case ValueForm::kInts:
      if (!field->IsLogical()) return ConvertInts(text, made);
      ConvertLogicals(store, text, made);
      break;
    case ValueForm::kDouble:
    case ValueForm::kDoubles:
      if (IsTransformContent(store, field)) return ConvertTransform(store, text, made);
      ConvertDoubles(text, made);
      break;
    case ValueForm::kText:
      made.SetText(makeText());
      break;
    case ValueForm::kEnumeration: {
      String const* const entry = field->FindAllowedValue(text);
      // Stores the word as text and warns; a listed word is stored as a pointer to the field's own
      // entry instead.
      if (!entry) return ConvertWord(text, makeText(), made);
      made.SetEntry(entry);
      break;
    }
    case ValueForm::kIdRef:
      made.SetId(StoredId::FromUTF16(text));
      break;
    case ValueForm::kIdRefs:
      made.SetIds(MakeList<StoredId>(text, StoredId::FromUTF16));
      break;
    case ValueForm::kUri:
      made.SetURI(ParseURI(text));
      break;
    case ValueForm::kUris:
      made.SetURIs(MakeList<ExternalRep*>(text, ParseURI));
      break;
    case ValueForm::kNone:
    case ValueForm::kElement:
    case ValueForm::kElements:
      return field->GetType() == kContentElementField ? kWrongContentClass(field->GetClassName())
                                                      : kNoTextForm();
  }
  return Result();
}

// Changes the stored reference in place, creating it if needed, so that setting the location and
// setting the load flag don't discard each other.
void SetURIText(ClassData& store, FieldKey key, FieldDescriptor* field, std::u16string_view text) {
  ExternalRep* const uri = UseURI(store, field);
  // Every text but "true" and "1" turns loading off, "TRUE" included.
  if (key.MeansLoadFlag(field)) return uri->SetLoad(text == u"true" || text == u"1");
  // An escaped "#" is part of a file name, so such a text isn't an id either.
  bool const hasHash = text.find(u'#') != text.npos || text.find(u"%23") != text.npos;
  // In a "partRef", "id5" becomes "#id5", while "#id5" and "other#id5" stay as they are. Elsewhere
  // "id5" is stored unchanged.
  if (hasHash || !IsPartReference(store, field)) return uri->SetString(text, false);
  String fragment(u"#");
  fragment += String(text);
  uri->SetString(fragment, false);
}

Result StoreText(ClassData& store, FieldKey key, FieldDescriptor* field, std::u16string_view text,
                 TextOptions const& options) {
  bool const isFormat = field->GetName() == u"format";
  Result result;
  if (field->GetValueForm() == ValueForm::kUri) {
    SetURIText(store, key, field, text);
    // `StoreValue` isn't called on this path, so the change has to be marked here.
    if (options.markChanged) store.MarkRootChanged();
  } else {
    OwnValue made(field);
    result = ConvertText(store, text, options.recent, made);
    // Returning before `StoreValue` keeps the former value. A warning doesn't stop the store.
    if (result.HasError()) return result;
    if (isFormat && text == ExternalRep::kFormerFormat) {  // `result` stays that of the original text
      text = ExternalRep::kNativeFormat;
      ConvertText(store, text, options.recent, made);
    }
    result.Merge(StoreValue(store, key, made, options.markChanged));
  }
  ExternalRep* const external = isFormat ? GetExternalReference(store) : nullptr;
  // By now `text` may have been replaced, so the reference gets the same word as the attribute.
  if (external) external->SetFormat(String(text));
  return result;
}

}  // namespace

Result SetText(ClassData& store, FieldKey key, std::u16string_view text, TextOptions const& options) {
  FieldDescriptor* const field = FindField(store, key);
  if (!field) return NoSuchField(store, key);
  // An id is kept by the object itself, so the rules for empty and implied texts below don't apply
  // to it.
  if (field->IsId()) {
    store.SetId(StoredId::FromUTF16(text));
    return Result();
  }
  bool const keepsEmpty = options.keepEmpty && CanBeEmpty(field);
  if (text.empty() && !keepsEmpty) return ResetValue(store, key);
  // With the default "1" and no value, setting "1" stores nothing. If "0" is stored, "1" must be
  // written, or "0" would remain.
  if (!keepsEmpty && field->IsImplied(text) && !store.FindValue(field)) return Result();

  Result result = options.isChecked ? Result() : ValidateXMLText(text);
  if (result.Ok()) result = StoreText(store, key, field, text, options);
  // Adds the attribute's name, which conversion errors such as `kOverflow` lack.
  if (result.HasError()) result.Merge(kRefused(key.GetName()));
  return result;
}

// --- Reading ---

void AppendText(ClassData& store, FieldData const& value, TextBuffer& out) {
  if (!value.HasValue()) return;
  FieldDescriptor const* field = value.GetField();
  switch (value.GetValueForm()) {
    case ValueForm::kInt:
      if (!field->IsLogical()) return AppendNumber(value.GetInt(), out);
      return AppendLogicals(std::initializer_list<int>{value.GetInt()}, out);
    case ValueForm::kInts:
      if (!field->IsLogical()) return AppendNumbersOf(value, out);
      return AppendLogicals(value.GetNumbers().GetAll<int>(), out);
    case ValueForm::kDouble:
      return AppendNumber(value.GetDouble(), out);
    case ValueForm::kDoubles: {
      TransformForm const* form = IsTransformContent(store, field) ? GetTransformForm(store) : nullptr;
      // The form is null for plain numbers and for an unknown "type"; all numbers are then
      // written, so none get lost.
      if (!form) return AppendNumbersOf(value, out);
      return AppendTransform(value.GetNumbers().GetAll<double>(), *form, out);
    }
    case ValueForm::kText:
      out.append(value.GetText().GetUTF8());
      return;
    case ValueForm::kEnumeration:
      // A word outside the allowed values has no entry and is written from its text, just as it
      // was read.
      if (String const* entry = value.GetEntry()) return AppendUTF16(entry->View(), out);
      out.append(value.GetText().GetUTF8());
      return;
    case ValueForm::kIdRef:
    case ValueForm::kIdRefs:
      return AppendAll(value.GetIds(), out, [&](StoredId id) { id.AppendTo(out); });
    case ValueForm::kUri:
    case ValueForm::kUris:
      return AppendAll(value.GetURIs(), out,
                       [&](ExternalRep* uri) { uri->AppendText(store.GetObject(), out); });
    case ValueForm::kNone:
    case ValueForm::kElement:
    case ValueForm::kElements:
      return;
  }
}

}  // namespace orvane_api
