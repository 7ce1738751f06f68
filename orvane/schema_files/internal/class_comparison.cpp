#include "orvane/schema_files/internal/class_comparison.h"

#include <algorithm>

#include "orvane/model/internal/classes/class_registry.h"

namespace orvane_api {
namespace {

/// Documents separate the values of a list by commas or by blanks: both mean the same.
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

/// Documents leave out values that equal the default, so a different default means different values.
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

/// Makes fields optional that the other schema doesn't require, as a save writes all required ones.
void RelaxRequirements(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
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

/// Whether `value` has real numbers and `other` whole ones, which real numbers can hold, too.
bool HoldsWholeNumbers(FieldDescriptor const& value, FieldDescriptor const& other) {
  return value.GetValueForm() == ValueForm::kDouble && other.GetValueForm() == ValueForm::kInt &&
         !other.IsLogical();
}

/// Whether children of a class with a value can hold what `text`, a field for the text of a child, holds.
bool HoldsTextsOf(ClassDescriptorImpl& valueClass, FieldDescriptor const& text) {
  FieldDescriptor const& value = *valueClass.GetContentField();
  return value.GetValueForm() == text.GetValueForm() && !value.IsLogical();  // 7 would become true
}

/// An element whose class a schema describes can hold all that documents write there. So it also reads
/// children that another document has as texts, or as elements of the library's own classes. Real numbers
/// hold whole ones, too. Any other two kinds of values become texts.
void AllowElements(ClassDescriptorImpl& owner, FieldDescriptor const& elements) {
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
    // In front of the text, so that a load finds it first. Open documents keep the text.
    FieldDescriptor& added =
        owner.AddField(elements.GetName(), elements.GetType(), elements.GetNamespacePrefix(), false);
    added.SetOptions(elements);
    if (isValue && !HoldsTextsOf(*elementClass, *text)) added.SetClass(kTexts, false);
  }
}

/// Whether the class can hold the values that another schema allows for children of the same name.
bool HoldsChildren(ClassDescriptorImpl& owner, FieldDescriptor& other) {
  bool const isText = other.GetType() == kContentElementField;
  if (!isText && !other.IsElement()) return true;
  FieldDescriptor* const elements = owner.FindExactField(other.GetName().View(), kElements);
  FieldDescriptor const* const text = owner.FindExactField(other.GetName().View(), kAttributes);
  if (!elements) return isText || !text || text->GetType() != kContentElementField;
  ClassDescriptorImpl* const known = elements->GetFieldClass();
  if (!known || !known->HoldsValueAlone() || known->GetName() == kTexts) return true;
  // The field of a class that came with a document may still become a text.
  auto const holds = [&](FieldDescriptor const& otherValue) {
    return !owner.IsFromDocument() && HoldsWholeNumbers(*known->GetContentField(), otherValue);
  };
  if (isText) return HoldsTextsOf(*known, other) || holds(other);
  ClassDescriptorImpl* const otherClass = other.GetFieldClass();
  return known == otherClass ||
         (otherClass && otherClass->HoldsValueAlone() && holds(*otherClass->GetContentField()));
}

/// An element that occurs once in one schema may occur several times in another, where it replaces other
/// elements.
void AllowSeveral(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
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

void Reconcile(ClassDescriptorImpl& registered, ClassDescriptorImpl& described) {
  String const& replaced = described.GetEquivalenceClassName();
  if (!replaced.IsEmpty() && replaced != registered.GetEquivalenceClassName())
    registered.SetEquivalenceClass(replaced);  // documents now have its elements in place of those
  RelaxRequirements(registered, described);
  RelaxRequirements(described, registered);
  AllowSeveral(registered, described);
  for (FieldDescriptor* field : registered.GetOwnFields()) AllowElements(described, *field);
  for (FieldDescriptor* field : described.GetOwnFields()) {
    AllowElements(registered, *field);
    FieldDescriptor* const known = FindOwnField(registered, *field);
    if (!known) continue;
    bool const hasSameValues = HoldSameValues(*known, *field);
    bool const hasSameDefault = HaveSameDefault(*known, *field);
    if (hasSameValues && hasSameDefault) continue;
    FieldDescriptor const* const real = HoldsWholeNumbers(*known, *field)   ? known
                                        : HoldsWholeNumbers(*field, *known) ? field
                                                                            : nullptr;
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
