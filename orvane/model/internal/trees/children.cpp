/*
 * Adds, deletes, lists and counts the children of an object, and works out the names under which
 * elements and attributes are written. A new child is made from a class name, a class value or its
 * field, and goes through `Attach`, which settles the field and the owner. Listing reads the lists
 * in place, whereas deleting finds its position again after each child, because a destructor may
 * change the lists. For element names, `GetElementTag` chooses between the names of the field and
 * of the class, and decides whose namespace applies.
 */
#include "orvane/model/internal/trees/children.h"

#include <climits>
#include <memory>
#include <utility>

#include "orvane/core/internal/codes.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/internal/values/values.h"

namespace orvane_api {

namespace {

Result FailToFindClass(String const& className) {
  return Result(kFailure, "Cannot find the class: \"" + className + "\".");
}

/// Calls the function for each child. The fields come in the reverse order in which they first got a value.
template <class Function>
void ForEachElement(Object const* owner, Function function) {
  ObjectAccessGuard store(owner);
  // The values and lists are read in place, so the function must not add or remove children.
  std::span<FieldData> values = store->GetValues();
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    if (!value->HoldsElements()) continue;
    for (Object* child : value->GetElements()) function(child);
  }
}

/// The value of an element field, null when it holds none.
FieldData* FindElements(ClassData& store ORVANE_LENT, FieldKey key) {
  FieldDescriptor* field = FindField(store, key, kElements);
  FieldData* value = field ? store.FindValue(field) : nullptr;
  return value && value->HoldsElements() ? value : nullptr;
}

/// Deletes the children for which the test holds. The destructor of one may delete others.
template <class Test>
void DeleteIf(Object* owner, Test test) {
  TreeWalker walker;
  // Only the owner is entered, so the walk stays with its direct children. `Next` finds the
  // field's value again on each step, which lets it go on after a deletion.
  walker.Enter(owner);
  while (Object* child = walker.Next()) {
    if (test(child)) delete child;
  }
}

// The object belongs to `made` until `Attach` has succeeded. On an error it is destroyed on
// return, and `child` keeps its former value.
Result AddMade(Object* owner, std::unique_ptr<Object> made, FieldKey field, bool needsId, Object*& child) {
  Object* const root = ObjectAccessGuard(owner)->GetRoot();
  if (needsId) UseIdTable(root).PrepareToInsert();
  Result result = Attach(made.get(), owner, field, Misfit::kError, false);
  if (result.HasError()) return result;
  child = made.release();
  // `Attach` leaves an id alone that was never set, so such an object gets its number here.
  if (needsId && ObjectAccessGuard(child)->GetStoredId().IsEmpty()) GenerateId(child, root);
  return result;
}

}  // namespace

Result AddElement(Object* owner, String const& className, FieldKey field, Object*& child) {
  ClassDescriptor* objectClass = className.IsEmpty() ? nullptr : ClassDescriptor::FindByName(className);
  if (!objectClass) {
    // With neither a class nor a field name, nothing tells what to make.
    if (className.IsEmpty() && field.GetName().IsEmpty()) return Result(kWrongArgument);
    // Also reached with a class name that isn't known: the field's class is then used in its
    // place.
    FieldDescriptor* known = FindField(*ObjectAccessGuard(owner), field, kElements);
    ClassDescriptorImpl* fieldClass = known ? known->GetFieldClass() : nullptr;
    if (!fieldClass) return Result(kFailure, "Unable to find class: \"" + className + "\".");
    objectClass = fieldClass->GetDescriptor();
    // Without a class name the field is settled here, and `Attach` fails if it is full. Otherwise
    // the key goes on as it was given, and a key that is only a name lets `Attach` choose a field
    // that fits the object.
    if (className.IsEmpty()) field = known;
  }
  std::unique_ptr<Object> made(objectClass->MakeObject());
  if (!made) return Result(kFailure, "Unable to create class: \"" + className + "\".");
  return AddMade(owner, std::move(made), field, objectClass->GetImplementation()->IsIdObject(), child);
}

