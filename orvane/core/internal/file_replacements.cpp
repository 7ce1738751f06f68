#include "orvane/core/internal/file_replacements.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <iterator>
#include <system_error>
#include <utility>

namespace orvane_api {
namespace {

namespace fs = std::filesystem;

// Renames a file, but never replaces one that exists.
bool RenameToFreeName(fs::path const& from, fs::path const& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL) return false;
  // Some file systems support only hard links for that, and a few nothing at all.
  if (link(from.c_str(), to.c_str()) == 0) return unlink(from.c_str()) == 0;
  return errno != EEXIST && access(to.c_str(), F_OK) != 0 && std::rename(from.c_str(), to.c_str()) == 0;
}

}  // namespace

void FileReplacements::Add(fs::path written, fs::path target, bool isNew) {
  fs::path backup = written.native() + "-former";  // made here, since `PutInPlace` mustn't run out of memory
  files_.push_back({std::move(written), std::move(target), std::move(backup), isNew});
}

void FileReplacements::Add(FileReplacements& others) {
  files_.insert(files_.end(), std::make_move_iterator(others.files_.begin()),
                std::make_move_iterator(others.files_.end()));
  others.files_.clear();
}

fs::path FileReplacements::Find(fs::path const& target) const {
  std::error_code isUnreachable;
  auto const found = std::find_if(files_.rbegin(), files_.rend(), [&](File const& file) {
    return fs::weakly_canonical(fs::absolute(file.target), isUnreachable) == target;
  });
  return found == files_.rend() ? fs::path() : found->written;
}

FileReplacements::Outcome FileReplacements::PutInPlace() {
  for (auto file = files_.begin(); file != files_.end(); ++file) {
    if (file->Place()) continue;
    Outcome const outcome = file->isNew && errno == EEXIST ? Outcome::kTaken : Outcome::kFailed;
    while (file != files_.begin()) (--file)->Undo();
    return outcome;
  }
  return Outcome::kDone;
}

void FileReplacements::Discard() {
  for (File const& file : files_) unlink(file.written.c_str());
  files_.clear();
}

bool FileReplacements::File::Place() {
  wasTargetFree = RenameToFreeName(written, target);
  return wasTargetFree || (!isNew && Replace());
}

// Exchanging the two files in one step would be simpler, but it tells programs that watch the folder that the
// target was moved away.
bool FileReplacements::File::Replace() {
  unlink(backup.c_str());  // a killed process may have left one
  std::error_code isUnsupported;
  fs::create_hard_link(target, backup, isUnsupported);
  // The system may refuse hard links to files of other users. Then the exchange keeps the old file, which
  // `Undo` needs.
  if (isUnsupported && fs::is_regular_file(target, isUnsupported) &&
      renameat2(AT_FDCWD, written.c_str(), AT_FDCWD, target.c_str(), RENAME_EXCHANGE) == 0) {
    return true;
  }
  if (std::rename(written.c_str(), target.c_str()) != 0) {
    unlink(backup.c_str());
    return false;
  }
  std::rename(backup.c_str(), written.c_str());
  return true;
}

void FileReplacements::File::Undo() {
  if (wasTargetFree) {
    std::rename(target.c_str(), written.c_str());
  } else {
    std::rename(written.c_str(), target.c_str());
  }
}

}  // namespace orvane_api
