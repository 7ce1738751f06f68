/*
 * Turns a stream of start tags, texts and end tags into trees of objects. A start tag is matched
 * with a rule, which makes an object, keeps the element as a value of its parent, or skips it;
 * `open_` holds what the end tag needs to finish the work. All open elements share one text
 * buffer, of which each owns the tail from its `textStart`. Trouble with schemas doesn't stop the
 * reading, but turns on checks for values that may have lost something. `Begin` has to come first
 * and `End` last, since ids and replaced objects are settled only there.
 */
#include "orvane/documents/internal/reading/parser_impl.h"

#include <algorithm>
#include <charconv>
#include <memory>
#include <xercesc/util/XMLChar.hpp>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/reading/document_schemas.h"
#include "orvane/documents/internal/reading/load_driver.h"
#include "orvane/documents/internal/reading/run_time_classes.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {
namespace {

// True for "xmlns" and "xmlns:p", but not for "xmlnsp". The length is tested first, so that the
// first character can be looked at.
bool IsDeclaration(std::u16string_view attribute) {
  if (attribute.size() < 5 || attribute[0] != u'x') return false;  // almost always
  return attribute.starts_with(u"xmlns") && (attribute.size() == 5 || attribute[5] == u':');
}

/// The index of the colon behind a name's prefix, or npos. Behind a prefix there must be a valid name.
std::size_t FindPrefixEnd(std::u16string_view name) {
  // "a:b" gives 1. "a:1" gives npos, because a digit can't start a name, and callers then treat
  // the whole of it as a name without a prefix.
  std::size_t const colon = name.find(u':');
  if (colon == name.npos) return colon;  // almost always
  bool const isName = colon + 1 < name.size() && xercesc::XMLChar1_0::isFirstNameChar(name[colon + 1]);
  return isName && !IsDeclaration(name.substr(colon + 1)) ? colon : name.npos;
}

// An empty text counts as blank, too.
bool IsBlank(std::u16string_view text) { return text.find_first_not_of(kWhiteSpace) == text.npos; }

String InBrackets(std::u16string_view name) { return "<" + String(name) + ">"; }

String GetElementName(ClassData& object) { return object.GetObject()->GetElementName(); }

void WarnOfAttribute(std::u16string_view name, String const& element, Result& result) {
  result.AddError(kUnknownName, ErrorSeverity::Warning,
                  "\"" + String(name) + "\" is not an allowed attribute of: <" + element + ">");
}

/// Whether the class of an object, or of its owner, comes from a schema.
bool IsFromSchema(ClassData& object) {
  Object* const owner = object.GetObject()->GetOwner();
  return object.GetClass()->IsGeneric() || (owner && ObjectAccessGuard(owner)->GetClass()->IsGeneric());
}

/// Whether the schema describes the value of the field: an attribute, or the value of a child.
bool IsOwnValue(ClassData& object, FieldDescriptor const& field) {
  return (field.GetOwner() && field.GetOwner()->IsGeneric()) || object.GetClass()->HoldsValueAlone();
}

/// Whether a save would write `text` again. The document's schema may have a text where the program's has a
/// number, like "M6" or "007". If the schemas are known to differ, "1.10" may be a text as well, "a b" may be
/// no reference (written as "a%20b"), and an empty text, which a save leaves out, may not be the default.
bool IsWhole(ClassData& object, FieldDescriptor* field, std::u16string_view text, bool isKnownToDiffer) {
  if (!IsFromSchema(object)) return true;
  isKnownToDiffer = isKnownToDiffer && IsOwnValue(object, *field);
  FieldData const* const value = object.FindValue(field);
  // Without a stored value there is nothing to compare. The text is then taken as whole unless the
  // schemas are known to differ and it isn't the default.
  if (!value) return !isKnownToDiffer || field->IsImplied(text);
  ValueForm const form = field->GetValueForm();
  bool const isReal = form == ValueForm::kDouble || form == ValueForm::kDoubles;
  bool const isNumber = isReal || form == ValueForm::kInt || form == ValueForm::kInts;
  if (form == ValueForm::kText || !(isNumber || isKnownToDiffer)) return true;
  TextBuffer held, said;
  AppendText(object, *value, held);
  if (form == ValueForm::kUri) {
    // The held reference is compared in its escaped form, so "a b" is held as "a%20b" and doesn't
    // match.
    return EscapeLocator(String(std::string_view(held).data(), static_cast<int>(held.size()))).View() == text;
  }
  if (isKnownToDiffer) {
    AppendUTF16(text, said);
    return said == held;
  }
  // Both sides are brought to one form, with single spaces between tokens. For an integer field
  // "007" stays as it is and differs from the held "7". For a real one "1.10" is parsed and
  // written again like the held number, so the spelling makes no difference, while "M6" can't be
  // parsed and stays different.
  ForEachToken(text, u" ,\t\r\n", [&](std::u16string_view token) {
    if (!said.empty()) said += ' ';
    // An index rather than a pointer, because appending the token may move the buffer.
    std::size_t const start = said.size();
    AppendUTF16(token, said);
    double number;
    char const* const tokenEnd = said.data() + said.size();
    auto const [end, error] = std::from_chars(said.data() + start, tokenEnd, number);
    if (!isReal || error != std::errc() || end != tokenEnd) return;
    said.resize(start);  // a real number can be written in several ways
    AppendNumber(number, said);
  });
  return said == held;
}

}  // namespace

