#pragma once

#include <filesystem>

#include "orvane/core/containers.h"

namespace orvane_api {

/// New files that are finished and take their places together, once all of them are.
class FileReplacements {
 public:
  enum class Outcome {
    kDone,
    kTaken,  ///< A place that has to be free isn't any more.
    kFailed,
  };

  FileReplacements() = default;
  FileReplacements(FileReplacements const&) = delete;
  FileReplacements& operator=(FileReplacements const&) = delete;
  ~FileReplacements() { Discard(); }

  /// Takes over a file that was written, and the path where it belongs. With `isNew`, it mustn't replace any.
  void Add(std::filesystem::path written, std::filesystem::path target, bool isNew = false);
  /// The same for all that the others hold, which come behind.
  void Add(FileReplacements& others);
  /// Where the file waits that belongs at a path without links; empty when none does.
  std::filesystem::path Find(std::filesystem::path const& target) const;
  /// Puts the files in place in the order in which they came. What they replaced then lies where they waited,
  /// as far as the file system can keep it. When one can't take its place, those before it give theirs back.
  Outcome PutInPlace();
  /// Removes those that aren't in place, and what the others replaced.
  void Discard();

 private:
  struct File {
    bool Place();
    bool Replace();
    void GiveBack();

    std::filesystem::path written;
    std::filesystem::path target;
    std::filesystem::path former;  // names what is replaced, until it can have the name of the new file
    bool isNew;
    bool hasReplacedNone = false;
  };
  VectorOf<File> files_;
};

}  // namespace orvane_api
