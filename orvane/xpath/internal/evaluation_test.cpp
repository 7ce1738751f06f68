/*
 * Checks that the work for expressions over many siblings stays far below the square of their
 * number. It loads one element with 10,000 children and evaluates a table of expressions from that
 * element. For each it compares the number of nodes found, and then the steps that the tree has
 * counted. Each expression gets its own tree and evaluation, so neither steps nor cached results
 * carry over to the next.
 */
#include "orvane/xpath/internal/evaluation.h"

#include <gtest/gtest.h>

#include <string>

#include "orvane/documents/testing/document_test.h"

namespace orvane_xpath {

using namespace orvane_api;

namespace {

class EvaluationTest : public DocumentTest {};

TEST_F(EvaluationTest, WorkForEachSiblingDoesNotGrow) {
  constexpr std::size_t kCount = 5'000;
  std::string content = "<ProductDef id=\"d\"><InstanceGraph id=\"g\">";
  for (std::size_t i = 0; i < kCount; ++i) content += "<ProductInstance/>";
  for (std::size_t i = 0; i < kCount; ++i)
    content += "<ProductRevisionView name=\"n\"><UserData/></ProductRevisionView>";
  Object* const document = Load(WrapElements(content + "</InstanceGraph></ProductDef>"));
  ASSERT_TRUE(document) << messages;

  // The expected counts follow from the order of the children. For example,
  // "not(preceding-sibling::ProductRevisionView)" holds for all 5,000 instances and for the first
  // view, thus for 5,001 nodes.
  struct {
    char const* expression;
    std::size_t found;
  } const cases[] = {
      {"*/following-sibling::*[1]", 2 * kCount - 1},
      {"*/preceding-sibling::*[1]", 2 * kCount - 1},
      {"*/preceding::*[2]", 2 * kCount - 2},
      {"*[preceding-sibling::*[1]/self::ProductInstance]", kCount},
      {"*[following-sibling::ProductInstance]", kCount - 1},
      {"*[not(preceding-sibling::ProductRevisionView) or following::Note]", kCount + 1},
      {"*[../*[../*[../*[../*[../*/@name = 'x']]]]]", 0},
      {"*[@name = ../ProductRevisionView/@name]", kCount},
      {"*[concat('', @name) = //ProductRevisionView/@name]", kCount},
      {"*[not(@name = preceding-sibling::*/@name)]", kCount + 1},
      {"*[@name = following-sibling::ProductRevisionView/@name]", kCount - 1},
      {".//*[not(@name = preceding-sibling::*/@name)]", 2 * kCount + 1},
      {".//*[@name = ../*/@name]", kCount},
      {"*/following-sibling::*[last()]", 1},
      {"*/following-sibling::*[@name='n'][1]", kCount},
      {"*/preceding-sibling::*[@id='x'][1]", 0},
      {"*[preceding-sibling::*[@name][last()]]", kCount - 1},
      {".//*[count(preceding-sibling::*) = 5]", 1},
      {"*[count(following-sibling::ProductInstance) = 5]", 1},
      {"*[count(../ProductInstance) = 5]", 0},
      {"*[preceding-sibling::*[position() < 3]/@name = 'x']", 0},
      {"*[string(preceding-sibling::ProductRevisionView/@name) = 'n']", kCount - 1},
      {"*[following-sibling::*[position() > 2][@name = 'n']]", 2 * kCount - 3},
      {"*[preceding-sibling::*[@name][position() <= 2][last()][@id = 'x']]", 0},
      {"*[count(following::ProductInstance) < 5]", kCount + 5},
      {"*[count(preceding::UserData) = 5]", 1},
      {"*[count(preceding::node()) < 5]", 5},
      {"*[not(@name = preceding::*/@name)]", kCount + 1},
      {"*[contains(.., 'x')]", 0},
      {"*[contains(.., concat(@name, 'x'))]", 0},
      {"*[count(ancestor::*[position() < count(.//UserData)]) = 3]", 2 * kCount},
  };
  for (auto const& [expression, found] : cases) {
    Tree tree(document);
    Evaluation evaluation(tree);
    NodeSet const set =
        evaluation.GetNodes(Parse(String(expression).View()), {tree.GetElement(document->ResolveId("g"))});
    EXPECT_EQ(set.nodes.size(), found) << expression;
    // Visiting all earlier siblings of each of the 10,000 children would take about 50 million
    // steps, five times this limit.
    EXPECT_LT(tree.GetSteps(), 10'000'000) << expression;
  }
}

}  // namespace
}  // namespace orvane_xpath