void ParserImpl::Begin(ReadOptions const& options, Array<Object*>& roots, ReferenceList& references,
                       DocumentSchemas const* schemas) {
  options_ = options;
  roots_ = &roots;
  // The list may already hold roots of earlier loads, which `End` must leave alone.
  firstRoot_ = roots.GetSize();
  references_ = &references;
  schemas_ = schemas;
  for (auto const& [prefix, uri] : options.namespaces) namespaces_.Predeclare(prefix, uri);
  namespaces_.PredeclareRegistered();
  rules_.SkipUnknown(options.skipsUnknown);
  textOptions_ = {.keepEmpty = options.keepsEmptyAttributes,
                  .markChanged = false,
                  .isChecked = true,
                  .recent = &recentTexts_};
}

// --- Elements ---

void ParserImpl::StartElement(std::u16string_view name, Texts names, Texts values, Result& result) {
  // The scope is entered and filled before the name is looked up, since a tag may use a prefix
  // that it declares itself, as in <p:a xmlns:p="...">. This happens for skipped elements as well,
  // and `EndElement` leaves the scope in each of its branches.
  namespaces_.EnterElement();
  DeclareNamespaces(names, values, result);
  ElementRules::Element element = Identify(name, result);
  if (skipped_ > 0) {
    if (schemaMarkup_.IsOpen()) schemaMarkup_.StartElement(name, names, values);
    return Skip(name, belowSkipped_, result);
  }
  if (open_.empty()) return StartRoot(element, names, values, result);

  // The test of the size keeps this from removing a line break that belongs to an element further
  // out. If blanks follow the line break, nothing is removed.
  OpenElement const& parent = open_.back();
  // A save writes a line break before every start tag, so this one isn't part of the text.
  if (text_.size() > parent.textStart && text_.back() == u'\n') text_.pop_back();
  if (!parent.rule->objectClass) return Skip(name, ErrorSeverity::Warning, result);  // holds a value alone
  ElementRule& rule = rules_.Find(*parent.rule, parent.object, element);
  switch (rule.action) {
    case ElementRule::kMakeObject:
    case ElementRule::kMakeBound:
      return StartObject(rule, names, values, result);
    case ElementRule::kKeepText:
    case ElementRule::kKeepBound:
      for (std::u16string_view const attribute : names) {
        if (!IsDeclaration(attribute)) WarnOfAttribute(attribute, String(name), result);
      }
      // The entry carries the parent's object, so that the end tag stores the text in a field of
      // the parent.
      open_.push_back({parent.object, &rule, text_.size(), 0});
      return;
    case ElementRule::kKeepSchema:
      // Copying and skipping run side by side: the depth in `skipped_` finds the matching end tag,
      // while the tags and texts up to there go to `schemaMarkup_`.
      schemaMarkup_.StartElement(name, names, values);
      return Skip(name, ErrorSeverity::Unset, result);
    case ElementRule::kSkip:
      return Skip(name, rule.complaint, result);
  }
}

