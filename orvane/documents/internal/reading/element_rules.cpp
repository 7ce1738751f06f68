/*
 * Decides for each element whether the reader makes an object, keeps a text, a schema or a part of
 * a bound, or skips it. FindForRoot starts a document; Find serves the elements below and
 * remembers rules by parent class, namespace and name until classes change. For a new combination,
 * Make tries special elements first, then the parent's fields by name and by equivalence, and last
 * the ways for generic parents and unknown elements. Where no class fits, MakeClass may make one
 * at run time, within a limit for each document.
 */
#include "orvane/documents/internal/reading/element_rules.h"

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/text_hash.h"
#include "orvane/core/string_constant.h"
#include "orvane/documents/internal/reading/run_time_classes.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/object.h"

namespace orvane_api {
namespace {

struct DocumentElement {
  char16_t const* element;
  char16_t const* objectClass;
};
constexpr DocumentElement kDocumentElements[] = {{u"ORVANE", u"Document"},
                                                 {u"qZV", u"Document"},
                                                 {u"ORVANERequest", u"RequestDocument"},
                                                 {u"qZVRequest", u"RequestDocument"}};

// A name that is not in the table is taken as the class name itself.
std::u16string_view GetRootClassName(std::u16string_view element) {
  for (DocumentElement const& document : kDocumentElements) {
    if (element == document.element) return document.objectClass;
  }
  return element;
}

// Callers pass Error when no class could be found or made, and Unset when the parent has no field
// for unknown elements.
ElementRule Skip(ErrorSeverity complaint = ErrorSeverity::Warning) {
  ElementRule rule;
  rule.complaint = complaint;
  return rule;
}

bool IsKnown(ElementRules::Element const& element) { return element.space && element.space->IsKnown(); }

ElementName ChooseName(ClassDescriptorImpl& objectClass, FieldDescriptor* field,
                       std::u16string_view element) {
  // The root has no field and so always gets the class's output name. The order matters below: a
  // match with the class goes before one with the field, and "Part" falls back to the class even
  // if its field has an output name.
  if (!field || objectClass.GetOutputName().View() == element) return ElementName::kOutputNameOfClass;
  if (field->GetName().View() == element) return ElementName::kNameOfField;
  bool isNamedByField = !field->GetOutputName().IsEmpty() && element != u"Part";
  return isNamedByField ? ElementName::kUnset : ElementName::kOutputNameOfClass;
}

bool IsSchema(ElementRules::Element const& element) {
  return element.name == u"schema" && element.space &&
         element.space->space.GetURI() == u"http://www.w3.org/2001/XMLSchema";
}

ElementRule MakeObject(ClassDescriptorImpl& objectClass, FieldDescriptor* field,
                       std::u16string_view element) {
  ElementRule rule;
  rule.action = ElementRule::kMakeObject;
  rule.objectClass = &objectClass;
  rule.field = field;
  rule.elementName = ChooseName(objectClass, field, element);
  // Document classes get no id here, even if they are generic.
  rule.mayHaveId = (objectClass.IsIdObject() || objectClass.IsGeneric()) && !objectClass.IsDocumentBase();
  rule.namesSchema = objectClass.HoldsSchemas();
  rule.content = objectClass.GetContentField();
  for (FieldDescriptor* each : objectClass.GetAllFields()) {
    if (each->GetRequired() && !each->IsElement()) rule.required.push_back(each);
  }
  return rule;
}

ElementRule MakeForBound(ClassDescriptorImpl& parentClass, BoundForm const& form) {
  ClassDescriptorImpl* bound = ClassRegistry::Get().Find("Bound");
  FieldDescriptor* field = parentClass.FindField(u"Bound", kElements);
  if (!bound || !field) return Skip();
  // The rule is made under the present name "Bound" instead of the older one in the document, so
  // that ChooseName compares the right name.
  ElementRule rule = MakeObject(*bound, field, u"Bound");
  rule.action = ElementRule::kMakeBound;
  rule.bound = &form;
  return rule;
}

ElementRule KeepBoundPart(BoundPart const& part) {
  ElementRule rule;
  rule.action = ElementRule::kKeepBound;
  rule.boundPart = &part;
  return rule;
}

/// Whether a document's schema declares the elements of a field as texts. The field then holds a single
/// value, or several objects of one of the library's own classes.
bool HoldsTextsOfDocument(FieldDescriptor& field) {
  // Fields of the library's own classes never count as texts here, whatever their type.
  if (!field.GetOwner()->IsFromDocument()) return false;
  ClassDescriptorImpl const* const fieldClass = field.GetFieldClass();
  return field.GetType() == kContentElementField || (fieldClass && !fieldClass->IsGeneric());
}

/// A field that takes any element; of several, that of the most distant base class.
FieldDescriptor* FindFieldForAny(ClassDescriptorImpl& parentClass) {
  FieldDescriptor* found = nullptr;
  // Goes on after a match, because the last one found is that of the most distant base.
  for (FieldDescriptor* field : parentClass.GetAllFields()) {
    if (field->GetName().IsEmpty()) found = field;
  }
  return found;
}

}  // namespace

// Follows the equivalence classes of the element's class and takes the first field whose class is
// among them. If A leads to B and B to C, a field of class C takes an element of class A. A field
// of class A itself is not found this way unless the chain leads back to A.
FieldDescriptor* FindFieldByEquivalence(ClassDescriptorImpl& parentClass, ClassDescriptorImpl& elementClass) {
  std::vector<ClassDescriptorImpl*> replaced;
  for (auto* each = elementClass.GetEquivalenceClass(); each; each = each->GetEquivalenceClass()) {
    // Classes can lead to each other in a circle, such as A to B to A. The first repeated class
    // ends the walk.
    if (std::find(replaced.begin(), replaced.end(), each) != replaced.end()) break;
    replaced.push_back(each);
  }
  for (FieldDescriptor* field : parentClass.GetAllFields()) {
    // Fields that declare their elements are left to the search by name.
    if (!field->IsElement() || field->DeclaresElements()) continue;
    if (std::find(replaced.begin(), replaced.end(), field->GetFieldClass()) != replaced.end()) return field;
  }
  return nullptr;
}

FieldDescriptor* ElementRule::FindOtherAttribute(std::size_t place, std::u16string_view name) {
  constexpr std::size_t kMostRemembered = 64;
  // Not remembered: the prefix may stand for another namespace in the next element.
  if (objectClass->IsGeneric() && name.find(u':') != name.npos) return nullptr;
  FieldDescriptor* found = FindAttributeField(*objectClass, name);
  // Failed searches are not remembered, and places from 64 on are searched anew each time, so an
  // element with very many attributes can't make the list grow without limit.
  if (!found || place >= kMostRemembered) return found;
  // Places in between may stay empty: place 5 in a list of two makes six entries, of which 2 to 4
  // have no field yet.
  if (place >= attributes.size()) attributes.resize(place + 1);
  attributes[place].name.assign(name);
  attributes[place].field = found;
  return found;
}

std::size_t ElementRules::Hash::operator()(Key const& key) const {
  // The lowest bits of addresses hardly differ, so they are dropped. The factor 31 below keeps the
  // class and the namespace from being interchangeable in the sum.
  auto address = [](void const* pointer) { return reinterpret_cast<std::uintptr_t>(pointer) >> 4; };
  return HashText(key.name) + address(key.parentClass) + 31 * address(key.space);
}

void ElementRules::AdmitBareNames() {
  // Rules made so far rest on searches without bare names and may be wrong from now on. Later
  // calls change nothing, so they keep the rules.
  if (!admitsBareNames_) Forget();
  admitsBareNames_ = true;
}

ElementRule& ElementRules::FindForRoot(Element const& element) {
  Element document = element;
  document.name = GetRootClassName(element.name);
  // The element's own name goes first. If that gives no class or a foreign one, the name from the
  // table is tried, so "qZV" leads to "Document". Only then is a class made at run time, unless
  // unknown elements are skipped.
  ClassDescriptorImpl* objectClass = FindClass(element, ClassRegistry::kBareFirst);
  if (!objectClass || objectClass->IsForeign()) objectClass = FindClass(document, 0);
  if (!objectClass && !skipsUnknown_) objectClass = MakeClass(element);
  isDelta_ = objectClass && objectClass->IsDelta();
  return all_.emplace_back(objectClass ? MakeObject(*objectClass, nullptr, element.name) : Skip());
}

// The parent's rule must have a class, since Make dereferences it. The returned rule is shared by
// all elements with the same key, so a change to it, such as a remembered attribute, shows for all
// of them.
ElementRule& ElementRules::Find(ElementRule const& parentRule, Object* parent, Element const& element) {
  std::uint64_t changes = ClassValues::changes.load(std::memory_order_acquire);
  // Rules point to classes and fields, so they are looked up anew after a change to any class.
  // This must come before `last_` is used.
  if (changes != changes_) {
    Forget();
    changes_ = changes;
  }
  Key key = {parentRule.objectClass, element.space, element.name};
  // Each known rule remembers which one followed it last time. In a run such as A, B, A, B the
  // next rule is then found by one comparison, without hashing the name.
  if (last_ && last_->next && last_->next->key == key) {
    last_ = last_->next;
  } else {
    KnownRule& found = Look(key, parent, element);
    if (last_) last_->next = &found;
    last_ = &found;
  }
  return *last_->rule;
}

ElementRules::KnownRule& ElementRules::Look(Key const& key, Object* parent, Element const& element) {
  auto found = rules_.find(key);
  if (found != rules_.end()) return found->second;
  // The rule is kept for the parent's class, not for this parent, so whatever Make asks `parent`
  // must have the same answer for all objects of that class.
  ElementRule& made = all_.emplace_back(Make(*key.parentClass, parent, element));
  Key lasting = key;
  // The name in `key` is only a view of the caller's text. The stored key needs a copy that lives
  // as long as the table.
  lasting.name = names_.emplace_back(element.name);
  return rules_.emplace(lasting, KnownRule{lasting, &made, nullptr}).first->second;
}

// Leaves `all_` and `names_` alone, because the rules of elements that are still open have been
// handed out by reference.
void ElementRules::Forget() {
  rules_.clear();
  last_ = nullptr;
}

ElementRule ElementRules::Make(ClassDescriptorImpl& parentClass, Object* parent, Element const& element) {
  // Has to come before the check for unknown namespaces, which could otherwise skip an embedded
  // schema.
  if (IsSchema(element) && parentClass.HoldsSchemas()) {
    ElementRule rule;
    rule.action = ElementRule::kKeepSchema;
    return rule;
  }
  if (SkipsUnknown() && !IsKnown(element)) return Skip();
  // The names of bounds and their parts count only below a fitting parent. Elsewhere such an
  // element is treated like any other.
  if (BoundForm const* form = FindBoundForm(element.name); form && parent->BoundOwner()) {
    return MakeForBound(parentClass, *form);
  }
  if (BoundPart const* part = FindBoundPart(element.name); part && parent->Is("Bound")) {
    return KeepBoundPart(*part);
  }

  // The search by class is made even if a field has the right name, because the choice below needs
  // both.
  FieldDescriptor* const named = FindFieldByName(parentClass, element);
  ClassDescriptorImpl* objectClass = FindClass(element, parentClass.GetSearch(String(element.name)));
  FieldDescriptor* field = objectClass ? FindFieldByEquivalence(parentClass, *objectClass) : nullptr;
  // An element that is a text by one document's schema can be an object by another's: prefer the object.
  bool const isMoreThanText = field && objectClass->IsFromDocument();
  // The named field wins unless three things hold: the element's class fits a field by
  // equivalence, that class comes from a document, and the named field holds only texts.
  if (named && !(isMoreThanText && HoldsTextsOfDocument(*named))) {
    ElementRule rule = MakeForField(named, UseFieldClass(named, element), element);
    if (named->DeclaresElements()) rule.elementName = ElementName::kNameOfField;  // in the parent's namespace
    return rule;
  }
  if (field) return MakeForField(field, objectClass, element);

  if (parentClass.IsGeneric()) return MakeForRunTimeParent(parentClass, objectClass, element);
  if (FieldDescriptor* any = FindFieldForAny(parentClass)) return MakeForAnyField(any, objectClass, element);
  // A class that was made at run time, for the element in another place, doesn't describe it here.
  bool isDescribed = objectClass && !objectClass->IsGeneric();
  // A class of the library that has no place in this parent is skipped. Only elements without such
  // a class go on to MakeForUnknown.
  return isDescribed || SkipsUnknown() ? Skip() : MakeForUnknown(parentClass, objectClass, element);
}

ElementRule ElementRules::MakeForField(FieldDescriptor* field, ClassDescriptorImpl* objectClass,
                                       Element const& element) {
  // Texts need no class, so they pass before the checks below, which throw for a missing class or
  // an unknown namespace. An element without any namespace counts as unknown there too.
  if (field->GetType() == kContentElementField) {
    ElementRule rule;
    rule.action = ElementRule::kKeepText;
    rule.field = field;
    return rule;
  }
  if (!objectClass) throw Exception(kFailure, "No ClassDescriptor");
  if (!IsKnown(element))
    throw Exception(kDocumentFailure, "Wrong namespace for element: " + String(element.qualifiedName));
  return MakeObject(*objectClass, field, element.name);
}

ElementRule ElementRules::MakeForRunTimeParent(ClassDescriptorImpl& parentClass,
                                               ClassDescriptorImpl* objectClass, Element const& element) {
  if (!objectClass) objectClass = MakeClass(element);
  // The document may have used up its share of classes. The element is then lost, but reading can
  // go on.
  if (!objectClass) return Skip(ErrorSeverity::Error);
  return MakeObject(*objectClass, UseChildField(parentClass, element.name, *objectClass), element.name);
}

ElementRule ElementRules::MakeForAnyField(FieldDescriptor* field, ClassDescriptorImpl* objectClass,
                                          Element const& element) {
  // If unknown elements are skipped, no class is made for them, and the element ends as an error
  // even though the field would take it.
  if (!objectClass && !SkipsUnknown()) objectClass = MakeClass(element);
  return objectClass ? MakeObject(*objectClass, field, element.name) : Skip(ErrorSeverity::Error);
}

ElementRule ElementRules::MakeForUnknown(ClassDescriptorImpl& parentClass, ClassDescriptorImpl* objectClass,
                                         Element const& element) {
  FieldDescriptor* const field = FindFieldForUnknown(parentClass);
  // Checked before MakeClass, so an element without a place doesn't use up one of the document's
  // classes.
  if (!field) return Skip(ErrorSeverity::Unset);
  // The class of the field serves as the model for the new one.
  if (!objectClass) objectClass = MakeClass(element, field->GetFieldClass());
  return objectClass ? MakeObject(*objectClass, field, element.name) : Skip(ErrorSeverity::Error);
}

bool ElementRules::IsBare(Element const& element) const {
  return admitsBareNames_ && (!element.space || element.space->space.GetURI() == kFormatNamespace);
}

FieldDescriptor* ElementRules::FindFieldByName(ClassDescriptorImpl& parentClass,
                                               Element const& element) const {
  // Spares the walk over all fields when none has this name. The walk is needed otherwise, because
  // several fields may share the name and only the namespace of their owners tells them apart.
  if (!parentClass.FindExactField(element.name, kAllFields)) return nullptr;
  auto isOfNamespace = [&](ClassDescriptorImpl* owner) {
    String const& uri = owner->GetNamespace();
    return (element.space && element.space->space.GetURI() == uri) || (IsBare(element) && uri.IsEmpty());
  };
  // A field of a class made at run time may be for elements of the same name from another namespace.
  auto isNamesake = [&](FieldDescriptor* field) {
    // If the field "a" got its class from an element x:a, an element y:a has the same name but
    // must not be read as that class. The field is then passed over.
    bool const mayBe = field->GetOwner()->IsGeneric() && !field->DeclaresElements();
    ClassDescriptorImpl* fieldClass = mayBe ? field->GetFieldClass() : nullptr;
    return fieldClass && fieldClass->GetOutputName().View() == element.name && !isOfNamespace(fieldClass);
  };
  for (FieldDescriptor* field : parentClass.GetAllFields()) {
    if (field->GetName().View() != element.name) continue;
    bool isChild = field->IsElement() || field->GetType() == kContentElementField;
    if (isChild && isOfNamespace(field->GetOwner()) && !isNamesake(field)) return field;
  }
  return nullptr;
}

// Gives a field of a run-time class its class when the first element for it appears, and stores it
// in the field so that later elements share it. Returns null if there is none and none can be
// made; MakeForField then throws, unless the field holds text.
ClassDescriptorImpl* ElementRules::UseFieldClass(FieldDescriptor* field, Element const& element) {
  ClassDescriptorImpl* fieldClass = field->GetFieldClass();
  if (fieldClass || !field->IsElement() || !field->GetOwner()->IsGeneric()) return fieldClass;
  fieldClass = MakeClass(element);
  if (!fieldClass) return nullptr;
  field->GetOwner()->ChangeField(*field, [&](FieldDescriptor& changed) {
    changed.SetClass(fieldClass);
    return true;
  });
  return fieldClass;
}

ClassDescriptorImpl* ElementRules::FindClass(Element const& element, unsigned searchOfBare) const {
  ClassRegistry& classes = ClassRegistry::Get();
  if (!element.space) return classes.Find(String(element.name));
  unsigned const search = admitsBareNames_ ? unsigned{ClassRegistry::kUnchangedName} : 0;
  // `searchOfBare` takes effect only for bare elements. Those of other namespaces are searched
  // without it.
  return classes.Find(element.name, element.space->space, search | (IsBare(element) ? searchOfBare : 0));
}

/// A process has a limited number of classes. No document takes more than half of those that are left.
ClassDescriptorImpl* ElementRules::MakeClass(Element const& element, ClassDescriptorImpl* model) {
  // Counted once, when the first class is needed. With 101 left the document may make 50; with 1
  // left the half is 0 and it gets none.
  if (!freeClasses_) freeClasses_ = ClassRegistry::Get().CountFreeValues() / 2;
  if (*freeClasses_ == 0) return nullptr;
  // Goes down before the attempt, so a class that can't be made counts as well.
  --*freeClasses_;
  return MakeRunTimeClass(element.name, IsBare(element) || !element.space ? nullptr : &element.space->space,
                          model);
}

}  // namespace orvane_api
