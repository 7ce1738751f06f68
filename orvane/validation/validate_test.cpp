/*
 * Loads small documents from text, runs the validation on them and compares the findings as plain
 * lines. A table holds a document and the expected lines for single rules, and one parameterized
 * test goes through it with the other rules excluded. Further tests cover the call itself: the
 * order and exclusion of rules, missing options, objects that it refuses, objects with errors of
 * their own, and references into other files. The last test builds rings of groups to find the
 * length up to which loops are reported. Expected texts depend on the order of the findings, so a
 * change in the order of rules or elements shows up here too.
 */
#include "orvane/validation/validate.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "orvane/documents/testing/document_test.h"
#include "orvane/validation/internal/rules.h"

namespace orvane60 {
namespace {

using orvane_api::Object;
using orvane_api::ToUtf8;
using orvane_api::WrapElements;

/// The findings of a document, a line each, without the words that they all share.
std::string Describe(orvane_api::Result const& result) {
  // Lines come in the order of the result, which lets the tests check order as well as content. A
  // result without findings gives an empty string.
  std::string findings;
  for (int i = 0; i < result.NumberOfErrors(); ++i) {
    std::string text = ToUtf8(result.GetError(i)->GetMessage().View());
    // The shared words are 19 characters long, the last blank included. "Error: failed Rule
    // Document_2 on ..." becomes "Document_2 on ...". Warnings keep their start, as
    // StructureUsage_1 on b shows in the table, and so do messages from `Object::Validate`, which
    // don't begin this way. That keeps the three kinds apart in the expected texts.
    if (text.starts_with("Error: failed Rule ")) text.erase(0, 19);
    // The line break ends each finding instead of standing between two, so the number of breaks is
    // the number of findings. The test of loops counts them.
    findings += text + "\n";
  }
  return findings;
}

// Brings together the loading of a text and its validation with the fixture's `options`. A test
// sets options before it calls `Validate`, because the rules are chosen anew from them in each
// call.
class ValidateTest : public orvane_api::DocumentTest {
 protected:
  std::string Validate(std::string const& content) {
    // The name has to be qualified, since the method of the same name hides the function. What
    // comes back is the result of the validation; messages from the load aren't part of the
    // string.
    return Describe(orvane60::Validate(Load(WrapElements(content)), &options));
  }
  /// Excludes all rules but this one.
  void Choose(std::string const& rule) {
    // Works through the option for exclusion, as there is none for choosing a rule. With the rules
    // A, B and C, choosing B sets "A C ". The blank at the end does no harm, because the words are
    // compared one by one with the names of rules.
    std::string others;
    for (validation::Rule const& each : validation::GetRules()) {
      // The name must be spelled as in `GetRules`. One that matches no rule puts every rule on the
      // list, and then no rule runs at all. Messages of the objects' own checks still appear,
      // since the option has no effect on them.
      if (ToUtf8(each.name) != rule) others += ToUtf8(each.name) + " ";
    }
    options.Set("validation/rule/exclude", others.c_str());
  }
};

// --- Every rule, with elements that pass and elements that fail ---

struct Case {
  // The name of the one rule that runs, as `Choose` takes it. Several rows may name the same rule:
  // Document_2 has a row with one header, which passes, and another with two, which fails.
  char const* rule;
  // The elements without the root element, which `WrapElements` adds. Most rows have elements that
  // pass beside those that fail, so that a rule that reports too much is noticed as well as one
  // that reports too little.
  char const* content;
  // The complete output of `Describe`, not a part of it, and empty if nothing is to be found. One
  // element can have several lines: the product view v has no roots, and it also has an occurrence
  // that isn't listed as one. Messages that don't come from the rule belong here too, such as
  // those about deprecated fields, ahead of the rule's lines for the same element.
  char const* findings;
};

// Takes the helpers from `ValidateTest` and a row of the table as the parameter. The fixture is
// made anew for each row, so the options of one row don't reach the next.
class RuleTest : public ValidateTest, public ::testing::WithParamInterface<Case> {};

TEST_P(RuleTest, FindsWhatFails) {
  // Must come before `Validate`, which reads the exclusions when it is called.
  Choose(GetParam().rule);
  std::string expected = GetParam().findings;
  std::string const findings = Validate(GetParam().content);
  // The messages are printed only if the comparison fails. They help when the findings differ
  // because the text of the row wasn't loaded as intended.
  EXPECT_EQ(findings, expected) << messages;
}

/// The path p2 continues p1, and p4 continues p3, but they belong to another structure and another view than
/// those to which p1 and p3 lead.
constexpr char kPaths[] =
    R"(<Product id="s1"/><Product id="s2"/><View id="w1"/><View id="w2"/><StructureView id="x" masterRef="#s2" viewRef="#w2"/>
       <InstancePathRoot id="root" structureViewRef="#x"/>
       <ProductRevision id="r1" masterRef="#s1"/><ProductRevision id="r2" masterRef="#s2"/>
       <InstanceThread id="t0"/><InstanceThread id="t1"/><InstanceThread id="t2"/><InstanceThread id="t3"/>
       <ProductDef id="d"><InstanceGraph id="g">
       <Instance id="i0" instancedRef="#v0" instanceThreadRef="#t0"/>
       <Instance id="i1" instancedRef="#v1" instanceThreadRef="#t1"/><Instance id="i2" instanceThreadRef="#t2"/>
       <Instance id="i3" instanceThreadRef="#t3"/>
       <ProductRevisionView id="v0" revisionRef="#r1" viewRef="#w1" instanceRefs="i1"/>
       <ProductRevisionView id="v1" revisionRef="#r1" viewRef="#w1"/>
       <ProductRevisionView id="v2" revisionRef="#r2" viewRef="#w1" instanceRefs="i2"/>
       <ProductRevisionView id="v3" revisionRef="#r1" viewRef="#w2" instanceRefs="i3"/></InstanceGraph></ProductDef>
       <InstancePath id="p0" instanceThreadRef="#t0" childRefs="#p"/><InstancePath id="p" instanceThreadRef="#t1"/>
       <InstancePath id="p1" instanceThreadRef="#t1" instancePathRootRef="#root" childRefs="#p2"/>
       <InstancePath id="p2" instanceThreadRef="#t2"/>
       <InstancePath id="p3" instanceThreadRef="#t1" childRefs="#p4"/><InstancePath id="p4" instanceThreadRef="#t3"/>)";

// Nine values, shared by the five rules for them. The elements have no ids, so only the order of
// the lines tells which value is meant. The second has a list without a fitting type, and the
// third has both a list and a `dataRef`: these are the two lines of UserValue_1. The fifth refers
// to a product instead of a list, and the sixth and seventh have no list: the three lines of
// UserValue_2. The sixth also has a value that should be empty, and the last has no reference.
// Adding or moving a value can change several rows.
constexpr char kUserValues[] =
    R"(<Product id="p"/><ProductDef id="d"><UserData id="data"><UserValue title="plain" value="x"/>
       <UserValue title="string with a list" value="x"><UserList id="a"/></UserValue>
       <UserValue title="both" type="enum" value="red" dataRef="#a"><UserList id="b"><Item value="red"/></UserList></UserValue>
       <UserValue title="another value" type="enum" value="Red" dataRef="#b"/>
       <UserValue title="reference to a product" type="list" value="" dataRef="#p"/>
       <UserValue title="no list" type="list" value="x"/><UserValue title="no list" type="enum" value=""/>
       <UserValue title="reference" type="reference" value="" dataRef="#p"/>
       <UserValue title="no reference" type="reference" value=""/></UserData></ProductDef>)";

