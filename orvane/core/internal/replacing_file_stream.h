#pragma once

#include <filesystem>

#include "orvane/core/file_stream.h"

namespace orvane_api {

class FileReplacements;

/// Replaces a file completely or not at all. The data is written to a new file in the same folder, which
/// replaces the old one when `Close` succeeds. If the stream is destroyed without `Close`, a write fails or
/// the process is killed, the old file stays as it was. Symbolic links are followed, permissions are kept.
/// Paths for which `IsPipeOrDevice` is true are written directly.
class ORVANE_EXPORT ReplacingFileStream : public FileStream {
 public:
  /// With `kReadMode` added to the mode, the new file can also be read. Throws an `Exception` with code 17 if
  /// the file can't be written, or no other file can be created beside it.
  explicit ReplacingFileStream(String const& path, int mode = kWriteMode);

  /// Makes `Close` add the new file to `others`, which must outlive the stream, instead of replacing the old
  /// one. With `isNew`, the new file mustn't replace any.
  void WaitFor(FileReplacements& others, bool isNew = false);
};

/// Whether a path is a pipe, a device, or an open output of this program, like "/dev/stdout": nothing that is
/// written there can be loaded from that path later.
bool IsPipeOrDevice(std::filesystem::path const& path);

}  // namespace orvane_api
