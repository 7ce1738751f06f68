#pragma once

#include <jni.h>

namespace orvane_api {

/// The environment of the calling thread; null when it isn't attached to the virtual machine.
JNIEnv* GetEnvironment();

/// The same, but first attaches the thread if necessary. It stays attached until it ends, since attaching
/// takes longer than the work for a single object. Null when there is no virtual machine any more.
JNIEnv* UseEnvironment();

}  // namespace orvane_api
