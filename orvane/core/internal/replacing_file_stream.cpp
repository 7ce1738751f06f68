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

// Whether a path names an output that this program has open, rather than the file behind it: others may write
// there, too.
bool IsOpenOutput(fs::path const& path) {
  std::error_code notThere;
  return fs::equivalent(path.parent_path(), "/proc/self/fd", notThere);
}

// Where a chain of links ends, whether there is a file or not.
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

constexpr char kPeople[] = "system.posix_acl_access";

// What a list of people who may use a file says of each, the owner first.
std::span<posix_acl_xattr_entry> GetEntries(std::string& people) {
  constexpr std::size_t kStart = sizeof(posix_acl_xattr_header);
  if (people.size() < kStart) return {};
  auto* const first = reinterpret_cast<posix_acl_xattr_entry*>(people.data() + kStart);
  return {first, (people.size() - kStart) / sizeof *first};
}

// What such a list lets the file's own group do.
auto FindGroup(std::string& people) {
  return std::ranges::find(GetEntries(people), htole16(ACL_GROUP_OBJ), &posix_acl_xattr_entry::e_tag);
}

// The list as the system keeps it; empty when the file has none.
std::string GetPeople(fs::path const& file) {
  std::string people(std::max<ssize_t>(0, getxattr(file.c_str(), kPeople, nullptr, 0)), '\0');
  ssize_t const size = people.empty() ? 0 : getxattr(file.c_str(), kPeople, people.data(), people.size());
  people.resize(std::max<ssize_t>(0, size));
  bool const isList = FindGroup(people) != GetEntries(people).end();
  return isList ? people : std::string();
}

// Names the former owner in such a list: whoever saves the file of another one mustn't lock him out.
void AddFormerOwner(std::string& people, uid_t owner) {
  auto const entries = GetEntries(people);
  posix_acl_xattr_entry const added = {htole16(ACL_USER), entries[0].e_perm, htole32(owner)};
  for (posix_acl_xattr_entry& entry : entries) {
    if (entry.e_tag != added.e_tag || entry.e_id != added.e_id) continue;
    entry.e_perm |= added.e_perm;
    return;
  }
  std::size_t const next = sizeof(posix_acl_xattr_header) + sizeof added;
  people.insert(next, reinterpret_cast<char const*>(&added), sizeof added);
}

// Gives a new file the owner, group and permissions of the old one, as far as the system allows.
void CopyPermissions(struct stat const& old, std::string& people, int file) {
  mode_t permissions = old.st_mode & 0777;
  bool const keepsOwner = fchown(file, old.st_uid, old.st_gid) == 0;
  bool const keepsGroup = keepsOwner || fchown(file, -1, old.st_gid) == 0;
  if (people.empty()) {
    // The folder may have given it a list, which may be all that lets the former owner in. In a new group, it
    // would keep out people who were let in with all others.
    if (keepsOwner || !keepsGroup) fremovexattr(file, kPeople);
    // The people of its new group could do what all others can. Some may be of the old one, too: they get no
    // more than that had.
    if (!keepsGroup) permissions &= ~S_IRWXG | (permissions & S_IRWXO) << 3;
  } else {
    if (!keepsGroup) FindGroup(people)->e_perm = 0;
    if (!keepsOwner) AddFormerOwner(people, old.st_uid);
    // Where a file has a list of people, the group's permissions are theirs. Without it, the group would get
    // them. A container may not know everybody on the list.
    mode_t const ofGroup = le16toh(FindGroup(people)->e_perm) << 3;
    bool const hasPeople = fsetxattr(file, kPeople, people.data(), people.size(), 0) == 0;
    if (!hasPeople) permissions = (permissions & ~S_IRWXG) | ofGroup;
  }
  fchmod(file, permissions);
}

// In a sticky folder, like "/tmp", only some people may replace a file, whoever may write it. The system
// alone knows who: a server's drive can have other numbers for its users. It finds that out before it sees
// that a file is no folder, and leaves it.
bool MayBeReplaced(fs::path const& file) { return rmdir(file.c_str()) == 0 || errno != EPERM; }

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
  // An old file is opened for its consent: one that forbids writing must not be replaced either.
  int const old = open(path.c_str(), access);
  if (old < 0 && errno != ENOENT) return -1;
  if (old < 0) return CreateBeside(0666);

  struct stat status;
  bool const known = fstat(old, &status) == 0;
  if (known && !S_ISREG(status.st_mode)) return old;
  close(old);
  if (!known || !MayBeReplaced(target_)) return -1;
  std::string people = GetPeople(target_);
  int const created = CreateBeside(0600);
  if (created >= 0) CopyPermissions(status, people, created);
  return created;
}

// The new file lies in the target's folder, since a rename can't leave the file system, and has a short name,
// since the target's may be as long as names can be.
int ReplacingFile::CreateBeside(mode_t permissions) {
  static std::atomic<unsigned> counter;
  // Containers and machines that share the folder may have given their processes the same number.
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

// The system's own times are coarse: of two files that are written at once, one would seem to be the other.
// So the file gets a time of its own, which differs by as little as network drives can still tell. It is an
// earlier one, since what a program writes next mustn't seem to be older.
void ReplacingFile::SetOwnTime() {
  using namespace std::chrono;
  std::error_code isUnsupported;
  auto const written = fs::last_write_time(written_, isUnsupported);
  bool const isRounded = written.time_since_epoch() % 1ms == 0ms;  // an earlier time would be much earlier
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

bool PassesOn(fs::path const& path) {
  std::error_code notThere;
  fs::file_status const status = fs::status(path, notThere);
  if (!fs::exists(status) || fs::is_directory(status)) return false;
  return !fs::is_regular_file(status) || IsOpenOutput(FollowLinks(path));
}

}  // namespace orvane_api
