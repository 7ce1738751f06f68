/*
 * Applies small hand-written deltas to small documents and checks the messages, the changed
 * document or both. The operations are loaded as a delta, Apply changes the target in place, and
 * its messages are joined into one string, where a bar separates them and an empty string means
 * none. The big table compares the document before and after as sorted lines; moves, ids and
 * references are checked by looking elements up in the target afterwards. Rows of a table share
 * the text of their target but load it anew, so no row sees the changes of another.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "orvane/core/testing/temporary_folder.h"
#include "orvane/delta/testing/canonical_form.h"
#include "orvane/delta/testing/delta_documents.h"

namespace orvane_api {
namespace {

// "bolt" is named by rootRefs of "graph" and by partRef of "use", and "use" by instanceRefs of
// "top", so deletions have references to repair. "place" lies in "use" and "size" in "bolt", so
// they go with their owners. The user values, the label and the LessThan have no id and are
// reached in other ways, such as by position. The expected texts quote these names and values, so
// a change here means going through the rows.
constexpr char kTarget[] = R"(
<ProductDef id="def">
 <UserData id="data" type="sizes">
  <UserValue title="a" value="1"/><UserValue title="b" value="2"/><UserValue title="b" value="3"/></UserData>
 <InstanceGraph id="graph" rootRefs="top bolt">
  <ProductInstance id="use" partRef="#bolt"><Transform id="place" type="translate">1 2 3</Transform></ProductInstance>
  <ProductRevisionView id="top" name="top" instanceRefs="use">
   <ApplicationRef application="cad" label="7" version="1"/></ProductRevisionView>
  <ProductRevisionView id="bolt" name="bolt"><Bound id="size" values="0 0 0 1 1 1"/></ProductRevisionView>
 </InstanceGraph>
</ProductDef>
<Option id="option"><LessThan v="1"/></Option>)";

// Gives the lines of the canonical form without their indentation and in sorted order. Where a
// line stood is lost: an element that only moves to another owner gives the same lines, so
// MovesElements has to ask for owners instead.
std::vector<std::string> GetLines(Object const& document) {
  std::vector<std::string> lines;
  std::istringstream form(CanonicalForm::Of(document));
  // Each line must hold something other than spaces. For a blank one find_first_not_of returns
  // npos, and substr would throw std::out_of_range.
  for (std::string line; std::getline(form, line);) lines.push_back(line.substr(line.find_first_not_of(' ')));
  // The set differences in DescribeChanges need sorted input. The order is that of bytes: capitals
  // come before small letters, and "{" after them.
  std::ranges::sort(lines);
  return lines;
}

/// What a delta changes: "-name=top +name=bottom".
std::string DescribeChanges(Object const& before, Object const& after) {
  std::vector<std::string> const old = GetLines(before), now = GetLines(after);
  std::vector<std::string> gone, come;
  // Equal lines are counted, not merged. Deleting the first of the two values titled "b" leaves
  // one "title=b" of two, so the result is "-UserValue -title=b -value=2".
  std::ranges::set_difference(old, now, std::back_inserter(gone));
  std::ranges::set_difference(now, old, std::back_inserter(come));
  std::string changes;
  // The space depends on whether something has been written already, so two equal documents give
  // an empty string and a text with only additions has no leading space.
  for (std::string const& line : gone) changes += (changes.empty() ? "-" : " -") + line;
  for (std::string const& line : come) changes += (changes.empty() ? "+" : " +") + line;
  return changes;
}

// A row with only two strings expects no message.
struct Case {
  char const* operations;
  char const* changes;
  char const* messages = "";
};

// The rows reach elements by id, by a path in "#ORVANE(...)", or by the id of an ExternalReference
// in the delta itself. With the label 7 such an "x" leads to "top", which alone has this label;
// with the label 8 nothing is found and message 2 names "x".
TEST(ApplyDeltaTest, CarriesOutHandWrittenOperations) {
  // Expected changes list the lost lines and then the new ones, each group in byte order, or the
  // comparison fails. Take the deletion of "#bolt" alone: "size" goes with it, and rootRefs
  // shrinks from "top bolt" to "top" without a message, which shows as one lost and one new line.
  // partRef of "use" has no other target, so it is lost and message 517 reports it. That message
  // stays away when the delta also deletes "use" or gives partRef a new value.
  Case const cases[] = {
      {"", ""},
      // Deleting an element removes the references to it, also when it is deleted twice.
      {"<Delete targetRefs='#bolt #use #place'/>",
       "-Bound -Content=1 2 3 -ProductInstance -ProductRevisionView -Transform -id=bolt -id=place -id=size "
       "-id=use -instanceRefs=use -name=bolt -partRef=#bolt -rootRefs=top bolt -type=translate -values=0 0 0 "
       "1 1 1 +rootRefs=top"},
      {"<Delete targetRefs='#bolt'/>",
       "-Bound -ProductRevisionView -id=bolt -id=size -name=bolt -partRef=#bolt -rootRefs=top bolt -values=0 "
       "0 0 1 1 1 +rootRefs=top",
       "517 \"partRef\" of \"use\" is gone: the delta deletes \"#bolt\"."},
      {"<Delete targetRefs='#bolt'/><Modify targetRef='#use' attributeName='partRef' values='#top'/>",
       "-Bound -ProductRevisionView -id=bolt -id=size -name=bolt -partRef=#bolt -rootRefs=top bolt -values=0 "
       "0 0 1 1 1 +partRef=#top +rootRefs=top"},
      // The receiver has deleted the element that the delta refers to.
      {"<Add parentRef='#graph'><ProductInstance id='use2' partRef='#gone'/></Add><Modify targetRef='#top' "
       "op='add' attributeName='instanceRefs' values='use2 gone'/>",
       "-instanceRefs=use +ProductInstance +id=use2 +instanceRefs=use use2 gone +partRef=#gone",
       "517 \"partRef\" of \"use2\" names \"gone\", which no element has.|"
       "517 \"instanceRefs\" of \"top\" names \"gone\", which no element has."},
      {"<Add parentRef='#graph'><ProductInstance id='use2' "
       "partRef='#ORVANE(ORVANE-doc//ProductDef/InstanceGraph/ProductRevisionView[1])'/></Add>",
       "+ProductInstance +id=use2 "
       "+partRef=#ORVANE(ORVANE-doc//ProductDef/InstanceGraph/ProductRevisionView[1])"},
      {"<Delete targetRefs='#graph'/><Delete targetRefs='#top'/>",
       "-ApplicationRef -Bound -Content=1 2 3 -InstanceGraph -ProductInstance -ProductRevisionView "
       "-ProductRevisionView -Transform -application=cad -id=bolt -id=graph -id=place -id=size -id=top "
       "-id=use -instanceRefs=use -label=7 -name=bolt -name=top -partRef=#bolt -rootRefs=top bolt "
       "-type=translate -values=0 0 0 1 1 1 -version=1"},
      {"<Delete targetRefs='#nobody'/>", "", "526 No objects selected: #nobody"},
      {"<Delete targetRefs='#ORVANE(ORVANE-doc/.)'/>", "", "!2 The target itself must stay."},
      {R"x(<Delete targetRefs="#ORVANE(ORVANE-doc///*[@id='data']/UserValue[2])"/>)x",
       "-UserValue -title=b -value=2"},
      // The element to delete is gone already. A new one with its id stays.
      {"<Add parentRef='#use'><UserData id='gone'/></Add><Delete targetRefs='#gone'/>", "+UserData +id=gone",
       "526 No objects selected: #gone"},
      // References lead to a new element with the same id. With labels, they do so only for deltas of the
      // library's first versions.
      {"<Add parentRef='#graph'><ProductRevisionView id='top'/></Add><Delete targetRefs='#id1'/>"
       "<ExternalReference id='id1'><ApplicationRef application='cad' label='7'/></ExternalReference>",
       "-ApplicationRef -application=cad -instanceRefs=use -label=7 -name=top -version=1"},
      {"<Add parentRef='#graph'><ProductRevisionView id='top'/></Add><Delete targetRefs='#master1'/>"
       "<ExternalReference id='master1'><ApplicationRef application='cad' label='7'/></ExternalReference>",
       "-ApplicationRef -application=cad -instanceRefs=use -label=7 -name=top -rootRefs=top bolt -version=1 "
       "+rootRefs=bolt"},
      // The receiver has moved the new element's owner into an element that the delta deletes.
      {"<Add parentRef='#place'><UserData id='new'/></Add><Add parentRef='#use'><UserData id='new2'/></Add>"
       "<Delete targetRefs='#use'/>",
       "-Content=1 2 3 -ProductInstance -Transform -id=place -id=use -instanceRefs=use -partRef=#bolt "
       "-type=translate",
       "!2 Cannot add child of type: UserData to parent of type: Transform.|!2 The new owner isn't in the "
       "target."},
      // If a position leads to an element with an id, or through one, nothing is deleted or replaced.
      {R"x(<Delete targetRefs="#ORVANE(ORVANE-doc///*[@id='graph']/ProductInstance[1])"/>)x", "",
       "!2 Another element has come to this place: "
       "#ORVANE(ORVANE-doc///*[@id='graph']/ProductInstance[1])"},
      {"<Delete targetRefs=\"#ORVANE(ORVANE-doc///*[@id='graph']/ProductRevisionView[1]/"
       "ApplicationRef[@application='cad'][@label='7'])\"/>",
       "",
       "!2 Another element has come to this place: #ORVANE(ORVANE-doc///*[@id='graph']/"
       "ProductRevisionView[1]/ApplicationRef[@application='cad'][@label='7'])"},
      {"<Replace targetRef='#ORVANE(ORVANE-doc/ProductDef[1]/UserData[1]/UserValue[2])'><UserValue "
       "title='c' value='4'/></Replace>",
       "",
       "!2 Another element has come to this place: "
       "#ORVANE(ORVANE-doc/ProductDef[1]/UserData[1]/UserValue[2])"},
      {"<Delete targetRefs='#ORVANE(ORVANE-doc///UserData[@type=&quot;sizes&quot;]/UserValue[1])'/>",
       "-UserValue -title=a -value=1"},
      // A reference to a refused element leads nowhere, not into the delta.
      {"<Add parentRef='#graph'><ProductInstance id='new' partRef='#part'/></Add><Add parentRef='#use'>"
       "<ProductRevisionView id='part'/></Add>",
       "+ProductInstance +id=new +partRef=#part",
       "!2 Cannot add child of type: ProductRevisionView to parent of type: ProductInstance."},
      // A replacement takes over the id, and with it the references.
      {"<Replace targetRef='#bolt'><ProductRevisionView id='nut' name='nut'/></Replace>",
       "-Bound -id=size -name=bolt -values=0 0 0 1 1 1 +name=nut"},
      {R"x(<Replace targetRef="#ORVANE(ORVANE-doc///*[@id='option']/LessThan[1])"><GreaterThan v='2'/></Replace>)x",
       "-LessThan -v=1 +GreaterThan +v=2"},
      {R"x(<Replace targetRef="#ORVANE(ORVANE-doc///*[@id='option']/LessThan[1])"><OptionValue v='2'/></Replace>)x",
       "-v=1 +v=2"},
      {"<Replace targetRef='#place'/>", "-Content=1 2 3 -Transform -id=place -type=translate"},
      {"<Replace targetRef='#place'><UserValue title='c' value='4'/></Replace>", "",
       "!2 Cannot add child of type: UserValue to parent of type: ProductInstance."},
      {"<Delete targetRefs='#use'/><Replace targetRef='#place'><Transform>1</Transform></Replace>",
       "-Content=1 2 3 -ProductInstance -Transform -id=place -id=use -instanceRefs=use -partRef=#bolt "
       "-type=translate",
       "!2 Cannot replace an element being deleted"},
      // The new element becomes a "Transform", which takes no child.
      {"<Replace targetRef='#place'><p:Place xmlns:p='urn:p' id='new'/></Replace><Add parentRef='#new'>"
       "<UserData id='t'/></Add><Delete targetRefs='#t'/>",
       "-Content=1 2 3 -type=translate",
       "526 No objects selected: #t|!2 Cannot add child of type: UserData to parent of type: Transform."},
      // New elements
      {"<Add parentRef='#use'><UserData id='new' type='t'/></Add>", "+UserData +id=new +type=t"},
      {"<Add siblingRef='#use'><ProductInstance id='use2' partRef='#top'/></Add>",
       "+ProductInstance +id=use2 +partRef=#top"},
      {"<Add siblingRef='#ORVANE(ORVANE-doc/.)'><ProductDef id='def2'/></Add>", "",
       "!2 Sibling has no parent"},
      {"<Add parentRef='#nobody'><UserData id='new'/></Add>", "", "526 No objects selected: #nobody"},
      {"<Add parentRef='#use'><Transform id='place2'>1</Transform></Add>", "",
       "!2 Cannot add child of type: Transform to parent of type: ProductInstance."},
      {"<Add><ProductDef id='def2'/><ProductDef id='def3'/></Add>",
       "+ProductDef +ProductDef +id=def2 +id=def3"},
      // The class `UserList` also fits the field "ValueList".
      {"<Add><TypeSearchCriteria id='new'/></Add><Add parentRef='#new'><UserList id='list'/></Add>",
       "+TypeSearchCriteria +UserList +id=list +id=new"},
      {"<Add parentRef='#use'><c:Coat xmlns:c='urn:coats' id='coat' c:depth='1'><c:Layer/></c:Coat></Add>",
       "+Coat +Layer +id=coat +{urn:coats}depth=1"},  // no class describes it
      {"<Add parentRef='#use'><c:Film xmlns:c='urn:coats' id='film'/></Add><Modify targetRef='#film' "
       "attributeName='colour' values='red'/><Modify targetRef='#film' attributeName='{urn:nowhere}gloss' "
       "values='2'/>",
       "+Film +colour=red +id=film +{urn:nowhere}gloss=2"},
      {"<Add parentRef='#ORVANE(ORVANE-doc///*[@id=&quot;data&quot;]/UserValue[1])'>"
       "<c:Odd xmlns:c='urn:coats'/><c:Odd xmlns:c='urn:coats'/></Add>",
       "+Odd +Odd"},
      // A new element gets another id if its own is taken, and references follow.
      {"<Add parentRef='#graph'><ProductInstance id='top' partRef='#bolt'/><ProductRevisionView id='bolt' "
       "instanceRefs='top use'/></Add>",
       "+ProductInstance +ProductRevisionView +id=id1 +id=id2 +instanceRefs=id1 use +partRef=#id2"},
      // An element that has got an id since the delta was made keeps it.
      {"<Modify targetRef='#bolt' op='add' attributeName='id' values='use'/><Add parentRef='#graph'>"
       "<ProductInstance id='new' partRef='#use'/></Add>",
       "+ProductInstance +id=new +partRef=#bolt"},
      // Values
      {"<Modify targetRef='#top' attributeName='name' values='bottom'/>", "-name=top +name=bottom"},
      {"<Modify targetRef='#top' op='add' attributeName='name' values='2'/>", "-name=top +name=top 2"},
      {"<Modify targetRef='#top' op='add' attributeName='name' values='top'/>", ""},  // it has this value
      {"<Modify targetRef='#top' op='delete' attributeName='name'/>", "-name=top"},
      {"<Modify targetRef='#top' op='remove' attributeName='name'/>", "",
       "!2 Remove non-reference not implemented"},
      {"<Modify targetRef='#top' op='unset' attributeName='name'/>", "", "!2 Unknown Modify op"},
      {"<Modify targetRef='#top' attributeName='colour' values='red'/>", "",
       "!2 colour is not a field of: ProductRevisionView."},
      {"<Modify targetRef='#place'>4 5 6</Modify>", "-Content=1 2 3 +Content=4 5 6"},
      {"<Modify targetRef='#graph' op='remove' attributeName='rootRefs' valueRefs='#bolt #use'/>",
       "-rootRefs=top bolt +rootRefs=top"},
      {"<Modify targetRef='#graph' op='remove' attributeName='rootRefs' valueRefs='#bolt'/>"
       "<Modify targetRef='#graph' op='remove' attributeName='rootRefs' valueRefs='#top'/>",
       "-rootRefs=top bolt"},
      {"<Modify targetRef='#graph' op='add' attributeName='rootRefs' valueRefs='#use' values='top data'/>",
       "-rootRefs=top bolt +rootRefs=top bolt use data"},
      // User data is identified by type and title.
      {"<Modify targetRef='#def' op='modifyUserData'><UserData type='sizes'><UserValue title='b' "
       "value='9'/><UserValue title='c' value='4'/></UserData></Modify>",
       "-title=b -value=2 -value=3 +title=c +value=4 +value=9"},
      {"<Modify targetRef='#def' op='modifyUserData'><UserData id='bolt' type='other'><UserValue title='b' "
       "value='9'/></UserData></Modify>",
       "+UserData +UserValue +id=id1 +title=b +type=other +value=9"},
      {"<Modify targetRef='#place' op='modifyUserData'><UserData type='sizes'/></Modify>", "",
       "!2 Target of ModifyUserData is not an AttribOwner"},
      // Only the operations directly below the root count.
      {"<DeltaOperationGroup><Delete targetRefs='#top'/></DeltaOperationGroup>", ""},
      // Labels
      {"<Modify targetRef='#x' attributeName='name' values='new'/><ExternalReference id='x'><ApplicationRef "
       "application='cad' label='7'/></ExternalReference>",
       "-name=top +name=new"},
      {"<Delete targetRefs='#x'/><ExternalReference id='x'><ApplicationRef application='cad' "
       "label='8'/></ExternalReference>",
       "", "2 Missing ApplicationRef in Master Document, element id x"},
      {"<Delete targetRefs='#x'/><ExternalReference id='x' type='ProductInstance'><ApplicationRef "
       "application='cad' label='7'/></ExternalReference>",
       "", "2 Missing ApplicationRef in Master Document, element id x"},
      {"<Modify targetRef='#x' attributeName='name' values='new'/><ExternalReference id='x' "
       "type='AttribOwner'><ApplicationRef application='cad' label='7'/></ExternalReference>",
       "-name=top +name=new"},
      {"<Delete targetRefs='#x'/><ExternalReference id='x' "
       "select='ProductDef[1]/UserData[1]'><ApplicationRef application='cad' label='8'/></ExternalReference>",
       "", "2 Missing ApplicationRef in Master Document, element id x"},
      {"<Delete targetRefs='#x'/><ExternalReference id='x' select='ProductDef[3]'/>", "",
       "2 Missing ApplicationRef in Master Document, element id x|!2 Failed to select sub-elements."},
      {"<Delete targetRefs='#x #y'/><ExternalReference id='x' select='ProductDef[1]/UserData[1]'/>"
       "<ExternalReference id='y' select='ProductDef[1]/InstanceGraph[1]/ProductRevisionView[1]'/>",
       "-UserData -UserValue -UserValue -UserValue -id=data -title=a -title=b -title=b -type=sizes -value=1 "
       "-value=2 -value=3",
       "2 Missing ApplicationRef in Master Document, element id x|2 Missing ApplicationRef in Master "
       "Document, element id y|!2 Another element has come to this place: #y"},
      {"<Add parentRef='#x'><ProductDef id='def2'/></Add><ExternalReference id='x'/>", "+ProductDef +id=def2",
       "2 Missing ApplicationRef in Master Document, element id x"},
      {"<Delete targetRefs='#group'/><DeltaOperationGroup id='group'/>", "",
       "!2 ExternalReference element expected but not found"},
  };
  for (Case const& each : cases) {
    SCOPED_TRACE(each.operations);
    // Two loads of the same text, because Apply changes its target and the comparison needs the
    // old state.
    std::unique_ptr<Object> const before = LoadDocumentOf(kTarget), target = LoadDocumentOf(kTarget);
    std::string const messages = JoinMessages(LoadDeltaOf(each.operations)->Apply(target.get(), nullptr));
    EXPECT_EQ(messages, each.messages);
    // The target is written out and read again first, so a change counts only if it reaches the
    // written text.
    EXPECT_EQ(DescribeChanges(*before, *LoadText(WriteText(*target), KeepUnknown())), each.changes);
  }
}

// A shortened instanceRefs gets a message that quotes what is left and what was deleted, and one
// that loses all its references is reported as gone. This holds for the Occurrence and the PathIs
// here; in the big table the instanceRefs of a ProductRevisionView is lost without a message. The
// document itself isn't compared.
TEST(ApplyDeltaTest, WarnsWhenAPathLosesAnInstance) {
  // "moved" and the PathIs both start with "drive", so one deletion can hit both. The PathIs has
  // no id, and messages call it by its element name.
  char const kPaths[] = R"(
<ProductRevisionView id="pump"><Occurrence id="moved" instanceRefs="#drive #seal"/></ProductRevisionView>
<ProductInstance id="drive"/><ProductInstance id="seal"/>
<ProductInstance id="nut"><VariantCondition><PathIs instanceRefs="#drive #nut"/></VariantCondition></ProductInstance>)";
  // In the third row "nut" takes the PathIs inside it along, so only "moved" is reported, and its
  // lost references are quoted in the order of the attribute, not in that of the Delete. In the
  // last row the Modify sets a whole new value, so the deletion gives no message.
  std::pair<char const*, char const*> const cases[] = {
      {"<Delete targetRefs='#seal'/>",
       "517 \"instanceRefs\" of \"moved\" is only \"#drive\" now: the delta deletes \"#seal\"."},
      {"<Delete targetRefs='#drive'/>",
       "517 \"instanceRefs\" of \"moved\" is only \"#seal\" now: the delta deletes \"#drive\".|"
       "517 \"instanceRefs\" of \"PathIs\" is only \"#nut\" now: the delta deletes \"#drive\"."},
      {"<Delete targetRefs='#nut #seal #drive'/>",
       "517 \"instanceRefs\" of \"moved\" is gone: the delta deletes \"#drive #seal\"."},
      {"<Delete targetRefs='#seal'/><Modify targetRef='#moved' attributeName='instanceRefs' values='#nut'/>",
       ""},
  };
  for (auto const& [operations, messages] : cases) {
    std::unique_ptr<Object> const target = LoadDocumentOf(kPaths);
    EXPECT_EQ(JoinMessages(LoadDeltaOf(operations)->Apply(target.get(), nullptr)), messages) << operations;
  }
}

// The ExternalReference asks for a ProductRevisionView, while an instance earlier in the document
// shares a label with it. The type has to decide between them.
TEST(ApplyDeltaTest, FindsAPartWhoseUseHasItsLabel) {
  char const kBoth[] = R"(
<ProductInstance><ApplicationRef application="erp" label="1" version="1"/><ApplicationRef application="old" label="2"/>
</ProductInstance>
<ProductRevisionView id="part"><ApplicationRef application="erp" label="1" version="2"/>
 <ApplicationRef application="pdm" label="3"/></ProductRevisionView>)";
  // The first label matches the instance down to the version, but the part only by application and
  // label. The second pair starts with a label that only the instance has, so the search mustn't
  // end there; the other one belongs to the part.
  for (std::string const labels :
       {"<ApplicationRef application='erp' label='1' version='1'/>",
        "<ApplicationRef application='old' label='2'/><ApplicationRef application='pdm' label='3'/>"}) {
    SCOPED_TRACE(labels);
    std::unique_ptr<Object> const target = LoadDocumentOf(kBoth);
    std::string const operations =
        "<Modify targetRef='#x' attributeName='name' values='nut'/><ExternalReference id='x' "
        "type='ProductRevisionView'>" +
        labels + "</ExternalReference>";
    EXPECT_EQ(JoinMessages(LoadDeltaOf(operations)->Apply(target.get(), nullptr)), "");
    String name;
    // No message isn't proof enough, since the instance could have been renamed instead. Reading
    // the name by the part's id rules that out.
    target->ResolveId("part")->GetAttributeValue("name", name);
    EXPECT_EQ(name, "nut");
  }
}

TEST(ApplyDeltaTest, FindsTheSecondUseOfAPartThatHasAnotherVersion) {
  // Applies one delta to a target whose second and third instances have the given versions. The
  // delta asks for version A, which neither call below uses, so the exact version is never found.
  auto const applyTo = [](std::string const& firstVersion, std::string const& secondVersion) {
    auto const makeUse = [](std::string const& version) {
      return "<ProductInstance><ApplicationRef label='1' version='" + version + "'/></ProductInstance>";
    };
    // The first instance has no label, so the labelled ones stand at positions 2 and 3 of the
    // graph but are the first and second with this label.
    std::unique_ptr<Object> const target =
        LoadDocumentOf("<ProductDef><ApplicationRef label='d'/><InstanceGraph><ProductInstance/>" +
                       makeUse(firstVersion) + makeUse(secondVersion) + "</InstanceGraph></ProductDef>");
    // The label "d" leads to the ProductDef, and select continues from there. The [2] counts only
    // instances that pass the condition before it, not all those in the graph.
    char const kOperations[] = R"(<Modify targetRef="#x" attributeName="name" values="second"/>
<ExternalReference id="x"
  select="InstanceGraph[1]/ProductInstance[ApplicationRef[not(@application)][@label='1'][@version='A']][2]">
 <ApplicationRef label="d"/></ExternalReference>)";
    std::string const messages = JoinMessages(LoadDeltaOf(kOperations)->Apply(target.get(), nullptr));
    Array<Object*> found;
    target->SelectElements("ProductDef/InstanceGraph/ProductInstance[3][@name='second']", found);
    // Ties both results together: the third instance has the new name exactly when there is no
    // message. A rename with a message fails here, and so does silence without a rename.
    EXPECT_EQ(found.GetSize() == 1, messages.empty());
    return messages;
  };
  // Both labelled instances have the same version B, so counting them still works and the second
  // one is renamed. With B and C the versions differ and nothing is selected.
  EXPECT_EQ(applyTo("B", "B"), "");
  EXPECT_EQ(applyTo("B", "C"), "!2 Failed to select sub-elements.") << "either may be meant";
}

// A move can save an element from a deletion: "place" goes to "graph" although "use", which held
// it, is deleted. If the move fails, the old owner has to stay for it: with the unknown "#nobody"
// as new owner, "use" survives its own deletion and still holds "place".
TEST(ApplyDeltaTest, MovesElements) {
  struct Move {
    char const* element;
    char const* operations;
    char const* owner;  // null for the document itself
    char const* messages = "";
  } const moves[] = {
      {"data", "<Modify targetRef='#data' op='setOwner' valueRefs='#top'/>", "top"},
      {"def2", "<Add><ProductDef id='def2'/></Add><Modify targetRef='#def2' op='setOwner'/>", nullptr},
      {"data",
       "<Add><ProductDef id='def2'/></Add><Modify targetRef='#data' op='setOwner' valueRefs='#def2'/>",
       "def2"},
      {"place", "<Delete targetRefs='#use'/><Modify targetRef='#place' op='setOwner' valueRefs='#graph'/>",
       "graph"},
      // An impossible move changes nothing.
      {"data", "<Modify targetRef='#data' op='setOwner' valueRefs='#nobody'/>", "def",
       "526 No objects selected: #nobody"},
      {"place", "<Modify targetRef='#place' op='setOwner' valueRefs='#data'/>", "use",
       "!2 Cannot add child of type: Transform to parent of type: UserData."},
      {"graph", "<Modify targetRef='#graph' op='setOwner' valueRefs='#top'/>", "def",
       "!2 Cannot set the owner to be this Object."},
      {"place",
       "<Add parentRef='#use'><Transform>4 5 6</Transform></Add><Modify targetRef='#place' op='setOwner' "
       "valueRefs='#data'/>",
       "use",
       "!2 Cannot add child of type: Transform to parent of type: UserData.|!2 Cannot add child of type: "
       "Transform to parent of type: ProductInstance."},
      {"data", "<Delete targetRefs='#graph'/><Modify targetRef='#data' op='setOwner' valueRefs='#top'/>",
       "def", "!2 The new owner isn't in the target."},
      {"place", "<Delete targetRefs='#use'/><Modify targetRef='#place' op='setOwner' valueRefs='#nobody'/>",
       "use", "526 No objects selected: #nobody|!2 The new owner isn't in the target."},
      {"place",
       "<Delete targetRefs='#use'/><Modify targetRef='#place' op='setOwner' valueRefs='#nobody'/>"
       "<Add parentRef='#graph'><ProductInstance id='use'/></Add>",
       "use", "526 No objects selected: #nobody|!2 The new owner isn't in the target."},
      // The graph can't be moved, and is deleted. It comes back for "size", which was moved inside it.
      {"size",
       "<Delete targetRefs='#graph'/><Modify targetRef='#graph' op='setOwner' valueRefs='#data'/>"
       "<Modify targetRef='#size' op='setOwner' valueRefs='#top'/>",
       "bolt",
       "!2 Cannot add child of type: InstanceGraph to parent of type: UserData.|!2 The new owner isn't in "
       "the "
       "target."},
  };
  for (Move const& each : moves) {
    SCOPED_TRACE(each.operations);
    std::unique_ptr<Object> const target = LoadDocumentOf(kTarget);
    EXPECT_EQ(JoinMessages(LoadDeltaOf(each.operations)->Apply(target.get(), nullptr)), each.messages);
    Object const* const element = target->ResolveId(each.element);
    // Ends the whole test, not just the row, since the next line would dereference null.
    ASSERT_TRUE(element);
    EXPECT_EQ(element->GetOwner(), each.owner ? target->ResolveId(each.owner) : target.get());
  }
}

// The old "use" is to be deleted and a new one brings the same id, but the failed move of "place"
// keeps the old one alive. It keeps its id as well, so the new instance becomes "id1", and each
// reference must follow the element it means.
TEST(ApplyDeltaTest, TellsNewElementsFromThoseThatStayAfterAll) {
  std::unique_ptr<Object> const target = LoadDocumentOf(kTarget);
  char const kOperations[] =
      "<Add parentRef='#graph'><ProductInstance id='use'/><ProductRevisionView id='new' "
      "instanceRefs='use'/></Add>"
      "<Delete targetRefs='#use'/><Modify targetRef='#place' op='setOwner' valueRefs='#nobody'/>"
      "<Modify targetRef='#bolt' attributeName='instanceRefs' values='use'/>";
  LoadDeltaOf(kOperations)->Apply(target.get(), nullptr);
  auto const getInstances = [&](char const* part) {
    String text;
    target->ResolveId(part)->GetAttributeValue("instanceRefs", text);
    return ToUtf8(text.View());
  };
  // "top" had its reference before the delta, so it still names the old instance. "new" came with
  // the delta and "bolt" got its value from a Modify in it, so both name the new one.
  EXPECT_EQ(getInstances("top"), "use");
  EXPECT_EQ(getInstances("new"), "id1");
  EXPECT_EQ(getInstances("bolt"), "id1");
}

// The new instance needs another id, because "use" is taken. "id1" is free once its element is
// deleted, but partRef of the old "use" was written for that element and would lead to the new
// instance if it got this id. So "id2" is expected.
TEST(ApplyDeltaTest, GivesNoIdThatAnotherElementHadBefore) {
  std::unique_ptr<Object> const target = LoadDocumentOf(
      "<ProductDef id='def'><InstanceGraph id='graph'><ProductInstance id='use' partRef='#id1'/>"
      "<ProductRevisionView id='id1'/></InstanceGraph></ProductDef>");
  delete target->ResolveId("id1");
  char const kOperations[] = "<Add parentRef='#graph'><ProductInstance id='use'/></Add>";
  EXPECT_EQ(JoinMessages(LoadDeltaOf(kOperations)->Apply(target.get(), nullptr)), "");
  EXPECT_FALSE(target->ResolveId("id1")) << "to which a reference may still lead";
  EXPECT_TRUE(target->ResolveId("id2"));
}

// Neither element has an id, so the path goes by position: the first star is "Tin" and the second
// "Varnish".
TEST(ApplyDeltaTest, WritesTheFirstIdOfAnElementThatNoClassDescribes) {
  std::unique_ptr<Object> const target =
      LoadText(WrapElements("<c:Tin xmlns:c='urn:coats'><c:Varnish/></c:Tin>"), KeepUnknown());
  char const kOperations[] =
      "<Modify op='add' targetRef='#ORVANE(ORVANE-doc/*/*)' attributeName='id' values='new'/>";
  EXPECT_EQ(JoinMessages(LoadDeltaOf(kOperations)->Apply(target.get(), nullptr)), "");
  EXPECT_NE(WriteText(*target).find("Varnish id=\"new\""), std::string::npos);
}

