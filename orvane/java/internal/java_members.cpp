/*
 * Looks up Java classes and members and caches them together with the number of the load in which
 * they were found. `ForgetJavaMembers` raises that number, which makes every cached value out of
 * date without touching it.
 */
#include "orvane/java/internal/java_members.h"

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"

namespace orvane_api {
namespace {

/// How often the library was loaded. Classes and members that an earlier load has found are invalid.
std::atomic<unsigned> currentLoad = 1;

[[noreturn]] void FailToFind(JNIEnv* env, char const* name) {
  env->ExceptionDescribe();  // which clears it as well
  throw Exception(kFailure, String("Java lacks ") + name);
}

}  // namespace

void ForgetJavaMembers() { ++currentLoad; }
unsigned GetCurrentLoad() { return currentLoad; }

jclass JavaClass::Get(JNIEnv* env) {
  if (load_ == currentLoad) return static_cast<jclass>(known_.load());
  jclass const found = env->FindClass(name_);
  if (!found) FailToFind(env, name_);
  known_ = env->NewWeakGlobalRef(found);
  env->DeleteLocalRef(found);
  if (!known_) FailToFind(env, name_);
  // Stored after `known_`, so that a thread that sees the current number also finds the reference
  // that belongs to it.
  load_.store(currentLoad);
  return static_cast<jclass>(known_.load());
}

template <class Id, Id (*Find)(JNIEnv*, jclass, char const*, char const*)>
Id JavaMember<Id, Find>::Get(JNIEnv* env) {
  if (load_ == currentLoad) return known_;
  Id const found = Find(env, owner_.Get(env), name_, signature_);
  if (!found) FailToFind(env, name_);
  known_ = found;
  load_.store(currentLoad);
  return found;
}

// The template's `Get` is defined in this file, so each combination that the header uses must be
// instantiated here to be linked.
template class JavaMember<jmethodID, FindMethod>;
template class JavaMember<jmethodID, FindStaticMethod>;
template class JavaMember<jfieldID, FindField>;
template class JavaMember<jfieldID, FindStaticField>;

}  // namespace orvane_api
