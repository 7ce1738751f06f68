/*
 * Checks file streams against real files in a temporary folder: what each mode does to a file, how
 * reads and writes share one position, and how changes of the length move it. What was written is
 * compared by reading the file past the stream, after a `Close` or `Flush`, because the bytes need
 * not be there earlier. Failures are told apart by their results: 0 or a negative number from a
 * call, an exception from the constructor.
 */
#include "orvane/core/file_stream.h"

#include <gtest/gtest.h>

#include <string>

#include "orvane/core/exception.h"
#include "orvane/core/testing/temporary_folder.h"

namespace orvane_api {
namespace {

constexpr int kChangeMode = kReadMode | kWriteMode;

// Gives the next bytes, at most 100, which is enough for the short texts here.
std::string ReadAll(Stream& stream) {
  char buffer[100];
  int const read = stream.Read(buffer, sizeof buffer, 1, 0);
  return {buffer, buffer + read};
}

// Each case writes "XY" to a file that held "old text" or didn't exist. Changing overwrites from
// the start and keeps the rest, which gives "XYd text"; appending gives "old textXY"; writing
// alone truncates first, which leaves "XY".
TEST(FileStream, OpensAsItsModeSays) {
  struct Case {
    int mode;
    bool exists;
    char const* expected;  // what the file holds after "XY" was written; null when it doesn't open
  } const cases[] = {
      {kReadMode, true, "old text"},
      {kReadMode, false, nullptr},
      {kWriteMode, true, "XY"},
      {kWriteMode, false, "XY"},
      {kAppendMode, true, "old textXY"},
      {kAppendMode | kReadMode, false, "XY"},
      {kChangeMode, true, "XYd text"},
      {kChangeMode, false, nullptr},
      {kChangeMode | kCreateMode, true, "XY"},
      {kChangeMode | kCreateMode, false, "XY"},
      {0x30000 | kWriteMode, true, "XY"},
      {0, true, nullptr},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(testing::Message() << "mode " << c.mode << ", exists " << c.exists);
    TemporaryFolder folder;
    if (c.exists) folder.Write("file", "old text");
    FileStream stream;
    // Ends the test on a mismatch, since the steps below need a stream in the expected state.
    ASSERT_EQ(c.expected != nullptr, stream.Open((folder / "file").c_str(), c.mode));
    if (!c.expected) continue;
    EXPECT_EQ(c.mode != kReadMode, stream.Write("XY", 2, 1, 0));
    EXPECT_EQ(1, stream.Close());
    EXPECT_EQ(c.expected, folder.Read("file"));
  }
}

TEST(FileStream, ThrowsWhenItsFileDoesNotOpen) {
  TemporaryFolder folder;
  // A missing file, a folder and an empty path.
  for (std::string const& path : {folder / "missing", folder / ".", std::string()}) {
    try {
      FileStream stream(path.c_str(), kReadMode);
      ADD_FAILURE() << path;
    } catch (Exception const& exception) {
      EXPECT_EQ(17, exception.GetCode());
      EXPECT_TRUE(exception.GetMessage().IsEmpty());
    }
  }
}

// A read at the end gives 0, and one that fails gives a negative number.
TEST(FileStream, TellsWhatCannotBeReadFromTheEnd) {
  char byte;
  EXPECT_EQ(FileStream("/dev/null", kReadMode).Read(&byte, 1, 1, 0), 0);
  EXPECT_LT(FileStream("/proc/self/mem", kReadMode).Read(&byte, 1, 1, 0),
            0);  // nothing lies at the address 0
}

TEST(FileStream, FindsNamesInEveryScript) {
  TemporaryFolder folder;
  // The same name is given twice: here as UTF-8 bytes, and to the stream as UTF-16, where U+1F527
  // takes two units.
  folder.Write("\xC3\xA9 \xF0\x9F\x94\xA7", "tool");
  FileStream stream(String((folder / "").c_str()) + String(u"\u00E9 \U0001F527"), kReadMode);
  EXPECT_EQ("tool", ReadAll(stream));
}

TEST(FileStream, ReadsAndWritesInTurn) {
  TemporaryFolder folder;
  FileStream stream(folder.Write("file", "abcdef").c_str(), kChangeMode);
  char byte;
  EXPECT_EQ(1, stream.Peek(&byte));
  EXPECT_EQ('a', byte);
  EXPECT_EQ(1, stream.Read(&byte, 1, 1, 0));
  // The one byte read before puts the position at 1, so "XY" replaces "bc" and the next read goes
  // on with "def".
  EXPECT_EQ(1, stream.Write("XY", 2, 1, 0));
  EXPECT_EQ("def", ReadAll(stream));
  EXPECT_EQ(0, stream.Peek(&byte));
  EXPECT_EQ(1, stream.Flush());
  EXPECT_EQ("aXYdef", folder.Read("file"));
}

TEST(FileStream, ChangesItsLength) {
  TemporaryFolder folder;
  FileStream stream(folder.Write("file", "abcdef").c_str(), kChangeMode);
  unsigned long position;
  // Position 1 lies within the new length 3 and stays. Growing to 5 moves it to 5, and the two
  // added bytes are zeros.
  stream.Seek(1);
  EXPECT_EQ(1, stream.SetLength(3));
  EXPECT_EQ(1, stream.Tell(position));
  EXPECT_EQ(1u, position);
  EXPECT_EQ("bc", ReadAll(stream));
  EXPECT_EQ(1, stream.SetLength(5));
  EXPECT_EQ(1, stream.Tell(position));
  EXPECT_EQ(5u, position);
  EXPECT_EQ(1, stream.Close());
  EXPECT_EQ(std::string("abc\0\0", 5), folder.Read("file"));
}

TEST(FileStream, GrowsToTheLengthAskedForWhileAppending) {
  TemporaryFolder folder;
  FileStream stream(folder.Write("file", "abc").c_str(), kAppendMode);
  EXPECT_EQ(1, stream.SetLength(5));
  // Lands behind the two zeros that `SetLength` added, not behind the old text.
  EXPECT_EQ(1, stream.Write("d", 1, 1, 0));
  EXPECT_EQ(1, stream.Close());
  EXPECT_EQ(std::string("abc\0\0d", 6), folder.Read("file"));
}

TEST(FileStream, TellsPositionsBeyondFourGigabytesInTheWideFormOnly) {
  TemporaryFolder folder;
  FileStream stream((folder / "sparse").c_str(), kWriteMode);
  // The last position that fits in 32 bits, and the first that doesn't.
  for (unsigned long long const position : {0xFFFFFFFFull, 0x100000000ull}) {
    // Starts as 1 so that the 0 set by a failing call can be seen.
    unsigned long narrow = 1;
    unsigned long long wide;
    bool const fits = position <= 0xFFFFFFFF;
    EXPECT_EQ(1, stream.SetLength64(position));
    EXPECT_EQ(fits, stream.GetLength(narrow));
    EXPECT_EQ(fits ? position : 0, narrow);
    EXPECT_EQ(fits, stream.Tell(narrow));
    EXPECT_EQ(fits ? position : 0, narrow);
    EXPECT_EQ(1, stream.Tell64(wide));
    EXPECT_EQ(position, wide);
  }
}

TEST(FileStream, OpensAgainOnlyAfterItIsClosed) {
  TemporaryFolder folder;
  String const first = folder.Write("first", "1").c_str(), second = folder.Write("second", "2").c_str();
  FileStream stream;
  // Closing a stream that was never opened succeeds, whereas the second of two closes below fails.
  EXPECT_EQ(1, stream.Close());
  EXPECT_EQ(1, stream.Open(first, kReadMode));
  // The refused call must leave the first file open and readable, as the next line checks.
  EXPECT_EQ(0, stream.Open(second, kReadMode));
  EXPECT_EQ("1", ReadAll(stream));
  EXPECT_EQ(1, stream.Close());
  EXPECT_EQ(0, stream.Close());
  EXPECT_EQ(1, stream.Open(second, kReadMode));
  EXPECT_EQ("2", ReadAll(stream));
}

}  // namespace
}  // namespace orvane_api
