/*
 * Loads small documents from a temporary folder, a local web server, texts and streams, and checks
 * which objects come back and which messages. The fixture holds `folder`, `options` and
 * `messages`, and the tests read `messages` right after the load that they check. Targets are
 * mostly compared by address, since two copies of one file would look alike but be different
 * objects. Tests about ownership or reuse put a `URIResolver` into `options`, so that several
 * loads share what it knows, and get documents that they delete themselves from the library's own
 * functions.
 */
#include "orvane/documents/load.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/pointer.h"
#include "orvane/core/string_constant.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/core/testing/temporary_folder.h"
#include "orvane/core/testing/web_server.h"
#include "orvane/documents/library.h"
#include "orvane/documents/testing/document_test.h"
#include "orvane/documents/testing/test_plugin.h"
#include "orvane/documents/uri_resolver.h"

namespace orvane_api {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

// The circle is top, lib, third and back to top. Loading must end, and each reference back must
// lead to the object that exists already, not to a second copy.
TEST_F(DocumentTest, FollowsReferencesInCircles) {
  // Two references name different elements of lib.xml, and the one between them stays within
  // top.xml.
  folder.Write("top.xml",
               MakeDocument({{"id5", "lib.xml#id100"}, {"id6", "#id100"}, {"id7", "lib.xml#id101"}}));
  // "./third.xml" is relative to the folder of lib.xml. The id "id100" occurs in each of the three
  // files, so a target's id alone doesn't tell which document it is in.
  folder.Write("lib.xml", MakeDocument({{"id5", "./third.xml#id100"}}, {"id100", "id101"}));
  // A reference without an id, such as "lib.xml", leads to the document itself.
  folder.Write("third.xml", MakeDocument({{"id5", "top.xml#id100"}, {"id6", "lib.xml"}}));
  Object* top = Load(folder / "top.xml");
  EXPECT_EQ(messages, "");
  ASSERT_TRUE(top);
  Object* part = GetTarget(top, "id5");
  ASSERT_TRUE(part);
  EXPECT_EQ(GetTarget(top, "id6"), top->ResolveId("id100"));
  Object* lib = part->GetRoot();
  // Would fail if "lib.xml#id100" were looked up in top.xml, which has an element with that id,
  // too.
  EXPECT_NE(lib, top);
  EXPECT_EQ(GetTarget(top, "id7"), lib->ResolveId("id101"));
  ASSERT_TRUE(GetTarget(lib, "id5"));
  Object* third = GetTarget(lib, "id5")->GetRoot();
  EXPECT_EQ(GetTarget(third, "id5"), top->ResolveId("id100"));
  EXPECT_EQ(GetTarget(third, "id6"), lib);
}

TEST_F(DocumentTest, KnowsADocumentOnEveryWayToIt) {
  // The second folder has a "?" in its name, which begins a query in a locator unless it is
  // escaped.
  for (char const* name : {"plain", "what?"}) {
    std::filesystem::path const place = folder / name;
    std::filesystem::create_directories(place / "sub");
    // The link leads to its own folder, so "link/top.xml" and "top.xml" are two paths of one file.
    std::filesystem::create_directory_symlink(".", place / "link");
    folder.Write(name + std::string("/top.xml"),
                 MakeDocument({{"id5", "link/top.xml#id100"}, {"id6", "sub/lib.xml#id100"}}));
    folder.Write(name + std::string("/sub/lib.xml"), MakeDocument({{"id5", "../top.xml#id100"}}));
    Object* top = Load((place / "top.xml").string());
    EXPECT_EQ(messages, "");
    EXPECT_EQ(GetTarget(top, "id5"), top->ResolveId("id100"));
    ASSERT_TRUE(GetTarget(top, "id6"));
    // The way back through "../top.xml" must also end at the first `top`, not at a copy.
    EXPECT_EQ(GetTarget(GetTarget(top, "id6")->GetRoot(), "id5"), top->ResolveId("id100"));
  }
}

// With references switched off, a load leaves them open, and each is resolved by a call of its
// own. These calls must share documents just as one load would.
TEST_F(DocumentTest, ResolvesOnDemandWithoutSecondCopies) {
  std::filesystem::create_directory(folder / "lib");
  folder.Write("top.xml", MakeDocument({{"id5", "lib/o.xml#id100"}, {"id6", "lib/o.xml#id101"}}));
  folder.Write("lib/o.xml", MakeDocument({{"id5", "../top.xml#id100"}}, {"id100", "id101"}));
  options.Set("adapters/ORVANE/references", "off");
  Object* top = Load(folder / "top.xml");
  // `GetTarget` only looks at what is resolved already; `Resolve` loads lib/o.xml.
  EXPECT_EQ(GetTarget(top, "id5"), nullptr);
  Object* first = Resolve(top, "id5");
  EXPECT_EQ(messages, "");
  Object* second = Resolve(top, "id6");
  ASSERT_TRUE(first && second);
  EXPECT_EQ(first->GetRoot(), second->GetRoot());
  // The reference back to top.xml must find the document from which the resolving began.
  EXPECT_EQ(Resolve(first->GetRoot(), "id5"), top->ResolveId("id100"));
}

TEST_F(DocumentTest, ReportsEachFault) {
  struct Case {
    char const* reference;
    std::string expected;
  };
  // Ends with a separator, so file names can be appended to it. It also serves below as the
  // locator of a folder.
  std::string const path = folder / "";
  // In the expected texts, "|" separates messages. The failures that load.cpp adds show as "!4"
  // for `kDocumentFailure` and "!2" for `kFailure`. The first case expects nothing at all: an id
  // that is missing within the same document is passed over silently.
  for (Case const& fault : {
           Case{"#id999", ""},
           Case{"none.xml#id1",
                "!2 Cannot open file: " + path + "none.xml|518 Errors parsing \"" + path + "top.xml\""},
           Case{"empty.xml#id1",
                "!4 XML Parser error: invalid document structure (line 1, column 1)|"
                "!4 No suitable root element found|518 Errors parsing \"" +
                    path + "empty.xml\"|518 Errors parsing \"" + path + "top.xml\""},
           Case{"lib.xml#nobody", "517 Locator failed: nobody"},
           Case{"lib.abc",
                "525 Unable to determine URI format of <ProductInstance instanceTypeRef=\"lib.abc\">"},
           Case{"lib.xml#ORVANE(NONE-doc/x)",
                "517 Missing Adapter (NONE), resolving: lib.xml#ORVANE(NONE-doc/x)"},
       }) {
    folder.Write("top.xml", MakeDocument({{"id5", fault.reference}}));
    folder.Write("lib.xml", MakeDocument({}));
    folder.Write("empty.xml", "");
    // A fault in a reference never costs the caller the document that contains it, not even if the
    // target can't be opened or parsed.
    EXPECT_TRUE(Load(folder / "top.xml"));
    EXPECT_EQ(messages, fault.expected) << fault.reference;
  }
  // The empty locator is refused in `LoadForCaller`, before anything is parsed or opened.
  EXPECT_FALSE(Load(""));
  EXPECT_EQ(messages, "!4 Invalid uri");
  // None of these has a file name, a query or a further adapter, so `NamesDocument` is false for
  // each: a folder, an id without a document, and the two marks alone.
  for (std::string const& nothing : {path, std::string("#id5"), std::string("#"), std::string("?")}) {
    EXPECT_FALSE(Load(nothing));
    EXPECT_EQ(messages, "!4 Unable to load: \"" + nothing + "\"");
  }
  // A text has no place of its own from which "lib.xml" could be found.
  Load(MakeDocument({{"id5", "lib.xml#id100"}}));
  EXPECT_EQ(messages, "517 External references are not supported for loading from a String.");
  // "here" stands where a stream's locator has its address.
  EXPECT_FALSE(Load("#ORVANE(STREAM-doc/here/ORVANE-doc)"));
  EXPECT_EQ(messages, "!4 Unable to load: \"#ORVANE(STREAM-doc/here/ORVANE-doc)\"");
  // 0x1000 is written as an address, but no stream was made there. A number in a document must not
  // be used as a pointer. The messages of this first load aren't checked; it only has to return.
  Load(MakeDocument({{"id5", "#ORVANE(STREAM-doc/0x1000/ORVANE-doc/id5)"}}));
  folder.Write("top.xml", MakeDocument({{"id5", "#ORVANE(STREAM-doc/0x1000/ORVANE-doc/id5)"}}));
  Load(folder / "top.xml");
  EXPECT_THAT(messages, HasSubstr("!4 "));
}

// The server answers with a status and an empty body. The status must reach the caller, rather
// than a parser's complaint about an empty document.
TEST_F(DocumentTest, TellsWhatAServerAnswersInPlaceOfADocument) {
  WebServer server([](std::string const&) { return "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n"; });
  EXPECT_FALSE(Load(server.GetUrl("/none.xml")));
  EXPECT_EQ(
      messages,
      "!4 ORVANE Adapter: Exception whilst loading stream none.xml: Sockets: unexpected HTTP response:404");
}

// Opening a pipe to read waits until somebody writes to it. A reference must therefore not open
// one, or a document could stop its reader for good; a caller who names the pipe himself gets it.
TEST_F(DocumentTest, OpensPipesForCallersOnly) {
  ASSERT_EQ(mkfifo((folder / "pipe.xml").c_str(), 0600), 0);
  folder.Write("top.xml", MakeDocument({{"id5", "pipe.xml#id100"}}));
  // Nobody writes to the pipe yet, so this load would hang here if it opened the pipe.
  EXPECT_TRUE(Load(folder / "top.xml"));
  EXPECT_THAT(messages, HasSubstr("!2 Cannot open file: " + folder / "pipe.xml"));
  // Needs a thread of its own, since opening a pipe to write waits for the reader in turn.
  std::thread writer([&] { folder.Write("pipe.xml", MakeDocument({})); });
  EXPECT_TRUE(Load(folder / "pipe.xml")) << messages;
  writer.join();
}

// A document from the web names a local file by its full path. The file exists and could be read,
// so only the rule about where the document came from keeps the reference open.
TEST_F(DocumentTest, KeepsWebDocumentsFromLocalFiles) {
  std::string const secret = folder.Write("secret.xml", MakeDocument({}));
  WebServer server([&](std::string const&) {
    std::string const body = MakeDocument({{"id5", secret + "#id100"}});
    return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
  });
  Object* top = Load(server.GetUrl("/top.xml"));
  ASSERT_TRUE(top) << messages;
  EXPECT_FALSE(GetTarget(top, "id5"));
  EXPECT_THAT(messages, HasSubstr("517 "));
  // Asking again for this one reference must not get round the rule.
  EXPECT_FALSE(Resolve(top, "id5"));
}

// Files d0 to d2999 each refer to the next, and d3000 refers to nothing. A loader that began each
// load inside the one before would be 3000 loads deep here.
TEST_F(DocumentTest, GoesThroughALongChain) {
  constexpr int kLength = 3000;
  for (int i = 0; i < kLength; ++i) {
    folder.Write("d" + std::to_string(i) + ".xml",
                 MakeDocument({{"id5", "d" + std::to_string(i + 1) + ".xml#id100"}}));
  }
  folder.Write("d" + std::to_string(kLength) + ".xml", MakeDocument({}));
  Object* top = Load(folder / "d0.xml");
  EXPECT_EQ(messages, "");
  Object* last = top;
  for (int i = 0; i < kLength; ++i) last = GetTarget(last, "id5")->GetRoot();
  // Of these files, only d3000 lacks "id5", so this shows that the walk reached the end.
  EXPECT_FALSE(last->ResolveId("id5"));
}

// Each name is tried as a full path, as a bare name in its folder, and as a reference that is
// saved and read again. "#1.xml" and "?.xml" are the hard ones as bare names:
// `EscapePathOrAddress` puts "./" before them, or they would be read as an id and a query.
TEST_F(DocumentTest, FindsFilesWithOddNames) {
  for (char const* name :
       {"a b.xml", "a%20b.xml", "100%.xml", "x#y.xml", "#1.xml", "\xC3\xA9.xml", "a?b.xml", "?.xml"}) {
    folder.Write(name, MakeDocument({}));
    Object* odd = Load(folder / name);
    ASSERT_TRUE(odd) << name << messages;
    EXPECT_TRUE(LoadFromItsFolder(name)) << name << messages;
    Array<Handle> found;
    EXPECT_EQ(JoinMessages(orvane_api::Load((folder / name).c_str(), found, &options)), "");
    ASSERT_EQ(found.GetSize(), 1) << name;
    delete found[0].GetObject();
    Object* top = Load(MakeDocument({{"id5", ""}}));
    // Sets the reference by its target, not by a text, so that saving has to build the locator and
    // escape the odd name itself.
    top->ResolveId("id5")->SetAttributeValue("instanceTypeRef", Reference(Handle(odd->ResolveId("id100"))));
    EXPECT_EQ(Save(top, folder / "top.xml"), "");
    Object* read = Load(folder / "top.xml");
    EXPECT_EQ(messages, "") << name;
    EXPECT_TRUE(GetTarget(read, "id5")) << GetText(read, "id5");
    // Without this, "a%20b.xml" could be mistaken for "a b.xml" from the round before, and the
    // test would still pass.
    std::filesystem::remove(folder / name);
  }
  // Only top.xml is left. A name that was misread while saving would have left another file.
  EXPECT_EQ(folder.CountFiles(), 1);
}

TEST_F(DocumentTest, KnowsTheLongFormOfReferencesWithinADocument) {
  Object* top = Load(MakeDocument({{"id5", "#ORVANE(ORVANE-doc/part.1)"}}, {"part.1"}));
  Object* instance = top->ResolveId("id5");
  EXPECT_EQ(GetTarget(top, "id5"), top->ResolveId("part.1"));
  EXPECT_EQ(JoinMessages(instance->Validate()), "");
  // The reference still says "part.1", so a new id for its target makes it invalid.
  top->ResolveId("part.1")->SetId("part.2");
  EXPECT_THAT(JoinMessages(instance->Validate()), HasSubstr("invalid reference"));
}

// Both documents refer to lib.xml and share one copy of it through the resolver. It must outlive
// the first of them and go with the second.
TEST_F(DocumentTest, KeepsASharedDocumentForTheLastOfItsUsers) {
  URIResolver resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  folder.Write("a.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("b.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("lib.xml", MakeDocument({}));
  Object* a = nullptr;
  // Loaded without the fixture's `Load`, because the test deletes `a` itself.
  LoadDocument((folder / "a.xml").c_str(), options, a);
  Object* b = Load(folder / "b.xml");
  ASSERT_TRUE(GetTarget(b, "id5"));
  EXPECT_EQ(GetTarget(a, "id5"), GetTarget(b, "id5"));
  delete a;
  EXPECT_TRUE(GetTarget(b, "id5"));
}

// lib.xml is first loaded for a reference, and would go with top.xml. Then the caller asks for an
// element of it, and `LoadForCaller` makes him the owner of the element's whole document.
TEST_F(DocumentTest, LeavesADocumentToWhoeverWasGivenAnElementOfIt) {
  URIResolver resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("lib.xml", MakeDocument({}));
  Object *top = nullptr, *part = nullptr;
  LoadDocument((folder / "top.xml").c_str(), options, top);
  LoadDocument((folder / "lib.xml#id100").c_str(), options, part);
  ASSERT_EQ(part, GetTarget(top, "id5"));
  // Takes away the last reference to lib.xml, which must stay nevertheless.
  delete top;
  Array<Handle> found;
  EXPECT_TRUE(resolver.FindObjects(Pointer((folder / "lib.xml").c_str()), found));
  for (Handle const& document : found) delete document.GetObject();
}

// If a locator finds nothing in a file, the caller gets no handle through which he could delete
// the document, so the load must not leave it with the resolver. A document that was there before
// the load stays.
TEST_F(DocumentTest, KeepsNoDocumentInWhichALocatorFindsNothing) {
  URIResolver resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  Pointer const place(folder.Write("a.xml", MakeDocument({{"id5", "b.xml#id100"}})).c_str());
  folder.Write("b.xml", MakeDocument({}));
  Array<Handle> found;
  EXPECT_FALSE(Load(folder / "a.xml#nobody"));
  EXPECT_EQ(messages, "517 Locator failed: nobody|!4 Unable to load: \"" + folder / "a.xml#nobody" + "\"");
  EXPECT_FALSE(resolver.FindObjects(place, found));
  EXPECT_TRUE(Load(folder / "a.xml"));
  EXPECT_FALSE(Load(folder / "a.xml#nobody"));
  EXPECT_TRUE(resolver.FindObjects(place, found)) << "was there before";
}

// From the second round on, the array begins with handles whose documents are deleted. With `i` =
// 1, slots 0 and 1 are such handles and the new ones go to 2 and 3, so a load may touch only what
// it appends.
TEST_F(DocumentTest, AppendsToHandlesOfDocumentsThatAreGone) {
  std::string const path = folder.Write("a.xml", MakeDocument({}));
  Array<Handle> documents;
  for (int i = 0; i < 3; ++i) {
    orvane_api::Load(path.c_str(), documents, &options);
    ResolveURI(path.c_str(), documents);
    ASSERT_EQ(documents.GetSize(), 2 * i + 2);
    delete documents[2 * i].GetObject();
    delete documents[2 * i + 1].GetObject();
  }
}

/// Refuses the references of documents at the operation `refused`: `kMayResolve` or `kMayLoad`.
class Gatekeeper : public URIResolver {
 public:
  // Slot 3 holds the attribute's name, slot 4 the locator and slot 6 the answer, where 0 refuses.
  // Requests to open something, and those without an attribute, go on to the base class.
  void Process(PluginProcessData* data) override {
    char const* const field = data->Get<char const>(3);
    if (data->operation == kOpen || !field) return URIResolver::Process(data);
    asked += data->operation == kMayResolve ? "resolve " : "load ";
    asked += std::string(field) + " " + ToUtf8(data->Get<Pointer>(4)->GetString().View()) + "\n";
    *data->Get<int>(6) = data->operation != refused;
  }
  // One line for each question, in the order in which they came.
  std::string asked;
  // With 0, every question is answered with yes.
  int refused = 0;
};

// The resolver is asked twice: with the reference as it is written, then with the full path before
// the file is loaded. A no to the first question spares the second.
TEST_F(DocumentTest, AsksTheCallersResolver) {
  std::string const path = folder / "";
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("lib.xml", MakeDocument({}));
  std::string const resolve = "resolve instanceTypeRef lib.xml#id100\n";
  std::string const load = "load instanceTypeRef " + path + "lib.xml#id100\n";
  for (auto [refused, asked] : {std::pair<int, std::string>{0, resolve + load},
                                {URIResolver::kMayResolve, resolve},
                                {URIResolver::kMayLoad, resolve + load}}) {
    Gatekeeper resolver;
    resolver.refused = refused;
    options.Set("uri_resolver/instance", "", &resolver);
    Object* top = Load(folder / "top.xml");
    // A refusal is the caller's own decision, so it gives no message.
    EXPECT_EQ(messages, "");
    EXPECT_EQ(GetTarget(top, "id5") != nullptr, refused == 0);
    EXPECT_THAT(resolver.asked, ::testing::EndsWith(asked));
  }
}

// The counterpart of `KeepsWebDocumentsFromLocalFiles`: this resolver says yes in place of the
// base class, and the same kind of reference is followed.
TEST_F(DocumentTest, LetsTheCallersResolverOpenLocalFilesForTheWeb) {
  std::string const local = folder.Write("local.xml", MakeDocument({}));
  WebServer server([&](std::string const&) {
    std::string const body = MakeDocument({{"id5", local + "#id100"}});
    return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
  });
  Gatekeeper resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  EXPECT_TRUE(GetTarget(Load(server.GetUrl("/top.xml")), "id5"));
}

// The closing bracket is missing, so "id100" is dropped and the target is the root element.
TEST_F(DocumentTest, TakesALocatorWithoutItsEndForThatOfTheDocument) {
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#ORVANE(ORVANE-doc/id100"}}));
  folder.Write("lib.xml", MakeDocument({}));
  Object* lib = GetTarget(Load(folder / "top.xml"), "id5");
  EXPECT_EQ(messages, "");
  ASSERT_TRUE(lib);
  EXPECT_EQ(lib->GetElementName(), "ORVANE");
}

TEST_F(DocumentTest, ReplacesFormatsByTheOption) {
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#ORVANE(OLD-doc/id100)"}}));
  folder.Write("lib.xml", MakeDocument({}));
  // Only "OLD/ORVANE" is a pair of an old and a new format. The malformed entries after it must
  // not spoil it.
  options.Set("adapters/substitute", "OLD/ORVANE,wrong,A/B/C");
  EXPECT_TRUE(GetTarget(Load(folder / "top.xml"), "id5")) << messages;
}

TEST_F(DocumentTest, LoadsSeveralDocumentsOfOneFile) {
  // The reference in the first document has its target in the second: ids are found across all
  // documents of a file.
  std::string const one = MakeDocument({{"id5", "#id101"}}), two = MakeDocument({}, {"id101"});
  folder.Write("two.xml", "<all>" + one + two + "</all>");
  Object* first = Load(folder / "two.xml");
  EXPECT_THAT(messages,
              HasSubstr("!4 More than one DocumentBase element in the document - the first has been loaded"));
  ASSERT_TRUE(first);
  EXPECT_NE(GetTarget(first, "id5")->GetRoot(), first);

  Array<Object*> documents;
  LoadMultipleDocument((folder / "two.xml").c_str(), options, documents);
  ASSERT_EQ(documents.GetSize(), 2);
  // The caller owns each document separately, so the second must survive the first.
  delete documents[0];
  EXPECT_TRUE(documents[1]->ResolveId("id101"));
  delete documents[1];

  folder.Write("top.xml", MakeDocument({{"id5", "two.xml#id101"}, {"id6", "./two.xml#id100"}}));
  Object* top = Load(folder / "top.xml");
  // The message comes once for two references with different spellings, so the file was read once.
  EXPECT_EQ(messages, "520 Unknown element: all");
  EXPECT_TRUE(GetTarget(top, "id5"));
  EXPECT_TRUE(GetTarget(top, "id6"));
}

TEST_F(DocumentTest, KnowsAllDocumentsOfAFileThatIsThereAlready) {
  URIResolver resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  folder.Write("two.xml", "<all>" + MakeDocument({}) + MakeDocument({}, {"id101"}) + "</all>");
  Array<Object*> first, again;
  LoadMultipleDocument((folder / "two.xml").c_str(), options, first);
  LoadMultipleDocument((folder / "two.xml").c_str(), options, again);
  // The same objects in the same order, which is why only those in `first` are deleted below.
  EXPECT_EQ(std::vector(again.begin(), again.end()), std::vector(first.begin(), first.end()));
  EXPECT_EQ(first.GetSize(), 2);
  for (Object* document : first) delete document;
}

// `second` comes from a text and has no place until it is saved over the file of `first`. From
// then on, the path must lead to `second`, though `first` still exists.
TEST_F(DocumentTest, FindsTheDocumentThatWasSavedInThePlaceOfAnother) {
  URIResolver resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  std::string const place = folder.Write("a.xml", MakeDocument({}));
  Object *first = nullptr, *second = nullptr, *found = nullptr;
  LoadDocument(place.c_str(), options, first);
  LoadDocument(MakeDocument({}).c_str(), options, second);
  // Declared after the resolver, so the documents are deleted before it. `found` needs no owner,
  // being `second`.
  std::unique_ptr<Object> const owners[] = {std::unique_ptr<Object>(first), std::unique_ptr<Object>(second)};
  EXPECT_EQ(Save(second, place), "");
  LoadDocument(place.c_str(), options, found);
  EXPECT_EQ(found, second);
}

// Each reference names the whole file and so has two targets. Both documents must stay until no
// reference is left.
TEST_F(DocumentTest, GivesSeveralDocumentsBackWithTheLastReferenceToThem) {
  URIResolver resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  folder.Write("two.xml", "<all>" + MakeDocument({}) + MakeDocument({}) + "</all>");
  folder.Write("top.xml", MakeDocument({{"id5", "two.xml"}, {"id6", "two.xml"}}));
  Object* top = Load(folder / "top.xml");
  Reference reference;
  top->ResolveId("id5")->GetAttributeValue("instanceTypeRef", reference);
  ASSERT_EQ(reference.GetHandles().GetSize(), 2);
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  // Two targets in one file are saved as one locator.
  EXPECT_THAT(folder.Read("top.xml"), HasSubstr("\"two.xml\""));

  auto isThere = [&] {
    Array<Handle> found;
    Pointer place((folder / "two.xml").c_str());
    place.EnsureFormat("ORVANE");
    return resolver.FindObjects(place, found) != 0;
  };
  delete top->ResolveId("id5");
  EXPECT_TRUE(isThere());
  // top.xml itself still exists: the documents go with the last element that refers to them, not
  // with its document.
  delete top->ResolveId("id6");
  EXPECT_FALSE(isThere());
}

TEST_F(DocumentTest, TellsFormatsByOptionOrExtension) {
  Array<Handle> documents;
  folder.Write("a.abc", MakeDocument({}));
  EXPECT_EQ(JoinMessages(orvane_api::Load((folder / "a.abc").c_str(), documents, &options)),
            "!2 No adapter found for \"" + folder / "a.abc" + "\".");
  // A format that is named but has no adapter fails later than an unknown one, and with two
  // messages: one from the chain of adapters, one from the load.
  options.Set("format", "NONE");
  EXPECT_EQ(JoinMessages(orvane_api::Load((folder / "a.abc").c_str(), documents, &options)),
            "517 Missing Adapter (NONE), resolving: " + folder / "a.abc" + "|!4 Unable to load: \"" +
                folder / "a.abc" + "\"");
  options.Set("format", "ORVANE");
  EXPECT_EQ(JoinMessages(orvane_api::Load((folder / "a.abc").c_str(), documents, &options)), "");
  // The same array went through the two failed loads, so this also shows that they appended
  // nothing.
  ASSERT_EQ(documents.GetSize(), 1);
  std::unique_ptr<Object> const document(documents[0].GetObject());
  // Has no option "format", so saving can't tell one from ".abc" and falls back to the library's
  // own.
  Configuration plain;
  EXPECT_EQ(JoinMessages(document->Save((folder / "b.abc").c_str(), &plain)),
            "19 No adapter found for \"" + folder / "b.abc" + "\". Assuming ORVANE.");
  EXPECT_TRUE(std::filesystem::exists(folder / "b.abc"));
}

TEST_F(DocumentTest, LoadsTextsAndStreams) {
  std::string text = MakeDocument({}, {"\xC3\xA9"});
  // The text is decoded already, so the encoding that it declares doesn't matter.
  Object* document = Load("\xEF\xBB\xBF \n<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>" + text);
  ASSERT_TRUE(document) << messages;
  // Read as ISO-8859-1, the two bytes of this id would become two characters, and it wouldn't be
  // found.
  EXPECT_TRUE(document->ResolveId(u"\u00e9"));

  auto* stream = new MemoryStream;  // its reader deletes it
  stream->Write(text.data(), static_cast<int>(text.size()), 1, 0);
  // Writing leaves the position at the end, where a reader would find nothing.
  stream->Rewind();
  std::string const locator = ToUtf8(String::Format("#ORVANE(STREAM-doc/%p/ORVANE-doc)", stream).View());
  document = Load(locator);
  ASSERT_TRUE(document) << messages;
  EXPECT_TRUE(document->ResolveId(u"\u00e9"));
  // The first load has used up the stream. Its old address must give an error, not an access to
  // freed memory.
  EXPECT_FALSE(Load(locator));
  EXPECT_THAT(messages, HasSubstr("!4 "));
}

// The resolver throws before a reader takes over the text's stream, so `LoadText` has to delete
// it. The resolver notes the stream's locator first, with which the test asks for it afterwards.
TEST_F(DocumentTest, KeepsNoTextThatWasNeverRead) {
  class Thrower : public URIResolver {
   public:
    void Process(PluginProcessData* data) override {
      locator = ToUtf8(data->Get<Pointer>(4)->GetString().View());
      throw 1;
    }
    std::string locator;
  } resolver;
  options.Set("uri_resolver/instance", "", &resolver);
  EXPECT_THROW(Load(MakeDocument({})), int);
  // Takes the resolver out of the options, or the next load would throw, too.
  options.DeleteConfigurations();
  EXPECT_FALSE(Load(resolver.locator));
  EXPECT_THAT(messages, HasSubstr("!4 There is no stream at "));
}

// Eight threads load the same circle of two files 50 times each. Each load must get copies of its
// own: the way from top.xml to lib.xml and back has to end at this thread's `top`.
TEST_F(DocumentTest, LoadsFromSeveralThreads) {
  // Multithreading is an option for the start of the library, so it has to be stopped and started
  // again.
  Terminate();
  char option[] = "multithreading=true";
  char* start[] = {option};
  ASSERT_EQ(Initialise(0, nullptr, 1, start, nullptr, nullptr), 0);
  folder.Write("top.xml", MakeDocument({{"id5", "lib.xml#id100"}}));
  folder.Write("lib.xml", MakeDocument({{"id5", "top.xml#id100"}}));
  std::vector<std::thread> threads;
  std::atomic<int> good = 0;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      for (int round = 0; round < 50; ++round) {
        Configuration own;
        Object* top = nullptr;
        LoadDocument((folder / "top.xml").c_str(), own, top);
        good += top && GetTarget(GetTarget(top, "id5")->GetRoot(), "id5") == top->ResolveId("id100");
        // Deletes lib.xml with it, while other threads are still loading theirs.
        delete top;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  // 8 threads times 50 rounds.
  EXPECT_EQ(good, 400);
  // Goes back to a start without options for the tests that follow.
  Terminate();
  Initialise(0, nullptr, 0, nullptr, nullptr, nullptr);
}

}  // namespace
}  // namespace orvane_api
