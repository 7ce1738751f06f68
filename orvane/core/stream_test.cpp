/*
 * Tests what `Stream` adds to the functions that a derived stream supplies: compressed blocks,
 * byte order, size checks and the register of living streams. One helper writes data as a block
 * into a `MemoryStream` and returns its raw bytes, the other reads such bytes back through a new
 * stream, so a test can alter the block in between. The expected bytes fix the layout: a marker,
 * then either raw data or a four-byte length and deflated data.
 */
#include "orvane/core/stream.h"

#include <gtest/gtest.h>

#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "orvane/core/internal/living_streams.h"
#include "orvane/core/memory_stream.h"

namespace orvane_api {
namespace {

std::string WriteBlock(std::string const& data) {
  MemoryStream stream;
  EXPECT_EQ(1, stream.Write(data.data(), data.size(), 1, 1));
  unsigned long length;
  stream.GetLength(length);
  return {static_cast<char const*>(stream.GetBuffer()), length};
}

// Returns the result of `Read`. The buffer has room for exactly `n` bytes.
int ReadBlock(std::string block, int n, std::string* data = nullptr, int swap = 0) {
  MemoryStream stream(block.data(), block.size(), block.size());
  stream.GetImplementation()->SetSwap(swap);
  auto const buffer = std::make_unique<char[]>(n);
  int const read = stream.Read(buffer.get(), n, 1, 1);
  if (data) data->assign(buffer.get(), n);
  return read;
}

std::string Repetitive(int n) {
  std::string text;
  while (static_cast<int>(text.size()) < n) text += "<Child id=\"" + std::to_string(text.size()) + "\"/>";
  return text.substr(0, n);
}

TEST(Stream, DeflatesBlocksWhereThatSavesRoom) {
  // The length is passed because the text starts with a 0 byte, the marker of a raw block: 1 + 10
  // bytes.
  EXPECT_EQ(std::string("\0short text", 11), WriteBlock("short text"));
  EXPECT_EQ(std::string("\0short texts", 12), WriteBlock("short texts"));

  std::string const block = WriteBlock(std::string(1000, '\0'));
  EXPECT_LT(block.size(), 50u);
  EXPECT_EQ(1, block[0]);
  // Five bytes precede the deflated data. The length is below 50, so its lowest byte holds all of
  // it, and that byte comes first on a little-endian machine.
  EXPECT_EQ(block.size() - 5, static_cast<unsigned char>(block[1]));
}

TEST(Stream, ReadsBackTheBlocksItWrote) {
  for (int const n : {0, 1, 10, 11, 1000, 300000}) {
    std::string const written = Repetitive(n);
    std::string read;
    EXPECT_EQ(n, ReadBlock(WriteBlock(written), n, &read));
    EXPECT_EQ(written, read);
  }
}

TEST(Stream, ReadsBlocksOfTheOtherByteOrder) {
  std::string block = WriteBlock(std::string(1000, 'x'));
  // Bytes 1 to 4 hold the length, so the two swaps reverse it and leave the marker and the data
  // alone.
  std::swap(block[1], block[4]);
  std::swap(block[2], block[3]);
  EXPECT_EQ(1000, ReadBlock(block, 1000, nullptr, 1));
  EXPECT_EQ(0, ReadBlock(block, 1000));
}

TEST(Stream, RefusesDamagedBlocks) {
  std::string const block = WriteBlock(Repetitive(1000));
  EXPECT_EQ(0, ReadBlock(block, 999)) << "more data than asked for";
  EXPECT_EQ(0, ReadBlock(block, 1001)) << "less data than asked for";
  EXPECT_EQ(0, ReadBlock(block.substr(0, block.size() - 1), 1000)) << "cut off";
  EXPECT_EQ(0, ReadBlock("", 1000));
  EXPECT_EQ(0, ReadBlock(std::string("\1\xFF\xFF\xFF\xFF", 5) + block.substr(5), 1000))
      << "a length that lies";
  std::string flipped = block;
  flipped[block.size() / 2] ^= 0x10;
  EXPECT_EQ(0, ReadBlock(flipped, 1000));
}

TEST(Stream, TakesUnknownMarkersForRawBlocks) {
  std::string read;
  EXPECT_EQ(3, ReadBlock("\7raw", 3, &read));
  EXPECT_EQ("raw", read);
}

TEST(Stream, RefusesSizesThatNoBufferHas) {
  MemoryStream stream;
  char byte = 0;
  // The product is 2 to the power of 32, which would wrap to 0 in 32 bits and pass for an empty
  // request.
  EXPECT_EQ(0, stream.Write(&byte, 1 << 16, 1 << 16, 0));
  EXPECT_EQ(0, stream.Read(&byte, 1 << 16, 1 << 16, 0));
}

TEST(Stream, SwapsTheItemsThatItRead) {
  MemoryStream stream;
  stream.Write("abcdef", 6, 1, 0);
  stream.Rewind();
  // Set after the writing, so that the reversal happens in `Read`. It works per item of 3 bytes:
  // "abc" becomes "cba".
  stream.GetImplementation()->SetSwap(1);
  char items[] = "------";
  EXPECT_EQ(6, stream.Read(items, 2, 3, 0));
  EXPECT_STREQ("cbafed", items);
}

// Overrides only the functions that a caller's own stream must have.
class Zeros : public Stream {
 protected:
  int ReadBytes(void* buffer, int n) override {
    std::fill_n(static_cast<char*>(buffer), n, 0);
    return n;
  }
  int WriteBytes(void const*, int) override { return 0; }
  int PeekByte(char*) override { return 0; }
};

TEST(Stream, WorksOnCallersStreams) {
  Zeros stream;
  char data[] = "abc";
  // The 64-bit forms do not make an implementation, so this has to come before calls that do, such
  // as `SetName`.
  EXPECT_EQ(0, stream.Seek64(0));
  // The marker is read as 0 too, so the three bytes after it count as raw data.
  EXPECT_EQ(3, stream.Read(data, 3, 1, 1));
  EXPECT_EQ(std::string(3, '\0'), std::string(data, 3));
  stream.SetName("zeros");
  EXPECT_TRUE(stream.GetName() == "zeros");
  EXPECT_EQ(1u, stream.GetMode());
}

TEST(Stream, IsKnownWhileItLives) {
  auto stream = std::make_unique<Zeros>();
  void const* const address = stream.get();
  EXPECT_TRUE(LivingStreams::Contains(address));
  EXPECT_FALSE(LivingStreams::Contains(static_cast<char const*>(address) + 1));
  stream.reset();
  EXPECT_FALSE(LivingStreams::Contains(address));
}

}  // namespace
}  // namespace orvane_api
