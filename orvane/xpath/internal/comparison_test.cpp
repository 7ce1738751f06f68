/*
 * Runs random XPath expressions both on loaded objects and, with libxml2, on the XML text saved
 * from them, and expects the same nodes in the same order. The fixture saves each object's address
 * into the text, so that a parsed element leads back to its object. Both sides then describe a
 * node by its object and a part of it, which makes the results comparable. Each expression runs
 * with two thresholds, so that the plain and the caching ways of evaluation are both held against
 * libxml2.
 */
#include <gtest/gtest.h>
#include <libxml/parser.h>
#include <libxml/xpath.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/documents/testing/document_test.h"
#include "orvane/xpath/internal/evaluation.h"

/// Compares the results of expressions on objects with those of libxml2 on the document written from them.
namespace orvane_xpath {

using namespace orvane_api;

namespace {

/// Has elements of each kind: with texts and children, with fields of two classes, and without a known class.
constexpr char kDocument[] =
    R"(<ORVANE xmlns=")" ORVANE_SCHEMAS R"(ORVANESchema" schemaVersion="6" date="2024-03-09" time="07:05:00">
<ProductDef id="d"><Material id="m1" name="iron"/><Description>all of it</Description>
<InstanceGraph id="g" rootRefs="v1">
<ProductInstance id="i1" partRef="#v2" quantity="2"><Transform id="t1">1 0 0 0 0 1 0 0 0 0 1 0 0.5 -2 3 1</Transform></ProductInstance>
<ProductRevisionView id="v1" name="top" instanceRefs="i1 i2" type="assembly"><UserData id="u1"><UserValue title="mass" value="1.5"/>
<UserValue title="name" value="top"/></UserData></ProductRevisionView>
<ProductInstance id="i2" partRef="#v3"><Description>2</Description></ProductInstance>
<ProductRevisionView id="v2" name="2" type="solid"><Bound id="b1" values="1 2 3 4 5 6"/>
<UserData id="u2"><UserValue title="mass" value="2"/></UserData>
<Description>second</Description><Representation id="r1" name="body"><Bound id="b2" values="0 0 0 1 1 1"/></Representation></ProductRevisionView>
<ProductRevisionView id="v3" name="top" type="solid"><Note><b kind="x">bold</b> and plain<b>2<b>3</b><i>4</i></b></Note></ProductRevisionView>
</InstanceGraph><Material id="m2" name="steel"/></ProductDef></ORVANE>)";

/// Makes random expressions: paths over the names that the document has.
class Author {
 public:
  // The seed determines the stream of numbers behind all choices.
  explicit Author(unsigned seed) : random_(seed) {}

  // A path has a start, one to three steps, and now and then a predicate on the whole or a union
  // with another path. The depth falls with each union and with each predicate on a step.
  std::string MakePath(int depth = 2) {
    std::string path = Choose({"", "./", ".//", "//", "/", "../", "id('g')/", "id(//@instanceRefs)/"});
    bool isAttribute = false;
    for (int steps = 1 + Below(3); steps > 0; --steps) {
      std::string const step = MakeStep(depth);
      path += step;
      // Implementations differ in what follows an attribute.
      isAttribute = step[0] == '@';
      // Going back to the element keeps the path valid for further steps, as in "@id/../b".
      if (isAttribute && steps > 1) path += "/..";
      if (steps > 1) path += Choose({"/", "/", "//"});
    }
    // This doesn't ask for the depth, so at depth 0 it is chance that ends the nesting: at most
    // about one path in eight gets such a predicate.
    if (Below(8) == 0 && !isAttribute) path = "(" + path + ")" + MakePredicate(depth);
    if (Below(12) == 0 && depth > 0) path += " | " + MakePath(depth - 1);
    return path;
  }

 private:
  // Gives 0 to end - 1. The end must not be 0, so Choose needs at least one choice.
  int Below(int end) { return static_cast<int>(random_() % end); }
  std::string Choose(std::vector<char const*> const& choices) { return choices[Below(choices.size())]; }

