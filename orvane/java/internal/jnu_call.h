#pragma once

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/java/internal/java_members.h"

/// How the functions that native code of Java programs may call say that they failed.
namespace orvane_api {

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

}  // namespace orvane_api
