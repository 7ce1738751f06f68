#pragma once

#include <jni.h>

#include <span>
#include <utility>

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/reference.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/java/internal/java_members.h"
#include "orvane/java/jnu.h"
#include "orvane/model/object.h"

/// `FromJava` and `ToJava` convert all values between Java and the library.
namespace orvane_api {

class Configuration;

/// The format of a handle that stands for an object.
inline constexpr char kObjectFormat[] = "ORVANE";

// --- From Java ---
// Each returns false for a value that it can't convert, and throws `JavaExceptionPending` when a Java
// exception is pending. Both leave `value` unchanged. A null array has no elements. Elements are appended,
// but texts replace the former ones.

bool FromJava(JNIEnv* env, jstring text, String& value);  // null: the empty text
bool FromJava(JNIEnv* env, jobject number, int& value);
bool FromJava(JNIEnv* env, jobject number, double& value);
bool FromJava(JNIEnv* env, jobject logical, bool& value);
bool FromJava(JNIEnv* env, jintArray array, Array<int>& values);
bool FromJava(JNIEnv* env, jbooleanArray array, Array<int>& values);
bool FromJava(JNIEnv* env, jdoubleArray array, Array<double>& values);
bool FromJava(JNIEnv* env, jobjectArray array, Array<String>& values);
bool FromJava(JNIEnv* env, jobject handle, Handle& value);
bool FromJava(JNIEnv* env, jobject reference, Reference& value);  // null: no reference
bool FromJava(JNIEnv* env, jobjectArray array, Array<Reference>& values);
bool FromJava(JNIEnv* env, jobject result, Result& value);          // null: success
bool FromJava(JNIEnv* env, jobject peer, Configuration*& options);  // null: none

// --- To Java ---
// Each returns a new local reference, or throws `JavaExceptionPending`.

struct Logicals {
  std::span<int const> values;
};

jstring ToJava(JNIEnv* env, String const& value);
jobject ToJava(JNIEnv* env, int value);
jobject ToJava(JNIEnv* env, double value);
jobject ToJava(JNIEnv* env, bool value);
jintArray ToJava(JNIEnv* env, std::span<int const> values);
jdoubleArray ToJava(JNIEnv* env, std::span<double const> values);
jbooleanArray ToJava(JNIEnv* env, Logicals values);
jobjectArray ToJava(JNIEnv* env, Array<String> const& values);
jobject ToJava(JNIEnv* env, Handle const& value);
jobjectArray ToJava(JNIEnv* env, Array<Handle> const& values);
jobject ToJava(JNIEnv* env, Reference const& value);
jobjectArray ToJava(JNIEnv* env, Array<Reference> const& values);
jobject ToJava(JNIEnv* env, Result const& value);
/// `classValue` is the class that was asked for its fields. It may have inherited this one.
jobject ToJava(JNIEnv* env, FieldInfo const& value, short classValue);
jobjectArray ToJava(JNIEnv* env, Array<FieldInfo> const& values, short classValue);
jobject ToJava(JNIEnv* env, ClassDescriptor const* value);  // null for null
jobject ToJava(JNIEnv* env, Object* value);                 // a new peer; null for null

/// Makes new peers, in an array of the Java class for `common`, or of `ObjectBase` if one doesn't fit.
jobjectArray ToJava(JNIEnv* env, Array<Object*> const& values, ClassDescriptor& common, bool isGeneric);

/// Adds errors to a Java result. Throws `Exception` 2 for an error of unknown severity.
void AddErrors(JNIEnv* env, jobject result, Result const& value);
/// Null for a kind of fields that has no name.
jobject FieldTypeToJava(JNIEnv* env, int kind);
/// The Java class of a field's values; null when the field names none.
jclass FindValueClass(JNIEnv* env, FieldInfo const& field);

// --- Other ---

/// Raises a Java exception, which replaces a pending one. `message` may be null.
void Throw(JNIEnv* env, JNU_Exception::JNU_ExceptionType type, String const* message);

/// Owns a local reference.
template <class Java>
class Local {
 public:
  Local(JNIEnv* env, Java object) : env_(env), object_(object) {}
  Local(Local const&) = delete;
  Local& operator=(Local const&) = delete;
  ~Local() {
    if (object_) env_->DeleteLocalRef(object_);
  }

  operator Java() const { return object_; }
  Java Get() const { return object_; }
  Java Detach() { return std::exchange(object_, nullptr); }

 private:
  JNIEnv* env_;
  Java object_;
};

/// Calls `function` with each element until it returns false. Returns whether it never did.
template <class Function>
bool ForEach(JNIEnv* env, jobjectArray array, Function function) {
  jsize const count = array ? env->GetArrayLength(array) : 0;
  for (jsize i = 0; i < count; ++i) {
    if (!function(Local(env, env->GetObjectArrayElement(array, i)).Get())) return false;
  }
  return true;
}

/// Makes a Java array of the values, each converted by `convert`.
template <class Value, class Convert>
jobjectArray MakeArray(JNIEnv* env, jclass elementClass, Array<Value> const& values, Convert convert) {
  Local array(env, env->NewObjectArray(values.GetSize(), elementClass, nullptr));
  ThrowPending(env);
  for (int i = 0; i < values.GetSize(); ++i) {
    env->SetObjectArrayElement(array, i, Local(env, convert(values[i])).Get());
    ThrowPending(env);
  }
  return array.Detach();
}
template <class Value>
jobjectArray MakeArray(JNIEnv* env, jclass elementClass, Array<Value> const& values) {
  return MakeArray(env, elementClass, values, [&](Value const& value) { return ToJava(env, value); });
}

}  // namespace orvane_api
