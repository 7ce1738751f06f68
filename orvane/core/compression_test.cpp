/*
 * Compresses a short text and reads it back in all four combinations of raw and wrapped form.
 * `Process` serves both directions, since the two zlib steps have the same signature.
 */
#include "orvane/core/compression.h"

#include <gtest/gtest.h>

#include <string>

namespace orvane_api {
namespace {

// Handles all data in one step, so the output must fit into 1000 bytes. It needs a newly
// initialised stream, because `total_out` counts from the start of the stream.
std::string Process(int (*step)(z_stream*, int), z_stream& zlib, std::string const& data, int& result) {
  std::string out(1000, '\0');
  zlib.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
  zlib.avail_in = data.size();
  zlib.next_out = reinterpret_cast<Bytef*>(out.data());
  zlib.avail_out = out.size();
  result = step(&zlib, Z_FINISH);
  return out.substr(0, zlib.total_out);
}

TEST(Compression, ReadsOnlyTheFormThatWasWritten) {
  std::string const text = "text text text text";
  for (int const writtenRaw : {0, 1}) {
    for (int const readRaw : {0, 1}) {
      z_stream deflating = {}, inflating = {};
      int result;
      ASSERT_EQ(Z_OK, zsys_deflateInit(&deflating, 9, writtenRaw));
      std::string const deflated = Process(zsys_deflate, deflating, text, result);
      EXPECT_EQ(Z_STREAM_END, result);
      EXPECT_EQ(Z_OK, zsys_deflateEnd(&deflating));

      ASSERT_EQ(Z_OK, zsys_inflateInit(&inflating, readRaw));
      std::string const inflated = Process(zsys_inflate, inflating, deflated, result);
      // Demands success where the forms match and failure where they differ.
      EXPECT_EQ(writtenRaw == readRaw, result == Z_STREAM_END && inflated == text);
      EXPECT_EQ(Z_OK, zsys_inflateEnd(&inflating));
    }
  }
}

}  // namespace
}  // namespace orvane_api
