/*
 * Implements the native methods through which Java reads, sets, extends and resolves the
 * attributes of an object. Each method converts its arguments inside Call; reading and setting
 * then look up the field and derive a Form from it, which selects the C++ type of the value and
 * the Java class that goes with it. The exported names follow JNI, where "_1" stands for an
 * underscore, so each must match its Java declaration: renaming one breaks the link to Java.
 */
#include <algorithm>
#include <memory>

#include "orvane/documents/configuration.h"
#include "orvane/java/internal/load_options.h"
#include "orvane/java/internal/native_call.h"
#include "orvane/model/internal/classes/field_descriptor.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/value_errors.h"
#include "orvane/model/internal/values/values.h"
#include "orvane_sdk_orvane_ObjectBase.h"

using namespace orvane_api;

namespace {

/// The form that a field's values have in Java.
enum class Form { kNone, kLogical, kInt, kDouble, kText, kReference, kReferences };

// For an element with content, the class of the value decides instead of the type of the field.
// Other classes give kNone, which ends in an exception when the value is read or written.
Form GetFormOfContent(FieldDescriptor& field) {
  switch (field.GetClassValue()) {
    case kIntegerClass:
      return Form::kInt;
    case kDoubleClass:
      return Form::kDouble;
    case kStringClass:
      return Form::kText;
    default:
      return Form::kNone;
  }
}

// The name is needed beside the descriptor because an external field answers to several names:
// "load" is logical, "location" is text, and any other name means the reference itself.
Form GetForm(FieldDescriptor& field, String const& name) {
  switch (field.GetType()) {
    case kLogicalField:
      return Form::kLogical;
    case kIntField:
      return Form::kInt;
    case kDoubleField:
    case kMatrixField:
    case kVectorField:
      return Form::kDouble;
    case kStringField:
      return Form::kText;
    case kIdRefField:
    case kUriField:
      return Form::kReference;
    case kIdRefsField:
    case kUrisField:
      return Form::kReferences;
    case kExternalField:  // has two attributes, "load" and "location"
      return name == "load" ? Form::kLogical : name == "location" ? Form::kText : Form::kReference;
    case kContentElementField:
      return GetFormOfContent(field);
    default:
      // Enumerations travel as text. What remains has no form in Java.
      return field.IsEnum() ? Form::kText : Form::kNone;
  }
}

struct FoundField {
  Form form;
  bool isArray;
};

FoundField FindField(Object& object, String const& name) {
  // The qualified name selects the library's function; without it, this function's own name would
  // be found first.
  FieldDescriptor* const field = orvane_api::FindField(*ObjectAccessGuard(&object), name);
  if (!field) throw JavaException(JNU_Exception::NoSuchField, "\"" + name + "\" is not a field.");
  return {GetForm(*field, name), field->IsArray()};
}

template <class Value>
Value Read(Object const& object, String const& name) {
  // Value() makes numbers start at 0 rather than at an undefined value.
  Value value = Value();
  Require(object.GetAttributeValue(name, value));
  return value;
}

jobject Read(JNIEnv* env, Object const& object, String const& name, FoundField field) {
  switch (field.form) {
    case Form::kLogical:
      // Logical values are ints in the library. The Logicals wrapper marks them, so that Java gets
      // a boolean[] and not an int[].
      if (field.isArray) return ToJava(env, Logicals{Read<Array<int>>(object, name)});
      return ToJava(env, Read<int>(object, name) != 0);
    case Form::kInt:
      // The array is a temporary that lives until the end of this statement. The span points into
      // it and must not be kept in a variable.
      if (field.isArray) return ToJava(env, std::span<int const>(Read<Array<int>>(object, name)));
      return ToJava(env, Read<int>(object, name));
    case Form::kDouble:
      if (field.isArray) return ToJava(env, std::span<double const>(Read<Array<double>>(object, name)));
      return ToJava(env, Read<double>(object, name));
    case Form::kText:
      // Ignores isArray: a text field comes as one string even if it holds several values.
      return ToJava(env, Read<String>(object, name));
    case Form::kReference:
      return ToJava(env, Read<Reference>(object, name));
    case Form::kReferences:
      return ToJava(env, Read<Array<Reference>>(object, name));
    case Form::kNone:
      break;
  }
  throw JavaException(JNU_Exception::SdkException);
}

struct JavaType {
  JavaClass& type;
  char const* name;
};

// Must name the class that Read produces for the same form, so that a value read from a field can
// be written back to it. Write relies on it for its check and its message.
JavaType GetJavaType(FoundField field) {
  switch (field.form) {
    case Form::kLogical:
      if (field.isArray) return {java::booleansClass, "boolean[]"};
      return {java::booleanClass, "Boolean"};
    case Form::kInt:
      if (field.isArray) return {java::intsClass, "int[]"};
      return {java::integerClass, "Integer"};
    case Form::kDouble:
      if (field.isArray) return {java::doublesClass, "double[]"};
      return {java::doubleClass, "Double"};
    case Form::kText:
      return {java::stringClass, "String"};
    case Form::kReference:
      return {java::referenceClass, "Reference"};
    case Form::kReferences:
      return {java::referencesClass, "Reference[]"};
    case Form::kNone:
      break;
  }
  throw JavaException(JNU_Exception::SdkException);
}

// Does one conversion and one call for a fixed C++ type. The overload below picks that type from
// the form, and the explicit template argument keeps the two apart.
template <class Value, class JavaValue>
void Write(JNIEnv* env, Object& object, String const& name, JavaValue value) {
  Require(object.SetAttributeValue(name, Convert<Value>(env, value)));
}

void Write(JNIEnv* env, Object& object, String const& name, FoundField field, jobject value) {
  JavaType const expected = GetJavaType(field);
  // Has to come before the casts below, because static_cast between JNI types checks nothing. A
  // Double for a single int field, for example, is refused with the message that the type is
  // Integer.
  if (!expected.type.IsInstance(env, value)) {
    throw JavaException(JNU_Exception::IllegalArgument,
                        "Invalid argument. The type of \"" + name + "\" is " + expected.name + ".");
  }
  switch (field.form) {
    case Form::kLogical:
      if (field.isArray) return Write<Array<int>>(env, object, name, static_cast<jbooleanArray>(value));
      // Converted to bool first and then to int, the type in which the library takes logical
      // values.
      return Require(object.SetAttributeValue(name, int{Convert<bool>(env, value)}));
    case Form::kInt:
      if (field.isArray) return Write<Array<int>>(env, object, name, static_cast<jintArray>(value));
      return Write<int>(env, object, name, value);
    case Form::kDouble:
      if (field.isArray) return Write<Array<double>>(env, object, name, static_cast<jdoubleArray>(value));
      return Write<double>(env, object, name, value);
    case Form::kReference:
      return Write<Reference>(env, object, name, value);
    case Form::kReferences:
      return Write<Array<Reference>>(env, object, name, static_cast<jobjectArray>(value));
    case Form::kText:
      return Write<String>(env, object, name, static_cast<jstring>(value));
    // Not reached, as GetJavaType has thrown for this form already.
    case Form::kNone:
      break;
  }
}

}  // namespace

