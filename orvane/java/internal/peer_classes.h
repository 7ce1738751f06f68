#pragma once

#include <jni.h>

#include "orvane/core/string.h"
#include "orvane/model/class_descriptor.h"

namespace orvane_api {

/// The Java class for the peers of a class.
struct PeerClass {
  jclass type;     // a weak reference
  jmethodID make;  // its constructor from an address; null when no peers can be made
};

/// Needs the lock of the native methods. If there is no such class, raises a Java exception, and throws
/// `JavaExceptionPending`.
///
/// With `isGeneric`, the class can make peers, and `GenericObject` serves for classes without a Java class.
/// Otherwise it is only a type, like that of an array's elements: it may be abstract, and `ObjectBase` serves
/// for classes without a Java class.
PeerClass FindPeerClass(JNIEnv* env, ClassDescriptor& objectClass, bool isGeneric);
/// The same class as a local reference, which stays valid when packages or classes change.
inline jclass GetPeerClass(JNIEnv* env, ClassDescriptor& objectClass, bool isGeneric) {
  return static_cast<jclass>(env->NewLocalRef(FindPeerClass(env, objectClass, isGeneric).type));
}

/// The class that a Java class stands for, by its name with dots; null for none.
ClassDescriptor* FindClassOfPeer(String const& javaClassName);

}  // namespace orvane_api
