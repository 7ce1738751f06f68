/*
 * Converts small XML documents with `CreateOccurrenceSet` and compares the results as text. Each
 * test loads a document, calls `Convert` with the id of a structure and the options, checks the
 * returned messages, and then usually prints what was made. The fixture owns the results in `made`
 * and deletes them before the next conversion and at the end.
 */
#include "orvane/structure/occurrences.h"

#include "orvane/core/reference.h"
#include "orvane/structure/testing/structure_test.h"

namespace orvane_api {
namespace {

class OccurrencesTest : public StructureTest {
 protected:
  // Runs before the destructor of `StructureTest`, so the occurrences go before anything that the
  // base class holds.
  ~OccurrencesTest() override { Delete(); }

  /// Converts a structure, and returns the messages.
  std::string Convert(char const* id, char const* form, char const* overrides = "all") {
    // `CreateOccurrenceSet` appends to `made`, so the results of the last call have to go first.
    Delete();
    options.Set("API/structure_conversion/occurrence_set", form);
    options.Set("API/structure_conversion/overrides", overrides);
    return JoinMessages(CreateOccurrenceSet(Get(id), made, &options));
  }
  /// The path of each occurrence with the part to which it leads, and those below it in brackets.
  std::string PrintMade() {
    std::string text;
    for (Object* occurrence : made) text += (text.empty() ? "" : " ") + PrintTree(occurrence);
    return text;
  }

  Array<Object*> made;

