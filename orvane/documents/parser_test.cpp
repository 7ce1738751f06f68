/*
 * Checks through `Process` that the base class and the built-in parser refuse an operation that
 * they don't know, and that a parser refuses a document outside a load.
 */
#include "orvane/documents/parser.h"

#include <gtest/gtest.h>

#include <memory>

#include "orvane/core/memory_stream.h"
#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

TEST(ParserTest, RefusesWhatItDoesNotServe) {
  std::unique_ptr<Parser> builtIn(
      static_cast<Parser*>(PluginDescriptor::GetInstance(kParserPlugin, "Xerces")));
  ASSERT_NE(builtIn, nullptr);
  Parser plain;
  for (Parser* parser : {&plain, builtIn.get()}) {
    // 21 is none of the values of `Parser::Operation`, which are 20, 28, 29 and 30.
    PluginProcessData data(21);
    parser->Process(&data);  // must work without a `Result`, too
    Result result;
    data.Set(0, &result);
    parser->Process(&data);
    EXPECT_EQ(result.GetCode(), 6);
    EXPECT_EQ(result.GetMessage(), "Invalid Parser operation code.");
  }
}

TEST(ParserTest, RefusesDocumentsThatNoLoadGaveIt) {
  std::unique_ptr<Parser> const parser(static_cast<Parser*>(PluginDescriptor::GetInstance(kParserPlugin)));
  char text[] = "<ORVANE><ProductDef/></ORVANE>";
  // The first number leaves out the terminating null of the literal, which is no part of the XML.
  MemoryStream stream(text, sizeof text - 1, sizeof text);
  PluginProcessData data(Parser::kParse);
  Result result;
  data.Set(0, &result);
  data.Set(Parser::kSourceKey, &stream);
  parser->Process(&data);
  EXPECT_EQ(result.GetMessage(), "A parser reads documents only for a load.");
}

}  // namespace
}  // namespace orvane_api
