/*
 * Starts and stops the library over and over in one process, and checks the status codes and what
 * adapters are told on the way. Its state is global, so a test that gets past the check of the
 * handlers calls `Terminate` even when the start reported a failure. Test plug-ins are registered
 * before the start, since that is when adapters are greeted, and they note what reaches them in
 * static logs. The tests of `BuildInfo` need no start.
 */
#include "orvane/documents/library.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/documents/testing/test_plugin.h"
#include "orvane/orvane.h"

namespace orvane_api {
namespace {

// Takes copies because `Initialise` wants pointers to writable text; they live until it returns.
// No handlers are passed, so that starts can be repeated.
int Start(std::vector<std::string> options, std::vector<std::string> libraries = {}) {
  std::vector<char*> optionTexts, libraryNames;
  for (std::string& option : options) optionTexts.push_back(option.data());
  for (std::string& library : libraries) libraryNames.push_back(library.data());
  return Initialise(libraryNames.size(), libraryNames.data(), optionTexts.size(), optionTexts.data(), nullptr,
                    nullptr);
}

TEST(Library, StartsAgainAfterItsEnd) {
  // The second round shows that `Terminate` leaves nothing behind that hinders a new start.
  for (int round = 0; round < 2; ++round) {
    StringDataInit(0, 0);
    EXPECT_EQ(Initialise(0, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(Multithreading(), 0);
    Configuration configuration;
    configuration.Set("a/b", "1");
    EXPECT_EQ(configuration.NumberOfConfigurations(), 1);
    EXPECT_EQ(Terminate(), 0);
    StringDataFini();
  }
}

TEST(Library, ReadsMultithreadingFromItsOptions) {
  // The name is compared as written, but the value in lower case: "multithreading=TRUE" counts,
  // "MultiThreading=true" doesn't.
  struct {
    char const* option;
    int expected;
  } const cases[] = {{"multithreading=true", 1},
                     {"multithreading=TRUE", 1},
                     {"multithreading=false", 0},
                     {"MultiThreading=true", 0},
                     {"other=true", 0}};
  for (auto const& [option, expected] : cases) {
    EXPECT_EQ(Start({option}), 0);
    EXPECT_EQ(Multithreading(), expected) << option;
    EXPECT_EQ(Terminate(), 0);
  }
  Start({});
  EXPECT_EQ(Multithreading(), 0);
  Terminate();
}

TEST(Library, RefusesOneHandlerWithoutTheOther) {
  struct : AllocatorBase {
    void* allocate(std::size_t size) override { return std::malloc(size); }
  } allocator;
  struct : DeAllocatorBase {
    void deallocate(void* block) override { std::free(block); }
  } deallocator;
  // Refused as the very first step, before anything is set up, so no `Terminate` follows.
  EXPECT_EQ(Initialise(0, nullptr, &allocator, nullptr), 80);
  EXPECT_EQ(Initialise(0, nullptr, nullptr, &deallocator), 80);

  // Registers a pair directly. Now even a complete pair is refused, because handlers are there
  // already.
  Allocator::RegisterHandlers(&allocator, &deallocator);
  EXPECT_EQ(Initialise(0, nullptr, &allocator, &deallocator), 80);
  // The handlers are local objects, so they must not stay registered after the test.
  Allocator::RegisterHandlers(nullptr, nullptr);
}

/// Notes the operations that it is sent, and the options that come with them.
class Listener : public TestAdapter<Listener> {
 public:
  ~Listener() override { log.push_back("gone"); }

  void Process(PluginProcessData* data) override {
    if (data->operation == ORVANE_OP_ADAPTER_INITALISE) {
      String value;
      data->Get<Configuration>(kConfigurationKey)->Get("key", value);
      log.push_back("INITALISE " + ToUtf8(value.View()));
      // An error in the result is how an adapter makes the start return 84.
      if (value == "fail") data->Get<Result>(kResultKey)->AddError(1, "refused");
    }
    if (data->operation == ORVANE_OP_ADAPTER_TERMINATE) log.push_back("TERMINATE");
  }

  // Static, because the library creates the instances and the log must outlive them. Tests that
  // read it clear it first.
  static inline std::vector<std::string> log;
};

TEST(Library, GreetsAdaptersAndTakesLeaveOfTheSameOnes) {
  TestPlugin<Listener> plugin({"LISTENER"});
  Listener::log.clear();
  // Only "key=value" splits into two parts. "ignored" gives one and "a=b=c" three; both are
  // dropped without harm to the status.
  EXPECT_EQ(Start({"key=value", "ignored", "a=b=c"}), 0);
  EXPECT_EQ(Terminate(), 0);
  // A single "gone" after "TERMINATE" shows that one instance was kept from start to end.
  EXPECT_EQ(Listener::log, (std::vector<std::string>{"INITALISE value", "TERMINATE", "gone"}));
}

TEST(Library, GoesOnPastWhatCannotBeLoaded) {
  TestPlugin<Listener> plugin({"LISTENER"});
  Listener::log.clear();
  // Both names fail, yet the adapter is still greeted, once. The second goes to `Load` rather than
  // `dlopen`, as the ending is compared in lower case.
  EXPECT_EQ(Start({}, {"no-such-library", "/no/such/schema.XSD"}), 84);
  EXPECT_EQ(Listener::log.size(), 1u);
  Terminate();
  EXPECT_EQ(Start({"key=fail"}), 84);
  Terminate();
  // The value also matches in any case, so the start tries to open the extensions library, which
  // this test expects to fail.
  EXPECT_EQ(Start({"adapters/ORVANE/initial_schema_support=Enhanced"}), 84);
  Terminate();
  // `dlopen` fails for "z" and is tried again with "libz.so", which the machine must have.
  EXPECT_EQ(Start({}, {"z"}), 0) << "the bare name of libz.so";
  Terminate();
}

/// Notes the schemas that it is to load.
class SchemaReader : public TestAdapter<SchemaReader> {
 public:
  void Process(PluginProcessData* data) override {
    // Only notes the name and reads nothing, so the schemas needn't exist.
    if (data->operation == ORVANE_OP_ADAPTER_IMPORT) loaded.push_back(ToUtf8(GetContext().View()));
  }

  static inline std::vector<std::string> loaded;
};

TEST(Library, HasTheSchemasLoadedThatItIsGiven) {
  TestPlugin<SchemaReader> plugin({"TEST", "xsd"});
  EXPECT_EQ(Start({}, {"a.xsd", "Schema.XSD"}), 0);
  EXPECT_EQ(SchemaReader::loaded, (std::vector<std::string>{"a.xsd", "Schema.XSD"}));
  Terminate();
}

TEST(Library, DoesNotStartWithAPluginThatCannotDescribeItself) {
  TestPlugin<Listener> plugin({"LISTENER"});
  // Throws an `int`, which only a `catch (...)` stops; the start turns it into 83.
  plugin.descriptor->SetPropertiesFunction([](PluginDescriptor*, Configuration*) { throw 1; });
  EXPECT_EQ(Start({}), 83);
  Terminate();
}

TEST(BuildInfo, ReadsDates) {
  struct {
    char const* date;
    // The day comes first, so "05/12/21" is 5 December 2021. Months may be names or numbers, and a
    // year of two digits counts from 2000.
    int day, month, year, hour, minute, second;
  } const cases[] = {{"05-Mar-2021 06:07:08", 5, 3, 2021, 6, 7, 8},
                     {"05/12/21 16:07:08", 5, 12, 2021, 16, 7, 8},
                     {" 1/Jan/1999 00:00:59", 1, 1, 1999, 0, 0, 59}};
  for (auto const& expected : cases) {
    BuildInfo info(1, 2, 3, 4, expected.date);
    EXPECT_EQ(info.GetDay(), expected.day) << expected.date;
    EXPECT_EQ(info.GetMonth(), expected.month) << expected.date;
    EXPECT_EQ(info.GetYear(), expected.year) << expected.date;
    EXPECT_EQ(info.GetHour(), expected.hour) << expected.date;
    EXPECT_EQ(info.GetMinute(), expected.minute) << expected.date;
    EXPECT_EQ(info.GetSecond(), expected.second) << expected.date;
    String version;
    info.GetVersionText(version);
    // The build number is filled up to three digits: 4 becomes "004".
    EXPECT_EQ(version, "1.2.3.004");
  }
}

TEST(BuildInfo, TellsTheLibrarysOwn) {
  String version;
  GetBuildInfo().GetVersionText(version);
  EXPECT_EQ(version, ORVANE_VERSION_TEXT);
  EXPECT_GE(GetBuildInfo().GetYear(), 2000);
  // Parts missing from a date are 0, so a month and a day of at least 1 show that the build's date
  // was understood.
  EXPECT_GE(GetBuildInfo().GetMonth(), 1);
  EXPECT_GE(GetBuildInfo().GetDay(), 1);
}

}  // namespace
}  // namespace orvane_api
