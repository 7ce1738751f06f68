/*
 * Reads and writes references, compares classes by name, and provides the steps of which calls
 * consist. Reading goes through `GetTargets`, which takes known targets straight from the stored
 * value and makes `Reference` objects only when it must. The free functions return a `Result` or
 * throw `Exception`. The methods of `Steps` hand each `Result` to `Check` instead, which keeps it
 * and throws `End` on an error, for `Run` to catch.
 */
#include "orvane/structure/internal/steps.h"

#include <algorithm>

#include "orvane/core/exception.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {

namespace {

/// Whether `name` means this class. Of several classes with the name, it means the format's own, or else the
/// one that `FindByName` finds.
bool HasName(ClassDescriptorImpl* objectClass, std::u16string_view name) {
  if (objectClass->GetName().View() != name) return false;
  return objectClass->IsInFormatNamespace() ||
         ClassDescriptor::FindByName(String(name)) == objectClass->GetDescriptor();
}

}  // namespace

bool Is(Object const* object, std::u16string_view className) {
  ClassDescriptorImpl* const objectClass = object ? ObjectAccessGuard(object)->GetClass() : nullptr;
  return objectClass && HasName(objectClass, className);
}

// Climbs from the object's class through its base classes until one has the name. Null objects,
// and objects without a class, give false.
bool IsKindOf(Object const* object, std::u16string_view className) {
  ClassDescriptorImpl* objectClass = object ? ObjectAccessGuard(object)->GetClass() : nullptr;
  while (objectClass && !HasName(objectClass, className)) objectClass = objectClass->GetBaseClass();
  return objectClass != nullptr;
}

// --- References ---

bool Contains(Targets const& targets, Object const* object) {
  return std::ranges::find(targets, object, &Target::object) != targets.end();
}

FieldDescriptor* FindAttribute(Object const* object, std::u16string_view name) {
  ClassDescriptorImpl* const objectClass = ObjectAccessGuard(object)->GetClass();
  return objectClass ? objectClass->FindField(name, kAttributes) : nullptr;
}

namespace {

/// The fast path for references whose targets are all known, as most are: it makes no `Reference` objects.
/// Returns false, and reads nothing, when it doesn't apply.
bool ReadKnownTargets(Object* object, FieldDescriptor* attribute, Targets& targets) {
  ObjectAccessGuard store(object);
  FieldData const* const value = store->FindValue(attribute);
  // Without a set value the slow path has to run, because it gives the warning that callers
  // expect.
  if (!value || !value->IsSet()) return false;
  if (value->HoldsIds()) {
    // An id that leads nowhere still gets an entry, with `isFound` false, so that the targets
    // match the references one to one. It doesn't call for the slow path, even when the caller
    // wants to resolve.
    for (StoredId const id : value->GetIds()) {
      Object* const target = FindTarget(*store, id);
      targets.push_back({target, target != nullptr});
    }
    return true;
  }
  if (!value->HoldsURIs()) return false;
  auto const uris = value->GetURIs();
  // All are checked before the first is added, as the slow path appends to the same list. If one
  // of three has no object yet, all three are read there, and their order stays.
  if (!std::ranges::all_of(uris, [](ExternalRep const* uri) { return uri->GetObject() != nullptr; })) {
    return false;
  }
  for (ExternalRep const* uri : uris) targets.push_back({uri->GetObject(), true});
  return true;
}

Result GetTargets(Object* object, char16_t const* name, Targets& targets, bool resolve) {
  targets.clear();
  FieldDescriptor* const attribute = FindAttribute(object, name);
  if (attribute && ReadKnownTargets(object, attribute, targets)) return Result();
  Array<Reference> references;
  Result const result = GetValue(*ObjectAccessGuard(object), String(name, -1), references, resolve);
  // Runs even after an error, so the targets may be filled although the result tells of a failure.
  // A handle can have data but no object, which gives a target that is found and yet null.
  for (Reference const& reference : references) {
    Handle const& handle = reference.GetHandle();
    targets.push_back({handle.GetObject(), handle.GetData() != nullptr});
  }
  return result;
}

}  // namespace

Result ReadTargets(Object* object, char16_t const* attribute, Targets& targets) {
  return GetTargets(object, attribute, targets, false);
}

Result ResolveTargets(Object* object, char16_t const* attribute, Targets& targets) {
  return GetTargets(object, attribute, targets, true);
}

Result AddReference(Object* object, char16_t const* name, Object* target) {
  FieldDescriptor* const attribute = FindAttribute(object, name);
  ObjectAccessGuard store(object);
  return attribute ? AddReferenceTo(*store, attribute, target)
                   : AddReferenceTo(*store, String(name, -1), target);
}

void ThrowIfFailed(Result const& result) {
  if (result.HasError()) throw Exception(result.GetCode(), result.GetMessage());
}

Targets ResolveOrThrow(Object* object, char16_t const* name) {
  FieldDescriptor* const attribute = FindAttribute(object, name);
  Targets targets;
  // A missing value is no failure and gives an empty list. An attribute that the class doesn't
  // have still goes on, so that an error from reading it is thrown.
  if (attribute && !ObjectAccessGuard(object)->FindValue(attribute)) return targets;
  ThrowIfFailed(ResolveTargets(object, name, targets));
  return targets;
}

// --- Texts ---

TextIs::TextIs(char16_t const* attribute, String const& text)
    : attribute_(attribute), text_(StoredText::FromUTF16(text.View())) {}

