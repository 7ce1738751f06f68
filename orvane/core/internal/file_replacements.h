#pragma once

#include <filesystem>

#include "orvane/core/containers.h"

namespace orvane_api {

/// New files that are completely written, and then replace their targets together: all of them, or none.
class FileReplacements {
 public:
  enum class Outcome {
    kDone,
    kTaken,  ///< There is a file at the target of one that was added with `isNew`.
    kFailed,
  };

  FileReplacements() = default;
  FileReplacements(FileReplacements const&) = delete;
  FileReplacements& operator=(FileReplacements const&) = delete;
  ~FileReplacements() { Discard(); }

  /// Takes over the file `written`, to move it to `target`. With `isNew`, it mustn't replace a file there.
  void Add(std::filesystem::path written, std::filesystem::path target, bool isNew = false);
  /// Takes over all files of `others`, and appends them to its own.
  void Add(FileReplacements& others);
  /// The path of the file written for `target`, a path without symbolic links; empty if there is none.
  std::filesystem::path Find(std::filesystem::path const& target) const;
  /// Moves the files to their targets, in the order in which they were added. Each old file then lies where
  /// the new one was written, if the file system can keep it. If one move fails, those before it are undone.
  Outcome PutInPlace();
  /// Deletes the new files that weren't moved to their targets, and the old files that were replaced.
  void Discard();

 private:
  struct File {
    bool Place();
    bool Replace();
    void Undo();

    std::filesystem::path written;
    std::filesystem::path target;
    std::filesystem::path backup;  // a link to the old file, until that can be renamed to `written`
    bool isNew;
    bool wasTargetFree = false;
  };
  VectorOf<File> files_;
};

}  // namespace orvane_api
