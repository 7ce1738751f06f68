// Native code of a program: it knows the library by its installed headers alone.

#include <atomic>
#include <thread>

#include "orvane/core/exception.h"
#include "orvane/java/jnu.h"
#include "orvane/schema60/main.h"
#include "orvane_sdk_tests_Jnu.h"

using namespace orvane_api;

namespace {

// Counts the runs of the destructor in Counted. It is atomic because a destructor may run on
// another thread, as deleteElsewhere makes it do.
std::atomic<int> gone = 0;

// The override compiles only because Base has a virtual destructor, so a deletion through a
// pointer to a base is counted as well.
template <class Base>
struct Counted : Base {
  ~Counted() override { ++gone; }
};

bool Is(JNIEnv* env, jobject object, char const* className) {
  // JNI's IsInstanceOf answers true for a null object, so null has to be ruled out first.
  return object && env->IsInstanceOf(object, env->FindClass(className));
}

/// Converts an array to text.
template <class JavaArray>
int ReadArray(JNIEnv* env, jobject value, String& text) {
  return JNU_GetUString(env, static_cast<JavaArray>(value), text);
}

/// Turns an exception of the library into a Java exception.
template <class Body>
jobject OrRaise(JNIEnv* env, Body body) {
  // A C++ exception must not leave a native method and unwind into the Java VM. Throw leaves a
  // Java exception pending instead, which the Java caller gets once the method has returned.
  try {
    return body();
  } catch (Exception const&) {
    JNU_Exception::Throw(env, JNU_Exception::SdkException, "Internal Exception.");
    return nullptr;
  }
}

}  // namespace