void ParserImpl::DeclareNamespaces(Texts names, Texts values, Result& result) {
  for (std::size_t i = 0; i < names.size(); ++i) {
    if (!IsDeclaration(names[i])) continue;
    // "xmlns:ab" gives the prefix "ab"; plain "xmlns" gives an empty prefix, which stands for the
    // default namespace.
    std::u16string_view prefix = names[i].size() > 6 ? names[i].substr(6) : std::u16string_view();
    namespaces_.Declare(prefix, values[i], result);
  }
}

// Splits "p:a" into the name "a" and the namespace of "p"; a name without a prefix gets the
// default namespace. An unknown prefix is an error, but reading goes on with a null namespace.
ElementRules::Element ParserImpl::Identify(std::u16string_view name, Result& result) {
  std::size_t colon = FindPrefixEnd(name);
  if (colon == name.npos) return {name, namespaces_.GetDefault(), name};
  DocumentNamespace* space = namespaces_.Find(name.substr(0, colon));
  if (!space) result.AddError(kUnfitContent, "No namespace for element: " + InBrackets(name));
  return {name.substr(colon + 1), space, name};
}

// An unknown root is reported but not pushed or counted as skipped. `open_` therefore stays empty,
// its children come here as possible roots themselves, and its end tag finds nothing to close.
void ParserImpl::StartRoot(ElementRules::Element const& element, Texts names, Texts values, Result& result) {
  if (!roots_) throw Exception(kFailure, "A parser reads documents only for a load.");
  bool hasNamespace = element.name != element.qualifiedName ||
                      std::find(names.begin(), names.end(), std::u16string_view(u"xmlns")) != names.end();
  if (!hasNamespace) rules_.AdmitBareNames();
  ElementRule& rule = rules_.FindForRoot(element);
  if (rule.action == ElementRule::kMakeObject) return StartObject(rule, names, values, result);
  // The elements below it may still be documents.
  result.AddError(kUnfitContent, rule.complaint, "Unknown element: " + String(element.qualifiedName));
}

void ParserImpl::StartObject(ElementRule& rule, Texts names, Texts values, Result& result) {
  // Owned here until the object has a place among the roots or below its parent. If `AttachObject`
  // fails or throws, the object is destroyed on the way out.
  std::unique_ptr<Object> made(rule.objectClass->MakeObject());
  if (!made) return Skip(rule.objectClass->GetName().View(), ErrorSeverity::Warning, result);
  bool isRoot = open_.empty();
  if (isRoot) {
    roots_->Add(made.get());
  } else if (!AttachObject(made.get(), rule, names, values, result)) {
    return Skip({}, ErrorSeverity::Unset, result);
  }

  Object* object = made.release();
  ObjectAccessGuard store(object);
  // The table must be that of the new root before the attributes are read, because `ReadId` enters
  // ids there. Objects further down use the same one.
  if (isRoot) ids_ = &UseIdTable(object);
  store->SetElementName(rule.elementName);
  // Marks where the references of this object begin, so that exactly those can be dropped again.
  std::size_t const references = references_->size();
  ReadAttributes(*store, rule, names, values, result);
  // They lead to schemas, not to documents.
  if (rule.namesSchema) references_->erase(references_->begin() + references, references_->end());
  // The number of values after the attributes is kept, so that the end tag can tell how many the
  // children have added.
  open_.push_back({object, &rule, text_.size(), static_cast<std::uint32_t>(store->GetValues().size())});
}

bool ParserImpl::AttachObject(Object* object, ElementRule const& rule, Texts names, Texts values,
                              Result& result) {
  Object* parent = open_.back().object;
  if (AppendChild(object, parent, rule.field, *ids_)) return true;

  // The former child is detached but kept alive in `replaced_`, because `references_` and
  // `withoutId_` may still point into its tree. `End` removes those entries before it destroys the
  // tree.
  if (options_.misfit == Misfit::kReplace) {
    Object* former = ObjectAccessGuard(parent)->FindValue(rule.field)->GetElements().GetFirst();
    Detach(former);
    replaced_.emplace_back(former);
    return AppendChild(object, parent, rule.field, *ids_);
  }
  bool isError = options_.misfit == Misfit::kError;
  result.Merge(HasNoPlaceFor(object, parent, isError ? ErrorSeverity::Error : ErrorSeverity::Warning));
  if (!isError) return false;
  // The attributes of this object haven't been read yet, so without this step `GetLastId` would
  // give the id of an earlier element.
  auto const id = std::ranges::find(names, std::u16string_view(u"id"));
  if (id != names.end()) lastId_ = values[id - names.begin()];
  throw Exception(kUnfitContent, "Unable to add " + InBrackets(object->GetElementName().View()) +
                                     " to parent " + InBrackets(parent->GetElementName().View()));
}

