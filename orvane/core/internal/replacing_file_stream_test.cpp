/*
 * Checks against real files that a save either replaces its target completely or leaves it alone,
 * whoever saves it and whatever interrupts it. Most cases save into a temporary folder, read the
 * target back and count the files, which reveals leftovers. What would disturb the test process,
 * such as a kill, a size limit, a mount or a redirected output, happens in a forked child that
 * reports by its exit status. Cases with several users need root and change only effective ids, so
 * that they can change back.
 */
#include "orvane/core/internal/replacing_file_stream.h"

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sched.h>
#include <signal.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <iterator>
#include <thread>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/core/internal/file_replacements.h"
#include "orvane/core/testing/temporary_folder.h"

namespace orvane_api {
namespace {

namespace fs = std::filesystem;

// Gives 1 only if both the write and the close succeed. A target that can't be opened shows as an
// exception from the constructor instead, which callers must expect.
int Save(std::string const& path, std::string const& text) {
  ReplacingFileStream stream(path.c_str());
  return stream.Write(text.data(), text.size(), 1, 0) && stream.Close();
}

TEST(ReplacingFileStream, ReplacesTheOldFileWhenItIsClosed) {
  TemporaryFolder folder;
  ReplacingFileStream stream(folder.Write("file", "old").c_str());
  EXPECT_EQ(1, stream.Write("new text", 8, 1, 0));
  EXPECT_EQ(1, stream.Flush());
  // The flushed text is in the new file beside the target, so the target still has its old
  // content.
  EXPECT_EQ("old", folder.Read("file"));
  EXPECT_EQ(1, stream.Close());
  EXPECT_EQ("new text", folder.Read("file"));
  EXPECT_EQ(1, folder.CountFiles());
}

TEST(ReplacingFileStream, LeavesTheOldFileWhenItIsDropped) {
  TemporaryFolder folder;
  // The temporary stream is destroyed at the end of the statement without `Close`, so its
  // destructor deletes the new file. The next line does the same for a target that doesn't exist,
  // which must not appear.
  ReplacingFileStream(folder.Write("file", "old").c_str()).Write("new", 3, 1, 0);
  ReplacingFileStream((folder / "new file").c_str()).Write("new", 3, 1, 0);
  EXPECT_EQ("old", folder.Read("file"));
  EXPECT_EQ(1, folder.CountFiles());
}

TEST(ReplacingFileStream, TakesItsPlaceTogetherWithOthers) {
  TemporaryFolder folder;
  folder.Write("a", "old");
  // The first round drops `files` without putting anything in place, the second completes it. The
  // count at the end also shows that the dropped round left no files behind.
  for (bool const isDropped : {true, false}) {
    FileReplacements files;
    for (char const* name : {"a", "b"}) {
      ReplacingFileStream stream((folder / name).c_str());
      stream.WaitFor(files, name == std::string("b"));
      // Here `Close` only hands the new file to `files`, which is declared outside the inner loop
      // because it must outlive the streams.
      EXPECT_TRUE(stream.Write("new", 3, 1, 0) && stream.Close());
    }
    EXPECT_EQ("old", folder.Read("a"));
    if (isDropped) continue;
    EXPECT_EQ(FileReplacements::Outcome::kDone, files.PutInPlace());
  }
  EXPECT_EQ("new", folder.Read("a"));
  EXPECT_EQ("new", folder.Read("b"));
  EXPECT_EQ(2, folder.CountFiles());
}

TEST(ReplacingFileStream, LeavesTheOldFileWhenTheProcessIsKilled) {
  TemporaryFolder folder;
  std::string const path = folder.Write("file", "old");
  pid_t const child = fork();
  if (child == 0) {
    ReplacingFileStream stream(path.c_str());
    stream.Write("new", 3, 1, 0);
    stream.Flush();
    // No destructor runs after this signal, so the unfinished new file stays in the folder. That
    // is why this test doesn't count the files.
    raise(SIGKILL);
  }
  int status;
  ASSERT_EQ(child, waitpid(child, &status, 0));
  EXPECT_TRUE(WIFSIGNALED(status));
  EXPECT_EQ("old", folder.Read("file"));
}

TEST(ReplacingFileStream, LeavesTheOldFileWhenTheDiskIsFull) {
  TemporaryFolder folder;
  std::string const path = folder.Write("file", "old");
  pid_t const child = fork();
  if (child == 0) {
    // By default, this signal would kill the child at the size limit. When it is ignored, the
    // write fails with an error that the stream can report.
    signal(SIGXFSZ, SIG_IGN);
    rlimit const small = {10, 10};
    setrlimit(RLIMIT_FSIZE, &small);
    ReplacingFileStream stream(path.c_str());
    // The text waits in the stream's buffer, so that only closing it can fail.
    bool const written = stream.Write("more than ten bytes", 19, 1, 0);
    // `_exit` runs no destructors, neither the stream's nor that of the child's copy of `folder`.
    // So the file count below shows that the failed `Close` itself removed the new file.
    _exit(written && !stream.Close() ? 0 : 1);
  }
  int status;
  ASSERT_EQ(child, waitpid(child, &status, 0));
  EXPECT_EQ(0, status);
  EXPECT_EQ("old", folder.Read("file"));
  EXPECT_EQ(1, folder.CountFiles());
}

TEST(ReplacingFileStream, FollowsLinks) {
  TemporaryFolder folder;
  fs::create_directory(folder / "data");
  folder.Write("data/file", "old");
  fs::create_symlink("data/second", folder / "first");
  // A relative link counts from its own folder: "file" in "data/second" means "data/file", not a
  // file beside "first".
  fs::create_symlink("file", folder / "data/second");
  EXPECT_EQ(1, Save(folder / "first", "new"));
  EXPECT_EQ("new", folder.Read("data/file"));

  fs::create_symlink("data/created", folder / "dangling");
  EXPECT_EQ(1, Save(folder / "dangling", "created"));
  EXPECT_EQ("created", folder.Read("data/created"));
  EXPECT_TRUE(fs::is_symlink(folder / "first") && fs::is_symlink(folder / "dangling"));
}

TEST(ReplacingFileStream, KeepsPermissions) {
  TemporaryFolder folder;
  std::string const path = folder.Write("file", "old");
  ASSERT_EQ(0, chmod(path.c_str(), 0640));
  EXPECT_EQ(1, Save(path, "new"));
  struct stat status;
  ASSERT_EQ(0, stat(path.c_str(), &status));
  EXPECT_EQ(0640u, status.st_mode & 07777);

  // The owner and user 5 may read and write it, the group may not.
  constexpr std::uint16_t kAny = 0xFFFF;
  // After the version, 2 in two units, each entry has four: tag, permissions and the two halves of
  // an id. The tags are 1 for the owner, 2 for a named user, 4 for the group, 16 for the mask and
  // 32 for others. So "2, 6, 5, 0" lets user 5 read and write.
  std::uint16_t const list[] = {2, 0,    1,    6,  kAny, kAny, 2,    6,  5, 0,    4,
                                0, kAny, kAny, 16, 6,    kAny, kAny, 32, 0, kAny, kAny};
  constexpr char kList[] = "system.posix_acl_access";
  // Not every file system supports access control lists.
  if (setxattr(path.c_str(), kList, list, sizeof list, 0) != 0) return;
  auto const getList = [&] {
    std::vector<std::uint16_t> kept(100);
    // The size comes in bytes, two for each unit: 44 bytes make 22 units. A failure gives -1,
    // which the division turns into 0, so the list is empty and the comparison fails.
    kept.resize(getxattr(path.c_str(), kList, kept.data(), 2 * kept.size()) / 2);
    return kept;
  };
  EXPECT_EQ(1, Save(path, "newer"));
  std::vector<std::uint16_t> expected(std::begin(list), std::end(list));
  EXPECT_EQ(expected, getList());

  // When user 5 saves the file, he becomes its owner, and the former owner is added to the list.
  if (geteuid() != 0) return;
  // User 5 needs the folder to create the new file in it and rename it.
  ASSERT_EQ(0, chown((folder / "").c_str(), 5, -1));
  ASSERT_EQ(0, seteuid(5));
  EXPECT_EQ(1, Save(path, "newest"));
  ASSERT_EQ(0, seteuid(0));
  // The new entry follows the version (2 units) and the owner's entry (4 units), hence position 6.
  // It gives user 0 the 6 that he had as the owner.
  expected.insert(expected.begin() + 6, {2, 6, 0, 0});
  EXPECT_EQ(expected, getList());
}

TEST(ReplacingFileStream, LocksNobodyOutWhenSomebodyElseSaves) {
  if (geteuid() != 0) GTEST_SKIP() << "needs two users";
  TemporaryFolder folder;
  std::string const path = folder.Write("file", "old");
  ASSERT_EQ(0, chmod((folder / "").c_str(), 0777));
  auto const saveAs = [&](uid_t user, unsigned capabilities = 0) {
    // The group must change first, since the process may no longer choose it freely once its user
    // isn't root.
    EXPECT_EQ(0, setegid(user));
    EXPECT_EQ(0, seteuid(user));
    __user_cap_header_struct header = {_LINUX_CAPABILITY_VERSION_3, 0};
    // This version of the interface splits the 64 capability bits into two structures, so the
    // system fills both.
    __user_cap_data_struct sets[2];
    EXPECT_EQ(0, syscall(SYS_capget, &header, sets));
    // Only the effective set changes. The real user is still root, so the permitted set keeps the
    // capabilities from which this one is taken.
    sets[0].effective = capabilities;
    EXPECT_EQ(0, syscall(SYS_capset, &header, sets));
    int saved = 0;
    // A refusal must not leave the function by an exception, or the ids below would not be
    // restored. It counts as 0.
    try {
      saved = Save(path, "new");
    } catch (Exception const&) {
    }
    EXPECT_EQ(0, seteuid(0));
    EXPECT_EQ(0, setegid(0));
    return saved;
  };
  // New files inherit an access control list from the folder, by which user 6 may only read them.
  constexpr std::uint16_t kAny = 0xFFFF;
  std::uint16_t const list[] = {2, 0,    1,    7,  kAny, kAny, 2,    4,  6, 0,    4,
                                7, kAny, kAny, 16, 7,    kAny, kAny, 32, 7, kAny, kAny};
  setxattr((folder / "").c_str(), "system.posix_acl_default", list, sizeof list, 0);
  for (mode_t const permissions : {0606, 0666}) {  // the first keeps the group out
    // Each round needs the old owner and group again, because the save before made the file belong
    // to user 5. He isn't in group 7, so the new file can keep neither.
    ASSERT_EQ(0, chown(path.c_str(), 0, 7));
    ASSERT_EQ(0, chmod(path.c_str(), permissions));
    EXPECT_EQ(1, saveAs(5));
    struct stat status;
    ASSERT_EQ(0, stat(path.c_str(), &status));
    EXPECT_EQ(permissions, status.st_mode & 07777);
    EXPECT_EQ(-1, getxattr(path.c_str(), "system.posix_acl_access", nullptr, 0));
  }

  // In a sticky folder, only the owner can replace the file, and a user with the capability for that.
  ASSERT_EQ(0, chmod((folder / "").c_str(), 01777));
  // The file still belongs to user 5 from the loop. User 6 may write it but not replace it, so the
  // order of these calls matters: after the last one, he owns it.
  EXPECT_EQ(0, saveAs(6));
  EXPECT_EQ(1, saveAs(5));
  EXPECT_EQ(1, saveAs(6, 1 << CAP_FOWNER));
  EXPECT_EQ(1, folder.CountFiles());
}

/// The system may give two files that are written in quick succession the same time. Build tools rebuild a
/// file that seems to be older than its source.
TEST(ReplacingFileStream, SeemsLaterThanWhatItReplacesButNotThanWhatComesNext) {
  TemporaryFolder folder;
  fs::path const path = folder.Write("file", "old");
  // This is within the second by which an old file may be ahead and still be outdone: the new file
  // gets the old time plus one microsecond.
  auto const time = fs::file_time_type::clock::now() + std::chrono::milliseconds(500);
  fs::last_write_time(path, time);
  EXPECT_EQ(1, Save(path, "new"));
  EXPECT_GT(fs::last_write_time(path), time);

  EXPECT_EQ(1, Save(folder / "source", "new"));
  // Written without the stream, this file keeps the system's time, while the stream has set that
  // of "source" slightly back.
  fs::path const next = folder.Write("made of it", "new");
  EXPECT_LE(fs::last_write_time(folder / "source"), fs::last_write_time(next));
}

TEST(ReplacingFileStream, RefusesWhatCannotBeWritten) {
  TemporaryFolder folder;
  for (std::string const& path : {folder / "missing/file", folder / ".", std::string()}) {
    EXPECT_THROW(Save(path, "new"), Exception) << path;
  }
}

TEST(ReplacingFileStream, LeavesAReadOnlyFileInAFolderThatCanBeWritten) {
  TemporaryFolder folder;
  std::string const path = folder.Write("file", "old");
  ASSERT_EQ(0, chmod(path.c_str(), 0444));
  // Root may write everything, and so runs the test as another user.
  bool const isAdministrator = geteuid() == 0;
  if (isAdministrator) {
    uid_t const nobody = 65534;
    // With the folder his own, this user could rename a file over the old one. Only the mode of
    // the file itself can cause the refusal.
    ASSERT_EQ(0, chown((folder / "").c_str(), nobody, -1));
    ASSERT_EQ(0, seteuid(nobody));
  }
  EXPECT_THROW(Save(path, "new"), Exception);
  EXPECT_EQ("old", folder.Read("file"));
  if (isAdministrator) {
    ASSERT_EQ(0, seteuid(0));
  }
}

TEST(ReplacingFileStream, RefusesAFileThatIsMounted) {
  TemporaryFolder folder;
  std::string const path = folder.Write("file", "old");
  pid_t const child = fork();
  if (child == 0) {
    // In namespaces of its own, any process may mount files, unless the system forbids that.
    bool const isMounted = unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0 &&
                           mount(path.c_str(), path.c_str(), nullptr, MS_BIND, nullptr) == 0;
    // Status 2 means that the test can't be done here, 0 that the file was refused and 1 that it
    // was accepted.
    if (!isMounted) _exit(2);
    try {
      ReplacingFileStream const stream(path.c_str());
    } catch (Exception const&) {
      _exit(0);
    }
    _exit(1);
  }
  int status;
  ASSERT_EQ(child, waitpid(child, &status, 0));
  if (WEXITSTATUS(status) == 2) GTEST_SKIP() << "can't mount files";
  EXPECT_EQ(0, status);
}

TEST(ReplacingFileStream, WritesPipesDirectly) {
  TemporaryFolder folder;
  std::string const path = folder / "pipe";
  ASSERT_EQ(0, mkfifo(path.c_str(), 0600));
  std::string read;
  // Opening a pipe for writing waits until somebody opens it for reading, so without a second
  // thread `Save` would never return.
  std::thread reader([&] { read = folder.Read("pipe"); });
  EXPECT_EQ(1, Save(path, "new"));
  reader.join();
  EXPECT_EQ("new", read);
  EXPECT_TRUE(fs::is_fifo(path));
}

/// A shell has created the output file, and may write more to it.
TEST(ReplacingFileStream, WritesBehindWhatAProgramHasPutOut) {
  TemporaryFolder folder;
  std::string const output = folder.Write("output", "");
  pid_t const child = fork();
  if (child == 0) {
    bool const isRedirected = freopen(output.c_str(), "w", stdout);
    // Both paths lead to descriptor 1. The stream writes to a duplicate, which shares its position
    // in the file, so each text lands behind the one before. A file opened anew would start at
    // position 0 and overwrite them.
    for (char const* path : {"/dev/stdout", "/dev/fd/1"}) {
      if (!isRedirected || write(1, "before ", 7) != 7 || !IsPipeOrDevice(path) || !Save(path, "text "))
        _exit(1);
    }
    // This also shows that closing the streams closed only their duplicates, not descriptor 1.
    _exit(write(1, "after", 5) == 5 ? 0 : 1);
  }
  int status;
  ASSERT_EQ(child, waitpid(child, &status, 0));
  EXPECT_EQ(0, status);
  EXPECT_EQ("before text before text after", folder.Read("output"));
}

}  // namespace
}  // namespace orvane_api
