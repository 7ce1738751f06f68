#pragma once

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/java/internal/java_members.h"

/// How the functions of jnu.h report failures.
namespace orvane_api {

/// Returns the result of `function`; null if a Java exception is pending or a Java class is missing.
template <class Function>
auto OrNull(Function function) -> decltype(function()) {
  try {
    return function();
  } catch (JavaExceptionPending const&) {
  } catch (Exception const&) {
  }
  return nullptr;
}
/// The same for functions that return whether they succeeded.
template <class Function>
int OrFalse(Function function) {
  try {
    return function();
  } catch (JavaExceptionPending const&) {
  } catch (Exception const&) {
  }
  return 0;
}

/// For functions that can't leave a Java exception pending: prints it, and throws `Exception` 2.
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
