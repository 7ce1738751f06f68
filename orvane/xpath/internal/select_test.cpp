/*
 * Checks selection through the public interface, from parsing to the returned objects and texts. A
 * helper turns each selection, or its error messages, into one string, so most tests are tables of
 * expressions and expected strings. Others change ids or options, or build expressions and trees
 * deep enough to strain the stack.
 */
#include <gtest/gtest.h>
#include <pthread.h>

#include <string>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/testing/document_test.h"

/// `Object::Select`, as callers know it.
namespace orvane_api {
namespace {

// The details serve single cases: a name with a character outside the 16-bit range, a name `1e-3`
// that has to equal 0.001, values in child elements as well as in attributes, and an element and
// an attribute with a prefix.
constexpr char kDocument[] =
    R"(<ORVANE xmlns=")" ORVANE_SCHEMAS
    R"(ORVANESchema" xmlns:f="urn:f" schemaVersion="6" date="2024-03-09" time="07:05:00">
<ProductDef id="id1"><Description>all</Description><InstanceGraph id="id2">
<ProductInstance id="id3" name="a&#x1F600;b" partRef="#id5" quantity="2"/>
<ProductInstance id="id4" name="&#xE4; b" partRef="#id5"/>
<ProductRevisionView id="id5" name="1e-3" instanceRefs="id3 id4"><Description>first</Description>
<Representation id="id6" format="QJ" location="b.qj" load="true"/></ProductRevisionView>
<f:Note f:kind="k" xml:lang="en-GB" size="7">hint</f:Note></InstanceGraph></ProductDef><ProductDef id="id7"/></ORVANE>)";

// Each test gets its own fixture and thus a freshly loaded document, so it may change ids without
// affecting others.
class SelectTest : public DocumentTest {
 protected:
  void SetUp() override {
    // Set before the document is loaded, which contains the foreign element `f:Note` that the
    // cases look for.
    options.Set("adapters/ORVANE/ignore_unknown_elements", "false");
    options.Set("adapters/ORVANE/references", "off");
    document_ = Load(kDocument);
    ASSERT_TRUE(document_) << messages;
  }

  /// Each object by its id or element, with the text that belongs to it: "id3=2 Note".
  std::string Select(std::string const& expression, char const* context = "id2") {
    Selection selection;
    Result const result = document_->ResolveId(context)->Select(expression.c_str(), selection);
    if (result.NumberOfErrors() > 0) return JoinMessages(result);
    Array<Object*> objects;
    Array<String> texts;
    selection.Get(objects);
    selection.Get(texts);
    std::string selected;
    for (int i = 0; i < texts.GetSize(); ++i) {
      if (i > 0) selected += " ";
      if (i < objects.GetSize()) {
        // `Note` has no id and appears by its element name.
        String const id = objects[i]->GetId();
        selected += ToUtf8((id.IsEmpty() ? objects[i]->GetElementName() : id).View());
      }
      if (!texts[i].IsEmpty()) selected += "=" + ToUtf8(texts[i].View());
    }
    return selected;
  }

  Object* document_ = nullptr;
};

struct Case {
  char const* expression;
  char const* expected;
};

