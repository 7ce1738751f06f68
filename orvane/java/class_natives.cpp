/*
 * Answers Java's questions about the class registry and about single classes, and makes objects of
 * a class. Java passes a class as a number, which GetClass looks up anew for each question. Ask
 * puts that lookup and the question into one CallWithoutLock, while the two newInstance methods,
 * which hand out objects, go through Call. Failures leave the lambdas as a JavaException, so a
 * lookup belongs inside one.
 */
#include <memory>

#include "orvane/java/internal/native_call.h"
#include "orvane/model/class_descriptor.h"
#include "orvane_sdk_orvane_ClassDescriptor.h"

using namespace orvane_api;

namespace {

// Gives a reference, so callers need no null check. Since it throws, it must run inside Call or
// CallWithoutLock, as it does in Ask and newInstance: a C++ exception must not run on into the
// Java caller.
ClassDescriptor& GetClass(jint value) {
  ClassDescriptor* const found = ClassDescriptor::FindByClass(static_cast<short>(value));
  if (!found) throw JavaException(JNU_Exception::IllegalArgument, "Invalid type.");
  return *found;
}

template <class Body>
auto Ask(JNIEnv* env, jint classValue, Body body) {
  return CallWithoutLock(env, [&] { return body(GetClass(classValue)); });
}

// A key is a name or something that converts to a class number. A null key throws, but a key of
// another kind gives null, as does a lookup that finds nothing, so JNI_find can report a miss
// without an exception.
ClassDescriptor* FindClass(JNIEnv* env, jobject key) {
  if (!key) throw JavaException(JNU_Exception::IllegalArgument);
  if (JNU_IsString(env, key))
    return ClassDescriptor::FindByName(Convert<String>(env, static_cast<jstring>(key)));
  int value = 0;
  return FromJava(env, key, value) ? ClassDescriptor::FindByClass(static_cast<short>(value)) : nullptr;
}

}  // namespace

extern "C" {

// --- The registry ---

void Java_orvane_sdk_orvane_ClassDescriptor_JNI_1Reset(JNIEnv* env, jclass, jstring uri) {
  CallWithoutLock(env, [&] {
    String const text = Convert<String>(env, uri);
    // Empty text picks the overload that takes no URI. Either way Require sees the result, so a
    // failed reset throws.
    Require(text.IsEmpty() ? ClassDescriptor::Reset() : ClassDescriptor::Reset(text));
  });
}

jobject Java_orvane_sdk_orvane_ClassDescriptor_JNI_1find(JNIEnv* env, jclass, jobject key) {
  return CallWithoutLock(env, [&] { return ToJava(env, FindClass(env, key)); });
}

jobject Java_orvane_sdk_orvane_ClassDescriptor_JNI_1get(JNIEnv* env, jclass, jint index) {
  return CallWithoutLock(env, [&] {
    ClassDescriptor* const found = ClassDescriptor::GetClassDescriptor(index);
    // Unlike JNI_find, which passes a null on, a lookup by index throws when there is no such
    // descriptor.
    if (!found) throw JavaException(JNU_Exception::IllegalArgument);
    return ToJava(env, found);
  });
}

jint Java_orvane_sdk_orvane_ClassDescriptor_JNI_1number(JNIEnv* env, jclass) {
  return CallWithoutLock(env, [&] { return ClassDescriptor::NumberOfClassDescriptors(); });
}

// --- One class ---

jobject Java_orvane_sdk_orvane_ClassDescriptor_JNI_1getBaseClass(JNIEnv* env, jclass, jint value) {
  return Ask(env, value, [&](ClassDescriptor& asked) { return ToJava(env, asked.GetBaseClass()); });
}

jobject Java_orvane_sdk_orvane_ClassDescriptor_JNI_1getEquivalenceClass(JNIEnv* env, jclass, jint value) {
  return Ask(env, value, [&](ClassDescriptor& asked) { return ToJava(env, asked.GetEquivalenceClass()); });
}

jboolean Java_orvane_sdk_orvane_ClassDescriptor_JNI_1getDeprecated(JNIEnv* env, jclass, jint value) {
  // The comparison turns every nonzero answer into 1. A bare conversion to the 8-bit jboolean
  // could lose it: 256 would become 0.
  return Ask(env, value, [](ClassDescriptor& asked) -> jboolean { return asked.GetDeprecated() != 0; });
}

jboolean Java_orvane_sdk_orvane_ClassDescriptor_JNI_1getIsAbstract(JNIEnv* env, jclass, jint value) {
  return Ask(env, value, [](ClassDescriptor& asked) -> jboolean { return asked.GetIsAbstract() != 0; });
}

// Each use defines one native method. ANSWER_TEXT(getName, GetName) makes the function behind
// Java's JNI_getName, because `_1` stands for an underscore in JNI names.
#define ANSWER_TEXT(native, get)                                                                  \
  jstring Java_orvane_sdk_orvane_ClassDescriptor_JNI_1##native(JNIEnv* env, jclass, jint value) { \
    return Ask(env, value, [&](ClassDescriptor& asked) { return ToJava(env, asked.get()); });     \
  }
ANSWER_TEXT(getName, GetName)
ANSWER_TEXT(getNamespace, GetNamespace)
ANSWER_TEXT(getNamespacePrefix, GetNamespacePrefix)
ANSWER_TEXT(getOutputName, GetOutputName)
ANSWER_TEXT(getQualifiedName, GetQualifiedName)
ANSWER_TEXT(getVersion, GetVersion)

jobjectArray Java_orvane_sdk_orvane_ClassDescriptor_JNI_1getFields(JNIEnv* env, jclass, jint value,
                                                                   jint groups, jboolean inherited) {
  return Ask(env, value, [&](ClassDescriptor& asked) {
    Array<FieldInfo> fields;
    // Comes before the conversion, so Java never gets a partial list beside an error.
    Require(asked.GetFields(fields, groups, inherited));
    return ToJava(env, fields, static_cast<short>(value));
  });
}

jboolean Java_orvane_sdk_orvane_ClassDescriptor_JNI_1isField(JNIEnv* env, jclass, jint value, jstring name,
                                                             jint groups) {
  return Ask(env, value, [&](ClassDescriptor& asked) -> jboolean {
    return asked.IsField(Convert<String>(env, name), groups) != 0;
  });
}

// JNI adds the parameter types after two underscores when native methods are overloaded: `I` is an
// int, `IJ` an int and a long.
jobject Java_orvane_sdk_orvane_ClassDescriptor_JNI_1newInstance__I(JNIEnv* env, jclass, jint value) {
  return Call(env, [&] {
    std::unique_ptr<Object> made(GetClass(value).MakeObject());
    if (!made) throw JavaException(JNU_Exception::SdkException, "Unable to create new instance.");
    return HandOver(env, std::move(made));
  });
}

jobject Java_orvane_sdk_orvane_ClassDescriptor_JNI_1newInstance__IJ(JNIEnv* env, jclass, jint, jlong handle) {
  return Call(env, [&] {
    if (handle == 0) throw JavaException(JNU_Exception::SdkException);
    // ToJava and not HandOver: the object exists already, and no unique_ptr owns it here.
    return ToJava(env, reinterpret_cast<Object*>(handle));
  });
}

}  // extern "C"
