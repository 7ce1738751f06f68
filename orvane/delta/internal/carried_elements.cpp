/*
 * Carries elements between documents and deltas in both directions. On the way out, AppendCopy
 * makes a childless copy and puts it under an operation or under the copy of its owner, as a
 * generic element where the name doesn't lead to the class. On the way in, ElementPlacer chooses a
 * field from name and class, rebuilds a generic element in the field's class if it has to, and
 * attaches it. Both ways go through AttachAsItIs where no new id may appear. A new object belongs
 * to a unique_ptr or to the loose elements until a tree takes it.
 */
#include "orvane/delta/internal/carried_elements.h"

#include "orvane/core/internal/codes.h"
#include "orvane/documents/internal/reading/element_rules.h"
#include "orvane/documents/internal/reading/run_time_classes.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/objects/tree_walker.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/internal/values/values.h"
#include "orvane/schema60/delta.h"

namespace orvane_api {
namespace {

ClassDescriptorImpl& GetClass(Object const* object) { return *ObjectAccessGuard(object)->GetClass(); }

/// The field for elements of a name, if it takes the class. Null when there is none.
FieldDescriptor* FindField(ClassDescriptorImpl& ownerClass, String const& name,
                           ClassDescriptorImpl& elementClass) {
  // A field of that name with an unrelated class gives null, just like a missing name. ChooseField
  // and Choose therefore look the name up themselves when they need to tell the two apart.
  FieldDescriptor* const field = ownerClass.FindExactField(name.View(), kElements);
  return field && elementClass.IsSubClass(field->GetClassValue()) ? field : nullptr;
}

/// The first field that takes the class.
FieldDescriptor* FindField(ClassDescriptorImpl& ownerClass, ClassDescriptorImpl& elementClass) {
  // The order of GetAllFields decides when several fields take the class. CopyByName relies on
  // this: it falls back on the class name only if this search leads to the element's own field.
  for (FieldDescriptor* field : ownerClass.GetAllFields()) {
    if (field->IsElement() && !field->GetName().IsEmpty() && elementClass.IsSubClass(field->GetClassValue()))
      return field;
  }
  return nullptr;
}

/// The field for an element if no class describes the element or its owner; null for any other.
FieldDescriptor* UseFieldForUnknown(ClassDescriptorImpl& ownerClass, String const& name,
                                    ClassDescriptorImpl& elementClass) {
  // A generic owner is asked for a child field of that name, whatever the element's class is. A
  // described owner gives a field here only for a generic element.
  if (ownerClass.IsGeneric()) return UseChildField(ownerClass, name.View(), elementClass);
  return elementClass.IsGeneric() ? FindFieldForUnknown(ownerClass) : nullptr;
}

// --- Copies ---

void SetAttribute(Object* element, String const& name, String const& text) {
  ClassDescriptorImpl& elementClass = GetClass(element);
  SetValue(*ObjectAccessGuard(element), UseAttributeField(elementClass, name.View(), nullptr), text);
}

void SetContentText(Object* element, String const& text) {
  SetValue(*ObjectAccessGuard(element), UseContentField(GetClass(element)), text);
}

std::unique_ptr<Object> MakeGeneral(String const& name, Namespace const& space) {
  return std::unique_ptr<Object>(MakeRunTimeClass(name.View(), &space, nullptr)->MakeObject());
}

/// Null when the owner has no place for the element.
Object* Append(std::unique_ptr<Object> element, Object* owner, FieldDescriptor* field, IdTable& ids) {
  // Ownership is given up only after AppendChild has succeeded. Otherwise the element is destroyed
  // on return.
  return AppendChild(element.get(), owner, field, ids) ? element.release() : nullptr;
}

Object* AppendGeneral(std::unique_ptr<Object> element, String const& name, Object* owner, IdTable& ids) {
  // The field is looked up in a statement of its own, because the next one moves `element` away
  // and its class could no longer be read.
  FieldDescriptor* const field = UseChildField(GetClass(owner), name.View(), GetClass(element.get()));
  return Append(std::move(element), owner, field, ids);
}

/// A copy of a generic class, which has only the element's name, and takes any attribute and child.
std::unique_ptr<Object> CopyAsGeneral(Object* element, String const& name, Namespace const& space,
                                      IdTable& ids) {
  std::unique_ptr<Object> copy = MakeGeneral(name, space);
  ObjectAccessGuard store(element);
  // Only a stored id is copied, so an element without one gets a copy without one. The generic
  // class needs its "id" field before the id is set.
  if (!store->GetStoredId().IsEmpty()) {
    UseAttributeField(GetClass(copy.get()), u"id", nullptr);
    copy->SetId(element->GetId());
  }
  for (FieldData const& value : store->GetValues()) {
    FieldDescriptor* const field = value.GetField();
    // Child elements are left out, since DeltaMaker calls AppendCopy for them one by one.
    if (!value.IsSet() || value.HoldsElements()) continue;
    String text;
    GetValue(*store, field, text);
    if (field->IsContent()) {
      SetContentText(copy.get(), text);
    } else if (field->GetType() == kContentElementField) {
      // Such a field becomes a generic child with the text as its content: a field "a" with the
      // text "5" gives a child "a" that contains "5".
      std::unique_ptr<Object> child = MakeGeneral(field->GetName(), space);
      SetContentText(child.get(), text);
      AppendGeneral(std::move(child), field->GetName(), copy.get(), ids);
    } else {
      SetAttribute(copy.get(), field->GetOutputName(), text);
    }
  }
  return copy;
}

/// Whether the name belongs to a class that was described, not to a generic one.
bool IsTaken(String const& name, Namespace const& space) {
  // A name that isn't registered is free, and so is one that only a generic class has.
  ClassDescriptorImpl* const named = ClassRegistry::Get().Find(name.View(), space);
  return named && !named->IsGeneric();
}

/// A copy that is identified by its name. Null when the name means another class, and the element's class
/// doesn't select its field.
std::unique_ptr<Object> CopyByName(Object* element, FieldDescriptor* field, IdTable& ids, String& name,
                                   Result& result) {
  String prefix;
  name = GetChildElementName(element->GetOwner(), element, &prefix);
  ClassDescriptorImpl& elementClass = GetClass(element);
  Namespace* const space = Namespace::FindByPrefix(prefix.View());
  // A plain copy will do if the name is the one of the class, or if the prefix leads to no
  // namespace. A different name that is free gives a generic copy under that name. If a described
  // class has the name, the copy goes by its class name instead, and `name` tells the caller so;
  // this needs the first field that takes the class to be the element's own.
  if (!(name == elementClass.GetOutputName()) && space) {
    if (!IsTaken(name, *space)) return CopyAsGeneral(element, name, *space, ids);
    if (FindField(GetClass(element->GetOwner()), elementClass) != field) return nullptr;
    name = elementClass.GetOutputName();
  }
  return CopyAlone(element, result);
}

/// Attaches an element. If it has no id, it doesn't get one.
Result AttachAsItIs(Object* element, Object* owner, FieldKey field) {
  bool const lacksId = ObjectAccessGuard(element)->GetStoredId().IsEmpty();
  // A default StoredId fills the gap while Attach runs. The empty one is put back afterwards, also
  // when attaching has failed.
  if (lacksId) ObjectAccessGuard(element)->SetIdAlone(StoredId());
  Result result = Attach(element, owner, field, Misfit::kError, false);
  if (lacksId) ObjectAccessGuard(element)->SetIdAlone(StoredId::Empty());
  return result;
}

}  // namespace

std::unique_ptr<Object> CopyAlone(Object const* element, Result& result) {
  Object* copy = nullptr;
  result.Merge(element->Copy(copy, Object::kCopyReferenceTexts));
  return std::unique_ptr<Object>(copy);
}

// Must be built while the element is still attached, since it reads the owner from it. `owner` is
// declared before `field` and is therefore set when FindFieldOf uses it; changing the order of the
// members would break this.
Place::Place(Object* element)
    : owner(element->GetOwner()),
      field(FindFieldOf(owner, element)),
      name(ObjectAccessGuard(element)->GetElementName()) {}

Result Place::Take(Object* element) const {
  Result result = AttachAsItIs(element, owner, field);
  if (element->GetOwner()) ObjectAccessGuard(element)->SetElementName(name);
  return result;
}

Object* AppendCopy(Object* element, FieldDescriptor* field, Object* owner, Object* delta, Result& result) {
  IdTable& ids = UseIdTable(delta);
  // If the new owner has the same class as the old one, `field` is valid there too, and the
  // element name can be carried over. Otherwise only the name can tell where the element belongs.
  bool const isLikeOwner = &GetClass(owner) == &GetClass(element->GetOwner());
  if (isLikeOwner) {
    std::unique_ptr<Object> made = CopyAlone(element, result);
    Object* const copy = made ? Append(std::move(made), owner, field, ids) : nullptr;
    if (copy) ObjectAccessGuard(copy)->SetElementName(ObjectAccessGuard(element)->GetElementName());
    return copy;
  }
  String name;
  std::unique_ptr<Object> copy = CopyByName(element, field, ids, name, result);
  if (!copy) {
    result.Merge(HasNoPlaceFor(element, owner));
    return nullptr;
  }
  if (!owner->IsSubClass(orvane60::orvaneClassDeltaOperation))
    return AppendGeneral(std::move(copy), name, owner, ids);
  // AttachAsItIs doesn't touch the unique_ptr. So the copy is released only if it has an owner
  // afterwards, and a refused one is destroyed on return.
  result.Merge(AttachAsItIs(copy.get(), owner, String()));
  return copy->GetOwner() ? copy.release() : nullptr;
}

// --- Places ---

Object* ElementPlacer::GetPlaced(Object* element) const {
  auto const found = rebuilt_.find(element);
  return found == rebuilt_.end() ? element : found->second;
}

Object* ElementPlacer::Place(Object* element, String const& name, Object* owner, Result& result) {
  VectorOf<Placement> placements;
  // A stack replaces recursion. If A is rebuilt as A' and has the children B and C, the placements
  // become A', C, B, and going through them in reverse attaches B, C and then A'. Nothing is
  // attached while the children are being walked.
  VectorOf<Task> tasks = {{element, name, owner}};
  while (!tasks.empty()) {
    Task const task = std::move(tasks.back());
    tasks.pop_back();
    Placement const placement = Choose(task, result);
    if (!placement.element) continue;
    placements.push_back(placement);
    // An element that is used as it is brings its children along. Only a rebuilt one must have
    // them handed over, each with a choice of its own, because its class can have other fields for
    // them.
    if (placement.element == task.element) continue;
    rebuilt_[task.element] = placement.element;
    TreeWalker walker;
    walker.Enter(task.element);
    while (Object* child = walker.Next())
      tasks.push_back({child, child->GetElementName(), placement.element});
  }

  // In reverse, inner elements are attached before their owners, so that only one element at a time changes
  // its tree. Siblings get their own order back, which the stack has reversed.
  bool isPlaced = false;
  // The placement of `element` itself is the first in the list and so the last to be attached,
  // which leaves its outcome in `isPlaced`. If there was none for it, the list is empty and the
  // result is null.
  for (auto placement = placements.rbegin(); placement != placements.rend(); ++placement) {
    isPlaced = Attach(*placement, result);
  }
  return isPlaced ? GetPlaced(element) : nullptr;
}

bool ElementPlacer::Move(Object* element, String const& name, Object* owner, Result& result) {
  // Skips Choose, where rebuilding is decided, so the caller's pointer stays the one in the
  // document.
  return Attach({element, owner, ChooseField(element, name, owner)}, result);
}

bool ElementPlacer::Attach(Placement const& placement, Result& result) {
  auto const [element, owner, field] = placement;
  loose_.TakeOut(element);
  // A null field becomes an empty name, which leaves the choice of the field to attaching. The
  // outcome is kept apart from `result`, which can already hold errors of other elements.
  Result const attached = AttachAsItIs(element, owner, field ? FieldKey(field) : String::EmptyString());
  result.Merge(attached);
  if (!attached.Ok()) return false;
  // A generic element has its name from its class alone.
  if (GetClass(element).IsGeneric() && !GetClass(owner).IsGeneric())
    ObjectAccessGuard(element)->SetElementName(ElementName::kOutputNameOfClass);
  return true;
}

/// Returns null for the first field that takes the element.
FieldDescriptor* ElementPlacer::ChooseField(Object* element, String const& name, Object* owner) {
  ClassDescriptorImpl& elementClass = GetClass(element);
  ClassDescriptorImpl& ownerClass = GetClass(owner);
  // A field with exactly this name settles the matter, even one that isn't for elements: the
  // answer is then that field or null, and no other field is tried. Choose builds on this null.
  if (ownerClass.FindExactField(name.View(), kAllFields)) return FindField(ownerClass, name, elementClass);
  if (FieldDescriptor* const field = FindFieldByEquivalence(ownerClass, elementClass)) return field;
  bool const isDescribed = FindField(ownerClass, elementClass);
  return isDescribed ? nullptr : UseFieldForUnknown(ownerClass, name, elementClass);
}

/// Returns no element if its text went into the owner, or if it can't be rebuilt.
ElementPlacer::Placement ElementPlacer::Choose(Task const& task, Result& result) {
  FieldDescriptor* const field = ChooseField(task.element, task.name, task.owner);
  FieldDescriptor* const named = GetClass(task.owner).FindExactField(task.name.View(), kAllFields);
  // Only a generic element whose name matches a field that didn't take it goes on from here. The
  // others are placed as they are, with a null field where none was chosen.
  if (field || !named || !GetClass(task.element).IsGeneric()) return {task.element, task.owner, field};
  if (named->GetType() == kContentElementField) {
    String text;
    task.element->GetContent(text);
    result.Merge(SetValue(*ObjectAccessGuard(task.owner), named, text));
    return {};
  }
  if (!named->IsElement() || !named->GetFieldClass()) return {task.element, task.owner, nullptr};
  // If rebuilding fails, the placement has a null element, and Place skips it together with its
  // children.
  return {Rebuild(task.element, *named->GetFieldClass(), result), task.owner, named};
}

Object* ElementPlacer::Rebuild(Object* element, ClassDescriptorImpl& elementClass, Result& result) {
  std::unique_ptr<Object> object(elementClass.MakeObject());
  if (!object) {
    result.AddError(kFailure, "Unable to create class: \"" + elementClass.GetName() + "\".");
    return nullptr;
  }
  // The loose elements own the new object until Attach takes it out again, so it isn't lost if a
  // later step fails.
  Object* const made = loose_.Take(std::move(object));
  ObjectAccessGuard from(element), to(made);
  if (!from->GetStoredId().IsEmpty()) to->SetIdAlone(from->GetStoredId().Share());
  to->TakeReferencesTo(*from);
  // Attributes come first, since they can tell how to read the content.
  for (bool const isContent : {false, true}) {
    for (FieldData const& value : from->GetValues()) {
      // The first pass handles the attributes and the second one the content. Children are left to
      // Place, which gives them tasks of their own.
      if (!value.IsSet() || value.HoldsElements() || value.GetField()->IsContent() != isContent) continue;
      String const& name = value.GetField()->GetName();
      String text;
      GetValue(*from, value.GetField(), text);
      // Values are matched by name, since the two objects have different classes. The generic
      // element holds references as plain texts, so they are translated once the new class shows
      // that the field is a reference.
      FieldDescriptor* const field = orvane_api::FindField(*to, name);
      result.Merge(SetValue(*to, name, field && field->IsReference() ? translate_(*field, text) : text));
    }
  }
  return made;
}

}  // namespace orvane_api
