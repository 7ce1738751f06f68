#pragma once

#include <jni.h>

#include "orvane/core/string.h"
#include "orvane/model/class_descriptor.h"

namespace orvane_api {

/// A Java class whose objects stand for those of a class.
struct PeerClass {
  jclass type;     // a weak reference
  jmethodID make;  // its constructor from an address; null when no peers can be made
};

/// To be called with the lock of the natives held. Raises an exception in Java where there is no such class,
/// and throws `JavaExceptionPending`.
///
/// With `isGeneric`, peers can be made of it, and objects that have no class of their own are of the class
/// `GenericObject`. Else it is for arrays and the like: it may be abstract, and the last base is
/// `ObjectBase`.
PeerClass FindPeerClass(JNIEnv* env, ClassDescriptor& objectClass, bool isGeneric);
/// The same class as a local reference, which outlasts changes of packages and classes.
inline jclass GetPeerClass(JNIEnv* env, ClassDescriptor& objectClass, bool isGeneric) {
  return static_cast<jclass>(env->NewLocalRef(FindPeerClass(env, objectClass, isGeneric).type));
}

/// The class that a Java class stands for, by its name with dots; null for none.
ClassDescriptor* FindClassOfPeer(String const& javaClassName);

}  // namespace orvane_api