TEST_F(SelectTest, GivesObjectsAndTexts) {
  Case const cases[] = {
      // Objects, and the values of their fields with them.
      {"ProductInstance", "id3 id4"},
      {"//ProductRevisionView/Description", "id5=first"},
      {"ProductInstance/@name",
       "id3=a\xF0\x9F\x98\x80"
       "b id4=\xC3\xA4 b"},
      {"//Description/text() | ..", "id1 id1=all id5=first"},
      {"/", ""},
      {"//Nothing", ""},
      // The attribute that was set last comes first, and the id at the end.
      {"id('id3')/@*",
       "id3=2 id3=#id5 id3=a\xF0\x9F\x98\x80"
       "b id3=id3"},
      {"id('id6')/@*[name() = 'load' or name() = 'location']", "id6=b.qj id6=true"},
      {"id('id5 id3 nothing')", "id3 id5"},
      {"id(//@instanceRefs)", "id3 id4"},
      {"//*[@id='id4']", "id4"},
      {"//ProductRevisionView[Description='first']", "id5"},
      {"//*[@schemaVersion or @id='id1']/*", "id1 id1=all id2 id7"},
      // Names with prefixes are in their namespaces, others in that of the format or in none.
      {"f:Note/@f:kind | *[@size=7]/@size", "Note=7 Note=k"},
      {"Note", ""},
      {"*[namespace-uri()='urn:f'][local-name()='Note']", "Note"},
      {"name(f:Note)", "=f:Note"},
      {"//*[lang('en')]", "Note"},
      // Expressions that give no nodes.
      {"count(//*)", "=11"},
      {"string(ProductInstance/@quantity)", "=2"},
      {"1 div 4", "=0.25"},
      {"//Nothing = 1", "=false"},
      {"2 > true()", "=true"},
      {"''", ""},
      // Lengths and positions count characters, not UTF-16 units.
      {"string-length(ProductInstance/@name)", "=3"},
      {"substring(ProductInstance/@name, 2, 1)", "=\xF0\x9F\x98\x80"},
      {"translate(id('id4')/@name, '\xC3\xA4 ', 'a')", "=ab"},
      // Numbers in the form that documents hold them in.
      {"//*[@name = 0.001]", "id5"},
      {"1e-7", "=0.0000001"},
      {"round(-2.5)", "=-2"},
  };
  for (auto const& [expression, expected] : cases) EXPECT_EQ(Select(expression), expected) << expression;
}

// The root here is not `ORVANE`, and the absolute path has to match the name of the element as
// written.
TEST_F(SelectTest, KnowsDocumentsByTheElementsThatTheyAreWrittenAs) {
  Array<Object*> found;
  Load("<ORVANERequest/>")->SelectElements("/ORVANERequest", found);
  EXPECT_EQ(found.GetSize(), 1);
}

// Two objects share the id after this call. A lookup by id would give one node at most, so the 2
// shows that the tree was walked instead.
TEST_F(SelectTest, FindsEachOfSeveralObjectsWithOneId) {
  document_->ResolveId("id4")->SetId("id3");
  EXPECT_EQ(Select("count(//*[@id='id3'])"), "=2");
}

// The expected texts begin with the error number 2. Characters are counted from 1, so the stray
// bracket in `//a]` is at 4. The last cases parse, but use a number or string where nodes are
// needed.
TEST_F(SelectTest, SaysWhatIsWrongAndWhere) {
  constexpr char kNoNodes[] = "!2 XalanXPathException: The expression does not evaluate to a node-set.";
  Case const cases[] = {
      {"count(//a", "!2 XPathParserException: Expected \")\" at the end of \"count(//a\"."},
      {"//a]", "!2 XPathParserException: Unexpected text at character 4 of \"//a]\"."},
      {"a/document('x')",
       "!2 XPathParserException: Expected a node test at character 3 of \"a/document('x')\"."},
      {"document('x')",
       "!2 XPathParserException: Unknown function \"document\" at character 1 of \"document('x')\"."},
      {"nobody:a", "!2 XPathParserException: Unknown prefix \"nobody\" at character 1 of \"nobody:a\"."},
      {"1 + $x", "!2 XPathParserException: Unknown variable \"x\" at character 5 of \"1 + $x\"."},
      {"not()",
       "!2 XPathParserException: Wrong number of arguments for \"not\" at character 1 of \"not()\"."},
      {"side::a", "!2 XPathParserException: Unknown axis \"side\" at character 1 of \"side::a\"."},
      {"'a", "!2 XPathParserException: This text has no end at character 1 of \"'a\"."},
      {"count(1)", kNoNodes},
      {"//a | 1", kNoNodes},
      {"'a'/b", kNoNodes},
  };
  for (auto const& [expression, expected] : cases) EXPECT_EQ(Select(expression), expected) << expression;
}

TEST_F(SelectTest, TakesTheMethodFromTheOptions) {
  ConfigurationRef const active(&options);
  options.Set("parser/xpath/method", "original");
  EXPECT_EQ(Select("ProductInstance"), "id3 id4");
  // The same kind of expression gives a text without this option, as `1 div 4` does above.
  EXPECT_EQ(Select("1 + 1"), "!2 XObjectInvalidConversionException: \"1 + 1\" doesn't give nodes.");
  options.Set("parser/xpath/method", "Standard");
  // An unknown method is an error of its own, even for an expression that worked before.
  EXPECT_EQ(Select("ProductInstance"), "!19 Invalid xpath method specified.");
}

