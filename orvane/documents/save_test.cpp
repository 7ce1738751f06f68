/*
 * Saves documents that refer to each other, and checks the files, the references in them and the
 * messages. The usual path is to write files into `folder`, load them, change or connect the
 * documents in memory, save one of them, and load it again to see where its references lead. The
 * question is mostly what becomes of a neighbour: it keeps its file, has it updated, or goes to a
 * new file because the old one belongs to somebody else by now. Modes and resolvers that a test
 * puts into `options` hold for its later loads and saves.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/inotify.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <memory>
#include <random>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "orvane/core/file_stream.h"
#include "orvane/core/testing/file_size_limit.h"
#include "orvane/documents/testing/document_test.h"
#include "orvane/documents/testing/test_plugin.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {
namespace {

using ::testing::HasSubstr;

// Adds the steps that the tests share. They rely on the ids that `MakeDocument` gives: instances
// such as "id5" refer to a part by "instanceTypeRef", and the name of the part "id100" serves as
// the name of the document.
class SaveTest : public DocumentTest {
 protected:
  // Refers to the part by a handle and gives no text, so the save has to find the file name
  // itself. Both elements must exist, since neither is checked for null.
  static void Connect(Object* from, Object* to, char const* instance = "id5") {
    from->ResolveId(instance)->SetAttributeValue("instanceTypeRef",
                                                 Reference(Handle(to->ResolveId("id100"))));
  }
  // Makes a document differ from its file in a way that `GetName` can read back. A part that was
  // never renamed has its id as its name, so "id100" stands for the unchanged state.
  static void Change(Object* document, std::string const& name) {
    document->ResolveId("id100")->SetAttributeValue("name", String(name.c_str()));
  }
  static std::string GetName(Object* document) {
    String name;
    document->ResolveId("id100")->GetAttributeValue("name", name);
    return ToUtf8(name.View());
  }
  /// The names of all documents that are reached, each with the numbers of those to which it refers.
  static std::string Describe(Object* document) {
    std::vector<Object*> reached = {document};
    std::string text;
    // The list grows while it is walked, so this goes by index: `push_back` may invalidate
    // iterators. Documents come in the order in which they are first reached.
    for (std::size_t i = 0; i < reached.size(); ++i) {
      text += GetName(reached[i]);
      for (char const* instance : {"id5", "id6"}) {
        Object* const target = GetTarget(reached[i], instance);
        if (target) reached.push_back(target->GetRoot());
        // The root was just put at the end, so a target is always found. If it is found further
        // ahead, it was known already and the new entry goes away. Two documents that refer to
        // each other by "id5" thus get the numbers 1 and 0 there. Without a target, the search for
        // null ends behind the list and gives the count so far.
        auto const known = std::find(reached.begin(), reached.end(), target ? target->GetRoot() : nullptr);
        if (target && known != reached.end() - 1) reached.pop_back();
        text += " " + std::to_string(known - reached.begin());
      }
      text += "\n";
    }
    return text;
  }
};

TEST_F(SaveTest, SavesBesideWithoutCopies) {
  std::filesystem::create_directory(folder / "lib");
  std::string const text = MakeDocument({{"id5", "lib/o.xml#id100"}, {"id6", "top.xml"}});
  folder.Write("top.xml", text);
  folder.Write("lib/o.xml", MakeDocument({}));
  Object* top = Load(folder / "top.xml");
  ASSERT_TRUE(top);
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("instanceTypeRef=\"lib/o.xml#id100\""));
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("instanceTypeRef=\"top.xml\""));
  std::filesystem::create_directory(folder / "other");
  EXPECT_EQ(Save(top, folder / "other/copy.xml"), "");
  // Seen from "other", the library lies one folder up. The text of the reference changes, but the
  // library doesn't.
  EXPECT_THAT(folder.Read("other/copy.xml"), HasSubstr("instanceTypeRef=\"../lib/o.xml#id100\""));
  // These are top.xml, lib/o.xml and other/copy.xml. A copy of the unchanged library would be a
  // fourth.
  EXPECT_EQ(folder.CountFiles(), 3);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder / "other"), {}), 1);
  Object* copy = Load(folder / "other/copy.xml");
  EXPECT_EQ(messages, "");
  EXPECT_TRUE(GetTarget(copy, "id5"));
}

TEST_F(SaveTest, NeverOverwritesAFileOfSomebodyElse) {
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("lib.xml", MakeDocument({}));
  folder.Write("lib.orvane", "mine");
  Object* top = Load(folder / "top.xml");
  GetTarget(top, "id5")->SetAttributeValue("name", String("new"));
  // The changed library goes beside copy.xml and would be called lib.orvane. No load has read the
  // file of that name, so the save must take it for somebody else's and add "_0" to its own.
  EXPECT_EQ(Save(top, folder / "copy.xml"), "");
  EXPECT_EQ(folder.Read("lib.orvane"), "mine");
  EXPECT_THAT(folder.Read("copy.xml"), HasSubstr("instanceTypeRef=\"lib_0.orvane#id100\""));
}

TEST_F(SaveTest, SavesDocumentsMadeInMemory) {
  Object* a = Load(MakeDocument({{"id5", ""}}));
  Object* b = Load(MakeDocument({{"id5", ""}}));
  ASSERT_TRUE(a && b);
  a->ResolveId("id5")->SetAttributeValue("instanceTypeRef", Reference(Handle(b->ResolveId("id100"))));
  b->ResolveId("id5")->SetAttributeValue("instanceTypeRef", Reference(Handle(a->ResolveId("id100"))));
  // The element to which `b` refers loses its id, and yet the reference must find it again after
  // the save.
  a->ResolveId("id100")->SetId("");
  EXPECT_EQ(Save(a, folder / "a.xml"), "");
  EXPECT_EQ(folder.CountFiles(), 2);
  Object* read = Load(folder / "a.xml");
  EXPECT_EQ(messages, "");
  Object* other = GetTarget(read, "id5");
  ASSERT_TRUE(other);
  ASSERT_TRUE(GetTarget(other->GetRoot(), "id5"));
  // The documents refer to each other. The load must close the circle with the object that it is
  // reading, instead of reading a.xml a second time.
  EXPECT_EQ(GetTarget(other->GetRoot(), "id5")->GetRoot(), read);
}

TEST_F(SaveTest, KeepsADocumentAsThePartOfAnInstance) {
  folder.Write("lib.xml", MakeDocument({}));
  Object* top = Load(MakeDocument({{"id5", ""}}));
  // The target is the document itself and not an element with an id, so the text can name no more
  // than the file.
  top->ResolveId("id5")->SetAttributeValue("partRef", Reference(Handle(Load(folder / "lib.xml"))));
  // The second round saves what the first has written and read, which shows that the reference
  // also survives a repetition.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    top = Load(folder / "top.xml");
    Reference part;
    top->ResolveId("id5")->GetAttributeValue("partRef", part);
    EXPECT_TRUE(part.GetHandle().GetObject()) << folder.Read("top.xml");
  }
}

TEST_F(SaveTest, KeepsTheOldFileWhenASaveIsKilled) {
  std::vector<std::pair<std::string, std::string>> instances;
  // 199000 instances keep the save busy long enough to be killed in the middle.
  for (int i = 1000; i < 200000; ++i) instances.emplace_back("id" + std::to_string(i), "#id100");
  Object* top = Load(MakeDocument(instances));
  std::string const old = MakeDocument({});
  folder.Write("top.xml", old);
  pid_t const child = fork();
  if (child == 0) {
    top->Save((folder / "top.xml").c_str(), nullptr);
    // Leaves without running destructors and exit handlers, which are the business of the parent
    // process.
    _exit(0);
  }
  // Waits for a second file in the folder, which shows that the save has begun to write beside
  // top.xml. The loop also ends when the child does, so it can't hang.
  while (folder.CountFiles() < 2 && waitpid(child, nullptr, WNOHANG) == 0) {
  }
  kill(child, SIGKILL);
  waitpid(child, nullptr, 0);
  EXPECT_EQ(folder.Read("top.xml"), old);
}

/// A process that is killed between the two replacements leaves the part in both files, never in none.
TEST_F(SaveTest, PutsTheFileThatGainsAPartInPlaceFirst) {
  // In the first round the part goes from lib.xml to top.xml, in the second the other way. The
  // file that gains it must be the first to be replaced.
  for (bool const isTaken : {true, false}) {
    folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}, {"id101"}));
    folder.Write("lib.xml", MakeDocument({}, {"id100", "id102"}));
    Object* const top = Load(folder / "top.xml");
    Object* const lib = GetTarget(top, "id5")->GetRoot();
    Object* const part = isTaken ? lib->ResolveId("id102") : top->ResolveId("id101");
    part->SetOwner(nullptr);
    EXPECT_EQ(JoinMessages(part->SetOwner((isTaken ? top : lib)->ResolveId("id2"))), "");

    // The watch begins after the test has written its own files, so the first event belongs to the
    // save. `IN_MOVED_TO` reports a rename into the folder, by which a finished file takes its
    // place.
    int const events = inotify_init1(IN_NONBLOCK);
    inotify_add_watch(events, (folder / "").c_str(), IN_MOVED_TO);
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    // The kernel fills in records of variable length, each with the name behind it. The buffer
    // needs their alignment and room for at least one.
    alignas(inotify_event) char first[4096];
    // The descriptor doesn't block, so a save that renames nothing fails here instead of stopping
    // the test.
    ASSERT_GT(read(events, first, sizeof first), 0);
    close(events);
    EXPECT_STREQ(reinterpret_cast<inotify_event*>(first)->name, isTaken ? "top.xml" : "lib.xml");
  }
}

TEST_F(SaveTest, ReportsWhatItCannotSave) {
  Object* top = Load(MakeDocument({}));
  std::string const place = folder / "a.xml";
  // There is no adapter for "NONE". The missing adapter is reported first, then the failure of the
  // whole save. Both texts show the locator completed by the document inside, "/ORVANE-doc".
  EXPECT_EQ(Save(top, place + "#ORVANE(NONE-doc)"), "517 Missing Adapter (NONE), resolving: " + place +
                                                        "#ORVANE(NONE-doc/ORVANE-doc)|!4 Unable to save: \"" +
                                                        place + "#ORVANE(NONE-doc/ORVANE-doc)\"");
  EXPECT_EQ(Save(top, place + "#ORVANE(STREAM-doc/0/ORVANE-doc)"),
            "!4 ORVANE Adapter: Exception whilst saving stream 0: There is no stream to write to");
  // Neither failure may leave a file, not even an empty one.
  EXPECT_EQ(folder.CountFiles(), 0);
}

TEST_F(SaveTest, WritesOverTheFileThatTheCallerNames) {
  Object* top = Load(MakeDocument({}));
  std::filesystem::create_directory(folder / "what?");
  // A colon could end a scheme and a question mark begin a query, but the caller gives paths, in
  // which both are ordinary characters.
  for (char const* name : {"a:b.xml", "what?/a.xml"}) {
    folder.Write(name, "old");
    EXPECT_EQ(Save(top, folder / name), "");
    EXPECT_NE(folder.Read(name), "old") << name;
  }
  // Two files mean that each save hit the one it was told, and left nothing beside it.
  EXPECT_EQ(folder.CountFiles(), 2);
  // /dev/full can be opened, but each write to it fails as if the disk were full. So this error
  // comes from the writing and not from the opening.
  std::filesystem::create_symlink("/dev/full", folder / "device");
  EXPECT_THAT(Save(top, folder / "device"),
              HasSubstr("!4 ORVANE Adapter: Exception whilst saving stream device"));
}

/// "%20" means a blank in a URL, but not in a path. "%3F" and "%23" stay, since "?" would begin a query and
/// "#" a fragment.
TEST_F(SaveTest, FindsTheFileThatAnAddressMeans) {
  folder.Write("My model.xml", MakeDocument({}));
  // This is what would be left of "a?b.xml" and "a#b" if the names were decoded first and then cut
  // at the query or fragment. The last two saves must not touch it.
  folder.Write("a", "mine");
  Object* const top = Load("file://" + folder / "My%20model.xml");
  Change(top, "new");
  EXPECT_EQ(Save(top, "file://" + folder / "My%20model.xml"), "");
  EXPECT_EQ(GetName(Load(folder / "My model.xml")), "new");
  // Without a scheme this is a path, so "%25" belongs to the name and isn't decoded to "%".
  EXPECT_EQ(Save(top, folder / "100%25.xml"), "");
  EXPECT_TRUE(std::filesystem::exists(folder / "100%25.xml"));
  for (char const* name : {"a%3Fb.xml", "a%23b"}) Save(top, "file://" + folder / name);
  EXPECT_EQ(folder.Read("a"), "mine");
}

TEST_F(SaveTest, NamesNoLinkThroughWhichANeighbourWasLoaded) {
  std::filesystem::create_directories(folder / "team/lib");
  std::filesystem::create_symlink("team", folder / "mine");
  folder.Write("team/top.xml", MakeDocument({{"id5", "lib/bolt.xml#id100"}}));
  folder.Write("team/lib/bolt.xml", MakeDocument({}));
  // Loads through the link, so the neighbour is first known as mine/lib/bolt.xml. The save to
  // team/top.xml has to see that both are the same folder, or it would write a way through "mine".
  Object* const top = Load(folder / "mine/top.xml");
  Change(top, "new");
  EXPECT_EQ(Save(top, folder / "team/top.xml"), "");
  EXPECT_THAT(folder.Read("team/top.xml"), HasSubstr("\"lib/bolt.xml#id100\""));
}

TEST_F(SaveTest, WritesAFileWithoutAnExtensionForTheDocumentThatCameFromThere) {
  std::string const warning = "19 No adapter found for \"" + folder / "assembly" + "\". Assuming ORVANE.";
  folder.Write("assembly", MakeDocument({}));
  Object* const top = Load(folder / "assembly");
  Change(top, "new");
  // The name tells no format, hence the warning. But the document came from this very file, so
  // that is the one to update.
  EXPECT_EQ(Save(top, folder / "assembly"), warning);
  EXPECT_EQ(GetName(Load(folder / "assembly")), "new");
  EXPECT_EQ(folder.CountFiles(), 1);

  Object* const other = Load(MakeDocument({}));
  // This document didn't come from there. It goes to assembly.orvane, and the file without an
  // extension keeps the state of the first document.
  EXPECT_EQ(Save(other, folder / "assembly"), warning);
  EXPECT_EQ(GetName(Load(folder / "assembly")), "new");
  EXPECT_EQ(GetName(Load(folder / "assembly.orvane")), "id100");
}

/// A save to a pipe, a device or the program's output gives the document no new place.
TEST_F(SaveTest, KeepsThePlaceOfADocumentThatGoesOn) {
  folder.Write("lib.xml", MakeDocument({}));
  Object* const top = Load(MakeDocument({{"id5", ""}}));
  Object* const lib = Load(folder / "lib.xml");
  Connect(top, lib);
  Change(lib, "new");
  // The library must go on as the document of lib.xml, so that the save of `top` updates that file
  // and names it. If /dev/null became its place, the reference would lead there.
  Save(lib, "/dev/null");
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  Object* const part = GetTarget(Load(folder / "top.xml"), "id5");
  ASSERT_TRUE(part) << folder.Read("top.xml");
  EXPECT_EQ(GetName(part->GetRoot()), "new");
}

TEST_F(SaveTest, SavesADocumentAnewWhenItsFileIsGone) {
  URIResolver resolver;
  for (bool const isKnown : {false, true}) {
    if (isKnown) options.Set("uri_resolver/instance", "", &resolver);
    std::filesystem::create_directory(folder / "old");
    folder.Write("old/top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
    folder.Write("old/lib.xml", MakeDocument({}));
    Object* const top = Load(folder / "old/top.xml");
    // The library hasn't changed, but there is no file left to which a reference could lead. So
    // the save has to write it again beside the new top.xml.
    std::filesystem::remove_all(folder / "old");
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    // Takes the resolver out of the options before the load, which could otherwise get documents
    // that are still open and would prove nothing about the files.
    options.DeleteConfigurations();
    EXPECT_TRUE(GetTarget(Load(folder / "top.xml"), "id5")) << messages;
  }
}

TEST_F(SaveTest, SavesADocumentAnewWhenAnotherTakesItsFile) {
  std::filesystem::create_symlink("lib.xml", folder / "link.xml");
  // link.xml leads to lib.xml, so saving to either name takes the same file.
  for (char const* name : {"lib.xml", "link.xml"}) {
    folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id101"}}));
    folder.Write("lib.xml", MakeDocument({}, {"id101"}));
    Object* top = Load(folder / "top.xml");
    // The saved document takes the file of its own neighbour. The neighbour, though unchanged,
    // then needs another one.
    EXPECT_EQ(Save(top, folder / name), "");
    Object* read = Load(folder / name);
    EXPECT_EQ(messages, "");
    EXPECT_TRUE(read->ResolveId("id100"));
    Object* part = GetTarget(read, "id5");
    ASSERT_TRUE(part) << GetText(read, "id5");
    // The reference must have followed the neighbour to its new file, and not lead back into the
    // document that now lies in the old one.
    EXPECT_NE(part->GetRoot(), read);
  }
}

TEST_F(SaveTest, SavesADocumentAnewWhenAStrangerTookItsFile) {
  for (bool const wasRemoved : {false, true}) {
    folder.Write("lib.xml", MakeDocument({}));
    Object* lib = Load(folder / "lib.xml");
    Object* top = Load(MakeDocument({{"id5", ""}}));
    Connect(top, lib);
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    if (wasRemoved) std::filesystem::remove(folder / "lib.xml");
    Object* stranger = Load(MakeDocument({}));
    Change(stranger, "stranger");
    EXPECT_EQ(Save(stranger, folder / "lib.xml"), "");
    // `lib` is the same as before, but lib.xml holds the stranger by now. Without a new file for
    // `lib`, the reference would quietly lead to the stranger's part, which has the same id.
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    Object* const part = GetTarget(Load(folder / "top.xml"), "id5");
    ASSERT_TRUE(part);
    EXPECT_EQ(GetName(part->GetRoot()), "id100") << wasRemoved;
    EXPECT_EQ(GetName(Load(folder / "lib.xml")), "stranger");
  }
}

TEST_F(SaveTest, LeavesADocumentThatAnotherReplacesInAReference) {
  Object* const top = Load(MakeDocument({{"id5", ""}}));
  Object* const other = Load(MakeDocument({{"id5", ""}}));
  // Three documents without files get the names "0", "1" and "2" after their places in the array,
  // so the name read back tells which one a reference has reached.
  Object* parts[3];
  for (Object*& part : parts) {
    part = Load(MakeDocument({}));
    Change(part, std::to_string(&part - parts));
  }
  auto const getPart = [&](char const* name) {
    Object* const part = GetTarget(Load(folder / name), "id5");
    return part ? GetName(part->GetRoot()) : messages;
  };
  Connect(top, parts[0]);
  Connect(other, parts[0]);
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(Save(other, folder / "other.xml"), "");
  Connect(top, parts[1]);
  // `top` has no more use for the file of `parts[0]`, but other.xml still refers to it. So
  // `parts[1]` must get a file of its own instead of taking over that one.
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(getPart("top.xml"), "1");
  EXPECT_EQ(getPart("other.xml"), "0");

  // The same when another document replaces top.xml.
  Object* const anew = Load(MakeDocument({{"id5", ""}}));
  Connect(anew, parts[2]);
  Connect(top, parts[0]);
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  // `anew` takes top.xml away from `top`, and the file of `parts[2]` must not replace that of
  // `parts[0]`, which other.xml still names.
  EXPECT_EQ(Save(anew, folder / "top.xml"), "");
  EXPECT_EQ(Save(other, folder / "other.xml"), "");
  EXPECT_EQ(getPart("top.xml"), "2");
  EXPECT_EQ(getPart("other.xml"), "0");
}

TEST_F(SaveTest, GivesAChangedDocumentItsOwnNameFirst) {
  folder.Write("lib.orvane", MakeDocument({}));
  folder.Write("mid.xml", MakeDocument({{"id5", "lib.orvane#id100"}}));
  folder.Write("top.xml", MakeDocument({{"id5", ""}, {"id6", "mid.xml#id100"}}));
  Object* top = Load(folder / "top.xml");
  Object* const target = Load(MakeDocument({}))->ResolveId("id100");
  // The text names lib.orvane, but the handle leads to a document that has no file yet. So two
  // documents claim the name: this one, and the library that is reached through mid.xml.
  top->ResolveId("id5")->SetAttributeValue("instanceTypeRef", Reference("lib.orvane#id100", Handle(target)));
  auto const getEnd = [&] { return GetTarget(GetTarget(top, "id6")->GetRoot(), "id5")->GetRoot(); };
  Change(getEnd(), "new");
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  top = Load(folder / "top.xml");
  // The library owns the file and keeps it, although the reference to the new document comes first
  // in top.xml. The new document has to take another name.
  EXPECT_EQ(GetName(GetTarget(top, "id5")->GetRoot()), "id100");
  EXPECT_EQ(GetName(getEnd()), "new");
}

TEST_F(SaveTest, CutsNamesThatAreTooLong) {
  // Each "é" has two bytes, which makes 250, and 254 with ".xml". With ".orvane" it would be 257,
  // more than the 255 bytes that common file systems allow for a name.
  std::string name;
  while (name.size() < 250) name += "\xC3\xA9";
  folder.Write(name + ".xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", name + ".xml#id100"}}));
  Object* const top = Load(folder / "top.xml");
  for (char const* change : {"new", "newer"}) {
    Change(GetTarget(top, "id5")->GetRoot(), change);
    EXPECT_EQ(Save(top, folder / "copy.xml"), "");
    EXPECT_EQ(GetName(GetTarget(Load(folder / "copy.xml"), "id5")->GetRoot()), change);
  }
  // These are top.xml, the library, copy.xml and the changed library beside it. The second round
  // must find the shortened name of the first again, or there would be a fifth.
  EXPECT_EQ(folder.CountFiles(), 4);
}

TEST_F(SaveTest, LeavesAFileThatHoldsOtherDocuments) {
  // One file holds two documents, and an instance of the first refers to a part of the second by
  // "#id101".
  std::string const text =
      "<all>" + MakeDocument({{"id5", "#id101"}}) + MakeDocument({}, {"id101"}) + "</all>";
  folder.Write("two.orvane", text);
  folder.Write("top.xml", MakeDocument({{"id5", "two.orvane#id100"}}));
  Object* top = Load(folder / "top.xml");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  // Writing the changed document to its file would lose the other one. So the save reports that it
  // can't update the file, and puts the change into a new one to which top.xml refers from then
  // on.
  EXPECT_THAT(Save(top, folder / "top.xml"), HasSubstr("4 Can't update"));
  EXPECT_EQ(folder.Read("two.orvane"), text);
  Object* const part = GetTarget(Load(folder / "top.xml"), "id5")->GetRoot();
  EXPECT_EQ(GetName(part), "new");
  // The target doesn't lie in the new file with the instance, so a bare "#id101" would no longer
  // do.
  EXPECT_TRUE(GetTarget(part, "id5"));
}

/// A new file would lack the elements that no class describes.
TEST_F(SaveTest, LeavesAFileOfWhichSomethingWasSkipped) {
  std::string text = MakeDocument({});
  text.insert(text.find("</InstanceGraph>"), "<Price of=\"id100\"/>");
  folder.Write("lib.xml", text);
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  Object* const top = Load(folder / "top.xml");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  // The first save moves the changed library to a file of its own and tells so. The second finds
  // it there and has nothing to report.
  EXPECT_THAT(Save(top, folder / "top.xml"), HasSubstr("4 Can't update"));
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(folder.Read("lib.xml"), text);
  EXPECT_EQ(GetName(GetTarget(Load(folder / "top.xml"), "id5")->GetRoot()), "new");
  Object* const library = Load(folder / "lib.xml");
  // This time the caller names the file, so it is replaced in spite of the loss, with a warning.
  // Afterwards it holds just what the document has, and the next save is silent.
  EXPECT_THAT(Save(library, folder / "lib.xml"), HasSubstr("had more than was read"));
  EXPECT_EQ(Save(library, folder / "lib.xml"), "");
}

/// The document keeps such words, so the new file has them, too.
TEST_F(SaveTest, UpdatesAFileWithWordsThatArentAllowed) {
  std::string text = MakeDocument({});
  text.insert(text.find(" id=\"id100\""), " type=\"casting\"");
  folder.Write("lib.xml", text);
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  Object* const top = Load(folder / "top.xml");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_THAT(folder.Read("lib.xml"), AllOf(HasSubstr("new"), HasSubstr("casting")));
}

TEST_F(SaveTest, LosesNothingWhereIdsComeTwice) {
  std::string const path = folder.Write("a.xml", MakeDocument({}, {"id100", "id100"}));
  Object* const document = Load(path);
  EXPECT_THAT(messages, HasSubstr("Duplicate id"));
  // The load has complained, but the document still holds both parts. Its file can be replaced
  // without loss, so the save needs no warning.
  EXPECT_EQ(Save(document, path), "");
}

TEST_F(SaveTest, LeavesTheNeighboursOfOthersThatAreSavedAtTheSameTime) {
  folder.Write("lib.xml", MakeDocument({}));
  // Each thread has a resolver, options and documents of its own, and shares only the folder. All
  // of them change lib.xml and save beside it, so eight states compete for that file and for the
  // names derived from it.
  auto const save = [&](std::string const& name) {
    URIResolver resolver;
    Configuration own;
    own.Set("uri_resolver/instance", "", &resolver);
    std::unique_ptr<Object> documents[2];
    for (std::string const& text : {MakeDocument({{"id5", ""}}), folder / "lib.xml"}) {
      Object* document = nullptr;
      LoadDocument(text.c_str(), own, document);
      // Only the document made in memory has the instance "id5". It goes to the first place and
      // the library to the second, whatever the order of loading.
      documents[document->ResolveId("id5") ? 0 : 1].reset(document);
    }
    Change(documents[1].get(), name);
    Connect(documents[0].get(), documents[1].get());
    EXPECT_EQ(JoinMessages(documents[0]->Save((folder / name).c_str(), &own)), "");
  };
  std::vector<std::string> const names = {"a.xml", "b.xml", "c.xml", "d.xml",
                                          "e.xml", "f.xml", "g.xml", "h.xml"};
  std::vector<std::thread> threads;
  for (std::string const& name : names) threads.emplace_back(save, name);
  for (std::thread& thread : threads) thread.join();
  // The library was named after the file of its thread. Another name here would mean that one
  // thread has replaced the neighbour of another.
  for (std::string const& name : names) {
    Object* const part = GetTarget(Load(folder / name), "id5");
    ASSERT_TRUE(part) << messages;
    EXPECT_EQ(GetName(part->GetRoot()), name);
  }
}

/// Changes a file after a save has decided what to write, and before it writes that.
struct Colleague : URIResolver {
  void Process(PluginProcessData* data) override {
    // The resolver does its work first, so the change comes right after the operation has been
    // answered.
    URIResolver::Process(data);
    // Takes the function out before it calls it. So it runs once, and may put another one into
    // `change` meanwhile without destroying itself.
    if (data->operation == moment) std::exchange(change, [] {})();
  }
  Operation moment = kMayLoad;
  std::function<void()> change = [] {};
};

TEST_F(SaveTest, LeavesWhatIsChangedWhileItWrites) {
  folder.Write("lib.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  Colleague colleague;
  options.Set("uri_resolver/instance", "", &colleague);
  Object* const top = Load(folder / "top.xml");
  Change(GetTarget(top, "id5")->GetRoot(), "mine");
  std::string const theirs = MakeDocument({}, {"id100", "id101"});
  colleague.change = [&] { folder.Write("lib.xml", theirs); };
  // The save finds lib.xml different from what was read and leaves it to the colleague. Its own
  // state goes to another file, as the load at the end shows.
  EXPECT_THAT(Save(top, folder / "top.xml"), HasSubstr("was changed since it was read"));
  EXPECT_EQ(folder.Read("lib.xml"), theirs);
  options.DeleteConfigurations();  // else the resolver would return the documents that are open
  EXPECT_EQ(GetName(GetTarget(Load(folder / "top.xml"), "id5")->GetRoot()), "mine");
}

TEST_F(SaveTest, TellsWhenItReplacesWhatOthersHaveChanged) {
  std::string const path = folder.Write("top.xml", MakeDocument({}));
  Object* const top = Load(path);
  Change(top, "mine");
  folder.Write("top.xml", MakeDocument({}, {"id100", "id101"}));
  String text;
  EXPECT_EQ(JoinMessages(top->GetXML(text, nullptr)), "");  // replaces nothing
  EXPECT_THAT(Save(top, path), HasSubstr("was changed since it was read"));
  // After the warning, the file has this document's own text, so a further change is saved in
  // silence. A file that is gone needs no warning either, since nothing is replaced.
  Change(top, "mine again");
  EXPECT_EQ(Save(top, path), "");
  std::filesystem::remove(path);
  EXPECT_EQ(Save(top, path), "");
}

/// The document had lost its file to another instance, whose changes it replaces when the caller saves it
/// there.
TEST_F(SaveTest, TellsWhenItReplacesWhatAnotherLoadHasChanged) {
  folder.Write("lib.xml", MakeDocument({}, {"id100", "id101"}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id101"}, {"id6", ""}}));
  Object* const top = Load(folder / "top.xml");
  Object* const lib = Load(folder / "lib.xml");
  GetTarget(top, "id5")->SetAttributeValue("name", String("other"));
  // Now both copies of lib.xml have changes and `top` refers to both, so only one can have the
  // file. The message of the save tells that.
  Change(lib, "new");
  Connect(top, lib, "id6");
  EXPECT_NE(Save(top, folder / "top.xml"), "");
  EXPECT_THAT(Save(lib, folder / "lib.xml"), HasSubstr("Those changes are replaced"));
}

TEST_F(SaveTest, TellsWhenItReplacesWhatOthersChangeMeanwhile) {
  folder.Write("lib.xml", MakeDocument({}));
  std::string const path = folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  Colleague colleague;
  colleague.moment = URIResolver::kOpen;
  options.Set("uri_resolver/instance", "", &colleague);
  Object* const top = Load(path);
  Change(GetTarget(top, "id5")->GetRoot(), "mine");
  // lib.xml is opened last, after the save has decided what to write.
  colleague.change = [&] { colleague.change = [&] { folder.Write("top.xml", MakeDocument({})); }; };
  // The first open only puts the inner function in place; the second runs it and replaces top.xml.
  // The save must notice this, although top.xml was still unchanged when it began.
  EXPECT_THAT(Save(top, path), HasSubstr("was changed since it was read"));
}

TEST_F(SaveTest, TellsWhenOthersReplaceWhatItHasJustWritten) {
  folder.Write("lib.xml", MakeDocument({}));
  std::string const path = folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  struct : URIResolver {
    // Runs the change before it registers the place, and only once, since `exchange` leaves an
    // empty function behind.
    Result RegisterObject(Handle const& document, Pointer const& place) override {
      std::exchange(change, [] {})();
      return URIResolver::RegisterObject(document, place);
    }
    std::function<void()> change = [] {};
  } colleague;
  options.Set("uri_resolver/instance", "", &colleague);
  Object* const top = Load(path);
  Change(GetTarget(top, "id5")->GetRoot(), "mine");
  // lib.xml is registered after all files are in place.
  colleague.change = [&] { folder.Write("top.xml", MakeDocument({})); };
  // This save has done its work and has nothing to report. The next one must notice the
  // replacement, so it has to compare the file with what was written, and not with what lay there
  // once the save had ended.
  EXPECT_EQ(Save(top, path), "");
  EXPECT_THAT(Save(top, path), HasSubstr("was changed since it was read"));
}

TEST_F(SaveTest, KeepsOddReferences) {
  Object* top = Load(MakeDocument({{"id5", ""}}));
  // A blank, "%", "#", "=", a dot or a line break could end the id, look like an escape or change
  // when the XML is read. The reference must lead to the part all the same.
  for (char const* id : {"a b", "50%41", "a#b", "part.1", "id=7", "a\nb"}) {
    Object* part = top->ResolveId("id100");
    ASSERT_TRUE(part) << id;
    part->SetId(id);
    top->ResolveId("id5")->SetAttributeValue("instanceTypeRef", Reference(Handle(part)));
    Save(top, folder / "top.xml");
    Object* read = Load(folder / "top.xml");
    EXPECT_TRUE(GetTarget(read, "id5")) << GetText(read, "id5");
    // The next round looks for the part under its old id again.
    part->SetId("id100");
  }
}

/// The user may copy the missing file to the document's new folder later.
TEST_F(SaveTest, KeepsTheTextOfAReferenceWhoseFileIsMissing) {
  std::filesystem::create_directory(folder / "other");
  folder.Write("top.xml", MakeDocument({{"id5", "missing.xml#b"}}));
  Object* const top = Load(folder / "top.xml");
  EXPECT_EQ(Save(top, folder / "other/top.xml"), "");
  // A reference to a file that exists would become "../" and its name here. This one has no file,
  // so the text stays as it is.
  EXPECT_THAT(folder.Read("other/top.xml"), HasSubstr("\"missing.xml#b\""));
}

TEST_F(SaveTest, FindsIdsWithAHashInOtherFiles) {
  folder.Write("a%b.xml", MakeDocument({}, {"c#d"}));
  // "%25" means "%" and "%23" means "#", so the first reference names "c#d" in the file "a%b.xml".
  // The second names an id that doesn't exist.
  folder.Write("top.xml", MakeDocument({{"id5", "a%25b.xml#c%23d"}, {"id6", "#none%23"}}));
  // "off" looks for no targets, "follow" does. In both modes the escape must neither be resolved
  // nor escaped once more on its way through.
  for (char const* mode : {"off", "follow"}) {
    options.Set("adapters/ORVANE/references", mode);
    Object* const top = Load(folder / "top.xml");
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    EXPECT_THAT(folder.Read("top.xml"), HasSubstr("\"#none%23\""));
  }
  // The mode is "follow" from the last round, so the target is looked for.
  EXPECT_TRUE(GetTarget(Load(folder / "top.xml"), "id5")) << folder.Read("top.xml");
}

TEST_F(SaveTest, FindsDocumentsWithOddNames) {
  std::filesystem::create_directory(folder / "other");
  std::filesystem::create_directory(folder / "C#");
  // Each name invites a mistake: a scheme before the colon, a fragment behind "#", an escape in
  // "%23", an unknown extension or none. In the last one, the "#" is in the name of the folder.
  for (char const* name : {"a:b.xml", "http:a.xml", "#a.xml", "a#b.xml", "a%23b.xml", "a.dat", "a", "C#/a"}) {
    // An empty id stands for a reference to the document itself. "ORVANE(c)" is an ordinary id
    // that looks like a locator.
    for (char const* id : {"", "c#d", "ORVANE(c)"}) {
      folder.Write(name, MakeDocument({}, {id}));
      Object* const read = Load(folder / name);
      Object* top = Load(MakeDocument({{"id5", ""}}));
      top->ResolveId("id5")->SetAttributeValue("instanceTypeRef",
                                               Reference(Handle(*id ? read->ResolveId(id) : read)));
      for (char const* place : {"top.xml", "other/top.xml"}) {
        Save(top, folder / place);
        // The second save starts with what the first has written, so the reference is also carried
        // from one folder to another.
        top = Load(folder / place);
        EXPECT_TRUE(GetTarget(top, "id5")) << folder.Read(place) << messages;
      }
    }
  }
}

TEST_F(SaveTest, FindsOddNamesBesideAnAddress) {
  folder.Write("a?b.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "a%3Fb.xml#id100"}}));
  // Here the neighbour's name is combined with a URL. The "?" that "%3F" stands for must not begin
  // a query.
  EXPECT_TRUE(GetTarget(Load("file://" + folder / "top.xml"), "id5")) << messages;
}

/// Also when the program has a resolver of its own, which is asked about each place.
TEST_F(SaveTest, FindsItsFilesFromAnotherFolder) {
  class Passer : public URIResolver {
    void Process(PluginProcessData* data) override { URIResolver::Process(data); }
  } resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  for (char const* place : {"own", "other"}) {
    std::filesystem::create_directory(folder / place);
    folder.Write(std::string(place) + "/lib.xml", MakeDocument({}));
  }
  folder.Write("own/top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  std::string const stranger = folder.Read("other/lib.xml");
  std::filesystem::path const before = std::filesystem::current_path();
  std::filesystem::current_path(folder / "own");
  // Loads by a relative name, and then the working folder changes to one that has a lib.xml, too.
  // The neighbour must still be own/lib.xml, the one beside the document.
  Object* const top = Load("top.xml");
  std::filesystem::current_path(folder / "other");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  EXPECT_EQ(Save(top, folder / "own/top.xml"), "");
  // The working folder belongs to the whole process, so it is set back before anything else is
  // read.
  std::filesystem::current_path(before);
  EXPECT_EQ(folder.Read("other/lib.xml"), stranger);
  EXPECT_THAT(folder.Read("own/lib.xml"), HasSubstr("new"));
}

/// The program's resolver decides which file a name means, even if the working folder has one of that name.
TEST_F(SaveTest, LeavesPlacesToTheCallersResolver) {
  struct Vault : URIResolver {
    void Process(PluginProcessData* data) override {
      if (data->operation != kOpen) return URIResolver::Process(data);
      String& path = *data->Get<String>(kPathKey);
      // The string is the caller's argument. It gets the full path only while the base class opens
      // the file, and its old value afterwards.
      String const asked = path;
      if (!path.View().starts_with(u'/')) path = String(folder.c_str()) + path;
      URIResolver::Process(data);
      path = asked;
    }
    std::string folder;
  } vault;
  for (char const* place : {"vault", "work"}) std::filesystem::create_directory(folder / place);
  folder.Write("vault/top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  for (char const* lib : {"vault/lib.xml", "work/lib.xml"}) folder.Write(lib, MakeDocument({}));
  std::string const stranger = folder.Read("work/lib.xml");
  vault.folder = folder / "vault/";
  options.Set("uri_resolver/instance", "", &vault);
  std::filesystem::path const before = std::filesystem::current_path();
  // From here on, "lib.xml" would mean the stranger's file to anybody who opened it without the
  // resolver.
  std::filesystem::current_path(folder / "work");
  Object* const top = Load("top.xml");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  EXPECT_EQ(Save(top, "top.xml"), "");
  std::filesystem::current_path(before);
  // Had the library opened even one relative name by itself, this file would have been read or
  // replaced instead of the one in the vault.
  EXPECT_EQ(folder.Read("work/lib.xml"), stranger);
  EXPECT_THAT(folder.Read("vault/lib.xml"), HasSubstr("new"));
}

TEST_F(SaveTest, FollowsAPartThatMovedWithinACallersStore) {
  struct Store : URIResolver {
    void Process(PluginProcessData* data) override {
      if (data->operation != kOpen) return URIResolver::Process(data);
      String& path = *data->Get<String>(kPathKey);
      String const asked = std::exchange(path, String(folder.c_str()) + path.Substring(path.FindLast("/")));
      URIResolver::Process(data);
      path = asked;
    }
    std::string folder;
  } store;
  store.folder = folder / "";
  options.Set("uri_resolver/instance", "", &store);
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("lib.xml", MakeDocument({}));
  Object* const top = Load("store://parts/top.xml");
  // The neighbour gets a new place by a save of its own. `top` hasn't changed, but its text still
  // says lib.xml; so it has to be written with the new name, and a message tells of that.
  EXPECT_EQ(Save(GetTarget(top, "id5")->GetRoot(), "store://parts/new.xml"), "");
  EXPECT_THAT(Save(top, "store://parts/top.xml"), HasSubstr("references lead to"));
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("\"new.xml#id100"));
}

TEST_F(SaveTest, NamesAFileAfterAnElementWhoseIdHasAHash) {
  Object* const top = Load(MakeDocument({{"id5", ""}}));
  // The target has no file and an id that begins with "#". In the reference, this mark must not be
  // taken for the one between file and id.
  Object* const target = Load(MakeDocument({}, {"#d"}))->ResolveId("#d");
  top->ResolveId("id5")->SetAttributeValue("instanceTypeRef", Reference(Handle(target)));
  std::filesystem::path const before = std::filesystem::current_path();
  std::filesystem::current_path(folder / "");
  // The path has no folder, so the new neighbour has to be put beside it in the working folder.
  EXPECT_EQ(Save(top, "top.xml"), "");
  std::filesystem::current_path(before);
  EXPECT_TRUE(GetTarget(Load(folder / "top.xml"), "id5")) << folder.Read("top.xml") << messages;
}

TEST_F(SaveTest, SaysWhenAReferenceMayLeadNowhere) {
  folder.Write("lib.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  Object* const top = Load(folder / "top.xml");
  Object* const lib = Load(folder / "lib.xml");
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  // Another copy of the library loses the part and replaces the file. The copy that `top` uses
  // still has it and is unchanged, so nothing is written for it. Only error 517 tells that the
  // reference may lead nowhere by now.
  delete lib->ResolveId("id100");
  EXPECT_EQ(Save(lib, folder / "lib.xml"), "");
  EXPECT_EQ(Save(top, folder / "top.xml"),
            "517 \"" + folder / "lib.xml" +
                "\" was changed since it was read. References to what it no longer has lead nowhere.");
}

TEST_F(SaveTest, KeepsWhatElseLayInTheFile) {
  // The file holds three whole documents in the first round, and three bare elements in the
  // second.
  for (bool const areDocuments : {true, false}) {
    auto const make = [&](std::string const& id) {
      std::string const element =
          "<ProductRevisionView xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\" id=\"" + id + "\"/>";
      return areDocuments ? MakeDocument({}, {id}) : element;
    };
    for (int const saved : {0, 1, 2}) {
      folder.Write("all.xml", "<all>" + make("id100") + make("id101") + make("id102") + "</all>");
      Array<Handle> roots;
      // The full name is needed because the fixture's own `Load` hides the function of the
      // library.
      orvane_api::Load((folder / "all.xml").c_str(), roots, &options);
      ASSERT_EQ(roots.GetSize(), 3);
      for (Handle const& root : roots) Own(root.GetObject());
      EXPECT_THAT(Save(roots[saved].GetObject(), folder / "all.xml"),
                  HasSubstr("held another document, too"));
      std::string texts;
      // The test doesn't know where the save has put the others, so it joins the texts of all
      // files. It removes them as well, which leaves the next round an empty folder.
      for (auto const& entry : std::filesystem::directory_iterator(folder / "")) {
        texts += folder.Read(entry.path().filename().string());
        std::filesystem::remove(entry.path());
      }
      // Whichever of the three was saved, the two others must still be in some file.
      for (char const* id : {"id100", "id101", "id102"}) EXPECT_THAT(texts, HasSubstr(id)) << saved;
    }
  }
}

TEST_F(SaveTest, KeepsReferencesThatLeadNowhere) {
  // On the left is the text that is read, on the right the one that must be written. "b/../a.xml"
  // gets shorter, but the paths to a.vlb and a.dat with a locator stay. In another file, an id
  // with "#" is written as a document and an element: "a%25b.xml#c%23d" becomes
  // "a%25b.xml#ORVANE(ORVANE-doc/c%23d)". Within the same document it remains "#c%23d".
  std::pair<std::string, std::string> const cases[] = {
      {"%2541.xml", "%2541.xml"},
      {"%20a.xml", "%20a.xml"},
      {"a%2520b.xml#id%2541", "a%2520b.xml#id%2541"},
      {"a%0Ab%07.xml#c%09", "a%0ab%07.xml#c%09"},
      {"b/../a.vlb#ORVANE(i)", "b/../a.vlb#ORVANE(i)"},
      {"b/../a.dat#ORVANE(SHAPE-doc)", "b/../a.dat#ORVANE(SHAPE-doc)"},
      {"b/../a.xml#c", "a.xml#c"},
      {"b/../a.xml#ORVANE(c", "a.xml#ORVANE(c"},
      {"a%25b.xml#c%23d", "a%25b.xml#ORVANE(ORVANE-doc/c%23d)"},
      {"a%23b.xml#c%23d", "a%23b.xml#ORVANE(ORVANE-doc/c%23d)"},
      {"#c%23d", "#c%23d"},
      {"b/../a.vlb#qZV(i)", "b/../a.vlb#qZV(i)"},
      {"a.xml#ORVANE(ORVANE-doc/c%23d)", "a.xml#ORVANE(ORVANE-doc/c%23d)"},
  };
  // This package exists, so the cases with a.vlb name a file that is there, but nothing that can
  // be found in it.
  Save(Load(MakeDocument({})), folder / "a.vlb");
  for (char const* mode : {"off", "follow"}) {
    options.Set("adapters/ORVANE/references", mode);
    for (auto const& [text, written] : cases) {
      folder.Write("top.xml", MakeDocument({{"id5", text}}));
      Save(Load(folder / "top.xml"), folder / "top.xml");
      EXPECT_THAT(folder.Read("top.xml"), HasSubstr("instanceTypeRef=\"" + written + "\"")) << mode;
    }
  }
}

TEST_F(SaveTest, KeepsReferencesToElementsWhoseClassHasNoIds) {
  folder.Write("top.xml", "<ORVANE xmlns=\"" ORVANE_SCHEMAS
                          "ORVANESchema\"><Locator><Note id=\"i\"/></Locator>"
                          "<Vendor nameRef=\"#i\"/></ORVANE>");
  options.Set("adapters/ORVANE/validation/load_save", "minimal");
  Object* top = Load(folder / "top.xml");
  // The class of `Note` has no ids, so the save can't get a name from the target. It keeps the
  // text that was read and warns.
  EXPECT_EQ(Save(top, folder / "top.xml"), "520 Object contains an external reference.");
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("nameRef=\"#i\""));
}

TEST_F(SaveTest, WritesReferencesAsTheOptionSays) {
  folder.Write("top.xml", MakeDocument({{"id5", "a%20b.xml#id100"}, {"id6", "a.dat#ORVANE(ORVANE-doc)"}}));
  folder.Write("a b.xml", MakeDocument({}));
  // In this mode a reference gets no target, and its text passes through the save unchanged.
  options.Set("adapters/ORVANE/references", "off");
  Object* top = Load(folder / "top.xml");
  EXPECT_FALSE(GetTarget(top, "id5"));
  EXPECT_EQ(Save(top, folder / "off.xml"), "");
  EXPECT_THAT(folder.Read("off.xml"), HasSubstr("\"a%20b.xml#id100\""));

  // This mode finds no target either, but makes the text a full path and resolves the escapes:
  // "a%20b.xml" becomes "a b.xml" in the folder.
  options.Set("adapters/ORVANE/references", "translate");
  // Two ways to load the file must give the same texts. The second also sets `top` for the step
  // below.
  for (Object* const read : {LoadFromItsFolder("top.xml"), top = Load(folder / "top.xml")}) {
    EXPECT_FALSE(GetTarget(read, "id5"));
    EXPECT_EQ(GetText(read, "id5"), folder / "a b.xml#id100");
    EXPECT_EQ(GetText(read, "id6"), folder / "a.dat#ORVANE(ORVANE-doc)");
  }

  Object* nowhere = Load(MakeDocument({}));
  // The target lies in a document without a file. The mode doesn't have the save write a
  // neighbour, so there is nothing to name and only the warning is left.
  top->ResolveId("id5")->SetAttributeValue("instanceTypeRef", Reference(Handle(nowhere->ResolveId("id100"))));
  EXPECT_EQ(Save(top, folder / "off.xml"), "520 Object contains an external reference.");
}

TEST_F(SaveTest, RefersToWhatItMayNotWrite) {
  std::filesystem::create_directory(folder / "backup");
  folder.Write("lib.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  Object* const top = Load(folder / "top.xml");
  options.Set("adapters/ORVANE/references", "off");
  for (char const* name : {"once", "twice"}) {
    EXPECT_EQ(Save(top, folder / "backup/top.xml"), "");
    EXPECT_THAT(folder.Read("backup/top.xml"), HasSubstr("\"../lib.xml#id100\""));
    // For the second round, the library differs from its file. It may not be written in this mode,
    // so the reference must still name ../lib.xml.
    GetTarget(top, "id5")->SetAttributeValue("name", String(name));
  }
  // Without the library in memory, the reference must be resolved by its text. The document was
  // last saved in "backup", so the way has to start there.
  delete GetTarget(top, "id5")->GetRoot();
  options.Set("adapters/ORVANE/references", "follow");
  EXPECT_TRUE(Resolve(top, "id5")) << "as seen from the backup";
}

TEST_F(SaveTest, RefersToTheLastPlaceOfWhatIsLoadedAgain) {
  folder.Write("lib.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  Object* const top = Load(folder / "top.xml");
  Object* const lib = GetTarget(top, "id5")->GetRoot();
  // The new name has a "%" and a blank, which must become "%25" and "%20" in the reference.
  Save(lib, folder / "100% new.xml");
  delete lib;
  Object* const again = Resolve(top, "id5");
  ASSERT_TRUE(again) << messages;
  Save(top, folder / "top.xml");
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("\"100%25%20new.xml#id100\""));

  again->SetAttributeValue("name", String("next"));
  Save(again->GetRoot(), folder / "next.xml");
  delete again->GetRoot();
  // The library was last saved as next.xml, but that file has the earlier name again. The
  // reference must look there as well and not give up at the last place.
  std::filesystem::rename(folder / "next.xml", folder / "100% new.xml");
  EXPECT_TRUE(Resolve(top, "id5")) << "was renamed by hand";
}

/// The caller loads lib.xml again, changes a part in this second copy, and has the document refer to it. The
/// first copy, which was loaded with the document, must not become a file of its own.
TEST_F(SaveTest, LeavesOneLibraryToWhoeverLoadsItTwice) {
  folder.Write("lib.xml", MakeDocument({}, {"id100", "id101"}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id101"}, {"id6", ""}}, {}));
  Object* const top = Load(folder / "top.xml");
  Object* const lib = Load(folder / "lib.xml");
  for (char const* name : {"new", "newer"}) {
    Change(lib, name);
    Connect(top, lib, "id6");
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    EXPECT_EQ(GetName(Load(folder / "lib.xml")), name);
    // The copy that came with `top` is unchanged and its part is in the new lib.xml, too. So its
    // reference can go to the file that the other copy has written.
    EXPECT_THAT(folder.Read("top.xml"), HasSubstr("\"lib.xml#id101\""));
  }

  // Now the other copy lacks the part that "id5" needs. Once it replaces lib.xml, the part exists
  // only in the first copy, which then has to go to a file of its own.
  delete lib->ResolveId("id101");
  EXPECT_NE(Save(top, folder / "top.xml"), "");
  EXPECT_TRUE(GetTarget(Load(folder / "top.xml"), "id5")) << "is in no other file";
}

/// A new part can get the id of a deleted one: from the program, or by itself after lib.xml was saved and
/// loaded again.
TEST_F(SaveTest, KeepsAPartWhoseIdAnotherHasByNow) {
  for (bool const isLoadedAgain : {true, false}) {
    folder.Write("lib.xml", MakeDocument({}, {"id100", "id101"}));
    folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id101"}, {"id6", ""}}, {}));
    Object* const top = Load(folder / "top.xml");
    Object* lib = Load(folder / "lib.xml");
    delete lib->ResolveId("id101");
    if (isLoadedAgain) {
      EXPECT_EQ(Save(lib, folder / "lib.xml"), "");
      lib = Load(folder / "lib.xml");
    }
    Object* part = nullptr;
    // In the round with the second load, the new part gets the free id "id101" by itself, as the
    // assertion confirms. In the other, the test sets it.
    lib->ResolveId("id2")->AddElement("ProductRevisionView", "", part);
    if (!isLoadedAgain) part->SetId("id101");
    ASSERT_EQ(lib->ResolveId("id101"), part);
    Connect(top, lib, "id6");
    EXPECT_NE(Save(top, folder / "top.xml"), "");
    String name;
    GetTarget(Load(folder / "top.xml"), "id5")->GetAttributeValue("name", name);
    // The old part was named after its id, and nobody gave the new one a name. So this name proves
    // that the reference still leads to the old part, and not to the one that has its id now.
    EXPECT_EQ(name, "id101");
  }
}

/// The document refers to the deleted part, in its own older copy of lib.xml, only after the first save.
TEST_F(SaveTest, KeepsAPartThatTheLaterLibraryHasNoLonger) {
  folder.Write("lib.xml", MakeDocument({}, {"id100", "id101"}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}, {"id6", ""}, {"id7", ""}}, {}));
  Object* const top = Load(folder / "top.xml");
  Object* const lib = Load(folder / "lib.xml");
  delete lib->ResolveId("id101");
  Connect(top, lib, "id6");
  EXPECT_NE(Save(top, folder / "top.xml"), "");
  // Takes the part from the copy that came with `top`. At the first save, lib.xml could stand for
  // this copy, since "id5" needs only "id100". The new reference needs what that file has no
  // longer.
  Object* const part = GetTarget(top, "id5")->GetRoot()->ResolveId("id101");
  top->ResolveId("id7")->SetAttributeValue("instanceTypeRef", Reference(Handle(part)));
  Save(top, folder / "top.xml");
  EXPECT_TRUE(GetTarget(Load(folder / "top.xml"), "id7"));
}

TEST_F(SaveTest, UpdatesALibraryWhoseFormerStateHasChangedToo) {
  folder.Write("lib.xml", MakeDocument({}, {"id100", "id101"}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id101"}, {"id6", ""}}, {}));
  Object* const top = Load(folder / "top.xml");
  Object* const lib = Load(folder / "lib.xml");
  Change(lib, "new");
  Connect(top, lib, "id6");
  // Only one copy has changed. It gets the file, which serves the reference to the unchanged copy
  // as well, so there is nothing to report.
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  // Now there are two changed states for one file. The later library keeps lib.xml, and the former
  // one goes to a third file.
  GetTarget(top, "id5")->SetAttributeValue("name", String("other"));
  Change(lib, "newer");
  EXPECT_NE(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(GetName(Load(folder / "lib.xml")), "newer");
  EXPECT_EQ(folder.CountFiles(), 3);
}

TEST_F(SaveTest, BlamesNobodyForWhatWasPutIntoALibraryThatIsClosed) {
  folder.Write("lib.xml", MakeDocument({}, {"id100", "id101"}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id101"}, {"id6", ""}}));
  Object* const top = Load(folder / "top.xml");
  Object* const lib = Load(folder / "lib.xml");
  Change(lib, "new");
  Connect(top, lib, "id6");
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  Delete(lib);
  Change(top, "new");
  // lib.xml differs from the copy that came with `top`, but it was the save above that wrote it.
  // That must not be reported as somebody else's change.
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
}

/// The two copies of lib.xml refer to different copies of std.xml.
TEST_F(SaveTest, LeavesEachStateOfALibraryItsNeighbours) {
  folder.Write("std.xml", MakeDocument({}));
  folder.Write("lib.xml", MakeDocument({{"id5", "std.xml#id100"}}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}, {"id6", ""}}));
  Object* const top = Load(folder / "top.xml");
  Object* const lib = Load(folder / "lib.xml");
  auto const getStandard = [](Object* library) { return GetTarget(library, "id5")->GetRoot(); };
  // One copy of std.xml becomes "one" and the other "two", while both copies of lib.xml stay as
  // they are.
  Change(getStandard(GetTarget(top, "id5")->GetRoot()), "one");
  Change(getStandard(lib), "two");
  Connect(top, lib, "id6");
  EXPECT_NE(Save(top, folder / "top.xml"), "");
  Object* const saved = Load(folder / "top.xml");
  // The copies of lib.xml have the same content, but a single file could refer to only one state
  // of std.xml. So each copy needs a file of its own.
  EXPECT_EQ(GetName(getStandard(GetTarget(saved, "id5")->GetRoot())), "one");
  EXPECT_EQ(GetName(getStandard(GetTarget(saved, "id6")->GetRoot())), "two");
}

TEST_F(SaveTest, KeepsWhatAnotherLoadHasPutIntoAPackage) {
  std::string const package = folder / "p.vlb";
  folder.Write("lib.xml", MakeDocument({}, {"id100", "id101"}));
  Object* top = Load(folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id101"}, {"id6", ""}})));
  Change(GetTarget(top, "id5")->GetRoot(), "old");
  EXPECT_EQ(Save(top, package), "");
  // In the package, the saved document is called "RootDef" and its neighbour "lib". A locator
  // behind the path picks one of them.
  top = Load(package + "#ORVANE(VLB-doc/RootDef/ORVANE-doc)");
  Object* const lib = Load(package + "#ORVANE(VLB-doc/lib/ORVANE-doc)");
  Change(lib, "new");
  Connect(top, lib, "id6");
  EXPECT_EQ(Save(top, package), "");
  // The state "new" now exists only in the package. The next save has another change to write, and
  // must carry that state over when it writes the package again.
  Delete(lib);
  GetTarget(top, "id5")->SetAttributeValue("name", String("newer"));
  EXPECT_EQ(Save(top, package), "");
  Object* const saved = Load(package + "#ORVANE(VLB-doc/RootDef/ORVANE-doc)");
  EXPECT_EQ(GetName(GetTarget(saved, "id6")->GetRoot()), "new");
}

TEST_F(SaveTest, RefersToWhatWasBackedUpRatherThanToTheBackup) {
  std::filesystem::create_directory(folder / "backup");
  folder.Write("lib.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  for (bool const isOpenedAgain : {true, false}) {
    Object* const top = Load(folder / "top.xml");
    Object* const lib = GetTarget(top, "id5")->GetRoot();
    // The backup comes second, so it is the last place at which the library was saved.
    for (char const* file : {"lib.xml", "backup/lib.xml"}) Save(lib, folder / file);
    delete lib;
    EXPECT_TRUE(!isOpenedAgain || Resolve(top, "id5"));
    for (char const* file : {"top.xml", "backup/top.xml", "top.xml"}) EXPECT_EQ(Save(top, folder / file), "");
    // The last save goes to top.xml again, beside which the original lies. The reference must name
    // that one, whether the library was loaded again in between or not.
    EXPECT_THAT(folder.Read("top.xml"), HasSubstr("\"lib.xml#id100\"")) << isOpenedAgain;
  }
}

/// An adapter for another format. Each of its documents is a single handle.
class Shapes : public TestAdapter<Shapes> {
 public:
  // Serves three operations and leaves the others to the base class. A load adds an address from
  // `shapes`, a new one for each of the first 100 loads, which is all that tells the documents
  // apart. Locating answers with the document itself. A save does nothing and so succeeds, unless
  // `canSave` is false.
  void Process(PluginProcessData* data) override {
    static char shapes[100];
    static int count = 0;
    auto* documents = data->Get<Array<Handle>>(kDocumentsKey);
    if (data->operation == ORVANE_OP_ADAPTER_LOAD) {
      documents->Add(Handle(&shapes[count++ % 100], "SHAPE"));
    } else if (data->operation == ORVANE_OP_ADAPTER_LOCATE) {
      data->Get<Array<Handle>>(kTargetsKey)->Add((*documents)[0]);
    } else if (data->operation != ORVANE_OP_ADAPTER_SAVE || !canSave) {
      Adapter::Process(data);
    }
  }

  static inline bool canSave = true;
};

TEST_F(SaveTest, NamesDocumentsOfOtherFormatsBesideItsOwnFile) {
  TestPlugin<Shapes> plugin({.name = "SHAPE", .extensions = "shape"});
  std::string const face = "#ORVANE(SHAPE-doc/face1)";
  folder.Write("top.xml", MakeDocument({{"id5", "a.shape"}, {"id6", "a.shape" + face}}));
  // Names the same file once by its full path and once from the working folder.
  for (std::string const& path :
       {std::string(folder / "copy.xml"), std::filesystem::relative(folder / "copy.xml").string()}) {
    Object* top = Load(folder / "top.xml");
    EXPECT_EQ(messages, "");
    // When the adapter can't save, the reference stays at the old file. When it can, the document
    // goes beside copy.xml as a_shape.shape, and both references follow, the one with a locator
    // behind the path included.
    Shapes::canSave = false;
    EXPECT_THAT(Save(top, path), HasSubstr("!6 SHAPE::ORVANE_OP_ADAPTER_SAVE not implemented."));
    EXPECT_THAT(folder.Read("copy.xml"), HasSubstr("\"a.shape\""));
    Shapes::canSave = true;
    EXPECT_EQ(Save(top, path), "");
    EXPECT_THAT(folder.Read("copy.xml"), HasSubstr("\"a_shape.shape\""));
    EXPECT_THAT(folder.Read("copy.xml"), HasSubstr("\"a_shape.shape" + face + "\""));
  }

  folder.Write("top.xml",
               WrapElements("<ProductDef id=\"id1\"><InstanceGraph id=\"id2\"><ProductRevisionView "
                            "id=\"id3\" locationInstanceRefs=\"a.shape b.shape\"/></InstanceGraph>"
                            "</ProductDef>"));
  // One attribute names two documents here, so each name in the list has to be replaced by itself.
  EXPECT_EQ(Save(Load(folder / "top.xml"), folder / "list.xml"), "");
  EXPECT_THAT(folder.Read("list.xml"), HasSubstr("\"a_shape.shape b_shape.shape\""));

  URIResolverRef const knowsPlaces(nullptr);
  std::filesystem::create_directory(folder / "other");
  folder.Write("top.xml", MakeDocument({{"id5", "a.dat#ORVANE(SHAPE-doc)"}}));
  EXPECT_EQ(Save(Load(folder / "top.xml"), folder / "other/copy.xml"), "");
  EXPECT_THAT(folder.Read("other/copy.xml"), HasSubstr("\"../a.dat#ORVANE(SHAPE-doc)\""));
}

/// Each document that refers to lib.xml gets a copy of its own.
TEST_F(SaveTest, WarnsInEachDocumentThatNoLongerRefersToASharedOne) {
  URIResolverRef const knowsPlaces(nullptr);
  folder.Write("lib.xml", MakeDocument({}));
  for (char const* name : {"a.xml", "b.xml"}) folder.Write(name, MakeDocument({{"id5", "lib.xml#id100"}}));
  Object* const a = Load(folder / "a.xml");
  Object* const b = Load(folder / "b.xml");
  // The file changes after both loads, so neither save may write its state of the library there.
  folder.Write("lib.xml", MakeDocument({{"id5", ""}}));
  Change(GetTarget(a, "id5")->GetRoot(), "new");
  EXPECT_THAT(Save(a, folder / "a.xml"), HasSubstr("4 Can't update"));
  // The save of `a` has reported the change already, but b.xml must also refer to another file
  // from now on. So its first save tells that once more, and the next one is silent.
  EXPECT_THAT(Save(b, folder / "b.xml"), HasSubstr("4 Can't update"));
  EXPECT_EQ(Save(b, folder / "b.xml"), "");
}

TEST_F(SaveTest, LeavesOneDocumentToAllWhoReferToItAfterABackup) {
  URIResolverRef const knowsPlaces(nullptr);
  std::filesystem::create_directory(folder / "copy");
  folder.Write("lib.xml", MakeDocument({}));
  for (char const* name : {"a.xml", "b.xml"}) folder.Write(name, MakeDocument({{"id5", "lib.xml#id100"}}));
  Object* a = Load(folder / "a.xml");
  Object* lib = GetTarget(a, "id5");
  // The library and the document go to the backup one by one, and then the document returns to its
  // place.
  EXPECT_EQ(Save(lib->GetRoot(), folder / "copy/lib.xml"), "");
  EXPECT_EQ(Save(a, folder / "copy/a.xml"), "");
  EXPECT_EQ(Save(a, folder / "a.xml"), "");
  // It must be the same object and not an equal one. This works only if the library still counts
  // as the document of lib.xml after the backup.
  EXPECT_EQ(GetTarget(Load(folder / "b.xml"), "id5"), lib);
}

TEST_F(SaveTest, GivesTheTextOfAnElement) {
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}, {"id6", "#id100"}}));
  folder.Write("lib.xml", MakeDocument({}));
  Object* top = Load(folder / "top.xml");
  options.Set("adapters/ORVANE/export/prolog", "false");
  options.Set("adapters/ORVANE/export/namespace_list", "false");
  String text;
  // The text holds a single element, so the document to which it refers can't come with it. The
  // reference is written and reported.
  EXPECT_EQ(JoinMessages(top->ResolveId("id5")->GetXML(text, &options)),
            "520 Object contains an external reference.");
  EXPECT_EQ(text, String("<ProductInstance id=\"id5\" instanceTypeRef=\"lib.xml#id100\"></ProductInstance>"));
  // The export must not have moved anything: the save has nothing to tell, and the folder has no
  // third file.
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(folder.CountFiles(), 2);
}

TEST_F(SaveTest, ChangesNothingWhenANeighbourCannotBeWritten) {
  folder.Write("lib.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  // The link leads into a folder that doesn't exist. Its name is the one that the changed library
  // would get, and opening it fails.
  std::filesystem::create_symlink("none/lib.orvane", folder / "lib.orvane");
  Object* top = Load(folder / "top.xml");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  EXPECT_THAT(Save(top, folder / "copy.xml"), HasSubstr("!2 Cannot open file: "));
  // Only top.xml, lib.xml and the link are there, so copy.xml wasn't made either.
  EXPECT_EQ(folder.CountFiles(), 3);
}

TEST_F(SaveTest, ChangesNothingWhenANeighbourBecomesTooLarge) {
  std::vector<std::string> parts = {"id100"};
  // 200 further parts make lib.xml larger than the limit set below, while top.xml stays under it.
  for (int i = 1000; i < 1200; ++i) parts.push_back("id" + std::to_string(i));
  folder.Write("lib.xml", MakeDocument({}, parts));
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  Object* top = Load(folder / "top.xml");
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  std::string errors;
  {
    FileSizeLimit const limit(8192);
    errors = Save(top, folder / "top.xml");
  }
  EXPECT_THAT(errors,
              HasSubstr("!4 ORVANE Adapter: Exception whilst saving stream lib.xml: Failure writing out"));
  // The old name is still there, so the unfinished text never took the place of lib.xml, and two
  // files mean that it was removed.
  EXPECT_EQ(GetName(GetTarget(Load(folder / "top.xml"), "id5")->GetRoot()), "id100");
  EXPECT_EQ(folder.CountFiles(), 2);
  // Without the limit, the same save succeeds. The failure must not have marked the library as
  // saved, or the change would be lost here.
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(GetName(GetTarget(Load(folder / "top.xml"), "id5")->GetRoot()), "new");
  EXPECT_EQ(folder.CountFiles(), 2);
}

/// A caller's stream may already have emptied the file when it fails.
TEST_F(SaveTest, WritesANeighbourElsewhereWhenACallersStreamFails) {
  struct Opener : URIResolver {
    void Process(PluginProcessData* data) override {
      // Reading goes the usual way. A stream for writing is the test's own, and for lib.xml it
      // leads to /dev/full, so that it opens but can't write.
      if (data->operation != kOpen || !(*data->Get<unsigned>(kModeKey) & kWriteMode))
        return URIResolver::Process(data);
      String const& path = *data->Get<String>(kPathKey);
      *data->Get<Stream*>(kStreamKey) =
          new FileStream(path.EndsWith("lib.xml") ? String("/dev/full") : path, kWriteMode);
    }
  } opener;
  options.Set("uri_resolver/instance", "", &opener);
  folder.Write("lib.xml", MakeDocument({}));
  Object* const top = Load(folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}})));
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  // Since the caller's stream may have damaged lib.xml, the change must go elsewhere. It gets
  // lib.orvane, and top.xml names that file.
  EXPECT_THAT(Save(top, folder / "top.xml"), HasSubstr("The changes go to another file."));
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("\"lib.orvane#id100\""));
  EXPECT_THAT(folder.Read("lib.orvane"), HasSubstr("\"new\""));
}

/// A file that the save wrote through a caller's stream doesn't count as changed by somebody else.
TEST_F(SaveTest, UpdatesANeighbourThroughACallersStream) {
  struct Opener : URIResolver {
    void Process(PluginProcessData* data) override {
      if (data->operation != kOpen) return URIResolver::Process(data);
      int const mode = *data->Get<unsigned>(kModeKey) & 0xFF;
      *data->Get<Stream*>(kStreamKey) = new FileStream(*data->Get<String>(kPathKey), mode);
    }
  } opener;
  options.Set("uri_resolver/instance", "", &opener);
  folder.Write("lib.xml", MakeDocument({}));
  Object* const top = Load(folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}})));
  Change(GetTarget(top, "id5")->GetRoot(), "new");
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_THAT(folder.Read("lib.xml"), HasSubstr("\"new\""));
  EXPECT_EQ(folder.CountFiles(), 2);

  // In contrast to the save before, this text didn't come from the library, so the file must be
  // left as it is.
  folder.Write("lib.xml", "a colleague's");
  Change(GetTarget(top, "id5")->GetRoot(), "newer");
  EXPECT_NE(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(folder.Read("lib.xml"), "a colleague's");
}

TEST_F(SaveTest, ChangesNothingWhenADocumentWithoutAFileCannotBeWritten) {
  std::string const old = MakeDocument({});
  folder.Write("top.xml", old);
  // A neighbour without a file is named after the saved file and the instance that refers to it,
  // here "top" and "id5". The link takes that name and can't be opened.
  std::filesystem::create_symlink("none/new.orvane", folder / "top_id5.orvane");
  Object* top = Load(MakeDocument({{"id5", ""}}));
  Connect(top, Load(MakeDocument({})));
  EXPECT_THAT(Save(top, folder / "top.xml"), HasSubstr("!2 Cannot open file: "));
  EXPECT_EQ(folder.Read("top.xml"), old);
  EXPECT_EQ(folder.CountFiles(), 2);
}

TEST_F(SaveTest, SavesWhatChangedBehindUnchangedDocuments) {
  folder.Write("top.xml", MakeDocument({{"id5", "mid.xml#id100"}}));
  folder.Write("mid.xml", MakeDocument({{"id5", "end.xml#id100"}}));
  folder.Write("end.xml", MakeDocument({}));
  auto const getEnd = [&](Object* top) {
    return GetTarget(GetTarget(top, "id5")->GetRoot(), "id5")->GetRoot();
  };
  Object* top = Load(folder / "top.xml");
  // Only the last document of the chain changes. A save that looked no further than the unchanged
  // mid.xml would miss it.
  Change(getEnd(top), "new");
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(GetName(getEnd(Load(folder / "top.xml"))), "new");

  // A neighbour may have been saved by itself, under another name.
  Change(getEnd(top), "newer");
  // mid.xml still names end.xml, but the state "newer" lies in end.orvane. So the next save has to
  // write mid.xml again, and its message names the new place; the one after that is silent.
  EXPECT_EQ(Save(getEnd(top), folder / "end.orvane"), "");
  EXPECT_THAT(Save(top, folder / "top.xml"), HasSubstr("end.orvane\"."));
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_EQ(GetName(getEnd(Load(folder / "top.xml"))), "newer");
}

TEST_F(SaveTest, SavesWhoeverNamesAnElementThatGotAnotherNameOrDocument) {
  for (bool const moves : {false, true}) {
    folder.Write("top.xml", MakeDocument({{"id5", "mid.orvane#id100"}}));
    folder.Write("mid.orvane", MakeDocument({{"id5", "end.orvane#id101"}}));
    folder.Write("end.orvane", MakeDocument({}, {"id101"}));
    Object* const top = Load(folder / "top.xml");
    Object* const part = GetTarget(GetTarget(top, "id5")->GetRoot(), "id5");
    // The part either moves to a new document or gets another id. Nobody touched mid.orvane, but
    // its text for the reference is out of date, so it must be written as well.
    if (moves) {
      part->SetOwner(nullptr);
      EXPECT_EQ(JoinMessages(part->SetOwner(Load(MakeDocument({}))->ResolveId("id2"))), "");
    } else {
      part->SetId("new");
    }
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    Object* const mid = GetTarget(Load(folder / "top.xml"), "id5")->GetRoot();
    ASSERT_TRUE(GetTarget(mid, "id5")) << messages;
    // end.orvane has no "id100", but the document made for the move has one. So this tells in
    // which of the two the part lies.
    EXPECT_EQ(GetTarget(mid, "id5")->GetRoot()->ResolveId("id100") != nullptr, moves);
  }
}

/// The shorter of the two ways to lib.orvane ends at a deleted element.
TEST_F(SaveTest, SavesWhatChangedWhereOnlyADistantDocumentLeadsThere) {
  folder.Write("top.xml", MakeDocument({{"id5", "lib.orvane#id101"}, {"id6", "a.xml#id100"}}));
  folder.Write("a.xml", MakeDocument({{"id5", "b.xml#id100"}}));
  folder.Write("b.xml", MakeDocument({{"id5", "lib.orvane#id100"}}));
  folder.Write("lib.orvane", MakeDocument({}, {"id100", "id101"}));
  folder.Write("all.xml", MakeDocument({{"id5", "top.xml#id100"}}));
  Object* const all = Load(folder / "all.xml");
  Object* const lib = GetTarget(GetTarget(all, "id5")->GetRoot(), "id5")->GetRoot();
  delete lib->ResolveId("id101");
  Change(lib, "new");
  // The save begins at all.xml. From there, the direct way through top.xml has lost its target,
  // and only the way through a.xml and b.xml still reaches the changed library.
  EXPECT_EQ(Save(all, folder / "all.xml"), "");
  EXPECT_EQ(GetName(Load(folder / "lib.orvane")), "new");
}

TEST_F(SaveTest, NamesTheLibraryOnceInTheHeader) {
  options.Set("adapters/ORVANE/export/orvane_sdk_version", "true");
  Object* top = Load(MakeDocument({}));
  // The second save writes a document that has the header of the first. If it only added its
  // entry, the name would be there twice.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    top = Load(folder / "top.xml");
  }
  std::string const text = folder.Read("top.xml");
  std::size_t const name = text.find("name=\"Orvane SDK\"");
  ASSERT_NE(name, text.npos);
  EXPECT_EQ(text.find("name=\"Orvane SDK\"", name + 1), text.npos) << text;
}

/// Other documents may refer to the neighbours' files by now.
TEST_F(SaveTest, LeavesTheNeighboursOfAFormerExport) {
  for (int i = 0; i < 20; ++i) {
    Object* documents[3];
    for (Object*& document : documents) document = Load(MakeDocument({{"id5", ""}}));
    // Closes a ring: document 0 refers to 1, 1 to 2 and 2 to 0.
    for (int j = 0; j < 3; ++j) Connect(documents[j], documents[(j + 1) % 3]);
    for (int repeated = 0; repeated < 2; ++repeated) {
      ASSERT_EQ(Save(documents[0], folder / "top.xml"), "");
      // Each round replaces top.xml and adds two neighbours, while those of earlier rounds stay.
      // That makes 3 files, then 5, then 7. The repeated save must find its own two again and add
      // none.
      ASSERT_EQ(folder.CountFiles(), 3 + 2 * i);
    }
  }
}

TEST_F(SaveTest, NamesWhatWasDeletedInAnotherDocument) {
  folder.Write("lib.xml", MakeDocument({}));
  // The first round deletes the whole document, the second only the part to which the instance
  // refers.
  for (bool const isWhole : {true, false}) {
    Object* lib = nullptr;
    LoadDocument((folder / "lib.xml").c_str(), options, lib);
    std::unique_ptr<Object> owner(lib);
    Object* top = Load(MakeDocument({{"id5", ""}}));
    Connect(top, lib);
    isWhole ? owner.reset() : delete lib->ResolveId("id100");
    EXPECT_TRUE(Resolve(top, "id5")) << "the file has the element still";
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    EXPECT_THAT(folder.Read("top.xml"), HasSubstr("instanceTypeRef=\"lib.xml#id100\""));
  }
  Object* top = Load(MakeDocument({{"id5", ""}}));
  Object* nowhere = nullptr;
  LoadDocument(MakeDocument({}).c_str(), options, nowhere);
  Connect(top, nowhere);
  delete nowhere;
  EXPECT_FALSE(Resolve(top, "id5"));
  EXPECT_EQ(Save(top, folder / "top.xml"), "520 Object contains an external reference.");
  // This target was never in a file, so there is no name to write, and the attribute is left out.
  EXPECT_EQ(folder.Read("top.xml").find("instanceTypeRef"), std::string::npos);
}

TEST_F(SaveTest, NamesWhatWasDeletedByTheIdThatItsFileHas) {
  for (bool const isSaved : {true, false}) {
    folder.Write("lib.xml", MakeDocument({}));
    folder.Write("middle.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
    folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}, {"id6", "middle.xml#id100"}}));
    Object* const top = Load(folder / "top.xml");
    Object* const target = GetTarget(top, "id5");
    std::unique_ptr<Object> lib(target->GetRoot());
    // The new id reaches lib.xml only if the library is saved before it is deleted. Both
    // references have to use the id that the file has in the end.
    target->SetId("new");
    if (isSaved) {
      EXPECT_EQ(Save(lib.get(), folder / "lib.xml"), "");
    }
    lib.reset();
    std::string const middle = folder.Read("middle.xml");
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    for (char const* file : {"top.xml", "middle.xml"}) {
      EXPECT_THAT(folder.Read(file), HasSubstr(isSaved ? "\"lib.xml#new\"" : "\"lib.xml#id100\"")) << file;
    }
    // middle.xml is written again if the id in lib.xml has changed, and must stay as it is if it
    // hasn't.
    EXPECT_EQ(folder.Read("middle.xml") != middle, isSaved);
  }
}

/// An instance refers to a part of its document by the id alone. Then one of them moves to another document.
TEST_F(SaveTest, NamesThePartThatLayInAnotherDocumentInTheEnd) {
  for (std::string const change : {"moved instance", "copied instance", "moved part"}) {
    bool const isPart = change == "moved part";
    folder.Write("a.xml", MakeDocument({{"id5", "#id101"}}, {"id101"}));
    // If the instance goes to `b`, that document has an "id101" of its own. The old text "#id101"
    // would find the wrong part there, so the new one must name a.xml.
    folder.Write("b.xml", MakeDocument({}, {isPart ? "id100" : "id101"}));
    auto const load = [&](char const* name) {
      Object* document = nullptr;
      LoadDocument((folder / name).c_str(), options, document);
      return std::unique_ptr<Object>(document);
    };
    std::unique_ptr<Object> a = load("a.xml"), b = load("b.xml");
    Object* element = a->ResolveId(isPart ? "id101" : "id5");
    // `Copy` puts the copy into the same variable, so the original stays in `a`. In the other
    // cases, the element itself is taken out.
    change == "copied instance" ? element->Copy(element, 0) : element->SetOwner(nullptr);
    EXPECT_EQ(JoinMessages(element->SetOwner(b->ResolveId("id2"))), "");
    (isPart ? element : a->ResolveId("id101"))->SetId("new");
    if (isPart) {  // else the file keeps the old id
      EXPECT_EQ(Save(b.get(), folder / "b.xml"), "");
    }
    (isPart ? b : a).reset();
    std::string const place = isPart ? "a.xml" : "b.xml";
    EXPECT_EQ(Save((isPart ? a : b).get(), folder / place), "") << change;
    EXPECT_THAT(folder.Read(place), HasSubstr(isPart ? "\"b.xml#new\"" : "\"a.xml#id101\"")) << change;
  }
}

TEST_F(SaveTest, NamesAPartByTheIdThatItsFileHas) {
  for (bool isSaved : {false, true}) {
    // The library is either found by a reference that was read, or loaded by the test and
    // connected to it. The result must be the same.
    for (bool isFound : {false, true}) {
      folder.Write("lib.xml", MakeDocument({}));
      folder.Write("top.xml", MakeDocument({{"id5", isFound ? "lib.xml#id100" : ""}}));
      Object* const top = Load(folder / "top.xml");
      // Takes over the library, so that it can be deleted below while `top` lives on.
      std::unique_ptr<Object> lib(isFound ? GetTarget(top, "id5")->GetRoot() : nullptr);
      if (!isFound) {
        Object* document = nullptr;
        LoadDocument((folder / "lib.xml").c_str(), options, document);
        lib.reset(document);
        Connect(top, document);
      }
      lib->ResolveId("id100")->SetId("new");
      if (isSaved) {
        EXPECT_EQ(Save(lib.get(), folder / "lib.xml"), "");
      }
      lib.reset();
      EXPECT_EQ(Save(top, folder / "top.xml"), "");
      EXPECT_THAT(folder.Read("top.xml"), HasSubstr(isSaved ? "\"lib.xml#new\"" : "\"lib.xml#id100\""));
    }
  }
}

/// References look for a deleted part in the document to which its graph was moved, or its document copied.
TEST_F(SaveTest, NamesThePartThatWasGoneBeforeByItsIdAlone) {
  folder.Write("a.xml", MakeDocument({{"id5", "#id101"}}, {"id101"}));
  for (bool isCopy : {false, true}) {
    Object* const a = Load(folder / "a.xml");
    Object* b = isCopy ? nullptr : Load(WrapElements("<ProductDef id='def'/>"));
    // One round moves the graph to `b` and then deletes the part, while the graph has no owner.
    // The other deletes the part first and then copies the whole document.
    Object* const graph = a->ResolveId("id2");
    if (!isCopy) graph->SetOwner(nullptr);
    delete graph->ResolveId("id101");
    if (isCopy) {
      ASSERT_TRUE(a->Copy(b, Object::kCopyDeep).Ok());
      Own(b);
    } else {
      ASSERT_TRUE(graph->SetOwner(b->ResolveId("def")).Ok());
    }
    EXPECT_EQ(Save(b, folder / "b.xml"),
              isCopy ? "" : "517 \"instanceTypeRef\" of \"id5\" names \"id101\", which no element has.");
    EXPECT_THAT(folder.Read("b.xml"), HasSubstr("instanceTypeRef=\"#id101\"")) << isCopy;
  }
}

TEST_F(SaveTest, NamesWhatTakesThePlaceOfADeletedPart) {
  folder.Write("lib.xml", MakeDocument({}));
  folder.Write("top.xml", MakeDocument({{"id5", "#id101"}}, {"id101"}));
  Object* const top = Load(folder / "top.xml");
  delete top->ResolveId("id101");
  // Sets a text and no handle. It must replace all that the reference still knew of the deleted
  // part.
  top->ResolveId("id5")->SetAttributeValue("instanceTypeRef", String("lib.xml#id100"));
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("instanceTypeRef=\"lib.xml#id100\""));
}

TEST_F(SaveTest, FindsWhatWasDeletedInTheFileOfItsDocumentFromEveryPlace) {
  std::filesystem::create_directory(folder / "other");
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("lib.xml", MakeDocument({}));
  Object* const top = Load(folder / "top.xml");
  delete GetTarget(top, "id5");
  // Goes to another folder, into two packages and back. From each place, the text must lead to
  // lib.xml, which still has the part that is gone from memory.
  for (std::string const place : {"other/top.xml", "top.vlb", "other/top.vlb", "top.xml"}) {
    EXPECT_EQ(Save(top, folder / place), "");
    Object* const read =
        Load(folder / place + (place.ends_with("vlb") ? "#ORVANE(VLB-doc/RootDef/ORVANE-doc)" : ""));
    EXPECT_TRUE(GetTarget(read, "id5")) << GetText(read, "id5");
  }
}

TEST_F(SaveTest, SaysWhichIdsAreGoneThatReferencesName) {
  folder.Write("top.xml",
               WrapElements("<ProductDef id=\"id1\"><InstanceGraph id=\"id2\" rootRefs=\"id9 top\">"
                            "<ProductInstance id=\"a\" partRef=\"#id8\"/>"
                            "<ProductInstance id=\"b\" partRef=\"#bolt\"/><ProductInstance id=\"ü\"/>"
                            "<ProductRevisionView id=\"bolt\"/><ProductRevisionView id=\"top\" "
                            "instanceRefs=\"a b ü\"/></InstanceGraph></ProductDef>"));
  Object* const top = Load(folder / "top.xml");
  Object* const graph = top->ResolveId("id2");
  Object* const view = top->ResolveId("top");
  // Takes the view out and adds it again, which must not make its references look broken. "id8"
  // and "id9" had no element when the file was read, so the save is silent about them.
  ASSERT_TRUE(view->SetOwner(nullptr).Ok());
  ASSERT_TRUE(graph->AddElement(view).Ok());
  EXPECT_EQ(Save(top, folder / "top.xml"), "") << "somebody else has left out \"id8\" and \"id9\"";

  top->ResolveId("a")->SetId("new");
  delete top->ResolveId(u"ü");
  delete top->ResolveId("bolt");
  // The ids went away after the load, so this counts as a loss. It is reported at each save, and
  // not just once, until the references are mended.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Save(top, folder / "top.xml"),
              "517 \"partRef\" of \"b\" names \"bolt\", which no element has.|"
              "517 \"instanceRefs\" of \"top\" names \"a ü\", which no element has.");
  }
  // Gives the id "bolt" to an instance, so "partRef" names an element again. "new bolt" then names
  // the two instances that are left.
  top->ResolveId("b")->SetId("bolt");
  view->SetAttributeValue("instanceRefs", String("new bolt"));
  EXPECT_EQ(Save(top, folder / "top.xml"), "");

  Object* const delta = Load("<ORVANEDelta><Add><ProductInstance id='id1'/></Add></ORVANEDelta>");
  Object* const added = delta->ResolveId("id1");
  added->SetId("id2");
  added->GetOwner()->SetAttributeValue("parentRef", String("#id1"));
  EXPECT_EQ(Save(delta, folder / "delta.xml"), "") << "it names an element of another document";
}

TEST_F(SaveTest, SaysInWhichFileTheyAreGone) {
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("lib.xml", MakeDocument({{"id5", "#id101"}}, {"id100", "id101"}));
  Object* const top = Load(folder / "top.xml");
  delete GetTarget(top, "id5")->ResolveId("id101");
  // Saved as copy.xml, the changed library goes to lib.orvane; saved in place, it goes to lib.xml.
  // The message must name the file in which the id is missing.
  for (auto const& [place, lib] : {std::pair("copy.xml", "lib.orvane"), {"top.xml", "lib.xml"}}) {
    EXPECT_EQ(Save(top, folder / place),
              "517 \"" + folder / lib +
                  "\": \"instanceTypeRef\" of \"id5\" names \"id101\", which no element has.");
  }
}

TEST_F(SaveTest, WarnsOfReferencesThatCannotBeFoundAgain) {
  std::string const warning = "520 Object contains an external reference.";
  std::string text = MakeDocument({{"id5", ""}});
  text.insert(text.find("</ProductRevisionView>"),
              "<ApplicationRef/><MassProperties id=\"id60\"><Volume id=\"id70\"/></MassProperties>");
  Object* top = Load(text);
  Object* const part = top->ResolveId("id5");
  Object* const view = top->ResolveId("id100");
  Array<Object*> applications, volumes;
  view->GetElementsByField("ApplicationRef", applications);
  top->ResolveId("id60")->GetElementsByField("Volume", volumes);
  ASSERT_TRUE(applications.GetSize() == 1 && volumes.GetSize() == 1);
  auto const hasNo = [](char const* field) { return ::testing::Not(HasSubstr(field)); };
  // This target has no id that a text could name, so the attribute is left out.
  part->SetAttributeValue("instanceTypeRef", Reference(Handle(applications[0])));
  EXPECT_EQ(Save(top, folder / "top.xml"), warning);
  EXPECT_THAT(folder.Read("top.xml"), hasNo("instanceTypeRef"));
  // This one can be named and the text is written, but the warning comes all the same.
  part->SetAttributeValue("instanceTypeRef", Reference(Handle(volumes[0])));
  EXPECT_EQ(Save(top, folder / "top.xml"), warning);
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("instanceTypeRef=\"#id"));
  part->ResetAttributeValue("instanceTypeRef");
  EXPECT_EQ(Save(top, folder / "top.xml"), "");

  // A view may refer to an instance without an owner, which is then added to another document.
  Object* other = Load(MakeDocument({}));
  Object* instance = nullptr;
  part->Copy(instance, 0);
  instance->SetId("");
  EXPECT_EQ(JoinMessages(view->SetAttributeValue("instanceRefs", Reference(Handle(instance)))), "");
  // The instance joins `other` while the view in `top` still refers to it. The save then has to
  // leave "instanceRefs" out and warn.
  instance->SetOwner(other->ResolveId("id2"));
  instance->SetId("id5");
  EXPECT_EQ(Save(top, folder / "top.xml"), warning);
  EXPECT_THAT(folder.Read("top.xml"), hasNo("instanceRefs"));
}

TEST_F(SaveTest, ReadsTheIdThatATargetGotLater) {
  Object* top = Load(MakeDocument({{"id5", ""}}));
  Object* view = nullptr;
  top->ResolveId("id100")->Copy(view, 0);
  // The target has no id when the reference is set, so the text is empty at first. It gets one
  // when it joins the graph. The text must therefore come from the target each time, and not be
  // kept from the start.
  view->SetId("");
  top->ResolveId("id5")->SetAttributeValue("instanceTypeRef", Reference(Handle(view)));
  EXPECT_EQ(GetText(top, "id5"), "");
  view->SetOwner(top->ResolveId("id2"));
  EXPECT_EQ(GetText(top, "id5"), "#" + ToUtf8(view->GetId().View()));
}

TEST_F(SaveTest, SavesALongChainOfNewDocuments) {
  constexpr int kLength = 80;
  std::vector<Object*> documents;
  for (int i = 0; i < kLength; ++i) {
    documents.push_back(Load(MakeDocument({{"id5", ""}})));
    if (i > 0) Connect(documents[i - 1], documents[i]);
  }
  EXPECT_EQ(Save(documents[0], folder / "top.xml"), "");
  // The caller names only the first file. The other 79 documents are reached one through the
  // other, and each gets a file of its own.
  EXPECT_EQ(folder.CountFiles(), kLength);
}

/// Changes documents with random references to each other, and saves them to old places and new ones. A load
/// must give the same documents again.
TEST_F(SaveTest, KeepsRandomNetworks) {
  constexpr unsigned kCount = 5;
  for (unsigned seed = 0; seed < 20; ++seed) {
    // The seed alone decides all choices of a round, so the seed in a failure's message is enough
    // to repeat it.
    std::minstd_rand random(seed);
    TemporaryFolder const place;
    std::vector<std::unique_ptr<Object>> documents(kCount);
    Configuration plain;
    for (auto& document : documents) {
      Object* made = nullptr;
      LoadDocument(MakeDocument({{"id5", ""}, {"id6", ""}}).c_str(), plain, made);
      document.reset(made);
      Change(made, std::to_string(&document - documents.data()));
    }
    for (auto const& document : documents) {
      for (char const* instance : {"id5", "id6"}) {
        // Leaves out one reference in four on average. A document may also get a reference to
        // itself, and rings come about by chance.
        if (random() % 4 != 0) Connect(document.get(), documents[random() % kCount].get(), instance);
      }
    }
    for (int step = 0; step < 8; ++step) {
      if (random() % 2 == 0) Change(documents[random() % kCount].get(), "step " + std::to_string(step));
      // The number and an ending make the path, so document 2 goes to 2a.xml, 2b.xml, 2a.vlb or
      // 2b.vlb, and no two documents are saved under the same name by the test.
      unsigned const index = random() % kCount;
      Object* const saved = documents[index].get();
      constexpr char const* kEndings[] = {"a.xml", "b.xml", "a.vlb", "b.vlb"};
      std::string const path = place / (std::to_string(index) + kEndings[random() % 4]);
      std::string const locator = path + (path.ends_with("vlb") ? "#ORVANE(VLB-doc/RootDef/ORVANE-doc)" : "");
      ASSERT_TRUE(saved->Save(path.c_str(), &plain).Ok()) << seed;
      Object* read = nullptr;
      ASSERT_EQ(JoinMessages(LoadDocument(locator.c_str(), plain, read)), "") << seed;
      std::unique_ptr<Object> const owner(read);
      // Compares names and links of all that can be reached, and not the files, since the save is
      // free to choose the names of the neighbours.
      ASSERT_EQ(Describe(read), Describe(saved)) << "seed " << seed << ", step " << step;
    }
  }
}

}  // namespace
}  // namespace orvane_api
