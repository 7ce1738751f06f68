/*
 * Tests how chains of adapters are built from locators, how they find paths and streams, and how
 * they report failure and come apart again. The fixture keeps a plugin for the format TEST during
 * each test, so that a locator can lead to a `Format` adapter, with an adapter below it that
 * stands for the folder or URL. The tests then either compare what the two adapters tell about
 * themselves, or send a GET to the lower one and look at what it tried to open. Adapters attached
 * to a `Configuration` are tested for being handed back, and for serving one chain at a time.
 */
#include "orvane/documents/adapter.h"

#include <gtest/gtest.h>

#include <atomic>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "orvane/core/pointer.h"
#include "orvane/core/stream.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/core/testing/web_server.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/testing/test_plugin.h"

namespace orvane_api {
namespace {

// Counts each RESET instead of passing it on, and leaves the rest to `Adapter`, so that the tests
// of unserved operations see the answers of the base class.
class Format : public TestAdapter<Format> {
 public:
  void Process(PluginProcessData* data) override {
    if (data->operation == ORVANE_OP_ADAPTER_RESET) {
      ++resets;
    } else {
      Adapter::Process(data);
    }
  }
  int resets = 0;
};

// Each test gets a fixture of its own, which outlives the locals of the test body. The plugin is
// thus still there when the test's last chain is destroyed.
struct AdapterTest : testing::Test {
  TestPlugin<Format> plugin{{.name = "TEST", .extensions = "test;xml"}};

