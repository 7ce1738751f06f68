/*
 * Exercises the storage on streams in memory and on files, from adding, reading and deleting
 * members to full disks, damaged bytes and exchange with other programs. The helpers `Get` and
 * `Add` fold a result's code and message into a string, so one comparison covers both success and
 * failure. `MakeBytes` repeats its output for the same size and seed, which lets tests rebuild the
 * expected contents instead of keeping them. The last two tests run the command line tool gsf, and
 * the last one also Python with olefile; both must be installed.
 */
#include "orvane/core/storage.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/core/file_stream.h"
#include "orvane/core/internal/storage/member_streams.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/testing/temporary_folder.h"

namespace orvane_api {
namespace {

using ::testing::ElementsAre;

std::string ReadAll(Stream& stream) {
  std::string bytes;
  char piece[1000];
  // Ends at 0 as well as at -1, so a read error looks like the end of the data.
  for (int read; (read = stream.Read(piece, sizeof piece, 1, 0)) > 0;) bytes.append(piece, read);
  return bytes;
}

// Returns the member's contents, or code and message such as "770 " when there is no stream. The
// blank stays even if the message is empty.
std::string Get(Storage& storage, char const* name) {
  Stream* stream = nullptr;
  Result const result = storage.GetStream(name, stream);
  std::unique_ptr<Stream> const owned(stream);
  if (!stream) return std::to_string(result.GetCode()) + " " + ToUtf8(result.GetMessage().View());
  return ReadAll(*stream);
}

// Returns an empty string on success, otherwise code and message in the form that `Get` uses. The
// cast is needed because `MemoryStream` takes a mutable buffer, though it serves only as a source
// here.
std::string Add(Storage& storage, String const& name, std::string const& bytes) {
  MemoryStream contents(const_cast<char*>(bytes.data()), static_cast<int>(bytes.size()),
                        static_cast<int>(bytes.size()));
  Result const result = storage.AddStream(name, &contents);
  return result.Ok() ? "" : std::to_string(result.GetCode()) + " " + ToUtf8(result.GetMessage().View());
}

std::vector<std::string> GetNames(Storage& storage) {
  Array<String> names;
  EXPECT_TRUE(storage.GetStreamNames(names).Ok());
  std::vector<std::string> all;
  for (String const& name : names) all.push_back(ToUtf8(name.View()));
  return all;
}

/// Bytes that hardly deflate.
std::string MakeBytes(std::size_t size, unsigned seed = 1) {
  // Seeds 0 and 1 give the same bytes, because this generator replaces a seed of 0 with 1.
  std::minstd_rand random(seed);
  std::string bytes(size, 0);
  for (char& byte : bytes) byte = static_cast<char>(random() >> 8);
  return bytes;
}

TEST(StorageTest, KeepsMembersOfAllSizes) {
  MemoryStream file;
  std::vector<std::size_t> const sizes = {0, 1, 63, 64, 1024, 1025, 4000, 4096, 5000, 70'000, 9'000'000};
  Storage written(&file);
  for (std::size_t const size : sizes)
    EXPECT_EQ(Add(written, std::to_string(size).c_str(), MakeBytes(size)), "");
  EXPECT_EQ(Get(written, "1025"), MakeBytes(1025));  // before it is closed, too
  EXPECT_TRUE(written.Close().Ok());

  Storage read(&file);
  for (std::size_t const size : sizes)
    EXPECT_EQ(Get(read, std::to_string(size).c_str()), MakeBytes(size)) << size;
}

TEST(StorageTest, UsesTheRoomOfWhatIsDeleted) {
  MemoryStream file;
  unsigned long before = 0, after = 0;
  // Each round opens the same file, checks what the previous round wrote, and replaces both
  // members with others of the same size.
  for (int round = 0; round < 20; ++round) {
    Storage storage(&file);
    if (round > 0) {
      EXPECT_EQ(Get(storage, "small"), MakeBytes(300, round - 1));
      EXPECT_EQ(Get(storage, "large"), MakeBytes(100'000, round - 1));
      EXPECT_TRUE(storage.DeleteStream("small").Ok());
      EXPECT_TRUE(storage.DeleteStream("large").Ok());
    }
    EXPECT_EQ(Add(storage, "small", MakeBytes(300, round)), "");
    EXPECT_EQ(Add(storage, "large", MakeBytes(100'000, round)), "");
    EXPECT_TRUE(storage.Close().Ok());
    file.GetLength(round == 0 ? before : after);
  }
  // The bytes hardly deflate, so the first round takes over 100,000 bytes. If deleted room weren't
  // used again, 20 rounds would need about 20 times that; a tenth more is allowed.
  EXPECT_LE(after, before + before / 10);
}

TEST(StorageTest, TakesNamesThatDifferInCaseForOne) {
  MemoryStream file;
  Storage storage(&file);
  EXPECT_EQ(Add(storage, "a/Part", "1"), "");
  EXPECT_EQ(Add(storage, "A/PART", "2"), "256 A stream with the given name already exists in the storage");
  EXPECT_EQ(Get(storage, "A/part"), "1");
  EXPECT_EQ(Add(storage, "b", "2"), "");
  // "b" comes first although it was added last, because compound files order siblings by length
  // before they compare letters.
  EXPECT_THAT(GetNames(storage), ElementsAre("b", "a/Part"));
}

TEST(StorageTest, RefusesWhatIsNoName) {
  MemoryStream file;
  Storage storage(&file);
  // One name at the limit of 31 characters and one just beyond it.
  std::string const long31(31, 'x'), long32(32, 'x');
  EXPECT_EQ(Add(storage, long31.c_str(), "1"), "");
  EXPECT_EQ(Add(storage, long32.c_str(), "1"), "261 Stream name must be 31 characters or less: " + long32);
  for (char const* name : {"", "a\\b", "a:b", "!"})
    EXPECT_EQ(Add(storage, name, "1"), "261 The given name 'strName' is invalid") << name;
  // No member has the whole name and there is no storage "a", so both ways of looking it up fail.
  EXPECT_EQ(Get(storage, "a/none"), "2 Unable to find 'a/none' stream in storage");
  EXPECT_EQ(storage.DeleteStream("none").GetCode(), 261);
}

TEST(StorageTest, LeavesNothingOfAMemberThatIsNotClosed) {
  MemoryStream file;
  Storage storage(&file);
  Result result;
  {
    std::unique_ptr<Stream> const dropped = AddMember(storage, "dropped", result);
    std::unique_ptr<Stream> const kept = AddMember(storage, "kept", result);
    // The writes alternate, so the data of both members grows side by side, 500,000 bytes each.
    // Giving up one must not touch the other.
    for (int i = 0; i < 100; ++i) {
      std::string const bytes = MakeBytes(5000, i);
      EXPECT_TRUE(dropped->Write(bytes.data(), 5000, 1, 0));
      EXPECT_TRUE(kept->Write(bytes.data(), 5000, 1, 0));
    }
    // Only this call makes "kept" a member; `dropped` goes out of scope without it.
    EXPECT_TRUE(kept->Close());
  }
  EXPECT_TRUE(result.Ok());
  EXPECT_THAT(GetNames(storage), ElementsAre("kept"));
  // The name is free again, since the dropped member never took it.
  EXPECT_EQ(Add(storage, "dropped", "now"), "");
  EXPECT_TRUE(storage.Close().Ok());
  Storage read(&file);
  std::string expected;
  for (int i = 0; i < 100; ++i) expected += MakeBytes(5000, i);
  EXPECT_EQ(Get(read, "kept"), expected);
  EXPECT_EQ(Get(read, "dropped"), "now");
}

TEST(StorageTest, SharesTheContainerAmongCopies) {
  MemoryStream file;
  Storage storage(&file);
  {
    Storage copy = storage;
    EXPECT_EQ(Add(copy, "a", "1"), "");
  }
  EXPECT_EQ(Get(storage, "a"), "1");
  Storage other = storage;
  Stream* stream = nullptr;
  EXPECT_TRUE(storage.GetStream("a", stream).Ok());
  // Opening again is refused, and the container stays open for the calls below.
  EXPECT_EQ(storage.Open(&file).GetCode(), 768);
  EXPECT_TRUE(other.Close().Ok());
  // The member's stream outlives the closing, as `file` still exists.
  EXPECT_EQ(ReadAll(*stream), "1");
  delete stream;
  EXPECT_EQ(storage.Close().GetMessage(), "The storage has already been closed");
  EXPECT_EQ(Add(storage, "b", "2"), "770 ");
  EXPECT_EQ(Get(storage, "a"), "770 ");
}

TEST(StorageTest, OpensOnlyWhatItCan) {
  TemporaryFolder const folder;
  std::string const empty = folder.Write("empty", ""), text = folder.Write("text", std::string(2000, 'x'));
  auto const open = [](Stream* stream) {
    Storage storage;
    Result const result = storage.Open(stream);
    return std::to_string(result.GetCode()) + " " + ToUtf8(result.GetMessage().View());
  };
  FileStream readEmpty(empty.c_str(), kReadMode), readText(text.c_str(), kReadMode);
  EXPECT_EQ(open(nullptr), "769 Unable to read from input string");
  EXPECT_EQ(open(&readEmpty), "769 Attempted to create storage on stream without write-access");
  // The text has a length and read access, so it passes the checks on the stream and fails only
  // when it is parsed as a container.
  EXPECT_EQ(open(&readText), "769 The given stream is not a valid storage object");
  EXPECT_THROW(Storage storage(&readText), Exception);
}

/// A stream that can't grow beyond `room` bytes.
class FullStream : public MemoryStream {
 public:
  explicit FullStream(unsigned long room) : room_(room) {}

 protected:
  // Refuses a write as a whole if it would pass the limit, and leaves the contents as they are.
  int WriteBytes(void const* buffer, int n) override {
    unsigned long position = 0;
    Tell(position);
    return position + n <= room_ && MemoryStream::WriteBytes(buffer, n);
  }

 private:
  unsigned long room_;
};

TEST(StorageTest, ReportsAFullDisk) {
  FullStream file(200'000);
  Storage storage(&file);
  EXPECT_EQ(Add(storage, "a", MakeBytes(150'000)), "");
  // Two members of 150,000 bytes that hardly deflate can't fit into 200,000. The second fails with
  // code 2 while the first stays, and closing must still succeed afterwards.
  EXPECT_EQ(Add(storage, "b", MakeBytes(150'000)), "2 ");
  EXPECT_THAT(GetNames(storage), ElementsAre("a"));
  EXPECT_TRUE(storage.Close().Ok());

  FullStream small(512);
  Storage other(&small);
  // Here there isn't even room for one byte of data, and the commit fails too, which gives code
  // 258.
  EXPECT_EQ(Add(other, "a", "1"), "2 ");
  Result const result = other.Close();
  EXPECT_EQ(result.GetCode(), 258);
  EXPECT_EQ(result.GetMessage(), "Failure writing out to stream");
}

TEST(StorageTest, RefusesDamagedMembersAndContainers) {
  MemoryStream file;
  {
    Storage storage(&file);
    for (int i = 0; i < 30; ++i)
      EXPECT_EQ(Add(storage, std::to_string(i).c_str(), MakeBytes(i * 500, i)), "");
  }
  unsigned long length = 0;
  file.GetLength(length);
  std::string const whole(static_cast<char const*>(file.GetBuffer()), length);
  std::minstd_rand random(7);
  // Changes up to three bytes per round: in odd rounds within the first 512, where a compound file
  // has its header, in even rounds anywhere. A round may end with a refusal, but what could be
  // read before a change to the container must read the same after it.
  for (int round = 0; round < 3000; ++round) {
    std::string bytes = whole;
    for (int change = 0; change < 3; ++change)
      bytes[random() % (round % 2 ? 512 : length)] = static_cast<char>(random());
    MemoryStream damaged(bytes.data(), static_cast<int>(length), static_cast<int>(length));
    Storage storage;
    if (!storage.Open(&damaged).Ok()) continue;
    // Frees room in the damaged container, which the new member below may then take. Whether the
    // deletion succeeds doesn't matter.
    storage.DeleteStream("7");
    std::map<std::string, std::string> readable;
    for (int i = 0; i < 30; ++i) {
      std::string const name = std::to_string(i);
      Stream* stream = nullptr;
      if (storage.GetStream(name.c_str(), stream).Ok()) readable[name] = ReadAll(*stream);
      delete stream;
    }
    // A damaged container may refuse to be changed; then there is nothing left to compare.
    if (Add(storage, "new", MakeBytes(5000)) != "" || !storage.Close().Ok()) continue;
    readable["new"] = MakeBytes(5000);
    Storage changed(&damaged);
    for (auto const& [name, contents] : readable)
      ASSERT_EQ(Get(changed, name.c_str()), contents) << round << " " << name;
  }
}

// --- Containers of other programs ---

std::string Execute(std::string const& command) {
  // `pclose` serves as the deleter, so the pipe is closed on every way out. The command goes
  // through the shell, and the callers put paths into it without quotes, so these must not contain
  // blanks.
  std::unique_ptr<FILE, int (*)(FILE*)> const pipe(popen(command.c_str(), "r"), pclose);
  std::string output;
  char piece[1000];
  while (std::size_t const read = std::fread(piece, 1, sizeof piece, pipe.get())) output.append(piece, read);
  return output;
}

TEST(StorageTest, ReadsWhatOthersWrite) {
  TemporaryFolder const folder;
  std::string const path = folder.Write("theirs", "").c_str();
  std::string const text(5000, 'x');
  folder.Write("raw", text);
  // The tool makes a storage of each folder.
  Execute("cd " + path.substr(0, path.rfind('/')) +
          " && mkdir -p x/y && cp raw x/y/z && gsf createole theirs raw x >&2 2>/dev/null");
  FileStream file(path.c_str(), kReadMode);
  Storage storage(&file);
  // The nested z appears under its full path, after the stream in the root.
  EXPECT_THAT(GetNames(storage), ElementsAre("raw", "x/y/z"));
  EXPECT_EQ(Get(storage, "raw"), text);
  EXPECT_EQ(Get(storage, "x/y/z"), text);
}

TEST(StorageTest, WritesWhatOthersRead) {
  TemporaryFolder const folder;
  std::string const path = folder.Write("ours", "").c_str();
  {
    FileStream file(path.c_str(), kReadMode | kWriteMode);
    Storage storage(&file);
    for (int i = 0; i < 200; ++i)
      EXPECT_EQ(Add(storage, ("member " + std::to_string(i)).c_str(), MakeBytes(i * 1000)), "");
    EXPECT_TRUE(storage.Close().Ok());
  }
  std::string const list = Execute("gsf list " + path);
  EXPECT_EQ(std::ranges::count(list, '\n'), 202)
      << list.substr(0, 1000);  // with a line for the file and its root
  std::string const member = Execute("gsf cat " + path + " 'member 150'");
  // The bytes don't deflate, so zlib stores them in blocks of up to 16383 bytes with 5 extra bytes
  // each, plus 6 for its header and checksum. 150,000 / 16383 + 1 gives 10 blocks, hence 150,065
  // bytes in all.
  EXPECT_EQ(member.size(), 150'000 + 9 + 6 + 5 * (150'000 / 16383 + 1));
  // With `raise_defects`, olefile fails for every defect that it knows.
  EXPECT_EQ(Execute("/usr/bin/python3 -c 'import olefile, sys; f = olefile.OleFileIO(sys.argv[1], "
                    "raise_defects=olefile.DEFECT_UNSURE); "
                    "print(len(f.listdir()), all(f.openstream(m).read()[0] == 128 for m in f.listdir()))' " +
                    path),
            "200 True\n");
}

}  // namespace
}  // namespace orvane_api
