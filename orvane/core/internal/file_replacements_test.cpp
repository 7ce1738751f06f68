/*
 * Real files in a temporary folder show that a set of replacements takes effect as a whole or
 * leaves the old files as they were. Each test writes new files, adds them, calls `PutInPlace`,
 * and then looks at the folder or at the events that a watcher of it receives.
 */
#include "orvane/core/internal/file_replacements.h"

#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

#include "orvane/core/testing/temporary_folder.h"

namespace orvane_api {
namespace {

using Outcome = FileReplacements::Outcome;

TEST(FileReplacements, TakeTheirPlacesTogetherOrNotAtAll) {
  TemporaryFolder const folder;
  std::filesystem::create_directory(folder / "folder");
  folder.Write("theirs", "theirs");
  // The last file decides the outcome. When it fails, "replaced" and "new" are already in place,
  // so one is undone by bringing the old file back and the other by moving it away. The successful
  // case has to be the last, since the "new" it leaves would be in the way of another.
  struct {
    char const* last;
    bool isNew;
    Outcome outcome;
  } const cases[] = {{"folder", false, Outcome::kFailed},
                     {"folder", true, Outcome::kTaken},
                     {"theirs", true, Outcome::kTaken},
                     {"last", true, Outcome::kDone}};
  for (auto const& [last, isNew, outcome] : cases) {
    folder.Write("replaced", "old");
    // This is the name of the backup, so `Replace` has to delete the file before it can link the
    // old one there.
    folder.Write("written-replaced-former", "left by a killed process");
    FileReplacements files;
    for (auto const& [name, mustBeNew] : {std::pair{"replaced", false}, {"new", true}, {last, isNew}}) {
      files.Add(folder.Write(std::string("written-") + name, "new"), folder / name, mustBeNew);
    }
    std::string const waiting = files.Find(std::filesystem::canonical(folder / "replaced")).filename();
    EXPECT_EQ(waiting, "written-replaced");
    EXPECT_EQ(files.PutInPlace(), outcome) << last;
    bool const isDone = outcome == Outcome::kDone;
    EXPECT_EQ(folder.Read(waiting), isDone ? "old" : "") << last;
    EXPECT_EQ(folder.Read("replaced"), isDone ? "new" : "old") << last;
    EXPECT_EQ(folder.Read("new"), isDone ? "new" : "") << last;
    files.Discard();
    // A failure leaves "folder", "theirs" and "replaced"; success adds "new" and "last".
    EXPECT_EQ(folder.CountFiles(), isDone ? 5 : 3) << last;
  }
  EXPECT_EQ(folder.Read("theirs"), "theirs");
}

/// The system may refuse hard links to set-group-ID files of other users.
TEST(FileReplacements, GiveBackAlsoWhatBelongsToOthers) {
  if (geteuid() != 0) GTEST_SKIP() << "needs two users";
  TemporaryFolder const folder;
  std::filesystem::create_directory(folder / "folder");
  std::string const theirs = folder.Write("theirs", "old");
  FileReplacements files;
  files.Add(folder.Write("written", "new"), theirs);
  // A file can't replace a folder, so this move fails and the one before it must be undone.
  files.Add(folder.Write("last", "new"), folder / "folder");
  ASSERT_EQ(chown(theirs.c_str(), 3, -1), 0);
  // This comes after `chown`, which may clear the set-group-ID bit.
  ASSERT_EQ(chmod(theirs.c_str(), 02775), 0);
  ASSERT_EQ(chown((folder / "").c_str(), 5, -1), 0);
  ASSERT_EQ(seteuid(5), 0);
  Outcome const outcome = files.PutInPlace();
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_EQ(outcome, Outcome::kFailed);
  EXPECT_EQ(folder.Read("theirs"), "old");
}

/// Mirroring tools and editors rely on these events.
TEST(FileReplacements, TellWatchersOnlyThatANewFileIsThere) {
  TemporaryFolder const folder;
  folder.Write("file", "old");
  int const watch = inotify_init1(IN_NONBLOCK);
  ASSERT_LE(0, inotify_add_watch(watch, (folder / "").c_str(), IN_MOVE | IN_DELETE));
  FileReplacements files;
  files.Add(folder.Write("written", "new"), folder / "file");
  EXPECT_EQ(files.PutInPlace(), Outcome::kDone);
  files.Discard();
  alignas(inotify_event) char events[4096];
  ssize_t const end = read(watch, events, sizeof events);
  close(watch);
  unsigned heard = 0;
  for (ssize_t i = 0; i < end;) {
    auto const& event = reinterpret_cast<inotify_event const&>(events[i]);
    if (event.name == std::string("file")) heard |= event.mask;
    // The name takes `len` bytes after the fixed part, so events differ in size.
    i += sizeof event + event.len;
  }
  // The whole mask is compared, since a move away or a deletion of "file" would add a bit.
  EXPECT_EQ(heard, unsigned{IN_MOVED_TO});
}

}  // namespace
}  // namespace orvane_api
