// Exports the library's own functions for Java objects and exceptions under the names of jnu.h.

#include "orvane/java/jnu.h"

#include <utility>

#include "orvane/java/internal/collection.h"
#include "orvane/java/internal/conversions.h"
#include "orvane/java/internal/jnu_call.h"
#include "orvane/java/internal/peer_classes.h"
#include "orvane/java/internal/virtual_machine.h"

namespace orvane_api {

// --- Local references ---

JNU_Ptr::~JNU_Ptr() { Attach(nullptr); }

void JNU_Ptr::Attach(jobject object) {
  JNIEnv* const env = object_ ? GetEnvironment() : nullptr;
  if (env) env->DeleteLocalRef(object_);
  object_ = object;
}

jobject JNU_Ptr::Detach() { return std::exchange(object_, nullptr); }

String JNU_Ptr::toString() const {
  JNIEnv* const env = GetEnvironment();
  if (!env || !object_) throw Exception(kFailure);
  return JNU_toString(env, object_);
}

// --- Exceptions ---

void Throw(JNIEnv* env, JNU_Exception::JNU_ExceptionType type, String const* message) {
  env->ExceptionClear();
  JavaConstructor* made = nullptr;
  switch (type) {
    case JNU_Exception::IllegalArgument:
      made = &java::makeIllegalArgument;
      break;
    case JNU_Exception::NoSuchField:
      made = &java::makeNoSuchField;
      break;
    case JNU_Exception::SdkException:
      made = &java::makeSdkException;
      break;
    case JNU_Exception::IndexOutOfBounds:
      made = &java::makeIndexOutOfBounds;
      break;
  }
  if (!made) return;
  OrFalse([&] {
    Local const text(env, message ? ToJava(env, *message) : nullptr);
    Local const exception(env, made->New(env, text.Get()));
    return env->Throw(static_cast<jthrowable>(exception.Get())) == 0;
  });
}

void JNU_Exception::Throw(JNIEnv* env, JNU_ExceptionType const& type) {
  orvane_api::Throw(env, type, nullptr);
}

void JNU_Exception::Throw(JNIEnv* env, JNU_ExceptionType const& type, char const* message) {
  String const text(message);
  orvane_api::Throw(env, type, message ? &text : nullptr);
}

void JNU_Exception::Throw(JNIEnv* env, JNU_ExceptionType type, Result const& result) {
  orvane_api::Throw(env, type, &result.GetMessage());
}

// --- Objects and their peers ---

jobject JNU_MakeORVANEObject(JNIEnv* env, Object* object) {
  CollectionLock const lock;
  if (env->ExceptionCheck()) {
    env->ExceptionDescribe();
    return nullptr;
  }
  return OrNull([&] { return ToJava(env, object); });
}

jclass JNU_GetORVANEClass(JNIEnv* env, ClassDescriptor* objectClass, int isGeneric) {
  CollectionLock const lock;
  return OrNull([&] { return GetPeerClass(env, *objectClass, isGeneric != 0); });
}

jobjectArray JNU_ObjectArray(JNIEnv* env, ClassDescriptor* objectClass, Array<Object*> const& objects, int,
                             int isGeneric) {
  CollectionLock const lock;
  return OrNull([&] { return ToJava(env, objects, *objectClass, isGeneric != 0); });
}

jlong JNU_GetHandle(JNIEnv* env, jobject peer) {
  return OrThrow(env, [&] { return java::getPeerHandle.Call<jlong>(env, peer); });
}

void JNU_ResetObject(JNIEnv* env, jobject peer) {
  OrThrow(env, [&] { java::resetPeer.Call(env, peer); });
}

int JNU_GetRefCount(Object* object) { return HeldObjects::Get().Count(object); }
int JNU_GetRootRefCount(Object* object) { return HeldObjects::Get().CountInTree(object); }
int JNU_GetRefCount(JNIEnv* env, jobject peer) {
  return JNU_GetRefCount(reinterpret_cast<Object*>(JNU_GetHandle(env, peer)));
}
int JNU_GetRootRefCount(JNIEnv* env, jobject peer) {
  return JNU_GetRootRefCount(reinterpret_cast<Object*>(JNU_GetHandle(env, peer)));
}

// --- Classes and texts ---

jclass JNU_GetClass(JNIEnv* env, char const* name) {
  String const path(name);
  return env->FindClass(path.Find("/") < 0 ? "orvane/sdk/orvane/" + path : path);
}

int JNU_IsString(JNIEnv* env, jobject object) {
  return OrFalse([&] { return !object || java::stringClass.IsInstance(env, object); });
}

int JNU_CallObjectMethod(JNIEnv* env, jobject object, String const& name, String const& signature,
                         jobject& result) {
  Local const objectClass(env, env->GetObjectClass(object));
  jmethodID const method = env->GetMethodID(objectClass, name, signature);
  if (!method) return 0;
  result = env->CallObjectMethod(object, method);
  return !env->ExceptionCheck();
}

int JNU_CallStringMethod(JNIEnv* env, jobject object, String const& name, String& result) {
  jobject answer = nullptr;
  if (!JNU_CallObjectMethod(env, object, name, "()Ljava/lang/String;", answer) || !answer) return 0;
  return JNU_GetUString(env, Local(env, static_cast<jstring>(answer)).Get(), result);
}

String JNU_toString(JNIEnv* env, jobject object) {
  if (!env) throw Exception(kFailure);
  return OrThrow(env, [&] {
    Local const text(env, java::toString.Call<jstring>(env, object));
    String value;
    if (!text || !FromJava(env, text.Get(), value))
      throw Exception(kFailure, "Unable to convert Java string.");
    return value;
  });
}

int JNU_GetHashCode(JNIEnv* env, jobject object) {
  int code = 0;
  OrFalse([&] {
    code = java::hashCode.Call<jint>(env, object);
    return true;
  });
  if (env->ExceptionCheck()) env->ExceptionDescribe();
  return code;
}

jobject JNU_GetObjectFromReference(JNIEnv* env, jobject reference) {
  if (env->ExceptionCheck()) env->ExceptionDescribe();
  jobject const referent = OrNull([&] { return java::getReferent.Call<jobject>(env, reference); });
  if (env->ExceptionCheck()) env->ExceptionDescribe();
  return referent;
}

// --- The session ---

namespace {

/// Calls a method of the session and prints the exception that it raises.
template <class Function>
int CallSession(JNIEnv* env, Function call) {
  bool const isDone = OrFalse([&] {
    call();
    return true;
  });
  if (env->ExceptionCheck()) env->ExceptionDescribe();
  return isDone;
}

}  // namespace

int JNU_Session::setOption(JNIEnv* env, String const& name, String const& value) {
  return CallSession(env, [&] {
    Local const javaName(env, ToJava(env, name)), javaValue(env, ToJava(env, value));
    java::setOption.Call(env, javaName.Get(), javaValue.Get());
  });
}
int JNU_Session::deleteObject(JNIEnv* env, jobject peer) {
  return CallSession(env, [&] { java::deleteObject.Call(env, peer); });
}

}  // namespace orvane_api
