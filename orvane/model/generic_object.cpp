/*
 * Makes objects for classes defined at run time and binds them to their class at once.
 */
#include "orvane/model/generic_object.h"

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/memory.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {

namespace {

/// Binds the class now, not at the first use of the object: `Reset` may remove the class before that.
void Bind(Object* object, ClassDescriptorImpl* objectClass) {
  ObjectAccessGuard store(object);
  store->SetClassValue(objectClass->GetClassValue());
  store->GetClass();
}

}  // namespace

GenericObject::GenericObject(ClassDescriptorImpl* objectClass) { Bind(this, objectClass); }

GenericObject::GenericObject(ClassDescriptorImpl* objectClass, Object* owner) : GenericObject(objectClass) {
  if (!owner) return;
  Result attached = SetOwner(owner);
  // The delegated constructor has finished by now, so the throw also runs the destructor.
  if (attached.HasError()) throw Exception(kFailure, attached.GetMessage());
}

Object* GenericObject::MakeFunction(ClassDescriptorImpl* objectClass) {
  for (ClassDescriptorImpl* base = objectClass->GetBaseClass(); base; base = base->GetBaseClass()) {
    if (base->GetClassValue() == orvaneClassObject) break;
    // If run-time B derives from run-time A and that from generated G, A is skipped and G makes
    // the object.
    if (base->IsGeneric()) continue;
    Object* made = base->MakeObject();
    // Replaces the class value that the base's constructors set; a null result is passed on
    // without trying GenericObject.
    if (made) Bind(made, objectClass);
    return made;
  }
  return New<GenericObject>(objectClass);
}

}  // namespace orvane_api