// Counts one level of a skipped element; each end tag takes one off. For an unknown <a><b/></a>,
// "a" makes the depth 1 and settles how elements below it are reported, "b" makes it 2, and the
// two end tags bring it back to 0.
void ParserImpl::Skip(std::u16string_view name, ErrorSeverity complaint, Result& result) {
  bool isReported = complaint != ErrorSeverity::Unset;
  if (++skipped_ == 1) {
    belowSkipped_ = isReported && options_.skipsUnknown ? ErrorSeverity::Warning : ErrorSeverity::Unset;
  }
  if (isReported) result.AddError(kUnfitContent, complaint, "Unknown element: " + String(name));
}

void ParserImpl::EndElement(Result& result) {
  if (skipped_ > 0) {
    --skipped_;
    if (schemaMarkup_.IsOpen()) schemaMarkup_.EndElement();
    // The schema's text has to be taken before the scope is left, since it needs the declarations
    // that are in force here. For other skipped elements `schemaMarkup_` is empty, and the call
    // does nothing.
    if (skipped_ == 0) ReadSchema(result);
    return namespaces_.LeaveElement();
  }
  namespaces_.LeaveElement();
  if (open_.empty()) return;

  OpenElement element = open_.back();
  // The buffer is cut back to where the element began, so the parent's text continues without a
  // gap. In "ab<c>x</c>d" it grows to "abx", shrinks to "ab" and becomes "abd".
  if (text_.size() > element.textStart) {
    ReadText(element, std::u16string_view(text_).substr(element.textStart), result);
    text_.resize(element.textStart);
  } else if (hasOtherSchema_ && element.rule->action == ElementRule::kKeepText) {
    // A save leaves out the element of an empty text, but the document's schema may need it.
    hasReducedValues_ |= element.rule->field->GetOwner()->IsGeneric();
  }
  ElementRule& rule = *element.rule;
  // The parts of a bound object arrive with its child elements, so it can be completed only at its
  // own end tag.
  if (rule.action == ElementRule::kMakeBound) CompleteBound(element.object, *rule.bound, result);
  if (rule.namesSchema) ReadNamedSchema(element.object, result);
  if (rule.objectClass) {
    ReadJoinedContents(element.object, result);
    // What the children added is remembered in the rule as a guess for the next such element. With
    // 3 values after the attributes and 5 now, it is 2, and a next element with 4 attributes
    // reserves room for 6.
    std::size_t values = ObjectAccessGuard(element.object)->GetValues().size();
    rule.childFields = static_cast<std::uint16_t>(values - element.attributes);
  }
  open_.pop_back();
}

/// Stores the text of a schema element that has just ended, and has the schema read.
void ParserImpl::ReadSchema(Result& result) {
  if (schemaMarkup_.IsEmpty()) return;
  String const text = schemaMarkup_.Take(namespaces_);
  // Skipped elements are not pushed, so the innermost open element is the one that contains the
  // schema.
  Object* const owner = open_.back().object;
  ObjectAccessGuard store(owner);
  String former;
  GetValue(*store, FieldDescriptor::GetSchemaField(), former);
  // An owner may have several schemas. Their texts are joined in the one field, but only the new
  // text is passed on for reading below.
  ReadValue(*store, FieldDescriptor::GetSchemaField(), (former + text).View(), result);
  if (!schemas_) return;
  // The result may hold earlier errors, so only those added from here on are counted.
  int const first = result.NumberOfErrors();
  schemas_->ReadText(owner, text, result);
  CountSchemaErrors(first, result);
}

