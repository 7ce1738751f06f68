/*
 * Gives the Java peers access to their native objects. A native method gets the object's address
 * as a number, turns it into an Object with GetObject, works on it and converts the answer with
 * ToJava. The work runs as a lambda inside Call, CallToMake or CallWithoutLock, and failures leave
 * it as exceptions such as JavaException. An object's tie to its peer starts when newInstance
 * hands the new object over, and releaseObject is the call that gives it up.
 */
#include "orvane/java/internal/native_call.h"
#include "orvane/java/internal/peer_classes.h"
#include "orvane_sdk_orvane_CollectorWatch.h"
#include "orvane_sdk_orvane_ObjectBase.h"

// Identity, place in the tree and peers of an object.

using namespace orvane_api;

namespace {

// An object without a class descriptor counts as having no id. IsField is asked about attributes,
// so an element called id doesn't count.
bool HasId(Object const& object) {
  ClassDescriptor const* const objectClass = object.GetClassDescriptor();
  return objectClass && objectClass->IsField("id", kAttributes);
}

}  // namespace

extern "C" {

// --- Place in the tree ---

#define ANSWER_OBJECT(native, get)                                                              \
  jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1##native(JNIEnv* env, jobject, jlong handle) { \
    return Call(env, [&] { return ToJava(env, GetObject(handle).get()); });                     \
  }
// JNI writes an underscore in a method name as _1, so this defines the native method JNI_getOwner
// of the Java class ObjectBase. A null answer, such as the owner of a root, becomes null in Java.
ANSWER_OBJECT(getOwner, GetOwner)
ANSWER_OBJECT(getRoot, GetRoot)
ANSWER_OBJECT(getDocument, GetDocument)
ANSWER_OBJECT(getDocumentRoot, GetDocumentRoot)
ANSWER_OBJECT(getDocumentBase, GetDocumentBase)
ANSWER_OBJECT(getDocumentBaseRoot, GetDocumentBaseRoot)

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1setOwner(JNIEnv* env, jobject, jlong handle, jlong parent,
                                                        jstring field) {
  return Call(env, [&] {
    Object& object = GetObject(handle);
    // A message of its own tells a bad parent from a bad object.
    Object& owner = GetObject(parent, "Invalid Parent Object state.");
    Result const result = object.SetOwner(&owner, Convert<String>(env, field));
    Require(result);
    return ToJava(env, result);
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1copy(JNIEnv* env, jobject, jlong handle, jint flags) {
  auto const copy = [&] {
    Object* made = nullptr;
    Result const result = GetObject(handle, kNoMessage).Copy(made, flags);
    // Owned before the result is checked, so that a copy made in spite of an error is freed when
    // Require throws.
    std::unique_ptr<Object> copied(made);
    Require(result);
    return HandOver(env, std::move(copied));
  };
  return flags & Object::kCopyDeep ? CallToMake(env, copy) : Call(env, copy);
}

// --- Identity ---

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getClassDescriptor(JNIEnv* env, jobject, jlong handle) {
  return Call(env, [&] {
    ClassDescriptor const* const objectClass = GetObject(handle).GetClassDescriptor();
    if (!objectClass) throw JavaException(JNU_Exception::SdkException);
    return ToJava(env, objectClass);
  });
}

jstring Java_orvane_sdk_orvane_ObjectBase_JNI_1getElementName(JNIEnv* env, jobject, jlong handle) {
  return Call(env, [&] { return ToJava(env, GetObject(handle, kInvalidState).GetElementName()); });
}

jstring Java_orvane_sdk_orvane_ObjectBase_JNI_1getId(JNIEnv* env, jobject, jlong handle) {
  return Call(env, [&] {
    Object const& object = GetObject(handle, kNoMessage);
    // Null comes without an exception here: it says that the class has no id attribute.
    return HasId(object) ? ToJava(env, object.GetId()) : nullptr;
  });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1setId(JNIEnv* env, jobject, jlong handle, jstring id) {
  Call(env, [&] {
    Object& object = GetObject(handle, kNoMessage);
    // For an object without an id attribute the call does nothing, and the Java text isn't even
    // converted. An id that SetId refuses raises an exception.
    if (HasId(object) && !object.SetId(Convert<String>(env, id)))
      throw JavaException(JNU_Exception::SdkException);
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1resolveId(JNIEnv* env, jobject, jlong handle, jstring id) {
  return Call(env, [&] {
    Object const& object = GetObject(handle, kNoMessage);
    String const text = Convert<String>(env, id);
    Object* const found = object.ResolveId(text);
    if (!found) throw JavaException(JNU_Exception::SdkException, "Unable to resolve id: " + text + ".");
    return ToJava(env, found);
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1resolveIdConflict(JNIEnv* env, jobject, jlong handle,
                                                                 jlong parent, jboolean renumberAll) {
  return Call(env, [&] {
    Object& object = GetObject(handle, kNoMessage);
    Result const result = object.ResolveIdConflict(&GetObject(parent, "parent"), renumberAll);
    Require(result);
    return ToJava(env, result);
  });
}

// --- The program's own data ---

jlong Java_orvane_sdk_orvane_ObjectBase_JNI_1getApplicationData(JNIEnv* env, jobject, jlong handle) {
  // The pointer travels to Java as a plain number and isn't followed here; setApplicationData
  // turns such a number back into the pointer.
  return Call(env, [&] { return reinterpret_cast<jlong>(GetObject(handle).GetUserPointer()); });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1setApplicationData(JNIEnv* env, jobject, jlong handle,
                                                               jlong data) {
  Call(env, [&] { GetObject(handle).SetUserPointer(reinterpret_cast<void*>(data)); });
}

// --- Peers ---

jlong Java_orvane_sdk_orvane_ObjectBase_JNI_1newInstance(JNIEnv* env, jobject peer, jstring javaClassName) {
  constexpr char kNotMade[] = "Unable to make new object.";
  return Call(
      env,
      [&] {
        String const name = Convert<String>(env, javaClassName);
        ClassDescriptor const* const objectClass = FindClassOfPeer(name);
        if (!objectClass) {
          throw JavaException(JNU_Exception::SdkException,
                              "Unable to get Class Descriptor for object: " + name);
        }
        // Owns the object until release below. The peer has to be tied to it before that, so that
        // an exception from HandTo still frees the object.
        std::unique_ptr<Object> made(objectClass->MakeObject());
        if (!made) throw JavaException(JNU_Exception::SdkException, kNotMade);
        Hold(made.get()).HandTo(env, peer);
        // The address is the handle that Java passes to the other natives.
        return reinterpret_cast<jlong>(made.release());
      },
      kNotMade);
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1releaseObject(JNIEnv* env, jobject peer, jlong handle) {
  CallWithoutLock(env, [&] {
    if (handle == 0) throw JavaException(JNU_Exception::IllegalArgument, kInvalidObject);
    // JNI allows few calls while an exception is pending, so the peer isn't touched then and the
    // exception goes on to Java.
    if (!env->ExceptionCheck()) ReleasePeer(env, peer, handle);
  });
}

jboolean Java_orvane_sdk_orvane_CollectorWatch_JNI_1releaseCollectedPeers(JNIEnv* env, jclass) {
  return CallWithoutLock(env, [&]() -> jboolean { return ReleaseCollectedPeers(env); });
}

/// Does nothing any more, but callers may look for the name.
void Java_orvane_sdk_orvane_ObjectBase_JNI_1setInterface(JNIEnv*, jobject) {}

}  // extern "C"
