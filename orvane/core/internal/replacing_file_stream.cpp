#include "orvane/core/internal/replacing_file_stream.h"

#include <endian.h>
#include <fcntl.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <random>
#include <span>
#include <string>
#include <system_error>

#include "orvane/core/exception.h"
#include "orvane/core/internal/file_replacements.h"
#include "orvane/core/internal/file_stream_impl.h"
#include "orvane/core/internal/unicode.h"

namespace orvane_api {
namespace {

namespace fs = std::filesystem;

// Whether a path names an open descriptor of this process, as "/dev/stdout" does. Other programs may write to
// the file behind it, too, so that must not be replaced.
bool IsOpenOutput(fs::path const& path) {
  std::error_code notThere;
  return fs::equivalent(path.parent_path(), "/proc/self/fd", notThere);
}

// Where a chain of symbolic links ends, even if no file exists there.
fs::path FollowLinks(fs::path path) {
  constexpr int kMostLinks = 40;
  for (int i = 0; i < kMostLinks && !IsOpenOutput(path); ++i) {
    std::error_code notALink;
    fs::path const next = fs::read_symlink(path, notALink);
    if (notALink) break;
    path = path.parent_path() / next;
  }
  return path;
}

constexpr char kAccessList[] = "system.posix_acl_access";

// The entries of a file's access control list, the owner's first.
std::span<posix_acl_xattr_entry> GetEntries(std::string& list) {
  constexpr std::size_t kStart = sizeof(posix_acl_xattr_header);
  if (list.size() < kStart) return {};
  auto* const first = reinterpret_cast<posix_acl_xattr_entry*>(list.data() + kStart);
  return {first, (list.size() - kStart) / sizeof *first};
}

// The entry of the file's own group in the list.
auto FindGroup(std::string& list) {
  return std::ranges::find(GetEntries(list), htole16(ACL_GROUP_OBJ), &posix_acl_xattr_entry::e_tag);
}

// The file's access control list in the system's format; empty if it has none.
std::string GetAccessList(fs::path const& file) {
  std::string list(std::max<ssize_t>(0, getxattr(file.c_str(), kAccessList, nullptr, 0)), '\0');
  ssize_t const size = list.empty() ? 0 : getxattr(file.c_str(), kAccessList, list.data(), list.size());
  list.resize(std::max<ssize_t>(0, size));
  bool const isList = FindGroup(list) != GetEntries(list).end();
  return isList ? list : std::string();
}

// Adds the former owner to the list: he keeps his access when another user saves the file.
void AddFormerOwner(std::string& list, uid_t owner) {
  auto const entries = GetEntries(list);
  posix_acl_xattr_entry const added = {htole16(ACL_USER), entries[0].e_perm, htole32(owner)};
  for (posix_acl_xattr_entry& entry : entries) {
    if (entry.e_tag != added.e_tag || entry.e_id != added.e_id) continue;
    entry.e_perm |= added.e_perm;
    return;
  }
  std::size_t const next = sizeof(posix_acl_xattr_header) + sizeof added;
  list.insert(next, reinterpret_cast<char const*>(&added), sizeof added);
}

// Gives a new file the owner, group and permissions of the old one, as far as the system allows.
void CopyPermissions(struct stat const& old, std::string& list, int file) {
  mode_t permissions = old.st_mode & 0777;
  bool const keepsOwner = fchown(file, old.st_uid, old.st_gid) == 0;
  bool const keepsGroup = keepsOwner || fchown(file, -1, old.st_gid) == 0;
  if (list.empty()) {
    // The new file may have inherited a list from the folder, which the old one didn't have. It stays only if
    // the owner alone is new: it may be all that gives the former owner access. With a new group, it could
    // lock out users who had the permissions of others.
    if (keepsOwner || !keepsGroup) fremovexattr(file, kAccessList);
    // Members of the new group had the permissions of others before, or those of the old group if they belong
    // to both groups. So the new group gets only what the old group and others were both allowed.
    if (!keepsGroup) permissions &= ~S_IRWXG | (permissions & S_IRWXO) << 3;
  } else {
    if (!keepsGroup) FindGroup(list)->e_perm = 0;
    if (!keepsOwner) AddFormerOwner(list, old.st_uid);
    // If a file has a list, the group bits of its mode limit the whole list. If the list can't be set, as in
    // a container that doesn't know all its users, they must be the permissions of the group alone.
    mode_t const ofGroup = le16toh(FindGroup(list)->e_perm) << 3;
    bool const hasList = fsetxattr(file, kAccessList, list.data(), list.size(), 0) == 0;
    if (!hasList) permissions = (permissions & ~S_IRWXG) | ofGroup;
  }
  fchmod(file, permissions);
}

// Whether a file that may be written may also be replaced.
bool MayBeReplaced(fs::path const& file) {
  // A container can mount a single file. No other file can take its place.
  struct statx status;
  bool const isKnown = statx(AT_FDCWD, file.c_str(), 0, 0, &status) == 0;
  if (isKnown && status.stx_attributes & STATX_ATTR_MOUNT_ROOT) return false;
  // In a sticky folder, like "/tmp", not everybody who may write a file may replace it. Only the system knows
  // who may, since a network drive can have other user ids. `rmdir` checks that first, and then fails without
  // any effect, because the file is no folder.
  return rmdir(file.c_str()) == 0 || errno != EPERM;
}

class ReplacingFile : public FileStreamImpl {
 public:
  ~ReplacingFile() override { Discard(); }