Result AddElement(Object* owner, short classValue, FieldKey field, Object*& child) {
  ClassDescriptor* objectClass = ClassDescriptor::FindByClass(classValue);
  if (!objectClass) return Result(kFailure, String::Format("Unable to find class: \"%d\".", classValue));
  std::unique_ptr<Object> made(objectClass->MakeObject());
  if (!made) return Result(kFailure, String::Format("Unable to create class: \"%d\".", classValue));
  // Unlike the form with a class name, this one asks for an id whatever the class.
  return AddMade(owner, std::move(made), field, true, child);
}

Result DeleteElement(Object* child) {
  if (!child) return Result(kWrongArgument, "Element to delete is NULL.");
  delete child;
  return Result();
}

Result DeleteElements(Object* owner) {
  DeleteIf(owner, [](Object*) { return true; });
  return Result();
}

Result DeleteElementsByClass(Object* owner, String const& className) {
  ClassDescriptor* childClass = ClassDescriptor::FindByName(className);
  if (!childClass) return FailToFindClass(className);
  // Objects of derived classes are deleted too.
  DeleteIf(owner, [&](Object* child) { return child->IsSubClass(childClass->GetClass()) != 0; });
  return Result();
}

Result DeleteElementsByField(Object* owner, FieldKey field) {
  ObjectAccessGuard store(owner);
  FieldDescriptor* known = FindField(*store, field, kElements);
  // The value is looked up again after each deletion, as the destructor may have removed other
  // children or cleared the value. The loop ends only because a deleted child leaves its owner's
  // list. A field that isn't known deletes nothing and is no error.
  while (FieldData* value = known ? FindElements(*store, known) : nullptr) {
    Object* const child = value->GetElements().GetFirst();
    if (!child) break;
    delete child;
  }
  return Result();
}

void GetElements(Object const* owner, Array<Object*>& children) {
  // The children are added behind whatever the array already holds.
  ForEachElement(owner, [&](Object* child) { children.Add(child); });
}

Result GetElementsByClass(Object const* owner, String const& className, Array<Object*>& children) {
  ClassDescriptor* childClass = ClassDescriptor::FindByName(className);
  if (!childClass) return FailToFindClass(className);
  ForEachElement(owner, [&](Object* child) {
    if (child->IsSubClass(childClass->GetClass())) children.Add(child);
  });
  return Result();
}

Result GetElementsByField(Object const* owner, FieldKey field, Array<Object*>& children) {
  ObjectAccessGuard store(owner);
  // A field that the class doesn't have is an error, while one that just has no children succeeds
  // and adds nothing.
  if (!FindField(*store, field, kElements)) {
    return Result(kFailure, "\"" + field.GetName() + "\" is not an allowed element field of: \"" +
                                owner->GetClassName() + "\".");
  }
  if (FieldData* value = FindElements(*store, field)) {
    for (Object* child : value->GetElements()) children.Add(child);
  }
  return Result();
}

namespace {

/// Calls `isFound` with the children in `field`, or in each field if that is empty, until it returns true.
template <class Function>
void FindInLists(Object const* owner, String const& field, Function isFound) {
  ObjectAccessGuard store(owner);
  if (!field.IsEmpty()) {
    // A name that isn't known gives no call at all, so callers end up with their starting values:
    // a count of 0 or a null child.
    FieldData const* value = FindElements(*store, field);
    if (value) isFound(value->GetElements());
    return;
  }
  std::span<FieldData> values = store->GetValues();
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    if (value->HoldsElements() && isFound(value->GetElements())) return;
  }
}

}  // namespace

int CountElements(Object const* owner, String const& field) {
  std::uint32_t count = 0;
  FindInLists(owner, field, [&](ElementList const& children) {
    count += children.GetSize();
    // Returning false goes on to the next field, so all lists are counted.
    return false;
  });
  return static_cast<int>(count);
}

