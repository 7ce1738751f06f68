/*
 * Tests that a resolver of the caller is asked before a document makes the library open another
 * file. `Gatekeeper` answers for the folder "closed" and counts what is opened there, so each test
 * runs once with permission and once without and compares the counts.
 */
#include "orvane/documents/internal/plugins/permission.h"

#include "orvane/documents/adapter.h"
#include "orvane/documents/testing/document_test.h"
#include "orvane/validation/validate.h"

namespace orvane_api {
namespace {

/// Refuses files in the folder "closed" if `refuses` is true, and counts those that are opened there.
class Gatekeeper : public URIResolver {
 public:
  explicit Gatekeeper(bool refuses) : refuses_(refuses) {}

  void Process(PluginProcessData* data) override {
    // The base class goes first, because its answer would otherwise overwrite the one set below.
    // Questions about other folders keep the base's answer.
    URIResolver::Process(data);
    auto const isClosed = [](String const& place) { return place.Find("closed/") >= 0; };
    if (data->operation == kMayLoad && isClosed(data->Get<Pointer>(kPointerKey)->GetString()))
      *data->Get<int>(kAnswerKey) = !refuses_;
    if (data->operation == kOpen && isClosed(*data->Get<String>(kPathKey))) ++opened;
  }
  int opened = 0;

 private:
  bool const refuses_;
};

class PermissionTest : public DocumentTest {
 protected:
  PermissionTest() {
    std::filesystem::create_directory(folder / "closed");
    folder.Write("closed/lib.xml", MakeDocument({}));
    folder.Write("closed/m.xsd", MakeSchema(""));
  }
  static std::string MakeSchema(std::string const& imports) {
    return "<xsd:schema xmlns:xsd='http://www.w3.org/2001/XMLSchema' elementFormDefault='qualified' "
           "targetNamespace='http://example.org/m'><xsd:annotation><xsd:appinfo><SchemaInfo name='m.xsd' "
           "version='1.0'/></xsd:appinfo></xsd:annotation>" +
           imports + "</xsd:schema>";
  }
};

// Each case reaches a file in "closed" by a different way, with an option where the way has to be
// switched on.
TEST_F(PermissionTest, EveryWayToAnotherFileIsAskedFor) {
  struct {
    char const* way;
    std::string document;
    char const* option;
    std::string value;
  } const cases[] = {
      {"a reference", MakeDocument({{"id5", "closed/lib.xml#id100"}}), "", ""},
      {"a schema", WrapElements("<Header><Schema schemaRef='closed/m.xsd'/></Header>"), "", ""},
      {"an import",
       WrapElements("<Header><Schema>" + MakeSchema("<xsd:include schemaLocation='closed/m.xsd'/>") +
                    "</Schema></Header>"),
       "", ""},
      {"a schema to check it by",
       "<ORVANE xmlns='http://example.org/m' xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' "
       "xsi:schemaLocation='http://example.org/m " +
           folder / "closed/m.xsd" + "'/>",
       "parsers/validate", "true"},
      {"a style sheet", MakeDocument({}), "adapters/ORVANE/import/transform/sheet",
       folder.Write("sheet.xsl",
                    "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
                    "<xsl:template match='/'><xsl:copy-of select=\"document('closed/lib.xml')\"/>"
                    "</xsl:template></xsl:stylesheet>")},
  };
  for (auto const& [way, document, option, value] : cases) {
    std::string const path = folder.Write("top.xml", document);
    // An empty option name means that the case needs none.
    if (*option) options.Set(option, value.c_str());
    // The run with permission shows that the file is reached at all. Without it, a count of 0 in
    // the other run would prove nothing.
    for (bool const refuses : {false, true}) {
      Gatekeeper resolver(refuses);
      options.Set("uri_resolver/instance", "", &resolver);
      Load(path);
      EXPECT_EQ(resolver.opened > 0, !refuses) << way;
    }
    // Keeps the option of one case out of the next, and removes the pointer to a resolver that no
    // longer exists.
    options.DeleteConfigurations();
  }
}

TEST_F(PermissionTest, ChecksOfADocumentAskTheirOwnResolver) {
  folder.Write("top.xml", MakeDocument({{"id5", "closed/lib.xml#id100"}}));
  for (bool const refuses : {false, true}) {
    options.DeleteConfigurations();
    // With references off and no gatekeeper set, loading leaves the link alone. Whatever the
    // resolver counts afterwards comes from `Validate`.
    options.Set("adapters/ORVANE/references", "off");
    Object* const document = Load(folder / "top.xml");
    Gatekeeper resolver(refuses);
    options.Set("uri_resolver/instance", "", &resolver);
    orvane60::Validate(document, &options);
    EXPECT_EQ(resolver.opened > 0, !refuses);
  }
}

}  // namespace
}  // namespace orvane_api
