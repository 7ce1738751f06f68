#include "orvane/core/internal/replacing_file_stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <string>
#include <system_error>

#include "orvane/core/exception.h"
#include "orvane/core/internal/file_stream_impl.h"
#include "orvane/core/internal/unicode.h"

namespace orvane_api {
namespace {

namespace fs = std::filesystem;

// Where a chain of links ends, whether there is a file or not.
fs::path FollowLinks(fs::path path) {
  constexpr int kMostLinks = 40;
  for (int i = 0; i < kMostLinks; ++i) {
    std::error_code notALink;
    fs::path const next = fs::read_symlink(path, notALink);
    if (notALink) break;
    path = path.parent_path() / next;
  }
  return path;
}

// Gives a new file the owner, group and permissions of the old one, as far as the system allows.
void CopyPermissions(struct stat const& old, int file) {
  mode_t permissions = old.st_mode & 0777;
  if (fchown(file, old.st_uid, old.st_gid) != 0 && fchown(file, -1, old.st_gid) != 0) {
    permissions &= ~S_IRWXG;  // they were another group's
  }
  fchmod(file, permissions);
}

class ReplacingFile : public FileStreamImpl {
 public:
  ~ReplacingFile() override { Discard(); }

  int Close() override;
  void WaitFor(FileReplacements& others) { others_ = &others; }

 protected:
  std::FILE* OpenFile() override;

 private:
  int OpenDescriptor();
  int CreateBeside(mode_t permissions);
  bool IsComplete();
  bool Replace();
  void Discard();

  fs::path target_;
  fs::path written_;  // the new file; empty while there is none, as for a pipe
  FileReplacements* others_ = nullptr;
};

std::FILE* ReplacingFile::OpenFile() {
  int const descriptor = OpenDescriptor();
  if (descriptor < 0) return nullptr;
  std::FILE* const file = fdopen(descriptor, GetMode() & kReadMode ? "wb+" : "wb");
  if (!file) close(descriptor);
  return file;
}

int ReplacingFile::OpenDescriptor() {
  fs::path const path = ToUtf8(GetName().View());
  if (path.empty()) return -1;
  int const access = GetMode() & kReadMode ? O_RDWR : O_WRONLY;
  // An old file is opened for its consent: one that forbids writing must not be replaced either.
  int const old = open(path.c_str(), access);
  if (old < 0 && errno != ENOENT) return -1;
  target_ = FollowLinks(path);
  if (old < 0) return CreateBeside(0666);

  struct stat status;
  bool const known = fstat(old, &status) == 0;
  if (known && !S_ISREG(status.st_mode)) return old;
  close(old);
  if (!known) return -1;
  int const created = CreateBeside(0600);
  if (created >= 0) CopyPermissions(status, created);
  return created;
}

// The new file lies in the target's folder, since a rename can't leave the file system, and has a short name,
// since the target's may be as long as names can be.
int ReplacingFile::CreateBeside(mode_t permissions) {
  static std::atomic<unsigned> counter;
  std::string const prefix = ".orvane-" + std::to_string(getpid()) + "-";
  int created;
  do {
    written_ = target_.parent_path() / (prefix + std::to_string(counter++));
    created = open(written_.c_str(), O_RDWR | O_CREAT | O_EXCL, permissions);
  } while (created < 0 && errno == EEXIST);
  if (created < 0) written_.clear();
  return created;
}

int ReplacingFile::Close() {
  if (!IsOpen()) return 0;
  bool const complete = IsComplete();
  bool const replaced = FileStreamImpl::Close() && complete && Replace();
  Discard();
  return replaced;
}

// Tells whether everything that was written has reached the disk, or the pipe.
bool ReplacingFile::IsComplete() {
  return Flush() && !std::ferror(file_) && (written_.empty() || fsync(fileno(file_)) == 0);
}

bool ReplacingFile::Replace() {
  if (written_.empty()) return true;
  if (others_) {
    others_->Add(written_, target_);
  } else if (std::rename(written_.c_str(), target_.c_str()) != 0) {
    return false;
  }
  written_.clear();
  return true;
}

void ReplacingFile::Discard() {
  if (!written_.empty()) unlink(written_.c_str());
  written_.clear();
}

}  // namespace

void FileReplacements::Add(fs::path written, fs::path target) {
  files_.push_back({std::move(written), std::move(target)});
}

bool FileReplacements::PutInPlace() {
  auto const isPlaced = [](File const& file) {
    return std::rename(file.written.c_str(), file.target.c_str()) == 0;
  };
  files_.erase(files_.begin(), std::ranges::find_if_not(files_, isPlaced));
  return files_.empty();
}

void FileReplacements::Discard() {
  for (File const& file : files_) unlink(file.written.c_str());
  files_.clear();
}

ReplacingFileStream::ReplacingFileStream(String const& path, int mode) {
  implementation_ = std::make_unique<ReplacingFile>();
  if (!FileStream::Open(path, mode)) throw Exception(Exception::kStreamFailed);
}

void ReplacingFileStream::WaitFor(FileReplacements& others) {
  static_cast<ReplacingFile&>(*implementation_).WaitFor(others);
}

}  // namespace orvane_api
