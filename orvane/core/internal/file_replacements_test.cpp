#include "orvane/core/internal/file_replacements.h"

#include <gtest/gtest.h>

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

}  // namespace
}  // namespace orvane_api