// The ids in the findings show which elements fail; those that aren't named must pass. In the
// first row, own refers to itself, and a and b refer to each other, so these three are on loops.
// The group above leads into the loop and c is led to from it, but neither can be reached from
// itself, so they have no lines. Where a row gives several lines, they follow the order of the
// elements in the text, not the order in which references lead to them.
Case const kCases[] = {
    {"ConfiguredOccurrenceGroup_1",
     R"(<ProductDef id="d"><ProductView id="v">
        <ConfiguredOccurrenceGroup id="own" childRefs="#own"/>
        <ConfiguredOccurrenceGroup id="a" childRefs="#b"/><ConfiguredOccurrenceGroup id="b" childRefs="#a #c"/>
        <ConfiguredOccurrenceGroup id="c"/><ConfiguredOccurrenceGroup id="above" childRefs="#a"/>
        </ProductView></ProductDef>)",
     "ConfiguredOccurrenceGroup_1 on own: Recursive loop of ConfiguredOccurrenceGroups found\n"
     "ConfiguredOccurrenceGroup_1 on a: Recursive loop of ConfiguredOccurrenceGroups found\n"
     "ConfiguredOccurrenceGroup_1 on b: Recursive loop of ConfiguredOccurrenceGroups found\n"},
    {"ConfiguredOccurrenceGroup_2",
     R"(<ProductDef id="d"><ProductView id="v"><ConfiguredOccurrenceGroup id="a" childRefs="#b"/>
        <ConfiguredOccurrenceGroup id="b"/></ProductView>
        <ProductView id="w"><ConfiguredOccurrenceGroup id="c" childRefs="#b"/></ProductView></ProductDef>)",
     "ConfiguredOccurrenceGroup_2 on c: ConfiguredOccurrenceGroup has childRefs not in the same "
     "ProductView\n"},
    {"ConnectionRevision_1",
     R"(<Connection id="m"/><Product id="p"/><ConnectionRevision id="a" masterRef="#m"/>
        <ConnectionRevision id="b" masterRef="#p"/>)",
     "ConnectionRevision_1 on b: ConnectionRevision->masterRef should be a Connection\n"},
    {"ConnectionRevisionView_1",
     R"(<ConnectionRevision id="r"/><ProductRevision id="p"/><ProductDef id="d">
        <ConnectionRevisionView id="a" revisionRef="#r"/><ConnectionRevisionView id="b" revisionRef="#p"/>
        </ProductDef>)",
     "ConnectionRevisionView_1 on b: ConnectionRevisionView->revisionRef should be a ConnectionRevision\n"},
    {"Document_1", R"(<Occurrence id="a"/><PropertyGroup id="b"/><ValidationPropertyGroup id="c"/>)",
     "Document_1 on (element has no id): Sub-element of <ORVANE> of disallowed type: Occurrence\n"
     "Document_1 on (element has no id): Sub-element of <ORVANE> of disallowed type: PropertyGroup\n"},
    {"Document_2", R"(<Header id="a"/>)", ""},
    {"Document_2", R"(<Header id="a"/><Header id="b"/>)",
     "Document_2 on (element has no id): More than one Header sub-element\n"},
    {"DrawingRevision_1",
     R"(<Drawing id="m"/><Product id="p"/><DrawingRevision id="a" masterRef="#m"/>
        <DrawingRevision id="b" masterRef="#p"/><DrawingRevision id="c"/>)",
     "DrawingRevision_1 on b: DrawingRevision->masterRef should be a Drawing\n"},
    {"DrawingRevisionView_1",
     R"(<DrawingRevision id="r"/><ProductRevision id="p"/><ProductDef id="d">
        <DrawingRevisionView id="a" revisionRef="#r"/><DrawingRevisionView id="b" revisionRef="#p"/></ProductDef>)",
     "DrawingRevisionView_1 on b: DrawingRevisionView->revisionRef should be a DrawingRevision\n"},
    {"Instance_1",
     R"(<ProductDef id="d"><InstanceGraph id="g"><Instance id="a"/><ProductInstance id="b"/>
        <StructureRevisionView id="v" instanceRefs="a b" gdeInstanceRefs="#a"/>
        <ProductRevisionView id="w" instanceRefs="b"/></InstanceGraph></ProductDef>)",
     "Instance_1 on b: Instances can be referenced by at most one StructureRevisionView\n"},
    {"Instance_3",
     R"(<ProductDef id="d"><InstanceGraph id="g"><Transform id="t"/><Instance id="a" quantity="2"/>
        <Instance id="b" quantity="2"><Transform id="u"/></Instance><Instance id="c"><Transform id="w"/></Instance>
        <Instance id="e" quantity="1" transformRef="t"/></InstanceGraph></ProductDef>)",
     "Instance_3 on b: An Instance should not have both quantity and Transform\n"
     "Instance_3 on e: An Instance should not have both quantity and Transform\n"},
    {"InstanceGraph_1",
     R"(<ProductDef id="d"><InstanceGraph id="g" rootRefs="a"><Instance id="a" instancedRef="#v"/>
        <Instance id="b"/><StructureRevisionView id="v" instanceRefs="b"/></InstanceGraph>
        <InstanceGraph id="h" rootRefs="y"><Instance id="x" instancedRef="#w"/><Instance id="y"/>
        <StructureRevisionView id="w" instanceRefs="y"/></InstanceGraph><InstanceGraph id="empty"/>
        <InstanceGraph id="i" rootRefs="j" rootInstanceRef="j"><Instance id="j"/></InstanceGraph></ProductDef>)",
     "InstanceGraph_1 on h: roots are: y, but unreferenced Instances/SRVs are: x\n"
     "<InstanceGraph> id=\"i\" uses deprecated field (rootInstanceRef)\n"
     "InstanceGraph_1 on i: rootRefs and rootInstanceRef should not both be set\n"},
    // The objects that a graph's instances place may lie in another graph, and refer back.
    {"InstanceGraph_1",
     R"(<StructureView id="s"/><ProductDef id="d"><InstanceGraph id="g" rootRefs="v w"><Instance id="x"/><Instance id="y"/>
        <StructureRevisionView id="v" instanceRefs="a x y"/><StructureRevisionView id="w" gdeInstanceRefs="#c"/></InstanceGraph>
        <InstanceGraph id="h" rootRefs="b"><Instance id="a"/><Instance id="b" instancedRef="#v"/></InstanceGraph>
        <InstanceGraph id="i" rootRefs="e"><Instance id="c"/><Instance id="e" partRef="#w"/><Instance id="f" partRef="#s"/>
        <StructureRevisionView id="u" structureViewRef="#s"/></InstanceGraph></ProductDef>)",
     "InstanceGraph_1 on i: roots are: e, but unreferenced Instances/SRVs are: e f\n"},

    // --- Instance paths and threads ---
    {"InstancePath_1",
     R"(<AbsoluteOccurrence id="o" instancePathRefs="#a"/><InstancePath id="a" absoluteOccurrenceRef="#o"/>
        <InstancePath id="b"/><InstancePath id="c" absoluteOccurrenceRef="#o"/>)",
     "InstancePath_1 on c: absoluteOccurrenceRef is not an inverse to instancePathRef\n"},
    {"InstancePath_2", kPaths,
     "InstancePath_2 on p1: parent and child InstanceThreads have mismatched Structures: (s1) != (s2)\n"
     "InstancePath_2 on p3: parent and child InstanceThreads have mismatched Views\n"},
    {"InstancePath_3",
     R"(<InstanceThread id="t"/><InstancePath id="a" instanceThreadRef="#t"/><InstancePath id="b"/>)",
     "InstancePath_3 on b: instanceThreadRef must be present\n"},
    {"InstancePath_4",
     R"(<InstancePathRoot id="r"/><InstancePathRoot id="s"/><InstancePath id="a" instancePathRootRef="#r"/>
        <InstancePath id="b"/><InstancePath id="c" instancePathRootRef="#s" childRefs="#a"/>)",
     "InstancePath_4 on b: instancePathRootRef must be present\n"
     "InstancePath_4 on c: instancePathRootRef differs from that of child\n"},
    {"InstancePath_5", kPaths,
     "InstancePath_5 on p1: parent Structure of Instance does not correspond to structureViewRef\n"
     "InstancePath_5 on p1: parent View of Instance does not correspond to structureViewRef\n"},
    {"InstanceThread_1",
     R"(<Product id="s1"/><Product id="s2"/><View id="w1"/><View id="w2"/><InstanceThread id="t"/>
        <InstanceThread id="u"/><InstanceThread id="unused"/><ProductDef id="d"><InstanceGraph id="g">
        <Instance id="a" partRef="#s1" instanceThreadRef="#t"/><Instance id="b" partRef="#s2" instanceThreadRef="#t"/>
        <Instance id="c" partRef="#v1" instanceThreadRef="#u"/><Instance id="e" partRef="#v2" instanceThreadRef="#u"/>
        <ProductRevisionView id="v1" viewRef="#w1"/><ProductRevisionView id="v2" viewRef="#w2"/>
        </InstanceGraph></ProductDef>)",
     "InstanceThread_1 on t: Instances in InstanceThread instance >1 Structure: s1 s2\n"
     "InstanceThread_1 on u: Instances in InstanceThread instance >1 View: w1 w2\n"},
    {"InstanceThread_2",
     R"(<Product id="s1"/><Product id="s2"/><ProductRevision id="r1" masterRef="#s1"/>
        <ProductRevision id="r1b" masterRef="#s1"/><ProductRevision id="r2" masterRef="#s2"/><View id="w1"/>
        <View id="w2"/><InstanceThread id="t"/><InstanceThread id="u"/><InstanceThread id="sound"/>
        <ProductDef id="d"><InstanceGraph id="g">
        <Instance id="a" instanceThreadRef="#t"/><Instance id="b" instanceThreadRef="#t"/>
        <Instance id="c" instanceThreadRef="#u"/><Instance id="e" instanceThreadRef="#u"/>
        <Instance id="f" instanceThreadRef="#sound"/><Instance id="h" instanceThreadRef="#sound"/>
        <ProductRevisionView id="v1" revisionRef="#r1" viewRef="#w1" instanceRefs="a f"/>
        <ProductRevisionView id="v2" revisionRef="#r2" viewRef="#w2" instanceRefs="b"/>
        <ProductRevisionView id="v3" revisionRef="#r1b" viewRef="#w1" instanceRefs="c h"/>
        <ProductRevisionView id="v4" revisionRef="#r1b" viewRef="#w1" instanceRefs="e"/>
        </InstanceGraph></ProductDef>)",
     "InstanceThread_2 on t: Instances in InstanceThread have > 1 parent Structure: s1 s2\n"
     "InstanceThread_2 on t: Instances in InstanceThread have > 1 parent View: w1 w2\n"
     "InstanceThread_2 on u: Instances in an InstanceThread should be from different revisions of the parent "
     "Structure\n"},

    // --- Occurrences ---
    {"Occurrence_1",
     R"(<ProductDef id="d"><ProductView id="v"><Occurrence id="a" occurrenceRefs="b"/>
        <Occurrence id="b" parentRef="#a"/><Occurrence id="c" parentRef="#a"/><Occurrence id="e" parentRef="#b"/>
        </ProductView></ProductDef>)",
     "Occurrence_1 on c: Occ->parentRef->occurrenceRefs does not contain Occ\n"
     "Occurrence_1 on e: Occ->parentRef->occurrenceRefs does not contain Occ\n"},
    {"Occurrence_2",
     R"(<StructureView id="s"/><ProductDef id="d"><InstanceGraph id="g"><Instance id="a" partRef="#v"/>
        <Instance id="b" partRef="#s"/><Instance id="c"/><Instance id="e"/>
        <ProductRevisionView id="v" instanceRefs="b"/>
        <ProductRevisionView id="w" structureViewRef="#s" gdeInstanceRefs="#c"/></InstanceGraph>
        <ProductView id="p"><Occurrence id="o" instanceRefs="#a #b #c"/><Occurrence id="q" instanceRefs="#a"/>
        <Occurrence id="r" instanceRefs="#a #b #c #e"/></ProductView></ProductDef>)",
     "Occurrence_2 on r: Instances do not form a valid chain at c,e\n"},
    {"Occurrence_3",
     R"(<ProductDef id="d"><InstanceGraph id="g"><Instance id="a"/><Instance id="b"/></InstanceGraph>
        <ProductView id="p"><Occurrence id="o" instanceRefs="#a" occurrenceRefs="q r"/>
        <Occurrence id="q" instanceRefs="#a #b"/><Occurrence id="r"/>
        <Occurrence id="s" instanceRefs="#b" occurrenceRefs="q"/>
        <Occurrence id="t" instanceRefs="#a #b" occurrenceRefs="q"/></ProductView></ProductDef>)",
     "Occurrence_3 on s: instanceRefs of child Occurrence q is not an extension of parent Occurrence's "
     "instanceRefs\n"
     "Occurrence_3 on t: instanceRefs of child Occurrence q is not an extension of parent Occurrence's "
     "instanceRefs\n"},
    {"Occurrence_4",
     R"(<ProductDef id="d"><ProductView id="v"><Occurrence id="a" occurrenceRefs="b"/><Occurrence id="b"/></ProductView>
        <ProductView id="w"><Occurrence id="c" occurrenceRefs="b"/></ProductView></ProductDef>)",
     "Occurrence_4 on c: Occurrence has occurrenceRefs not in the same ProductView\n"},
    {"OccurrenceGroup_1",
     R"(<InstancePathRoot id="r"/><InstancePathRoot id="s"/><OccurrenceGroup id="a" instancePathRootRef="#r"/>
        <OccurrenceGroup id="b"/><OccurrenceGroup id="c" instancePathRootRef="#s" childRefs="#b"/>
        <OccurrenceGroup id="e" instancePathRootRef="#s" childRefs="#a"/>)",
     "OccurrenceGroup_1 on b: instancePathRootRef must be present\n"
     "OccurrenceGroup_1 on e: instancePathRootRef differs from that of child\n"},
    {"OccurrenceGroup_2",
     R"(<OccurrenceGroup id="a" childRefs="#b"/><OccurrenceGroup id="b" childRefs="#c #e"/>
        <OccurrenceGroup id="c" childRefs="#b"/><OccurrenceGroup id="e"/>)",
     "OccurrenceGroup_2 on b: Recursive loop of OccurrenceGroups found\n"
     "OccurrenceGroup_2 on c: Recursive loop of OccurrenceGroups found\n"},
    {"ProductInstance_1",
     R"(<ProductRevision id="r"/><ProductDef id="d"><InstanceGraph id="g"><ProductRevisionView id="v"/>
        <StructureRevisionView id="w"/><ProductInstance id="a" partRef="#v"/><ProductInstance id="b"/>
        <ProductInstance id="c" partRef="#v" instancedRef="#r"/><ProductInstance id="e" partRef="#w"/>
        </InstanceGraph></ProductDef>)",
     "ProductInstance_1 on c: must instance a Product, ProductRevision, ProductStructureView, or "
     "ProductRevisionView\n"
     "ProductInstance_1 on e: must instance a Product, ProductRevision, ProductStructureView, or "
     "ProductRevisionView\n"},
    {"ProductView_1",
     R"(<ProductDef id="d"><ProductView id="sound" rootRefs="a"><Occurrence id="a" occurrenceRefs="b"/>
        <Occurrence id="b"/></ProductView><ProductView id="empty"/>
        <ProductView id="v"><Occurrence id="c" occurrenceRefs="e"/><Occurrence id="e"/></ProductView>
        <ProductView id="w" rootRefs="f"><Occurrence id="f"/><ConfiguredOccurrenceGroup id="h"/></ProductView>
        </ProductDef>)",
     "ProductView_1 on empty: No roots\n"
     "ProductView_1 on v: No roots\n"
     "ProductView_1 on v: roots are: , but unreferenced Occurrences and ConfiguredOccurrenceGroups are: c\n"
     "ProductView_1 on w: roots are: f, but unreferenced Occurrences and ConfiguredOccurrenceGroups are: f "
     "h\n"},
    {"ProductView_1",
     R"(<ProductDef id="d"><ProductView id="v" rootRefs="a" primaryOccurrenceRef="a"><Occurrence id="a"/></ProductView>
        <ProductView id="w" primaryOccurrenceRef="b"><Occurrence id="b"/></ProductView></ProductDef>)",
     "<ProductView> id=\"v\" uses deprecated field (primaryOccurrenceRef)\n"
     "ProductView_1 on v: rootRefs and primaryOccurrenceRef should be distinct\n"
     "<ProductView> id=\"w\" uses deprecated field (primaryOccurrenceRef)\n"},
    {"ProductView_3",
     R"(<ProductDef id="d"><InstanceGraph id="g"><Instance id="a"/><Instance id="b"/><Instance id="c"/>
        <ProductRevisionView id="p" instanceRefs="a b"/><ProductRevisionView id="q" instanceRefs="c"/></InstanceGraph>
        <ProductView id="v"><Occurrence id="o" instanceRefs="#a"/><Occurrence id="r" instanceRefs="#b #c"/>
        <Occurrence id="s"/></ProductView>
        <ProductView id="w"><Occurrence id="t" instanceRefs="#a"/><Occurrence id="u" instanceRefs="#c"/></ProductView>
        </ProductDef>)",
     "ProductView_3 on w: All Occurrences in a ProductView should have the same 'root' "
     "StructureRevisionView\n"},
    {"ProductView_4",
     R"(<ProductDef id="d"><ProductView id="v"><Occurrence id="a" occurrenceRefs="c b"/>
        <Occurrence id="b" occurrenceRefs="c"/><Occurrence id="c"/></ProductView>
        <ProductView id="w"><Occurrence id="e" occurrenceRefs="f"/><Occurrence id="f"/></ProductView></ProductDef>)",
     "ProductView_4 on v: Occurrences do not form a tree: c is a child of two parents\n"},

    // --- Structures ---
    {"ProductRevision_1",
     R"(<Product id="p"/><Structure id="s"/><ProductRevision id="a" masterRef="#p"/>
        <ProductRevision id="b" masterRef="#s"/>)",
     "ProductRevision_1 on b: ProductRevision->masterRef should be a Product\n"},
    {"ProductRevisionView_1",
     R"(<ProductRevision id="r"/><StructureRevision id="s"/><ProductDef id="d">
        <ProductRevisionView id="a" revisionRef="#r"/><ProductRevisionView id="b" revisionRef="#s"/></ProductDef>)",
     "ProductRevisionView_1 on b: ProductRevisionView->revisionRef should be a ProductRevision\n"},
    {"Structure_1",
     R"(<Product id="p"/><Product id="q"/><ProductRevision id="a" masterRef="#p" revision="A"/>
        <ProductRevision id="b" masterRef="#p" revision="a"/><ProductRevision id="c" masterRef="#q" revision="A"/>
        <ProductRevision id="e" masterRef="#q" revision="B"/><ProductRevision id="f" masterRef="#q" revision="B"/>
        <ProductRevision id="g" masterRef="#p"/><ProductRevision id="h" masterRef="#p"/>)",
     "Structure_1 on q: StructureRevisions have duplicate revisions: B\n"},
    {"StructureDef_1",
     R"(<ProductDef id="a" defaultProductViewRef="v"><ProductView id="v"/></ProductDef>
        <ProductDef id="b" defaultProductViewRef="v"/>)",
     "StructureDef_1 on b: defaultProductView should be a sub-element of this StructureDef\n"},
    {"StructureRevision_1",
     R"(<View id="w1"/><View id="w2"/><ProductRevision id="a"/><ProductRevision id="b"/><ProductRevision id="c"/>
        <ProductDef id="d"><ProductRevisionView id="v1" revisionRef="#a" viewRef="#w1"/>
        <ProductRevisionView id="v2" revisionRef="#a" viewRef="#w2"/>
        <ProductRevisionView id="v3" revisionRef="#b" viewRef="#w1"/>
        <ProductRevisionView id="v4" revisionRef="#b" viewRef="#w1"/>
        <ProductRevisionView id="v5" revisionRef="#c"/><ProductRevisionView id="v6" revisionRef="#c"/></ProductDef>)",
     "StructureRevision_1 on b: More than one referencing StructureRevisionView with the same View\n"
     "StructureRevision_1 on c: More than one referencing StructureRevisionView with the same View\n"},
    {"StructureRevisionView_1",
     R"(<Product id="p"/><Product id="q"/><ProductRevision id="r" masterRef="#p"/><StructureView id="s" masterRef="#p"/>
        <StructureView id="t" masterRef="#q"/><ProductDef id="d">
        <ProductRevisionView id="a" revisionRef="#r" structureViewRef="#s"/>
        <ProductRevisionView id="b" revisionRef="#r" structureViewRef="#t"/>
        <ProductRevisionView id="c" revisionRef="#r"/></ProductDef>)",
     "StructureRevisionView_1 on b: SRV->revisionRef->masterRef != SRV->structureViewRef->masterRef\n"},
    {"StructureRevisionView_2",
     R"(<ProductDef id="d"><InstanceGraph id="g"><Instance id="i" partRef="#b"/><Instance id="j" instancedRef="#a"/>
        <Instance id="k" partRef="#a"/><ProductRevisionView id="a" instanceRefs="i"/>
        <ProductRevisionView id="b" signalInstanceRefs="#j"/><ProductRevisionView id="c" instanceRefs="k"/>
        </InstanceGraph></ProductDef>)",
     "StructureRevisionView_2 on a: Recursive loop of Instances found\n"
     "StructureRevisionView_2 on b: Recursive loop of Instances found\n"},
    {"StructureUsage_1",
     R"(<ProductDef id="d"><InstanceGraph id="g"><Transform id="t"/><Instance id="a" transformRef="t"/>
        <Instance id="b" transformRef="u"><Transform id="u"/></Instance>
        <Instance id="c" transformRef="t"><Transform id="w"/></Instance></InstanceGraph></ProductDef>)",
     "Warning: failed Rule StructureUsage_1 on b: Using transformRef and Transform at the same time is "
     "deprecated\n"
     "StructureUsage_1 on c: Cannot have transformRef and Transform at the same time if they are "
     "different\n"},

    // --- Values ---
    {"UserValue_1", kUserValues,
     "UserValue_1 on (element has no id): dataRef or UserList should only be present if type=enum, list or "
     "reference\n"
     "UserValue_1 on (element has no id): dataRef and a UserList sub-element should not occur together\n"},
    {"UserValue_2", kUserValues,
     "UserValue_2 on (element has no id): if type=list or type=enum, dataRef must reference a UserList, if "
     "present\n"
     "UserValue_2 on (element has no id): UserList or dataRef must be present if type=list or type=enum\n"
     "UserValue_2 on (element has no id): UserList or dataRef must be present if type=list or type=enum\n"},
    {"UserValue_3", kUserValues,
     "UserValue_3 on (element has no id): if type=enum, then value must be one of the values in the list\n"
     "UserValue_3 on (element has no id): missing list when type=enum\n"},
    {"UserValue_4", kUserValues,
     "UserValue_4 on (element has no id): if type=list or type=reference, value must be empty\n"},
    {"UserValue_5", kUserValues,
     "UserValue_5 on (element has no id): if type=reference, dataRef should be set\n"},
    {"Object_1",
     R"(<GeometrySet id="s"/><GeometrySet id="t"/><ProductDef id="d"><InstanceGraph id="g">
        <Instance id="a" propertyRefs="#s #s"/><Instance id="b" propertyRefs="#s #t"/></InstanceGraph></ProductDef>
        <Product id="c" propertyRefs="#s"/><Representation id="e" propertyRefs="#s #t"/>
        <ProductRevision id="f" propertyRefs="#s"><PropertyGroup id="h"/><PropertyGroup id="i"/></ProductRevision>)",
     "Element id=a has duplicate uri references #s and #s in field propertyRefs\n"
     "Object_1 on b: has more than one GeometrySet\n"
     "Object_1 on c: cannot have any GeometrySets\n"
     "Object_1 on f: has more than one PropertyGroup\n"},
    {"Bound_1",
     R"(<Representation id="r"><Bound id="a" values="0 0 0  1 1 1"/><Bound id="b" values="0 0 0 1 1"/>
        <Bound id="c" values="0 0 0 1 1 1 1"/><Bound id="e" values="0 0 0 1 1 1"><Bound id="f" type="unset"/></Bound>
        <Bound id="g"/><Bound id="h" type="sphere" values="0 0 0 1"/><Bound id="i" type="sphere" values="0 0 0"/>
        <Bound id="j" type="compound"><Bound id="k" type="unset"/></Bound>
        <Bound id="l" type="compound" values="1"/><Bound id="m" type="compound"/></Representation>)",
     "Bound_1 on b: does not have enough values\n"
     "Bound_1 on c: has too many values\n"
     "Bound_1 on e: has too many Bound sub-elements\n"
     "Bound_1 on g: does not have enough values\n"
     "Bound_1 on i: does not have enough values\n"
     "Bound_1 on l: has too many values\n"
     "Bound_1 on m: does not have enough Bound sub-elements\n"},
    {"ProductLogicalAssignment_1",
     R"(<SetFilter id="s"/><ClassFilter id="c"/><ProductLogicalAssignment id="a" criteriaRef="#s"/>
        <ProductLogicalAssignment id="b" criteriaRef="#c"/>)",
     "ProductLogicalAssignment_1 on b: ProductLogicalAssignment.criteriaRef should reference a SetFilter.\n"},
    {"ToolRequirement_1",
     R"(<SetFilter id="s"/><ClassFilter id="c"/><ToolRequirement id="a" criteriaRef="#c"/>
        <ToolRequirement id="b" criteriaRef="#s"/>)",
     "ToolRequirement_1 on b: ToolRequirement.criteriaRef should reference a ClassFilter.\n"},
    {"ScheduleRevision_1",
     R"(<ProductRevision id="a"/><ScheduleRevision id="b"/><UnversionedSchedule id="c"/>)",
     "ScheduleRevision_1 on b: ScheduleRevision has been deprecated.\n"
     "ScheduleRevision_1 on c: ScheduleRevision has been deprecated.\n"},
    {"ScheduleTaskRevision_1", R"(<ScheduleRevision id="a"/><ScheduleTaskRevision id="b"/>)",
     "ScheduleTaskRevision_1 on b: ScheduleTaskRevision has been deprecated.\n"},
    {"PropertyGroup_1",
     R"(<PropertyGroup id="a"><GeometrySet id="p"/><GeometrySet id="q" determination="unknown"/></PropertyGroup>
        <PropertyGroup id="b"><GeometrySet id="r"/><GeometrySet id="s" determination="asserted"/></PropertyGroup>)",
     "PropertyGroup_1 on b: PropertyGroup has Property of determination method \"asserted\".\n"},
    {"DeterminedPropertyGroup_1",
     R"(<DeterminedPropertyGroup id="a"><GeometrySet id="p" determination="asserted"/></DeterminedPropertyGroup>
        <DeterminedPropertyGroup id="b"><GeometrySet id="q" determination="asserted"/><GeometrySet id="r"/>
        </DeterminedPropertyGroup>)",
     "DeterminedPropertyGroup_1 on b: DeterminedPropertyGroup has default or \"unknown\" Property.\n"},
};

