#include "orvane/core/internal/file_replacements.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <iterator>
#include <system_error>
#include <utility>

namespace orvane_api {
namespace {

namespace fs = std::filesystem;

// Gives a file another name, but never that of one that is there.
bool RenameToFreeName(fs::path const& from, fs::path const& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL) return false;
  // Some file systems have only links for that, and a few nothing at all.
  if (link(from.c_str(), to.c_str()) == 0) return unlink(from.c_str()) == 0;
  return errno != EEXIST && access(to.c_str(), F_OK) != 0 && std::rename(from.c_str(), to.c_str()) == 0;
}

}  // namespace

void FileReplacements::Add(fs::path written, fs::path target, bool isNew) {
  fs::path former = written.native() + "-former";
  files_.push_back({std::move(written), std::move(target), std::move(former), isNew});
}

void FileReplacements::Add(FileReplacements& others) {
  files_.insert(files_.end(), std::make_move_iterator(others.files_.begin()),
                std::make_move_iterator(others.files_.end()));
  others.files_.clear();
}

FileReplacements::Outcome FileReplacements::PutInPlace() {
  for (auto file = files_.begin(); file != files_.end(); ++file) {
    if (file->Place()) continue;
    Outcome const outcome = file->isNew && errno == EEXIST ? Outcome::kTaken : Outcome::kFailed;
    while (file != files_.begin()) (--file)->GiveBack();
    return outcome;
  }
  Discard();  // what was replaced
  return Outcome::kDone;
}

void FileReplacements::Discard() {
  for (File const& file : files_) {
    unlink(file.written.c_str());
    unlink(file.former.c_str());
  }
  files_.clear();
}

bool FileReplacements::File::Place() {
  hasReplacedNone = RenameToFreeName(written, target);
  if (hasReplacedNone || isNew) return hasReplacedNone;
  std::error_code isUnsupported;
  unlink(former.c_str());  // a killed process with the same number may have left one
  fs::create_hard_link(target, former, isUnsupported);
  return std::rename(written.c_str(), target.c_str()) == 0;
}

void FileReplacements::File::GiveBack() {
  if (hasReplacedNone) {
    std::rename(target.c_str(), written.c_str());
  } else {
    std::rename(former.c_str(), target.c_str());
  }
}

}  // namespace orvane_api