extern "C" {

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1getAttribute(JNIEnv* env, jobject, jlong handle, jstring name,
                                                            jboolean asText) {
  return Call(env, [&]() -> jobject {
    Object& object = GetObject(handle);
    String const field = Convert<String>(env, name);
    // As text, the value is read without finding the field first, so its form plays no part and
    // fields of form kNone can be asked for too.
    if (asText) return ToJava(env, Read<String>(object, field));
    return Read(env, object, field, FindField(object, field));
  });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1setAttribute(JNIEnv* env, jobject, jlong handle, jstring name,
                                                         jobject value) {
  Call(env, [&] {
    Object& object = GetObject(handle, kInvalidState);
    String const field = Convert<String>(env, name);
    // Done before the check for a string, so that an unknown name raises NoSuchField whatever the
    // value is.
    FoundField const found = FindField(object, field);
    // A string is accepted for a field of any form and handed on as text: "5" for an int field
    // goes to SetAttributeValue instead of being refused for not being an Integer.
    if (JNU_IsString(env, value)) return Write<String>(env, object, field, static_cast<jstring>(value));
    Write(env, object, field, found, value);
  });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1addAttributeValue(JNIEnv* env, jobject, jlong handle,
                                                              jstring name, jobject value, jint flags) {
  Call(env, [&] {
    Object& object = GetObject(handle);
    String const field = Convert<String>(env, name);
    auto const reference = Convert<Reference>(env, value);
    constexpr jint kAppend = 2, kAppendOnce = 4;
    // The flags are compared as whole numbers, not as bits: 2 and 4 pass, but their combination 6
    // is refused, as is 0.
    if (flags != kAppend && flags != kAppendOnce)
      throw JavaException(JNU_Exception::IllegalArgument, "flags");
    // Belongs to AddAttributeValue and is unrelated to kAppend, though both are 2. From Java, 4
    // becomes 2 here and 2 becomes 0.
    constexpr unsigned kRefusesKnown = 2;
    Result const result =
        object.AddAttributeValue(field, reference, flags == kAppendOnce ? kRefusesKnown : 0);
    // Must come before Require, so that a value that exists already is reported as an illegal
    // argument with the library's own message.
    if (result.GetCode() == kExistsAlready.code) {
      throw JavaException(JNU_Exception::IllegalArgument, result.GetMessage());
    }
    Require(result);
  });
}

jboolean Java_orvane_sdk_orvane_ObjectBase_JNI_1hasField(JNIEnv* env, jobject, jlong handle, jstring name,
                                                         jint groups) {
  // Compared with 0 because a jboolean has just 8 bits: an int such as 256 would be cut to 0 and
  // read as false.
  return Call(
      env, [&]() -> jboolean { return GetObject(handle).HasField(Convert<String>(env, name), groups) != 0; });
}

jobjectArray Java_orvane_sdk_orvane_ObjectBase_JNI_1resolveAttribute(JNIEnv* env, jobject, jlong handle,
                                                                     jstring name, jobject options,
                                                                     jobject result) {
  return Call(
      env,
      [&] {
        Object& object = GetObject(handle, kInvalidState);
        String const field = Convert<String>(env, name);
        // These options belong to this call and are deleted when it ends, on failure too.
        std::unique_ptr<Configuration> const own = MakeLoadOptions(Convert<Configuration*>(env, options));
        Array<Reference> references;
        Result const resolved = object.ResolveAttributeValue(field, references, own.get());
        // Checked before anything is handed to Java, so the array and the messages below belong to
        // a resolution that Require has accepted.
        Require(resolved);
        jobjectArray const answer = ToJava(env, references);
        // The caller may pass null for the result if the messages don't matter. They are added
        // after the array has been made.
        if (result) AddErrors(env, result, resolved);
        return answer;
      },
      kPlainFailure);
}

}  // extern "C"