  // Gives the locator the format TEST, for cases such as "dir/x" whose ending is not among the
  // plugin's extensions.
  static Pointer Parse(char const* text) {
    Pointer pointer{String(text)};
    pointer.EnsureFormat("TEST");
    return pointer;
  }
};

// The codes 0 and 12 lie just outside the operations 1 to 11, so their message can't name an
// operation. CLONE and INITALISE yield only a warning, yet the code of the result is 6 for them,
// too.
TEST_F(AdapterTest, SaysWhatItDoesNotServe) {
  struct {
    int operation;
    ErrorSeverity severity;
    char const* message;
  } const cases[] = {{0, ErrorSeverity::Error, "TEST:: invalid operation code."},
                     {1, ErrorSeverity::Error, "TEST::ORVANE_OP_ADAPTER_IMPORT not implemented."},
                     {7, ErrorSeverity::Error, "TEST::ORVANE_OP_ADAPTER_DESTROY not implemented."},
                     {9, ErrorSeverity::Warning, "TEST::ORVANE_OP_ADAPTER_CLONE not implemented."},
                     {10, ErrorSeverity::Warning, "TEST::ORVANE_OP_ADAPTER_INITALISE not implemented."},
                     {12, ErrorSeverity::Error, "TEST:: invalid operation code."}};
  for (auto const& [operation, severity, message] : cases) {
    Format adapter;
    PluginProcessData data(operation);
    adapter.Process(&data);  // must work without a `Result`, too
    // Set only after the first call, so that the single error counted below comes from the second
    // one.
    Result result;
    data.Set(kResultKey, &result);
    adapter.Process(&data);
    ASSERT_EQ(result.NumberOfErrors(), 1);
    EXPECT_EQ(result.GetCode(), 6);
    EXPECT_EQ(result.GetError(0)->GetSeverity(), severity);
    EXPECT_EQ(result.GetError(0)->GetMessage(), message);
  }
}

// `Destroy` has to find the adapter by the format in the handle. `Owner` zeroes the number that
// the handle points to, so `owned` falls from 1 to 0, while `foreign` stays 1 because no plugin
// has the format UNKNOWN.
TEST_F(AdapterTest, DestroysWhatAHandleDesignates) {
  struct Owner : TestAdapter<Owner> {
    void Process(PluginProcessData* data) override {
      ASSERT_EQ(data->operation, ORVANE_OP_ADAPTER_DESTROY);
      for (Handle const& handle : *data->Get<Array<Handle>>(kDocumentsKey)) {
        *static_cast<int*>(handle.GetData()) = 0;
      }
    }
  };
  TestPlugin<Owner> owner{{.name = "OWNER"}};
  int owned = 1, foreign = 1;
  Handle(&owned, "OWNER").Destroy();
  Handle(&foreign, "UNKNOWN").Destroy();
  EXPECT_EQ(owned, 0);
  EXPECT_EQ(foreign, 1);
}

// "dir/x.xml" is split at its last slash: the folder goes to the lowest adapter, the name to the
// one with the format. The links must agree in both directions, and end at the lowest adapter.
TEST_F(AdapterTest, StandsOnThePlaceOfItsDocument) {
  AdapterRef chain(Parse("dir/x.xml"), nullptr);
  ASSERT_TRUE(chain.IsValid());
  EXPECT_EQ(chain->GetFormat(), "TEST");
  EXPECT_EQ(chain->GetContext(), "x.xml");
  Adapter* place = chain->GetPrevious();
  ASSERT_NE(place, nullptr);
  EXPECT_EQ(place->GetFormat(), "");
  EXPECT_EQ(place->GetContext(), "dir");
  EXPECT_EQ(place->GetNext(), chain.GetAdapter());
  EXPECT_EQ(place->GetPrevious(), nullptr);
}

// A chain is missing only when no adapter can be found. In the last case TEST is known and just
// the reference is wrong, so the error comes with a valid chain.
TEST_F(AdapterTest, TellsWhyThereIsNoChain) {
  struct {
    char const* locator;
    ErrorSeverity severity;
    char const* message;
    bool isValid;
  } const cases[] = {
      {"x.xml#ORVANE(NONE-doc/a)", ErrorSeverity::Warning,
       "Missing Adapter (NONE), resolving: x.xml#ORVANE(NONE-doc/a)", false},
      {"", ErrorSeverity::Warning, "Unable to find adapter for: ", false},
      {"x.xml#ORVANE(TEST-doc/VLB-doc/a)", ErrorSeverity::Error,
       "Invalid reference: x.xml#ORVANE(TEST-doc/VLB-doc/a)", true},
  };
  for (auto const& [locator, severity, message, isValid] : cases) {
    AdapterRef chain(Pointer{String(locator)}, nullptr);
    EXPECT_EQ(chain.IsValid(), isValid) << locator;
    ASSERT_EQ(chain.GetResult().NumberOfErrors(), 1) << locator;
    EXPECT_EQ(chain.GetResult().GetCode(), 517);
    EXPECT_EQ(chain.GetResult().GetError(0)->GetSeverity(), severity);
    EXPECT_EQ(chain.GetResult().GetError(0)->GetMessage(), message);
  }
  // A bare name of a format takes another constructor, which has a message of its own.
  AdapterRef missing(String("NONE"), nullptr);
  EXPECT_FALSE(missing.IsValid());
  EXPECT_EQ(missing.GetResult().GetMessage(), "Missing (NONE) Adapter.");
}

TEST_F(AdapterTest, ConstructsThePointerOfItsChain) {
  for (char const* locator :
       {"x.xml", "dir/x.xml", "/dir/x.xml", "/x.xml", "http://host:8080/d/x.xml", "http://host/d/x?part=1",
        "what?.xml", "x.xml#ORVANE(TEST-doc/inner/TEST-doc)"}) {
    Pointer pointer = Parse(locator);
    Pointer constructed;
    // The temporary chain lives until the end of this statement, which is long enough:
    // `constructed` is compared only after the chain is gone.
    AdapterRef(pointer, nullptr)->ConstructPointer(constructed);
    EXPECT_EQ(constructed.GetString(), pointer.GetString()) << locator;
    EXPECT_TRUE(constructed == pointer) << locator;
  }
}

/// Records the path that it is asked to open.
class RecordingResolver : public URIResolver {
 public:
  // Copies the text, since the key holds only a pointer, and sets no stream.
  void Process(PluginProcessData* data) override { path = *data->Get<String>(kPathKey); }
  String path;
};

// Sends a GET to the adapter below, as `adapter` itself would, so there must be one below. Returns
// the path that reached the resolver, or an empty text if the resolver was not asked.
String Open(Adapter& adapter, unsigned mode) {
  RecordingResolver resolver;
  PluginProcessData data(ORVANE_OP_ADAPTER_GET);
  data.Set(kModeKey, &mode);
  data.Set(kResolverKey, &resolver);
  adapter.GetPrevious()->Process(&data);
  return resolver.path;
}

// A relative reference starts from the folder of the document that contains it: "lib/o.xml" in
// "dir/top.xml" leads to "dir/lib/o.xml". A reference with a leading slash or a scheme of its own
// replaces that folder.
TEST_F(AdapterTest, FindsDocumentsWhereTheirReferencesStand) {
  struct {
    char const* document;
    char const* reference;
    char const* path;
  } const cases[] = {{"top.xml", "lib/o.xml", "lib/o.xml"},
                     {"dir/top.xml", "lib/o.xml", "dir/lib/o.xml"},
                     {"/dir/top.xml", "o.xml", "/dir/o.xml"},
                     {"/dir/top.xml", "/lib/o.xml", "/lib/o.xml"},
                     {"http://host/dir/top.xml", "lib/o.xml", "http://host/dir/lib/o.xml"},
                     {"file:///top.xml", "lib/o.xml", "file:///lib/o.xml"},
                     {"file:///top.xml", "file:///o.xml", "file:///o.xml"},
                     {"top.xml", "http://host/o.xml", "http://host/o.xml"}};
  for (auto const& [document, reference, path] : cases) {
    AdapterRef top(Parse(document), nullptr);
    Adapter* place = top->GetPrevious();
    {
      // Built upon `place`, which belongs to the chain of `top` at the same time. The block ends
      // this chain first, so that the last check sees the state it leaves behind.
      AdapterRef referred(Parse(reference), place);
      EXPECT_EQ(Open(*referred.GetAdapter(), kReadMode), path) << document << " " << reference;
      Pointer pointer;
      referred->ConstructPointer(pointer);
      EXPECT_EQ(pointer.GetString(), path);
    }
    EXPECT_EQ(place->GetNext(), top.GetAdapter()) << "the chain below is as it was";
  }
}

// The query is part of the address and must reach the server, though the chain splits the locator
// into a folder and a name.
TEST_F(AdapterTest, ReadsFromTheWholeAddress) {
  WebServer server([](std::string const&) { return "HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ntext"; });
  AdapterRef chain(Parse(server.GetUrl("/dir/x?part=1").c_str()), nullptr);
  Stream* opened = nullptr;
  // Neither a mode nor a resolver is set, so the GET has to open the address by itself.
  PluginProcessData data(ORVANE_OP_ADAPTER_GET);
  data.Set(kStreamKey, &opened);
  chain->GetPrevious()->Process(&data);
  // Whoever asks for the stream must delete it; here the test takes the place of the adapter
  // above.
  std::unique_ptr<Stream> stream(opened);
  ASSERT_NE(stream, nullptr);
  // The fifth byte stays zero and ends the text for the comparison.
  char text[5] = {};
  EXPECT_EQ(stream->Read(text, 4, 1, 0), 4);
  EXPECT_STREQ(text, "text");
  // Looks at each request, as opening and reading may take several. The spaces around the target
  // make sure that nothing is missing or added at either end.
  for (std::string const& request : server.TakeRequests()) {
    EXPECT_NE(request.find(" /dir/x?part=1 "), std::string::npos) << request;
  }
}

// Each character that is not allowed becomes one underscore, so "a*?.xml" turns into "a__.xml". A
// name without an extension gets the plugin's first one, "test", while a foreign one such as "txt"
// is kept.
TEST_F(AdapterTest, MakesFileNamesForWriting) {
  struct {
    char const* name;
    char const* fileName;
  } const cases[] = {{"a:b", "a_b.test"}, {"a*?.xml", "a__.xml"}, {"a.txt", "a.txt"}};
  for (auto const& [name, fileName] : cases) {
    // Needs a new chain for each case, because the GET for writing also replaces the context by
    // the file name, as the last check shows.
    AdapterRef chain(Parse("dir/x"), nullptr);
    chain->SetContext(name);
    EXPECT_EQ(Open(*chain.GetAdapter(), kWriteMode), String("dir/") + fileName);
    EXPECT_EQ(chain->GetContext(), fileName);
  }
}

// An adapter attached to a configuration is lent to a chain and must come back with a RESET,
// unlinked and without context. Each round lends it twice, so the count is 1 and 2 in the first
// round, 3 and 4 in the second.
TEST_F(AdapterTest, GoesBackToItsConfigurationAsItCame) {
  // Declared before the configuration, which refers to it, and so destroyed after it.
  Format attached;
  Configuration configuration;
  configuration.Set("adapters/TEST/instance", "", &attached);
  for (int round = 1; round <= 2; ++round) {
    {
      AdapterRef chain(Parse("x.xml#ORVANE(TEST-doc/inner/OTHER-doc)"), nullptr, &configuration);
      EXPECT_FALSE(chain.IsValid()) << "there is no such format above it";
      // Checked while the failed chain still exists: the adapter must be back by the end of the
      // constructor, not just after the destructor.
      EXPECT_EQ(attached.resets, 2 * round - 1);
    }
    {
      AdapterRef chain(Parse("x.xml"), nullptr, &configuration);
      EXPECT_EQ(chain.GetAdapter(), &attached);
    }
    EXPECT_EQ(attached.resets, 2 * round);
    EXPECT_EQ(attached.GetPrevious(), nullptr);
    EXPECT_EQ(attached.GetContext(), "");
  }
}

// The locator needs two SHARED adapters, but the configuration has one instance, and four threads
// compete for it. Wherever it is taken, a chain has to get along with clones.
TEST(Adapter, StandsInOneChainAtATime) {
  class Shared : public TestAdapter<Shared> {
   public:
    void Process(PluginProcessData* data) override {
      if (data->operation == ORVANE_OP_ADAPTER_CLONE) *data->Get<Adapter*>(kCloneKey) = new Shared;
    }
    // Atomic, so that two chains wrongly sharing an adapter would show as a count of 2 instead of
    // a data race.
    std::atomic<int> users = 0;
  };
  TestPlugin<Shared> plugin({"SHARED"});
  Shared attached;
  Configuration configuration;
  configuration.Set("adapters/SHARED/instance", "", &attached);
  Pointer pointer(String("x.xml#ORVANE(SHARED-doc/a/SHARED-doc)"));
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int k = 0; k < 300; ++k) {
        // Each round passes a copy, so the threads only read the common `pointer`.
        AdapterRef chain(Pointer(pointer), nullptr, &configuration);
        // The cast holds because both formats in the locator are SHARED; the adapter for the
        // folder is one step further down.
        auto* inner = static_cast<Shared*>(chain->GetPrevious());
        EXPECT_EQ(++inner->users, 1);
        EXPECT_EQ(inner->GetNext(), chain.GetAdapter());
        --inner->users;
      }
    });
  }
  // The threads use locals by reference, so they must end before those go.
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace orvane_api
