// Exports the functions of conversions.h under the names of jnu.h.

#include "orvane/java/internal/collection.h"
#include "orvane/java/internal/conversions.h"
#include "orvane/java/internal/jnu_call.h"
#include "orvane/java/jnu.h"

namespace orvane_api {

// --- Values from Java ---

int JNU_GetString(JNIEnv* env, jstring text, String& value) { return JNU_GetUString(env, text, value); }
int JNU_GetUString(JNIEnv* env, jstring text, String& value) {
  return OrFalse([&] { return FromJava(env, text, value); });
}
int JNU_GetInt(JNIEnv* env, jobject number, int& value) {
  return OrFalse([&] { return FromJava(env, number, value); });
}
int JNU_GetDouble(JNIEnv* env, jobject number, double& value) {
  return OrFalse([&] { return FromJava(env, number, value); });
}
int JNU_GetLogical(JNIEnv* env, jobject logical, int& value) {
  // The overload that takes an int reference would read a number, so a bool is used. value is
  // written after success and keeps its content when 0 is returned; a false logical gives value 0
  // and the answer 1.
  bool isTrue = false;
  if (!OrFalse([&] { return FromJava(env, logical, isTrue); })) return 0;
  value = isTrue;
  return 1;
}
int JNU_GetIntArray(JNIEnv* env, jintArray array, Array<int>& values) {
  return OrFalse([&] { return FromJava(env, array, values); });
}
int JNU_GetDoubleArray(JNIEnv* env, jdoubleArray array, Array<double>& values) {
  return OrFalse([&] { return FromJava(env, array, values); });
}
int JNU_GetLogicalArray(JNIEnv* env, jbooleanArray array, Array<int>& values) {
  return OrFalse([&] { return FromJava(env, array, values); });
}
int JNU_GetStringArray(JNIEnv* env, jobjectArray array, Array<String>& values) {
  return OrFalse([&] { return FromJava(env, array, values); });
}

// --- Values to Java ---

jstring JNU_GetJString(JNIEnv* env, String const& value) {
  return OrNull([&] { return ToJava(env, value); });
}
jobject JNU_GetJInt(JNIEnv* env, int value) {
  return OrNull([&] { return ToJava(env, value); });
}
jobject JNU_GetJDouble(JNIEnv* env, double value) {
  return OrNull([&] { return ToJava(env, value); });
}
jobject JNU_GetJLogical(JNIEnv* env, int value) {
  // Comparing with 0 makes a bool, which picks the overload for logicals; the bare int would
  // become a Java integer, as in JNU_GetJInt. Both 1 and 2 give true.
  return OrNull([&] { return ToJava(env, value != 0); });
}
jintArray JNU_GetJIntArray(JNIEnv* env, int const* values, int count) {
  return OrNull([&] { return ToJava(env, std::span(values, count)); });
}
jdoubleArray JNU_GetJDoubleArray(JNIEnv* env, double const* values, int count) {
  return OrNull([&] { return ToJava(env, std::span(values, count)); });
}
jbooleanArray JNU_GetJLogicalArray(JNIEnv* env, int const* values, int count) {
  // Logicals marks the ints as truth values. Without it this would be the same call as in
  // JNU_GetJIntArray and would make an int array.
  return OrNull([&] { return ToJava(env, Logicals{std::span(values, count)}); });
}
jobjectArray JNU_GetJStringArray(JNIEnv* env, Array<String> const& values) {
  return OrNull([&] { return ToJava(env, values); });
}
jobjectArray JNU_ObjectArray(JNIEnv* env, Array<String> const& values) {
  return JNU_GetJStringArray(env, values);
}
// A negative count gives null before Java is asked, so no exception arises from it. The new array
// holds count nulls for the caller to fill.
jobjectArray JNU_ObjectArray(JNIEnv* env, jclass elementClass, int count) {
  return count < 0 ? nullptr : env->NewObjectArray(count, elementClass, nullptr);
}
jobjectArray JNU_ObjectArray(JNIEnv* env, char const* className, int count) {
  // The class isn't looked up for a negative count. Local frees the class reference once the array
  // is made, as the array itself keeps its class.
  Local const elementClass(env, count < 0 ? nullptr : JNU_GetClass(env, className));
  return elementClass ? JNU_ObjectArray(env, elementClass, count) : nullptr;
}

// --- Structured values ---

int JNU_Handle::getHandle(JNIEnv* env, jobject handle, Handle& value) {
  return OrFalse([&] { return FromJava(env, handle, value); });
}
jobject JNU_Handle::getHandle(JNIEnv* env, Handle const& value) {
  // Declared before OrNull is called, so the lock lasts until the conversion is over, whichever
  // way it ends. For an object handle that conversion makes a peer.
  CollectionLock const lock;
  return OrNull([&] { return ToJava(env, value); });
}
int JNU_Handle::getHandles(JNIEnv* env, jobjectArray handles, Array<Handle>& values) {
  // A refused handle, and a null element is one, raises an exception here, where getHandle answers
  // 0. Handles go straight into values, so if the third of five is refused, the first two have
  // been added.
  return OrThrow(env, [&] {
    return ForEach(env, handles, [&](jobject each) {
      Handle handle;
      if (!FromJava(env, each, handle)) throw Exception(kFailure);
      values.Add(handle);
      return true;
    });
  });
}
jobjectArray JNU_Handle::getHandles(JNIEnv* env, Array<Handle> const& values) {
  CollectionLock const lock;
  return OrNull([&] { return ToJava(env, values); });
}
int JNU_Handle::getObject(JNIEnv* env, jobject handle, jobject& peer) {
  return OrFalse([&] {
    String format;
    FromJava(env, Local(env, java::getFormat.Call<jstring>(env, handle)).Get(), format);
    // The peer is asked for when the format says that the handle is an object. found isn't wrapped
    // in Local because the local reference passes to the caller; without one, peer keeps its old
    // value.
    jobject const found = format == kObjectFormat ? java::getObject.Call<jobject>(env, handle) : nullptr;
    if (found) peer = found;
    return found != nullptr;
  });
}

Result JNU_Result::getResult(JNIEnv* env, jobject result) {
  return OrThrow(env, [&] {
    Result value;
    // A null Java result isn't refused: FromJava leaves value alone, so an empty Result is
    // returned.
    if (!FromJava(env, result, value)) throw Exception(kFailure);
    return value;
  });
}
jobject JNU_Result::getResult(JNIEnv* env, Result const& value) {
  return OrNull([&] { return ToJava(env, value); });
}
int JNU_Result::updateResult(JNIEnv* env, jobject result, Result const& value) {
  // AddErrors works on the given Java object, so errors added before a failure stay in it. The
  // Java exception is left pending when 0 is returned. For an unknown severity AddErrors throws an
  // Exception, which passes through to the caller.
  try {
    AddErrors(env, result, value);
    return 1;
  } catch (JavaExceptionPending const&) {
    return 0;
  }
}

jobject JNU_FieldInfo::getFieldInfo(JNIEnv* env, FieldInfo const& field, short classValue) {
  return OrNull([&] { return ToJava(env, field, classValue); });
}
jobjectArray JNU_FieldInfo::getFieldInfo(JNIEnv* env, Array<FieldInfo> const& fields, short classValue) {
  return OrNull([&] { return ToJava(env, fields, classValue); });
}
jobject JNU_FieldInfo::getFieldType(JNIEnv* env, int kind) {
  return OrNull([&] { return FieldTypeToJava(env, kind); });
}
jclass JNU_FieldInfo::getFieldClass(JNIEnv* env, FieldInfo const& field) {
  CollectionLock const lock;
  // Null also stands for a field without a descriptor or with a type that has no class to name, so
  // it doesn't have to mean a failure.
  return OrNull([&] { return FindValueClass(env, field); });
}

jobject JNU_GetJClassDescriptor(JNIEnv* env, ClassDescriptor* objectClass) {
  return OrThrow(env, [&] { return ToJava(env, objectClass); });
}

}  // namespace orvane_api