  std::string MakeStep(int depth) {
    if (Below(10) == 0) return "..";
    // Repeated entries set the odds: 5 of the 16 are empty and thus mean the child axis.
    std::string step = Choose(
        {"", "", "", "", "", "@", "ancestor::", "ancestor-or-self::", "descendant::", "descendant-or-self::",
         "following::", "following-sibling::", "parent::", "preceding::", "preceding-sibling::", "self::"});
    if (step == "@") {
      step += Choose({"id", "name", "title", "value", "type", "partRef"});
      // The predicate of an attribute first steps back to its element, so that no step has to look
      // for something below an attribute.
      return Below(3) == 0 && depth > 0 ? step + "[../" + MakeStep(depth - 1) + "]" : step;
    }
    // The names come from the document, so that a good part of the steps can match something. Each
    // further predicate follows with a chance of one in three.
    step += Choose({"*", "*", "node()", "text()", "ProductInstance", "ProductRevisionView", "UserData",
                    "UserValue", "Description", "Bound", "Transform", "Material", "Note", "b", "b"});
    while (Below(3) == 0 && depth > 0) step += MakePredicate(depth - 1);
    return step;
  }

  std::string MakePredicate(int depth) {
    switch (Below(10)) {
      case 0:
        return "[1]";
      case 1:
        return "[last()]";
      case 2:
        // Positions are whole numbers from 1, so 1.5 and 0 try bounds that no position equals.
        return "[position() " + Choose({"=", "!=", "<", "<=", ">", ">="}) + Choose({" 2]", " 1.5]", " 0]"});
      case 3:
        return "[@id='" + Choose({"v1", "v2", "i2", "r1", "nothing"}) + "']";
      case 4:
        // The value may be a number, which XPath compares with the position, or a logical value or
        // text, which counts as true or false.
        return "[" + MakeValue(depth) + "]";
      case 5:
        return "[not(" + MakePath(depth) + ") or " + MakePath(depth) + "]";
      case 6:
        return "[" + MakeComparison(depth) + " and " + MakePath(depth) + "]";
      case 7:
        return "[" + MakeComparison(depth) + "]";
      default:
        return "[" + MakePath(depth) + "]";
    }
  }

  std::string MakeComparison(int depth) {
    std::string const first = MakeOperand(depth);
    return first + Choose({" = ", " != ", " < ", " <= ", " > ", " >= "}) + MakeOperand(depth);
  }
  std::string MakeOperand(int depth) {
    // At depth 0 an operand is always a path, so the depth never falls below 0.
    return depth == 0 || Below(2) == 0 ? MakePath(depth) : MakeValue(depth - 1);
  }

  /// Anything but a set of nodes.
  std::string MakeValue(int depth) {
    switch (Below(8)) {
      case 0:
        return Choose({"1", "2", "0.5", "'2'", "'top'", "''", "true()", "false()"});
      case 1:
        return Choose({"position()", "last()", "last() - position()", "position() mod 2", "-position()"});
      case 2:
        return Choose({"name()", "string()", "string-length()", "number()", "normalize-space()"});
      case 3:
        return Choose({"count(", "string(", "not(", "name(", "number(", "boolean(", "floor("}) +
               MakePath(depth) + ")";
      case 4:
        // A value such as "top" isn't a number and makes the whole sum NaN, which then has to come
        // out alike on both sides.
        return "sum(" + MakePath(depth) + "/@value) " + Choose({"+", "-", "*", "div", "mod"}) + " 2";
      case 5:
        return Choose({"contains(", "starts-with(", "substring-after(", "concat("}) + MakePath(depth) + ", " +
               Choose({"'o'", "@id", "name()", "."}) + ")";
      case 6:
        // 0 div 0 is NaN, and a substring from there is empty.
        return "substring(" + MakePath(depth) + ", " + Choose({"1", "2", "position()", "0 div 0"}) + ", 2)";
      default:
        return "(" + MakeComparison(depth) + ")";
    }
  }

  std::mt19937 random_;
};

/// A node: its object, and which part of the object it is.
struct Found {
  // The part is empty for the object's own element, "@id" for an attribute, "document", "text" or
  // "value", or else the name of an element that has no object itself.
  void* object;
  std::string part;