extern "C" {

jint Java_orvane_sdk_tests_Jnu_count(JNIEnv* env, jclass, jobject peer) { return JNU_GetRefCount(env, peer); }
jint Java_orvane_sdk_tests_Jnu_countOfTree(JNIEnv* env, jclass, jobject peer) {
  return JNU_GetRootRefCount(env, peer);
}

jstring Java_orvane_sdk_tests_Jnu_text(JNIEnv* env, jclass, jobject value) {
  String text;
  int number = 0;
  double real = 0;
  int isRead = 0;
  if (JNU_IsString(env, value)) {
    isRead = JNU_GetUString(env, static_cast<jstring>(value), text);
  } else if (JNU_GetInt(env, value, number)) {
    isRead = JNU_GetUString(env, jint{number}, text);
  } else if (JNU_GetDouble(env, value, real)) {
    isRead = JNU_GetUString(env, jdouble{real}, text);
  } else if (JNU_GetLogical(env, value, number)) {
    // The cast picks the overload for logical values; a plain int would go to the one for numbers.
    isRead = JNU_GetUString(env, static_cast<jboolean>(number), text);
  } else if (Is(env, value, "[I")) {
    // "[I", "[D" and "[Z" are JNI's names for int[], double[] and boolean[]. Whatever is left is
    // read as an array of objects.
    isRead = ReadArray<jintArray>(env, value, text);
  } else if (Is(env, value, "[D")) {
    isRead = ReadArray<jdoubleArray>(env, value, text);
  } else if (Is(env, value, "[Z")) {
    isRead = ReadArray<jbooleanArray>(env, value, text);
  } else {
    isRead = ReadArray<jobjectArray>(env, value, text);
  }
  return isRead ? JNU_GetJString(env, text) : nullptr;
}

jobject Java_orvane_sdk_tests_Jnu_words(JNIEnv* env, jclass, jstring text, jobject like) {
  String words;
  JNU_GetUString(env, text, words);
  // The type of like counts, not its elements: int[] and double[] ask for an array of that kind,
  // anything else, null included, for a boolean[].
  if (Is(env, like, "[I")) return JNU_GetJIntArray(env, words);
  if (Is(env, like, "[D")) return JNU_GetJDoubleArray(env, words);
  jbooleanArray array = nullptr;
  JNU_GetJBooleanArray(env, words, array);
  return array;
}

jobject Java_orvane_sdk_tests_Jnu_number(JNIEnv* env, jclass, jobject value, jclass as) {
  int number = 0;
  double real = 0;
  // Two references to one class may differ as pointers, hence IsSameObject. A class other than
  // Integer and Double selects the logical conversion.
  if (env->IsSameObject(as, env->FindClass("java/lang/Integer"))) {
    return JNU_GetInt(env, value, number) ? JNU_GetJInt(env, number) : nullptr;
  }
  if (env->IsSameObject(as, env->FindClass("java/lang/Double"))) {
    return JNU_GetDouble(env, value, real) ? JNU_GetJDouble(env, real) : nullptr;
  }
  return JNU_GetLogical(env, value, number) ? JNU_GetJLogical(env, number) : nullptr;
}

jobjectArray Java_orvane_sdk_tests_Jnu_handles(JNIEnv* env, jclass, jobjectArray handles) {
  return static_cast<jobjectArray>(OrRaise(env, [&]() -> jobject {
    Array<Handle> values;
    JNU_Handle::getHandles(env, handles, values);
    return JNU_Handle::getHandles(env, values);
  }));
}

jobject Java_orvane_sdk_tests_Jnu_result(JNIEnv* env, jclass, jobject result) {
  return OrRaise(env, [&] { return JNU_Result::getResult(env, JNU_Result::getResult(env, result)); });
}

jobject Java_orvane_sdk_tests_Jnu_error(JNIEnv* env, jclass, jint severity, jobject result) {
  return OrRaise(env, [&] {
    Result const error(2, static_cast<ErrorSeverity>(severity), "A");
    // Without a result from Java a new one is made. Otherwise the given object is updated in place
    // and the same reference goes back.
    if (!result) return JNU_Result::getResult(env, error);
    JNU_Result::updateResult(env, result, error);
    return result;
  });
}

jstring Java_orvane_sdk_tests_Jnu_callText(JNIEnv* env, jclass, jobject object, jstring method) {
  String name, text;
  JNU_GetUString(env, method, name);
  return JNU_CallStringMethod(env, object, name, text) ? JNU_GetJString(env, text) : nullptr;
}

jint Java_orvane_sdk_tests_Jnu_hash(JNIEnv* env, jclass, jobject object) {
  return JNU_GetHashCode(env, object);
}

jobject Java_orvane_sdk_tests_Jnu_referent(JNIEnv* env, jclass, jobject reference) {
  return JNU_GetObjectFromReference(env, reference);
}

jboolean Java_orvane_sdk_tests_Jnu_setOption(JNIEnv* env, jclass, jstring name, jstring value) {
  String option, text;
  JNU_GetUString(env, name, option);
  JNU_GetUString(env, value, text);
  // jboolean has eight bits. Converted without the comparison, an int such as 256 would become 0.
  return JNU_Session::setOption(env, option, text) != 0;
}

jboolean Java_orvane_sdk_tests_Jnu_delete(JNIEnv* env, jclass, jobject root) {
  return JNU_Session::deleteObject(env, root) != 0;
}

jobject Java_orvane_sdk_tests_Jnu_makeCounted(JNIEnv* env, jclass, jboolean isDocument) {
  Object* made = nullptr;
  if (isDocument) {
    made = new Counted<orvane60::Document>;
  } else {
    made = new Counted<orvane60::ProductDef>;
  }
  return JNU_MakeORVANEObject(env, made);
}

jint Java_orvane_sdk_tests_Jnu_gone(JNIEnv*, jclass) { return gone; }

void Java_orvane_sdk_tests_Jnu_deleteElsewhere(JNIEnv*, jclass, jlong handle) {
  // The Java long holds the address of the object. Joining at once keeps the captured handle alive
  // while the thread uses it, and the deletion is over when Java goes on.
  std::thread([&] { delete reinterpret_cast<Object*>(handle); }).join();
}

}  // extern "C"