  int Close() override;
  void WaitFor(FileReplacements& others, bool isNew) {
    others_ = &others;
    isNew_ = isNew;
  }

 protected:
  std::FILE* OpenFile() override;

 private:
  int OpenDescriptor();
  int CreateBeside(mode_t permissions);
  bool IsComplete();
  bool Replace();
  void SetOwnTime();
  void Discard();

  fs::path target_;
  fs::path written_;  // the new file; empty while there is none, as for a pipe
  FileReplacements* others_ = nullptr;
  bool isNew_ = false;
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
  target_ = FollowLinks(path);
  if (IsOpenOutput(target_)) return dup(std::atoi(target_.filename().c_str()));
  int const access = GetMode() & kReadMode ? O_RDWR : O_WRONLY;
  // An old file is opened only to check write permission: a read-only file must not be replaced either.
  int const old = open(path.c_str(), access);
  if (old < 0 && errno != ENOENT) return -1;
  if (old < 0) return CreateBeside(0666);

  struct stat status;
  bool const known = fstat(old, &status) == 0;
  if (known && !S_ISREG(status.st_mode)) return old;
  close(old);
  if (!known || !MayBeReplaced(target_)) return -1;
  std::string list = GetAccessList(target_);
  int const created = CreateBeside(0600);
  if (created >= 0) CopyPermissions(status, list, created);
  return created;
}

// The new file lies in the target's folder, since a rename can't leave the file system, and has a short name,
// since the target's may be as long as names can be.
int ReplacingFile::CreateBeside(mode_t permissions) {
  static std::atomic<unsigned> counter;
  // Processes in other containers or on other machines that share the folder may have the same process id.
  static unsigned const run = std::random_device()();
  std::string const prefix = ".orvane-" + std::to_string(getpid()) + "-" + std::to_string(run) + "-";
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
  SetOwnTime();
  if (others_) {
    others_->Add(written_, target_, isNew_);
  } else if (std::rename(written_.c_str(), target_.c_str()) != 0) {
    return false;
  }
  written_.clear();
  return true;
}

// The system's own times are coarse: a file that is written twice in quick succession could keep its time,
// and seem unchanged. So each new file gets a distinct time, in the smallest steps that network drives can
// store. It is earlier than the real one, so that files written next don't seem to be older.
void ReplacingFile::SetOwnTime() {
  using namespace std::chrono;
  std::error_code isUnsupported;
  auto const written = fs::last_write_time(written_, isUnsupported);
  // If the file system rounds times, even a slightly earlier one would be stored as a much earlier one.
  bool const isRounded = written.time_since_epoch() % 1ms == 0ms;
  if (isUnsupported || isRounded) return;
  fs::file_time_type time = floor<microseconds>(written - steady_clock::now().time_since_epoch() % 100us);
  std::error_code isNew;
  auto const former = fs::last_write_time(target_, isNew);
  if (!isNew && former >= time && former - written < 1s) time = former + 1us;
  fs::last_write_time(written_, time, isUnsupported);
}

void ReplacingFile::Discard() {
  if (!written_.empty()) unlink(written_.c_str());
  written_.clear();
}

}  // namespace

ReplacingFileStream::ReplacingFileStream(String const& path, int mode) {
  implementation_ = std::make_unique<ReplacingFile>();
  if (!FileStream::Open(path, mode)) throw Exception(Exception::kStreamFailed);
}

void ReplacingFileStream::WaitFor(FileReplacements& others, bool isNew) {
  static_cast<ReplacingFile&>(*implementation_).WaitFor(others, isNew);
}

bool IsPipeOrDevice(fs::path const& path) {
  std::error_code notThere;
  fs::file_status const status = fs::status(path, notThere);
  if (!fs::exists(status) || fs::is_directory(status)) return false;
  return !fs::is_regular_file(status) || IsOpenOutput(FollowLinks(path));
}

}  // namespace orvane_api
