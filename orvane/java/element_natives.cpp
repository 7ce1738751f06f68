/*
 * Reads, counts, adds and deletes the children of an object, and selects objects by a path. Filter
 * turns the two optional names from Java into one choice that getElement, getElements and
 * getNumberOfElements share. Adding and deleting use its texts but pass them to the owner's own
 * methods. Each method resolves the owner's handle before it looks at the names.
 */
#include "orvane/java/internal/native_call.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/trees/children.h"
#include "orvane/model/internal/values/values.h"
#include "orvane_sdk_orvane_ObjectBase.h"

using namespace orvane_api;

namespace {

/// The children that a native method works on: those of a field, else those of a class, else all.
struct Filter {
  Filter(JNIEnv* env, jstring className, jstring fieldName)
      : className(Convert<String>(env, className)), field(Convert<String>(env, fieldName)) {}

  // The field wins when both names are given: class "A" with field "b" means the children in b,
  // whatever their class.
  bool IsByClass() const { return field.IsEmpty() && !className.IsEmpty(); }

  Array<Object*> GetChildren(Object const& owner) const {
    Array<Object*> children;
    if (IsByClass()) {
      Require(owner.GetElementsByClass(className, children));
    } else if (field.IsEmpty()) {
      Require(owner.GetElements(children));
    } else {
      Require(owner.GetElementsByField(field, children));
    }
    return children;
  }

  Object* GetChild(Object const& owner, int index) const {
    Object* child = nullptr;
    // Covers a field and no name at all, since GetElementAt gets the field's text even when it is
    // empty.
    if (!IsByClass()) {
      child = GetElementAt(&owner, field, index);
    } else if (ClassDescriptor const* const wanted = ClassDescriptor::FindByName(className)) {
      // An unknown class name skips this and leaves the child null, so the code below can tell a
      // wrong name from a wrong index.
      child = GetElementAt(&owner, ClassFilter{wanted->GetClass()}, index);
    }
    if (child) return child;
    // Runs just for its exception, and just after a miss, so a successful lookup never builds the
    // whole list. With three children and index 3, the list is fine and the index is to blame.
    GetChildren(owner);  // throws for unknown names
    throw JavaException(JNU_Exception::IndexOutOfBounds);
  }

  int CountChildren(Object const& owner) const {
    if (!IsByClass()) return CountElements(&owner, field);
    ClassDescriptor const* const wanted = ClassDescriptor::FindByName(className);
    // An unknown class name counts as zero children here, without an exception.
    return wanted ? CountElements(&owner, ClassFilter{wanted->GetClass()}) : 0;
  }

  String className;
  String field;
};

/// Makes new peers of all children that match the filter.
jobjectArray ToJava(JNIEnv* env, Object const& owner, Filter const& filter) {
  // The class that all the children share, for the array that Java gets. It comes from the class
  // name or from the field's declared class, and stays null if neither is known.
  ClassDescriptor* common = nullptr;
  bool isGeneric = false;
  if (filter.IsByClass()) {
    common = ClassDescriptor::FindByName(filter.className);
  } else if (!filter.field.IsEmpty()) {
    FieldDescriptor* const field = FindField(*ObjectAccessGuard(&owner), filter.field, kElements);
    ClassDescriptorImpl* const fieldClass = field ? field->GetFieldClass() : nullptr;
    if (fieldClass) common = fieldClass->GetDescriptor();
    isGeneric = fieldClass && fieldClass->IsGeneric();
  }
  // The fallback for no names, and for names that weren't found. GetChildren still runs after it
  // and throws for an unknown name, so the fallback doesn't hide a mistake.
  if (!common) common = ClassDescriptor::FindByClass(orvaneClassObject);
  return ToJava(env, filter.GetChildren(owner), *common, isGeneric);
}

}  // namespace

extern "C" {

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getElement(JNIEnv* env, jobject, jlong handle,
                                                          jstring className, jstring fieldName, jint index) {
  return Call(
      env,
      [&] {
        Object const& owner = GetObject(handle, kInvalidState);
        // Checked before any lookup, so a negative index gives IndexOutOfBounds even if the names
        // are unknown.
        if (index < 0) throw JavaException(JNU_Exception::IndexOutOfBounds);
        return ToJava(env, Filter(env, className, fieldName).GetChild(owner, index));
      },
      kPlainFailure);
}

jobjectArray Java_orvane_sdk_orvane_ObjectBase_JNI_1getElements(JNIEnv* env, jobject, jlong handle,
                                                                jstring className, jstring fieldName) {
  return Call(
      env,
      [&] {
        Object const& owner = GetObject(handle, kInvalidState);
        return ToJava(env, owner, Filter(env, className, fieldName));
      },
      kPlainFailure);
}

jint Java_orvane_sdk_orvane_ObjectBase_JNI_1getNumberOfElements(JNIEnv* env, jobject, jlong handle,
                                                                jstring className, jstring fieldName) {
  return Call(
      env,
      [&] {
        Object const& owner = GetObject(handle, kInvalidState);
        return Filter(env, className, fieldName).CountChildren(owner);
      },
      kPlainFailure);
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1addElement(JNIEnv* env, jobject, jlong handle,
                                                          jstring className, jstring fieldName) {
  return Call(env, [&] {
    Object& owner = GetObject(handle, kNoMessage);
    Filter const filter(env, className, fieldName);
    Object* child = nullptr;
    Result const result = owner.AddElement(filter.className, filter.field, child);
    // A child counts as success: errors are thrown only when none was made. So Java can get a
    // child although the result isn't free of errors.
    if (!child) Require(result);
    return HandOver(env, std::unique_ptr<Object>(child));
  });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1deleteElement(JNIEnv* env, jobject, jlong handle, jlong child) {
  Call(env, [&] {
    Object& owner = GetObject(handle, kNoMessage);
    // The child's handle is checked with a message of its own, so the caller can tell which of the
    // two handles was bad.
    Require(owner.DeleteElement(&GetObject(child, "childHandle is invalid")));
  });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1deleteElements(JNIEnv* env, jobject, jlong handle,
                                                           jstring className, jstring fieldName) {
  Call(env, [&] {
    Object& owner = GetObject(handle, kNoMessage);
    Filter const filter(env, className, fieldName);
    // The class name is tested first here, so it decides when both names are given. With neither,
    // all children are deleted.
    if (!filter.className.IsEmpty()) return Require(owner.DeleteElementsByClass(filter.className));
    Require(filter.field.IsEmpty() ? owner.DeleteElements() : owner.DeleteElementsByField(filter.field));
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1select(JNIEnv* env, jobject, jlong handle, jstring path) {
  return Call(env, [&] {
    Object const& object = GetObject(handle, kNoMessage);
    Selection selection;
    Require(object.Select(Convert<String>(env, path), selection));
    Array<Object*> objects;
    // A selection can hold objects, text or both. Both are read, and whatever is missing stays
    // empty in the Reference.
    selection.Get(objects);
    String text;
    selection.Get(text);
    Array<Handle> handles;
    // Keeps the order of the selection, one handle for each object.
    for (Object* selected : objects) handles.Add(Handle(selected));
    return ToJava(env, Reference(text, handles));
  });
}

}  // extern "C"
