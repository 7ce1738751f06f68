/*
 * Tests the reading of documents from text to result. A helper passes a text through a stream that
 * returns small pieces, keeps the documents, references and errors, and can write the first
 * document again, so most tests are tables of a text with its expected output or messages. Classes
 * for unknown elements are registered for the whole process. The tests that switch them on
 * therefore end with a reset of the classes, or later tests would find them.
 */
#include "orvane/documents/internal/reading/load_driver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "orvane/core/internal/unicode.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/string_constant.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/core/testing/temporary_folder.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/writing/native_writer.h"
#include "orvane/documents/testing/messages.h"
#include "orvane/documents/testing/sample_document.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/objects/object_access_guard.h"

namespace orvane_api {
namespace {

using ::testing::ElementsAre;
using ::testing::EndsWith;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::StartsWith;

// Declares the format's namespace as the default, so elements without a prefix in the texts below
// belong to it.
constexpr char kRootTag[] = "<ORVANE xmlns=\"" ORVANE_SCHEMAS
                            "ORVANESchema\" schemaVersion=\"6\" date=\"2024-03-09\" time=\"07:05:00\">";

struct Option {
  char const* path;
  char const* value;
};

/// Returns its bytes in pieces, as streams from the web do.
class SlowStream : public MemoryStream {
 public:
  using MemoryStream::MemoryStream;
  // Passes on at most 1001 however much is asked for. The reader has to call again for the rest,
  // and a longer text is cut at places that have nothing to do with its elements.
  int Read(void* buffer, int count, int size, int compressed) override {
    return MemoryStream::Read(buffer, std::min(count, 1001), size, compressed);
  }
};

/// Reads a text, and holds its documents, references and errors.
class Reading {
 public:
  // Reads at once, because the text and the stream live only as long as the constructor runs. What
  // the tests look at afterwards is in the members.
  explicit Reading(std::string text, std::vector<Option> const& options = {}, int mode = kReadMode) {
    // The options have to be set before LoadStream, which reads them when it begins.
    for (Option const& option : options) configuration_.Set(option.path, option.value);
    SlowStream stream(text.data(), static_cast<int>(text.size()), static_cast<int>(text.size()));
    stream.SetMode(mode);
    LoadStream(&stream, &configuration_, roots, references, result);
  }
  // LoadStream leaves its documents to the caller. Deleting all of `roots` also covers a document
  // that a test has added itself.
  ~Reading() {
    for (Object* root : roots) delete root;
  }

  /// The document as it is written again.
  std::string Write() const {
    // A text without a suitable root leaves `roots` empty, and then there is no first document to
    // write.
    if (roots.GetSize() == 0) return "";
    MemoryStream stream;
    Result written;
    {
      // The writer lives in a block of its own, so it is gone before the buffer is read and can't
      // hold back any output.
      NativeWriter writer(&stream, &configuration_);
      writer.Write(roots.GetAt(0), SurveyTree(roots.GetAt(0)), written);
    }
    unsigned long length = 0;
    stream.GetLength(length);
    // The length is passed along, so the string doesn't depend on a 0 at the end of the buffer.
    return std::string(static_cast<char const*>(stream.GetBuffer()), length);
  }

  /// What the document holds below its root, in one line.
  std::string GetContent() const {
    std::string text = Write();
    // The content lies between the end of the root's start tag and the last end tag. For an empty
    // text both searches fail: `npos + 1` is 0, and the result is empty again.
    std::size_t begin = text.find('>', text.find("<ORVANE")) + 1;
    text = text.substr(begin, text.rfind("</") - begin);
    // Without line breaks, the expected strings don't depend on where the writer starts a new
    // line. Line breaks within a text vanish as well, so tests about these have to use `Write`.
    std::erase(text, '\n');
    return text;
  }

  Array<Object*> roots;
  ReferenceList references;
  Result result;

