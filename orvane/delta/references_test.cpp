/*
 * Checks that a reference written for an element leads back to that same element, and what
 * references written by hand select or report. The reader gets the document and a delta, because
 * an id can also be resolved through an ExternalReference of the delta. The first test walks the
 * whole tree with both writers; the second compares the found element's name and the messages as
 * one string.
 */
#include "orvane/delta/internal/references.h"

#include "orvane/core/pointer.h"
#include "orvane/delta/testing/delta_documents.h"
#include "orvane/model/internal/objects/tree_walker.h"

namespace orvane_api {
namespace {

// A path built from these values must cope with apostrophes, a quotation mark, slashes, two
// UserValues with the same title and elements without attributes.
constexpr char kElements[] = R"(
<ProductDef id="def" xmlns:m="urn:m">
 <UserData><UserValue title="a"/><UserValue title="b"/></UserData>
 <UserData type="it's"><UserValue title="1/2&quot;"/><UserValue title="twice"/><UserValue title="twice"/></UserData>
 <ApplicationRef application="a/b" label="1/2" version="it's"/><ApplicationRef label="1/2"/>
 <UserList id="list"><Item value="1"/><Item value="2"/></UserList>
 <InstanceGraph id="it's"><ProductRevisionView id="a b"><UserData/><UserData id="last"/></ProductRevisionView></InstanceGraph>
</ProductDef>
<ProductDef><UserData/><Description>text</Description></ProductDef>)";

TEST(ReferencesTest, LeadToEachElement) {
  std::unique_ptr<Object> const document = LoadDocumentOf(kElements);
  std::unique_ptr<orvane60::ORVANEDelta> const delta(LoadDeltaOf(""));
  IdReferenceWriter byPlaces(document.get(), false), byNames(document.get(), true);
  ReferenceReader reader(document.get(), *delta);
  auto const check = [&](Object* element, String const& text) {
    SCOPED_TRACE(ToUtf8(text.View()));
    Result result;
    EXPECT_EQ(reader.Find(Reference(text), ReferenceReader::kChange, result), element);
    EXPECT_EQ(JoinMessages(result), "");
    // Other programs read paths as XPath expressions.
    if (element->GetOwner() && text.StartsWith("#ORVANE(")) {
      Array<Object*> selected;
      document->SelectElements(Pointer(text).GetLocatorString(), selected);
      // The assertion guards the index below. Inside a lambda it leaves only this call, so the
      // walk goes on with the next element.
      ASSERT_EQ(selected.GetSize(), 1);
      EXPECT_EQ(selected[0], element);
    }
  };
  ForEachInTree(document.get(), [&](Object* element) {
    check(element, byPlaces.Write(element));
    check(element, byNames.Write(element));
  });
}

TEST(ReferencesTest, CanBeAnyExpression) {
  std::unique_ptr<Object> const document = LoadDocumentOf(kElements);
  std::unique_ptr<orvane60::ORVANEDelta> const delta(
      LoadDeltaOf("<ExternalReference id='x' select=\"//UserValue[@title='b']\"/><ExternalReference id='y' "
                  "select='///'/>"));
  ReferenceReader reader(document.get(), *delta);
  auto const describe = [&](char const* text) {
    Result result;
    Object* const found = reader.Find(Reference(String(text)), ReferenceReader::kChange, result);
    // The space is there in both cases: "UserValue " means found without messages, while a result
    // that starts with a space means that nothing was found.
    return (found ? ToUtf8(found->GetElementName().View()) : "") + " " + JoinMessages(result);
  };
  EXPECT_EQ(describe("#ORVANE(ORVANE-doc///UserValue[@title='b'])"), "UserValue ");
  EXPECT_EQ(describe("#ORVANE(ORVANE-doc/ProductDef[@id='def'][1])"), "ProductDef ");
  EXPECT_EQ(describe("#ORVANE(ORVANE-doc///UserValue[@title='c'])"),
            " 526 No objects selected: #ORVANE(ORVANE-doc///UserValue[@title='c'])");
  // No element has the id x, so the select expression of the ExternalReference x finds the
  // UserValue titled b, yet the missing id is still reported.
  EXPECT_EQ(describe("#x"), "UserValue 2 Missing ApplicationRef in Master Document, element id x");
  EXPECT_EQ(describe("#y"),
            " 2 Missing ApplicationRef in Master Document, element id y|!2 Failed to select sub-elements.");
}

}  // namespace
}  // namespace orvane_api
