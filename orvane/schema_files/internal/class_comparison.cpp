#include "orvane/schema_files/internal/class_comparison.h"

#include <algorithm>

#include "orvane/model/internal/classes/class_registry.h"

namespace orvane_api {
namespace {

/// What documents write between commas or blanks is the same list.
String NormaliseDefault(FieldDescriptor const& field) {
  String text = field.GetDefault();
  if (field.IsArray()) text.Replace(u',', u' ');
  return text;
}

bool AreEqualValues(FieldDescriptor const& a, FieldDescriptor const& b) {
  Array<String> const& values = a.GetAllowedValues();
  return values.GetSize() == b.GetAllowedValues().GetSize() &&
         std::all_of(values.begin(), values.end(),
                     [&](String const& value) { return b.FindAllowedValue(value.View()); });
}

bool HasSameKind(FieldDescriptor const& a, FieldDescriptor const& b) {
  return a.IsEnum() ? b.IsEnum() : a.GetType() == b.GetType();
}

bool HoldSameValues(FieldDescriptor const& a, FieldDescriptor const& b) {
  return HasSameKind(a, b) && a.GetValueForm() == b.GetValueForm() && a.GetLength() == b.GetLength();
}

/// Documents leave out a value that is the default.
bool HaveSameDefault(FieldDescriptor const& a, FieldDescriptor const& b) {
  return NormaliseDefault(a) == NormaliseDefault(b);
}

bool IsSameField(FieldDescriptor& a, FieldDescriptor& b) {
  return HasSameKind(a, b) && AreEqualValues(a, b) &&
         (a.IsEnum() || a.GetClassValue() == b.GetClassValue()) &&
         (a.IsReference() || a.GetLength() == b.GetLength()) && HaveSameDefault(a, b) &&
         a.GetRequired() == b.GetRequired();
}

/// XML Schema has no type for elements that hold other elements and, between them, a number.
bool IsBeyondSchemas(ClassDescriptorImpl& owner, FieldDescriptor const& field) {
  return field.IsContent() && std::ranges::any_of(owner.GetAllFields(), &FieldDescriptor::IsElement);
}

/// A save writes what is required, also into documents whose schemas know nothing of it.
void DemandLess(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
  for (FieldDescriptor* field : registered.GetOwnFields()) {
    if (!field->GetRequired()) continue;
    FieldDescriptor const* const other = FindOwnField(described, *field);
    if (other && other->GetRequired()) continue;
    registered.ChangeField(*field, [](FieldDescriptor& changed) {
      changed.SetRequired(false);
      return true;
    });
  }
}

constexpr char kTexts[] = "StringField";

/// Whether the one has real numbers, and the other whole ones, which these keep.
bool HoldsWholeNumbers(FieldDescriptor const& value, FieldDescriptor const& other) {
  return value.GetValueForm() == ValueForm::kDouble && other.GetValueForm() == ValueForm::kInt &&
         !other.IsLogical();
}

/// Elements whose class a schema describes take all that documents write there. So a child that another
/// document has as a text, or as an element of the library's own, is read as one of these from now on. Real
/// numbers hold whole ones, too. Otherwise texts hold what both have.
void HoldElements(ClassDescriptorImpl& owner, FieldDescriptor const& elements) {
  if (!elements.IsElement()) return;
  FieldDescriptor* const known = FindOwnField(owner, elements);
  FieldDescriptor const* const text = owner.FindExactField(elements.GetName().View(), kAttributes);
  ClassDescriptorImpl* const elementClass = ClassRegistry::Get().Find(elements.GetClassName());
  bool const isValue = elementClass && elementClass->HoldsValueAlone();
  if (known) {
    ClassDescriptorImpl* const knownClass = known->GetFieldClass();
    if (!knownClass || knownClass->IsGeneric() || knownClass == elementClass) return;
    String name = elements.GetClassName();
    if (isValue && knownClass->HoldsValueAlone()) {
      FieldDescriptor const& former = *knownClass->GetContentField();
      FieldDescriptor const& value = *elementClass->GetContentField();
      if (HoldsWholeNumbers(former, value)) return;
      if (!HoldsWholeNumbers(value, former)) name = kTexts;
    }
    owner.ChangeField(*known, [&](FieldDescriptor& changed) { return changed.SetClass(name, false); });
  } else if (text && text->GetOwner() == &owner) {
    // In front, where a load finds it first. Open documents keep the text.
    FieldDescriptor& added =
        owner.AddField(elements.GetName(), elements.GetType(), elements.GetNamespacePrefix(), false);
    added.SetOptions(elements);
    bool const isSame = isValue && elementClass->GetContentField()->GetValueForm() == text->GetValueForm();
    if (isValue && !isSame) added.SetClass(kTexts, false);
  }
}

/// Whether what the class has for children of that name keeps the values that another schema lets them have.
bool HoldsChildren(ClassDescriptorImpl& owner, FieldDescriptor& other) {
  bool const isText = other.GetType() == kContentElementField;
  if (!isText && !other.IsElement()) return true;
  FieldDescriptor* const elements = owner.FindExactField(other.GetName().View(), kElements);
  FieldDescriptor const* const text = owner.FindExactField(other.GetName().View(), kAttributes);
  if (!elements) return isText || !text || text->GetType() != kContentElementField;
  ClassDescriptorImpl* const known = elements->GetFieldClass();
  if (!known || !known->HoldsValueAlone() || known->GetName() == kTexts) return true;
  // Of documents that disagree, the field may have to change.
  auto const holds = [&](FieldDescriptor const& otherValue) {
    return !owner.IsFromDocument() && HoldsWholeNumbers(*known->GetContentField(), otherValue);
  };
  if (isText) return known->GetContentField()->GetValueForm() == other.GetValueForm() || holds(other);
  ClassDescriptorImpl* const otherClass = other.GetFieldClass();
  return known == otherClass ||
         (otherClass && otherClass->HoldsValueAlone() && holds(*otherClass->GetContentField()));
}

/// An element that comes once for one document may come several times for another, which has it in place of
/// others.
void HoldSeveral(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
  for (FieldDescriptor* field : registered.GetOwnFields()) {
    if (field->GetType() != kElementField || FindOwnField(described, *field)) continue;
    registered.ChangeField(*field, [](FieldDescriptor& changed) {
      changed.HoldAnything();
      return true;
    });
  }
}

template <class Compare>
bool HasAllFields(ClassDescriptorImpl& registered, ClassDescriptorImpl& described, Compare compare) {
  return std::ranges::all_of(registered.GetOwnFields(), [&](FieldDescriptor* field) {
    FieldDescriptor* const other = FindOwnField(described, *field);
    if (!other) return field->IsLegacy() || IsBeyondSchemas(registered, *field);
    return compare(*field, *other);
  });
}

}  // namespace

FieldDescriptor* FindOwnField(ClassDescriptorImpl& owner, FieldDescriptor const& like) {
  FieldMask const group = like.IsElement() ? kElements : like.IsContent() ? kContent : kAttributes;
  FieldDescriptor* const found = owner.FindExactField(like.GetName().View(), group);
  return found && found->GetOwner() == &owner ? found : nullptr;
}

bool IsSameClass(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
  return registered.GetBaseClass() == described.GetBaseClass() &&
         registered.GetEquivalenceClass() == described.GetEquivalenceClass() &&
         HasAllFields(registered, described, IsSameField) && HasAllFields(described, registered, IsSameField);
}

bool AgreeOnValues(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
  return std::ranges::all_of(described.GetOwnFields(), [&](FieldDescriptor* field) {
    FieldDescriptor* const known = FindOwnField(registered, *field);
    bool const isSame = !known || (HoldSameValues(*known, *field) && HaveSameDefault(*known, *field));
    return isSame && HoldsChildren(registered, *field);
  });
}

void NoteOtherDefaults(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
  for (FieldDescriptor* field : described.GetOwnFields()) {
    FieldDescriptor* const known = FindOwnField(registered, *field);
    if (known && known->HasDefault() && !HaveSameDefault(*known, *field)) known->SetOtherDefault();
  }
}

void Reconcile(ClassDescriptorImpl& registered, ClassDescriptorImpl& described, bool isOfProgram) {
  String const& replaced = described.GetEquivalenceClassName();
  if (!replaced.IsEmpty() && replaced != registered.GetEquivalenceClassName())
    registered.SetEquivalenceClass(replaced);  // its elements follow, and stand there
  DemandLess(registered, described);
  DemandLess(described, registered);
  HoldSeveral(registered, described);
  for (FieldDescriptor* field : registered.GetOwnFields()) HoldElements(described, *field);
  for (FieldDescriptor* field : described.GetOwnFields()) {
    HoldElements(registered, *field);
    FieldDescriptor* const known = FindOwnField(registered, *field);
    if (!known) continue;
    bool const hasSameValues = HoldSameValues(*known, *field);
    bool const hasSameDefault = HaveSameDefault(*known, *field);
    if (hasSameValues && hasSameDefault) continue;
    FieldDescriptor const* real = HoldsWholeNumbers(*known, *field)   ? known
                                  : HoldsWholeNumbers(*field, *known) ? field
                                                                      : nullptr;
    if (isOfProgram) real = nullptr;  // the next document may have a text
    auto const agree = [&](FieldDescriptor& changed) {
      if (real) {
        changed.SetOptions(*real);
      } else if (!hasSameValues) {
        changed.HoldAnything();
      }
      if (!hasSameDefault) changed.SetDefault(String());
      return true;
    };
    registered.ChangeField(*known, agree);
    described.ChangeField(*field, agree);
  }
}

bool KeepsFields(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
  return HasAllFields(registered, described, [](FieldDescriptor const& a, FieldDescriptor const& b) {
    return HasSameKind(a, b) && a.GetValueForm() == b.GetValueForm();
  });
}

}  // namespace orvane_api
