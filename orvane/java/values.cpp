/*
 * Converts texts, boxed numbers, logical values and arrays between Java and C++. The FromJava
 * overloads return false and leave their target alone when they refuse the Java object, while the
 * ToJava overloads make new Java objects. JNI reports a failure as a pending Java exception, so
 * ThrowPending follows calls that may fail, before their results are used. Arrays of numbers are
 * appended to the target; an array of texts replaces it.
 */
#include <algorithm>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/java/internal/conversions.h"
#include "orvane/java/internal/java_members.h"

namespace orvane_api {

// --- Texts ---

bool FromJava(JNIEnv* env, jstring text, String& value) {
  jsize const length = text ? env->GetStringLength(text) : 0;
  constexpr jsize kUsualLength = 128;
  char16_t usual[kUsualLength];
  std::vector<char16_t> longer;
  if (length > kUsualLength) longer.resize(length);
  // Texts of up to 128 units fit the buffer on the stack; from 129 on, the vector is used instead.
  char16_t* const units = length > kUsualLength ? longer.data() : usual;
  // GetStringRegion copies the units, so nothing has to be released afterwards. A null text has
  // the length 0 here, doesn't reach this call and is read as an empty text.
  if (length > 0) env->GetStringRegion(text, 0, length, reinterpret_cast<jchar*>(units));
  ThrowPending(env);
  value = String(std::u16string_view(units, length));
  return true;
}

jstring ToJava(JNIEnv* env, String const& value) {
  std::u16string_view const units = value.View();
  // The data of an empty view may be a null pointer. An empty text therefore passes the address of
  // this unit, together with a length of 0.
  jchar const none = 0;
  jstring const text = env->NewString(units.empty() ? &none : reinterpret_cast<jchar const*>(units.data()),
                                      static_cast<jsize>(units.size()));
  ThrowPending(env);
  return text;
}

// --- Numbers and logical values ---

bool FromJava(JNIEnv* env, jobject number, int& value) {
  // The check must come first, because JNI leaves it undefined what happens when a method is
  // called on an object whose class lacks it.
  if (!java::integerClass.IsInstance(env, number)) return false;
  value = java::intValue.Call<jint>(env, number);
  return true;
}

bool FromJava(JNIEnv* env, jobject number, double& value) {
  if (!java::doubleClass.IsInstance(env, number)) return false;
  value = java::doubleValue.Call<jdouble>(env, number);
  return true;
}

bool FromJava(JNIEnv* env, jobject logical, bool& value) {
  if (!java::booleanClass.IsInstance(env, logical)) return false;
  value = java::booleanValue.Call<jboolean>(env, logical);
  return true;
}

jobject ToJava(JNIEnv* env, int value) { return java::makeInteger.New(env, jint{value}); }
jobject ToJava(JNIEnv* env, double value) { return java::makeDouble.New(env, value); }
jobject ToJava(JNIEnv* env, bool value) { return java::makeBoolean.New(env, jboolean{value}); }

// --- Arrays ---

namespace {

/// Appends the elements of an array, which `get` copies to the given address.
template <class JavaArray, class Value, class Get>
bool AppendArray(JNIEnv* env, JavaArray array, JavaClass& arrayClass, Array<Value>& values, Get get) {
  if (!array) return true;
  if (!arrayClass.IsInstance(env, array)) return false;
  jsize const count = env->GetArrayLength(array);
  // Without new elements, the index known would lie past the last element of values.
  if (count == 0) return true;
  int const known = values.GetSize();
  // The array grows first, and get then writes straight into it: with 2 known elements and 3 new
  // ones the size becomes 5, and indexes 2 to 4 are filled.
  values.SetSize(known + count);
  get(count, &values[known]);
  ThrowPending(env);
  return true;
}

template <class JavaArray>
JavaArray CheckArray(JNIEnv* env, JavaArray made) {
  // JNI returns a null array when memory runs out. That must come to light before elements are
  // copied into it.
  ThrowPending(env);
  return made;
}

}  // namespace

bool FromJava(JNIEnv* env, jintArray array, Array<int>& values) {
  return AppendArray(env, array, java::intsClass, values,
                     [&](jsize count, int* to) { env->GetIntArrayRegion(array, 0, count, to); });
}

bool FromJava(JNIEnv* env, jdoubleArray array, Array<double>& values) {
  return AppendArray(env, array, java::doublesClass, values,
                     [&](jsize count, double* to) { env->GetDoubleArrayRegion(array, 0, count, to); });
}

bool FromJava(JNIEnv* env, jbooleanArray array, Array<int>& values) {
  return AppendArray(env, array, java::booleansClass, values, [&](jsize count, int* to) {
    // A Java boolean takes one byte, but an element of values a whole int, so the region can't be
    // copied there directly.
    std::vector<jboolean> logicals(count);
    env->GetBooleanArrayRegion(array, 0, count, logicals.data());
    std::ranges::copy(logicals, to);
  });
}

bool FromJava(JNIEnv* env, jobjectArray array, Array<String>& values) {
  // The texts are collected apart, so that a null element in the middle leaves values as it was.
  // An empty array doesn't clear values either.
  Array<String> texts;
  bool const isTaken = ForEach(env, array, [&](jobject each) {
    String text;
    if (!each || !FromJava(env, static_cast<jstring>(each), text)) return false;
    texts.Add(text);
    return true;
  });
  if (isTaken && texts.GetSize() > 0) values = std::move(texts);
  return isTaken;
}

jintArray ToJava(JNIEnv* env, std::span<int const> values) {
  jsize const count = static_cast<jsize>(values.size());
  jintArray const array = CheckArray(env, env->NewIntArray(count));
  env->SetIntArrayRegion(array, 0, count, values.data());
  return array;
}

jdoubleArray ToJava(JNIEnv* env, std::span<double const> values) {
  jsize const count = static_cast<jsize>(values.size());
  jdoubleArray const array = CheckArray(env, env->NewDoubleArray(count));
  env->SetDoubleArrayRegion(array, 0, count, values.data());
  return array;
}

jbooleanArray ToJava(JNIEnv* env, Logicals values) {
  std::vector<jboolean> logicals;
  for (int value : values.values) logicals.push_back(value != 0);
  jsize const count = static_cast<jsize>(logicals.size());
  jbooleanArray const array = CheckArray(env, env->NewBooleanArray(count));
  env->SetBooleanArrayRegion(array, 0, count, logicals.data());
  return array;
}

jobjectArray ToJava(JNIEnv* env, Array<String> const& values) {
  return MakeArray(env, java::stringClass.Get(env), values);
}

}  // namespace orvane_api
