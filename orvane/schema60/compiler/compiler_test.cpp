/*
 * Runs small schemas, written as strings, through the compiler and checks names, parsed fields,
 * error messages and generated text. `Compile` puts a common head before each text, parses all
 * files and then links them, as the program's later steps need resolved pointers. The tests then
 * look into the linked vocabulary or pass its modules to the writers. Expected line numbers in
 * messages count the head as well.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "orvane/schema60/compiler/accessors.h"
#include "orvane/schema60/compiler/linker.h"
#include "orvane/schema60/compiler/naming.h"
#include "orvane/schema60/compiler/parser.h"
#include "orvane/schema60/compiler/writer.h"

namespace schema_compiler {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::UnorderedElementsAre;

constexpr char kHead[] = "schema A.xsd 6.0\nnamespace orvane60\n";

// Links once, after the last file is parsed. Files may therefore name each other's classes in any
// order, and no pointer is set while the vocabulary still grows and could move its modules.
Vocabulary Compile(std::vector<std::pair<std::string, std::string>> const& files) {
  Vocabulary vocabulary;
  for (auto const& [name, text] : files) vocabulary.push_back(Parse(name, kHead + text));
  Link(vocabulary);
  return vocabulary;
}

// The pairs set similar endings against each other: a "y" after a consonant becomes "ies" but
// "Key" only gets an "s", and "Vertex" changes its ending where "Fix" just gets "es". "P" shows
// that a single letter works too.
TEST(SchemaNames, Plurals) {
  std::pair<char const*, char const*> const cases[] = {
      {"Part", "Parts"},    {"Property", "Properties"}, {"Key", "Keys"},        {"Fix", "Fixes"},
      {"Class", "Classes"}, {"Vertex", "Vertices"},     {"Switch", "Switches"}, {"P", "Ps"},
  };
  for (auto const& [name, plural] : cases) EXPECT_EQ(Pluralise(name), plural);
}

// The ending Ref is dropped only from references: fooRefs and barRef give Foo and Bar, while
// pageRef is a string and stays PageRef. A field named just Ref keeps its name, since nothing
// would be left.
TEST(SchemaNames, AccessorsFollowTheKindOfTheField) {
  auto const vocabulary = Compile({{"a.schema",
                                    "enum Side: unset, left\n"
                                    "class Item\n"
                                    "    fooRefs  uris\n"
                                    "    barRef   idref\n"
                                    "    Ref      uri\n"
                                    "    pageRef  string\n"
                                    "    side     Side = left\n"
                                    "    Item     children, named Piece, plural Pieces\n"
                                    "    Content  string\n"
                                    "    -        children any\n"
                                    "    file     external\n"}});
  auto const names = MemberNames(vocabulary[0].classes[0]);
  // Checks a sample of each kind and not the full set, so new accessors in a table don't break the
  // test.
  EXPECT_THAT(names, IsSupersetOf({"AddFooURI", "DeleteFooURIs", "SetBarId", "ResolveBarRef", "GetRefURI",
                                   "GetPageRef", "UnsetPageRef", "GetSide", "AddPiece", "NumberOfPieces"}));
  // An enumeration has the value "unset" in place of a `Has` function.
  EXPECT_FALSE(names.contains("HasSide"));
  EXPECT_FALSE(names.contains("GetContent"));
  // The kind alone isn't enough for an external field: only one named "location" gets accessors.
  EXPECT_FALSE(names.contains("GetFileURI"));
}

// Last declares name again and adds area, whose getter meets the handwritten `GetArea` of Base.
// Middle declares neither, so the search has to go past it.
TEST(SchemaNames, MembersOfBasesStayVisible) {
  auto const vocabulary = Compile({{"a.schema",
                                    "class Base\n"
                                    "    name  string\n"
                                    "    + int GetArea() const;\n"
                                    "class Middle : Base\n"
                                    "    attribute  string\n"
                                    "class Last : Middle\n"
                                    "    name  string\n"
                                    "    area  double\n"}});
  // `SetArea`, `HasArea` and `UnsetArea` are missing here because no base has a function with
  // these names.
  EXPECT_THAT(HiddenMembers(vocabulary[0].classes[2]),
              UnorderedElementsAre("Base::GetName", "Base::SetName", "Base::HasName", "Base::UnsetName",
                                   "Base::GetArea"));
  // The field also gives `GetAttribute`, `SetAttribute` and `UnsetAttribute`. `Object` has only
  // longer names that begin like the first two, such as `GetAttributeValue`, and these must not
  // count.
  EXPECT_THAT(HiddenMembers(vocabulary[0].classes[1]), ElementsAre("orvane_api::Object::HasAttribute"));
}

// The text is awkward on purpose in its layout: commas within quotes and within a default, options
// in parentheses, lines that are continued, and blanks at the end of a line.
TEST(SchemaParser, ReadsFieldsWithTheirOptions) {
  auto const vocabulary = Compile({{"a.schema",
                                    "enum Standard: unset, \"ISO 2556, new\" as ISO,\n"
                                    "    DIN\n"
                                    "class Item\n"
                                    "    origin    vector = 0,0,1, required   \n"
                                    "    standard  Standard = \"ISO 2556, new\", allows (unset,\n"
                                    "        \"ISO 2556, new\"), deprecated\n"
                                    "    Knots     element double[]\n"
                                    "    unitRef   uri Item | Other\n"
                                    "class Other\n"}});
  auto const& fields = vocabulary[0].classes[0].fields;
  EXPECT_EQ(fields[0].defaultText, "0,0,1");
  // A vector has this length without brackets in the schema.
  EXPECT_EQ(fields[0].length, 3);
  EXPECT_TRUE(fields[0].isRequired);
  // The quotes are gone and the comma between them hasn't split the value.
  EXPECT_EQ(fields[1].defaultText, "ISO 2556, new");
  EXPECT_THAT(fields[1].allowed, ElementsAre("unset", "ISO 2556, new"));
  EXPECT_TRUE(fields[1].isDeprecated);
  // Index 0 is "unset". The word after "as" is the one for C++ names, as the text itself couldn't
  // be part of a name.
  EXPECT_EQ(fields[1].enumeration->values[1].word, "ISO");
  EXPECT_TRUE(fields[2].isElement);
  // Empty brackets are stored as 0, which stands for any number of values.
  EXPECT_EQ(fields[2].length, 0);
  // Compares addresses: the link must lead to the class in the vocabulary itself, not to a copy,
  // even though Other is declared after its use.
  EXPECT_EQ(fields[3].classes[1].target, &vocabulary[0].classes[1]);
}

TEST(SchemaParser, TellsWhereAFileIsWrongAndWhy) {
  std::pair<char const*, char const*> const cases[] = {
      {"clas A\n", "a.schema:3: \"clas\" begins no line of a schema file"},
      {"class A\n\tb  int\n", "a.schema:4: a tab; indent with blanks"},
      {"class A\n  b  int\n", "a.schema:4: a field is indented by four blanks"},
      {"class A\n    b\n", "a.schema:4: field \"b\" has no type"},
      {"class A\n    b  int[x]\n", "a.schema:4: \"[x]\" is no length; write [] or [3]"},
      {"class A\n    b  int, requird\n", "a.schema:4: a field has no option \"requird\""},
      {"class A\n    b  Side\n", "a.schema:4: there is no type or enumeration \"Side\""},
      {"class A\n    b  int\n    b  int\n", "a.schema:5: A has two fields \"b\""},
      {"class A\n    b  logical = yes\n", "a.schema:4: \"b\" can't be \"yes\""},
      {"class A\n    b  int = few\n", "a.schema:4: \"b\" can't be \"few\""},
      {"class A\n    b  double[3] = 1.5,2\n", "a.schema:4: \"b\" can't be \"1.5,2\""},
      {"class A\n    b  int = 5, stored\n", "a.schema:4: \"stored\" doesn't fit the type of field \"b\""},
      {"class A\n    b  uri, single forms\n",
       "a.schema:4: \"single forms\" doesn't fit the type of field \"b\""},
      {"class A\n    b  uri B\n", "a.schema:4: there is no class \"B\""},
      {"class A : B\n", "a.schema:3: there is no class \"B\""},
      {"class A : B\nclass B : A\n", "a.schema:3: \"A\" derives from itself"},
      {"class A\nclass A\n", "a.schema:4: there are two classes \"A\""},
      {"class A (typ B)\n", "a.schema:3: a class has no option \"typ\""},
      {"class A B\n", "a.schema:3: \"B\" after the name of the class"},
      {"class A (equivalent B)\nclass B\n", "a.schema:3: no base of A is \"B\""},
      {"class A : B (optional c)\nclass B\n    c  int\n", "a.schema:3: no base of A requires \"c\""},
      {"enum E: unset, \"a\n", "a.schema:3: a closing quote is missing"},
      {"enum E: left\n", "a.schema:3: the first value of an enumeration is \"unset\""},
      {"enum E: unset, a b\n", "a.schema:3: \"A b\" is no name"},
      {"enum E: unset, a, A\n", "a.schema:3: there are two values \"A\""},
      {"    b  int\n", "a.schema:2: \"orvane60 b  int\" is no name"},
  };
  for (auto const& [text, message] : cases) {
    try {
      Compile({{"a.schema", text}});
      // Records the failure without leaving the loop, so one run shows all texts that are wrongly
      // accepted.
      ADD_FAILURE() << "accepted: " << text;
    } catch (SchemaError const& error) {
      // Compares the characters; `EXPECT_EQ` would compare the two pointers.
      EXPECT_STREQ(error.what(), message);
    }
  }
}

// The file that needs the other comes first. Its header must include the other one, because C++
// needs the full definition of a base class.
TEST(SchemaWriter, ModulesUseEachOther) {
  auto const vocabulary = Compile({{"b.schema", "class Derived : Base\n    kind  Kind\n"},
                                   {"a.schema", "enum Kind: unset\nclass Base\n"}});
  EXPECT_THAT(WriteHeader(vocabulary[0]), HasSubstr("#include \"orvane/schema60/a.h\""));
  EXPECT_THAT(WriteHeader(vocabulary[0]), HasSubstr("class ORVANE_EXPORT Derived : public Base {"));
}

TEST(SchemaWriter, SourcesHoldEveryClassOnce) {
  auto const vocabulary =
      Compile({{"a.schema", "class A\nclass B\n    x  int\n    y  int\nclass C\nclass D\n"}});
  // Goes from a single source to more sources than there are classes. With 7 for four classes,
  // some sources have no class, but they must still be returned.
  for (int count : {1, 2, 3, 7}) {
    std::string all;
    auto const sources = WriteSources(vocabulary[0], count);
    EXPECT_EQ(sources.size(), static_cast<std::size_t>(count));
    for (std::string const& source : sources) all += source;
    // The line break ties the match to the start of a line, and the empty parentheses leave out
    // the constructor that takes an owner.
    for (char const* constructor : {"\nA::A()", "\nB::B()", "\nC::C()", "\nD::D()"}) {
      auto const first = all.find(constructor);
      EXPECT_NE(first, std::string::npos) << constructor;
      // Searches on from just behind the first match. If there was none, `npos` + 1 is 0 and the
      // search fails again, so a missing class is reported once.
      EXPECT_EQ(all.find(constructor, first + 1), std::string::npos) << constructor;
    }
  }
}

}  // namespace
}  // namespace schema_compiler
