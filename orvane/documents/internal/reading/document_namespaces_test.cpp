/*
 * Takes one set of namespaces through three nested elements and checks after each step what the
 * prefixes stand for. The predeclared bindings must show again once the elements that hide them
 * have ended.
 */
#include "orvane/documents/internal/reading/document_namespaces.h"

#include <gtest/gtest.h>

#include "orvane/core/string_constant.h"
#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

TEST(DocumentNamespacesTest, HoldUntilTheirElementEnds) {
  DocumentNamespaces namespaces;
  namespaces.Predeclare("p", "urn:option");
  namespaces.Predeclare("xsi", "urn:option");
  namespaces.PredeclareRegistered();
  auto getURI = [&](char16_t const* prefix) {
    DocumentNamespace* found = namespaces.Find(prefix);
    return found ? found->space.GetURI() : String("-");
  };
  EXPECT_EQ(getURI(u""), kFormatNamespace);
  EXPECT_EQ(getURI(u"xsi"), "urn:option") << "options go first";
  EXPECT_EQ(getURI(u"q"), "-");

  Result result;
  namespaces.EnterElement();
  namespaces.Declare(u"p", u"urn:outer", result);
  namespaces.Declare(u"", u"urn:outer", result);
  namespaces.EnterElement();
  namespaces.EnterElement();
  namespaces.Declare(u"p", u"urn:inner", result);
  // Names the format's namespace by an older URI, which causes the one message counted below.
  namespaces.Declare(u"q", u"" ORVANE_SCHEMAS "v1_0/qZVSchema", result);
  EXPECT_EQ(getURI(u"p"), "urn:inner");
  EXPECT_EQ(getURI(u"q"), kFormatNamespace) << "its newer name";
  EXPECT_TRUE(namespaces.Find(u"q")->IsKnown());
  EXPECT_EQ(result.NumberOfErrors(), 1);
  namespaces.LeaveElement();
  EXPECT_EQ(getURI(u"p"), "urn:outer");
  // The stack of "q" still exists but is empty, which Find treats like a prefix that was never
  // declared.
  EXPECT_EQ(getURI(u"q"), "-");
  EXPECT_FALSE(namespaces.GetDefault()->IsKnown());
  // The middle element declared nothing, so only the next call removes the two outer bindings.
  namespaces.LeaveElement();
  namespaces.LeaveElement();
  EXPECT_EQ(getURI(u"p"), "urn:option");
  EXPECT_EQ(getURI(u""), kFormatNamespace);
}

}  // namespace
}  // namespace orvane_api
