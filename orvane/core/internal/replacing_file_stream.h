#pragma once

#include "orvane/core/file_stream.h"

namespace orvane_api {

/// Writes a file anew without ever leaving half of it. What is written goes to a file beside the old one and
/// takes its place when `Close` succeeds; a stream that ends without `Close`, a failed write and a killed
/// process leave the old file whole. Links are followed, permissions kept. What isn't a regular file, such as
/// a pipe or a device, is written directly.
class ORVANE_EXPORT ReplacingFileStream : public FileStream {
 public:
  /// Throws an `Exception` with code 17 where the file can't be written or nothing can be written beside it.
  explicit ReplacingFileStream(String const& path);
};

}  // namespace orvane_api
