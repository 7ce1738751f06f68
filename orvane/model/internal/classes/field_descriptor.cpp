/*
 * Turns a field's description, given by a caller or by a generated table, into a descriptor that
 * knows its names, its class and the form of its values. The constructors settle the names;
 * setters may later change class, length and options, and then update the value form or drop the
 * remembered class where the change affects them. Reading takes the registry's mutex only to make
 * the qualified names of generated classes, while classes themselves are looked up through the
 * registry. Names are matched leniently, so callers can leave out endings and namespaces.
 */
#include "orvane/model/internal/classes/field_descriptor.h"

#include <mutex>

#include "orvane/core/internal/memory.h"
#include "orvane/core/string_constant.h"
#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/class_table.h"

namespace orvane_api {
namespace {

// Numbers and texts have class names but no registered class, so these names are told apart before
// the registry is asked.
short FindValueClass(String const& name) {
  if (name == u"Integer" || name == u"Int") return kIntegerClass;
  if (name == u"Double") return kDoubleClass;
  return name == u"String" ? kStringClass : kNoClass;
}

bool IsUpper(char16_t unit) { return unit >= u'A' && unit <= u'Z'; }
char16_t ToLower(char16_t unit) { return IsUpper(unit) ? unit + (u'a' - u'A') : unit; }

// The rest must agree exactly: "Name" equals "name", but "NAME" doesn't. Empty texts never match.
bool EqualButFirstCase(std::u16string_view a, std::u16string_view b) {
  return a.size() == b.size() && !a.empty() && ToLower(a[0]) == ToLower(b[0]) && a.substr(1) == b.substr(1);
}

/// The ending of a reference's name that callers leave out.
std::u16string_view GetReferenceEnding(int kind) {
  if (kind == kIdRefField || kind == kUriField) return u"Ref";
  if (kind == kIdRefsField || kind == kUrisField) return u"Refs";
  return {};
}

/// Attribute names of classes without a schema file begin with a small letter.
String GetStoredName(String const& name, int kind, bool lowerCase) {
  // Fields of these kinds keep their names, and so does "Content"; with `lowerCase`, a text field
  // "Title" is stored as "title".
  bool keeps = kind == kElementField || kind == kElementsField || kind == kExternalField ||
               kind == kContentElementField || kind == kMatrixField || kind == kVectorField;
  if (!lowerCase || keeps || name.IsEmpty() || !IsUpper(name.View()[0]) || name == u"Content") return name;
  String lowered = name;
  lowered[0] = ToLower(lowered[0]);
  return lowered;
}

}  // namespace

FieldDescriptor::FieldDescriptor(ClassDescriptorImpl* owner, String const& name, int kind,
                                 String const& prefix, bool lowerCase)
    : owner_(owner),
      name_(GetStoredName(name, kind, lowerCase)),
      prefix_(prefix),
      isContent_(name == u"Content"),
      isQualified_(name.View().starts_with(u'{')) {
  std::u16string_view ending = GetReferenceEnding(kind);
  if (isQualified_) {
    // "{urn:a}name" gets the base name "name". Below, "materialRef" of a reference by id gets
    // "material".
    baseName_ = String(name.View().substr(name.View().rfind(u'}') + 1));
  } else if (!ending.empty() && name_.View().ends_with(ending)) {
    baseName_ = String(name_.View().substr(0, name_.GetLength() - ending.size()));
  }
  if (prefix == u"xsi" && name == u"schemaLocation") {
    outputName_.Set(u"xsi:schemaLocation");
  } else if (name_ != name) {
    // A name whose first letter was lowered is still written as it was given.
    outputName_.Set(name);
  }
  // `IsElement` reads the kind, so it must be set before the groups are chosen.
  kind_ = kind;
  if (IsElement()) groups_ |= kElements;
  if (isContent_) groups_ |= kContent;
  // A field that is neither an element nor the content counts as an attribute.
  if (groups_ == 0) groups_ = kAttributes;
  UpdateValueForm();
}

FieldDescriptor::FieldDescriptor(ClassDescriptorImpl* owner, FieldTable const& table, bool lowerCase)
    : FieldDescriptor(owner, table.name, table.enumeration ? table.enumeration->GetKind() : table.kind,
                      String(), lowerCase) {
  table_ = &table;
  isRequired_ = table.isRequired;
  isDeprecated_ = table.isDeprecated;
  suppressesId_ = table.isWithoutId;
  if (table.defaultText) default_.Set(table.defaultText);
  if (table.enumeration) {
    classNames_.Set(table.enumeration->GetName());
    // The values live as long as the library, so this pointer needs no owner.
    allowedValues_.Set({std::shared_ptr<void>(), &table.enumeration->GetValues()});
  } else if (table.classes && !table.classNamespace) {
    // Names in a namespace aren't set here; `GetClassNames` makes them from the table on demand.
    classNames_.Set(table.classes);
  }
  hasAllowedClasses_ = table.classes && std::string_view(table.classes).find(' ') != std::string_view::npos;
  length_ = table.length;
  isList_ = table.length == 0;
  // The delegated constructor chose a form for length 1 and without a class, so it must be chosen
  // again.
  UpdateValueForm();
}

void FieldDescriptor::UpdateValueForm() {
  // A list that later gets length 1 still stores several values.
  bool isSingle = length_ == 1 && !isList_;
  auto choose = [&] {
    switch (kind_) {
      case kLogicalField:
      case kIntField:
        return isSingle ? ValueForm::kInt : ValueForm::kInts;
      case kDoubleField:
      case kMatrixField:
      case kVectorField:
        return isSingle ? ValueForm::kDouble : ValueForm::kDoubles;
      case kStringField:
        return ValueForm::kText;
      case kIdRefField:
        return ValueForm::kIdRef;
      case kIdRefsField:
        return ValueForm::kIdRefs;
      case kElementField:
        return ValueForm::kElement;
      case kElementsField:
        return ValueForm::kElements;
      case kUriField:
      case kExternalField:
        return ValueForm::kUri;
      case kUrisField:
        return ValueForm::kUris;
      case kContentElementField:
        // Here the class decides: "Double" with length 1 gives `kDouble`, and the name of a
        // registered class gives `kNone`.
        switch (FindValueClass(GetClassName())) {
          case kIntegerClass:
            return isSingle ? ValueForm::kInt : ValueForm::kInts;
          case kDoubleClass:
            return isSingle ? ValueForm::kDouble : ValueForm::kDoubles;
          case kStringClass:
            return ValueForm::kText;
          default:
            return ValueForm::kNone;
        }
      default:
        return IsEnum() ? ValueForm::kEnumeration : ValueForm::kNone;
    }
  };
  valueForm_ = choose();
}

bool FieldDescriptor::IsReference() const {
  int kind = kind_;
  // An external reference has no ending to leave out, so it is tested by its kind.
  return kind == kExternalField || !GetReferenceEnding(kind).empty();
}

String const& FieldDescriptor::GetClassName() const {
  return hasAllowedClasses_ ? String::EmptyString() : GetClassNames();
}

String const& FieldDescriptor::GetClassNames() const {
  if (String const* known = classNames_.Get()) return *known;
  if (!table_ || !table_->classes) return String::EmptyString();

  // The names of generated classes are long and seldom asked for, so they are only made then.
  std::lock_guard lock(ClassRegistry::Get().GetMutex());
  // Another thread may have made the names while this one waited. The mutex is recursive, so a
  // thread that already holds it can come here, too.
  if (String const* known = classNames_.Get()) return *known;
  return classNames_.Set(Qualify(table_->classNamespace, table_->classes));
}

bool FieldDescriptor::SetClass(String const& className, bool searchAllNamespaces) {
  constexpr std::u16string_view kLegacy = u"legacy/";
  bool isLegacy = className.View().starts_with(kLegacy);
  // "legacy/Old" means that the field is written as "Old" and has no class name.
  if (isLegacy) outputName_.Set(String(className.View().substr(kLegacy.size())));
  if (isLegacy) isLegacy_ = true;
  classNames_.Set(isLegacy ? String() : className);
  searchesAllNamespaces_ = searchAllNamespaces;
  hasAllowedClasses_ = false;
  // The class found under the former name must not be used any longer.
  fieldClass_.Forget();
  UpdateValueForm();
  return true;
}

void FieldDescriptor::SetClass(ClassDescriptorImpl* fieldClass) {
  SetClass(fieldClass ? fieldClass->GetQualifiedName() : String(), false);
}

bool FieldDescriptor::SetAllowedClasses(String const& classNames) {
  if (!IsReference()) return false;
  classNames_.Set(classNames);
  // An empty text lifts the restriction. The value form needs no update, because for references it
  // depends on the kind alone.
  hasAllowedClasses_ = !classNames.IsEmpty();
  fieldClass_.Forget();
  return true;
}

bool FieldDescriptor::SetDefault(String const& value) {
  if (!IsElement()) {
    default_.Set(value);
    return true;
  }
  // An element has no default value, so the text is read as an option, like "suppressId=true".
  // Other pairs are accepted without effect; a text that doesn't split into two parts is refused.
  Array<String> parts;
  value.Split(u"=", parts);
  if (parts.GetSize() != 2) return false;
  if (parts[0] == u"suppressId" && parts[1] == u"true") suppressesId_ = true;
  return true;
}

bool FieldDescriptor::SetAllowedValues(Array<String> const& values) {
  if (!IsEnum()) return false;
  // Tables never change, so the longer list is built from a copy and put in place as a whole.
  Array<String> all = GetAllowedValues();
  all.Add(values.GetSize(), values.GetData());
  ReplaceAllowedValues(ValueTable::MakeShared(std::move(all)));
  return true;
}

bool FieldDescriptor::SetLength(int length) {
  if (length < 0) return false;
  length_ = length;
  // Nothing here resets the flag: an integer field with length 0 and then 1 keeps the form
  // `kInts`.
  if (length == 0) isList_ = true;
  UpdateValueForm();
  return true;
}

void FieldDescriptor::HoldAnything() {
  if (IsElement()) {
    kind_ = kElementsField;
  } else {
    // A content element keeps its kind, since the class "String" already gives it the form
    // `kText`.
    if (kind_ != kContentElementField) kind_ = kStringField;
    classNames_.Set(u"String");
    hasAllowedClasses_ = false;
    allowedValues_.Clear();
    length_ = 1;
    isList_ = false;
  }
  UpdateValueForm();
}

void FieldDescriptor::SetOptions(FieldDescriptor const& other) {
  kind_ = other.kind_.load();
  length_ = other.length_.load();
  isList_ = other.isList_.load();
  isLegacy_ = other.isLegacy_.load();
  isRequired_ = other.isRequired_.load();
  isDeprecated_ = other.isDeprecated_.load();
  suppressesId_ = other.suppressesId_.load();
  declaresElements_ = other.declaresElements_.load();
  searchesAllNamespaces_ = other.searchesAllNamespaces_.load();
  // Effective texts are compared, so an output name that merely falls back to the other field's
  // name is taken over as well.
  if (GetOutputName() != other.GetOutputName()) outputName_.Set(other.GetOutputName());
  if (GetDefault() != other.GetDefault()) default_.Set(other.GetDefault());
  // When the other field has no allowed values, those of this one stay.
  if (auto const* values = other.allowedValues_.Get()) allowedValues_.Set(*values);
  // The table isn't taken over, so names that the other field would derive from its table must be
  // made now.
  classNames_.Set(other.GetClassNames());
  hasAllowedClasses_ = other.hasAllowedClasses_.load();
  fieldClass_.Forget();
  // This comes last because the form depends on the kind, the length and the class names set
  // above.
  UpdateValueForm();
}

void FieldDescriptor::KeepEnumeration(FieldDescriptor const& older) {
  if (!IsEnum() || !older.IsEnum()) return;
  kind_ = older.GetType();
  if (!older.table_) return;
  classNames_.Set(older.GetClassNames());
  // The older values go first, so their positions stay the same: "a", "b" and a newer "b", "c"
  // give "a", "b", "c".
  Array<String> all = older.GetAllowedValues();
  for (String const& value : GetAllowedValues()) {
    if (!older.FindAllowedValue(value.View())) all.Add(value);
  }
  ReplaceAllowedValues(ValueTable::MakeShared(std::move(all)));
}

ClassDescriptorImpl* FieldDescriptor::GetFieldClass() {
  // The class name of an enumeration is the name of its type, for which there is no class to look
  // up.
  if (IsEnum()) return nullptr;
  return fieldClass_.Get([this] { return FindFieldClass(); });
}

ClassDescriptorImpl* FieldDescriptor::FindClass(String const& name) const {
  unsigned const search = searchesAllNamespaces_ ? ClassRegistry::kAllNamespaces : 0u;
  // The shared fields, such as `id`, have no owner that could add its own way of searching.
  return ClassRegistry::Get().Find(name, owner_ ? search | owner_->GetSearch(name) : search);
}

/// A field that allows several classes has the nearest base that they share.
ClassDescriptorImpl* FieldDescriptor::FindFieldClass() {
  if (hasAllowedClasses_) {
    ClassDescriptorImpl* shared = nullptr;
    for (String const& name : GetAllowedClassNames()) {
      ClassDescriptorImpl* allowed = FindClass(name);
      // Names that find no class don't narrow the choice.
      if (!allowed) continue;
      // The search starts at the first class and climbs until the next one fits. If A and B derive
      // from C, B isn't a subclass of A, so the result moves up to C.
      if (!shared) shared = allowed;
      while (shared && !allowed->IsSubClass(shared->GetClassValue())) shared = shared->GetBaseClass();
      if (!shared) return nullptr;
    }
    return shared;
  }

  String const& name = GetClassName();
  if (FindValueClass(name) != kNoClass) return nullptr;
  ClassDescriptorImpl* found = name.IsEmpty() ? nullptr : FindClass(name);
  // An element field "Layer" takes the class "Layer" when its class name is empty or finds
  // nothing.
  if (!found && IsElement() && !name_.IsEmpty()) found = FindClass(name_);
  return found;
}

short FieldDescriptor::GetClassValue() {
  if (!hasAllowedClasses_) {
    // This reads only names that are set already. Those still to be made have a namespace, so none
    // can be "Double" or the like.
    String const* name = classNames_.Get();
    short value = name ? FindValueClass(*name) : kNoClass;
    if (value != kNoClass) return value;
  }
  // The range holds elements and references by id or URI. External references and enumerations lie
  // above it.
  if (kind_ < kIdRefField || kind_ > kUrisField) return kNoClass;
  ClassDescriptorImpl* fieldClass = GetFieldClass();
  return fieldClass ? fieldClass->GetClassValue() : kNoClass;
}

Array<String> FieldDescriptor::GetAllowedClassNames() const {
  Array<String> names;
  if (hasAllowedClasses_) GetClassNames().Split(u" ", names);
  return names;
}

bool FieldDescriptor::IsAllowedClass(ClassDescriptorImpl* targetClass) {
  // Only a list of allowed classes restricts the target here; a single class isn't checked. With a
  // list, a null target is refused, and derived classes pass.
  if (!hasAllowedClasses_) return true;
  for (String const& name : GetAllowedClassNames()) {
    ClassDescriptorImpl* allowed = FindClass(name);
    if (allowed && targetClass && targetClass->IsSubClass(allowed->GetClassValue())) return true;
  }
  return false;
}

Array<String> const& FieldDescriptor::GetAllowedValues() const {
  static Array<String> const none;
  auto const* values = allowedValues_.Get();
  return values ? (*values)->GetTexts() : none;
}

String const* FieldDescriptor::FindAllowedValue(std::u16string_view text) const {
  // The table is fetched once, so the position and the text belong together even if another thread
  // replaces the values.
  auto const* values = allowedValues_.Get();
  int position = values ? (*values)->Find(text) : -1;
  return position < 0 ? nullptr : &(*values)->GetTexts().GetData()[position];
}

bool FieldDescriptor::MatchesName(std::u16string_view text, unsigned mask) const {
  std::size_t colon = text.rfind(u':');
  // At least two colons are needed, since the class name contains one itself. A text like
  // "xsi:type" is compared as a plain name.
  if (colon != text.find(u':')) {  // a qualified class name, ":" and the field's name
    if (!MatchesName(text.substr(colon + 1), mask)) return false;
    if (!owner_) return true;
    std::u16string_view className = owner_->GetQualifiedName().View();
    return className.size() >= colon && EqualButFirstCase(className.substr(0, colon), text.substr(0, colon));
  }

  std::u16string_view name = name_.View();
  // An exact name matches under any mask; the mask limits only the lenient comparisons below.
  if (text == name) return true;
  if (text.empty() || name.empty() || (IsElement() && mask == kAttributes)) return false;
  if (isQualified_)
    return mask != kElements && text != u"Content" && EqualButFirstCase(text, baseName_.View());
  // "Material" is compared with the base name, but "MaterialRef" has the ending and goes on to the
  // full name below.
  if (!baseName_.IsEmpty() && mask != kElements && !text.ends_with(GetReferenceEnding(kind_))) {
    return EqualButFirstCase(text, baseName_.View());
  }
  // Leniency works one way: "Name" finds the field "name", but "name" doesn't find "Name".
  return IsUpper(text[0]) && EqualButFirstCase(text, name);
}

FieldDescriptor* FieldDescriptor::GetIdField() {
  // Made on first use and never freed. `IsId` compares addresses, so there must be only this one.
  static auto* const field = New<FieldDescriptor>(nullptr, u"id", kStringField, String(), false);
  return field;
}

FieldDescriptor* FieldDescriptor::GetLoadField() {
  static auto* const field = New<FieldDescriptor>(nullptr, u"load", kLogicalField, String(), false);
  return field;
}

FieldDescriptor* FieldDescriptor::GetSchemaField() {
  static auto* const field = New<FieldDescriptor>(nullptr, u"schema", kStringField, String(), false);
  return field;
}

FieldDescriptor* FieldDescriptor::GetStrayField() {
  // With neither a name nor a class name, `GetFieldClass` returns null, which leaves the class of
  // the children open.
  static auto* const field = New<FieldDescriptor>(nullptr, String(), kElementsField, String(), false);
  return field;
}

FieldDescriptor* FieldDescriptor::GetLocationField() {
  // The name lacks the ending "Ref", so no base name is split off.
  static auto* const field = New<FieldDescriptor>(nullptr, u"location", kUriField, String(), false);
  return field;
}

}  // namespace orvane_api