  friend bool operator==(Found const&, Found const&) = default;
  friend std::ostream& operator<<(std::ostream& out, Found const& found) {
    return out << found.object << " " << found.part;
  }
};

/// libxml2 has the attributes of an element in another order.
std::vector<Found> SortAttributes(std::vector<Found> nodes) {
  // Only attributes in a row that belong to one object are sorted, so "@name", "@id", "text"
  // becomes "@id", "@name", "text". The order of everything else remains part of the comparison.
  auto const isAttribute = [](Found const& node) { return node.part.starts_with('@'); };
  for (auto first = nodes.begin(); first != nodes.end();) {
    auto const end = std::find_if(first, nodes.end(), [&](Found const& node) {
      return node.object != first->object || !isAttribute(node);
    });
    // The first node is no attribute. It must be passed over here, or the loop would stay at it
    // forever.
    if (end == first) {
      ++first;
      continue;
    }
    std::ranges::sort(first, end, {}, &Found::part);
    first = end;
  }
  return nodes;
}

// The function that frees the object is given with the pointer, since each libxml2 type has its
// own.
template <class T>
using Owned = std::unique_ptr<T, void (*)(T*)>;

// libxml2 has its texts in UTF-8 as unsigned char, so only the pointer type changes.
xmlChar const* ToXml(char const* text) { return reinterpret_cast<xmlChar const*>(text); }
char const* FromXml(xmlChar const* text) { return reinterpret_cast<char const*>(text); }

class ComparisonTest : public DocumentTest {
 protected:
  void SetUp() override {
    options.Set("adapters/ORVANE/ignore_unknown_elements", "false");
    document_ = Load(kDocument);
    ASSERT_TRUE(document_) << messages;
    options.Set("adapters/ORVANE/export/namespace_list", "false");
    options.Set("adapters/ORVANE/export/prolog", "false");  // it has a comment
    // In this mode elements carry the address of their object in the attribute objectPtr, which
    // TakeAddresses reads. The objects must therefore stay loaded while the parsed document is in
    // use.
    options.Set("adapters/ORVANE/export/mode", "pointers");
    std::string const path = folder / "written.xml";
    ASSERT_EQ(Save(document_, path), "");
    std::ifstream file(path);
    std::string text(std::istreambuf_iterator<char>(file), {});
    // Each element begins a new line, which isn't part of the text before it.
    for (std::size_t at; (at = text.find("\n<")) != text.npos;) text.erase(at, 1);
    // The parser keeps white space between elements as text nodes, so line breaks left in the text
    // would be found as nodes that the objects don't have.
    parsed_.reset(xmlReadMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr, 0));
    ASSERT_TRUE(parsed_) << text;
    TakeAddresses(xmlDocGetRootElement(parsed_.get()));
  }

  std::vector<Found> FindInObjects(std::string const& expression, Object* context, std::size_t threshold) {
    // A new tree and evaluation for each call keep answers cached for one expression or threshold
    // from hiding a mistake in the next.
    Tree tree(document_);
    Evaluation evaluation(tree, threshold);
    std::vector<Found> found;
    NodeSet const set =
        evaluation.GetNodes(Parse(String(expression.c_str()).View()), {tree.GetElement(context)});
    for (Node const node : set.nodes) {
      std::string const name = ToUtf8(tree.GetName(node).View());
      bool const isInValue = tree.GetParent(node) && tree.GetParent(node).GetKind() == Node::kValueElement;
      // The kind of the node serves as the index, so this list must have the order of the kinds in
      // Node.
      std::string const parts[] = {"", "document", name, isInValue ? "value" : "text", "@" + name};
      found.push_back({node.GetObject(), parts[node.GetKind()]});
    }
    return SortAttributes(found);
  }

