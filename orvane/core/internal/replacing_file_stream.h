#pragma once

#include <filesystem>
#include <vector>

#include "orvane/core/file_stream.h"
#include "orvane/core/standard_allocator.h"

namespace orvane_api {

/// New files that are finished and take their places together, once all of them are.
class FileReplacements {
 public:
  FileReplacements() = default;
  FileReplacements(FileReplacements const&) = delete;
  FileReplacements& operator=(FileReplacements const&) = delete;
  ~FileReplacements() { Discard(); }

  /// Takes over a file that was written, and the path where it belongs.
  void Add(std::filesystem::path written, std::filesystem::path target);
  /// Puts the files in place in the order in which they came. Ends with the first that fails.
  bool PutInPlace();
  /// Removes those that aren't in place.
  void Discard();

 private:
  struct File {
    std::filesystem::path written;
    std::filesystem::path target;
  };
  std::vector<File, StandardAllocator<File>> files_;
};

/// Writes a file anew without ever leaving half of it. What is written goes to a file beside the old one and
/// takes its place when `Close` succeeds; a stream that ends without `Close`, a failed write and a killed
/// process leave the old file whole. Links are followed, permissions kept. What isn't a regular file, such as
/// a pipe or a device, is written directly.
class ORVANE_EXPORT ReplacingFileStream : public FileStream {
 public:
  /// The mode may join reading to writing: what is read is the new file. Throws an `Exception` with code 17
  /// where the file can't be written or nothing can be written beside it.
  explicit ReplacingFileStream(String const& path, int mode = kWriteMode);

  /// Has `Close` leave the new file to the others, which must outlive the stream, instead of putting it in
  /// place.
  void WaitFor(FileReplacements& others);
};

}  // namespace orvane_api
