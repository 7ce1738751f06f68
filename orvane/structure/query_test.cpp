/*
 * Checks the queries on product structures against small documents written as XML in each test. A
 * test loads a document, asks about objects by their ids and compares the answer as text: the ids
 * in the order in which they were found, or else the joined messages. A change of the search order
 * therefore breaks these tests even when the same objects are found. Some tests change the
 * document or the options between two questions, so their expectations must stay in order.
 */
#include "orvane/structure/query.h"

#include "orvane/core/exception.h"
#include "orvane/structure/testing/structure_test.h"

namespace orvane_api {
namespace {

class QueryTest : public StructureTest {
 protected:
  using Query = Result (*)(Object*, Array<Object*>&, Configuration*);

  /// The ids of the objects found, or else the messages.
  std::string Ask(Query query, char const* id, Configuration* configuration = nullptr) {
    Array<Object*> found;
    // An empty id stands for the document itself, which `GetStructureRoots` takes in place of an
    // object.
    Result const result = query(*id ? Get(id) : document.get(), found, configuration);
    return result.Ok() ? Ids(found) : JoinMessages(result);
  }
  std::string GetContext(char const* id) {
    Object* context = nullptr;
    Result const result = GetContextStructure(Get(id), context);
    if (result.HasError()) return JoinMessages(result);
    return context ? ToUtf8(context->GetId().View()) : "null";
  }
};

// Revisions are found by their "masterRef": p gives r1 and r3, while r2 belongs to q. The Ship
// refers to r1 as well, but isn't listed among its views.
TEST_F(QueryTest, RevisionsAndTheirViewsAreFoundByTheirVeryClass) {
  Load(
      "<Product id='p'/><Product id='q'/><WorkArea id='w'/><ProductRevision id='r1' revision='A' "
      "masterRef='#p'/>"
      "<ProductRevision id='r2' revision='A' masterRef='#q'/><ProductRevision id='r3' revision='B' "
      "masterRef='#p'/>"
      "<WorkAreaRevision id='r4' revision='A' masterRef='#w'/>"
      "<ProductRevisionView id='v1' revisionRef='#r1'/><Ship id='s' revisionRef='#r1'/>"
      "<ProductRevisionView id='v2' revisionRef='#r1'/><ProductRevisionView id='v3'/>"
      "<ProductRevisionView id='v4' revisionRef='#r1'/><PlantRevisionView id='v5' revisionRef='#r4'/>");
  EXPECT_EQ(Ask(GetRevisions, "p"), "r1 r3");
  EXPECT_EQ(Ask(GetRevisions, "w"), "r4");
  EXPECT_EQ(Ask(GetRevisionViews, "r1"), "v1 v2");  // a view without a revision ends the search
  // v5 stands behind v3, too, but is found: a ProductRevisionView without a revision doesn't end
  // the search for a PlantRevisionView.
  EXPECT_EQ(Ask(GetRevisionViews, "r4"), "v5");
  EXPECT_EQ(Ask(GetRevisions, "r1"), "!19 structure");
  EXPECT_EQ(Ask(GetRevisionViews, "p"), "!19 structureRevision");
}

TEST_F(QueryTest, InstancesLeadFromPartsToTheirUsers) {
  Load(
      "<ProductDef><InstanceGraph><ProductInstance id='i1' partRef='#part'/><Instance id='i2' "
      "partRef='#part'/>"
      "<ProductInstance id='i3' instancedRef='#part'/><ProductInstance id='i4' partRef='#other'/>"
      "<ConnectionInstance id='i5' partRef='#wire'/>"
      "<ProductRevisionView id='top' instanceRefs='i1 i2'/><ProductRevisionView id='side' instanceRefs='i3 "
      "i5'/>"
      "<ProductRevisionView id='part'/><ProductRevisionView id='other'/>"
      "<PlantRevisionView id='plant' instanceRefs='i4 i5'/><ConnectionRevisionView id='wire'/>"
      "<DesignRevisionView id='design'/></InstanceGraph></ProductDef>");
  // Both "partRef" and "instancedRef" lead to the part. The two of the class ProductInstance come
  // before i2, an Instance, although i2 stands before i3 in the document.
  EXPECT_EQ(Ask(GetStructureInstances, "part"), "i1 i3 i2");
  EXPECT_EQ(Ask(GetStructureInstances, "design"), "!2 Unknown sub-class of structureRevisionView.");
  EXPECT_EQ(Ask(GetStructureParents, "part"), "top side");
  EXPECT_EQ(Ask(GetStructureParents, "other"), "");  // plants don't use products
  EXPECT_EQ(Ask(GetStructureParents, "wire"), "side plant");
  EXPECT_EQ(Ask(GetStructureParents, "i1"), "!19 structureRevisionView");
  // `GetStructureInstances` reports this class in its result, but this query throws. Without
  // `FAIL`, a call that returns normally would pass unnoticed.
  try {
    Ask(GetStructureParents, "design");
    FAIL();
  } catch (Exception const& exception) {
    EXPECT_EQ(exception.GetCode(), 2);
    EXPECT_EQ(exception.GetMessage(), "Could not construct a \"TCGetUsingStructures\" object.");
  }

  // plant lists i4, which places other, so other is no root here, although `GetStructureParents`
  // finds no user for it. With the class ProductRevisionView, plant no longer counts as a user and
  // other becomes a root.
  EXPECT_EQ(Ask(GetStructureRoots, ""), "top side plant design");
  options.Set("API/get_structure_roots/class_name", "ProductRevisionView");
  EXPECT_EQ(Ask(GetStructureRoots, "", &options), "top side other");
  options.Set("API/get_structure_roots/class_name", "productRevisionView");
  EXPECT_EQ(Ask(GetStructureRoots, "", &options), "!2 Unknown class name in options.");
  EXPECT_EQ(Ask(GetStructureRoots, "top"), "!19 document");
}

// The class of the view counts as well as that of the part: a wire makes wires, a
// ConnectionRevisionView, an assembly, but not wired, a ProductRevisionView. In a, the instance i4
// has no part and is passed over, so i1 decides.
TEST_F(QueryTest, OnlySomePartsMakeAnAssembly) {
  Load(
      "<ProductInstance id='i1' partRef='#product'/><ConnectionInstance id='i2' partRef='#wire'/>"
      "<WorkAreaInstance id='i3' partRef='#plant'/><ProductInstance id='i4'/><ProductRevisionView "
      "id='product'/>"
      "<ProductRevisionView id='a' instanceRefs='i4 i1'/><ProductRevisionView id='wired' instanceRefs='i2'/>"
      "<ConnectionRevisionView id='wire'/><ConnectionRevisionView id='wires' instanceRefs='i2'/>"
      "<PlantRevisionView id='plant'/><ProcessRevisionView id='process' instanceRefs='i3'/>"
      "<DesignRevisionView id='design' instanceRefs='i1'/><ProductRevisionView id='broken' "
      "instanceRefs='nowhere'/>");
  struct Case {
    char const* view;
    int isAssembly;
    char const* message = "";
  };
  for (auto const& [view, isAssembly, message] : {
           Case{"a", 1},
           Case{"wired", 0},
           Case{"wires", 1},
           Case{"process", 1},
           Case{"design", 0},
           Case{"product", 0, "2 Attribute: \"instanceRefs\" is not set."},
           Case{"broken", 0,
                "!2 Could not get Instance via the instanceRefs attribute of structureRevisionView."},
           Case{"i1", -1, "!19 structureRevisionView"},
       }) {
    // The -1 tells an answer that was never written from a 0: a wrong argument leaves the variable
    // alone, while the failure for broken sets it to 0.
    int answer = -1;
    EXPECT_EQ(JoinMessages(IsAssembly(Get(view), answer)), message) << view;
    EXPECT_EQ(answer, isAssembly) << view;
  }
}

// The group g is replaced by its members b and c. The reference to nowhere and the ProductInstance
// i are skipped without an error.
TEST_F(QueryTest, AnnotationsAreFoundInGroupsToo) {
  Load(
      "<ProductDef><InstanceGraph><Ann3DInstance id='a'/><Ann3DInstanceGroup id='g'><Ann3DInstance id='b'/>"
      "<Ann3DInstance id='c'/></Ann3DInstanceGroup><ProductInstance id='i'/>"
      "<ProductRevisionView id='v' gdeInstanceRefs='#a #g #nowhere #i'/><ProductRevisionView id='none'/>"
      "</InstanceGraph></ProductDef>");
  EXPECT_EQ(Ask(GetPMI, "v"), "a b c");
  EXPECT_EQ(Ask(GetPMI, "none"), "");
  EXPECT_EQ(Ask(GetPMI, "a"), "!19 structureRevisionView");
}

// --- Contexts ---

constexpr char kContexts[] =
    "<ProductDef><InstanceGraph><ProductInstance id='i' partRef='#part'/><ProductInstance id='j' "
    "partRef='#part'/>"
    "<ProductInstance id='root' partRef='#top'/><ProductInstance id='lost'/>"
    "<ProductRevisionView id='top' instanceRefs='i j'/><ProductRevisionView id='later' instanceRefs='j'/>"
    "<ProductRevisionView id='part'/></InstanceGraph>"
    "<ProductView id='view' rootRefs='o1 o2'><Occurrence id='o1' partRef='#top'/>"
    "<Occurrence id='o2' instanceRefs='#i' parentRef='#o1'/><Occurrence id='o3' instanceRefs='#root #i'/>"
    "<Occurrence id='o4' instancedRef='#i'/><Occurrence id='o5' instanceRefs='#top'/></ProductView>"
    "<ProductView id='mixed' rootRefs='o1 p1'><Occurrence id='p1' partRef='#part'/></ProductView>"
    "<ProductView id='empty'/><ProductView id='primary' primaryOccurrenceRef='o2' "
    "rootRefs='p1'/></ProductDef>";

TEST_F(QueryTest, TheContextIsTheRevisionViewAboveEverything) {
  Load(kContexts);
  struct Case {
    char const* object;
    char const* context;
  };
  // Both top and later list j, and the first counts. o1 leads to top by its part, o2 by its parent
  // o1. A primary occurrence goes before the roots: p1 would lead primary to part, but o2 gives
  // top. In mixed, o1 leads to top and p1 to part, so no common answer exists.
  for (auto const& [object, context] : {
           Case{"j", "top"},
           Case{"root", "top"},  // which no view lists
           Case{"o1", "top"},
           Case{"o2", "top"},
           Case{"o3", "top"},
           Case{"view", "top"},
           Case{"primary", "top"},
           Case{"empty", "null"},
           Case{"nowhere", "!19 object"},
           Case{"top", "!19 object"},
           Case{"lost",
                "2 Attribute: \"instancedRef\" is not set.|!2 Could not get StructureRevisionView via the "
                "instancedRef "
                "attribute of the Instance."},
           Case{"o4",
                "!2 Could not get StructureRevisionView via the instancedRef attribute of the Occurrence."},
           Case{"o5", "!19 object"},  // a view is no instance
           Case{"mixed",
                "!2 Occurrences referenced via the rootRefs attribute of the ConfigurationView have "
                "inconsistent context."},
       }) {
    EXPECT_EQ(GetContext(object), context) << object;
  }
  EXPECT_EQ(Ask(GetStructureViews, "top"),
            "!2 Occurrences referenced via the rootRefs attribute of the ConfigurationView have inconsistent "
            "context.");
  // Without mixed, the roots of each view agree. The view empty has no context and is left out
  // without failing the call.
  delete Get("mixed");
  EXPECT_EQ(Ask(GetStructureViews, "top"), "view primary");
  EXPECT_EQ(Ask(GetStructureViews, "part"), "");
}

// i stands before the entry nowhere in the list of a, so a is found. The search for j stops at
// that entry and reaches neither the j behind it nor the list of b; what remains is c, which j
// places.
TEST_F(QueryTest, AnEntryThatLeadsNowhereHidesTheListsBehindIt) {
  Load(
      "<ProductRevisionView id='a' instanceRefs='i nowhere j'/><ProductRevisionView id='b' instanceRefs='j'/>"
      "<ProductInstance id='i' partRef='#c'/><ProductInstance id='j' partRef='#c'/><ProductRevisionView "
      "id='c'/>"
      "<MechanismRevisionView id='m'/>");
  EXPECT_EQ(GetContext("i"), "a");
  EXPECT_EQ(GetContext("j"), "c");
  EXPECT_EQ(Ask(GetStructureViews, "m"),
            "!2 Occurrences of a MechanismRevisionView cannot exist under a ConfigurationView.");
  Array<Object*> views;
  // `Ask` would give only an empty text here, as it did for part in the test above, so the message
  // is read from the result itself.
  EXPECT_EQ(JoinMessages(GetStructureViews(Get("a"), views)), "526 No objects selected");
}

TEST_F(QueryTest, ContextsInARingOrFarAwayComeToAnEnd) {
  Load(
      "<ProductView id='v' rootRefs='v'><Occurrence id='a' instanceRefs='#i' parentRef='#b'/>"
      "<Occurrence id='b' instanceRefs='#i' parentRef='#a'/><Occurrence id='c' instanceRefs='#c "
      "#c'/></ProductView>"
      "<ProductInstance id='i'/>");
  for (char const* id : {"v", "a", "c"}) EXPECT_EQ(GetContext(id), "!2 The references form a loop.") << id;

  // A chain from o0 to o50000 mustn't be mistaken for a ring, and a nested call for each parent
  // could exhaust the stack. The instance i has no part and no view lists it, so top can only come
  // from o0 at the far end.
  std::string occurrences = "<Occurrence id='o0' partRef='#top'/>";
  constexpr int kLength = 50'000;
  for (int i = 1; i <= kLength; ++i) {
    occurrences += "<Occurrence id='o" + std::to_string(i) + "' instanceRefs='#i' parentRef='#o" +
                   std::to_string(i - 1) + "'/>";
  }
  Load("<ProductRevisionView id='top'/><ProductInstance id='i'/><ProductView id='v'>" + occurrences +
       "</ProductView>");
  EXPECT_EQ(GetContext(("o" + std::to_string(kLength)).c_str()), "top");
}

}  // namespace
}  // namespace orvane_api
