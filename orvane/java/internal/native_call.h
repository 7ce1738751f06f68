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

/// The frame of all natives. A native's body fails by a C++ exception, and Java sees one of its own: whatever
/// happens, none of C++ gets into the virtual machine.
namespace orvane_api {

/// Ends a native with a Java exception of this kind; null for one without a message.
struct Refusal {
  explicit Refusal(JNU_Exception::JNU_ExceptionType type, char const* message = nullptr)
      : type(type), message(message), hasMessage(message != nullptr) {}
  Refusal(JNU_Exception::JNU_ExceptionType type, String const& message)
      : type(type), message(message), hasMessage(true) {}

  JNU_Exception::JNU_ExceptionType type;
  String message;
  bool hasMessage;
};

/// Ends a native whose operation failed.
inline void Require(Result const& result) {
  if (result.HasError()) throw Refusal(JNU_Exception::SdkException, result.GetMessage());
}

// What natives say of an object that is gone, and of a failure that Java can't be told more about: callers
// know each in the words that it has always had.
constexpr char const* kNoMessage = nullptr;
constexpr char kInvalidObject[] = "Invalid Object state.";
constexpr char kInvalidState[] = "Invalid object state.";
constexpr char kInternalException[] = "Internal Exception.";
constexpr char kPlainFailure[] = "Internal Exception";

/// The object that a handle of Java stands for.
inline Object& GetObject(jlong handle, char const* refusal = kInvalidObject) {
  Object* const object = HeldObjects::Get().Find(handle);
  if (!object) throw Refusal(JNU_Exception::IllegalArgument, refusal);
  return *object;
}

/// The value of an argument. One that can't be converted ends the native.
template <class Value, class Argument>
Value Take(JNIEnv* env, Argument argument) {
  Value value = Value();
  if (FromJava(env, argument, value)) return value;
  ThrowPending(env);
  throw Refusal(JNU_Exception::IllegalArgument, "Invalid argument.");
}

/// Gives a new object to Java. It goes when that fails.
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

/// Runs the body of a native that touches no object: it doesn't wait for a load that goes on. Answers null, 0
/// or false when it fails, with a Java exception pending.
template <class Body>
auto CallWithoutLock(JNIEnv* env, Body body, char const* otherwise = kInternalException) -> decltype(body()) {
  using Answer = decltype(body());
  try {
    return body();
  } catch (JavaExceptionPending const&) {
  } catch (Refusal const& refusal) {
    Throw(env, refusal.type, refusal.hasMessage ? &refusal.message : nullptr);
  } catch (...) {
    JNU_Exception::Throw(env, JNU_Exception::SdkException, otherwise);
  }
  return Answer();
}

/// Runs the body of a native that touches objects.
template <class Body>
auto Call(JNIEnv* env, Body body, char const* otherwise = kInternalException) -> decltype(body()) {
  CollectionLock const lock;
  return CallWithoutLock(env, body, otherwise);
}

/// The same for one that makes documents or the like. Those that Java can let go of go before.
template <class Body>
auto CallToMake(JNIEnv* env, Body body) -> decltype(body()) {
  return CallWithoutLock(env, [&] {
    CollectGarbageAfterGrowth(env);
    return Call(env, body);
  });
}

}  // namespace orvane_api