// Each row becomes a test of its own, numbered by its place in the table. A new row in the middle
// therefore shifts the numbers of those behind it, which matters when a single one is run by its
// name.
INSTANTIATE_TEST_SUITE_P(Rules, RuleTest, ::testing::ValuesIn(kCases));

// --- The call ---

TEST_F(ValidateTest, RunsAllRulesInTheirOrder) {
  // One element breaks two rules: a has a quantity and a transform, and its part is a plain
  // structure. Instance_3 applies to it as well, since rules for a base class also run for derived
  // ones. The graph names a as its root, so that InstanceGraph_1 has nothing to add.
  constexpr char kContent[] =
      R"(<ProductDef id="d"><InstanceGraph id="g" rootRefs="a"><ProductInstance id="a" quantity="1" partRef="#s">
         <Transform id="t"/></ProductInstance></InstanceGraph></ProductDef><Structure id="s"/>)";
  std::string const quantity = "Instance_3 on a: An Instance should not have both quantity and Transform\n";
  std::string const part =
      "ProductInstance_1 on a: must instance a Product, ProductRevision, ProductStructureView, or "
      "ProductRevisionView\n";
  // Without exclusions both findings appear, in the order in which the rules run for the same
  // object.
  EXPECT_EQ(Validate(kContent), quantity + part);
  // The first pair is written out because it gives the list its type; the braces after it are
  // converted to that. The texts try extra blanks before, between and after names, then a single
  // name, then names that match nothing, and last the star. "instance_3" differs from the rule in
  // case and "None_1" is no rule, so both findings stay and there is no complaint about the
  // unknown words.
  for (auto const& [excluded, findings] : {std::pair{"  Instance_3  ProductInstance_1 ", std::string()},
                                           {"Instance_3", part},
                                           {"instance_3 None_1", quantity + part},
                                           {"*", std::string()}}) {
    // Replaces the value of the round before, so the exclusions don't add up.
    options.Set("validation/rule/exclude", excluded);
    EXPECT_EQ(Validate(kContent), findings) << excluded;
  }
}

