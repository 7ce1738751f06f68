/*
 * Converts the larger values between Java and C++: objects, handles, references, results, classes
 * and descriptions of fields. The conversions build on one another: a reference contains handles,
 * an object handle contains the object's peer, and the peer is made from the class that
 * FindPeerClass names. Coming from Java, the address in a peer has to be known to HeldObjects
 * before it is used as an object. The FromJava functions return false for what they can't take and
 * leave their output as it was; failures of Java calls and of the model travel as exceptions.
 */
#include <algorithm>
#include <iterator>
#include <string_view>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/documents/configuration.h"
#include "orvane/java/internal/collection.h"
#include "orvane/java/internal/conversions.h"
#include "orvane/java/internal/java_members.h"
#include "orvane/java/internal/peer_classes.h"
#include "orvane/model/internal/classes/class_descriptor_impl.h"

namespace orvane_api {
namespace {

PeerClass FindPeerClassOf(JNIEnv* env, Object const& object) {
  ClassDescriptor* const objectClass = object.GetClassDescriptor();
  if (!objectClass) throw Exception(kFailure, "an object without a class");
  // true asks for a class that can be instantiated, so that make is set as well as type.
  return FindPeerClass(env, *objectClass, true);
}

}  // namespace

// --- Objects ---

jobject ToJava(JNIEnv* env, Object* value) {
  if (!value) return nullptr;
  PeerClass const peerClass = FindPeerClassOf(env, *value);
  Hold hold(value);  // the peer's constructor may call native methods already
  Local peer(env, env->NewObject(peerClass.type, peerClass.make, reinterpret_cast<jlong>(value)));
  // NewObject gives null when the constructor throws, so this has to come before the peer's field
  // is read.
  ThrowPending(env);
  bool const isReleased = env->GetLongField(peer, java::peerHandle.Get(env)) == 0;  // by its constructor
  if (!isReleased) hold.HandTo(env, peer);
  return peer.Detach();
}

jobjectArray ToJava(JNIEnv* env, Array<Object*> const& values, ClassDescriptor& common, bool isGeneric) {
  Local const expected(env, GetPeerClass(env, common, isGeneric));
  // A Java array takes elements of its own class or of derived ones. If one peer doesn't fit the
  // class for common, say a GenericObject among more special ones, the array is made for the
  // general peer class instead. Null fits either way.
  bool const fits = std::ranges::all_of(values, [&](Object const* value) {
    return !value || env->IsAssignableFrom(FindPeerClassOf(env, *value).type, expected);
  });
  return MakeArray(env, fits ? expected.Get() : java::peerClass.Get(env), values);
}

bool FromJava(JNIEnv* env, jobject peer, Configuration*& options) {
  if (!peer) return true;
  // The cast gives null for an address that HeldObjects doesn't know as well as for an object of
  // another class. options keeps its value then, as it does for a null peer, which counts as
  // success.
  auto* const given = dynamic_cast<Configuration*>(HeldObjects::Get().Find(JNU_GetHandle(env, peer)));
  if (given) options = given;
  return given != nullptr;
}

// --- Handles ---

bool FromJava(JNIEnv* env, jobject handle, Handle& value) {
  // An empty handle is a Java handle without a format; a null one is no handle at all.
  if (!handle) return false;
  String format;
  FromJava(env, Local(env, java::getFormat.Call<jstring>(env, handle)).Get(), format);
  if (format.IsEmpty()) {
    value = Handle();
    return true;
  }
  if (format == kObjectFormat) {
    Local const peer(env, java::getObject.Call<jobject>(env, handle));
    if (peer) {
      Object* const object = HeldObjects::Get().Find(env->GetLongField(peer, java::peerHandle.Get(env)));
      if (object) value = Handle(object);
      return object != nullptr;
    }
  }
  void* const data = reinterpret_cast<void*>(java::getData.Call<jlong>(env, handle));
  // A number without a peer isn't the address of an object.
  if (format == kObjectFormat && data) return false;
  // The object format gets here when there is neither a peer nor a number, which means an empty
  // handle.
  value = format == kObjectFormat ? Handle() : Handle(data, format);
  return true;
}

jobject ToJava(JNIEnv* env, Handle const& value) {
  if (value.IsObject()) {
    return java::makeObjectHandle.New(env, Local(env, ToJava(env, value.GetObject())).Get());
  }
  jlong const data = reinterpret_cast<jlong>(value.GetData());
  return java::makeDataHandle.New(env, data, Local(env, ToJava(env, value.GetFormat())).Get());
}

jobjectArray ToJava(JNIEnv* env, Array<Handle> const& values) {
  return MakeArray(env, java::handleClass.Get(env), values);
}

// --- References ---

bool FromJava(JNIEnv* env, jobject reference, Reference& value) {
  if (!reference) return true;
  if (!java::referenceClass.IsInstance(env, reference)) return false;
  String text;
  FromJava(env, Local(env, java::getString.Call<jstring>(env, reference)).Get(), text);
  Array<Handle> handles;
  if (!ForEach(env, Local(env, java::getHandles.Call<jobjectArray>(env, reference)).Get(), [&](jobject each) {
        Handle handle;
        if (!FromJava(env, each, handle)) return false;
        handles.Add(handle);
        return true;
      })) {
    return false;
  }
  // One object handle takes the constructor for a single handle; one data handle, none or several
  // take the one for a list.
  bool const isOne = handles.GetSize() == 1 && handles[0].IsObject();
  value = isOne ? Reference(text, handles[0]) : Reference(text, handles);
  return true;
}

bool FromJava(JNIEnv* env, jobjectArray array, Array<Reference>& values) {
  if (array && !java::referencesClass.IsInstance(env, array)) return false;
  // Collected apart and added at the end, so that values gets the whole array or nothing: if the
  // second of three is refused, the first isn't added either.
  Array<Reference> references;
  bool const isTaken = ForEach(env, array, [&](jobject each) {
    Reference reference;
    // FromJava accepts null and leaves the reference empty, so null elements have to be refused
    // before it is called.
    if (!each || !FromJava(env, each, reference)) return false;
    references.Add(reference);
    return true;
  });
  if (isTaken) values.Add(references.GetSize(), references.GetData());
  return isTaken;
}

jobject ToJava(JNIEnv* env, Reference const& value) {
  Local const text(env, ToJava(env, value.GetString()));
  Local const handles(env, ToJava(env, value.GetHandles()));
  return java::makeReference.New(env, text.Get(), handles.Get());
}

jobjectArray ToJava(JNIEnv* env, Array<Reference> const& values) {
  return MakeArray(env, java::referenceClass.Get(env), values);
}

// --- Results ---

bool FromJava(JNIEnv* env, jobject result, Result& value) {
  if (!result) return true;
  // The place in this list is the number of the severity, so the order must match ErrorSeverity:
  // error stands at 3 and is cast to severity 3.
  static constexpr std::string_view kSeverities[] = {"unset",  "message", "warning", "error",
                                                     "severe", "fatal",   "multiple"};
  Result taken;
  jint const count = java::getNumberOfErrors.Call<jint>(env, result);
  for (jint i = 0; i < count; ++i) {
    Local const error(env, java::getError.Call<jobject>(env, result, i));
    if (!error) return false;
    Local const text(env, java::getMessage.Call<jstring>(env, error));
    Local const severity(env, java::getSeverity.Call<jobject>(env, error));
    if (!text || !severity) return false;
    String message;
    FromJava(env, text.Get(), message);
    String const name = JNU_toString(env, severity);
    // data() can be compared as a C string because each view covers a whole literal, which ends
    // with a zero.
    auto const known =
        std::ranges::find_if(kSeverities, [&](std::string_view each) { return name == each.data(); });
    if (known == std::end(kSeverities)) return false;
    taken.AddError(kFailure, static_cast<ErrorSeverity>(known - std::begin(kSeverities)), message);
  }
  value = taken;
  return true;
}

namespace {

/// Null for an unknown severity, which a caller's adapter may have given.
jobject SeverityToJava(JNIEnv* env, ErrorSeverity severity) {
  // The cast turns a negative severity into a huge number, so one comparison catches both ends.
  // The order of java::severities has to match ErrorSeverity as well.
  if (static_cast<std::size_t>(severity) >= std::size(java::severities)) return nullptr;
  JavaStaticField& field = java::severities[severity];
  return env->GetStaticObjectField(field.GetOwner().Get(env), field.Get(env));
}

void AddError(JNIEnv* env, jobject result, Error const& error, jobject severity) {
  Local const message(env, ToJava(env, error.GetMessage()));
  java::addError.Call(env, result, Local(env, java::makeError.New(env, message.Get(), severity)).Get());
}

}  // namespace

jobject ToJava(JNIEnv* env, Result const& value) {
  Local result(env, java::makeResult.New(env));
  for (int i = 0; i < value.NumberOfErrors(); ++i) {
    Error const& error = *value.GetError(i);
    // An unknown severity goes to Java as null here, whereas AddErrors refuses it.
    AddError(env, result, error, Local(env, SeverityToJava(env, error.GetSeverity())).Get());
  }
  return result.Detach();
}

void AddErrors(JNIEnv* env, jobject result, Result const& value) {
  for (int i = 0; i < value.NumberOfErrors(); ++i) {
    Error const& error = *value.GetError(i);
    Local const severity(env, SeverityToJava(env, error.GetSeverity()));
    // Errors added before this one stay in result; the ones after it are left out.
    if (!severity) throw Exception(kFailure, "Unexpected severity type.");
    AddError(env, result, error, severity);
  }
}

// --- Classes and fields ---

jobject ToJava(JNIEnv* env, ClassDescriptor const* value) {
  return value ? java::makeClassDescriptor.New(env, jint{value->GetClass()}) : nullptr;
}

jobject ToJava(JNIEnv* env, FieldInfo const& value, short classValue) {
  jint const group = value.IsElement()     ? kElements
                     : value.IsAttribute() ? kAttributes
                     : value.IsContent()   ? kContent
                                           : kAllFields;
  Local const name(env, ToJava(env, value.GetName()));
  return java::makeFieldInfo.New(env, jint{classValue}, name.Get(), group);
}

jobjectArray ToJava(JNIEnv* env, Array<FieldInfo> const& values, short classValue) {
  // MakeArray alone has no classValue to give to ToJava, so the lambda passes it along.
  return MakeArray(env, java::fieldInfoClass.Get(env), values,
                   [&](FieldInfo const& value) { return ToJava(env, value, classValue); });
}

jobject FieldTypeToJava(JNIEnv* env, int kind) {
  static constexpr struct {
    int kind;
    char const* name;
  } kNames[] = {
      {kUnsetField, "unset"},
      {kLogicalField, "logical"},
      {kIntField, "int"},
      {kDoubleField, "double"},
      {kStringField, "string"},
      {kIdRefField, "single_reference"},
      {kIdRefsField, "multiple_reference"},
      {kElementField, "single_element"},
      {kElementsField, "multiple_element"},
      {kUriField, "single_uri"},
      {kUrisField, "multiple_uri"},
      {kExternalField, "external_reference"},
      {kInternalField, "internal"},
      {kContentElementField, "content_element"},
      {kMatrixField, "matrix"},
      {kVectorField, "vector"},
  };
  auto const known = std::ranges::find(kNames, kind, [](auto const& each) { return each.kind; });
  // Kinds above kLastPlainKind share one name, whatever the table says. A smaller kind that the
  // table doesn't list has no name, and the answer is null.
  char const* const name = kind > kLastPlainKind ? "enum" : known != std::end(kNames) ? known->name : nullptr;
  if (!name) return nullptr;
  return java::getFieldType.CallObject(env, Local(env, ToJava(env, String(name))).Get());
}

jclass FindValueClass(JNIEnv* env, FieldInfo const& field) {
  FieldDescriptor* const descriptor = field.GetDescriptor();
  if (!descriptor) return nullptr;
  if (ClassDescriptorImpl* const fieldClass = descriptor->GetFieldClass()) {
    // false because the class is named here and no peer is made, so an abstract Java class will
    // do.
    return GetPeerClass(env, *fieldClass->GetDescriptor(), false);
  }
  if (field.GetType() != kContentElementField) return nullptr;

  struct JavaForm {
    JavaClass& array;
    JavaStaticField* single;  // null if it is the same class
  };
  // Picks the Java class for an array and, where it differs, the field that holds the class of a
  // single value. An int field gives intsClass as an array and the value of intType otherwise.
  auto const find = [&]() -> JavaForm {
    switch (field.GetClass()) {
      case kIntegerClass:
        return {java::intsClass, &java::intType};
      case kDoubleClass:
        return {java::doublesClass, &java::doubleType};
      case kStringClass:
        return {java::stringClass, nullptr};
    }
    throw Exception(kFailure);
  };
  JavaForm const found = find();
  // NewLocalRef gives the caller a reference of its own to delete, apart from the one that
  // found.array gives out.
  if (field.IsArray() || !found.single) return static_cast<jclass>(env->NewLocalRef(found.array.Get(env)));
  JavaStaticField& type = *found.single;
  return static_cast<jclass>(env->GetStaticObjectField(type.GetOwner().Get(env), type.Get(env)));
}

}  // namespace orvane_api