// The attribute is looked up for each object, since their classes may differ. The form is checked
// before the text is read, so a value of another form is just no match.
bool TextIs::operator()(Object const* object) const {
  FieldDescriptor* const attribute = FindAttribute(object, attribute_);
  ObjectAccessGuard const store(object);
  FieldData const* const value = attribute ? store->FindValue(attribute) : nullptr;
  return value && value->HasValue() && value->GetValueForm() == ValueForm::kText &&
         value->GetText().GetUTF8() == text_.GetUTF8();
}

// --- Steps ---

void Steps::CheckArguments(std::initializer_list<Argument> arguments) {
  // Goes through all arguments before it throws, so that one call reports each wrong one.
  for (Argument const& argument : arguments) {
    if (!argument.isRight) result_.AddError(kWrongArgument, argument.name);
  }
  if (result_.HasError()) throw End();
}

void Steps::Fail(String const& message, int code) {
  // Adds to the result, where `Check` would replace it.
  result_.AddError(code, message);
  throw End();
}

// Resolves the whole list although only the first target is returned, so an error in a later
// reference ends the call too. An empty list gives a null target that isn't found.
Target Steps::Resolve(Object* object, char16_t const* attribute) {
  Targets const targets = ResolveAll(object, attribute);
  return targets.empty() ? Target() : targets[0];
}

Target Steps::Read(Object* object, char16_t const* attribute) {
  Targets targets;
  Check(ReadTargets(object, attribute, targets));
  return targets.empty() ? Target() : targets[0];
}

Targets Steps::ResolveAll(Object* object, char16_t const* attribute) {
  Targets targets;
  Check(ResolveTargets(object, attribute, targets));
  return targets;
}

Object* Steps::ResolvePlaced(Object* usage) {
  // Goes by the object and not by `isFound`: a "partRef" that is found but has no object also
  // leads on to "instancedRef".
  Object* const part = Resolve(usage, u"partRef").object;
  return part ? part : Resolve(usage, u"instancedRef").object;
}

namespace {

VectorOf<Object*> Select(Object* start, String const& className, bool isDeep) {
  VectorOf<Object*> selected;
  ClassDescriptor const* const wanted = ClassDescriptor::FindByName(className);
  // An unknown class name looks like a search without hits, so the caller gets the same warning.
  if (!wanted) return selected;
  TreeWalker walker;
  walker.Enter(start);
  while (Object* const object = walker.Next()) {
    if (object->Is(wanted->GetClass())) selected.push_back(object);
    // Objects that were selected are entered as well, so matches within matches are found.
    if (isDeep) walker.Enter(object);
  }
  return selected;
}

// Only a warning, so `Check` lets the call go on with an empty selection.
Result WarnOfNone(VectorOf<Object*> const& selected) {
  return selected.empty() ? Result(kNothingSelected, ErrorSeverity::Warning, "No objects selected")
                          : Result();
}

}  // namespace

VectorOf<Object*> Steps::SelectChildren(Object* object, String const& className) {
  VectorOf<Object*> selected = Select(object, className, false);
  Check(WarnOfNone(selected));
  return selected;
}

VectorOf<Object*> Steps::SelectBelow(Object* object, String const& className) {
  VectorOf<Object*> selected = Select(object, className, true);
  Check(WarnOfNone(selected));
  return selected;
}

String Steps::GetText(Object const* object, char16_t const* attribute) {
  String text;
  Check(object->GetAttributeValue(String(attribute, -1), text));
  return text;
}

// Starts with the object itself, so a Document gives itself. Null fails with the same message as a
// chain of owners without a Document.
Object* Steps::GetDocument(Object* object) {
  while (object && !Is(object, u"Document")) object = object->GetOwner();
  Require(object, "Could not find a Document.");
  return object;
}

ClassDescriptor& Steps::FindClass(String const& name) {
  ClassDescriptor* const found = ClassDescriptor::FindByName(name);
  if (!found) Fail("Could not find \"" + name + "\" ClassDescriptor.");
  return *found;
}

std::unique_ptr<Object> Steps::Make(ClassDescriptor const& objectClass, String const& name,
                                    char const* suffix, char const* article) {
  std::unique_ptr<Object> made(objectClass.MakeObject());
  // `Fail` throws, so the caller never gets null. With the default article and suffix, the name
  // "ProductInstance" gives "Could not make a ProductInstance."
  if (!made) Fail(String("Could not make ") + article + " " + name + suffix + ".");
  return made;
}

std::unique_ptr<Object> Steps::Make(String const& className, char const* article) {
  ClassDescriptor const* const objectClass = ClassDescriptor::FindByName(className);
  if (!objectClass) Fail(String("Could not make ") + article + " " + className + ".");
  return Make(*objectClass, className, "", article);
}

Object* Steps::Attach(std::unique_ptr<Object> child, Object* owner) {
  // The child is released only after it has been attached. If that fails, the exception leaves
  // while `child` still owns the object, which is then deleted.
  Attach(child.get(), owner);
  return child.release();
}

void Steps::AddReference(Object* object, char16_t const* attribute, Object* target) {
  // Without the namespace, the name would mean this method and not the free function.
  Check(orvane_api::AddReference(object, attribute, target));
}

// Success replaces the result so far, so an earlier warning such as "No objects selected" no
// longer reaches the caller.
void Steps::SetText(Object* object, char16_t const* attribute, String const& text) {
  Check(object->SetAttributeValue(String(attribute, -1), text));
}

}  // namespace orvane_api
