/*
 * Checks the default resolver in three parts: opening streams through Process, finding documents
 * by place, and choosing the resolver of a thread. Open packs the arguments as a caller of the
 * plug-in would, and the Places fixture wraps registration and search. Configurations serve as the
 * documents, since the registry needs nothing but an object with a handle.
 */
#include "orvane/documents/uri_resolver.h"

#include <gtest/gtest.h>

#include <memory>

#include "orvane/core/memory_stream.h"
#include "orvane/core/pointer.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/core/testing/temporary_folder.h"
#include "orvane/documents/adapter.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"

namespace orvane_api {
namespace {

// The data holds the addresses of local variables, which is enough because Process finishes before
// they end. The resolver ends here too, so the returned stream has to work without it.
std::unique_ptr<Stream> Open(String path, unsigned mode, Result& result) {
  URIResolver resolver;
  Stream* stream = nullptr;
  PluginProcessData data(URIResolver::kOpen);
  data.Set(kResultKey, &result);
  data.Set(kPathKey, &path);
  data.Set(kModeKey, &mode);
  data.Set(kStreamKey, &stream);
  resolver.Process(&data);
  return std::unique_ptr<Stream>(stream);
}

TEST(URIResolver, OpensFiles) {
  TemporaryFolder folder;
  std::string path = folder.Write("a.txt", "text");
  // The upper-case scheme passes because OpenStream converts it to lower case before comparing.
  for (std::string const& location : {path, "file://" + path, "FILE:" + path}) {
    Result result;
    std::unique_ptr<Stream> stream = Open(location.c_str(), 0x30001, result);
    ASSERT_NE(stream, nullptr) << location;
    // Five zeros for four characters: the last one remains as the end of the string.
    char text[5] = {};
    EXPECT_EQ(stream->Read(text, 4, 1, 0), 4);
    EXPECT_STREQ(text, "text");
  }
}

TEST(URIResolver, TakesAQuestionMarkForAPartOfAName) {
  TemporaryFolder folder;
  Result result;
  EXPECT_NE(Open(folder.Write("what?.txt", "").c_str(), 1, result), nullptr);
}

TEST(URIResolver, KeepsTheOldFileUntilTheNewOneIsThere) {
  TemporaryFolder folder;
  std::string path = folder.Write("a.txt", "old");
  Result result;
  // The temporary stream is destroyed at the end of this statement without Close, so "ne" must not
  // reach the file.
  Open(path.c_str(), 0x10002, result)->Write("ne", 2, 1, 0);
  EXPECT_EQ(folder.Read("a.txt"), "old") << "ended without being closed";
  std::unique_ptr<Stream> stream = Open(path.c_str(), 0x10002, result);
  stream->Write("new", 3, 1, 0);
  EXPECT_TRUE(stream->Close());
  EXPECT_EQ(folder.Read("a.txt"), "new");
}

TEST(URIResolver, SaysWhatItCannotOpen) {
  struct {
    char const* location;
    unsigned mode;
    char const* message;
  } const cases[] = {
      {"/no/such/file.xml", 1, "Cannot open file: /no/such/file.xml"},
      {"/no/such/file.xml", 2, "Cannot open file: /no/such/file.xml"},
      {"http://host/x.xml", 2, "Cannot write to http: or https: streams"},
      {"https://host/x.xml", 4, "Cannot write to http: or https: streams"},
      {"ftp://host/x.xml", 1, "Default URIResolver supports only file:, http: and https: streams."},
  };
  for (auto const& [location, mode, message] : cases) {
    Result result;
    EXPECT_EQ(Open(location, mode, result), nullptr) << location;
    // Every refusal uses the same general code, so the message is what tells the cases apart.
    EXPECT_EQ(result.GetCode(), 2) << location;
    EXPECT_EQ(result.GetMessage(), message);
  }
  Result result;
  // The operations end at kOpen, which is 3, so 4 is the first number that falls through to the
  // default branch.
  PluginProcessData data(4);
  data.Set(kResultKey, &result);
  URIResolver().Process(&data);
  EXPECT_EQ(result.GetMessage(), "Unknown resolver operation");
}

TEST(URIResolver, PermitsEveryReference) {
  for (int operation : {URIResolver::kMayResolve, URIResolver::kMayLoad}) {
    int permission = 0;
    PluginProcessData data(operation);
    // 6 is kAnswerKey. The permission starts at 0, so the 1 must come from Process.
    data.Set(6, &permission);
    URIResolver().Process(&data);
    EXPECT_EQ(permission, 1);
  }
}

struct Places : testing::Test {
  URIResolver resolver;

