#include "orvane/documents/internal/reading/run_time_classes.h"

#include <algorithm>
#include <mutex>

#include "orvane/model/field_info.h"
#include "orvane/model/generic_object.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/namespace.h"

namespace orvane_api {

ClassDescriptorImpl* MakeRunTimeClass(std::u16string_view name, Namespace const* space,
                                      ClassDescriptorImpl* model) {
  ClassDescriptorImpl* made = ClassRegistry::Get().Create();
  made->SetName(String(name));
  made->SetForeign();
  made->SetNamespace(space ? space->GetURI() : String(), space ? space->GetPrefix() : String());
  made->SetGenericMakeFunction(GenericObject::MakeFunction);
  made->SetBaseClass(model ? model->GetQualifiedName() : String("Object"));
  if (model) made->SetEquivalenceClass(model->GetQualifiedName());
  short const value = made->GetClassValue();
  ClassDescriptorImpl* registered = ClassRegistry::Get().Register(made);
  // For a class that existed already, `Register` has added a reference, but `Reset` releases only one.
  if (registered->GetClassValue() != value) ClassRegistry::Get().Release(registered);
  return registered;
}

namespace {

/// Threads that load documents may need the same new field at once.
template <class Find, class Make>
FieldDescriptor* FindOrMake(Find find, Make make) {
  if (FieldDescriptor* const known = find()) return known;
  std::lock_guard const lock(ClassRegistry::Get().GetMutex());
  FieldDescriptor* const known = find();
  return known ? known : make();
}

/// The field for elements with this name that the parent's schema doesn't declare itself.
FieldDescriptor* FindChildField(ClassDescriptorImpl& parentClass, std::u16string_view name) {
  FieldDescriptor* const first = parentClass.FindExactField(name, kElements);
  if (!first || !first->DeclaresElements()) return first;
  auto const isSuch = [&](FieldDescriptor const* field) {
    return field->IsElement() && !field->DeclaresElements() && field->HasExactName(name);
  };
  auto const fields = parentClass.GetAllFields();
  auto const found = std::ranges::find_if(fields, isSuch);
  return found == fields.end() ? nullptr : *found;
}

}  // namespace

FieldDescriptor* UseChildField(ClassDescriptorImpl& parentClass, std::u16string_view name,
                               ClassDescriptorImpl& childClass) {
  auto const make = [&] {
    FieldDescriptor* const made = parentClass.RegisterField(String(name), kElementsField);
    parentClass.ChangeField(*made, [&](FieldDescriptor& field) {
      field.SetClass(&childClass);
      return true;
    });
    return made;
  };
  return FindOrMake([&] { return FindChildField(parentClass, name); }, make);
}

namespace {

/// Whether a field can hold unknown elements: their classes derive from the field's class, and so have its
/// attributes, which must take any text.
bool TakesAnyElements(FieldDescriptor* field) {
  ClassDescriptorImpl* const fieldClass = field->GetFieldClass();
  if (field->GetType() != kElementsField || !fieldClass || fieldClass->IsGeneric()) return false;
  // An unknown element may have any text under the same name, which a number, word or reference can't hold.
  auto const takesAny = [](FieldDescriptor* each) {
    bool const isFree = FieldInfo(each).IsRequired() == 0 && !each->HasDefault();
    return each->IsElement() || each->IsId() || (each->GetType() == kStringField && isFree);
  };
  return fieldClass->IsIdObject() && std::ranges::all_of(fieldClass->GetAllFields(), takesAny);
}

}  // namespace

FieldDescriptor* FindFieldForUnknown(ClassDescriptorImpl& parentClass) {
  FieldDescriptor* found = nullptr;
  for (FieldDescriptor* field : parentClass.GetAllFields()) {
    if (found && found->GetOwner() != field->GetOwner()) break;
    if (TakesAnyElements(field)) found = field;
  }
  return found ? found : parentClass.GetStrayField();
}

FieldDescriptor* FindAttributeField(ClassDescriptorImpl& objectClass, std::u16string_view name) {
  if (objectClass.IsForeign()) return objectClass.FindExactField(name, kAttributes);
  FieldDescriptor* const found = objectClass.FindField(name, kAttributes);
  return found && (found->HasExactName(name) || !found->IsQualified()) ? found : nullptr;
}

FieldDescriptor* UseAttributeField(ClassDescriptorImpl& objectClass, std::u16string_view name,
                                   Namespace const* space) {
  if (space && space->GetURI().IsEmpty()) space = nullptr;
  // A described class has its attributes under their local names, and never "xsi:type".
  bool const isLocal = !space || (!objectClass.IsForeign() && space->GetURI() != kInstanceNamespace);
  if (FieldDescriptor* known = isLocal ? FindAttributeField(objectClass, name) : nullptr) return known;
  if (!space && name == u"id" && objectClass.GetBaseClassName() == "Object") {
    objectClass.SetBaseClass(String("IdObject"));
    return objectClass.FindField(name, kAttributes);
  }

  // A child, or the field for the element's text, may have the same name.
  bool const isPlain = !space && name != u"Content" && !objectClass.FindExactField(name, kElements);
  String const uri = space ? space->GetURI() : String();
  String const fieldName = isPlain ? String(name) : "{" + uri + "}" + String(name);
  return FindOrMake([&] { return objectClass.FindExactField(fieldName.View(), kAttributes); },
                    [&] {
                      return objectClass.RegisterField(fieldName, kStringField,
                                                       space ? space->GetPrefix() : String(), true);
                    });
}

FieldDescriptor* UseContentField(ClassDescriptorImpl& objectClass) {
  return FindOrMake([&] { return objectClass.GetContentField(); },
                    [&] { return objectClass.RegisterField("Content", kStringField); });
}

}  // namespace orvane_api
