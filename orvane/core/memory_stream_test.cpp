/*
 * Exercises a memory stream through its changes of block, length and position, and through writes
 * whose source is the stream's own buffer. Most results are read back with Contents, which takes
 * the bytes straight from the buffer. Position carries over between steps: a write without a seek
 * before it goes on where the last one ended.
 */
#include "orvane/core/memory_stream.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

namespace orvane_api {
namespace {

// Takes the length from the stream and not from a terminator, so zero bytes within the data count
// in a comparison.
std::string Contents(MemoryStream const& stream) {
  unsigned long length;
  stream.GetLength(length);
  return {static_cast<char const*>(stream.GetBuffer()), length};
}

TEST(MemoryStream, GoesOnInABlockOfItsOwnWhenTheCallersIsFull) {
  char block[8] = {'a', 'b'};
  MemoryStream stream(block, 2, sizeof block);
  EXPECT_EQ(1, stream.Seek(2));
  // Two bytes and these six fill the eight exactly, so the stream must still use the caller's
  // block; the next two no longer fit.
  EXPECT_EQ(1, stream.Write("cdefgh", 6, 1, 0));
  EXPECT_EQ(block, stream.GetBuffer());
  EXPECT_EQ(1, stream.Write("ij", 2, 1, 0));
  EXPECT_EQ("abcdefghij", Contents(stream));
  EXPECT_EQ("abcdefgh", std::string(block, sizeof block));
}

TEST(MemoryStream, ReadsCallersDataWithoutRoomToWrite) {
  char data[] = "abcdef";
  MemoryStream stream(data, 6, 0);
  EXPECT_EQ(1, stream.Write("X", 1, 1, 0));
  EXPECT_STREQ("abcdef", data);
  EXPECT_EQ("Xbcdef", Contents(stream));
}

TEST(MemoryStream, WritesItsOwnData) {
  MemoryStream stream;
  stream.Write("abcdefgh", 8, 1, 0);
  // Source and target overlap by one byte, so a plain forward copy would smear the first letter.
  // The rounds give "aabcdefg", "aaabcdef" and "aaaabcde".
  for (int i = 0; i < 3; ++i) {
    stream.Seek(1);
    EXPECT_EQ(1, stream.Write(stream.GetBuffer(), 7, 1, 0));
  }
  EXPECT_EQ("aaaabcde", Contents(stream));
}

TEST(MemoryStream, MovesOnlyWithinItsData) {
  MemoryStream stream;
  stream.Write("abcd", 4, 1, 0);
  EXPECT_EQ(1, stream.Seek(4));
  EXPECT_EQ(0, stream.Seek(5));
  char byte;
  EXPECT_EQ(0, stream.Peek(&byte));
  EXPECT_EQ(0, stream.Read(&byte, 1, 1, 0));

  EXPECT_EQ(1, stream.SetLength(2));
  unsigned long position;
  EXPECT_EQ(1, stream.Tell(position));
  // The position was 4, and cutting the data to 2 bytes pulls it back to the new end.
  EXPECT_EQ(2u, position);
  EXPECT_EQ(0, stream.SetLength64(1));
}

TEST(MemoryStream, GrowsWithZeros) {
  MemoryStream stream;
  stream.Write("ab", 2, 1, 0);
  EXPECT_EQ(1, stream.SetLength(1000));
  EXPECT_EQ("ab" + std::string(998, '\0'), Contents(stream));
}

TEST(MemoryStream, MovesItsDataFewTimesWhileItGrows) {
  MemoryStream stream;
  void const* block = nullptr;
  int moves = 0;
  for (int length = 1; length <= 10'000; ++length) {
    ASSERT_EQ(1, stream.SetLength(length));
    moves += stream.GetBuffer() != block;
    block = stream.GetBuffer();
  }
  EXPECT_LE(moves, 20);
}

TEST(MemoryStream, WritesItsOwnDataAgain) {
  MemoryStream stream;
  std::string expected(1000, 'x');
  stream.Write(expected.data(), 1000, 1, 0);
  // Each round appends the whole data to itself, from 1000 to 16000 bytes, so the source lies in
  // the block that growing may replace.
  for (int i = 0; i < 4; ++i, expected += expected) {
    EXPECT_EQ(1, stream.Write(stream.GetBuffer(), expected.size(), 1, 0));
  }
  EXPECT_EQ(expected, Contents(stream));
}

TEST(MemoryStream, KeepsItsDataWhenItCannotGrow) {
  MemoryStream stream;
  stream.Write("ab", 2, 1, 0);
  EXPECT_EQ(0, stream.SetLength(~0ul));
  EXPECT_EQ("ab", Contents(stream));
}

TEST(MemoryStream, HandsOutClearedRoomToDerivedStreams) {
  struct Direct : MemoryStream {
    using MemoryStream::GrowFile;
  } stream;
  ASSERT_EQ(1, stream.GrowFile(100));
  EXPECT_EQ(0, stream.GrowFile(100));
  std::memcpy(stream.GetBuffer(), "direct", 6);
  // GrowFile makes room but adds no data. SetLength then counts the six copied bytes and two
  // cleared ones as data.
  EXPECT_EQ(1, stream.SetLength(8));
  EXPECT_EQ(std::string("direct\0\0", 8), Contents(stream));
}

}  // namespace
}  // namespace orvane_api