// Two headers break Document_2, while the active configuration excludes all rules. The finding has
// to come nevertheless, because a null pointer means that nothing is excluded, not that the active
// configuration is to be asked about rules. The resolver does ask it, for its own settings, so the
// two must not be brought into line without thought.
TEST_F(ValidateTest, TakesNoOptionsForNone) {
  Object* const document = Load(WrapElements(R"(<Header id="a"/><Header id="b"/>)"));
  options.Set("validation/rule/exclude", "*");
  // Has to live until the call below is over, as it makes `options` the active configuration just
  // for its own lifetime.
  orvane_api::ConfigurationRef const active(&options);
  EXPECT_THAT(Describe(orvane60::Validate(document, nullptr)), ::testing::StartsWith("Document_2"));
}

// Tries both ways to be refused: no object at all, and an object that is part of a document but
// isn't one itself. The product would pass if it were only checked for null.
TEST_F(ValidateTest, RefusesWhatIsNoDocument) {
  Object* const document = Load(WrapElements(R"(<Product id="a"/>)"));
  // The cast gives both entries the same type, without which the list wouldn't compile.
  for (Object* object : {static_cast<Object*>(nullptr), document->ResolveId("a")}) {
    orvane_api::Result const result = orvane60::Validate(object, &options);
    // The joined text must be exactly this one message, so nothing else may be reported for a
    // refused object.
    EXPECT_EQ(orvane_api::JoinMessages(result),
              "!6 Only orvane_api::DocumentBase derived objects supported.");
  }
}

