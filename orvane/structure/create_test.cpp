/*
 * Checks the calls that make products, structures, instances, arrangements and annotations by
 * comparing the printed document and the joined messages with exact texts. A test loads a small
 * XML text, picks objects out of it by id, runs the calls on them and compares what is left, so
 * one assertion also catches objects that should not be there. New objects get the ids id1, id2
 * and so on in the order in which they are made, and the expected texts depend on that order.
 * Calls within a test build on what earlier ones left in the document, so moving or dropping one
 * changes the ids and results after it. An empty joined message stands for a call that succeeded
 * without any warning.
 */
#include "orvane/structure/create.h"

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/structure/query.h"
#include "orvane/structure/testing/structure_test.h"

namespace orvane_api {
namespace {

// The outputs of the calls go into `made`, which each further call may overwrite. A test that
// needs an earlier object has to copy the pointer first.
class CreateTest : public StructureTest {
 protected:
  // Takes ids instead of objects, the part first and then the assembly, as in the call it wraps.
  // The new instance is left in `made`.
  std::string CreateInstance(char const* part, char const* assembly) {
    return JoinMessages(CreateStructureInstance(Get(part), Get(assembly), made));
  }

  Object* made = nullptr;
  // The address of the test itself is not null and can't be that of an object some call returns.
  // It may only be compared, never followed, as no `Object` lies there.
  Object* const before = reinterpret_cast<Object*>(this);  // the value of an output that a call doesn't touch
};

// --- Products and other structures ---

TEST_F(CreateTest, ProductsAndTheirRevisionsAreMadeOnce) {
  // Starts from an empty document, so the ids count the making: the first call uses id1 to id3 for
  // product, revision and view, the second only id4 for another view. Revision B then takes id5
  // with its view id6. "p1" differs from "P1" in case alone and gets a product of its own, id7,
  // with id8 and id9.
  Load("");
  for (auto const& [id, revision] : {std::pair{"P1", "A"}, {"P1", "A"}, {"P1", "B"}, {"p1", "A"}}) {
    EXPECT_EQ(JoinMessages(CreateProduct(document.get(), id, revision, made)), "");
    EXPECT_EQ(made->GetOwner(), document.get());
  }
  // The print groups the elements by class, so the ids and not the positions show in which order
  // they were made.
  EXPECT_EQ(PrintAll(),
            "<Product id=\"id1\" productId=\"P1\"/><Product id=\"id7\" productId=\"p1\"/>"
            "<ProductRevision id=\"id2\" masterRef=\"#id1\" revision=\"A\"/>"
            "<ProductRevision id=\"id5\" masterRef=\"#id1\" revision=\"B\"/>"
            "<ProductRevision id=\"id8\" masterRef=\"#id7\" revision=\"A\"/>"
            "<ProductRevisionView id=\"id3\" revisionRef=\"#id2\"/>"
            "<ProductRevisionView id=\"id4\" revisionRef=\"#id2\"/>"
            "<ProductRevisionView id=\"id6\" revisionRef=\"#id5\"/>"
            "<ProductRevisionView id=\"id9\" revisionRef=\"#id8\"/>");
}

// Each step changes the document behind the back of the calls, by renaming, detaching, attaching
// or resolving something, and then asks for an id again. Whatever a lookup remembers from an
// earlier call must not outlive such a change.
TEST_F(CreateTest, ProductsAreFoundWhateverHappenedToThemSinceTheLastCall) {
  Load("<Product id='p' productId='P'/><Product id='q' productId='Q'/>");
  // Returns the product that the call found or made, reached from the new view by its revision and
  // that revision's master. The view itself stays in `made`, which is how the test gets hold of it
  // further down.
  auto const make = [&](Object* owner, char const* productId) {
    EXPECT_EQ(JoinMessages(CreateProduct(owner, productId, "A", made)), "");
    Reference reference;
    made->GetAttributeValue("revisionRef", reference);
    reference.GetHandle()->GetAttributeValue("masterRef", reference);
    return reference.GetHandle().GetObject();
  };
  Object* const product = Get("p");
  Object* const other = Get("q");
  Object* const root = document.get();
  EXPECT_EQ(make(root, "P"), product);

  // The product must be found under its new id and no longer under the old one, so asking for "P"
  // makes a second product.
  product->SetAttributeValue("productId", String("renamed"));
  EXPECT_EQ(make(root, "renamed"), product);
  Object* const newProduct = make(root, "P");
  Object* const view = made;
  EXPECT_NE(newProduct, product);

  // A detached product doesn't count, so this makes a substitute with the same id. The next line
  // finds the substitute and deletes it; otherwise two products would be called "renamed" once the
  // first one is attached again.
  product->SetOwner(nullptr);
  EXPECT_NE(make(root, "renamed"), product);
  delete make(root, "renamed");
  product->SetOwner(root);
  EXPECT_EQ(make(root, "renamed"), product);

  // Now two products have this id. `product` was detached and attached again, which put it behind
  // `other`, so `other` is the one to be found.
  other->SetAttributeValue("productId", String("renamed"));
  EXPECT_EQ(make(root, "renamed"), other);  // of two the first counts

  // A reference may be resolved between two calls.
  Object* revision = nullptr;
  root->AddElement("ProductRevision", "", revision);
  revision->SetAttributeValue("revision", String("B"));
  // The reference is set as text, so it names its target by id only. `GetRevisions` then follows
  // it before `CreateProduct` has to recognise the same revision as B of `other`, instead of
  // making another.
  revision->SetAttributeValue("masterRef", String("#q"));
  Array<Object*> revisions;
  EXPECT_EQ(JoinMessages(GetRevisions(other, revisions)), "");
  EXPECT_EQ(JoinMessages(CreateProduct(root, "renamed", "B", made)), "");
  Reference ofView;
  made->GetAttributeValue("revisionRef", ofView);
  EXPECT_EQ(ofView.GetHandle().GetObject(), revision);

  // Products of documents that this one refers to are found, too.
  std::unique_ptr<Object> const first = std::move(document);
  // The reference to the first document comes about in two ways: the instance is pointed at a view
  // there, or the part that it already references is moved there. In the second case no attribute
  // of the instance is touched, so watching for changed attributes alone would miss it.
  for (bool isMoved : {false, true}) {
    Load("<ProductInstance id='i' partRef='#v'/><ProductRevisionView id='v'/>");
    // Without a reference to the first document its products must not be found, so this makes a
    // "renamed" in the new document. That is why the search after the change asks for "P", which
    // only the first document has.
    EXPECT_NE(make(document.get(), "renamed"), other);
    if (isMoved) {
      Object* const part = Get("v");
      part->SetOwner(nullptr);
      part->SetOwner(root);
    } else {
      Get("i")->SetAttributeValue("partRef", Reference(Handle(view)));
    }
    EXPECT_EQ(make(document.get(), "P"), newProduct);
  }
}

// Pins down what happens when the master of a revision can't be resolved: the search for revision
// A ends at r1 and never gets to r2, although r2 belongs to the product. So a third revision is
// made. Code that skips r1 and goes on would give only two and change this result.
TEST_F(CreateTest, ARevisionWithoutAProductHidesThoseBehindIt) {
  Load(
      "<Product id='p'/><ProductRevision id='r1' revision='A' masterRef='#nowhere'/>"
      "<ProductRevision id='r2' revision='A' masterRef='#p'/>");
  EXPECT_EQ(JoinMessages(CreateProduct(Get("p"), "A", made)), "");
  EXPECT_EQ(PrintClasses(document.get()),
            "Product ProductRevision ProductRevision ProductRevision ProductRevisionView");
}

TEST_F(CreateTest, ViewsLieInTheFirstInstanceGraphOnRequest) {
  options.Set("API/create_product/use_instance_graph", "True");
  // Only the first `ProductDef` counts. d1 has no instance graph and gets a new one, id1, although
  // d2 already has g2. The second call reuses id1, and both views are added to its roots.
  Load(
      "<ProductDef id='d1'/><ProductDef id='d2'><InstanceGraph id='g2'/></ProductDef>"
      "<Product id='p'/><ProductRevision id='r' revision='A' masterRef='#p'/>");
  EXPECT_EQ(JoinMessages(CreateProduct(Get("r"), made, &options)), "");
  EXPECT_EQ(JoinMessages(CreateProduct(Get("p"), "A", made, &options)), "");
  EXPECT_EQ(Print(Get("d1")),
            "<ProductDef id=\"d1\"><InstanceGraph id=\"id1\" rootRefs=\"id2 id3\">"
            "<ProductRevisionView id=\"id2\" revisionRef=\"#r\"/>"
            "<ProductRevisionView id=\"id3\" revisionRef=\"#r\"/></InstanceGraph></ProductDef>");

  // The option is on for "True" here and for "true" in other tests. An empty value, "1", "yes" and
  // even "true" with a space behind it leave it off, and the view then lies in the document.
  for (char const* off : {"", "1", "true ", "yes"}) {
    options.Set("API/create_product/use_instance_graph", off);
    EXPECT_EQ(JoinMessages(CreateProduct(Get("r"), made, &options)), "");
    EXPECT_EQ(made->GetOwner(), document.get()) << off;
  }
}

TEST_F(CreateTest, StructuresOfEveryKindHaveTheirOwnClasses) {
  // `classes` lists what the document holds after the call, even after a failed one. Mechanism and
  // Design keep their new structure and revision, since the call fails only when the view is to be
  // placed. For FlowConnection and Requirement nothing is left, so missing classes must be noticed
  // before anything is made.
  struct Case {
    char const* kind;
    char const* classes;
    char const* message = "";
  };
  options.Set("API/create_structure/use_instance_graph", "true");
  for (auto const& [kind, classes, message] : {
           Case{"Product", "ProductDef InstanceGraph ProductRevisionView Product ProductRevision"},
           Case{"Plant", "PlantDef InstanceGraph PlantRevisionView WorkArea WorkAreaRevision"},
           Case{"WorkArea", "PlantDef InstanceGraph PlantRevisionView WorkArea WorkAreaRevision"},
           Case{"Process", "ProcessDef InstanceGraph ProcessRevisionView Process ProcessRevision"},
           Case{"Connection",
                "ProductDef InstanceGraph ConnectionRevisionView Connection ConnectionRevision"},
           Case{"Drawing", "ProductDef InstanceGraph DrawingRevisionView Drawing DrawingRevision"},
           Case{"Mechanism", "Mechanism MechanismRevision",
                "!2 Cannot put MechanismRevisionViews under an InstanceGraph."},
           Case{"Design", "Design DesignRevision",
                "!2 Cannot put DesignRevisionViews under an InstanceGraph."},
           Case{"FlowConnection", "", "!2 Could not find \"FlowConnection\" ClassDescriptor."},
           Case{"Requirement", "", "!2 Could not find \"RequirementRevisionView\" ClassDescriptor."},
       }) {
    Load("");
    // Each case loads a new document. Without this reset, a call that leaves its output alone
    // would seem to have returned the object of the case before.
    made = nullptr;
    EXPECT_EQ(JoinMessages(CreateStructure(document.get(), kind, "S", "A", made, &options)), message);
    EXPECT_EQ(PrintClasses(document.get()), classes);
    EXPECT_EQ(made != nullptr, *message == '\0') << kind;
  }
}

TEST_F(CreateTest, StructuresAreFoundByTheirIds) {
  // The drawing comes first and has the same id, so the id alone must not decide: the class has to
  // fit, too. "Plant" stands for the class `WorkArea`, so w is found. The three overloads start
  // from the id, the structure and the revision, and each must end at r with one new view.
  Load(
      "<Drawing id='other' catalogueId='S'/><WorkArea id='w' catalogueId='S'/>"
      "<WorkAreaRevision id='r' revision='A' masterRef='#w'/>");
  EXPECT_EQ(JoinMessages(CreateStructure(document.get(), "Plant", "S", "A", made)), "");
  EXPECT_EQ(Print(made), "<PlantRevisionView id=\"id1\" revisionRef=\"#r\"/>");
  EXPECT_EQ(JoinMessages(CreateStructure(Get("w"), "A", made)), "");
  EXPECT_EQ(Print(made), "<PlantRevisionView id=\"id2\" revisionRef=\"#r\"/>");
  EXPECT_EQ(JoinMessages(CreateStructure(Get("r"), made)), "");
  EXPECT_EQ(Print(made), "<PlantRevisionView id=\"id3\" revisionRef=\"#r\"/>");
}

TEST_F(CreateTest, WrongArgumentsAreNamedAndChangeNothing) {
  Load("<Product id='p'/><ProductRevision id='r' revision='A'/><Drawing id='d'/>");
  std::string const elements = PrintAll();
  Object* const root = document.get();
  // The calls below share this one output, and the check at the end shows that none of them wrote
  // to it, not even with null.
  made = before;
  // All wrong arguments are reported in one go rather than only the first, so a caller can correct
  // them together. The order of the names is part of the expected text.
  EXPECT_EQ(JoinMessages(CreateProduct(nullptr, "", "", made)), "!19 document|!19 productId|!19 revision");
  EXPECT_EQ(JoinMessages(CreateProduct(Get("d"), "", made)), "!19 revision|!19 product");
  EXPECT_EQ(JoinMessages(CreateProduct(Get("d"), made)), "!19 productRevision");
  // The argument has the right class here, so the code is not 19. The revision lacks a master,
  // which gives a warning from reading the attribute and then the error that ends the call. Even
  // so, output and document stay as they were.
  EXPECT_EQ(JoinMessages(CreateProduct(Get("r"), made)),
            "2 Attribute: \"masterRef\" is not set.|!2 Could not get the Product.");
  EXPECT_EQ(JoinMessages(CreateStructure(root, "", "", "", made)),
            "!19 subClass|!19 structureId|!19 revision");
  EXPECT_EQ(JoinMessages(CreateStructure(Get("r"), "A", made)), "!19 structure");
  EXPECT_EQ(JoinMessages(CreateStructure(Get("p"), made)), "!19 structureRevision");
  EXPECT_EQ(JoinMessages(CreateStructure(Get("r"), made)),
            "2 Attribute: \"masterRef\" is not set.|!2 Could not get the Structure.");
  EXPECT_EQ(made, before);
  EXPECT_EQ(PrintAll(), elements);
}

// --- Instances ---

TEST_F(CreateTest, AnInstanceLiesBesideItsPartWhichIsNoRootAnyMore) {
  // The part is listed twice among the roots, and a call takes out one entry: "top part part"
  // becomes "top part". The second part lies directly in the document, so its instance id2 lands
  // there and not in the graph, while the assembly lists both instances in the order of the calls.
  Load(
      "<ProductDef id='d'><InstanceGraph id='g' rootRefs='top part part'><ProductRevisionView id='top'/>"
      "<ProductRevisionView id='part'/></InstanceGraph></ProductDef><ProductRevisionView id='outside'/>");
  EXPECT_EQ(CreateInstance("part", "top"), "");
  EXPECT_EQ(CreateInstance("outside", "top"), "");
  EXPECT_EQ(PrintAll(),
            "<ProductDef id=\"d\"><InstanceGraph id=\"g\" rootRefs=\"top part\">"
            "<ProductInstance id=\"id1\" partRef=\"#part\"/>"
            "<ProductRevisionView id=\"top\" instanceRefs=\"id1 id2\"/>"
            "<ProductRevisionView id=\"part\"/></InstanceGraph></ProductDef>"
            "<ProductRevisionView id=\"outside\"/><ProductInstance id=\"id2\" partRef=\"#outside\"/>");
}

TEST_F(CreateTest, OnlySomeKindsFitIntoOneAnother) {
  constexpr char kIncompatible[] = "!2 structureRevisionView and assyStructureRevisionView are incompatible.";
  Load(
      "<ProductRevisionView id='product'/><PlantRevisionView id='plant'/><ProcessRevisionView id='process'/>"
      "<DrawingRevisionView id='drawing'/><ConnectionRevisionView id='connection'/>"
      "<MechanismRevisionView id='mechanism'/><StructureRevisionView id='structure'/><Ship id='ship'/>"
      "<Product id='other'/>");
  // `instance` is the class of the object to be made, and stays empty where the call must fail. It
  // follows the part and not the assembly: a plant in a process gives a `WorkAreaInstance`, a
  // connection in a plant a `ConnectionInstance`.
  struct Case {
    char const* part;
    char const* assembly;
    char const* message;
    char const* instance = "";
  };
  for (auto const& [part, assembly, message, instance] : {
           Case{"plant", "process", "", "WorkAreaInstance"},
           Case{"drawing", "drawing", "", "Instance"},
           Case{"connection", "plant", "", "ConnectionInstance"},
           Case{"mechanism", "mechanism", "", "MechanismInstance"},
           Case{"product", "plant", kIncompatible},
           Case{"plant", "product", kIncompatible},
           Case{"structure", "structure", kIncompatible},
           Case{"ship", "product", "!19 structureRevisionView"},
           Case{"product", "ship", "!19 assyStructureRevisionView"},
           Case{"other", "nowhere", "!19 structureRevisionView|!19 assyStructureRevisionView"},
       }) {
    // After wrong arguments the output is left as it was, so it has to be null beforehand for the
    // class name to come out empty.
    made = nullptr;
    EXPECT_EQ(CreateInstance(part, assembly), message) << part << " in " << assembly;
    EXPECT_EQ(made ? ToUtf8(made->GetClassName().View()) : "", instance);
  }
}

TEST_F(CreateTest, AnInstanceThatIsRefusedLeavesNoTrace) {
  // Two places where an instance can't stay: below lies directly in a `ProductDef`, which doesn't
  // accept instances as children, and part lies in another document than the assembly that is to
  // list it.
  Load(
      "<ProductDef id='d'><ProductRevisionView id='below'/><InstanceGraph id='g' rootRefs='part'>"
      "<ProductRevisionView id='part'/></InstanceGraph></ProductDef><ProductRevisionView id='top'/>");
  // Keeps the first document alive, since the next `Load` fills `document` anew. Both documents
  // have a view called top, so the ids must be resolved in the right one.
  std::unique_ptr<Object> const first = std::move(document);
  Object* const farPart = first->ResolveId("part");
  Load("<ProductRevisionView id='top'/>");
  std::string const elements = Print(first.get());

  // Set to a value other than null before each of these two calls, so that the checks prove that
  // the failed call itself wrote null.
  made = before;
  EXPECT_EQ(JoinMessages(CreateStructureInstance(first->ResolveId("below"), first->ResolveId("top"), made)),
            "!2 Cannot add child of type: ProductInstance to parent of type: ProductDef.");
  EXPECT_EQ(made, nullptr);
  made = before;
  // The instance gets the owner of its part, so it is id1 in the first document when the assembly
  // of the second one refuses to list it. It must then be taken away again, and part must still be
  // a root of g, as the print of the first document shows.
  EXPECT_EQ(JoinMessages(CreateStructureInstance(farPart, Get("top"), made)),
            "!2 Unable to set attribute: \"instanceRefs\". The reference \"id1\" must be in the same root as "
            "object.");
  EXPECT_EQ(made, nullptr);
  std::unique_ptr<Object> const loose(ClassDescriptor::FindByName("ProductRevisionView")->MakeObject());
  EXPECT_EQ(JoinMessages(CreateStructureInstance(loose.get(), Get("top"), made)),
            "!2 Could not get the owner of structureRevisionView.");
  EXPECT_EQ(Print(first.get()), elements);
  EXPECT_EQ(PrintAll(), "<ProductRevisionView id=\"top\"/>");
  // Neither document counts as changed, so that no save writes them again.
  EXPECT_FALSE(ObjectAccessGuard(first.get())->IsUnsaved());
  // Equal prints don't prove this: a change that was made and then undone leaves the same text but
  // could still mark the document.
  EXPECT_FALSE(ObjectAccessGuard(document.get())->IsUnsaved());

  // An assembly that still has to be attached can list it.
  EXPECT_EQ(JoinMessages(CreateStructureInstance(farPart, loose.get(), made)), "");
}

// --- Arrangements ---

TEST_F(CreateTest, AnArrangementSaysWhichOneItsSubAssembliesHave) {
  // The instance sits in the graph beside both views, and i places sub in top. The arrangements of
  // sub can therefore be chosen for i within an arrangement of top.
  Load(
      "<ProductDef id='d'><InstanceGraph id='g'><ProductInstance id='i' partRef='#sub'/>"
      "<ProductRevisionView id='top' instanceRefs='i'/><ProductRevisionView id='sub'/></InstanceGraph>"
      "</ProductDef>");
  Object *open = nullptr, *shut = nullptr, *ofTop = nullptr;
  EXPECT_EQ(JoinMessages(CreateArrangement("open", Get("sub"), open)), "");
  EXPECT_EQ(JoinMessages(CreateArrangement("shut", Get("sub"), shut)), "");
  EXPECT_EQ(JoinMessages(CreateArrangement("of top", Get("top"), ofTop)), "");
  EXPECT_EQ(JoinMessages(SetInstanceArrangement(ofTop, Get("i"), open, made)), "");
  Object* const first = made;
  // The second choice replaces the first in the same occurrence. Each arrangement takes two ids,
  // its occurrence before its view, so open is id2, shut id4 and the one of top id6. The print at
  // the end thus shows "#id4" at id7, and no second occurrence for i.
  EXPECT_EQ(JoinMessages(SetInstanceArrangement(ofTop, Get("i"), shut, made)), "");
  EXPECT_EQ(made, first);
  EXPECT_EQ(ofTop->GetOwner(), Get("d"));
  EXPECT_EQ(
      Print(ofTop),
      "<ProductView id=\"id6\" name=\"of top\" usage=\"arrangement\" definition=\"overlay\" rootRefs=\"id5\">"
      "<Occurrence id=\"id5\" partRef=\"#top\" occurrenceRefs=\"id7\"/>"
      "<Occurrence id=\"id7\" instanceRefs=\"#i\" productViewRef=\"#id4\"/></ProductView>");
}

TEST_F(CreateTest, ArrangementsThatDontFitAreRefused) {
  // Instance i names its part by "instancedRef" instead of "partRef", and the first case shows
  // that this works as well. The other elements each lack one thing: empty is listed by top but
  // has no part, alone has no view that lists it, two names its root twice, and the root of other
  // has a part that is no revision view.
  Load(
      "<ProductRevisionView id='top' instanceRefs='i empty'/><ProductInstance id='i' instancedRef='#sub'/>"
      "<ProductRevisionView id='sub'/><ProductInstance id='empty'/><ProductInstance id='alone'/>"
      "<ProductView id='a' usage='arrangement' definition='overlay' rootRefs='a1'><Occurrence id='a1' "
      "partRef='#top'/>"
      "</ProductView><ProductView id='b' usage='arrangement' definition='overlay' rootRefs='b1 b2'>"
      "<Occurrence id='b1' partRef='#sub'/><Occurrence id='b2'/></ProductView>"
      "<ProductView id='two' usage='arrangement' definition='overlay' rootRefs='t1 t1'>"
      "<Occurrence id='t1' partRef='#top'/></ProductView>"
      "<ProductView id='other' usage='arrangement' definition='overlay' rootRefs='o1'>"
      "<Occurrence id='o1' partRef='#d'/></ProductView>"
      "<ProductView id='none' usage='arrangement' definition='overlay'/><ProductView id='plain'/>"
      "<StructureDef id='d'/>");
  struct Case {
    char const* assembly;
    char const* instance;
    char const* subAssembly;
    char const* message;
  };
  // The first case succeeds and leaves an occurrence in a, which the later ones must cope with.
  // The view plain isn't marked as an arrangement: as the assembly's it is refused as a wrong
  // argument, but as the one of the sub-assembly it gets further and fails for want of roots. In
  // the case of a with itself, i places sub while a arranges top.
  for (auto const& [assembly, instance, subAssembly, message] : {
           Case{"a", "i", "b", ""},
           Case{"top", "a", "nowhere", "!19 assyArrangement|!19 instance|!19 subAssyArrangement"},
           Case{"plain", "i", "b", "!19 assyArrangement"},
           Case{"a", "i", "plain",
                "2 Attribute: \"rootRefs\" is not set.|!2 rootRefs attribute of arrangement is not set."},
           Case{"none", "i", "b",
                "2 Attribute: \"rootRefs\" is not set.|!2 rootRefs attribute of arrangement is not set."},
           Case{"b", "i", "b",
                "2 Attribute: \"instanceRefs\" is not set.|!2 instanceRefs attribute of Occurrence is not "
                "set."},
           Case{"a", "alone", "b", "!2 instance is not instanced in assyArrangement."},
           Case{"a", "empty", "b",
                "2 Attribute: \"instancedRef\" is not set.|!2 Could not get ProductRevisionView referenced "
                "by partRef or "
                "instanceRef attribute of Instance."},
           Case{"a", "i", "a", "!2 instance is not an Instance of subAssyArrangement."},
           Case{"other", "i", "b", "!525 \"instanceRefs\" is not an allowed attribute of: \"StructureDef\"."},
           Case{"two", "i", "b", "!2 rootRefs attribute of assyArrangement is set incorrectly."},
       }) {
    EXPECT_EQ(JoinMessages(SetInstanceArrangement(Get(assembly), Get(instance), Get(subAssembly), made)),
              message);
  }

  EXPECT_EQ(JoinMessages(CreateArrangement("", Get("a"), made)), "!19 name|!19 productRevisionView");
  std::unique_ptr<Object> const loose(ClassDescriptor::FindByName("ProductRevisionView")->MakeObject());
  // The product view is made before the missing owner is noticed, so the output is an object that
  // no document will delete.
  EXPECT_EQ(JoinMessages(CreateArrangement("x", loose.get(), made)),
            "!2 Could not get the owner of productRevisionView.");
  delete made;  // the caller owns an object that couldn't be attached
}

// Repeats the work on instances and arrangements with lists of about a hundred entries, and
// changes these lists by other means between the calls. Anything kept to find entries faster must
// notice such changes.
TEST_F(CreateTest, WhatOthersDoWithLongListsCounts) {
  constexpr int kCount = 100;
  std::string parts, instances, partIds, instanceIds;
  for (int i = 0; i < kCount; ++i) {
    // Each id is added with a space before it, so the parts can follow "top" directly in the list
    // of roots. All instances place the same sub, so a single arrangement of it fits every one of
    // them.
    std::string const number = std::to_string(i);
    parts += "<ProductRevisionView id='p" + number + "'/>";
    partIds += " p" + number;
    instances += "<ProductInstance id='i" + number + "' partRef='#sub'/>";
    instanceIds += " i" + number;
  }
  Load("<ProductDef><InstanceGraph id='g' rootRefs='top" + partIds + "'>" + instances +
       "<ProductRevisionView id='top' instanceRefs='" + instanceIds + "'/><ProductRevisionView id='sub'/>" +
       parts + "</InstanceGraph></ProductDef>");

  Object* const graph = Get("g");
  // Looks for the id with a space on both sides, in a list that is padded the same way. Otherwise
  // "p5" would be found within "p50", and the first and last entries would need cases of their
  // own.
  auto const hasRoot = [&](char const* id) {
    String roots;
    graph->GetAttributeValue("rootRefs", roots);
    return (" " + ToUtf8(roots.View()) + " ").find(" " + std::string(id) + " ") != std::string::npos;
  };
  EXPECT_EQ(CreateInstance("p50", "top"), "");
  EXPECT_FALSE(hasRoot("p50"));
  // Puts the part back among the roots, at another place than before. The next call has to find
  // and remove it there, and must leave its old neighbours p49 and p51 alone.
  EXPECT_EQ(JoinMessages(graph->AddAttributeValue("rootRefs", Reference(Handle(Get("p50"))))), "");
  EXPECT_EQ(CreateInstance("p50", "top"), "");
  EXPECT_FALSE(hasRoot("p50"));
  EXPECT_TRUE(hasRoot("p49") && hasRoot("p51"));

  Object *whole = nullptr, *part = nullptr;
  EXPECT_EQ(JoinMessages(CreateArrangement("whole", Get("top"), whole)), "");
  EXPECT_EQ(JoinMessages(CreateArrangement("part", Get("sub"), part)), "");
  auto const arrange = [&](std::string const& instance) {
    EXPECT_EQ(JoinMessages(SetInstanceArrangement(whole, Get(instance.c_str()), part, made)), "");
    return made;
  };
  std::vector<Object*> occurrences;
  // Stops one short of the end: i0 to i98 get occurrences, and i99 is kept without one for the
  // step below.
  for (int i = 0; i < kCount - 1; ++i) occurrences.push_back(arrange("i" + std::to_string(i)));
  EXPECT_EQ(arrange("i80"), occurrences[80]);
  // Turns the occurrence of i80 into one for i99 without the call knowing. From then on i99 must
  // lead to this occurrence, and i80 needs a new one.
  occurrences[80]->SetAttributeValue("instanceRefs", Reference(Handle(Get("i99"))));
  EXPECT_EQ(arrange("i99"), occurrences[80]);
  EXPECT_NE(arrange("i80"), occurrences[80]);
  // The entries behind the deleted one move up, yet i71 must still get its own occurrence.
  delete occurrences[70];
  EXPECT_EQ(arrange("i71"), occurrences[71]);
  // Compares the owner and not the pointer with the old one: a new occurrence may get the very
  // address that the deleted one had.
  EXPECT_EQ(arrange("i70")->GetOwner(), whole);
}

// --- Annotations ---

TEST_F(CreateTest, AnAnnotationComesWithItsDisplayAndItsInstance) {
  Load("<ProductDef id='d'><InstanceGraph id='g'><ProductRevisionView id='v'/></InstanceGraph></ProductDef>");
  // The annotation id1 and its display id2 go into the document, while the instance id3 lies in
  // the graph beside the view that lists it.
  EXPECT_EQ(JoinMessages(CreatePMI("Note", Get("v"), made)), "");
  EXPECT_EQ(PrintAll(),
            "<ProductDef id=\"d\"><InstanceGraph id=\"g\"><Ann3DInstance id=\"id3\" instancedRef=\"#id1\" "
            "displayRef=\"#id2\"/><ProductRevisionView id=\"v\" "
            "gdeInstanceRefs=\"#id3\"/></InstanceGraph></ProductDef>"
            "<Note id=\"id1\"/><NoteDisplay id=\"id2\"/>");

  options.Set("API/create_pmi/use_ann3d_instance_group", "true");
  // With the option, the call makes id4 and id5 for annotation and display, then the group id6
  // with the instance id7. The view gets "#id6" added and not "#id7".
  EXPECT_EQ(JoinMessages(CreatePMI("Balloon", Get("v"), made, &options)), "");
  Object* note = Get("id1");
  Object* display = nullptr;
  // The owner is the group from the call before. The option is still on, but the instance id9
  // joins that group and no second one is made, so the list of the view doesn't grow. The note is
  // reused, and only its missing display is made, as id8.
  EXPECT_EQ(JoinMessages(CreatePMI(note, display, made->GetOwner(), made, &options)), "");
  EXPECT_EQ(Print(display), "<NoteDisplay id=\"id8\"/>");
  EXPECT_EQ(
      Print(made->GetOwner()),
      "<Ann3DInstanceGroup id=\"id6\"><Ann3DInstance id=\"id7\" instancedRef=\"#id4\" displayRef=\"#id5\"/>"
      "<Ann3DInstance id=\"id9\" instancedRef=\"#id1\" displayRef=\"#id8\"/></Ann3DInstanceGroup>");
  EXPECT_EQ(Print(Get("v")), "<ProductRevisionView id=\"v\" gdeInstanceRefs=\"#id3 #id6\"/>");
}

TEST_F(CreateTest, AnnotationsThatDontFitAreRefused) {
  Load(
      "<Note id='note'/><BalloonDisplay id='balloon'/><Ann3DRegion id='region'/><ProductRevisionView id='v'/>"
      "<ProductDef id='d'><ProductRevisionView id='below'/></ProductDef>");
  // Besides the empty name these are a name in the wrong case and classes that are no annotation
  // to be made this way. The owner is a `ProductDef`, neither a view nor a group, so each call has
  // to name both arguments.
  for (char const* subClass : {"", "note", "Ann3DRegion", "Ann3DTable", "NoteDisplay"}) {
    EXPECT_EQ(JoinMessages(CreatePMI(subClass, Get("d"), made)), "!19 subClass|!19 owner") << subClass;
  }
  struct Case {
    char const* annotation;
    char const* display;
    char const* message;
  };
  // When both objects are acceptable by themselves but don't belong together, both are named. When
  // just one is of a wrong class, only that one is.
  for (auto const& [annotation, display, message] : {
           Case{"note", "balloon", "!19 ann3D|!19 ann3DDisplay"},
           Case{"", "", "!19 ann3D|!19 ann3DDisplay"},
           Case{"region", "", "!19 ann3D|!19 ann3DDisplay"},
           Case{"region", "balloon", "!19 ann3D"},
           Case{"note", "region", "!19 ann3DDisplay"},
       }) {
    // The call takes both by reference, as it may fill them in, so they have to be variables and
    // can't be passed straight from `Get`.
    Object *ann3D = Get(annotation), *ann3DDisplay = Get(display);
    EXPECT_EQ(JoinMessages(CreatePMI(ann3D, ann3DDisplay, Get("v"), made)), message) << annotation << display;
  }
  // The view is a valid owner by its class, but it lies directly in a `ProductDef`, so there is no
  // graph for the instance. The failure comes after the instance is made but before the view lists
  // it, which leaves the instance to the test to delete.
  EXPECT_EQ(JoinMessages(CreatePMI("Note", Get("below"), made)),
            "!2 The owner of owner is not an InstanceGraph.");
  EXPECT_EQ(Print(Get("below")), "<ProductRevisionView id=\"below\"/>");
  delete made;
}

}  // namespace
}  // namespace orvane_api
