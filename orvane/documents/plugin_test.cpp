/*
 * Registers small plug-ins for the length of a test and checks how they are found, listed, locked
 * and given their arguments. A `TestPlugin` keeps an adapter class registered while it lives;
 * `FindAdapter` and `PluginRegistry` then look for it by name, by extension or in a configuration
 * that carries an instance. Other tests check that an attached resolver goes with its document,
 * and that `PluginLock` keeps calls apart. The registry is shared by the whole program, so a test
 * compares counts with those before it and takes its callback out again.
 */
#include "orvane/documents/plugin.h"

#include <gtest/gtest.h>

#include <atomic>
#include <memory>
#include <thread>
#include <vector>

#include "orvane/core/pointer.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/attached_plugins.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/testing/test_plugin.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

// The classes differ only in their type, by which `dynamic_cast` tells whose instance was made.
class Plain : public TestAdapter<Plain> {};
class Derived : public TestAdapter<Derived> {};
class OtherDerived : public TestAdapter<OtherDerived> {};

std::unique_ptr<Adapter> FindAdapter(String const& name) {
  return std::unique_ptr<Adapter>(static_cast<Adapter*>(PluginDescriptor::GetInstance(kAdapterPlugin, name)));
}

TEST(PluginDescriptor, GivesTheMostDerivedPluginOfAName) {
  TestPlugin<Plain> plain({"TEST"});
  TestPlugin<Derived> derived({.name = "TEST", .base = plain.descriptor});
  TestPlugin<OtherDerived> other({.name = "TEST", .base = plain.descriptor});
  // Both derived plug-ins have the same base, so neither is more derived than the other; the one
  // that was registered first is used.
  EXPECT_NE(dynamic_cast<Derived*>(FindAdapter("TEST").get()), nullptr);
  EXPECT_EQ(FindAdapter("test"), nullptr);
  EXPECT_EQ(FindAdapter(""), nullptr);
}

TEST(PluginDescriptor, ListsWhatIsRegisteredNow) {
  auto count = [](int type) {
    Array<PluginDescriptor*> plugins;
    PluginDescriptor::GetDescriptors(type, plugins);
    return plugins.GetSize();
  };
  int adapters = count(kAdapterPlugin);
  {
    TestPlugin<Plain> plugin({"TEST"});
    EXPECT_EQ(count(kAdapterPlugin), adapters + 1);
  }
  EXPECT_EQ(count(kAdapterPlugin), adapters);
  EXPECT_EQ(FindAdapter("TEST"), nullptr);
}

TEST(PluginDescriptor, AsksTheCallbackForWhatIsMissing) {
  struct : PluginDescriptorCallback {
    int RequestPlugin(int const& type, String const& name) override {
      EXPECT_EQ(type, kAdapterPlugin);
      EXPECT_EQ(name, "LATE");
      // Registers the plug-in only now. The nonzero result has the registry search again, and the
      // member keeps the plug-in registered until the callback goes.
      plugin = std::make_unique<TestPlugin<Plain>>(TestProperties{"LATE"});
      return 1;
    }
    std::unique_ptr<TestPlugin<Plain>> plugin;
  } callback;
  EXPECT_EQ(FindAdapter("LATE"), nullptr);
  PluginDescriptor::RegisterCallback(&callback);
  EXPECT_NE(FindAdapter("LATE"), nullptr);
  PluginDescriptor::RegisterCallback(nullptr);
}

TEST(PluginRegistry, FindsFormatsByExtension) {
  TestPlugin<Plain> first({.name = "FIRST", .extensions = "one;two:SIX"});
  TestPlugin<Derived> second({.name = "SECOND", .extensions = "two,three"});
  struct {
    char const* extension;
    // The case of the extension asked for doesn't matter: "TWO" gives "SECOND", although "FIRST"
    // mentions "two" as well. What follows the colon isn't found.
    char const* format;
  } const cases[] = {{"one", "FIRST"}, {"TWO", "SECOND"}, {"three", "SECOND"}, {"six", ""}, {"none", ""}};
  for (auto const& [extension, expected] : cases) {
    String format;
    EXPECT_EQ(PluginRegistry::FindFormat(extension, format), *expected != 0) << extension;
    EXPECT_EQ(format, expected);
  }
}

