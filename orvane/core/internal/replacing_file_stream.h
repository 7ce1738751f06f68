#pragma once

#include <filesystem>

#include "orvane/core/file_stream.h"

namespace orvane_api {

class FileReplacements;

/// Writes a file anew without ever leaving half of it. What is written goes to a file beside the old one and
/// takes its place when `Close` succeeds; a stream that ends without `Close`, a failed write and a killed
/// process leave the old file whole. Links are followed, permissions kept. Where `PassesOn` says so, it is
/// written directly.
class ORVANE_EXPORT ReplacingFileStream : public FileStream {
 public:
  /// The mode may join reading to writing: what is read is the new file. Throws an `Exception` with code 17
  /// where the file can't be written or nothing can be written beside it.
  explicit ReplacingFileStream(String const& path, int mode = kWriteMode);

  /// Has `Close` leave the new file to the others, which must outlive the stream, instead of putting it in
  /// place. With `isNew`, it mustn't replace any.
  void WaitFor(FileReplacements& others, bool isNew = false);
};

/// Whether what is written to a path goes on to somebody else, and nothing lies there afterwards: to a pipe,
/// a device, or an output of this program, like "/dev/stdout".
bool PassesOn(std::filesystem::path const& path);

}  // namespace orvane_api