  static Pointer Parse(char const* text, char const* format = "ORVANE") {
    Pointer pointer{String(text)};
    pointer.EnsureFormat(format);
    return pointer;
  }
  void Register(Object& document, char const* place) {
    resolver.RegisterObject(Handle(&document), Parse(place));
  }
  // Also checks on every search that the returned number agrees with the array: 1 with documents,
  // 0 without.
  Array<Handle> Find(Pointer const& place) {
    Array<Handle> found;
    int answer = resolver.FindObjects(place, found);
    EXPECT_EQ(answer, found.GetSize() > 0);
    return found;
  }
  // Returns null for several documents as well as for none, so a null alone doesn't prove that the
  // place is empty.
  Object* FindOne(char const* place) {
    Array<Handle> found = Find(Parse(place));
    return found.GetSize() == 1 ? found[0].GetObject() : nullptr;
  }
};

TEST_F(Places, AreTheSameHoweverTheyAreSpelled) {
  Configuration document;
  Register(document, "top.xml");
  // The relative name was registered, so finding this full path shows that names are completed
  // with the working directory.
  std::string full = (std::filesystem::current_path() / "top.xml").string();
  for (std::string const& place :
       {std::string("top.xml"), std::string("./top.xml"), std::string("top.xml#id5"),
        std::string("lib/../top.xml"), full, "file://" + full}) {
    EXPECT_EQ(FindOne(place.c_str()), &document) << place;
  }
  // A fragment such as "#id5" above doesn't change the place, but letter case, folder, query and
  // host do.
  for (char const* place : {"Top.xml", "lib/top.xml", "top.xml?q", "http://host/top.xml"}) {
    EXPECT_EQ(FindOne(place), nullptr) << place;
  }
  // A pointer without a format finds the document registered as "ORVANE", whereas one with a
  // different format doesn't.
  EXPECT_EQ(Find(Pointer(String("top.xml"))).GetSize(), 1) << "without a format";
  EXPECT_EQ(Find(Parse("top.xml", "OTHER")).GetSize(), 0);
}

TEST_F(Places, ForgetDocumentsThatAreDeleted) {
  auto document = std::make_unique<Configuration>();
  Configuration second;
  Register(*document, "a.xml");
  Register(second, "a.xml");
  EXPECT_EQ(FindOne("a.xml"), document.get());
  // Made while the document still exists, so that the handle can be tried after the deletion.
  // Until then the first document registered for the place is the one found; afterwards the second
  // takes its turn.
  Handle gone(document.get());
  document.reset();
  EXPECT_EQ(FindOne("a.xml"), &second);
  Pointer place;
  EXPECT_EQ(resolver.FindPointer(gone, place), 0);
}

TEST_F(Places, CanBeTakenOverAndGivenBack) {
  Configuration first, second;
  Register(first, "a.xml");
  Register(first, "b.xml");
  // Fails because second has no place yet. Replacing a document by itself also returns 0, and
  // neither call may disturb the two places of first.
  EXPECT_EQ(resolver.ReplaceObject(Handle(&second), Handle(&first)), 0);
  EXPECT_EQ(resolver.ReplaceObject(Handle(&first), Handle(&first)), 0);
  EXPECT_EQ(resolver.ReplaceObject(Handle(&first), Handle(&second)), 1);
  EXPECT_EQ(FindOne("a.xml"), &second);
  EXPECT_EQ(FindOne("b.xml"), &second);

  Pointer place;
  EXPECT_EQ(resolver.FindPointer(Handle(&first), place), 0);
  EXPECT_EQ(resolver.FindPointer(Handle(&second), place), 1);
  // The replacement now has both places, and FindPointer reports the one registered first.
  EXPECT_EQ(place.GetString(), "a.xml");

  // One call removes the document from all its places.
  resolver.DeregisterObject(Handle(&second));
  EXPECT_EQ(FindOne("a.xml"), nullptr);
  EXPECT_EQ(FindOne("b.xml"), nullptr);
}

TEST_F(Places, DoNotIncludeStreamsInMemory) {
  Configuration document;
  MemoryStream stream;
  Pointer locator(MakeStreamLocator(stream, "ORVANE"));
  // Returns without adding anything, because RegisterObject skips locators of streams.
  resolver.RegisterObject(Handle(&document), locator);
  EXPECT_EQ(Find(locator).GetSize(), 0);
}

TEST(URIResolverRef, ServesWhatTheSameThreadDoesMeanwhile) {
  EXPECT_EQ(URIResolverRef::GetURIResolver(), nullptr);
  {
    URIResolverRef outer(nullptr);
    // The temporary instance is given nothing and therefore takes the resolver of outer. It ends
    // with the statement and sets the current one back to the same resolver.
    EXPECT_EQ(URIResolverRef(nullptr).Get(), outer.Get());
    URIResolver given;
    {
      URIResolverRef inner(&given);
      EXPECT_EQ(URIResolverRef::GetURIResolver(), &given);
    }
    // The end of inner has restored what was current before it, not null.
    EXPECT_EQ(URIResolverRef::GetURIResolver(), outer.Get());
  }
  EXPECT_EQ(URIResolverRef::GetURIResolver(), nullptr);
}

}  // namespace
}  // namespace orvane_api