TEST_F(SelectTest, SurvivesDeepExpressionsAndTrees) {
  std::string const brackets(200, '(');
  EXPECT_EQ(Select(brackets + "1" + std::string(200, ')')), "=1");
  // One bracket more than the 200 that were just accepted. The comparison covers the 60 characters
  // of the expected beginning and ignores the rest of the message.
  EXPECT_EQ(Select("(" + brackets).substr(0, 60),
            "!2 XPathParserException: Too many brackets within each other");
  std::string sum = "1";
  for (int i = 0; i < 100'000; ++i) sum += "+-1";
  // 1 minus 100,000. A long chain of operators doesn't count as nesting, so the limit on brackets
  // must not refuse it.
  EXPECT_EQ(Select(sum), "=-99999");

  std::string tree = "<ORVANE xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\"><ProductDef id='id2'>";
  for (int i = 0; i < 100'000; ++i) tree += "<a>";
  for (int i = 0; i < 100'000; ++i) tree += "</a>";
  ASSERT_TRUE(document_ = Load(tree + "</ProductDef></ORVANE>")) << messages;
  // All but the outermost `a` lie below another one.
  EXPECT_EQ(Select("count(//a//a)"), "=99999");
  // The deepest `a` has 99,999 others above it, and `ProductDef` and the root make 100,001. The
  // starts share nearly all their ancestors, so this also shows that each is counted once.
  EXPECT_EQ(Select("count(//a/a/ancestor::*)"), "=100001");
  // The last `a` is the innermost, with all others above it.
  EXPECT_EQ(Select("count((//a[a or 1])[last()]/ancestor::a)"), "=99999");
}

/// The stack is as small as in programs that have many threads.
template <class Work>
void RunOnSmallStack(Work work) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, 256 * 1024);
  pthread_t thread;
  // Without captures, the lambda converts to the plain function pointer that `pthread_create`
  // takes. The work itself travels as the pointer argument.
  auto const run = [](void* called) -> void* { return (*static_cast<Work*>(called))(), nullptr; };
  ASSERT_EQ(pthread_create(&thread, &attributes, run, &work), 0);
  // The thread uses `work`, which lives in this call, so the call has to wait for its end.
  pthread_join(thread, nullptr);
  pthread_attr_destroy(&attributes);
}

// A nested expression may be refused, but if it is answered on the small stack, the answer must
// equal that on the normal one. Each row nests through a different construct, as they need
// different amounts of stack for one level.
TEST_F(SelectTest, RefusesWhatIsTooDeepForTheStack) {
  struct {
    char const *opening, *innermost, *closing;
  } const cases[] = {
      {"(", "1", ")"},
      {"//*[", "1", "]"},
      {"id(", "'id3'", ")"},
      {"not(", "1", ")"},
      {"1 or 1 and 1 = 1 < 1 + 1 * (", "1", ")"},
      {"concat('', ", "''", ")"},
      {"(..|*)[../* = ", "*", "]"},
      {"*[count(../", "*", ") > 0]"},
  };
  for (auto const& [opening, innermost, closing] : cases) {
    int deepest = 0;
    for (int const depth : {5, 40, 75, 110, 150, 195}) {
      std::string expression = innermost;
      // Wraps the expression once for each level: two rounds of the first row give `((1))`.
      for (int i = 0; i < depth; ++i) expression = opening + expression + closing;
      std::string answer;
      RunOnSmallStack([&] { answer = Select(expression); });
      // A refusal is fine at any single depth; the check behind the loop demands that some depth
      // worked.
      if (answer.find("Too many brackets") != answer.npos) continue;
      EXPECT_EQ(answer, Select(expression)) << expression;
      deepest = depth;
    }
    // Without this, refusing everything would pass.
    EXPECT_GE(deepest, 5) << opening;
  }
}

}  // namespace
}  // namespace orvane_api
