#pragma once

#include <jni.h>

namespace orvane_api {

/// Has Java collect its garbage when the process has grown much since it last did. By itself it does so too
/// late: it sees the small peers, and nothing of the documents behind them.
void CollectGarbageAfterGrowth(JNIEnv* env);

}  // namespace orvane_api
