#include <algorithm>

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
  ASSERT_NE(text.find(language), text.npos);
  text.replace(text.find(language) + language.size() - 3, 2, "de");
  folder.Write("ORVANESchema.xsd", text);  // as long as before, and known by then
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
  folder.Write("c.xml", text.replace(text.find("instanceTypeRef"), 15, "unknown"));
  LoadFromItsFolder("c.xml");
  EXPECT_NE(messages, "");
}

}  // namespace
}  // namespace orvane_api
