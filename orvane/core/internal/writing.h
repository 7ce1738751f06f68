#pragma once

#include "orvane/core/exception.h"
#include "orvane/core/stream.h"

namespace orvane_api {

/// The error that callers get when writing to a stream fails.
inline constexpr int kWriteFailure = 258;
inline constexpr char kWriteMessage[] = "Failure writing out to stream";
[[noreturn]] inline void FailToWrite() { throw Exception(kWriteFailure, kWriteMessage); }

/// Copies the rest of `from`. Returns false if that can't be read to its end, or `to` can't be written.
bool CopyStream(Stream& from, Stream& to);

}  // namespace orvane_api
