#pragma once

#include <jni.h>

#include <memory>
#include <utility>

#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/java/internal/collection.h"
#include "orvane/java/internal/conversions.h"
#include "orvane/java/internal/memory_growth.h"
#include "orvane/java/internal/virtual_machine.h"
#include "orvane/java/jnu.h"

/// The frame of all native methods. Their bodies report failures by C++ exceptions. The frame turns these
/// into Java exceptions, so that no C++ exception gets into the virtual machine.
namespace orvane_api {

/// Thrown to end a native method with a Java exception of this type. `message` may be null.
struct JavaException {
  explicit JavaException(JNU_Exception::JNU_ExceptionType type, char const* message = nullptr)
      : type(type), message(message), hasMessage(message != nullptr) {}
  JavaException(JNU_Exception::JNU_ExceptionType type, String const& message)
      : type(type), message(message), hasMessage(true) {}

  JNU_Exception::JNU_ExceptionType type;
  String message;
  bool hasMessage;
};

/// Ends the native method if its operation has failed.
inline void Require(Result const& result) {
  if (result.HasError()) throw JavaException(JNU_Exception::SdkException, result.GetMessage());
}

// The messages for an object that is deleted, and for a failure without details. They differ since each
// native method keeps the text that its callers know.
constexpr char const* kNoMessage = nullptr;
constexpr char kInvalidObject[] = "Invalid Object state.";
constexpr char kInvalidState[] = "Invalid object state.";
constexpr char kInternalException[] = "Internal Exception.";
constexpr char kPlainFailure[] = "Internal Exception";

/// Returns the object for a handle from Java. Ends the native method if the object is deleted.
inline Object& GetObject(jlong handle, char const* message = kInvalidObject) {
  Object* const object = HeldObjects::Get().Find(handle);
  if (!object) throw JavaException(JNU_Exception::IllegalArgument, message);
  return *object;
}

/// Converts an argument. Ends the native method if that fails.
template <class Value, class Argument>
Value Convert(JNIEnv* env, Argument argument) {
  Value value = Value();
  if (FromJava(env, argument, value)) return value;
  ThrowPending(env);
  throw JavaException(JNU_Exception::IllegalArgument, "Invalid argument.");
}

/// Makes the peer of a new object. If that fails, the object is deleted.
inline jobject HandOver(JNIEnv* env, std::unique_ptr<Object> made) {
  Hold const hold(made.get());
  try {
    jobject const peer = ToJava(env, made.get());
    made.release();
    return peer;
  } catch (...) {
    if (HeldObjects::Get().Count(made.get()) == 0) made.release();  // the peer's constructor has deleted it
    throw;
  }
}

/// Runs the body of a native method that uses no object, and so needn't wait while another thread loads. On
/// failure, returns null, 0 or false, and a Java exception is pending.
template <class Body>
auto CallWithoutLock(JNIEnv* env, Body body, char const* otherwise = kInternalException) -> decltype(body()) {
  using Answer = decltype(body());
  try {
    return body();
  } catch (JavaExceptionPending const&) {
  } catch (JavaException const& exception) {
    Throw(env, exception.type, exception.hasMessage ? &exception.message : nullptr);
  } catch (...) {
    JNU_Exception::Throw(env, JNU_Exception::SdkException, otherwise);
  }
  return Answer();
}

/// Runs the body of a native method that uses objects, with the lock held.
template <class Body>
auto Call(JNIEnv* env, Body body, char const* otherwise = kInternalException) -> decltype(body()) {
  CollectionLock const lock;
  return CallWithoutLock(env, body, otherwise);
}

/// The same for a body that makes documents or other large trees. Before that, Java may collect its garbage.
template <class Body>
auto CallToMake(JNIEnv* env, Body body) -> decltype(body()) {
  return CallWithoutLock(env, [&] {
    CollectGarbageAfterGrowth(env);
    return Call(env, body);
  });
}

}  // namespace orvane_api