int CountElements(Object const* owner, ClassFilter filter, String const& field) {
  constexpr std::uint32_t kAll = INT_MAX;
  std::uint32_t rest = kAll;
  FindInLists(owner, field, [&](ElementList const& children) { return children.FindOfClass(filter, rest); });
  // `FindOfClass` lowers `rest` by one for each match that it passes over. Starting from INT_MAX
  // it runs through all lists, and after three matches `rest` is INT_MAX - 3, which gives 3.
  return static_cast<int>(kAll - rest);
}

Object* GetElementAt(Object const* owner, ClassFilter filter, int index, String const& field) {
  Object* found = nullptr;
  auto rest = static_cast<std::uint32_t>(index);
  FindInLists(owner, field, [&](ElementList const& children) {
    // `rest` carries over from list to list, so the index counts the matching children of all
    // searched fields together.
    found = children.FindOfClass(filter, rest);
    return found != nullptr;
  });
  return found;
}

Object* GetElementAt(Object const* owner, String const& field, int index) {
  Object* found = nullptr;
  // A negative index turns into a huge number, such as 4294967295 for -1, which lies beyond the
  // lists and gives null.
  auto rest = static_cast<std::uint32_t>(index);
  FindInLists(owner, field, [&](ElementList const& children) {
    std::uint32_t const size = children.GetSize();
    if (rest < size) {
      found = children.GetAt(rest);
      return true;
    }
    // For lists of 2 and 3 children and index 3, the first list leaves 1, and the second child of
    // the second list is found.
    rest -= size;
    return false;
  });
  return found;
}

// --- Names ---

FieldDescriptor* FindFieldOf(Object const* owner, Object const* child) {
  ObjectAccessGuard store(owner);
  for (FieldData const& value : store->GetValues()) {
    if (value.HoldsElements() && value.GetElements().Contains(child)) return value.GetField();
  }
  return nullptr;
}

namespace {

/// Whether a class replaces `other` by equivalence, and so keeps its element name in fields for that class.
bool ReplacesClass(ClassDescriptorImpl* objectClass, ClassDescriptorImpl* other) {
  // The search begins with the class's own equivalence class, so a class doesn't count as
  // replacing itself. If A leads to B and B to C, then A replaces both B and C. A null `other` is
  // never matched, as the loop ends first.
  while ((objectClass = objectClass->GetEquivalenceClass())) {
    if (objectClass == other) return true;
  }
  return false;
}

ElementName ChooseElementName(ClassDescriptorImpl* childClass, FieldDescriptor* field) {
  ClassDescriptorImpl* const fieldClass = field->GetFieldClass();
  // `ReplacesClass` isn't enough here: another document's schema may have changed the equivalence class.
  bool const hasOwnName =
      childClass->IsFromDocument() && childClass != fieldClass && childClass->GetEquivalenceClass();
  // The class gives the name if the field has none to write, or if the child's class stands in for
  // the field's class. In other cases the field's name is used.
  bool isNamedByClass =
      field->GetOutputName().IsEmpty() || hasOwnName || ReplacesClass(childClass, fieldClass);
  return isNamedByClass ? ElementName::kOutputNameOfClass : ElementName::kOutputNameOfField;
}

String const& GetText(ElementName name, ClassDescriptorImpl const& childClass, FieldDescriptor const& field) {
  switch (name) {
    case ElementName::kNameOfField:
      return field.GetName();
    case ElementName::kOutputNameOfField:
      return field.GetOutputName();
    // Also covers `kUnset`, but `GetElementTag` has replaced that by a real choice before.
    default:
      return childClass.GetOutputName();
  }
}

/// Whether an element is in the namespace of the field's owner rather than in that of its own class.
bool BelongsToOwner(String const& element, ClassDescriptorImpl& childClass, FieldDescriptor const& field) {
  // A generic class, or one with a prefix of its own, keeps its own namespace in any field.
  if (childClass.IsGeneric() || !childClass.GetNamespacePrefix().IsEmpty()) return false;
  // Run-time classes may hold elements of the format, which have no prefix and keep their own namespace.
  bool const isOwnName = field.GetOwner()->IsGeneric() && element == childClass.GetOutputName();
  return !isOwnName && !field.GetOutputName().IsEmpty() && !field.GetNamespacePrefix().IsEmpty();
}

}  // namespace

