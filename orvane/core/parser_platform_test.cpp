/*
 * Checks the conversion of bytes to UTF-16, and a full stop, start, parse and stop of the parser
 * on counted memory.
 */
#include "orvane/core/parser_platform.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/parsers/SAXParser.hpp>
#include <xercesc/util/PlatformUtils.hpp>

#include "orvane/core/allocator.h"

namespace orvane_parser {
namespace {

using orvane_api::Allocator;

std::u16string Transcode(std::string const& bytes) {
  // Filled with something other than 0, so the terminator that ends the returned text must come
  // from the call.
  std::vector<char16_t> units(bytes.size() + 1, u'?');
  EXPECT_EQ(TranscodeToUTF16(bytes.data(), bytes.size(), units.data()), 1);
  return units.data();
}

TEST(ParserPlatform, ReadsEightBitTextAsUtf8OrWidensIt) {
  EXPECT_EQ(Transcode(""), u"");
  EXPECT_EQ(Transcode("\xC3\xA9"), u"\u00E9");
  // The lone E9 starts a sequence that never ends, so the text isn't UTF-8 and each byte becomes a
  // unit.
  EXPECT_EQ(Transcode("a\xE9"), u"a\u00E9");
}

TEST(ParserPlatform, RunsAgainAfterItsEndWithMemoryOfTheLibrary) {
  struct : orvane_api::AllocatorBase, orvane_api::DeAllocatorBase {
    void* allocate(std::size_t size) override { return ++blocks, std::malloc(size); }
    void deallocate(void* block) override { blocks -= block != nullptr, std::free(block); }
    std::atomic<int> blocks = 0;
  } handlers;
  // The parser has to be stopped before the handlers change, or blocks from the old ones would be
  // freed by the new. Stopping it when it doesn't run also returns 1.
  ASSERT_EQ(TerminatePlatform(), 1);
  Allocator::RegisterHandlers(&handlers, &handlers);

  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) threads.emplace_back([] { EXPECT_EQ(InitialisePlatform(), 1); });
  for (std::thread& thread : threads) thread.join();
  {
    // The inner scope destroys the parser and its source before the platform stops, as
    // TerminatePlatform demands.
    std::string text = "<a><b/></a>";
    xercesc::MemBufInputSource source(reinterpret_cast<XMLByte const*>(text.data()), text.size(), "text");
    xercesc::SAXParser parser;
    EXPECT_NO_THROW(parser.parse(source));
    EXPECT_GT(handlers.blocks, 0);
  }
  EXPECT_EQ(TerminatePlatform(), 1);
  // Every block must be back by now, since the handlers live on this stack frame.
  EXPECT_EQ(handlers.blocks, 0);
  Allocator::RegisterHandlers(nullptr, nullptr);
}

}  // namespace
}  // namespace orvane_parser
