#pragma once

#include <jni.h>

namespace orvane_api {

/// The environment of the calling thread, null when that doesn't run Java.
JNIEnv* GetEnvironment();

/// The same, but a thread that doesn't run Java does so from now on, up to its end: to begin takes longer
/// than all that a single object needs of it. Null when there is no virtual machine any more.
JNIEnv* UseEnvironment();

}  // namespace orvane_api
