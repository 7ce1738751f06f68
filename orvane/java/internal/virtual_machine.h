#pragma once

#include <jni.h>

#include <mutex>

namespace orvane_api {

/// What all natives that touch objects hold. The finaliser releases peers until the last moment of the
/// process, so the lock is never destroyed.
std::recursive_mutex& GetJavaLock();

/// The environment of the calling thread, null when that doesn't run Java.
JNIEnv* GetEnvironment();

/// The same, but a thread that doesn't run Java does so from now on, up to its end: to begin takes longer
/// than all that a single object needs of it. Null when there is no virtual machine any more.
JNIEnv* UseEnvironment();

}  // namespace orvane_api