// In a reference "%41" is the encoded form of "A", so "#a%41" would be decoded to "aA" and miss
// the element. The percent sign itself has to be encoded, as "%25", when partRef takes over the
// id.
TEST(ApplyDeltaTest, LeadsToIdsThatAReferenceHasToEncode) {
  std::unique_ptr<Object> const target = LoadDocumentOf(
      "<ProductDef id='def'><InstanceGraph id='graph'><ProductRevisionView id='a%41'>"
      "<ApplicationRef application='cad' label='7'/></ProductRevisionView></InstanceGraph></ProductDef>");
  char const kOperations[] =
      "<Add parentRef='#graph'><ProductInstance id='use' partRef='#x'/></Add><ExternalReference id='x'>"
      "<ApplicationRef application='cad' label='7'/></ExternalReference>";
  EXPECT_EQ(JoinMessages(LoadDeltaOf(kOperations)->Apply(target.get(), nullptr)), "");
  // Follows the reference and compares addresses, so the test doesn't depend on how the id is
  // written in partRef.
  Reference part;
  target->ResolveId("use")->ResolveAttributeValue("partRef", part, nullptr);
  EXPECT_EQ(part.GetHandle().GetObject(), target->ResolveId("a%41"));
}

// Uses real files, since relative references depend on where a document lies. The steps build on
// each other: the target is changed and saved elsewhere, then gets lost references, then is copied
// and changed again.
TEST(ApplyDeltaTest, LeadsToOtherDocumentsWhereverTheTargetIsSaved) {
  TemporaryFolder folder;
  std::filesystem::create_directories(folder / "new");
  folder.Write("lib.xml", WrapElements("<ProductRevisionView id='bolt'/>"));
  auto const load = [&](std::string const& file) {
    Object* document = nullptr;
    EXPECT_EQ(JoinMessages(LoadDocument(file.c_str(), Configuration(), document)), "");
    return std::unique_ptr<Object>(document);
  };
  std::unique_ptr<Object> const target =
      load(folder.Write("a.xml", WrapElements("<ProductInstance id='i'/>")));
  // Leads to lib.xml in three ways: the partRef of a new instance, the location of a new
  // Representation and the partRef of an instance that was there before.
  char const kOperations[] = R"(<Add><ProductInstance partRef="lib.xml#bolt"/><ProductRevisionView>
                                  <Representation location="lib.xml"/></ProductRevisionView></Add>
                                <Modify targetRef="#i" attributeName="partRef" values="lib.xml#bolt"/>)";
  EXPECT_EQ(JoinMessages(LoadDeltaOf(kOperations)->Apply(target.get(), nullptr)), "");
  // Seen from the folder "new", the plain name "lib.xml" would mean new/lib.xml, which doesn't
  // exist. The saved references must lead back to the file beside the first a.xml, and the load
  // below expects no message.
  EXPECT_EQ(JoinMessages(target->Save((folder / "new/a.xml").c_str(), nullptr)), "");
  load(folder / "new/a.xml");

  char const kLost[] =
      R"(<Add><ProductInstance id="j" partRef="gone.xml#a"/><ProductInstance partRef="gone.xml#b"/></Add>)";
  EXPECT_EQ(LoadDeltaOf(kLost)->Apply(target.get(), nullptr).NumberOfErrors(), 1) << "for one document";
  // A document loaded from text has no folder in which gone.xml could be looked up, so nothing is
  // reported. The temporary target lives until the end of this statement, long enough for Apply.
  EXPECT_EQ(JoinMessages(LoadDeltaOf(kLost)->Apply(LoadDocumentOf("").get(), nullptr)), "") << "lies nowhere";
  Object* copy = nullptr;
  ASSERT_TRUE(target->Copy(copy, Object::kCopyDeep).Ok());
  // The copy was never loaded from a file or saved itself, and yet it reports the lost file as the
  // target does.
  std::unique_ptr<Object> const variant(copy);
  EXPECT_EQ(LoadDeltaOf(kLost)->Apply(variant.get(), nullptr).NumberOfErrors(), 1)
      << "follows its references";
  // Relies on "j", which kLost added to the target above. Its partRef still names gone.xml, but
  // that alone gives no message when the delta doesn't mention the file.
  char const kOther[] = R"(<Modify targetRef="#j" attributeName="name" values="nut"/>)";
  EXPECT_EQ(JoinMessages(LoadDeltaOf(kOther)->Apply(target.get(), nullptr)), "") << "names no document";
}

