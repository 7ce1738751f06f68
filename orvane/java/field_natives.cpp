/*
 * Answers Java's questions about one field of a class. Java names the field by class number, name
 * and group, and Ask looks it up again for every question, so no native field outlives a call. The
 * methods below supply just the question, as a lambda that gets the field that was found.
 */
#include "orvane/java/internal/native_call.h"
#include "orvane/model/class_descriptor.h"
#include "orvane_sdk_orvane_FieldInfo.h"

using namespace orvane_api;

namespace {

template <class Body>
auto Ask(JNIEnv* env, jint classValue, jstring name, jint group, Body body) {
  return CallWithoutLock(env, [&] {
    ClassDescriptor* const owner = ClassDescriptor::FindByClass(static_cast<short>(classValue));
    // Lives on the stack of this call. A body may use the reference it gets, but must not keep it.
    FieldInfo field;
    // An unknown class is caught before GetField would need it. Unknown class and unknown field
    // give the same exception, so no body ever sees a field that wasn't found.
    if (!owner || owner->GetField(Convert<String>(env, name), field, group).HasError()) {
      throw JavaException(JNU_Exception::IllegalArgument);
    }
    return body(field);
  });
}

}  // namespace

extern "C" {

jint Java_orvane_sdk_orvane_FieldInfo_JNI_1getArrayLength(JNIEnv* env, jclass, jint value, jstring name,
                                                          jint group) {
  return Ask(env, value, name, group, [](FieldInfo const& field) {
    // A length has no meaning for other fields, so asking for one throws and doesn't return 0.
    // Callers can ask JNI_isArray first.
    if (!field.IsArray()) throw JavaException(JNU_Exception::SdkException, "Not an array field.");
    return field.GetArrayLength();
  });
}

jstring Java_orvane_sdk_orvane_FieldInfo_JNI_1getDefaultValue(JNIEnv* env, jclass, jint value, jstring name,
                                                              jint group) {
  return Ask(env, value, name, group, [&](FieldInfo const& field) {
    // Null tells Java that there is no default, which an empty string couldn't, since that may be
    // a default itself.
    return field.HasDefaultValue() ? ToJava(env, field.GetDefaultValue()) : nullptr;
  });
}

jobjectArray Java_orvane_sdk_orvane_FieldInfo_JNI_1getEnumerationValues(JNIEnv* env, jclass, jint value,
                                                                        jstring name, jint group) {
  return Ask(env, value, name, group, [&](FieldInfo const& field) {
    Array<String> values;
    // A false return means that there are no values to give, and it throws, so Java never takes it
    // for an empty enumeration.
    if (!field.GetEnumerationValues(values)) throw JavaException(JNU_Exception::SdkException);
    return ToJava(env, values);
  });
}

jclass Java_orvane_sdk_orvane_FieldInfo_JNI_1getFieldClass(JNIEnv* env, jclass, jint value, jstring name,
                                                           jint group) {
  return Ask(env, value, name, group, [&](FieldInfo const& field) {
    // Ask runs without the lock, so this one question takes it itself. It is held until
    // FindValueClass has returned, and its end may delete trees that Java has abandoned.
    CollectionLock const lock;  // for the packages that it searches
    return FindValueClass(env, field);
  });
}

jobject Java_orvane_sdk_orvane_FieldInfo_JNI_1getType(JNIEnv* env, jclass, jint value, jstring name,
                                                      jint group) {
  return Ask(env, value, name, group,
             [&](FieldInfo const& field) { return FieldTypeToJava(env, field.GetType()); });
}

// Each use defines one native method: ANSWER_WHETHER(isArray, IsArray) makes Java's JNI_isArray.
// The comparison reduces any nonzero answer to 1 before it becomes a jboolean. The lambda captures
// nothing, since it needs no `env`.
#define ANSWER_WHETHER(native, is)                                                                           \
  jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1##native(JNIEnv* env, jclass, jint value, jstring name,     \
                                                          jint group) {                                      \
    return Ask(env, value, name, group, [](FieldInfo const& field) -> jboolean { return field.is() != 0; }); \
  }
ANSWER_WHETHER(hasDefaultValue, HasDefaultValue)
ANSWER_WHETHER(isArray, IsArray)
ANSWER_WHETHER(isAttribute, IsAttribute)
ANSWER_WHETHER(isContent, IsContent)
ANSWER_WHETHER(isDeprecated, IsDeprecated)
ANSWER_WHETHER(isElement, IsElement)
ANSWER_WHETHER(isEnum, IsEnum)
ANSWER_WHETHER(isReference, IsReference)
ANSWER_WHETHER(isRequired, IsRequired)
ANSWER_WHETHER(isVariableLengthArray, IsVariableLengthArray)

}  // extern "C"
