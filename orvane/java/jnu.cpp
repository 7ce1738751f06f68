// The exported names of what conversions.h and collection.h offer to the library itself.

#include "orvane/java/jnu.h"

#include <mutex>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/java/internal/collection.h"
#include "orvane/java/internal/conversions.h"
#include "orvane/java/internal/java_members.h"
#include "orvane/java/internal/peer_classes.h"
#include "orvane/java/internal/virtual_machine.h"
#include "orvane/model/internal/classes/field_descriptor.h"
#include "orvane/model/internal/encoding/value_text.h"

namespace orvane_api {
namespace {

/// Answers what the call answers, or null when it ended with a Java exception or lacks one of Java's classes.
template <class Function>
auto OrNull(Function function) -> decltype(function()) {
  try {
    return function();
  } catch (JavaExceptionPending const&) {
  } catch (Exception const&) {
  }
  return nullptr;
}
/// The same for calls that answer whether they succeeded.
template <class Function>
int OrFalse(Function function) {
  try {
    return function();
  } catch (JavaExceptionPending const&) {
  } catch (Exception const&) {
  }
  return 0;
}

/// For calls that can't tell of an exception of Java's: prints that, and throws `Exception` 2.
template <class Function>
auto OrThrow(JNIEnv* env, Function function) -> decltype(function()) {
  try {
    return function();
  } catch (JavaExceptionPending const&) {
    env->ExceptionDescribe();
  }
  throw Exception(kFailure);
}

}  // namespace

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

// --- The texts of values ---

namespace {

void AppendText(int value, TextBuffer& out) { AppendNumber(value, out); }
void AppendText(double value, TextBuffer& out) { AppendNumber(value, out); }
void AppendText(bool value, TextBuffer& out) { out += value ? 't' : 'f'; }

template <class Value>
int SetText(Value value, String& text) {
  TextBuffer written;
  AppendText(value, written);
  text = written.c_str();
  return 1;
}

/// Appends what `write` makes of the values of an array; one without any empties the text.
template <class Value, class JavaArray, class Write>
int AppendTexts(JNIEnv* env, JavaArray array, String& text, Write write) {
  Array<Value> values;
  if (!OrFalse([&] { return FromJava(env, array, values); })) return 0;
  if (values.GetSize() == 0) {
    text.Empty();
    return 1;
  }
  TextBuffer written;
  for (int i = 0; i < values.GetSize(); ++i) write(values[i], i == 0, written);
  text += written.c_str();
  return 1;
}

}  // namespace

int JNU_GetUString(JNIEnv*, jboolean const& value, String& text) { return SetText(value == JNI_TRUE, text); }
int JNU_GetUString(JNIEnv*, jint const& value, String& text) { return SetText(value, text); }
int JNU_GetUString(JNIEnv*, jdouble const& value, String& text) { return SetText(value, text); }

int JNU_GetUString(JNIEnv* env, jbooleanArray const& values, String& text) {
  return AppendTexts<int>(env, values, text, [](int value, bool, TextBuffer& out) {
    AppendText(value != 0, out);
    out += ' ';
  });
}
int JNU_GetUString(JNIEnv* env, jintArray const& values, String& text) {
  return AppendTexts<int>(env, values, text, [](int value, bool, TextBuffer& out) {
    AppendText(value, out);
    out += ' ';
  });
}
int JNU_GetUString(JNIEnv* env, jdoubleArray const& values, String& text) {
  return AppendTexts<double>(env, values, text, [](double value, bool isFirst, TextBuffer& out) {
    if (!isFirst) out += ' ';
    AppendText(value, out);
  });
}
int JNU_GetUString(JNIEnv* env, jobjectArray const& values, String& text) {
  String written;
  bool isFirst = true;
  bool const isTaken = ForEach(env, values, [&](jobject each) {
    if (!each) return false;
    if (!isFirst) written += " ";
    isFirst = false;
    written += JNU_toString(env, each);
    return true;
  });
  if (!isTaken) return 0;
  isFirst ? text.Empty() : static_cast<void>(text += written);
  return 1;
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
  return OrNull([&] { return ToJava(env, value != 0); });
}
jintArray JNU_GetJIntArray(JNIEnv* env, int const* values, int count) {
  return OrNull([&] { return ToJava(env, std::span(values, count)); });
}
jdoubleArray JNU_GetJDoubleArray(JNIEnv* env, double const* values, int count) {
  return OrNull([&] { return ToJava(env, std::span(values, count)); });
}
jbooleanArray JNU_GetJLogicalArray(JNIEnv* env, int const* values, int count) {
  return OrNull([&] { return ToJava(env, Logicals{std::span(values, count)}); });
}
jobjectArray JNU_GetJStringArray(JNIEnv* env, Array<String> const& values) {
  return OrNull([&] { return ToJava(env, values); });
}
jobjectArray JNU_ObjectArray(JNIEnv* env, Array<String> const& values) {
  return JNU_GetJStringArray(env, values);
}
jobjectArray JNU_ObjectArray(JNIEnv* env, jclass elementClass, int count) {
  return count < 0 ? nullptr : env->NewObjectArray(count, elementClass, nullptr);
}
jobjectArray JNU_ObjectArray(JNIEnv* env, char const* className, int count) {
  Local const elementClass(env, count < 0 ? nullptr : JNU_GetClass(env, className));
  return elementClass ? JNU_ObjectArray(env, elementClass, count) : nullptr;
}

namespace {

/// What `read` makes of each word between blanks.
template <class Value, class Read>
std::vector<Value> ReadWords(String const& text, Read read) {
  std::vector<Value> values;
  ForEachToken(text.View(), u" ", [&](std::u16string_view word) { values.push_back(read(word)); });
  return values;
}

template <class Number>
std::vector<Number> ReadNumbers(String const& text) {
  return ReadWords<Number>(text, [](std::u16string_view word) {
    Number number = 0;
    ParseNumbers(word, std::span(&number, 1));
    return number;
  });
}

}  // namespace

jintArray JNU_GetJIntArray(JNIEnv* env, String const& text) {
  return OrNull([&] { return ToJava(env, std::span<int const>(ReadNumbers<int>(text))); });
}
jdoubleArray JNU_GetJDoubleArray(JNIEnv* env, String const& text) {
  return OrNull([&] { return ToJava(env, std::span<double const>(ReadNumbers<double>(text))); });
}
int JNU_GetJIntArray(JNIEnv* env, String const& text, jintArray& array) {
  jintArray const made = JNU_GetJIntArray(env, text);
  if (made) array = made;
  return made != nullptr;
}
int JNU_GetJBooleanArray(JNIEnv* env, String const& text, jbooleanArray& array) {
  auto const values = ReadWords<int>(text, [](std::u16string_view word) { return word == u"t"; });
  jbooleanArray const made = JNU_GetJLogicalArray(env, values.data(), static_cast<int>(values.size()));
  if (made) array = made;
  return made != nullptr;
}

// --- Structured values ---

int JNU_Handle::getHandle(JNIEnv* env, jobject handle, Handle& value) {
  return OrFalse([&] { return FromJava(env, handle, value); });
}
jobject JNU_Handle::getHandle(JNIEnv* env, Handle const& value) {
  CollectionLock const lock;
  return OrNull([&] { return ToJava(env, value); });
}
int JNU_Handle::getHandles(JNIEnv* env, jobjectArray handles, Array<Handle>& values) {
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
    jobject const found = format == kObjectFormat ? java::getObject.Call<jobject>(env, handle) : nullptr;
    if (found) peer = found;
    return found != nullptr;
  });
}

Result JNU_Result::getResult(JNIEnv* env, jobject result) {
  return OrThrow(env, [&] {
    Result value;
    if (!FromJava(env, result, value)) throw Exception(kFailure);
    return value;
  });
}
jobject JNU_Result::getResult(JNIEnv* env, Result const& value) {
  return OrNull([&] { return ToJava(env, value); });
}
int JNU_Result::updateResult(JNIEnv* env, jobject result, Result const& value) {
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
  return OrNull([&] { return FindValueClass(env, field); });
}

jobject JNU_GetJClassDescriptor(JNIEnv* env, ClassDescriptor* objectClass) {
  return OrThrow(env, [&] { return ToJava(env, objectClass); });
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
