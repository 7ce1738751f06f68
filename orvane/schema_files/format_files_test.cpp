/*
 * Writes the schema files that the library carries into a test folder and loads them from there,
 * as a user's copies would be. One test expects the classes they describe to agree with the
 * registered ones, and a changed default to be reported as a conflict. The other two check
 * documents against the files, first with the library's own parser, then with xmllint. The fixture
 * writes the files anew for each test, so a test may change its copies.
 */
#include <algorithm>
#include <cstdlib>

#include "orvane/documents/testing/document_test.h"
#include "orvane/schema_files/internal/carried_file.h"

namespace orvane_api {
namespace {

constexpr char const* kFiles[] = {
    "ORVANESchema.xsd",
    "ORVANEAnnotationSchema.xsd",
    "ORVANEClassificationSchema.xsd",
    "ORVANEMPMSchema.xsd",
    "ORVANEClassLibrarySchema.xsd",
    "ORVANEConstraintSchema.xsd",
    "ORVANEMROSchema.xsd",
    "ORVANEContentManagementSchema.xsd",
    "ORVANEDeltaSchema.xsd",
    "ORVANEMotionSchema.xsd",
    "ORVANEPDMSchema.xsd",
    "ORVANEQualitySchema.xsd",
    "ORVANESchedulingSchema.xsd",
    "ORVANEShipSchema.xsd",
};

class FormatFilesTest : public DocumentTest {
 protected:
  FormatFilesTest() {
    // Each name in kFiles must be that of a carried file, since the result of Find is used at
    // once.
    for (char const* name : kFiles) folder.Write(name, std::string(CarriedFile::Find(name)->GetText()));
  }
  std::string LoadSchema(std::string const& name) {
    Array<Handle> classes;
    return JoinMessages(::orvane_api::Load((folder / name).c_str(), classes, &options));
  }
};

TEST_F(FormatFilesTest, TheyDescribeTheLibrarysClasses) {
  options.Set("adapters/XSD/import/test_client", "true");
  for (char const* name : kFiles) EXPECT_EQ(LoadSchema(name), "") << name;

  std::string text = folder.Read("ORVANESchema.xsd");
  std::string const language = "name=\"language\" type=\"xsd:string\" default=\"en\"";
  // The search starts at DocumentBase, so that the same attribute in an earlier type stays as it
  // is. If either text is missing, the result is npos, which the next line catches.
  std::size_t const place = text.find(language, text.find("complexType name=\"DocumentBase\""));
  ASSERT_NE(place, text.npos);
  // The pattern ends in `en"`, so its size less 3 is the place of the "e", and two characters are
  // replaced.
  text.replace(place + language.size() - 3, 2, "de");
  folder.Write("ORVANESchema.xsd", text);  // of the same length, and loaded before
  EXPECT_EQ(
      LoadSchema("ORVANESchema.xsd"),
      "!520 <complexType name=\"DocumentBase\"> conflicts with an existing ClassDescriptor "
      "name=\"DocumentBase\"|!4 ORVANE Schema Adapter: Exception whilst loading stream ORVANESchema.xsd");
}

/// The parser checks both the files and the document.
TEST_F(FormatFilesTest, DocumentsAreValidByThem) {
  std::string text = MakeDocument({{"id3", "#id100"}});
  text.insert(text.find(" schemaVersion"),
              " xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\""
              " xsi:schemaLocation=\"" ORVANE_SCHEMAS "ORVANESchema ORVANESchema.xsd\"");
  options.Set("parsers/validate", "true");
  Object* document = LoadFromItsFolder(std::filesystem::path(folder.Write("a.xml", text)).filename().c_str());
  EXPECT_EQ(messages, "");
  EXPECT_EQ(Save(document, folder / "b.xml"), "");
  LoadFromItsFolder("b.xml");
  EXPECT_EQ(messages, "");
  // 15 is the length of "instanceTypeRef". The replacement changes `text` itself and leaves an
  // attribute that the schema doesn't declare.
  folder.Write("c.xml", text.replace(text.find("instanceTypeRef"), 15, "unknown"));
  LoadFromItsFolder("c.xml");
  EXPECT_NE(messages, "");
}

/// Other tools check them, too.
TEST_F(FormatFilesTest, DocumentsAreValidWhateverTheirRootHolds) {
  Object* const document = Load(folder.Write("a.xml", WrapElements(R"(
      <Header id="id1"/><Description>x</Description><ApplicationRef label="x"/><UserData id="id2"/>
      <ProductDef id="id3"/><ConstructionGeometry id="id4"/><Representation id="id5"/><Structure id="id6"/>
      <StructureRevision id="id7" masterRef="#id6" revision="1"/><ViewControl id="id8"/><Text id="id9"/>)")));
  EXPECT_EQ(messages, "");
  Array<Object*> children;
  document->GetElements(children);
  // One fewer than the elements written above, so a change to that list needs a new number here.
  EXPECT_EQ(children.GetSize(), 10);
  EXPECT_EQ(Save(document, folder / "b.xml"), "");
  std::string const command = "xmllint --nonet --noout --schema " + folder / "ORVANESchema.xsd" + " ";
  // The status is also other than 0 when xmllint can't be run, so the test needs it on the path.
  EXPECT_EQ(std::system((command + folder / "b.xml").c_str()), 0) << folder.Read("b.xml");
}

}  // namespace
}  // namespace orvane_api
