/*
 * Tests packages: single files that hold a root document as the member "RootDef", together with
 * other documents and data of other formats. A typical test builds documents in memory, links them
 * with `Connect`, saves the top one as a ".vlb" file, loads it again and looks at both the objects
 * and the member names. `Change` affects what a save does: a changed document goes into the
 * package, while an unchanged one with a file of its own can stay outside and be referred to. The
 * outcome of a load is kept as text in `messages`, with "|" between the messages.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <string>
#include <utility>

#include "orvane/core/file_stream.h"
#include "orvane/core/internal/replacing_file_stream.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/pointer.h"
#include "orvane/core/storage.h"
#include "orvane/core/testing/file_size_limit.h"
#include "orvane/documents/internal/plugins/adapter_ref.h"
#include "orvane/documents/internal/plugins/package_adapter.h"
#include "orvane/documents/testing/document_test.h"
#include "orvane/documents/testing/test_plugin.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {
namespace {

using ::testing::HasSubstr;
using ::testing::UnorderedElementsAre;

// Offers two views of a package. `LoadPackage` goes through the library's load, while
// `GetMembers`, `Write` and `ReadMember` work on the storage directly, so a test can prepare or
// see what a load wouldn't show.
class PackageTest : public DocumentTest {
 protected:
  // Calls the library's own `Load`, which fills an array, since the fixture's `Load` refuses a
  // package. Returns the first document, or null if there is none. `messages` is replaced in
  // either case.
  Object* LoadPackage(std::string const& path) {
    Array<Handle> documents;
    messages = JoinMessages(orvane_api::Load(path.c_str(), documents, &options));
    Object* const document = documents.GetSize() > 0 ? documents[0].GetObject() : nullptr;
    if (document) Own(document);
    return document;
  }
  // Reads the attribute "name" of the element "id100", by which these tests tell documents apart.
  // It isn't a file name; a document that hasn't been changed gives "id100" here, too.
  static std::string GetName(Object* document) {
    String name;
    document->ResolveId("id100")->GetAttributeValue("name", name);
    return ToUtf8(name.View());
  }
  static void Change(Object* document, char const* name) {
    document->ResolveId("id100")->SetAttributeValue("name", String(name));
  }
  // Links two documents through their objects, without a text that names a file. The save has to
  // work out where the target goes and how to refer to it.
  static void Connect(Object* from, Object* to, char const* instance = "id5") {
    from->ResolveId(instance)->SetAttributeValue("instanceTypeRef",
                                                 Reference(Handle(to->ResolveId("id100"))));
  }
  std::vector<std::string> GetMembers(char const* package) const {
    FileStream file((folder / package).c_str(), kReadMode);
    // Declared after the file and so destroyed before it, since the storage works on that file.
    Storage storage(&file);
    Array<String> names;
    storage.GetStreamNames(names);
    std::vector<std::string> members;
    for (String const& name : names) members.push_back(ToUtf8(name.View()));
    return members;
  }
  void Write(char const* package, std::vector<std::pair<char const*, std::string>> const& members) const {
    FileStream file((folder / package).c_str(), kReadMode | kWriteMode | kCreateMode);
    Storage storage(&file);
    for (auto const& [name, text] : members) {
      MemoryStream contents;
      contents.Write(text.data(), static_cast<int>(text.size()), 1, 0);
      // Writing has left the position at the end, but the storage needs the text from its start.
      contents.Rewind();
      EXPECT_EQ(JoinMessages(storage.AddStream(name, &contents)), "");
    }
  }
  // Returns "none" for a member that can't be opened. It reads at most 1048576 bytes, so the rest
  // of a longer member is cut off.
  std::string ReadMember(char const* package, char const* member) const {
    FileStream file((folder / package).c_str(), kReadMode);
    Storage storage(&file);
    Stream* stream = nullptr;
    if (!storage.GetStream(member, stream).Ok()) return "none";
    // The stream belongs to the caller. Declared after the storage, the owner deletes it before
    // the storage goes.
    std::unique_ptr<Stream> const owner(stream);
    std::string text(1 << 20, '\0');
    text.resize(stream->Read(text.data(), static_cast<int>(text.size()), 1, 0));
    return text;
  }
};

TEST_F(PackageTest, HoldsADocumentWithAnother) {
  Object* top = Load(MakeDocument({{"id5", ""}}));
  Object* part = Load(MakeDocument({}));
  Change(part, "part");
  Connect(top, part);
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  EXPECT_EQ(folder.CountFiles(), 1);
  EXPECT_EQ(GetMembers("a.vlb").size(), 2u);
  // Each round loads the package under another name than it was saved with, so the references
  // inside mustn't depend on the file's name. The second round starts from what the first has
  // written.
  for (char const* change : {"one", "two"}) {
    std::filesystem::rename(folder / "a.vlb", folder / "b.vlb");
    top = LoadPackage(folder / "b.vlb");
    EXPECT_EQ(messages, "");
    ASSERT_TRUE(top);
    ASSERT_TRUE(GetTarget(top, "id5"));
    part = GetTarget(top, "id5")->GetRoot();
    EXPECT_EQ(GetName(part), "part");
    // For the first save only the part differs from the file, for the second both documents do.
    // The count of two afterwards shows that members are replaced, not added.
    Change(part, "other");
    EXPECT_EQ(Save(top, folder / "b.vlb"), "");
    Change(part, "part");
    Change(top, change);
    EXPECT_EQ(Save(top, folder / "b.vlb"), "");
    EXPECT_EQ(GetMembers("b.vlb").size(), 2u);
    EXPECT_THAT(ReadMember("b.vlb", "RootDef"), HasSubstr(change));
    std::filesystem::rename(folder / "b.vlb", folder / "a.vlb");
  }
}

TEST_F(PackageTest, IsNotNeededByWhatIsSavedBesideItLater) {
  std::filesystem::create_directory(folder / "out");
  folder.Write("end.xml", MakeDocument({}));
  folder.Write("mid.xml", MakeDocument({{"id5", "end.xml#id100"}}));
  Object* const top =
      Load(folder.Write("top.xml", MakeDocument({{"id5", "mid.xml#id100"}, {"id6", "end.xml#id100"}})));
  Change(GetTarget(top, "id6")->GetRoot(), "changed");
  // This puts the changed "end.xml" into the package along with "mid.xml". The top, saved beside
  // the package next, refers to both documents and still mustn't lead into it.
  EXPECT_EQ(Save(GetTarget(top, "id5")->GetRoot(), folder / "out/mid.vlb"), "");
  EXPECT_EQ(Save(top, folder / "out/top.xml"), "");
  EXPECT_EQ(folder.Read("out/top.xml").find(".vlb"), std::string::npos);
}

TEST_F(PackageTest, HoldsDocumentsWhoseNamesDifferOnlyInCase) {
  // The third name differs only in case from "RootDef", the member that holds the top document.
  std::pair<char const*, char const*> const parts[] = {
      {"id5", "Bolt.xml"}, {"id6", "bolt.xml"}, {"id7", "rootdef.xml"}};
  Object* top = Load(MakeDocument({{"id5", ""}, {"id6", ""}, {"id7", ""}}));
  for (auto const& [instance, name] : parts) {
    // Each file is written and loaded before the next: where file names ignore case, "bolt.xml"
    // overwrites "Bolt.xml", which has been read by then.
    folder.Write(name, MakeDocument({}));
    Object* const part = Load(folder / name);
    // The change makes the save store the part, and the name reveals after loading whether two
    // parts were mixed up.
    Change(part, name);
    Connect(top, part, instance);
  }
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  top = LoadPackage(folder / "a.vlb");
  EXPECT_EQ(GetName(top), "id100");
  for (auto const& [instance, name] : parts) {
    ASSERT_TRUE(GetTarget(top, instance)) << messages;
    EXPECT_EQ(GetName(GetTarget(top, instance)->GetRoot()), name);
  }
}

TEST_F(PackageTest, GoesBackToAFileWithoutAnExtension) {
  Object* top = Load(MakeDocument({}));
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  std::filesystem::rename(folder / "a.vlb", folder / "a");
  // The file's name no longer tells the format, so the option has to.
  options.Set("format", "VLB");
  top = LoadPackage(folder / "a");
  Change(top, "new");
  EXPECT_EQ(Save(top, folder / "a"), "");
  EXPECT_EQ(GetName(LoadPackage(folder / "a")), "new");
  options.Set("format", "ORVANE");
  // With another format the save is expected at "a.orvane", although the path given is still "a".
  EXPECT_EQ(Save(top, folder / "a"), "");
  EXPECT_TRUE(std::filesystem::exists(folder / "a.orvane"));
}

/// Counts the files that are opened.
class CountingResolver : public URIResolver {
 public:
  void Process(PluginProcessData* data) override {
    // Adds 1 for a request to open and 0 for others, then leaves the work to the base class.
    opened += data->operation == kOpen;
    URIResolver::Process(data);
  }
  int opened = 0;
};

TEST_F(PackageTest, IsOpenedOnceForALoad) {
  Object* documents[4];
  for (Object*& document : documents) document = Load(MakeDocument({{"id5", ""}}));
  // Makes a ring from 0 to 1, 2, 3 and back to 0, so a save of the first document takes in all
  // four.
  for (int i = 0; i < 4; ++i) Connect(documents[i], documents[(i + 1) % 4]);
  EXPECT_EQ(Save(documents[0], folder / "a.vlb"), "");
  CountingResolver resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  Object* last = LoadPackage(folder / "a.vlb");
  EXPECT_EQ(messages, "");
  // Four steps lead once round the ring, so every member has been reached before the count is
  // checked.
  for (int i = 0; i < 4; ++i) last = GetTarget(last, "id5")->GetRoot();
  EXPECT_EQ(resolver.opened, 1);
  options.DeleteConfigurations();
  // The fixture's `Load` takes a package if the part behind "#" names the document inside it.
  EXPECT_TRUE(Load(folder / "a.vlb#ORVANE(VLB-doc/RootDef/ORVANE-doc)")) << messages;
}

TEST_F(PackageTest, RefersToFilesBesideIt) {
  std::filesystem::create_directory(folder / "lib");
  folder.Write("o.xml", MakeDocument({}));
  folder.Write("lib/o.xml", MakeDocument({}));
  // Both files have the same name, so the reference has to keep the folder as well.
  for (char const* name : {"o.xml", "lib/o.xml"}) {
    Object* top = Load(MakeDocument({{"id5", ""}}));
    Connect(top, Load(folder / name));
    EXPECT_EQ(Save(top, folder / "a.vlb"), "");
    top = LoadPackage(folder / "a.vlb");
    EXPECT_EQ(messages, "");
    EXPECT_TRUE(GetTarget(top, "id5")) << GetText(top, "id5");
    // The target is unchanged and has a file of its own, so it stays outside the package.
    EXPECT_EQ(GetMembers("a.vlb"), std::vector<std::string>{"RootDef"});
  }
}

TEST_F(PackageTest, HoldsWhatAnotherSaveHasWrittenBesideIt) {
  folder.Write("top.xml", MakeDocument({{"id5", "part.xml#id100"}, {"id6", ""}}));
  folder.Write("part.xml", MakeDocument({}));
  Object* const top = Load(folder / "top.xml");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  // The first save already stores the changed part as a file beside "variant.xml". Both packages
  // must take it in nevertheless, rather than refer to that file.
  for (char const* name : {"variant.xml", "a.vlb", "b.vlb"}) EXPECT_EQ(Save(top, folder / name), "");
  for (char const* name : {"a.vlb", "b.vlb"}) {
    EXPECT_THAT(GetMembers(name), UnorderedElementsAre("RootDef", "part")) << name;
  }

  // The same again with a document that has no file at first: with the root and "part" it makes
  // three members.
  Connect(top, Load(MakeDocument({})), "id6");
  for (char const* name : {"variant.xml", "a.vlb"}) EXPECT_EQ(Save(top, folder / name), "");
  EXPECT_EQ(GetMembers("a.vlb").size(), 3u);
}

TEST_F(PackageTest, KeepsTheTextOfReferencesThatNameNoMember) {
  std::filesystem::create_directory(folder / "lib");
  Write("lib/p.vlb", {{"RootDef", MakeDocument({})}});
  // The package exists but has no member "i". The last two texts lead through ".." back to the
  // folder they start from, so a save that worked out the path anew would shorten them.
  for (std::string const text : {"p.vlb#ORVANE(i)", "../lib/p.vlb#ORVANE(i)", "../lib/p.vlb#i"}) {
    folder.Write("lib/top.xml", MakeDocument({{"id5", text}}));
    Object* const top = Load(folder / "lib/top.xml");
    EXPECT_NE(messages, "") << text;
    Save(top, folder / "lib/top.xml");
    // The quotes make the whole value count: the first text is also the end of the second.
    EXPECT_THAT(folder.Read("lib/top.xml"), HasSubstr("\"" + text + "\"")) << messages;
  }
}

TEST_F(PackageTest, TellsWhenItReplacesWhatOthersChangeMeanwhile) {
  // Runs `change` just before the file is closed, as if somebody else wrote to the path during the
  // save.
  struct LateStream : ReplacingFileStream {
    LateStream(String const& path, std::function<void()> change)
        : ReplacingFileStream(path, kReadMode | kWriteMode), change(std::move(change)) {}
    int Close() override {
      // Leaves an empty function behind, so a second `Close` doesn't repeat the change.
      std::exchange(change, [] {})();
      return ReplacingFileStream::Close();
    }
    std::function<void()> change;
  };
  struct : URIResolver {
    void Process(PluginProcessData* data) override {
      // Only an open for writing gets the late stream; other requests go the usual way.
      bool const writes = data->operation == kOpen && *data->Get<unsigned>(kModeKey) & kWriteMode;
      if (!writes) return URIResolver::Process(data);
      *data->Get<Stream*>(kStreamKey) = new LateStream(*data->Get<String>(kPathKey), change);
    }
    std::function<void()> change = [] {};
  } colleague;
  Write("a.vlb", {{"RootDef", MakeDocument({})}});
  options.Set("uri_resolver/instance", "", &colleague);
  Object* const top = LoadPackage(folder / "a.vlb");
  // Set after the load, and copied into the stream when the save opens it.
  colleague.change = [&] { folder.Write("a.vlb", "theirs"); };
  EXPECT_THAT(Save(top, folder / "a.vlb"), HasSubstr("was changed since it was read"));
}

TEST_F(PackageTest, KeepsWhatIsNotWritten) {
  Write("a.vlb", {{"RootDef", MakeDocument({})}, {"shape.qj", "any bytes"}});
  Object* top = LoadPackage(folder / "a.vlb");
  // No document refers to "shape.qj", so the save itself has to carry it over, both back into its
  // own package and into a new one.
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  EXPECT_EQ(Save(top, folder / "b.vlb"), "");
  for (char const* name : {"a.vlb", "b.vlb"}) {
    EXPECT_THAT(GetMembers(name), UnorderedElementsAre("RootDef", "shape.qj"));
    EXPECT_EQ(ReadMember(name, "shape.qj"), "any bytes");
  }

  // This document wasn't loaded from the package, so its save replaces the package as a whole and
  // "shape.qj" goes.
  Object* other = Load(MakeDocument({}));
  EXPECT_EQ(Save(other, folder / "a.vlb"), "");
  EXPECT_THAT(GetMembers("a.vlb"), UnorderedElementsAre("RootDef"));
}

TEST_F(PackageTest, KeepsAMemberOfWhichSomethingWasSkipped) {
  std::string bolt = MakeDocument({});
  // The load skips this element, so writing the document back from its objects would lose it.
  bolt.insert(bolt.find("</InstanceGraph>"), "<Price of=\"id100\"/>");
  std::string const reference = "#ORVANE(VLB-doc/bolt/ORVANE-doc/id100)";
  Write("a.vlb", {{"RootDef", MakeDocument({{"id5", reference}})}, {"bolt", bolt}});
  Object* const top = LoadPackage(folder / "a.vlb");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  // The first save reports the member that it can't update; the second has nothing more to report.
  EXPECT_THAT(Save(top, folder / "a.vlb"), HasSubstr("4 Can't update"));
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  // The member keeps its text byte for byte, yet the root's reference now leads to the changed
  // document. That one must therefore be stored in another place.
  EXPECT_EQ(ReadMember("a.vlb", "bolt"), bolt);
  EXPECT_EQ(GetName(GetTarget(LoadPackage(folder / "a.vlb"), "id5")->GetRoot()), "new");
}

TEST_F(PackageTest, IsSavedElsewhereAsAWhole) {
  Object* top = Load(MakeDocument({{"id5", ""}}));
  Connect(top, Load(MakeDocument({})));
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  for (char const* name : {"b.vlb", "c.xml"}) {
    // Loads afresh for each target, so the second save doesn't depend on what the first has left
    // in the objects.
    top = LoadPackage(folder / "a.vlb");
    EXPECT_EQ(Save(top, folder / name), "");
  }
  // From here on, a reference that still led to the old package would fail.
  std::filesystem::remove(folder / "a.vlb");
  EXPECT_TRUE(GetTarget(LoadPackage(folder / "b.vlb"), "id5")) << messages;
  EXPECT_TRUE(GetTarget(LoadPackage(folder / "c.xml"), "id5")) << messages;
  // These are "b.vlb", "c.xml" and a file for the other document, which a plain document can't
  // take in.
  EXPECT_EQ(folder.CountFiles(), 3);
}

TEST_F(PackageTest, IsReplacedByADocumentThatAnotherHadReplacedThere) {
  Object* const first = Load(MakeDocument({}));
  Object* const second = Load(MakeDocument({{"id5", ""}}));
  Change(second, "second");
  Connect(second, Load(MakeDocument({})));
  // The third save must write again, although `first` hasn't changed since it was saved to this
  // path: `second` has taken its place meanwhile.
  for (Object* document : {first, second, first}) EXPECT_EQ(Save(document, folder / "a.vlb"), "");
  EXPECT_EQ(GetMembers("a.vlb").size(), 1u);
  Object* const top = Load(MakeDocument({{"id5", ""}}));
  // `second` was last saved to "a.vlb", which now holds `first`. A reference to that place would
  // load the wrong document, with the name "id100".
  Connect(top, second);
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(GetName(GetTarget(Load(folder / "top.xml"), "id5")->GetRoot()), "second");
}

TEST_F(PackageTest, KnowsTheFormerNameOfItsRoot) {
  std::string const reference = "#ORVANE(VLB-doc/RootDef/ORVANE-doc/id100)";
  // The root is stored as "qZVDef", yet "bolt" refers to it as "RootDef". That reference must
  // still reach the root that was loaded, not fail or load another copy.
  Write("a.vlb", {{"qZVDef", MakeDocument({{"id5", "#ORVANE(VLB-doc/bolt/ORVANE-doc/id100)"}})},
                  {"bolt", MakeDocument({{"id5", reference}})}});
  Object* top = LoadPackage(folder / "a.vlb");
  EXPECT_EQ(messages, "");
  ASSERT_TRUE(top && GetTarget(top, "id5"));
  EXPECT_EQ(GetTarget(GetTarget(top, "id5")->GetRoot(), "id5"), top->ResolveId("id100"));
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  // The save stores the root as "RootDef" and leaves nothing under the former name.
  EXPECT_THAT(GetMembers("a.vlb"), UnorderedElementsAre("RootDef", "bolt"));
}

TEST_F(PackageTest, SaysThatItIsNoDocument) {
  EXPECT_EQ(Save(Load(MakeDocument({})), folder / "a.vlb"), "");
  EXPECT_FALSE(Load(folder / "a.vlb"));
  // Other messages may come first, but the last one has to tell how to name the root document.
  EXPECT_TRUE(messages.ends_with("|!4 \"" + folder / "a.vlb" +
                                 "\" is a package, which Load reads. With "
                                 "\"#ORVANE(VLB-doc/RootDef/ORVANE-doc)\" behind its name, it means the root "
                                 "document."))
      << messages;
}

TEST_F(PackageTest, ReportsEachFault) {
  Write("a.vlb", {{"other", "any"}});
  EXPECT_FALSE(LoadPackage(folder / "a.vlb"));
  EXPECT_EQ(messages, "!2 Unable to find 'RootDef' stream in storage");
  EXPECT_FALSE(LoadPackage(folder / "none.vlb"));
  EXPECT_EQ(messages, "!2 Cannot open file: " + folder / "none.vlb" + "|!4 Cannot open VLB file");
  folder.Write("b.vlb", "no package");
  EXPECT_FALSE(LoadPackage(folder / "b.vlb"));
  EXPECT_THAT(messages, HasSubstr("!257 "));

  Object* top = Load(MakeDocument({}));
  EXPECT_EQ(Save(top->ResolveId("id2"), folder / "c.vlb"),
            "!6 Only saving of complete Orvane documents is supported");
  // These are "a.vlb" and "b.vlb": neither the failed load of "none.vlb" nor the refused save may
  // create a file.
  EXPECT_EQ(folder.CountFiles(), 2);
  // A port of the local machine on which nothing is expected to listen, so the test needs no
  // network.
  EXPECT_FALSE(LoadPackage("http://127.0.0.1:1/a.vlb"));
  EXPECT_EQ(messages, "!17 Sockets: failed to connect socket");
  Result result;
  // Here the adapter is used alone, with no other before it in the chain.
  PluginProcessData data(ORVANE_OP_ADAPTER_IMPORT);
  data.Set(kResultKey, &result);
  PackageAdapter().Process(&data);
  EXPECT_EQ(JoinMessages(result), "!4 VLB Adapter: Invalid chain.");
}

/// An adapter for another format. It deletes the stream that it has written without closing it.
class Shapes : public TestAdapter<Shapes> {
 public:
  void Process(PluginProcessData* data) override {
    // The branch for saving doesn't touch this, so a request to save can come without documents.
    auto* documents = data->Get<Array<Handle>>(kDocumentsKey);
    if (data->operation == ORVANE_OP_ADAPTER_LOAD) {
      // `release` gives the stream up to the handle, so it isn't deleted at the end of the
      // statement.
      documents->Add(Handle(Open(0x30001).release(), "SHAPE"));
    } else if (data->operation == ORVANE_OP_ADAPTER_LOCATE) {
      // Whatever the reference asks for, the answer is the data as a whole.
      data->Get<Array<Handle>>(kTargetsKey)->Add((*documents)[0]);
    } else if (data->operation == ORVANE_OP_ADAPTER_SAVE) {
      EXPECT_TRUE(Open(0x10002)->Write("shape", 5, 1, 0));
    } else {
      Adapter::Process(data);
    }
  }

 private:
  // Asks the adapter before this one in the chain for a stream. The request carries the address of
  // `stream`, through which the answer comes back; it stays null if none is given. The result
  // belongs to the caller.
  std::unique_ptr<Stream> Open(unsigned mode) {
    Stream* stream = nullptr;
    PluginProcessData request(ORVANE_OP_ADAPTER_GET);
    request.Set(kModeKey, &mode);
    request.Set(kStreamKey, &stream);
    GetPrevious()->Process(&request);
    return std::unique_ptr<Stream>(stream);
  }
};

TEST_F(PackageTest, HoldsDataOfOtherFormats) {
  TestPlugin<Shapes> plugin({.name = "SHAPE", .extensions = "shape"});
  folder.Write("top.xml", MakeDocument({{"id5", "a.shape"}}));
  folder.Write("a.shape", "shape");
  Object* top = Load(folder / "top.xml");
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  // The dot of "a.shape" becomes an underscore in the member's name.
  EXPECT_THAT(GetMembers("a.vlb"), UnorderedElementsAre("RootDef", "a_shape"));
  EXPECT_EQ(ReadMember("a.vlb", "a_shape"), "shape");
  top = LoadPackage(folder / "a.vlb");
  EXPECT_EQ(messages, "");
  // Saves back to its own package, to a new one, and to that one again. Each time the data must be
  // there exactly once.
  for (char const* name : {"a.vlb", "b.vlb", "b.vlb"}) {
    EXPECT_EQ(Save(top, folder / name), "");
    EXPECT_EQ(GetMembers(name).size(), 2u);
  }
  top = LoadPackage(folder / "b.vlb");
  Reference shape;
  top->ResolveId("id5")->GetAttributeValue("instanceTypeRef", shape);
  EXPECT_EQ(shape.GetHandles().GetSize(), 1) << GetText(top, "id5");
}

/// The save stores the shape before it writes the document that would get the same name.
TEST_F(PackageTest, HoldsADocumentBesideDataOfTheSameName) {
  TestPlugin<Shapes> plugin({.name = "SHAPE", .extensions = "shape"});
  folder.Write("a.shape", "shape");
  folder.Write("a_shape.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "a.shape"}, {"id6", "mid.xml#id100"}}));
  folder.Write("mid.xml", MakeDocument({{"id5", "a.shape"}, {"id6", "a_shape.xml#id100"}}));
  Object* const top = Load(folder / "top.xml");
  Object* const mid = GetTarget(top, "id6")->GetRoot();
  // The change brings this document into the package, and "mid.xml", which refers to it, comes
  // along. With the root and the shape that makes four members, two of which would be called
  // "a_shape".
  Change(GetTarget(mid, "id6")->GetRoot(), "new");
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  EXPECT_EQ(GetMembers("a.vlb").size(), 4u);
}

TEST_F(PackageTest, MakesNamesThatMembersCanHave) {
  TestPlugin<Shapes> plugin({.name = "SHAPE"});
  std::string const text(40, 'n');
  {
    Pointer place((folder / "a.vlb").c_str());
    place.EnsureFormat("VLB");
    // Destroyed at the end of this block, before the names are read from the file.
    AdapterRef const package(place, nullptr);
    // Dots and spaces become underscores, and a name already taken gets a number. Case doesn't
    // count: "A_B_C" meets both "a_b_c" and "a_b_c1" and so ends in 2. A long name is cut to 25
    // characters before the number is added, which makes 26 in the last case.
    for (auto const& [name, expected] : {std::pair<std::string, std::string>{"a.b c", "a_b_c"},
                                         {"a.b c", "a_b_c1"},
                                         {"A_B_C", "A_B_C2"},
                                         {text, text.substr(0, 25)},
                                         {text, text.substr(0, 25) + "1"}}) {
      AdapterRef const shape("SHAPE", package.GetAdapter());
      shape->SetContext(name.c_str());
      PluginProcessData data(ORVANE_OP_ADAPTER_SAVE);
      shape->Process(&data);
      // The save puts the name that it has chosen into the adapter's context.
      EXPECT_EQ(shape->GetContext(), expected.c_str());
    }
  }
  EXPECT_EQ(GetMembers("a.vlb").size(), 5u);
}

TEST_F(PackageTest, StaysWholeWhenASaveFails) {
  Object* top = Load(MakeDocument({}));
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  std::string const old = folder.Read("a.vlb");
  Change(top, "new");
  // One limit stops the save at its very start, the other on the way.
  for (std::size_t size : {std::size_t{1}, old.size() / 2}) {
    std::string errors;
    {
      // Holds for the save alone and ends with the block, before the files are compared.
      FileSizeLimit const limit(size);
      errors = Save(top, folder / "a.vlb");
    }
    EXPECT_THAT(errors, HasSubstr("!"));
    EXPECT_EQ(folder.Read("a.vlb"), old);
    // A failed save may not leave a half-written file beside the package either.
    EXPECT_EQ(folder.CountFiles(), 1);
  }
  // The document must still count as changed after the failures, or this save could leave the old
  // name in the file.
  EXPECT_EQ(Save(top, folder / "a.vlb"), "");
  EXPECT_EQ(GetName(LoadPackage(folder / "a.vlb")), "new");
}

}  // namespace
}  // namespace orvane_api
