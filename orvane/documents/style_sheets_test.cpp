/*
 * Tests how XSLT sheets named in the options transform a document's XML before it is loaded or
 * after it is written. The helpers build sheet texts, write them to the test folder and register
 * them under the import or export option. Each test then loads or saves a document and checks an
 * object's name, the written files or the start of the messages. Options stay set between calls
 * within a test, so several tests delete the configurations before a save that must run without
 * sheets.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <iterator>
#include <string>

#include "orvane/core/memory_stream.h"
#include "orvane/documents/testing/document_test.h"
#include "orvane/documents/uri_resolver.h"

/// Style sheets that change documents on their way in and out.
namespace orvane_api {
namespace {

constexpr char kImport[] = "adapters/ORVANE/import/transform";
constexpr char kExport[] = "adapters/ORVANE/export/transform";

// Binds the prefix o to the schema namespace so that paths in the templates can name document
// elements, and keeps that declaration out of the result. The templates are inserted unescaped.
std::string MakeSheet(std::string const& templates) {
  return "<xsl:stylesheet version=\"1.0\" xmlns:xsl=\"http://www.w3.org/1999/XSL/Transform\" "
         "xmlns:o=\"" ORVANE_SCHEMAS "ORVANESchema\" exclude-result-prefixes=\"o\">" +
         templates + "</xsl:stylesheet>";
}

// Copies every node and attribute and descends into it. Templates with a higher priority, such as
// those matching a name attribute, take over for what they match; the rest passes through
// unchanged.
constexpr char kCopy[] =
    "<xsl:template match=\"@*|node()\"><xsl:copy><xsl:apply-templates "
    "select=\"@*|node()\"/></xsl:copy></xsl:template>";

/// Gives all parts of one name another one.
std::string MakeRenaming(std::string const& from, std::string const& to) {
  // Both names land unescaped inside markup, and the old one inside single quotes, so neither may
  // contain quotes, ampersands or angle brackets.
  return MakeSheet(kCopy + ("<xsl:template match=\"@name[.='" + from + "']\"><xsl:attribute name=\"name\">" +
                            to + "</xsl:attribute></xsl:template>"));
}

class StyleSheetTest : public DocumentTest {
 protected:
  // The temporary stream closes at the end of its statement, so the text is on disk before the
  // path is returned. A subfolder in the name must already exist.
  std::string WriteFile(std::string const& name, std::string const& text) {
    std::ofstream(folder / name) << text;
    return folder / name;
  }
  static std::string ReadFile(std::string const& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Using a name again overwrites its sheet file, which lets a loop try one sheet after another
  // under a single option.
  void AddSheet(char const* option, std::string const& name, std::string const& text) {
    options.Set((option + ("/" + name)).c_str(), WriteFile(name + ".xsl", text).c_str());
  }
  // Finds the object by its id, which the renaming sheets leave alone, so the lookup still works
  // after the name has changed. The document must not be null.
  static std::string GetName(Object* document) {
    String name;
    document->ResolveId("id100")->GetAttributeValue("name", name);
    return ToUtf8(name.View());
  }
};

TEST_F(StyleSheetTest, ChangesADocumentBeforeItIsRead) {
  // Each sheet matches only what the one before it produced: id100 becomes b, then c, then d. If
  // the third ran before the second, the name would end as c.
  AddSheet(kImport, "first", MakeRenaming("id100", "b"));
  AddSheet(kImport, "second", MakeRenaming("b", "c"));
  AddSheet(kImport, "third", MakeRenaming("c", "d"));
  Object* const document = Load(MakeDocument({}));
  ASSERT_TRUE(document) << messages;
  EXPECT_EQ(GetName(document), "d");
}

TEST_F(StyleSheetTest, TakesASheetFromAStreamForEachDocument) {
  // The leading dash makes the text invalid XML from position 0, so the sheet has to be read from
  // the position set below. The second round would fail if reading went on from the end of the
  // stream.
  std::string sheet = "-" + MakeRenaming("id100", "b");
  MemoryStream stream(sheet.data(), static_cast<int>(sheet.size()), static_cast<int>(sheet.size()));
  stream.Seek(1);
  options.Set((std::string(kImport) + "/sheet").c_str(), "", nullptr)->SetUserPointer(&stream);
  for (int i = 0; i < 2; ++i) {
    Object* const document = Load(MakeDocument({}));
    ASSERT_TRUE(document) << messages;
    EXPECT_EQ(GetName(document), "b");
  }
}

TEST_F(StyleSheetTest, LeavesADocumentThatWasExportedAsItWas) {
  std::string const path = WriteFile("a.xml", MakeDocument({}));
  Object* const document = Load(path);
  ASSERT_TRUE(document) << messages;
  // Text output has no XML declaration or tags, so the exported file can be compared as a whole.
  std::string const text =
      "<xsl:output method=\"text\"/><xsl:template match=\"/\">"
      "<xsl:value-of select=\"//o:ProductRevisionView/@name\"/></xsl:template>";
  AddSheet(kExport, "names", MakeSheet(text));
  EXPECT_EQ(Save(document, folder / "names.xml"), "");
  EXPECT_EQ(ReadFile(folder / "names.xml"), "id100");

  // Such an export is no new place of the document: references from others still name its own file.
  Object* const other = Load(MakeDocument({{"id3", "id100"}}));
  Reference const reference{Handle(document->ResolveId("id100"))};
  ASSERT_TRUE(other->ResolveId("id3")->SetAttributeValue("partRef", reference).Ok());
  options.DeleteConfigurations();
  EXPECT_EQ(Save(other, folder / "other.xml"), "");
  EXPECT_NE(ReadFile(folder / "other.xml").find("partRef=\"a.xml#id100\""), std::string::npos);
}

TEST_F(StyleSheetTest, LeavesTheNeighboursOfAnExport) {
  std::string const old = MakeDocument({});
  WriteFile("lib.xml", old);
  Object* const top = Load(WriteFile("top.xml", MakeDocument({{"id5", "lib.xml#id100"}})));
  // Changes the neighbour in memory only. The export must not write it, while the later save
  // without a sheet must, which shows that the change was still pending.
  GetTarget(top, "id5")->SetAttributeValue("name", String("new"));
  AddSheet(kExport, "report", MakeSheet("<xsl:template match=\"/\"><report/></xsl:template>"));
  EXPECT_EQ(Save(top, folder / "report.xml"), "");
  EXPECT_EQ(ReadFile(folder / "lib.xml"), old);
  options.DeleteConfigurations();
  EXPECT_EQ(Save(top, folder / "top.xml"), "");
  EXPECT_NE(ReadFile(folder / "lib.xml").find("name=\"new\""), std::string::npos);
}

TEST_F(StyleSheetTest, LeavesTheFileOfANeighbourThatItChanged) {
  std::string const old = MakeDocument({});
  WriteFile("lib.xml", old);
  AddSheet(kImport, "rename", MakeRenaming("id100", "renamed"));
  Object* const top = Load(WriteFile("top.xml", MakeDocument({{"id5", "lib.xml#id100"}})));
  GetTarget(top, "id5")->SetAttributeValue("name", String("new"));
  options.DeleteConfigurations();
  EXPECT_TRUE(top->Save((folder / "top.xml").c_str(), &options).Ok());
  EXPECT_EQ(ReadFile(folder / "lib.xml"), old);
  // The import sheet made the loaded neighbour differ from its XML file, so the change goes to a
  // file with another extension and the XML stays byte for byte the same.
  EXPECT_NE(ReadFile(folder / "lib.orvane").find("name=\"new\""), std::string::npos);
}

TEST_F(StyleSheetTest, WritesTheDocumentItselfWhenASheetFails) {
  Object* const document = Load(MakeDocument({}));
  AddSheet(kExport, "broken", "<xsl:stylesheet");
  EXPECT_EQ(Save(document, folder / "a.xml").substr(0, 29), "!2 CompileStylesheet failed: ");
  EXPECT_NE(ReadFile(folder / "a.xml").find("<ProductRevisionView id=\"id100\""), std::string::npos);
}

TEST_F(StyleSheetTest, LetsSheetsReadWhatTheyNameBesideThem) {
  std::filesystem::create_directory(folder / "my sheets");
  WriteFile("my sheets/copy.xsl", MakeSheet(kCopy));
  WriteFile("my sheets/names.xml", "<names><name>b</name></names>");
  WriteFile("my sheets/letter.txt", "c");
  // The name is built from three lookups relative to the sheet's folder, whose name contains a
  // space: b from names.xml, c from the entity in letter.txt, and 0 because a missing document
  // counts as an empty node set instead of failing.
  std::string const main = WriteFile(
      "my sheets/main.xsl",
      "<!DOCTYPE x [<!ENTITY c SYSTEM \"letter.txt\">]>" +
          MakeSheet(
              "<xsl:include href=\"copy.xsl\"/><xsl:template match=\"@name\"><xsl:attribute name=\"name\">"
              "<xsl:value-of select=\"document('names.xml')//name\"/>&c;"
              "<xsl:value-of select=\"count(document('missing.xml'))\"/></xsl:attribute></xsl:template>"));
  options.Set((std::string(kImport) + "/sheet").c_str(), main.c_str());
  Object* const document = Load(MakeDocument({}));
  ASSERT_TRUE(document) << messages;
  EXPECT_EQ(GetName(document), "bc0");
}

TEST_F(StyleSheetTest, SaysWhatFailed) {
  std::string const good = MakeSheet(kCopy);
  std::string const document = MakeDocument({});
  // The file really exists, so the error expected below comes from refusing the entity and not
  // from a failed open. Sheets may use external entities, as the test above shows, but documents
  // may not.
  std::string const secret = WriteFile("secret.txt", "secret");
  std::string entities = "<!DOCTYPE x [<!ENTITY a \"" + std::string(1000, 'a') + "\">";
  // Each entity repeats the previous one ten times: a has 1,000 characters, b 10,000, and so on up
  // to g with 1,000,000,000. The parser must give up on this although the input itself is small.
  for (char name = 'b'; name < 'h'; ++name) {
    entities += std::string("<!ENTITY ") + name + " \"";
    for (int i = 0; i < 10; ++i) entities += std::string("&") + static_cast<char>(name - 1) + ";";
    entities += "\">";
  }
  // The expected text is only the beginning of the message, up to the step that fails: compiling
  // the sheet, parsing the source or transforming. Cutting five characters off a text leaves its
  // root element unclosed.
  struct {
    std::string sheet, document, expected;
  } const cases[] = {
      {MakeSheet("<xsl:template/>"), document, "!2 CompileStylesheet failed: "},
      {MakeSheet("<xsl:include href=\"missing.xsl\"/>"), document, "!2 CompileStylesheet failed: "},
      {good.substr(0, good.size() - 5), document, "!2 CompileStylesheet failed: "},
      {good, document.substr(0, document.size() - 5), "!2 ParseSource failed: XML Parser error: "},
      {good, "<!DOCTYPE x [<!ENTITY e SYSTEM \"" + secret + "\">]><x>&e;</x>",
       "!2 ParseSource failed: External entity refused: "},
      {good, entities + "]><x>&g;</x>", "!2 ParseSource failed: XML Parser error: "},
      {MakeSheet("<xsl:template match=\"/\"><xsl:message terminate=\"yes\">no</xsl:message></xsl:template>"),
       document, "!2 Transform failed: "},
  };
  for (auto const& [sheet, text, expected] : cases) {
    AddSheet(kImport, "sheet", sheet);
    EXPECT_FALSE(Load(WriteFile("a.xml", text)));
    EXPECT_EQ(messages.substr(0, expected.size()), expected) << messages;
  }
  options.Set((std::string(kImport) + "/sheet").c_str(), (folder / "missing.xsl").c_str());
  EXPECT_FALSE(Load(document));
  EXPECT_EQ(messages.substr(0, 21), "!2 Cannot open file: ") << messages;
  options.DeleteConfigurations();
  // The option needs a slash and a sheet name after the prefix. A value set on the prefix itself
  // is reported as an invalid configuration, and the load fails.
  options.Set(kImport, "ignored.xsl");
  EXPECT_FALSE(Load(document));
  EXPECT_EQ(messages.substr(0, 37), "!2 Invalid XSLT configuration options");
}

}  // namespace
}  // namespace orvane_api