// Does nothing when the class has no such field, the location is empty, or the load has no
// `schemas_`.
void ParserImpl::ReadNamedSchema(Object* object, Result& result) {
  FieldDescriptor* const field =
      ObjectAccessGuard(object)->GetClass()->FindExactField(u"schemaRef", kAttributes);
  String location;
  if (field) GetValue(*ObjectAccessGuard(object), field, location);
  if (location.IsEmpty() || !schemas_) return;
  int const first = result.NumberOfErrors();
  schemas_->ReadFile({object, field}, location, result);
  CountSchemaErrors(first, result);
}

// Any counted error makes `ReadValue` look for reduced values. A warning among them also sets
// `hasOtherSchema_`, which makes the comparison in `IsWhole` stricter.
void ParserImpl::CountSchemaErrors(int first, Result const& result) {
  for (int i = first; i < result.NumberOfErrors(); ++i) {
    Error const& error = *result.GetError(i);
    if (!TellsOfLoss(error)) continue;
    ++schemaErrors_;
    hasOtherSchema_ |= error.GetSeverity() == ErrorSeverity::Warning;
  }
}

void ParserImpl::End() {
  // Everything that points into the replaced trees has to go before `clear` destroys them;
  // otherwise the loop below would generate ids for dead objects.
  if (!replaced_.empty()) {
    HashSetOf<Object const*> gone;
    for (auto const& root : replaced_)
      ForEachInTree(root.get(), [&](Object* object) { gone.insert(object); });
    std::erase_if(*references_,
                  [&](ReferenceData const& reference) { return gone.contains(reference.owner); });
    std::erase_if(withoutId_, [&](Object const* object) { return gone.contains(object); });
    replaced_.clear();
  }
  // An id generated earlier could have clashed with one that stands further down in the document.
  for (Object* object : withoutId_) GenerateId(object, object->GetRoot());
  withoutId_.clear();
  for (int i = firstRoot_; i < roots_->GetSize(); ++i) {
    ObjectAccessGuard store(roots_->GetAt(i));
    store->ForgetRootChange();
    // An element is still open here only if the reading ended before its end tag, so the roots are
    // marked as incomplete.
    if (namespaces_.IsWithinElement()) store->SetCutOff();
  }
}

// --- Attributes ---

void ParserImpl::ReadAttributes(ClassData& object, ElementRule& rule, Texts names, Texts values,
                                Result& result) {
  // Room for all attributes and for as many child values as the last element with this rule had.
  object.ReserveValues(static_cast<int>(names.size()) + rule.childFields);
  for (std::size_t i = 0; i < names.size(); ++i) {
    FieldDescriptor* field = rule.FindAttribute(i, names[i]);
    // A null name, unlike an empty one, means that the parser could not deliver the attribute.
    if (!names[i].data()) {
      result.AddError(kFailure, "Unable to get an attribute (index:" + String(std::to_string(i).c_str()) +
                                    ") of: \"" + GetElementName(object) + "\"");
    } else if (!field) {
      ReadOtherAttribute(object, rule, names[i], values[i], result);
    } else if (field == FieldDescriptor::GetIdField()) {
      ReadId(object, rule, values[i], result);
    } else {
      ReadValue(object, field, values[i], result);
    }
  }
  ids_->RaiseHighestNumber(GetHighestNamed(object));
  // The quick test finds nothing missing for most complete elements. When it fails, a value may
  // just be the default and not be stored, so the slower check gets the names from the tag to
  // decide.
  if (options_.validates && !HasRequiredAttributes(object, rule)) {
    Result missing;
    CheckRequiredAttributes(object, missing, names);
    result.Merge(missing);
  }
}

void ParserImpl::ReadValue(ClassData& object, FieldDescriptor* field, std::u16string_view text,
                           Result& result) {
  // A schema that can't be read may have another default, so a save must write the value.
  ClassDescriptorImpl const* const owner = schemaErrors_ > 0 ? field->GetOwner() : nullptr;
  if (owner && owner->IsGeneric() && field->HasDefault()) field->SetOtherDefault();
  Result read = SetText(object, field, text, textOptions_);
  result.Merge(read);
  // Must follow `SetText`, because it compares the text with what is now stored.
  NoteReducedValue(object, field, text);
  ValueForm storage = field->GetValueForm();
  if ((storage != ValueForm::kUri && storage != ValueForm::kUris) || read.HasError()) return;
  if (FieldKey(field).MeansLoadFlag(field)) return;
  FieldData const* value = object.FindValue(field);
  int count = value && value->HasValue() ? static_cast<int>(value->GetURIs().size()) : 0;
  // Each URI of a list gets an entry of its own: two of them give the indexes 0 and 1. A value
  // that failed to parse gives none.
  for (int i = 0; i < count; ++i) references_->push_back({object.GetObject(), field, i});
}

