/*
 * Checks that documents are saved alike whether or not their idle objects leave memory, also with
 * several threads, and that wrong numbers are refused. Each comparison first saves a document with
 * the stores off, then again while a ConfigurationRef keeps them on, and compares the two files.
 */
#include "orvane/documents/internal/serialisation_options.h"

#include <thread>

#include "orvane/core/exception.h"
#include "orvane/documents/testing/document_test.h"
#include "orvane/model/internal/idle/idle_stores.h"

namespace orvane_api {
namespace {

class SerialisationOptionsTest : public DocumentTest {
 protected:
  void SetUp() override {
    // If the stores were on from the start, the file to compare with would be made in the same
    // way, and the checks that they are off would fail.
    if (IdleStores::IsOn()) GTEST_SKIP() << "the whole program runs that way";
    serialising_.Set("serialise", "True");
    serialising_.Set("serialise/threshold", "0");
    serialising_.Set("serialise/cache_pool_size", "0");
  }

  Configuration serialising_;
};

TEST_F(SerialisationOptionsTest, ADocumentThatLeavesMemoryIsSavedAlike) {
  std::vector<std::pair<std::string, std::string>> instances;
  for (int i = 1000; i < 4000; ++i) instances.emplace_back("id" + std::to_string(i), "id100");
  TemporaryFolder const folder;
  folder.Write("document.xml", MakeDocument(instances));
  EXPECT_EQ(Save(Load(folder / "document.xml"), folder / "staying.xml"), "");
  {
    // The stores run as long as this reference lives; the end of the block must stop them, which
    // is checked right after it.
    ConfigurationRef const active(&serialising_);
    EXPECT_TRUE(IdleStores::IsOn());
    EXPECT_EQ(Save(Load(folder / "document.xml"), folder / "leaving.xml"), "");
  }
  EXPECT_FALSE(IdleStores::IsOn());
  EXPECT_EQ(folder.Read("leaving.xml"), folder.Read("staying.xml"));
}

TEST_F(SerialisationOptionsTest, ThreadsMayUseDocumentsOfTheirOwn) {
  constexpr int kThreads = 8;
  std::vector<std::pair<std::string, std::string>> instances;
  for (int i = 1000; i < 1100; ++i) instances.emplace_back("id" + std::to_string(i), "#id100");
  TemporaryFolder const folder;
  std::string const path = folder.Write("document.xml", MakeDocument(instances));
  // Each call loads a copy of its own, so threads share only the source file and the list of ids.
  // All instances are renamed, and those whose id ends in 7 are deleted: ten of the hundred, from
  // id1007 to id1097.
  auto const saveChanged = [&](std::string const& name) {
    Object* loaded = nullptr;
    EXPECT_EQ(JoinMessages(LoadDocument(path.c_str(), options, loaded)), "");
    std::unique_ptr<Object> const document(loaded);
    for (auto const& [id, part] : instances) {
      Object* const instance = document->ResolveId(id.c_str());
      EXPECT_TRUE(instance->SetAttributeValue("name", ("changed " + id).c_str()).Ok());
      if (id.back() == '7') delete instance;
    }
    EXPECT_EQ(Save(document.get(), folder / (name + ".xml")), "");
  };
  saveChanged("staying");

  // This must come before the reference is made, as that is when the options take effect.
  serialising_.Set("serialise/threshold", "200");
  ConfigurationRef const active(&serialising_);
  std::vector<std::thread> threads;
  for (int i = 0; i < kThreads; ++i) {
    threads.emplace_back([&, i] {
      // A thread writes the same file three times, and the last round is what gets compared after
      // all have been joined.
      for (int round = 0; round < 3; ++round) saveChanged(std::to_string(i));
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (int i = 0; i < kThreads; ++i)
    EXPECT_EQ(folder.Read(std::to_string(i) + ".xml"), folder.Read("staying.xml"));
}

TEST_F(SerialisationOptionsTest, WrongOnesAreRefused) {
  struct Case {
    char const* option;
    char const* value;
    int code;
    char const* message;
  } const cases[] = {
      {"threshold", "-5", 19, "serialisation/threshold"},
      {"threshold", "many", 19, "serialisation/threshold"},
      {"cache_pool_size", "1-", 19, "serialisation/cache_pool_size"},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.value);
    Configuration options;
    options.Set("serialise", "True");
    options.Set(String("serialise/") + c.option, c.value);
    try {
      ConfigurationRef const active(&options);
      FAIL();
    } catch (Exception const& exception) {
      EXPECT_EQ(exception.GetCode(), c.code);
      EXPECT_EQ(exception.GetMessage(), c.message);
    }
    // The destructor doesn't run for an object whose constructor throws, so the constructor itself
    // must leave no configuration active.
    EXPECT_EQ(ConfigurationRef::GetActiveConfiguration(), nullptr);
    EXPECT_FALSE(IdleStores::IsOn());
  }
}

}  // namespace
}  // namespace orvane_api
