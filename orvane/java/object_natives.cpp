#include "orvane/java/internal/memory_growth.h"
#include "orvane/java/internal/native_call.h"
#include "orvane/java/internal/peer_classes.h"
#include "orvane_sdk_orvane_CollectorWatch.h"
#include "orvane_sdk_orvane_ObjectBase.h"

// Identity, place in the tree and peers of an object.

using namespace orvane_api;

namespace {

/// A native that answers another object of the tree.
jobject Follow(JNIEnv* env, jobject peer, jlong handle, Object* (Object::*get)() const) {
  return Call(env, [&] { return ToJava(env, (GetObject(env, peer, handle).*get)()); });
}

bool HasId(Object const& object) {
  ClassDescriptor const* const objectClass = object.GetClassDescriptor();
  return objectClass && objectClass->IsField("id", kAttributes);
}

}  // namespace

extern "C" {

// --- Place in the tree ---

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getOwner(JNIEnv* env, jobject peer, jlong handle) {
  return Follow(env, peer, handle, &Object::GetOwner);
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getRoot(JNIEnv* env, jobject peer, jlong handle) {
  return Follow(env, peer, handle, &Object::GetRoot);
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getDocument(JNIEnv* env, jobject peer, jlong handle) {
  return Follow(env, peer, handle, &Object::GetDocument);
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getDocumentRoot(JNIEnv* env, jobject peer, jlong handle) {
  return Follow(env, peer, handle, &Object::GetDocumentRoot);
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getDocumentBase(JNIEnv* env, jobject peer, jlong handle) {
  return Follow(env, peer, handle, &Object::GetDocumentBase);
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getDocumentBaseRoot(JNIEnv* env, jobject peer, jlong handle) {
  return Follow(env, peer, handle, &Object::GetDocumentBaseRoot);
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1setOwner(JNIEnv* env, jobject peer, jlong handle, jlong parent,
                                                        jstring field) {
  return Call(env, [&] {
    Object& object = GetObject(env, peer, handle);
    Object& owner = GetObject(parent, "Invalid Parent Object state.");
    Result const result = object.SetOwner(&owner, Take<String>(env, field));
    Require(result);
    return ToJava(env, result);
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1copy(JNIEnv* env, jobject peer, jlong handle, jint flags) {
  return Call(env, [&] {
    Object const& object = GetObject(env, peer, handle, kNoMessage);
    if (flags & Object::kCopyDeep) CollectGarbageAfterGrowth(env);
    Object* made = nullptr;
    Result const result = object.Copy(made, flags);
    std::unique_ptr<Object> copy(made);
    Require(result);
    return HandOver(env, std::move(copy));
  });
}

// --- Identity ---

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getClassDescriptor(JNIEnv* env, jobject peer, jlong handle) {
  return Call(env, [&] {
    ClassDescriptor const* const objectClass = GetObject(env, peer, handle).GetClassDescriptor();
    if (!objectClass) throw Refusal(JNU_Exception::SdkException);
    return ToJava(env, objectClass);
  });
}

jstring Java_orvane_sdk_orvane_ObjectBase_JNI_1getElementName(JNIEnv* env, jobject peer, jlong handle) {
  return Call(env, [&] { return ToJava(env, GetObject(env, peer, handle, kInvalidState).GetElementName()); });
}

jstring Java_orvane_sdk_orvane_ObjectBase_JNI_1getId(JNIEnv* env, jobject peer, jlong handle) {
  return Call(env, [&] {
    Object const& object = GetObject(env, peer, handle, kNoMessage);
    return HasId(object) ? ToJava(env, object.GetId()) : nullptr;
  });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1setId(JNIEnv* env, jobject peer, jlong handle, jstring id) {
  Call(env, [&] {
    Object& object = GetObject(env, peer, handle, kNoMessage);
    if (HasId(object) && !object.SetId(Take<String>(env, id))) throw Refusal(JNU_Exception::SdkException);
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1resolveId(JNIEnv* env, jobject peer, jlong handle,
                                                         jstring id) {
  return Call(env, [&] {
    Object const& object = GetObject(env, peer, handle, kNoMessage);
    String const text = Take<String>(env, id);
    Object* const found = object.ResolveId(text);
    if (!found) throw Refusal(JNU_Exception::SdkException, "Unable to resolve id: " + text + ".");
    return ToJava(env, found);
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1resolveIdConflict(JNIEnv* env, jobject peer, jlong handle,
                                                                 jlong parent, jboolean renumberAll) {
  return Call(env, [&] {
    Object& object = GetObject(env, peer, handle, kNoMessage);
    Result const result = object.ResolveIdConflict(&GetObject(parent, "parent"), renumberAll);
    Require(result);
    return ToJava(env, result);
  });
}

// --- The program's own data ---

jlong Java_orvane_sdk_orvane_ObjectBase_JNI_1getApplicationData(JNIEnv* env, jobject peer, jlong handle) {
  return Call(env, [&] { return reinterpret_cast<jlong>(GetObject(env, peer, handle).GetUserPointer()); });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1setApplicationData(JNIEnv* env, jobject peer, jlong handle,
                                                               jlong data) {
  Call(env, [&] { GetObject(env, peer, handle).SetUserPointer(reinterpret_cast<void*>(data)); });
}

// --- Peers ---

jlong Java_orvane_sdk_orvane_ObjectBase_JNI_1newInstance(JNIEnv* env, jobject peer, jstring javaClassName) {
  constexpr char kNotMade[] = "Unable to make new object.";
  return Call(
      env,
      [&] {
        String const name = Take<String>(env, javaClassName);
        ClassDescriptor const* const objectClass = FindClassOfPeer(name);
        if (!objectClass) {
          throw Refusal(JNU_Exception::SdkException, "Unable to get Class Descriptor for object: " + name);
        }
        std::unique_ptr<Object> made(objectClass->MakeObject());
        if (!made) throw Refusal(JNU_Exception::SdkException, kNotMade);
        Hold(made.get()).HandTo(env, peer);
        return reinterpret_cast<jlong>(made.release());
      },
      kNotMade);
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1releaseObject(JNIEnv* env, jobject peer, jlong handle) {
  CallWithoutLock(env, [&] {
    if (handle == 0) throw Refusal(JNU_Exception::IllegalArgument, kInvalidObject);
    if (!env->ExceptionCheck()) ReleasePeer(env, peer, handle);
  });
}

jboolean Java_orvane_sdk_orvane_CollectorWatch_JNI_1releaseCollectedPeers(JNIEnv* env, jclass) {
  return CallWithoutLock(env, [&]() -> jboolean { return ReleaseCollectedPeers(env); });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1setInterface(JNIEnv*, jobject) {}

}  // extern "C"
