/*
 * Checks GetXML against save functions that the tests put into the document services. Each of them
 * recovers the stream's address from the locator it is given, then either writes to the stream and
 * deletes it or fails and leaves it.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <memory>

#include "orvane/core/internal/living_streams.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/writing/native_writer.h"
#include "orvane/model/internal/services.h"

namespace orvane_api {
namespace {

Stream* GetStream(String const& uri) {
  void* address = nullptr;
  EXPECT_EQ(std::sscanf(uri, "#ORVANE(STREAM-doc/%p/ORVANE-doc)", &address), 1)
      << "it is " << uri.GetLength();
  return static_cast<Stream*>(address);
}

/// Lets each test replace the function that saves objects.
class GetXMLTest : public ::testing::Test {
 protected:
  GetXMLTest() {
    object_.reset(ClassDescriptor::FindByName("InstanceGraph")->MakeObject());
    object_->AddElement("ProductInstance", "", child_);
  }
  // The services are shared, so the function kept at construction has to go back before another
  // test runs.
  ~GetXMLTest() override { GetDocumentServices().save = save_; }

  Result (*const save_)(Object*, String const&, Configuration*) = GetDocumentServices().save;
  std::unique_ptr<Object> object_;
  Object* child_ = nullptr;
};

TEST_F(GetXMLTest, GivesTheTextOfOneElement) {
  GetDocumentServices().save = [](Object* object, String const& uri, Configuration* options) {
    EXPECT_EQ(GetOption(options, "adapters/ORVANE/export/mode"), "xml_only");
    EXPECT_EQ(GetOption(options, "format"), "ORVANE");
    // A save that writes owns the stream. Deleting it tells GetXML, through the sink's destructor,
    // not to delete it again.
    std::unique_ptr<Stream> const stream(GetStream(uri));
    // A warning leaves the result Ok, so the text is still delivered, along with code 9.
    Result result(9, ErrorSeverity::Warning, "only a warning");
    NativeWriter(stream.get(), options).Write(object, SurveyTree(object), result);
    return result;
  };
  Configuration options;
  options.Set("format", "OTHER");
  options.Set("adapters/ORVANE/export/prolog", "false");
  options.Set("adapters/ORVANE/export/namespace_list", "false");
  // These characters take two and four bytes in UTF-8, so a length counted in characters would cut
  // the text short.
  child_->SetAttributeValue("name", u"\u00e9\U0001f600");
  String text("before");
  EXPECT_EQ(child_->GetXML(text, &options).GetCode(), 9);
  EXPECT_EQ(text, String(u"<ProductInstance id=\"id1\" name=\"\u00e9\U0001f600\"></ProductInstance>"));
  EXPECT_EQ(GetOption(&options, "format"), "OTHER");
}

TEST_F(GetXMLTest, KeepsTheFormerTextWhenTheSaveFails) {
  static Stream* stream;
  GetDocumentServices().save = [](Object*, String const& uri, Configuration*) {
    stream = GetStream(uri);
    return Result(2, "no adapter");
  };
  String text("before");
  EXPECT_EQ(object_->GetXML(text, nullptr).GetCode(), 2);
  EXPECT_EQ(text, "before");
  // The save left the stream alone, so GetXML had to delete it.
  EXPECT_FALSE(LivingStreams::Contains(stream));
}

}  // namespace
}  // namespace orvane_api