void ParserImpl::NoteReducedValue(ClassData& object, FieldDescriptor* field, std::u16string_view text) {
  // The flag is never taken back within the reading, so once it is set the costly comparison is
  // left out.
  if (schemaErrors_ > 0 && !hasReducedValues_) {
    hasReducedValues_ = !IsWhole(object, field, text, hasOtherSchema_);
  }
}

void ParserImpl::ReadId(ClassData& object, ElementRule const& rule, std::u16string_view text,
                        Result& result) {
  // Under validation an id that the rule doesn't allow is dropped with a warning. Without
  // validation it is stored like any other.
  if (!rule.mayHaveId && options_.validates) {
    result.AddError(kUnknownName, ErrorSeverity::Warning,
                    "\"id\" is not an allowed attribute of: <" + GetElementName(object) + ">.");
    return;
  }
  lastId_.assign(text);
  StoredId id = StoredId::FromUTF16(text);
  // An empty id can't go into the table; the object waits in `withoutId_` for a generated one.
  if (id.IsEmpty()) {
    withoutId_.push_back(object.GetObject());
    return;
  }
  object.SetIdAlone(id);
  bool const isNew = ids_->Insert(id, object.GetObject());
  // A duplicate stays on the object in any case; it is an error only under validation, and only
  // for an object that has an owner.
  if (!isNew && options_.validates && object.GetOwner())
    result.AddError(kDuplicateId, "Duplicate id: " + String(text));
}

// The order of the tests matters. Declarations were handled at the start tag and must not become
// fields, and the schema location is recognised by the URI of its prefix, whatever the prefix is
// called. What remains is added to a class made at run time, or reported for others.
void ParserImpl::ReadOtherAttribute(ClassData& object, ElementRule& rule, std::u16string_view name,
                                    std::u16string_view text, Result& result) {
  if (IsDeclaration(name)) return;
  if (name == u"id" && !rule.objectClass->IsGeneric()) return ReadId(object, rule, text, result);
  std::size_t colon = name.find(u':');
  if (colon != name.npos && name.substr(colon + 1) == u"schemaLocation") {
    DocumentNamespace* space = namespaces_.Find(name.substr(0, colon));
    FieldDescriptor* field = rule.objectClass->FindField(u"schemaLocation", kAttributes);
    if (field && space && space->space.GetURI().View() == kInstanceNamespace)
      return ReadValue(object, field, text, result);
  }
  if (rule.objectClass->IsGeneric()) return ReadNewAttribute(object, rule, name, text, result);
  WarnOfAttribute(name, GetElementName(object), result);
}

/// Adds the attribute to the object's class, which was made at run time.
void ParserImpl::ReadNewAttribute(ClassData& object, ElementRule& rule, std::u16string_view name,
                                  std::u16string_view text, Result& result) {
  // An attribute without a prefix has no namespace in XML, so the default one isn't used here,
  // unlike for elements. With an unknown prefix the attribute is reported but still added, under
  // its full name such as "p:a".
  DocumentNamespace* space = nullptr;
  std::size_t colon = FindPrefixEnd(name);
  if (colon != name.npos) {
    space = namespaces_.Find(name.substr(0, colon));
    if (space) {
      name.remove_prefix(colon + 1);
    } else {
      result.AddError(kUnfitContent,
                      "Invalid XML namespace prefix: \"" + String(name.substr(0, colon)) + "\".");
    }
  }
  FieldDescriptor* field = UseAttributeField(*rule.objectClass, name, space ? &space->space : nullptr);
  if (!field) {
    result.AddError(kUnfitContent, ErrorSeverity::Warning,
                    "Cannot add attribute: \"" + String(name) + "\" to: <" + GetElementName(object) + ">");
  } else if (field == FieldDescriptor::GetIdField()) {
    ReadId(object, rule, text, result);
  } else {
    ReadValue(object, field, text, result);
  }
}