 private:
  Configuration configuration_;
};

std::string InDocument(std::string const& content) { return kRootTag + content + "</ORVANE>"; }

// The sample has the form that the writer produces, so reading and writing it must give the same
// bytes.
TEST(LoadStreamTest, ReadsWhatIsWritten) {
  Reading reading(kSampleDocument);
  EXPECT_EQ(JoinMessages(reading.result), "");
  EXPECT_EQ(reading.Write(), kSampleDocument);

  // The reference is only recorded, not resolved: its owner, its field and its place in the field
  // are what a later step needs to fill it in.
  ASSERT_EQ(reading.references.size(), 1u);
  ReferenceData const& reference = reading.references[0];
  EXPECT_EQ(reference.owner, reading.roots.GetAt(0)->ResolveId("id5"));
  EXPECT_EQ(reference.field->GetName(), "partRef");
  EXPECT_EQ(reference.index, 0);
  // Reading fills the fields of the new document, but this must not count as a change by the user.
  EXPECT_FALSE(ObjectAccessGuard(reading.roots.GetAt(0))->IsRootChanged());
}

// The text " a\n " in the first Modify is content and stays. The second Modify has none, so the
// writer's own line break is all that stands before its child.
TEST(LoadStreamTest, KeepsTextBetweenElementsAsItIs) {
  std::string text =
      "<Modify> a\n <ProductDef id='id1'/><ProductDef id='id2'/></Modify><Modify><ProductDef "
      "id='id3'/></Modify>";
  text = "<ORVANEDelta date='2024-03-09' time='07:05:00'>" + text + "</ORVANEDelta>";
  std::string const once = Reading(text).Write();
  EXPECT_THAT(once, HasSubstr("<Modify> a\n \n<ProductDef id=\"id1\">"));
  EXPECT_THAT(once, HasSubstr("<Modify>\n<ProductDef id=\"id3\">"));
  // The second reading meets the line break that the writer has put before the element. If it were
  // added to the text, the document would grow with each round.
  EXPECT_EQ(Reading(once).Write(), once);
}

/// A text to read, and the expected output or messages.
struct Case {
  char const* read;
  char const* expected;
};

// The parser reports a text in several calls when a comment, a CDATA section, an entity or a child
// element interrupts it. A value can be converted only when its last piece is there.
TEST(LoadStreamTest, CollectsTextThatComesInPieces) {
  for (
      Case const& piece : {
          // Pieces within one element are joined with nothing between them: "1 ", "2", "5 " and
          // "3" make "1 25 3", and the 1 and 5 around a Description make 15. Separate Points
          // elements are different: "1 2" and "3" stay three numbers and don't become "1 23".
          Case{
              R"(<Representation id="id1"><Transform id="id2" type="translate">1 <!-- x -->2<![CDATA[5 ]]>3</Transform></Representation>)",
              R"(<Representation id="id1"><Transform id="id2" type="translate">1 25 3</Transform></Representation>)"},
          Case{R"(<PolyLine id="id1"><Points>1 2<!-- -->3&#x20;4 &five;</Points></PolyLine>)",
               R"(<PolyLine id="id1"><Points>1 23 4 5</Points></PolyLine>)"},
          Case{R"(<PolyLine id="id1"><Points>1 2</Points><Points>3</Points></PolyLine>)",
               R"(<PolyLine id="id1"><Points>1 2 3</Points></PolyLine>)"},
          Case{R"(<Text id="id1"><Item>a <![CDATA[<b>]]> &five;</Item></Text>)",
               R"(<Text id="id1"><Item>a &lt;b> 5</Item></Text>)"},
          Case{R"(<Density id="id1">1<Description>2 kg</Description>5</Density>)",
               R"(<Density id="id1"><Description>2 kg</Description>15</Density>)"},
      }) {
    // The document type declares the entity `five`. It also keeps LimitedParser from choosing the
    // faster scanner, which knows no document types.
    Reading reading("<!DOCTYPE ORVANE [<!ENTITY five '5'>]>" + InDocument(piece.read));
    EXPECT_EQ(JoinMessages(reading.result), "") << piece.read;
    EXPECT_EQ(reading.GetContent(), piece.expected);
  }

  // These numbers make a text of nearly 2 million characters, which takes almost 2000 reads at
  // 1001 each. Many reads end within a number, and each half must find the other.
  std::string numbers;
  for (int i = 0; i < 300'000; ++i) numbers += std::to_string(i) + " ";
  Reading reading(InDocument("<PolyLine id=\"id1\"><Points>" + numbers + "</Points></PolyLine>"));
  Array<double> points;
  reading.roots.GetAt(0)->ResolveId("id1")->GetAttributeValue("Points", points);
  // The size is asserted first, since the loop runs over whatever was read and would pass for an
  // empty array.
  ASSERT_EQ(points.GetSize(), 300'000);
  for (int i = 0; i < points.GetSize(); ++i) ASSERT_EQ(points[i], i);
}

// An attribute can hold several addresses with blanks between them. Each gets a reference of its
// own, so geometryRefs appears with the indexes 0 and 1.
TEST(LoadStreamTest, RecordsReferencesToOtherDocuments) {
  Reading reading(InDocument(
      R"(<Representation id="id1" location="a.xml" load="true"/>)"
      R"(<ProductDef id="id2"><ProductRevisionView id="id3" geometryRefs="b.xml#x c.xml"/></ProductDef>)"));
  EXPECT_EQ(JoinMessages(reading.result), "");
  std::vector<std::string> references;
  for (ReferenceData const& reference : reading.references) {
    references.push_back(ToUtf8(reference.owner->GetId().View()) + " " +
                         ToUtf8(reference.field->GetName().View()) + " " + std::to_string(reference.index));
  }
  // ElementsAre checks the order, too: references come in the order of the text.
  EXPECT_THAT(references, ElementsAre("id1 location 0", "id3 geometryRefs 0", "id3 geometryRefs 1"));
}

// An empty id counts as a missing one. The first Header can't get id1 or id2, because these follow
// later in the text, so the choice depends on elements that aren't read yet when the Header
// begins.
TEST(LoadStreamTest, GivesIdsThatNoOtherElementHas) {
  Reading reading(InDocument(R"(<Header id=""/><Header id="id1"/><Header id="id2"/>)"));
  EXPECT_EQ(JoinMessages(reading.result), "");
  EXPECT_EQ(reading.GetContent(),
            R"(<Header id="id3"></Header><Header id="id1"></Header><Header id="id2"></Header>)");
}

/// A new instance must not get the id of a deleted one to which an assembly still refers.
TEST(LoadStreamTest, GivesNoIdThatAReferenceNames) {
  // The elements use only id1 to id3, but id7 is named by a reference, once plainly and once as
  // "#id7". Both forms must reserve the number, so the next new element gets id8 and not id4.
  for (char const* referrer : {R"(<ProductRevisionView id="id3" instanceRefs="id7"/>)",
                               R"(<ProductInstance id="id3" partRef="#id7"/>)"}) {
    Reading reading(InDocument(std::string(R"(<ProductDef id="id1"><InstanceGraph id="id2">)") + referrer +
                               "</InstanceGraph></ProductDef>"));
    Object* made = nullptr;
    ASSERT_TRUE(reading.roots.GetAt(0)->AddElement("", "Header", made).Ok());
    EXPECT_EQ(made->GetId(), "id8") << referrer;
  }
}

TEST(LoadStreamTest, ReadsBoundsOfOlderDocuments) {
  for (Case const& bound : {
           // A box becomes its centre and half its size: the corners 0 0 0 and 2 4 6 give the
           // centre 1 2 3 and the half sizes 1 2 3. A missing LowCorner counts as 0 0 0, so the
           // second case has the same values. A sphere is stored as centre and then radius, even
           // where the radius comes first in the text.
           Case{"<BoxBound><LowCorner>0 0 0</LowCorner><HighCorner>2 4 6</HighCorner></BoxBound>",
                R"(<Bound values="1 2 3 1 2 3"></Bound>)"},
           Case{R"(<BoxBound id="id2"><HighCorner>2 4<!-- --> 6</HighCorner></BoxBound>)",
                R"(<Bound id="id2" values="1 2 3 1 2 3"></Bound>)"},
           Case{"<SphereBound><Radius>5</Radius><Centre>1 2 3</Centre></SphereBound>",
                R"(<Bound type="sphere" values="1 2 3 5"></Bound>)"},
       }) {
    Reading reading(InDocument("<Structure id=\"id1\">" + std::string(bound.read) + "</Structure>"));
    EXPECT_EQ(JoinMessages(reading.result), "") << bound.read;
    EXPECT_EQ(reading.GetContent(), "<Structure id=\"id1\">" + std::string(bound.expected) + "</Structure>");
    // Converting the older form is part of reading, so it must not mark the document as changed.
    EXPECT_FALSE(ObjectAccessGuard(reading.roots.GetAt(0))->IsRootChanged());
  }
}

TEST(LoadStreamTest, ReportsWhatIsWrongAndReadsOn) {
  for (Case const& wrong : {
           // An unknown element doesn't hide those inside it: Foo and Bar are both reported. A
           // prefix that nothing declares is an error of its own, followed by the usual message
           // for an element without a class. A known name in a foreign namespace is unknown, too.
           // In the Text case, the pieces " some " and " words " are joined before they are
           // reported, hence the two blanks.
           Case{"<Foo><Bar/></Foo>", "520 Unknown element: Foo|520 Unknown element: Bar"},
           Case{"<x:Foo/>", "!520 No namespace for element: <x:Foo>|520 Unknown element: x:Foo"},
           Case{R"(<Structure xmlns="urn:other"/>)", "520 Unknown element: Structure"},
           Case{R"(<Text id="id1"/><Text id="id1"/>)", "!513 Duplicate id: id1"},
           Case{R"(<Text id="id1"><Item id="id2"/></Text>)",
                "525 \"id\" is not an allowed attribute of: <Item>."},
           Case{R"(<Text id="id1" colour="red" primary="en"/>)",
                "525 \"colour\" is not an allowed attribute of: <Text>"},
           Case{R"(<Density id="id1"><Description xml:lang="en">2 kg</Description></Density>)",
                "525 \"xml:lang\" is not an allowed attribute of: <Description>"},
           Case{"<Text id=\"id1\"> some <!-- --> words </Text>",
                "!520 Unexpected element content: <MultipleLanguageText>: > some  words <"},
           Case{"<o:Text xmlns:o=\"" ORVANE_SCHEMAS "v1_0/qZVSchema\" id=\"id1\"/>",
                "520 Legacy namespace found: " ORVANE_SCHEMAS "v1_0/qZVSchema"},
       }) {
    // The Header after the faulty part shows that the reader went on: it must appear in the output
    // of each case.
    Reading reading(InDocument(std::string(wrong.read) + "<Header id=\"id9\"/>"));
    std::string expected = wrong.expected;
    // LoadStream names the last id only when the result isn't Ok. The cases with "!" are those,
    // while the others hold only warnings. The last id is id9 in each of them, since the Header
    // comes last.
    if (expected[0] == '!') expected += "|!4  ( last id read was: id9 ) ";
    EXPECT_EQ(JoinMessages(reading.result), expected) << wrong.read;
    EXPECT_THAT(reading.GetContent(), HasSubstr("<Header id=\"id9\">"));
  }
}

TEST(LoadStreamTest, FindsTheRoots) {
  struct RootCase {
    std::string read;
    std::vector<char const*> classes;
    char const* messages;
  };
  std::string xmlns = " xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\"";
  // A root may lack a namespace, have a prefix, or be an element other than a document, like
  // Structure. An unknown root is reported and skipped, but the elements below it may still be
  // roots, so `all` yields two documents. The last case has an error but no line with the last id,
  // as LoadStream adds that only if there is a document.
  for (RootCase const& root : {
           RootCase{"<ORVANE/>", {"Document"}, ""},
           RootCase{"<o:ORVANE xmlns:o=\"" ORVANE_SCHEMAS "ORVANESchema\"/>", {"Document"}, ""},
           RootCase{"<qZV" + xmlns + "/>", {"Document"}, ""},
           RootCase{"<Structure id=\"id1\"" + xmlns + "/>", {"Structure"}, ""},
           RootCase{"<all><ORVANE/> <other/><ORVANE/></all>",
                    {"Document", "Document"},
                    "520 Unknown element: all|520 Unknown element: other"},
           RootCase{"<other/>", {}, "520 Unknown element: other|!4 No suitable root element found"},
       }) {
    Reading reading(root.read);
    EXPECT_EQ(JoinMessages(reading.result), root.messages) << root.read;
    std::vector<std::string> classes;
    for (Object* each : reading.roots) classes.push_back(ToUtf8(each->GetClassName().View()));
    EXPECT_THAT(classes, ::testing::ElementsAreArray(root.classes)) << root.read;
  }
}

TEST(LoadStreamTest, FollowsTheOptions) {
  struct OptionCase {
    Option option;
    char const* read;
    char const* expected;
    char const* messages;
  };
  // The parent has room for one Transform. Foo is inside the second one, so a message about Foo
  // tells that the content of the second was read and not skipped.
  constexpr char kTwoTransforms[] =
      R"(<Representation id="id1"><Transform id="id2" /><Transform id="id3"><Foo/></Transform></Representation>)";
  constexpr char const* kSubElements = "adapters/ORVANE/import/multiple_sub_elements";
  for (
      OptionCase const& test : {
          // The outcome for two Transforms depends on the option. With "warning" the first stays,
          // and the second is skipped with its Foo. With "none" the second replaces the first
          // without a message, and Foo is reported. With an empty value it is an error that ends
          // the reading, and the first stays. The values of options are compared with their case:
          // "minimal" silences the missing type, the duplicate id and the id that Item can't have,
          // but "Minimal" doesn't.
          OptionCase{{"adapters/ORVANE/namespaces/o", ORVANE_SCHEMAS "ORVANESchema"},
                     "<o:Header id=\"id1\"/>",
                     "<Header id=\"id1\"></Header>",
                     ""},
          OptionCase{{"adapters/ORVANE/empty_attributes", "treat_as_set"},
                     "<Text id=\"id1\" primary=\"\"/>",
                     "<Text id=\"id1\" primary=\"\"></Text>",
                     ""},
          OptionCase{{"adapters/ORVANE/empty_attributes", ""},
                     "<Text id=\"id1\" primary=\"\"/>",
                     "<Text id=\"id1\"></Text>",
                     ""},
          OptionCase{
              {"adapters/ORVANE/validation/load_save", "minimal"},
              R"(<Text id="id1"/><Text id="id1"><Item id="id3"/></Text><PolyTriangle id="id2"/>)",
              R"(<PolyTriangle id="id2" type=""></PolyTriangle><Text id="id1"></Text><Text id="id1"><Item></Item></Text>)",
              ""},
          OptionCase{{"adapters/ORVANE/validation/load_save", "Minimal"},
                     R"(<PolyTriangle id="id2"/>)",
                     R"(<PolyTriangle id="id2" type=""></PolyTriangle>)",
                     "518 Missing attribute: \"type\", element: \"PolyTriangle\""},
          OptionCase{{kSubElements, "warning"},
                     kTwoTransforms,
                     R"(<Representation id="id1"><Transform id="id2"></Transform></Representation>)",
                     "2 Cannot add child of type: Transform to parent of type: Representation."},
          OptionCase{{kSubElements, "none"},
                     kTwoTransforms,
                     R"(<Representation id="id1"><Transform id="id3"></Transform></Representation>)",
                     "520 Unknown element: Foo"},
          OptionCase{
              {kSubElements, ""},
              kTwoTransforms,
              R"(<Representation id="id1"><Transform id="id2"></Transform></Representation>)",
              "!2 Cannot add child of type: Transform to parent of type: Representation.|"
              "!520 Unable to add <Transform> to parent <Representation>|!4  ( last id read was: id3 ) "},
      }) {
    Reading reading(InDocument(test.read), {test.option});
    EXPECT_EQ(JoinMessages(reading.result), test.messages) << test.option.path << " " << test.option.value;
    // The writer goes by the places in the class and not by the text, which is why PolyTriangle
    // comes out before the Text elements that it followed.
    EXPECT_EQ(reading.GetContent(), test.expected);
  }
}

/// The references of a replaced child must not outlive it.
TEST(LoadStreamTest, ForgetsTheReferencesOfReplacedChildren) {
  Reading reading(InDocument(R"(<ProductFamily id="id1" templateRef="a.xml" memberRef="b.xml">
                                <Parameters id="id2" typeRef="c.xml"/><Parameters id="id3" typeRef="d.xml"/>
                                </ProductFamily>)"),
                  {{"adapters/ORVANE/import/multiple_sub_elements", "none"}});
  EXPECT_EQ(JoinMessages(reading.result), "");
  // Four references are read: two of the parent and one of each Parameters. The one of id2 must go
  // along with its owner, while the two recorded before it stay. Otherwise resolving would later
  // use a deleted object.
  ASSERT_EQ(reading.references.size(), 3u);
  EXPECT_EQ(reading.references[2].owner, reading.roots.GetAt(0)->ResolveId("id3"));
}

// With the option off that ignores unknown elements, the reader makes classes and fields for
// whatever it meets. Nothing may get lost or be reported, and what is written must read back to
// the same content.
TEST(LoadStreamTest, MakesClassesForUnknownElements) {
  struct UnknownCase {
    char const* read;
    char const* expected;
  };
  for (int round = 0; round < 2; ++round) {  // in the second round, the classes exist already
    for (UnknownCase const& test : {
             // Many cases have names that could be confused. Scrap and Peg have attributes that
             // differ only in their case, Tray has Lamp once as a child and once as an attribute,
             // and Mix has Y in two namespaces and in none. Sheet uses `load` and `location`,
             // which Representation has for a flag and an address, but here "12 kN" and "shelf 5"
             // must stay plain texts. Rod gets new attributes and children when its class exists
             // already.
             UnknownCase{R"(<Foo id="id1" colour="red"><Bar>text</Bar><Bar/></Foo>)",
                         R"(<Foo id="id1" colour="red"><Bar>text</Bar><Bar></Bar></Foo>)"},
             UnknownCase{R"(<Text id="id1"><Odd a="1" xsi:schemaLocation="x y" b="2"/></Text>)",
                         R"(<Text id="id1"><Odd xsi:schemaLocation="x y" a="1" b="2"></Odd></Text>)"},
             UnknownCase{"<ProductRevisionView id=\"id1\"><MassProperties id=\"id2\"><Weight>heavy</Weight>"
                         "<Weight>9</Weight></MassProperties></ProductRevisionView>",
                         "<ProductRevisionView id=\"id1\"><MassProperties id=\"id2\"><Weight>heavy</Weight>"
                         "<Weight>9</Weight></MassProperties></ProductRevisionView>"},
             UnknownCase{
                 "<ProductRevisionView id=\"id1\"><Sheet revision=\"B\" load=\"12 kN\" location=\"shelf 5\" "
                 "property=\"x\"/></ProductRevisionView>",
                 "<ProductRevisionView id=\"id1\"><Sheet revision=\"B\" load=\"12 kN\" location=\"shelf 5\" "
                 "property=\"x\"></Sheet></ProductRevisionView>"},
             UnknownCase{R"(<Scrap id="id1" primary="b" Primary="a"/>)",
                         R"(<Scrap id="id1" primary="b" Primary="a"></Scrap>)"},
             UnknownCase{R"(<Text id="id1"><Film language="en"/></Text>)",
                         R"(<Text id="id1"><Film language="en"></Film></Text>)"},
             UnknownCase{R"(<Product id="id1"><Metal>steel</Metal><Metal>brass</Metal></Product>)",
                         R"(<Product id="id1"><Metal>steel</Metal><Metal>brass</Metal></Product>)"},
             UnknownCase{R"(<x:Box xmlns:x="urn:x"><ProductDef id="id1"/></x:Box>)",
                         R"(<x:Box><ProductDef id="id1"></ProductDef></x:Box>)"},
             UnknownCase{R"(<a:Crate xmlns:a="urn:a" xmlns:b="urn:b"><b:Lid/><a:Lid/></a:Crate>)",
                         R"(<a:Crate><b:Lid></b:Lid><a:Lid></a:Lid></a:Crate>)"},
             UnknownCase{R"(<Odd: b:2="3" b:xmlns="4" Xmlns="5"/>)",
                         R"(<Odd: b:2="3" b:xmlns="4" Xmlns="5"></Odd:>)"},  // these colons follow no prefix
             UnknownCase{R"(<Peg Id="1" id="q" ID="3" value="4" Value="5" Content="6">text</Peg>)",
                         R"(<Peg id="q" Id="1" ID="3" value="4" Value="5" Content="6">text</Peg>)"},
             UnknownCase{
                 R"(<Rod/><Tray><Rod/></Tray><Rod id="1" Hook="2"/><Tray><Rod id="3"><Hook/></Rod></Tray>)",
                 R"(<Rod></Rod><Tray><Rod></Rod></Tray><Rod id="1" Hook="2"></Rod>)"
                 R"(<Tray><Rod id="3"><Hook></Hook></Rod></Tray>)"},
             UnknownCase{R"(<Tray><Lamp/></Tray><Tray Lamp="1"/>)",
                         R"(<Tray><Lamp></Lamp></Tray><Tray Lamp="1"></Tray>)"},
             UnknownCase{
                 R"(<f:Mix xmlns:f="urn:f" xmlns:g="urn:g" f:Y="3" g:Y="4" Y="5" g:id="1" xml:lang="de"/>)",
                 R"(<f:Mix f:Y="3" g:Y="4" Y="5" g:id="1" xml:lang="de"></f:Mix>)"},
             UnknownCase{R"(<Fan xmlns:g="urn:g1" g:x="1"/><Fan xmlns:g="urn:g2" g:x="2"/>)",
                         R"(<Fan g:x="1"></Fan><Fan ns1:x="2"></Fan>)"},
             UnknownCase{
                 R"(<Strange a="1"/><ProductDef id="id1"><Strange a="2"/></ProductDef>)",
                 R"(<ProductDef id="id1"><Strange a="2"></Strange></ProductDef><Strange a="1"></Strange>)"},
         }) {
      Reading reading(InDocument(test.read), {{"adapters/ORVANE/ignore_unknown_elements", "false"}});
      EXPECT_EQ(JoinMessages(reading.result), "") << test.read;
      // The output may differ from the text in order and prefixes. Known children come before
      // those with new fields, so ProductDef precedes the first Strange. In the Fan case, the
      // prefix g stands for two namespaces, and the second gets ns1.
      EXPECT_EQ(reading.GetContent(), test.expected);
      // GetContent cuts off the root's tag with its namespace declarations. Reading the written
      // document again proves that they are there and right, since a prefix without one would give
      // an error.
      Reading again(reading.Write(), {{"adapters/ORVANE/ignore_unknown_elements", "false"}});
      EXPECT_EQ(JoinMessages(again.result), "") << "from " << reading.Write();
      EXPECT_EQ(again.GetContent(), test.expected);
    }
  }
  // Documents may use a prefix, or none, for several namespaces.
  Reading namesakes(InDocument(R"(<d:A xmlns:d="urn:d1"/><d:A xmlns:d="urn:d2"/><A xmlns="urn:d3"/>)"),
                    {{"adapters/ORVANE/ignore_unknown_elements", "false"}});
  // Each of the three elements is in a namespace of its own. The first keeps its prefix d, the
  // second needs another because d is taken, and the third had none, while the default belongs to
  // the format.
  EXPECT_EQ(namesakes.GetContent(), "<d:A></d:A><ns1:A></ns1:A><ns2:A></ns2:A>");
  EXPECT_THAT(namesakes.Write(),
              HasSubstr(" xmlns:d=\"urn:d1\"\n xmlns:ns1=\"urn:d2\"\n xmlns:ns2=\"urn:d3\"\n"));
  // Without any namespace, ProductDef is still found as a known class, and the unknown Box becomes
  // the root. GetContent looks for an ORVANE tag, so this checks the whole output.
  Reading nowhere(R"(<Box><ProductDef id="id1"/></Box>)",
                  {{"adapters/ORVANE/ignore_unknown_elements", "false"}});
  EXPECT_THAT(nowhere.Write(), HasSubstr("<Box>\n<ProductDef id=\"id1\"></ProductDef></Box>"));
  std::string const twin = R"(<t:Twin xmlns:t="urn:twins"/>)";
  Reading twins("<ORVANE>" + twin + "<ProductDef id='id1'>" + twin + "</ProductDef></ORVANE>",
                {{"adapters/ORVANE/ignore_unknown_elements", "false"}});
  // The same class serves below the document and below ProductDef. Resetting must remove it
  // completely, although two parents have a field for it.
  EXPECT_TRUE(ClassDescriptor::FindByName("urn:twins:Twin"));
  ClassDescriptor::Reset();
  EXPECT_FALSE(ClassDescriptor::FindByName("urn:twins:Twin")) << "it was needed twice";

  // Same occurs in the namespace urn:c and in none, so it needs two classes. The one without a
  // namespace is written with an empty `xmlns`, or it would fall into the default namespace of the
  // root.
  std::string const bare = R"(<ORVANE><c:Top xmlns:c="urn:c"><c:Same/><c:Same/></c:Top><Same/></ORVANE>)";
  Reading reading(bare, {{"adapters/ORVANE/ignore_unknown_elements", "false"}});
  EXPECT_EQ(JoinMessages(reading.result), "");
  EXPECT_EQ(reading.GetContent(),
            "<c:Top><c:Same></c:Same><c:Same></c:Same></c:Top><Same xmlns=\"\"></Same>");
  // The rounds above have put a Weight into MassProperties, which is a known class. After the
  // reset nothing of this may be left: a reader with the default options reports Weight again, but
  // takes Volume as before.
  Reading const later(
      InDocument("<ProductRevisionView id='id1'><MassProperties id='id2'><Weight/><Volume>1</Volume>"
                 "</MassProperties></ProductRevisionView>"));
  EXPECT_EQ(JoinMessages(later.result), "520 Unknown element: Weight");
  EXPECT_THAT(later.GetContent(), HasSubstr("<Volume>1</Volume>"));
  EXPECT_FALSE(ClassDescriptor::FindByName("MassProperties")->IsField("Weight", kElements));
  ClassDescriptor::Reset();
}

// An unknown element can move to any owner: to one of a known class, to one whose class was made
// at run time, and to the document. Its text must stay the same each time.
TEST(LoadStreamTest, MovesUnknownElements) {
  Reading reading(InDocument("<UserData id='id1'><Odd id='id3' name='a'>text</Odd></UserData>"
                             "<Text id='id2'/><Crate id='id4'/><ProductDef id='id5'/>"),
                  {{"adapters/ORVANE/ignore_unknown_elements", "false"}});
  Object* const document = reading.roots.GetAt(0);
  Object* const odd = document->ResolveId("id3");
  Object* const described = document->ResolveId("id5");
  ASSERT_TRUE(odd);
  // ProductDef is taken from the document first, so that the loop can offer it to each owner in
  // turn.
  EXPECT_TRUE(described->SetOwner(nullptr).Ok());
  String text, moved;
  odd->GetXML(text, nullptr);
  // The document comes last. It is the only one that accepts ProductDef, so this has an owner
  // again after the loop and is deleted with it.
  for (Object* owner : {document->ResolveId("id2"), document->ResolveId("id4"), document}) {
    EXPECT_TRUE(odd->SetOwner(nullptr).Ok());
    EXPECT_EQ(JoinMessages(owner->AddElement(odd)), "");
    odd->GetXML(moved, nullptr);
    EXPECT_EQ(moved, text);
    EXPECT_EQ(owner->AddElement(described).Ok(), owner == document) << "its places are known";
  }
  ClassDescriptor::Reset();
}

// One document may have only a limited number of new classes. The first of 40,000 kinds are kept
// and the last is refused with an error. The limit counts for each document alone, so the next one
// still gets its class for Few.
TEST(LoadStreamTest, LeavesClassesForLaterDocuments) {
  Option const keepsUnknown = {"adapters/ORVANE/ignore_unknown_elements", "false"};
  std::string many;
  for (int i = 0; i < 40'000; ++i) many += "<Many" + std::to_string(i) + "/>";
  Reading const first(InDocument(many), {keepsUnknown});
  // The error is the last message because no element has an id, so LoadStream has no last id to
  // add.
  EXPECT_THAT(JoinMessages(first.result), EndsWith("!520 Unknown element: Many39999"));
  EXPECT_THAT(first.GetContent(), StartsWith("<Many0></Many0>"));
  EXPECT_EQ(Reading(InDocument("<Few/>"), {keepsUnknown}).GetContent(), "<Few></Few>");
  ClassDescriptor::Reset();
}

TEST(LoadStreamTest, FindsAttributesOfUnknownElementsByTheirLocalNames) {
  std::vector<Option> const options = {{"adapters/ORVANE/ignore_unknown_elements", "false"}};
  // The value stays empty when the object has no such attribute.
  auto getValue = [](Reading const& reading, char const* name) {
    String value;
    reading.roots.GetAt(0)->GetAttributeValue(name, value);
    return ToUtf8(value.View());
  };
  // A plain name finds the attribute without a namespace first. Only when there is none does it
  // find one with a prefix, so "part" gives 2 in the second text but 5 in the third, where the
  // full name in braces is needed for the 4.
  Reading plain(R"(<Gizmo xmlns="urn:k" part="1"/>)", options);
  Reading prefixed(R"(<Gizmo xmlns="urn:k" xmlns:k="urn:k" k:part="2" k:Content="3"/>)", options);
  Reading both(R"(<Gizmo xmlns="urn:k" xmlns:k="urn:k" k:part="4" part="5" Size="6"/>)", options);
  EXPECT_EQ(getValue(plain, "part"), "1");
  EXPECT_EQ(getValue(prefixed, "part"), "2");
  EXPECT_EQ(getValue(prefixed, "Content"), "") << "means the text in the element";
  EXPECT_EQ(getValue(both, "part"), "5");
  EXPECT_EQ(getValue(both, "{urn:k}part"), "4");
  // A default namespace doesn't apply to attributes. The element can do without a prefix, but the
  // attribute in urn:k needs one, or it would collide with the plain `part`.
  EXPECT_THAT(
      both.Write(),
      HasSubstr("<Gizmo xmlns=\"urn:k\"\n xmlns:ns1=\"urn:k\"\n part=\"5\" ns1:part=\"4\" Size=\"6\">"));

  // The classes are reset while the document still uses them. Copying and writing it must work all
  // the same.
  ClassDescriptor::Reset();
  // An empty text yields no document. This instance only holds the copy, writes it and deletes it
  // in the end.
  Reading copied("");
  Object* copy = nullptr;
  ASSERT_TRUE(both.roots.GetAt(0)->Copy(copy, Object::kCopyAsElement).Ok());
  copied.roots.Add(copy);
  EXPECT_EQ(copied.Write(), both.Write());
  ClassDescriptor::Reset();
}

// --- Untrusted documents ---

std::string Repeat(std::string const& text, int count) {
  std::string repeated;
  for (int i = 0; i < count; ++i) repeated += text;
  return repeated;
}

TEST(LoadStreamTest, TakesNothingFromOutsideOfTheDocument) {
  TemporaryFolder folder;
  std::string secret = "file://" + folder.Write("secret.txt", "secret");
  std::string definitions = "file://" + folder.Write("defines.dtd", "<!ENTITY outside 'outside'>");

  // The first entity is used in the text. The second is a parameter entity, which the document
  // type uses itself by `%x;`, so it would be opened before the root begins.
  for (std::string const& entity :
       {"<!ENTITY x SYSTEM '" + secret + "'>", "<!ENTITY % x SYSTEM '" + definitions + "'>%x;"}) {
    Reading reading("<!DOCTYPE ORVANE [" + entity + "]>" +
                    InDocument("<Text id=\"id1\"><Item>&x;</Item></Text>"));
    EXPECT_THAT(JoinMessages(reading.result), HasSubstr(" entity refused: \""));
    // The message alone wouldn't show that no text was taken before the refusal, so the content is
    // checked as well.
    EXPECT_THAT(reading.GetContent(), ::testing::Not(HasSubstr("secret")));
  }

  // The external DTD is skipped with a mere warning, and the reading goes on. `inside` is declared
  // in the document itself and expands. `outside` gives nothing, and no error either, since XML
  // allows an undeclared entity when there is an external DTD that wasn't read. Validation must
  // not change this, although it would normally load the DTD.
  for (char const* validate : {"false", "true"}) {
    Reading reading("<!DOCTYPE ORVANE SYSTEM '" + definitions + "' [<!ENTITY inside 'inside'>]>" +
                        InDocument("<Text id=\"id1\"><Item>&inside;&outside;</Item></Text>"),
                    {{"parsers/validate", validate}});
    EXPECT_EQ(JoinMessages(reading.result), "4 External DTD is not read: \"" + definitions + "\".")
        << validate;
    EXPECT_EQ(reading.GetContent(), "<Text id=\"id1\"><Item>inside</Item></Text>");
  }
}

TEST(LoadStreamTest, ReportsErrorsInTheOrderOfTheText) {
  // These 50,000 characters take many reads, so the two faults of a text lie far apart or far from
  // its beginning.
  std::string const many = Repeat("<Header/>\n", 5000);
  std::string const twoTransforms =
      "<Representation id=\"id1\"><Transform/>\n<Transform id=\"id2\"/></Representation>";
  struct {
    std::string read;
    char const* messages;
  } const cases[] = {
      {many + "<Text id=\"id1\"/><Text id=\"id1\"/>\n</Text>",
       "!513 Duplicate id: id1|!4 XML Parser error: expected end of tag 'ORVANE' (line 5002, column 3)|"
       "!4  ( last id read was: id1 ) "},
      // Such an error of the reader ends the reading, so the wrong tag at the end isn't reported.
      {many + twoTransforms + "</Text>",
       "!2 Cannot add child of type: Transform to parent of type: Representation.|"
       "!520 Unable to add <Transform> to parent <Representation>|!4  ( last id read was: id2 ) "},
      {twoTransforms + many + "</Text>", cases[1].messages},
  };
  for (auto const& [read, messages] : cases) {
    Reading reading(InDocument(read), {{"adapters/ORVANE/import/multiple_sub_elements", ""}});
    EXPECT_EQ(JoinMessages(reading.result), messages);
  }
}

TEST(LoadStreamTest, LimitsWhatEntitiesExpandTo) {
  // Each entity contains the former one ten times, so e11 would have 10,000 times 10 to the 11th
  // characters, although its declarations are short.
  std::string nested = "<!ENTITY e0 '" + std::string(10'000, 'x') + "'>",
              nestedParameters = "<!ENTITY % p0 ' '>";
  for (int i = 1; i < 12; ++i) {
    std::string former = std::to_string(i - 1), name = std::to_string(i);
    nested += "<!ENTITY e" + name + " '" + Repeat("&e" + former + ";", 10) + "'>";
    // The percent sign is written as a character reference because the document type may not use a
    // parameter entity within a declaration. It becomes a reference only when the entity is
    // expanded.
    nestedParameters += "<!ENTITY % p" + name + " '" + Repeat("&#37;p" + former + ";", 10) + "'>";
  }
  // One long entity needs no nesting to do the same. With 1,000,000 characters it leaves 2,000,000
  // / 1,000,000 = 2 references for each block. In the nested case the longest text has 10,000,
  // which leaves 200.
  std::string large = "<!ENTITY e11 '" + std::string(1'000'000, 'x') + "'>";
  for (std::string const& entities : {nested, large}) {
    Reading reading(
        "<!DOCTYPE ORVANE [" + entities + "]>" +
        InDocument("<Text id=\"id1\" primary=\"&e11;\"><Item>" + Repeat("&e11;", 1000) + "</Item></Text>"));
    EXPECT_THAT(JoinMessages(reading.result), StartsWith("!4 XML Parser error: "));
  }

  // Each default attribute counts as 50 characters at least, so 1000 of them add 50,000 to each
  // Text. After 40 elements the sum is exactly 2,000,000, and the 41st in a block exceeds the
  // limit.
  std::string attributes = "<!ATTLIST Text";
  for (int i = 0; i < 1000; ++i) attributes += " a" + std::to_string(i) + " CDATA 'x'";
  Reading defaults("<!DOCTYPE ORVANE [" + attributes + ">]>" + InDocument(Repeat("<Text/>", 1000)));
  EXPECT_THAT(JoinMessages(defaults.result), HasSubstr("!4 XML Parser error: "));

  // Parameter entities are emptied one by one as they are declared, so `%p11;` expands to nothing.
  // These errors don't end the reading, and the root is still read.
  Reading parameters("<!DOCTYPE ORVANE [" + nestedParameters + "%p11;]>" + InDocument(""));
  EXPECT_THAT(JoinMessages(parameters.result), StartsWith("!4 Parameter entity refused: \"p0\".|"));
  EXPECT_EQ(parameters.roots.GetSize(), 1);

  // Ordinary documents may have any number of short references. Without declared entities there is
  // no limit. With `co`, which counts as 50, a block may have 40,000, and the 200,000 here pass
  // only because the count begins again with each block.
  for (char const* type : {"", "<!DOCTYPE ORVANE [<!ENTITY co 'x'>]>"}) {
    std::string many = Repeat(*type ? "&amp;&co;" : "&amp;", 100'000);
    Reading reading(type + InDocument("<Text id=\"id1\"><Item>" + many + "</Item></Text>"));
    EXPECT_EQ(JoinMessages(reading.result), "") << type;
  }
}

// A function that calls itself for each level could run out of stack at this depth, be it in
// reading, skipping or deleting.
TEST(LoadStreamTest, ReadsAnyDepth) {
  constexpr int kDepth = 100'000;
  Reading reading(InDocument("<Structure id=\"id1\">" + Repeat("<Bound>", kDepth) +
                             Repeat("</Bound>", kDepth) + "</Structure>"));
  EXPECT_EQ(JoinMessages(reading.result), "");
  // Each unknown x gives one message, and the y in the middle gives one more. Its prefix is
  // declared, so there is none about a namespace.
  Reading unknown(InDocument(Repeat("<x xmlns:p='urn:p'>", kDepth) + "<p:y/>" + Repeat("</x>", kDepth)));
  EXPECT_EQ(unknown.result.NumberOfErrors(), kDepth + 1);
}

/// Each of these would take minutes if the time for an element grew with the number of those before it.
TEST(LoadStreamTest, TakesTheSameTimeForEachOfManyAlike) {
  constexpr int kCount = 50'000;
  Reading contents(InDocument("<Text id=\"id1\"/><PolyLine id=\"id2\">" +
                              Repeat("<Points>1 2 3</Points>", kCount) + "</PolyLine>"));
  Array<double> points;
  contents.roots.GetAt(0)->ResolveId("id2")->GetAttributeValue("Points", points);
  EXPECT_EQ(points.GetSize(), 3 * kCount);

  // One kind of element gets 30,000 different attributes, and one parent gets 15,000 kinds of
  // children. Looking through all earlier names for each new one would show here.
  std::string attributes, elements;
  for (int i = 0; i < 30'000; ++i) attributes += "<odd a" + std::to_string(i) + "=''/>";
  for (int i = 0; i < 15'000; ++i) elements += "<odd" + std::to_string(i) + "/>";
  for (std::string const& children : {attributes, "<parent>" + elements + "</parent>"}) {
    Reading unknown(InDocument("<Text id=\"id1\">" + children + "</Text>"),
                    {{"adapters/ORVANE/ignore_unknown_elements", "false"}});
    EXPECT_EQ(JoinMessages(unknown.result), "");
    // The second text must start without the classes of the first.
    ClassDescriptor::Reset();
  }
}

TEST(LoadStreamTest, ReadsControlCharactersAsBlanksWhenAsked) {
  // The literal is in two parts because the b is a hexadecimal digit: "\x1fb" would be read as a
  // single escape.
  std::string text = InDocument(
      "<Text id=\"id1\" primary=\"a\x01\x1f"
      "b\"/>");
  // XML doesn't allow these characters, so without the filter the reading fails.
  EXPECT_THAT(JoinMessages(Reading(text).result), StartsWith("!4 XML Parser error: "));
  Reading reading(text, {{"adapters/ORVANE/char_filter", "true"}});
  EXPECT_EQ(reading.GetContent(), "<Text id=\"id1\" primary=\"a  b\"></Text>");

  // U+0105 has the byte 1 in it.
  std::u16string const many(700, u'\u0105');
  // The filter has to look at whole UTF-16 units and not at bytes, or it would damage each U+0105.
  // The 700 of them take 1400 bytes, so with an odd 1001 bytes for a read, one of them is cut in
  // its middle. Only the U+0001 at the end may become a blank.
  std::u16string wide = u"\uFEFF<ORVANE><Text id=\"id1\" primary=\"" + many + u"\x1\"/></ORVANE>";
  Reading wideReading(std::string(reinterpret_cast<char const*>(wide.data()), wide.size() * 2),
                      {{"adapters/ORVANE/char_filter", "true"}});
  String primary;
  ASSERT_EQ(wideReading.roots.GetSize(), 1) << JoinMessages(wideReading.result);
  wideReading.roots.GetAt(0)->ResolveId("id1")->GetAttributeValue("primary", primary);
  EXPECT_EQ(primary, String(many + u" "));
}

// In UTF-8, é has the two bytes C3 and A9. Read as ISO-8859-1, as the document declares, they are
// the two characters Ã and ©. The bit in the stream's mode overrules the declaration.
TEST(LoadStreamTest, TakesTextsAsUTF8WhateverTheyDeclare) {
  std::string text =
      "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>" + InDocument("<Text id=\"id1\" primary=\"é\"/>");
  EXPECT_THAT(Reading(text).GetContent(), HasSubstr("\"Ã©\""));
  EXPECT_THAT(Reading(text, {}, kReadMode | kUtf8TextMode).GetContent(), HasSubstr("\"é\""));
}

TEST(LoadStreamTest, ValidatesAgainstSchemas) {
  TemporaryFolder folder;
  // The schema allows an ORVANE element with nothing but a whole number as its name, so 12 is
  // valid and x is not.
  std::string schema = folder.Write(
      "test.xsd",
      "<xs:schema xmlns:xs='http://www.w3.org/2001/XMLSchema'><xs:element name='ORVANE'><xs:complexType>"
      "<xs:attribute name='name' type='xs:int'/></xs:complexType></xs:element></xs:schema>");
  std::string start =
      "<ORVANE xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' xsi:noNamespaceSchemaLocation='" +
      schema + "' name='";
  // The second type names an external DTD that isn't read. LimitedParser then changes its
  // validation scheme, and the document must still be checked against the schema.
  for (std::string type : {"", "<!DOCTYPE ORVANE SYSTEM 'no.dtd'>"}) {
    auto read = [&](char const* name, char const* validate) {
      // The skipped DTD leaves a warning even in a valid document, so the messages count only if
      // the result isn't Ok.
      Reading reading(type + start + name + "'/>", {{"parsers/validate", validate}});
      return reading.result.Ok() ? "" : JoinMessages(reading.result);
    };
    EXPECT_EQ(read("12", "true"), "") << type;
    EXPECT_THAT(read("x", "true"), HasSubstr("!4 XML Parser error: ")) << type;
    // Only "true" in small letters turns validation on. With "TRUE" the wrong name passes.
    EXPECT_EQ(read("x", "TRUE"), "") << type;
  }
}

TEST(LoadStreamTest, FindsSchemasByTheirAddresses) {
  TemporaryFolder folder;
  std::filesystem::create_directory(folder / "my schemas");
  folder.Write("my schemas/name.xsd",
               "<xs:schema xmlns:xs='http://www.w3.org/2001/XMLSchema'><xs:simpleType name='Name'>"
               "<xs:restriction base='xs:int'/></xs:simpleType></xs:schema>");
  // The included name.xsd stands beside this schema and not in the working folder, so it is found
  // only relative to the address of the schema that includes it.
  folder.Write("my schemas/test.xsd",
               "<xs:schema xmlns:xs='http://www.w3.org/2001/XMLSchema'><xs:include "
               "schemaLocation='name.xsd'/><xs:element name='ORVANE'><xs:complexType>"
               "<xs:attribute name='name' type='Name'/></xs:complexType></xs:element></xs:schema>");
  std::filesystem::path const before = std::filesystem::current_path();
  // The working folder belongs to the whole process. It is needed for the first place, which is
  // empty and makes the address relative.
  std::filesystem::current_path(folder / "");
  for (std::string const& place : {std::string(), folder / "", "file://" + folder / ""}) {
    // The address has its blank as %20, which must be decoded to find the folder, whether it is
    // relative, a plain path or a file URL.
    std::string const text =
        "<ORVANE xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' xsi:noNamespaceSchemaLocation='" +
        place + "my%20schemas/test.xsd' name='12'/>";
    Reading const reading(text, {{"parsers/validate", "true"}});
    EXPECT_TRUE(reading.result.Ok()) << place << JoinMessages(reading.result);
  }
  // This has to happen before the temporary folder is removed and other tests run. The loop uses
  // EXPECT, so a failed check doesn't skip it.
  std::filesystem::current_path(before);
}

TEST(LoadStreamTest, ReportsAStreamThatFails) {
  // A negative count stands for a failed read, unlike 0 for the end of the text. The error must
  // tell of the stream, and not only of the missing root.
  class BrokenStream : public MemoryStream {
    int Read(void*, int, int, int) override { return -1; }
  } stream;
  Array<Object*> roots;
  ReferenceList references;
  Result result;
  LoadStream(&stream, nullptr, roots, references, result);
  EXPECT_EQ(result.GetError(0)->GetCode(), 520);
  EXPECT_EQ(result.GetError(0)->GetMessage(), "Unable to read from stream: \"\".");
}

}  // namespace
}  // namespace orvane_api