TEST(PluginRegistry, PrefersWhatAConfigurationCarries) {
  class Cloning : public TestAdapter<Cloning> {
    void Process(PluginProcessData* data) override {
      if (data->operation == ORVANE_OP_ADAPTER_CLONE) *data->Get<Adapter*>(kCloneKey) = new Cloning;
    }
  };
  TestPlugin<Cloning> plugin({"TEST"});
  Cloning attached;
  Configuration configuration;
  configuration.Set("adapters/TEST/instance", "", &attached);

  bool isNew = true;
  // The first search takes the attached adapter itself, which stays the caller's; `isNew` tells
  // that the library must not delete it.
  EXPECT_EQ(PluginRegistry::FindInstance(kAdapterPlugin, "TEST", &configuration, &isNew), &attached);
  EXPECT_FALSE(isNew);
  std::unique_ptr<Adapter> clone(
      static_cast<Adapter*>(PluginRegistry::FindInstance(kAdapterPlugin, "TEST", &configuration, &isNew)));
  EXPECT_TRUE(isNew) << "the attached one is in use";
  EXPECT_NE(clone.get(), &attached);
  // Binds the adapter to a document by hand. `ReturnAdapter` must undo this, since the document
  // may be deleted before the adapter is used again.
  AdapterRecord::Of(attached).currentDocument = &configuration;
  PluginRegistry::ReturnAdapter(attached);
  EXPECT_EQ(AdapterRecord::Of(attached).currentDocument, nullptr) << "it may go";
  EXPECT_EQ(PluginRegistry::FindInstance(kAdapterPlugin, "TEST", &configuration, &isNew), &attached);

  URIResolver resolver;
  AttachResolver(configuration, &resolver);
  EXPECT_EQ(PluginRegistry::FindInstance(kURIResolverPlugin, "", &configuration, &isNew), &resolver);
  EXPECT_FALSE(isNew);
}

TEST(AttachedPlugins, GoWithTheirDocument) {
  class Resolver : public URIResolver {
   public:
    explicit Resolver(int& count) : count_(++count) {}
    ~Resolver() override { --count_; }

   private:
    int& count_;
  };
  int resolvers = 0;
  auto document = std::make_unique<test::Shelf>();
  EXPECT_EQ(FindAttachedResolver(document.get()), nullptr);
  AttachResolver(*document, new Resolver(resolvers));
  auto* second = new Resolver(resolvers);
  // A second resolver replaces the first and deletes it. Attaching the same one again must not
  // delete it, so one of the two is left.
  AttachResolver(*document, second);
  AttachResolver(*document, second);
  EXPECT_EQ(FindAttachedResolver(document.get()), second);
  EXPECT_EQ(resolvers, 1);
  // Lets the resolver know the very document that owns it, so that its destruction meets an entry
  // for a document that is going away.
  second->RegisterObject(Handle(document.get()), Pointer(String("a.xml")));
  document.reset();
  EXPECT_EQ(resolvers, 0);
}

/// Counts how many of its calls run at the same time.
template <class Self>
class Busy : public TestAdapter<Self> {
 public:
  void Process(PluginProcessData*) override {
    int now = ++running;
    if (now > highest) highest = now;
    // Gives other threads a chance to enter before the count goes down, which makes an overlap
    // likely if nothing keeps the calls apart.
    std::this_thread::yield();
    --running;
  }
  static inline std::atomic<int> running = 0, highest = 0;
};
class Single : public Busy<Single> {};

TEST(PluginLock, KeepsCallsApartUnlessThePluginTakesThemTogether) {
  TestPlugin<Single> plugin({.name = "SINGLE", .threading = "Multiple"});  // not "MULTIPLE"
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([] {
      Single adapter;
      PluginProcessData data(ORVANE_OP_ADAPTER_LOAD);
      PluginLock outer(&adapter);  // a plug-in may call itself
      for (int k = 0; k < 500; ++k) Send(adapter, data);
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(Single::highest, 1);
}

TEST(PluginLock, LeavesThreadsAloneInPluginsForMany) {
  class Parallel : public TestAdapter<Parallel> {};
  TestPlugin<Parallel> plugin({"PARALLEL"});
  Parallel adapter;
  PluginLock held(&adapter);
  // With a mutex this would block forever: `held` isn't released before the join, and a recursive
  // mutex lets only its own thread in again.
  std::thread([&] { PluginLock other(&adapter); }).join();
}

TEST(PluginProcessData, KeepsValuesByKey) {
  int value;
  // These are the ends of the valid range and the two keys that have the last slots.
  for (int key : {0, 16, -1, -2}) {
    PluginProcessData data;
    data.Set(key, &value);
    EXPECT_EQ(data.Get<int>(key), &value) << key;
  }
  for (int key : {17, -3}) {
    PluginProcessData data;
    data.Set(key, &value);
    // Starts with a value other than null, to show that `Get` leaves the variable alone instead of
    // clearing it.
    void* out = &data;
    data.Get(key, out);
    EXPECT_EQ(out, &data) << key;
  }
}

}  // namespace
}  // namespace orvane_api
