/*
 * Compares the stored values of two paired elements and lists what an operation has to set, add or
 * remove. Find runs through the values of the modified element and then through those that only
 * the master has, and sends each to the comparison for its kind: external reference, reference or
 * plain value. Plain values go through cheap checks before their texts are compared. Content is
 * held back until the attributes are done, and the list is reused by the next call.
 */
#include "orvane/delta/internal/changes.h"

#include <algorithm>
#include <limits>

#include "orvane/documents/internal/locators.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/text_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

/// A quick check whether two values are equal. If it returns false, their texts can still be equal.
bool IsIdentical(FieldData const* a, FieldData const* b) {
  // A missing value and an unset one count as the same. If only one side is set, the values
  // differ.
  if (!a || !b || !a->IsSet() || !b->IsSet()) return (!a || !a->IsSet()) && (!b || !b->IsSet());
  switch (a->GetValueForm()) {
    case ValueForm::kInt:
      return a->GetInt() == b->GetInt();
    case ValueForm::kText:
      return a->GetText().GetUTF8() == b->GetText().GetUTF8();
    case ValueForm::kEnumeration:
      // Two null entries don't count as equal here, so their texts decide.
      return a->GetEntry() && a->GetEntry() == b->GetEntry();
    case ValueForm::kDouble:
      return a->GetDouble() == b->GetDouble();
    case ValueForm::kDoubles:
      return a->GetNumbers().GetAll<double>() == b->GetNumbers().GetAll<double>();
    default:
      return false;
  }
}

/// Whether both have the same numbers, also where one has them by default.
bool HaveSameNumbers(ClassData& a, ClassData& b, FieldDescriptor* field) {
  if (field->GetValueForm() == ValueForm::kDouble) {
    // NaN isn't equal even to itself. If neither call writes a number, the result is false and the
    // texts are compared.
    double ofA = std::numeric_limits<double>::quiet_NaN(), ofB = ofA;  // an unset value equals no other
    GetValue(a, field, ofA);
    GetValue(b, field, ofB);
    return ofA == ofB;
  }
  if (field->GetValueForm() != ValueForm::kDoubles) return false;
  Array<double> ofA, ofB;
  GetValue(a, field, ofA);
  GetValue(b, field, ofB);
  return ofA.GetSize() > 0 && std::ranges::equal(ofA, ofB);
}

String GetText(ClassData& store, FieldDescriptor* field) {
  String text;
  GetValue(store, field, text);
  return text;
}

}  // namespace

VectorOf<Change> const& ChangeFinder::Find(Object* master, Object* modified) {
  changes_.clear();
  ObjectAccessGuard before(master), after(modified);
  FieldDescriptor* content = nullptr;
  auto const compare = [&](FieldDescriptor* field, FieldData const* was, FieldData const* is) {
    if (field->IsElement()) return;
    if (field->GetType() == kExternalField) return AddExternal(master, was, is);
    if (field->IsReference()) return AddReferences(field, was, is);
    if (IsIdentical(was, is)) return;
    if (HaveSameNumbers(*before, *after, field)) return;
    if (field->IsContent()) {
      content = field;
    } else {
      Add(field->GetName(), GetText(*before, field), GetText(*after, field));
    }
  };
  // Both lists usually have the same fields in the same places, so the same position is tried
  // before a search. With a, c in the master and a, b, c in the modified element, a is found in
  // place, while b and c are searched for.
  std::span<FieldData const> const known = before->GetValues();
  std::size_t next = 0;
  for (FieldData const& value : after->GetValues()) {
    FieldDescriptor* const field = value.GetField();
    bool const isInPlace = next < known.size() && known[next].GetField() == field;
    compare(field, isInPlace ? &known[next] : before->FindValue(field), &value);
    ++next;
  }
  for (FieldData const& value : known) {
    if (!after->FindValue(value.GetField())) compare(value.GetField(), &value, nullptr);
  }

  // Attributes can tell how to read the content. So it is set last, also if only attributes have changed.
  if (!content && !changes_.empty()) content = after->GetClass()->GetContentField();
  if (!content) return changes_;
  String const text = GetText(*after, content);
  // Transform content is written again after a change of attributes even if its text is the same,
  // because the attributes affect how it is read. Add would drop equal texts.
  if (!changes_.empty() && IsTransformContent(*after, content) && !text.IsEmpty()) {
    changes_.push_back({String(), text, Change::kReplaced});
  } else {
    Add(String(), GetText(*before, content), text);
  }
  return changes_;
}

void ChangeFinder::Add(String const& name, String const& before, String const& after) {
  if (before == after) return;
  // An empty text counts as no value: "" to "5" is added, "5" to "" is removed, and "5" to "7" is
  // replaced.
  Change::Kind const kind = before.IsEmpty()  ? Change::kAdded
                            : after.IsEmpty() ? Change::kRemoved
                                              : Change::kReplaced;
  changes_.push_back({name, after, kind});
}

/// A reference to an external document has two attributes, "location" and "load".
void ChangeFinder::AddExternal(Object const* owner, FieldData const* master, FieldData const* modified) {
  auto const getURI = [](FieldData const* value) {
    return value && value->IsSet() ? value->GetURIs()[0] : nullptr;
  };
  auto const getLoad = [](ExternalRep const* uri) { return uri && uri->GetLoad(); };
  ExternalRep const* const was = getURI(master);
  ExternalRep const* const is = getURI(modified);
  // If both lead to the same document, the former location is used for both sides, and Add finds
  // no change even where the texts differ.
  bool const isSame = was && is && standIns_.IsSame(was, is);
  String const former = was ? EscapeLocator(was->GetString(owner)) : String();
  String const location = isSame ? former : is ? standIns_.GetLocation(is) : String();
  Add("location", former, location);

  // When a location written as text is removed, "load" counts as gone with it. So going from a
  // loaded reference to none gives false on both sides below, and no second change is written.
  bool const goesWithLocation = was && was->HasText() && location.IsEmpty();
  bool const isLoaded = getLoad(is);
  if (isLoaded == (getLoad(was) && !goesWithLocation)) return;
  changes_.push_back({"load", isLoaded ? "true" : "", isLoaded ? Change::kReplaced : Change::kRemoved});
}

void ChangeFinder::AddReferences(FieldDescriptor* field, FieldData const* master, FieldData const* modified) {
  if (standIns_.LeadToSame(master, modified)) return;
  bool const was = master && master->IsSet();
  bool const is = modified && modified->IsSet();
  // If the modified references only extend those of the master, just the additional ones are
  // written. Otherwise the whole text replaces the old one, or the value is removed.
  String const addition = standIns_.GetAddition(master, modified);
  if (!addition.IsEmpty()) return changes_.push_back({field->GetName(), addition, Change::kAdded});
  Change::Kind const kind = !was ? Change::kAdded : is ? Change::kReplaced : Change::kRemoved;
  changes_.push_back({field->GetName(), standIns_.GetText(modified), kind});
}

}  // namespace orvane_api
