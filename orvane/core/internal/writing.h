#pragma once

#include "orvane/core/exception.h"
#include "orvane/core/stream.h"

namespace orvane_api {

/// What callers hear when a stream refuses bytes.
inline constexpr int kWriteFailure = 258;
inline constexpr char kWriteMessage[] = "Failure writing out to stream";
[[noreturn]] inline void FailToWrite() { throw Exception(kWriteFailure, kWriteMessage); }

/// Copies what a stream still holds. Answers false when it can't be read to its end, or the other is full.
bool CopyStream(Stream& from, Stream& to);

}  // namespace orvane_api
