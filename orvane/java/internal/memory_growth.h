#pragma once

#include <jni.h>

namespace orvane_api {

/// Makes Java collect its garbage when the process has grown much since the last time. By itself, Java does
/// so too late: it counts the small peers, but not the documents behind them.
void CollectGarbageAfterGrowth(JNIEnv* env);

}  // namespace orvane_api
