#include "orvane/core/internal/file_replacements.h"

#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <unistd.h>

#include "orvane/core/testing/temporary_folder.h"

namespace orvane_api {
namespace {

using Outcome = FileReplacements::Outcome;

TEST(FileReplacements, TakeTheirPlacesTogetherOrNotAtAll) {
  TemporaryFolder const folder;
  std::filesystem::create_directory(folder / "folder");
  folder.Write("theirs", "theirs");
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
    EXPECT_EQ(folder.CountFiles(), isDone ? 5 : 3) << last;
  }
  EXPECT_EQ(folder.Read("theirs"), "theirs");
}

/// Mirrors and editors go by that.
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
    i += sizeof event + event.len;
  }
  EXPECT_EQ(heard, unsigned{IN_MOVED_TO});
}

}  // namespace
}  // namespace orvane_api
