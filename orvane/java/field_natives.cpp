#include "orvane/java/internal/native_call.h"
#include "orvane/model/class_descriptor.h"
#include "orvane_sdk_orvane_FieldInfo.h"

using namespace orvane_api;

namespace {

template <class Body>
auto Ask(JNIEnv* env, jint classValue, jstring name, jint group, Body body) {
  return CallWithoutLock(env, [&] {
    ClassDescriptor* const owner = ClassDescriptor::FindByClass(static_cast<short>(classValue));
    FieldInfo field;
    if (!owner || owner->GetField(Take<String>(env, name), field, group).HasError()) {
      throw Refusal(JNU_Exception::IllegalArgument);
    }
    return body(field);
  });
}

jboolean Is(JNIEnv* env, jint classValue, jstring name, jint group, int (FieldInfo::*is)() const) {
  return Ask(env, classValue, name, group,
             [&](FieldInfo const& field) -> jboolean { return (field.*is)() != 0; });
}

}  // namespace

extern "C" {

jint Java_orvane_sdk_orvane_FieldInfo_JNI_1getArrayLength(JNIEnv* env, jclass, jint value, jstring name,
                                                          jint group) {
  return Ask(env, value, name, group, [](FieldInfo const& field) {
    if (!field.IsArray()) throw Refusal(JNU_Exception::SdkException, "Not an array field.");
    return field.GetArrayLength();
  });
}

jstring Java_orvane_sdk_orvane_FieldInfo_JNI_1getDefaultValue(JNIEnv* env, jclass, jint value, jstring name,
                                                              jint group) {
  return Ask(env, value, name, group, [&](FieldInfo const& field) {
    return field.HasDefaultValue() ? ToJava(env, field.GetDefaultValue()) : nullptr;
  });
}

jobjectArray Java_orvane_sdk_orvane_FieldInfo_JNI_1getEnumerationValues(JNIEnv* env, jclass, jint value,
                                                                        jstring name, jint group) {
  return Ask(env, value, name, group, [&](FieldInfo const& field) {
    Array<String> values;
    if (!field.GetEnumerationValues(values)) throw Refusal(JNU_Exception::SdkException);
    return ToJava(env, values);
  });
}

jclass Java_orvane_sdk_orvane_FieldInfo_JNI_1getFieldClass(JNIEnv* env, jclass, jint value, jstring name,
                                                           jint group) {
  return Ask(env, value, name, group, [&](FieldInfo const& field) {
    CollectionLock const lock;  // the packages take part in it
    return FindValueClass(env, field);
  });
}

jobject Java_orvane_sdk_orvane_FieldInfo_JNI_1getType(JNIEnv* env, jclass, jint value, jstring name,
                                                      jint group) {
  return Ask(env, value, name, group,
             [&](FieldInfo const& field) { return FieldTypeToJava(env, field.GetType()); });
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1hasDefaultValue(JNIEnv* env, jclass, jint value, jstring name,
                                                               jint group) {
  return Is(env, value, name, group, &FieldInfo::HasDefaultValue);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isArray(JNIEnv* env, jclass, jint value, jstring name,
                                                       jint group) {
  return Is(env, value, name, group, &FieldInfo::IsArray);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isAttribute(JNIEnv* env, jclass, jint value, jstring name,
                                                           jint group) {
  return Is(env, value, name, group, &FieldInfo::IsAttribute);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isContent(JNIEnv* env, jclass, jint value, jstring name,
                                                         jint group) {
  return Is(env, value, name, group, &FieldInfo::IsContent);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isDeprecated(JNIEnv* env, jclass, jint value, jstring name,
                                                            jint group) {
  return Is(env, value, name, group, &FieldInfo::IsDeprecated);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isElement(JNIEnv* env, jclass, jint value, jstring name,
                                                         jint group) {
  return Is(env, value, name, group, &FieldInfo::IsElement);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isEnum(JNIEnv* env, jclass, jint value, jstring name,
                                                      jint group) {
  return Is(env, value, name, group, &FieldInfo::IsEnum);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isReference(JNIEnv* env, jclass, jint value, jstring name,
                                                           jint group) {
  return Is(env, value, name, group, &FieldInfo::IsReference);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isRequired(JNIEnv* env, jclass, jint value, jstring name,
                                                          jint group) {
  return Is(env, value, name, group, &FieldInfo::IsRequired);
}

jboolean Java_orvane_sdk_orvane_FieldInfo_JNI_1isVariableLengthArray(JNIEnv* env, jclass, jint value,
                                                                     jstring name, jint group) {
  return Is(env, value, name, group, &FieldInfo::IsVariableLengthArray);
}

}  // extern "C"
