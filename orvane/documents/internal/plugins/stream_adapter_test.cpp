/*
 * Opens stream locators through a real adapter chain and checks what comes out for a living
 * stream, a deleted one and texts that are no address. Open sends its GET straight to the adapter
 * below TEST, so each test that calls it has to register the TEST plug-in first.
 */
#include "orvane/documents/internal/plugins/stream_adapter.h"

#include <gtest/gtest.h>

#include <memory>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/pointer.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/testing/test_plugin.h"

namespace orvane_api {
namespace {

// Stands above STREAM in the chain and does nothing but carry the address as its context.
class Format : public TestAdapter<Format> {};

Stream* Open(String const& locator, Result& result) {
  AdapterRef chain(Pointer(locator), nullptr);
  EXPECT_TRUE(chain.IsValid());
  EXPECT_EQ(chain->GetFormat(), "TEST");
  Stream* stream = nullptr;
  PluginProcessData data(ORVANE_OP_ADAPTER_GET);
  data.Set(kResultKey, &result);
  data.Set(kStreamKey, &stream);
  EXPECT_EQ(chain->GetPrevious()->GetPrevious(), nullptr) << "there is no place below it";
  chain->GetPrevious()->Process(&data);
  return stream;
}

TEST(StreamAdapter, GivesOutStreamsThatLive) {
  TestPlugin<Format> plugin({"TEST"});
  auto stream = std::make_unique<MemoryStream>();
  String locator = MakeStreamLocator(*stream, "TEST");
  EXPECT_TRUE(IsStreamLocator(Pointer(locator)));
  Result result;
  EXPECT_EQ(Open(locator, result), stream.get());
  EXPECT_TRUE(result.Ok());

  // The locator still holds the old address, so the second call meets a well-formed address at
  // which no stream lives. That is an error, unlike the texts in the next test.
  stream.reset();
  EXPECT_EQ(Open(locator, result), nullptr);
  EXPECT_EQ(result.GetCode(), 4);
}

TEST(StreamAdapter, SaysNothingOfWhatIsNoAddress) {
  TestPlugin<Format> plugin({"TEST"});
  MemoryStream const stream;
  std::string const address = ToUtf8(String::Format("%p", static_cast<void const*>(&stream)).View());
  // "text" and the address without its "0x" fail at the prefix. The other two start with a valid
  // number but go on after it.
  for (std::string const& text : {std::string("text"), address + "g", address + "-1", address.substr(2)}) {
    Result result;
    EXPECT_EQ(Open(("#ORVANE(STREAM-doc/" + text + "/TEST-doc)").c_str(), result), nullptr) << text;
    EXPECT_EQ(result.NumberOfErrors(), 0) << text;
  }
}

TEST(StreamAdapter, HasThreeProperties) {
  std::unique_ptr<Adapter> adapter(
      static_cast<Adapter*>(PluginDescriptor::GetInstance(kAdapterPlugin, "STREAM")));
  Configuration properties;
  adapter->GetPluginDescriptor()->GetProperties(properties);
  EXPECT_EQ(properties.NumberOfConfigurations(), 3);
  String value;
  properties.Get("THREADING", value);
  EXPECT_EQ(value, "MULTIPLE");
}

}  // namespace
}  // namespace orvane_api