ElementTag GetElementTag(ClassDescriptorImpl& childClass, FieldDescriptor& field, ElementName name) {
  if (name == ElementName::kUnset) name = ChooseElementName(&childClass, &field);
  String const& written = GetText(name, childClass, field);
  // If the field declares elements, the origin of the name decides: a name from the field belongs
  // to the field's owner, one from the class to the class. Other fields need the closer look at
  // prefixes.
  bool const isOfOwner = field.DeclaresElements() ? name != ElementName::kOutputNameOfClass
                                                  : BelongsToOwner(written, childClass, field);
  return {written, isOfOwner ? *field.GetOwner() : childClass};
}

namespace {

/// Attributes of some classes begin with a lower-case letter, however they are registered.
bool IsWrittenLowered(FieldDescriptor const& attribute) {
  std::u16string_view const name = attribute.GetOutputName().View();
  return attribute.GetOwner()->HasLenientNames() && !name.empty() && name[0] >= u'A' && name[0] <= u'Z' &&
         !name.starts_with(u"Xmlns");  // that would declare a namespace
}
// The distance between the cases in ASCII, 32. It is right only for A to Z, which
// `IsWrittenLowered` checks.
constexpr char16_t kToLower = u'a' - u'A';

}  // namespace

String GetAttributeName(FieldDescriptor const& attribute) {
  String name = attribute.GetOutputName();
  if (IsWrittenLowered(attribute)) name[0] += kToLower;
  return name;
}

bool HasAttributeName(FieldDescriptor const& attribute, std::u16string_view name) {
  std::u16string_view const known = attribute.GetOutputName().View();
  if (!IsWrittenLowered(attribute)) return EqualText(known, name);
  // Compares without building the lowered string. For the known name "Width", "width" passes since
  // 'w' is 'W' + 32 and the rest is equal, while "Width" itself fails. The test for an empty name
  // must come before the access to its first letter.
  return !name.empty() && name[0] == known[0] + kToLower && EqualText(known.substr(1), name.substr(1));
}

String const& GetChildElementName(Object const* owner, Object const* child, String* prefix) {
  if (!child) return String::EmptyString();
  ObjectAccessGuard store(child);
  ClassDescriptorImpl* childClass = store->GetClass();
  FieldDescriptor* field = FindFieldOf(owner, child);
  // On this way out, as for a null child, `prefix` is left as it was.
  if (!childClass || !field) return String::EmptyString();
  ElementTag const tag = GetElementTag(*childClass, *field, store->GetElementName());
  if (prefix) *prefix = tag.namespaceClass.GetNamespacePrefix();
  // The tag ends with this call, so its name has to be a reference to a string that the class or
  // the field keeps.
  return tag.name;
}

String const& GetElementName(Object const* object) {
  ObjectAccessGuard store(object);
  // With an owner the name depends on the field that holds the object; only a root is named by its
  // class alone.
  if (store->GetOwner()) return GetChildElementName(store->GetOwner(), object);
  ClassDescriptorImpl* objectClass = store->GetClass();
  if (!objectClass) return String::EmptyString();
  // For a request, callers expect the name of the class, though it is written as <ORVANERequest>.
  return objectClass->GetName() == u"Document" ? GetDocumentElementName(*objectClass)
                                               : objectClass->GetOutputName();
}

String const& GetDocumentElementName(ClassDescriptorImpl const& documentClass) {
  // Static because the function returns references, and these two strings are not kept in the
  // class.
  static String const kDocument(u"ORVANE"), kRequest(u"ORVANERequest");
  String const& name = documentClass.GetName();
  return name == u"Document" ? kDocument : name == u"RequestDocument" ? kRequest : name;
}

}  // namespace orvane_api