// Even a delta without operations reports the missing target, so the check doesn't wait for an
// operation that needs it.
TEST(ApplyDeltaTest, RefusesAMissingTarget) {
  EXPECT_EQ(JoinMessages(LoadDeltaOf("")->Apply(nullptr, nullptr)), "!19 target");
}

// The target is one element inside a document. An Add without parentRef puts its element directly
// into the target, here "graph". "#def" lies outside and owns the target, so deleting it would
// take the target away; this is refused with two messages.
TEST(ApplyDeltaTest, ChangesAPartOfADocument) {
  std::unique_ptr<Object> const document = LoadDocumentOf(kTarget);
  Object* const graph = document->ResolveId("graph");
  char const kOperations[] = R"(<Add><ProductRevisionView id="new"/></Add><Delete targetRefs="#def"/>)";
  EXPECT_EQ(JoinMessages(LoadDeltaOf(kOperations)->Apply(graph, nullptr)),
            "!2 Delta must not reference other documents|!2 The target itself must stay.");
  // Stops before the next line dereferences null. The new element is there although the Delete
  // beside it was refused.
  ASSERT_TRUE(document->ResolveId("new"));
  EXPECT_EQ(document->ResolveId("new")->GetOwner(), graph);
}

}  // namespace
}  // namespace orvane_api
