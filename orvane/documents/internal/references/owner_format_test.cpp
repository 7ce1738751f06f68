#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "orvane/documents/testing/document_test.h"
#include "orvane/documents/testing/test_plugin.h"

namespace orvane_api {
namespace {

using ::testing::HasSubstr;

class OwnerFormatTest : public DocumentTest {
 protected:
  static std::string MakeShapes(std::string const& shapes) {
    return WrapElements("<ProductDef id='id1'><InstanceGraph id='id2'><ProductRevisionView id='view'>" +
                        shapes + "</ProductRevisionView></InstanceGraph></ProductDef>");
  }
  static std::string Get(Object* element, char const* attribute) {
    String text;
    element->GetAttributeValue(attribute, text);
    return ToUtf8(text.View());
  }
};

TEST_F(OwnerFormatTest, AShapeKeepsTheFormatOfItsFile) {
  struct {
    char const* shape;
    char const* attribute;
    char const* target;
    char const* format;
  } const cases[] = {
      {"format='STL'", "propertyRefs", "view", "STL"},
      {"format='STL' location='a.stl'", "baseRef", "base", "STL"},
      {"format='STL'", "baseRef", "base", "STL"},
      {"location='a.stl'", "baseRef", "base", ""},
      {"", "baseRef", "base", "VRML"},
      {"", "propertyRefs", "view", ""},
  };
  options.Set("adapters/ORVANE/references", "off");
  for (auto const& [attributes, attribute, target, format] : cases) {
    Object* const document =
        Load(MakeShapes("<Representation id='base' format='VRML'/><Representation id='shape' " +
                        std::string(attributes) + "/>"));
    Object* const shape = document->ResolveId("shape");
    Result const set = shape->SetAttributeValue(attribute, Reference(Handle(document->ResolveId(target))));
    EXPECT_EQ(JoinMessages(set), "") << attributes;
    EXPECT_EQ(Get(shape, "format"), format) << attributes << " " << attribute;
    Object* copy = nullptr;
    document->Copy(copy, Object::kCopyDeep);
    Own(copy);
    EXPECT_EQ(Get(copy->ResolveId("shape"), "format"), format) << attributes << " " << attribute;
  }
}

TEST_F(OwnerFormatTest, AShapeFindsWhatLiesInAnotherFormatThanItsFile) {
  folder.Write("lib.orvane", MakeShapes("<Representation id='X' format='VRML'/>"));
  folder.Write("top.xml", MakeShapes("<Representation id='shape' format='VRML' baseRef='lib.orvane#X'/>"));
  Object* const top = Load(folder / "top.xml");
  EXPECT_EQ(messages, "");
  Reference base;
  top->ResolveId("shape")->GetAttributeValue("baseRef", base);
  EXPECT_TRUE(base.GetHandle().GetObject());
}

/// Makes objects of what it reads.
class Lines : public TestAdapter<Lines> {
 public:
  void Process(PluginProcessData* data) override {
    if (data->operation != ORVANE_OP_ADAPTER_LOAD) return Adapter::Process(data);
    Object* document = nullptr;
    LoadDocument(MakeDocument({}).c_str(), Configuration(), document);
    data->Get<Array<Handle>>(kDocumentsKey)->Add(Handle(document));
  }
};

TEST_F(OwnerFormatTest, WhatAnAdapterHasMadeStaysWhereItLies) {
  TestPlugin<Lines> plugin({.name = "LINES", .extensions = "lst"});
  std::filesystem::create_directory(folder / "other");
  for (std::string const place : {"a.lst", "a.dat#ORVANE(LINES-doc)", "a.lst#ORVANE(LINES-doc/id100)"}) {
    folder.Write("top.xml", MakeDocument({{"id5", place}}));
    Object* const top = Load(folder / "top.xml");
    ASSERT_TRUE(GetTarget(top, "id5")) << messages;
    Object* const document = GetTarget(top, "id5")->GetRoot();
    document->ResolveId("id100")->SetAttributeValue("name", String("new"));
    EXPECT_EQ(Save(top, folder / "other/top.xml"), "");
    EXPECT_THAT(folder.Read("other/top.xml"), HasSubstr("\"../" + place + "\""));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder / "other"), {}), 1);
    EXPECT_TRUE(GetTarget(Load(folder / "other/top.xml"), "id5")) << messages;

    Reference const element(Handle(document->ResolveId("id100")));
    top->ResolveId("id5")->SetAttributeValue("instanceTypeRef", element);
    delete document;
    EXPECT_THAT(GetText(top, "id5"), HasSubstr(place.substr(0, 5) + "#ORVANE(LINES-doc/id100)"));
  }
}

TEST_F(OwnerFormatTest, APartMayBeAWholeDocumentOfAnotherFormat) {
  TestPlugin<Lines> plugin({.name = "LINES", .extensions = "lst"});
  folder.Write("top.xml",
               WrapElements("<ProductDef id='id1'><InstanceGraph id='id2'><ProductInstance id='id5'"
                            " partRef='a.lst#ORVANE(LINES-doc)'/></InstanceGraph></ProductDef>"));
  for (char const* mode : {"follow", "translate"}) {
    options.Set("adapters/ORVANE/references", mode);
    EXPECT_EQ(Save(Load(folder / "top.xml"), folder / "copy.xml"), "");
    EXPECT_THAT(folder.Read("copy.xml"), HasSubstr("a.lst#ORVANE(LINES-doc)\"")) << mode;
  }
}

}  // namespace
}  // namespace orvane_api