/// Returns false, too, when a value isn't stored because it is the default.
bool ParserImpl::HasRequiredAttributes(ClassData const& object, ElementRule const& rule) const {
  for (FieldDescriptor* field : rule.required) {
    if (!object.FindValue(field)) return false;
  }
  return true;
}

// --- Texts ---

void ParserImpl::Characters(std::u16string_view text) {
  // This test must come first, since `skipped_` is above 0 as well while a schema is being copied.
  // Texts may arrive in pieces, so they are appended and not read before the end tag.
  if (schemaMarkup_.IsOpen()) return schemaMarkup_.Characters(text);
  if (skipped_ == 0 && !open_.empty()) text_.append(text);
}

void ParserImpl::ReadText(OpenElement const& element, std::u16string_view text, Result& result) {
  ElementRule const& rule = *element.rule;
  if (rule.action == ElementRule::kKeepBound)
    return SetBoundPart(element.object, *rule.boundPart, text, result);
  ObjectAccessGuard store(element.object);
  if (rule.action == ElementRule::kKeepText) return ReadContentElement(*store, rule.field, text, result);
  ReadContent(*store, rule, text, result);
}

void ParserImpl::ReadContent(ClassData& object, ElementRule const& rule, std::u16string_view text,
                             Result& result) {
  FieldDescriptor* field = rule.content;
  // Blanks between child tags are mere layout, unless the content is a string, where they may be
  // the value.
  bool keepsBlanks = field && field->GetType() == kStringField;
  if (!keepsBlanks && IsBlank(text)) return;
  if (rule.objectClass->IsTransform()) {
    result.Merge(SetTransformContent(object, text));
    if (field && hasOtherSchema_) NoteReducedValue(object, field, text);
    return;
  }
  if (!field && rule.objectClass->IsGeneric()) field = UseContentField(*rule.objectClass);
  if (field) return ReadValue(object, field, text, result);
  result.AddError(kUnfitContent, "Unexpected element content: <" + rule.objectClass->GetName() + ">: >" +
                                     String(text) + "<");
}

// The first occurrence is stored at once; later ones are only collected, and the whole is stored
// at the parent's end tag. The numbers "1 2" and "3" become "1 2 3", while the texts "ab" and "cd"
// become "abcd".
void ParserImpl::ReadContentElement(ClassData& object, FieldDescriptor* field, std::u16string_view text,
                                    Result& result) {
  bool isText = field->GetValueForm() == ValueForm::kText;
  if (!isText && IsBlank(text)) return;
  FieldData const* former = object.FindValue(field);
  if (!former || !former->HasValue()) return ReadValue(object, field, text, result);
  if (schemaErrors_ > 0) hasReducedValues_ = true;  // the missing schema may have separate values
  Text& joined = UseJoinedText(object, field);
  if (!isText) joined += u' ';
  joined += text;
}

ParserImpl::Text& ParserImpl::UseJoinedText(ClassData& object, FieldDescriptor* field) {
  // The entries of one object lie together at the end, because those of its children are removed
  // at their end tags. The search can therefore stop at the first entry of another object.
  for (std::size_t i = joinedContents_.size(); i-- > 0 && joinedContents_[i].object == object.GetObject();) {
    if (joinedContents_[i].field == field) return joinedContents_[i].text;
  }
  String first;
  GetValue(object, field, first);
  return joinedContents_.emplace_back(JoinedContent{object.GetObject(), field, Text(first.View())}).text;
}

// Takes this object's entries off the end and replaces each first value with the joined one. An
// entry is removed only after its text has been read, as `content` refers into the list.
void ParserImpl::ReadJoinedContents(Object* object, Result& result) {
  while (!joinedContents_.empty() && joinedContents_.back().object == object) {
    JoinedContent const& content = joinedContents_.back();
    ReadValue(*ObjectAccessGuard(object), content.field, content.text, result);
    joinedContents_.pop_back();
  }
}

}  // namespace orvane_api