 private:
  static Array<Object*> GetTargets(Object* object, char const* attribute) {
    Array<Reference> references;
    object->ResolveAttributeValue(attribute, references, nullptr);
    Array<Object*> targets;
    for (Reference const& reference : references) targets.Add(reference.GetHandle().GetObject());
    return targets;
  }
  // Prints the instances of the path, each with a slash, then the part, then the trees below in
  // brackets: "i1/V2(i1/j/V3)" is an occurrence of V2 with one of V3 below it.
  static std::string PrintTree(Object* occurrence) {
    std::string text;
    for (Object* instance : GetTargets(occurrence, "instanceRefs"))
      text += ToUtf8(instance->GetId().View()) + "/";
    text += Ids(GetTargets(occurrence, "partRef"));
    Array<Object*> const below = GetTargets(occurrence, "occurrenceRefs");
    if (below.GetSize() == 0) return text;
    text += "(";
    for (Object* each : below) {
      EXPECT_EQ(GetTargets(each, "parentRef")[0], occurrence);
      text += (each == below[0] ? "" : " ") + PrintTree(each);
    }
    return text + ")";
  }
  static void DeleteTree(Object* occurrence) {
    // The children go first, because they're found through the references of the occurrence.
    for (Object* below : GetTargets(occurrence, "occurrenceRefs")) DeleteTree(below);
    delete occurrence;
  }
  void Delete() {
    // A product view owns its occurrences, so deleting it is enough. Lists and trees have
    // occurrences at the top, whose descendants must be deleted one by one.
    for (Object* each : made) each->Is("Occurrence") ? DeleteTree(each) : delete each;
    made.RemoveAll();
  }
};

// V1 lists i1 and i2, which both place V2, and V2 places V3 through j, so two paths lead to V3.
// The part of "lost" is a product and not a view, which gives neither an occurrence nor a message.
// The graph names a root that doesn't exist, and has the instance r as a further root.
constexpr char kTwice[] =
    "<ProductDef><InstanceGraph id='graph' rootRefs='V1 nowhere' rootInstanceRef='r'>"
    "<ProductInstance id='i1' partRef='#V2'/><ProductInstance id='i2' partRef='#V2'/>"
    "<ProductInstance id='j' partRef='#V3'/><ProductInstance id='lost' partRef='#p'/>"
    "<ProductInstance id='r' partRef='#V2'/><ProductRevisionView id='V1' instanceRefs='i1 lost i2'/>"
    "<ProductRevisionView id='V2' instanceRefs='j'/><ProductRevisionView "
    "id='V3'/></InstanceGraph></ProductDef>"
    "<Product id='p'/>";

TEST_F(OccurrencesTest, EachPathOfInstancesBecomesAnOccurrence) {
  Load(kTwice);
  EXPECT_EQ(Convert("V1", "list"), "");
  EXPECT_EQ(PrintMade(), "i1/j/V3 i2/j/V3");
  EXPECT_EQ(Convert("V1", "tree"), "");
  EXPECT_EQ(PrintMade(), "V1(i1/V2(i1/j/V3) i2/V2(i2/j/V3))");
  EXPECT_EQ(Convert("V3", "list"), "");
  EXPECT_EQ(PrintMade(), "V3");

  std::string const lost = "!2 InstanceGraph has unresolved root reference to: \"nowhere\"";
  EXPECT_EQ(Convert("graph", "list"), lost);
  // V1 gives its two leaves, but r is an instance, so its share of the result keeps the tree. The
  // error about the missing root doesn't stop the others.
  EXPECT_EQ(PrintMade(), "i1/j/V3 i2/j/V3 r/V2(r/j/V3)");

  EXPECT_EQ(Convert("V1", "product_view"), "");
  EXPECT_EQ(
      Print(made[0]),
      "<ProductView default=\"true\" rootRefs=\"id1\"><Occurrence id=\"id1\" partRef=\"#V1\" "
      "occurrenceRefs=\"id2 id4\"/>"
      "<Occurrence id=\"id2\" partRef=\"#V2\" instanceRefs=\"#i1\" occurrenceRefs=\"id3\" "
      "parentRef=\"#id1\"/>"
      "<Occurrence id=\"id3\" partRef=\"#V3\" instanceRefs=\"#i1 #j\" parentRef=\"#id2\"/>"
      "<Occurrence id=\"id4\" partRef=\"#V2\" instanceRefs=\"#i2\" occurrenceRefs=\"id5\" "
      "parentRef=\"#id1\"/>"
      "<Occurrence id=\"id5\" partRef=\"#V3\" instanceRefs=\"#i2 #j\" parentRef=\"#id4\"/></ProductView>");
}

TEST_F(OccurrencesTest, WrongArgumentsAndOptionsAreReported) {
  Load(kTwice);
  EXPECT_EQ(Convert("x", "list"), "!19 instanceStructure");
  EXPECT_EQ(
      Convert("p", "list"),
      "!19 \"instanceStructure\" must either be a <InstanceGraph> or derived from <StructureRevisionView>");
  // Words are compared with their case, so "Tree" is unknown. An unknown word gives a warning and
  // the default, here a list with j/V3 as its only leaf.
  EXPECT_EQ(Convert("V2", "Tree", ""),
            "19 Unrecognised option: \"API/structure_conversion/occurrence_set/Tree\"|"
            "19 Unrecognised option: \"API/structure_conversion/overrides/\"");
  EXPECT_EQ(PrintMade(), "j/V3");
  options.Set("API/structure_conversion/occurrence_properties", "all");
  EXPECT_EQ(Convert("V2", "list"), "!6 API/structure_conversion/occurrence_properties");
  EXPECT_EQ(made.GetSize(), 0);
}

TEST_F(OccurrencesTest, AStructureThatContainsItselfIsRefused) {
  Load(
      "<ProductInstance id='i' partRef='#b'/><ProductInstance id='j' partRef='#a'/>"
      "<ProductRevisionView id='a' instanceRefs='i'/><ProductRevisionView id='b' instanceRefs='j'/>"
      "<ProductRevisionView id='self' instanceRefs='self'/>");
  // Here a places b through i, and b places a through j. The view "self" lists itself without an
  // instance, so the loop has to be noticed for nested views as well.
  for (char const* id : {"a", "self"}) {
    EXPECT_EQ(Convert(id, "tree"), "!2 The references form a loop.");
    EXPECT_EQ(made.GetSize(), 0);
  }
}

std::string Condition(std::string const& expression) {
  return "<VariantCondition>" + expression + "</VariantCondition>";
}

TEST_F(OccurrencesTest, ConditionsLeaveOccurrencesOut) {
  struct Case {
    char const* expression;
    char const* tree;
    char const* list;
  };
  constexpr char kAll[] = "V1(i1/V2(i1/j/V3(i1/j/k/V4)) i2/V2(i2/j/V3(i2/j/k/V4)))";
  for (auto const& [expression, tree, list] : {
           // The condition belongs to j. With the path i1, j it leaves out i2/j and what is below,
           // so i2/V2 joins the list as a leaf. `Not` turns this around. The path i1 doesn't end
           // with j, and `And` is ignored, so the last two cases change nothing.
           Case{"<PathIs instanceRefs='#i1 #j'/>", "V1(i1/V2(i1/j/V3(i1/j/k/V4)) i2/V2)", "i1/j/k/V4 i2/V2"},
           Case{"<Not><PathIs instanceRefs='#i1 #j'/></Not>", "V1(i1/V2 i2/V2(i2/j/V3(i2/j/k/V4)))",
                "i1/V2 i2/j/k/V4"},
           Case{"<PathIs instanceRefs='#i1'/>", kAll, "i1/j/k/V4 i2/j/k/V4"},
           Case{"<And><PathIs instanceRefs='#i1 #j'/></And>", kAll, "i1/j/k/V4 i2/j/k/V4"},
       }) {
    Load(
        "<ProductInstance id='i1' partRef='#V2'/><ProductInstance id='i2' partRef='#V2'/>"
        "<ProductInstance id='j' partRef='#V3'>" +
        Condition(expression) +
        "</ProductInstance><ProductInstance id='k' partRef='#V4'/><ProductRevisionView id='V1' "
        "instanceRefs='i1 i2'/>"
        "<ProductRevisionView id='V2' instanceRefs='j'/><ProductRevisionView id='V3' instanceRefs='k'/>"
        "<ProductRevisionView id='V4'/>");
    EXPECT_EQ(Convert("V1", "tree"), "");
    EXPECT_EQ(PrintMade(), tree) << expression;
    EXPECT_EQ(Convert("V1", "list"), "");
    EXPECT_EQ(PrintMade(), list) << expression;
    EXPECT_EQ(Convert("V1", "tree", "property"), "");
    EXPECT_EQ(PrintMade(), kAll);
  }
}

TEST_F(OccurrencesTest, OverridesGiveTheirValuesToTheirOccurrences) {
  Load(
      "<ProductInstance id='i1' partRef='#V2'/><ProductInstance id='i2' partRef='#V2'/>"
      "<ProductInstance id='j' partRef='#V3'/><ProductRevisionView id='V1' instanceRefs='i1 i2'>"
      "<Occurrence id='O1' name='of V1' instanceRefs='#i1 #j'/><Occurrence id='O2' name='second' "
      "instanceRefs='#i2' partRef='#V3'/>"
      "</ProductRevisionView><ProductRevisionView id='V2' instanceRefs='j'>"
      "<Occurrence id='O3' name='of V2' instanceRefs='#j' transformRef='T1' materialRef='id3' "
      "parentRef='#O1' "
      "occurrenceRefs='O1' representationRefs='#R #S'>"
      "<Transform id='T1'>1 0 0 0 0 1 0 0 0 0 1 0 1 2 3 1</Transform><Representation id='R' baseRef='#S'/>"
      "</Occurrence></ProductRevisionView><ProductRevisionView id='V3'><Representation "
      "id='S'/></ProductRevisionView>"
      "<ProductDef id='d'><Material id='id3'/></ProductDef>");
  // The copies may get an id that the document already has: references to both elements stay right.
  EXPECT_EQ(Convert("V1", "product_view"), "");
  EXPECT_EQ(JoinMessages(Get("d")->AddElement(made[0])), "");
  // The document owns the view now, so `Delete` mustn't get it.
  made.RemoveAll();
  // O1 and O3 both fit i1/j, and the result has the name from O3, which V2 holds. The transform
  // and the representation inside O3 are copied with new ids, while S, outside it, is still
  // referred to. `parentRef` and `occurrenceRefs` follow the new tree, not the override.
  EXPECT_EQ(Print(Get("id5")),
            "<Occurrence id=\"id5\" name=\"of V2\" partRef=\"#V3\" representationRefs=\"#id4 #S\" "
            "materialRef=\"id3\" "
            "transformRef=\"id10\" instanceRefs=\"#i1 #j\" parentRef=\"#id2\">"
            "<Transform id=\"id10\">1 0 0 0 0 1 0 0 0 0 1 0 1 2 3 1</Transform>"
            "<Representation id=\"id4\" baseRef=\"#S\"/></Occurrence>");
  // O2 names V3 as the part, yet the occurrence keeps the one of j below it, as the plan follows
  // V2, which i2 places.
  EXPECT_EQ(
      Print(Get("id6")),
      "<Occurrence id=\"id6\" name=\"second\" partRef=\"#V3\" instanceRefs=\"#i2\" occurrenceRefs=\"id9\" "
      "parentRef=\"#id1\"/>");

  EXPECT_EQ(Convert("V1", "list"), "");
  EXPECT_EQ(PrintMade(), "i1/j/V3 i2/j/V3");
  EXPECT_EQ(made[0]->GetUserPointer(), reinterpret_cast<void*>(1));
}

TEST_F(OccurrencesTest, OverridesThatFitNowhereFailTheConversion) {
  struct Case {
    // The start tag of V is still open where this text is put in, so a case can add attributes
    // before its ">".
    char const* overrides;
    char const* message;
  };
  for (auto const& [overrides, message] : {
           // An override needs a path that exists: no instances, or i twice, lead nowhere. An
           // override that is both a child and in `occurrenceRefs` counts as a duplicate, and so
           // does a reference given twice.
           Case{"><Occurrence id='o'/>", "!2 Unable to find Occurrence."},
           Case{"><Occurrence id='o' instanceRefs='#i #i'/>", "!2 Unable to find Occurrence."},
           Case{" occurrenceRefs='#o'><Occurrence id='o' instanceRefs='#i'/>",
                "!2 Duplicate Occurrence overrides: id=\"V\""},
           Case{" occurrenceRefs='#x #x'>", "!2 Duplicate Occurrence overrides: id=\"V\""},
           Case{"><Occurrence id='o' instanceRefs='#x'/>", "!2 Unexpected non Object reference."},
       }) {
    Load(std::string("<ProductInstance id='i' partRef='#P'/><ProductRevisionView id='P'/>"
                     "<ProductRevisionView id='V' instanceRefs='i'") +
         overrides + "</ProductRevisionView>");
    EXPECT_EQ(Convert("V", "tree"), message) << overrides;
    EXPECT_EQ(made.GetSize(), 0);
    // With "structure" the overrides aren't applied, so the same document converts.
    EXPECT_EQ(Convert("V", "tree", "structure"), "");
    EXPECT_EQ(PrintMade(), "V(i/P)");
  }
}

}  // namespace
}  // namespace orvane_api