  std::vector<Found> FindInText(std::string const& expression, Object* object) {
    Owned<xmlXPathContext> const context(xmlXPathNewContext(parsed_.get()), xmlXPathFreeContext);
    // Throws if no element was written for the object. GetObjects gives only objects that have
    // one.
    context->node = nodes_.at(object);
    Owned<xmlXPathObject> const result(xmlXPathEvalExpression(ToXml(expression.c_str()), context.get()),
                                       xmlXPathFreeObject);
    // An expression that fails gives an entry that names the error, so that it doesn't pass for an
    // empty result.
    if (!result || result->type != XPATH_NODESET) return {{nullptr, "an error"}};
    std::vector<Found> found;
    // The list may be null when nothing is found.
    for (int i = 0; result->nodesetval && i < result->nodesetval->nodeNr; ++i) {
      xmlNode const* const node = result->nodesetval->nodeTab[i];
      // TakeAddresses marks only elements, so the document node has no address of its own and gets
      // the object of the document.
      if (node->type == XML_DOCUMENT_NODE) {
        found.push_back({document_, "document"});
      } else if (node->type == XML_ATTRIBUTE_NODE) {
        found.push_back({node->parent->_private, "@" + std::string(FromXml(node->name))});
      } else if (node->type == XML_TEXT_NODE) {
        // A parent without an address is an element within an object's element, so the object is
        // one level further up.
        bool const isInValue = !node->parent->_private;
        found.push_back({isInValue ? node->parent->parent->_private : node->parent->_private,
                         isInValue ? "value" : "text"});
      } else {
        found.push_back({node->_private ? node->_private : node->parent->_private,
                         node->_private ? "" : FromXml(node->name)});
      }
    }
    return SortAttributes(found);
  }

  std::vector<Object*> GetObjects() const {
    std::vector<Object*> objects;
    // The map orders objects by address, so the same seed may pair an expression with another
    // context in another run.
    for (auto const& [object, node] : nodes_) objects.push_back(object);
    return objects;
  }

 private:
  void TakeAddresses(xmlNode* node) {
    // Without a DTD libxml2 doesn't know which attributes are IDs, and id() would find nothing
    // unless they are registered here.
    if (xmlAttr* const id = xmlHasProp(node, ToXml("id"))) {
      xmlAddID(nullptr, node->doc, id->children->content, id);
    }
    if (xmlChar* const address = xmlGetProp(node, ToXml("objectPtr"))) {
      void* object = nullptr;
      std::sscanf(FromXml(address), "%p", &object);
      xmlFree(address);
      // The objects have no such attribute, so it goes before an expression is evaluated.
      xmlUnsetProp(node, ToXml("objectPtr"));
      // libxml2 leaves this field to its user. Where it stays null, FindInText turns to the
      // parent.
      node->_private = object;
      nodes_[static_cast<Object*>(object)] = node;
    }
    for (xmlNode* child = node->children; child; child = child->next) {
      if (child->type == XML_ELEMENT_NODE) TakeAddresses(child);
    }
  }

  Object* document_ = nullptr;
  Owned<xmlDoc> parsed_{nullptr, xmlFreeDoc};
  std::map<Object*, xmlNode*> nodes_;
};

TEST_F(ComparisonTest, FindsWhatOthersFindInTheWrittenDocument) {
  std::vector<Object*> const objects = GetObjects();
  // Another value of SEED tries other expressions.
  Author author(std::getenv("SEED") ? atoi(std::getenv("SEED")) : 1);
  int found = 0;
  for (int i = 0; i < 20'000; ++i) {
    std::string const expression = author.MakePath();
    Object* const context = objects[i % objects.size()];
    std::vector<Found> const expected = FindInText(expression, context);
    // Slow tests are evaluated in other ways, and with the threshold 0 nearly all tests are.
    for (std::size_t const threshold : {Evaluation::kCostThreshold, std::size_t{0}}) {
      // The first difference ends the test, and the message has the expression, context and
      // threshold needed to repeat it.
      ASSERT_EQ(FindInObjects(expression, context, threshold), expected)
          << expression << " from " << ToUtf8(context->GetElementName().View()) << " "
          << ToUtf8(context->GetId().View()) << " with threshold " << threshold;
    }
    found += !expected.empty();
  }
  // Two empty results are equal too, so the comparison says little unless enough of the 20,000
  // expressions find something.
  EXPECT_GT(found, 3'000);
}

}  // namespace
}  // namespace orvane_xpath