// The graph refers to an id that no element has, which is an error of its own. The rules are
// skipped for it, so InstanceGraph_1 is silent although instance a isn't among the roots. The skip
// covers this one object and not what lies below it: the traversal goes on to a, which has no
// error of its own, and Instance_3 reports it. The graph's line comes first because it is visited
// first.
TEST_F(ValidateTest, LeavesObjectsWithErrorsOfTheirOwnToThese) {
  EXPECT_EQ(
      Validate(R"(<ProductDef id="d"><InstanceGraph id="g" rootRefs="none"><Instance id="a" quantity="1">
                        <Transform id="t"/></Instance></InstanceGraph></ProductDef>)"),
      "Element id=g has unresolved reference (rootRefs) to id=none\n"
      "Instance_3 on a: An Instance should not have both quantity and Transform\n");
}

// Three calls on the same loaded document, whose order matters: the second resolves the reference
// and loads the other file, and the third relies on that. The file with the two headers is the one
// that breaks Document_2; the main one has no header at all. So a line about headers proves that
// the traversal went on into the other file.
TEST_F(ValidateTest, GoesOnIntoOtherDocuments) {
  folder.Write("lib.xml", WrapElements(R"(<Header id="a"/><Header id="b"/><Product id="p"/>)"));
  std::string const main =
      folder.Write("main.xml", WrapElements(R"(<ProductRevision id="r" masterRef="lib.xml#p"/>)")).c_str();
  // Keeps the load from following the reference, so that the first validation meets it unresolved.
  options.Set("adapters/ORVANE/references", "off");
  Object* const document = Load(main);
  // Now the validation may not load either. The reference stays open, and the revision gets the
  // error from its own check. It looks for a part of the text, since the wording around it isn't
  // the point here.
  options.Set("validation/resolve_external", "false");
  EXPECT_THAT(Describe(orvane60::Validate(document, &options)), ::testing::HasSubstr("unresolved reference"));

  // Without options the "false" set above isn't passed on, so the reference is resolved and the
  // other file is loaded. Comparing the whole text also shows that the message about the
  // unresolved reference is gone.
  EXPECT_EQ(Describe(orvane60::Validate(document, nullptr)),
            "Document_2 on (element has no id): More than one Header sub-element\n");
  // Documents that are loaded already are checked all the same.
  EXPECT_EQ(Describe(orvane60::Validate(document, &options)),
            "Document_2 on (element has no id): More than one Header sub-element\n");
}

// --- Loops ---

/// A ring of groups, each of which leads to the next, with some further links.
std::string MakeRing(int size, std::vector<std::pair<int, int>> const& links = {}) {
  // Builds the text of the elements only. `MakeRing(3, {{0, 2}})` gives g0 the references "#g1
  // #g2", g1 "#g2" and g2 "#g0".
  std::string content;
  for (int i = 0; i < size; ++i) {
    // The remainder leads the last group back to g0, which closes the ring. With a size of 1 the
    // group refers to itself. The quote stays open, so that the further links can follow in the
    // same attribute.
    content +=
        "<OccurrenceGroup id=\"g" + std::to_string(i) + "\" childRefs=\"#g" + std::to_string((i + 1) % size);
    for (auto const& [from, to] : links) {
      // The blank in front separates the link from the one before it. Several links may start at
      // the same group, and they are added in the order given.
      if (from == i) content += " #g" + std::to_string(to);
    }
    content += "\"/>";
  }
  return content;
}

// Each group on a loop that is short enough has a finding of its own, so the number of lines is
// the number of such groups. What counts is the shortest loop through a group: a longer one beside
// it doesn't take the finding away.
TEST_F(ValidateTest, FindsLoopsOfUpToAThousandAndOneObjects) {
  // The groups have no `instancePathRootRef`, which OccurrenceGroup_1 would report. Without this
  // line its findings would be counted too.
  Choose("OccurrenceGroup_2");
  // Counts the line breaks, one for each finding. With rings of this size a comparison of whole
  // texts would be hard to read when it fails.
  auto const count = [&](std::string const& content) {
    std::string const findings = Validate(content);
    return std::ranges::count(findings, '\n');
  };
  // The longest loop that is still found: all 1001 groups are on it.
  EXPECT_EQ(count(MakeRing(1001)), 1001);
  // One group more, and none is reported, though the ring is closed. Whoever changes the limit has
  // to change both numbers.
  EXPECT_EQ(count(MakeRing(1002)), 0);
  // A short cut makes a short loop, which the first group isn't on.
  EXPECT_EQ(count(MakeRing(1500, {{800, 700}})), 101);
  // Two loops that don't touch: the link from 1000 to 0 closes one of 1001 groups, 0 to 1000,
  // which just fits, and 1200 refers to itself. That makes 1001 + 1 = 1002. The other groups are
  // only on the full ring of 1500, which is too long.
  EXPECT_EQ(count(MakeRing(1500, {{1000, 0}, {1200, 1200}})), 1002);
  // The link leaves out the groups 101 to 899. The shorter loop has 0 to 100, which are 101
  // groups, and 900 to 1499, which are 600, so 701 together. It runs over the end of the ring back
  // to g0. A group that is left out, such as 500, comes back to itself only by way of all 1500, so
  // it has no finding.
  EXPECT_EQ(count(MakeRing(1500, {{100, 900}})), 701);
}

}  // namespace
}  // namespace orvane60
