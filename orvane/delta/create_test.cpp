/*
 * Tests how ORVANEDelta::Create compares a master with a modified document, and what
 * ORVANEDelta::Apply does with the result. The table test checks the messages and the text of the
 * delta, then applies it to the master and compares that with the modified document in canonical
 * form. Later tests apply deltas to a third document with other ids or versions, or save documents
 * to files and check that references between them still lead to the right element. Create hands
 * its delta back through a pointer reference, and Apply changes its target in place, so the
 * document to compare with is loaded separately.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <string>

#include "orvane/core/testing/temporary_folder.h"
#include "orvane/delta/testing/canonical_form.h"
#include "orvane/delta/testing/delta_documents.h"

namespace orvane_api {
namespace {

/// The operations of a delta as it is written, in one line and with single quotes.
std::string Describe(orvane60::ORVANEDelta const& delta) {
  std::string text = WriteText(delta);
  // The search for '>' starts at the root's own tag, so a '>' before it, such as the end of an XML
  // declaration, isn't taken for the end of that tag.
  text = text.substr(text.find('>', text.find("<ORVANEDelta")) + 1);
  // The end tag is looked up in the text already cut at the front, so the offset fits. Even an
  // empty delta has to be written with a separate end tag: without one, find returns npos and
  // resize throws std::length_error.
  text.resize(text.find("</ORVANEDelta>"));
  // Only line breaks go. Spaces used as indentation would stay and break the comparison with the
  // expected strings.
  std::erase(text, '\n');
  // Double quotes are replaced in content as well as around attributes, so the expected strings
  // need no backslashes. The price is that a double quote and a single quote in a value look the
  // same here.
  std::ranges::replace(text, '"', '\'');
  return text;
}

// Settings of one case, copied into a Configuration by the loop at the end of the table test. The
// members have defaults, so a case can name just the ones it needs, as in {.labels = "element"}.
struct Options {
  char const* labels = "";
  // The cases use both "SINGLE" and "single" and expect the same style of operations, so the
  // letter case of the value must not matter.
  char const* userData = "";
  // With "TRUE", an ExternalReference names the type of its element even where the label is
  // unique. Otherwise the type is expected just where elements of two types share a label, as the
  // ProductDef and the Option with label 1 of "cad" do.
  char const* types = "";
};

// One row of the table test. Both documents are given without the ORVANE root element, which the
// loading helper has to supply. The last two members have defaults, so a plain case ends after its
// operations.
struct Case {
  char const* master;
  char const* modified;
  // Must match what Describe returns exactly: no line breaks, single quotes, and start and end
  // tags even for empty elements.
  char const* operations;
  // Messages from Create. A message doesn't mean that there is no delta: the case with two values
  // titled "a" expects a "!2" message and two operations.
  char const* messages = "";
  Options options = {};
};

// Each case is checked twice: by the text of the delta, and by applying it. The text alone
// wouldn't show whether its references can be resolved, and applying it alone wouldn't show
// whether the delta is as small as it should be, for example whether it repeats unchanged values.
TEST(CreateDeltaTest, WritesTheDifference) {
  // The form of a reference depends on the id. A plain id gives '#d', but '1/A' holds a slash and
  // needs a path with [@id='1/A'], and an id with an apostrophe is passed over for positions from
  // the root. Paths are escaped as parts of a URI: the title '50% #1' becomes '50%25%20%231', with
  // %25 for the percent sign, %20 for the space and %23 for the hash. With userData "single",
  // steps name the type and title, and a position is added just where these are ambiguous, as in
  // UserValue[@title='a'][2].
  Case const cases[] = {
      {"<ProductDef id='d' name='x'/>", "<ProductDef name='x' id='d'/>", ""},
      {"<ProductDef id='d'><InstanceGraph id='g'><Transform "
       "id='t'>1</Transform></InstanceGraph></ProductDef>",
       "<ProductDef id='d'><InstanceGraph id='g'><Transform id='t' "
       "type='general'>1</Transform></InstanceGraph></ProductDef>",
       ""},
      // A number without a default can change from unset to 0, and from 1 to unset.
      {"<ProductDef id='d'><UserData id='u'><UserValue title='a' value='1' "
       "minInclusive='1'/></UserData></ProductDef>",
       "<ProductDef id='d'><UserData id='u'><UserValue title='a' value='1' "
       "maxInclusive='0'/></UserData></ProductDef>",
       "<Modify op='add' targetRef='#ORVANE(ORVANE-doc///*[@id='u']/UserValue[1])' "
       "attributeName='maxInclusive' "
       "values='0'></Modify><Modify op='delete' targetRef='#ORVANE(ORVANE-doc///*[@id='u']/UserValue[1])' "
       "attributeName='minInclusive'></Modify>"},
      {"<ProductDef id='d' name='x' catalogueId='1'/>", "<ProductDef id='d' name='y' subType='2'/>",
       "<Modify targetRef='#d' attributeName='name' values='y'></Modify>"},
      // Whole trees, and elements that move out of them or into them.
      {"<ProductDef id='d'/>",
       "<ProductDef id='d'><UserData id='u'><UserValue title='a' value='1'/></UserData></ProductDef>",
       "<Add parentRef='#d'><UserData id='u'><UserValue title='a' value='1'></UserValue></UserData></Add>"},
      {"<ProductDef id='d'><UserData id='u'><UserValue title='a' value='1'/></UserData></ProductDef>",
       "<ProductDef id='d'/>", "<Delete targetRefs='#u'></Delete>"},
      {"<ProductDef id='d'><UserData id='u'/></ProductDef>",
       "<ProductDef id='e'><UserData id='u'/></ProductDef>",
       "<Add><ProductDef id='e'></ProductDef></Add><Delete targetRefs='#d'></Delete><Modify op='setOwner' "
       "targetRef='#u' valueRefs='#e'></Modify>"},
      // Nothing can name the new owner here, so the element is deleted and added anew.
      {"<ProductDef id='d'><UserData id='u'/></ProductDef>",
       "<ProductDef id='d'/><ProductDef name='new'><UserData id='u'/></ProductDef>",
       "<Add><ProductDef name='new'><UserData id='u'></UserData></ProductDef></Add><Delete "
       "targetRefs='#u'></Delete>"},
      // Deleting an element removes the references to it. Any other change writes the whole list.
      {"<ProductDef id='d'><InstanceGraph id='g' rootRefs='a b'><ProductRevisionView "
       "id='a'/><ProductRevisionView id='b'/></InstanceGraph></ProductDef>",
       "<ProductDef id='d'><InstanceGraph id='g' rootRefs='b'><ProductRevisionView "
       "id='b'/></InstanceGraph></ProductDef>",
       "<Delete targetRefs='#a'></Delete>"},
      {"<ProductDef id='d'><InstanceGraph id='g' rootRefs='a b'><ProductRevisionView "
       "id='a'/><ProductRevisionView id='b'/></InstanceGraph></ProductDef>",
       "<ProductDef id='d'><InstanceGraph id='g' rootRefs='b a'><ProductRevisionView "
       "id='a'/><ProductRevisionView id='b'/></InstanceGraph></ProductDef>",
       "<Modify targetRef='#g' attributeName='rootRefs' values='b a'></Modify>"},
      // The type tells how to read the content, so the content is set again.
      {"<ProductDef id='d'><InstanceGraph id='g'><Transform id='t' type='translate'>1 2 "
       "3</Transform></InstanceGraph></ProductDef>",
       "<ProductDef id='d'><InstanceGraph id='g'><Transform id='t' type='scale'>1 2 "
       "3</Transform></InstanceGraph></ProductDef>",
       "<Modify targetRef='#t' attributeName='type' values='scale'></Modify><Modify "
       "targetRef='#t'>1</Modify>"},
      // Files may have any name, and their elements say whether to load them.
      {"<ProductDef id='d'><Representation id='r' location='a.stl'/><Representation id='s' load='true'/>"
       "<Representation id='t' load='true'/></ProductDef>",
       "<ProductDef id='d'><Representation id='r' location='50%2525.stl' load='true'/><Representation "
       "id='s'/><Representation id='t' load='true' location='a.stl'/></ProductDef>",
       "<Modify targetRef='#r' attributeName='location' values='50%2525.stl'></Modify><Modify targetRef='#r' "
       "attributeName='load' values='true'></Modify><Modify op='delete' targetRef='#s' "
       "attributeName='load'></Modify><Modify op='add' targetRef='#t' attributeName='location' "
       "values='a.stl'></Modify>"},
      // Elements without an id are named by their positions.
      {"<ProductDef id='d'><UserData><UserValue title='a' value='1'/><UserValue title='b' "
       "value='2'/></UserData></ProductDef>",
       "<ProductDef id='d'><UserData><UserValue title='a' value='1'/><UserValue title='b' "
       "value='3'/></UserData></ProductDef>",
       "<Modify targetRef='#ORVANE(ORVANE-doc///*[@id='d']/UserData[1]/UserValue[2])' attributeName='value' "
       "values='3'></Modify>"},
      {"<ProductDef><UserData/><UserData type='a'/></ProductDef>",
       "<ProductDef><UserData/><UserData type='b'/></ProductDef>",
       "<Modify targetRef='#ORVANE(ORVANE-doc/ProductDef[1]/UserData[2])' attributeName='type' "
       "values='b'></Modify>"},
      {"<ProductDef id='it&apos;s'><UserData type='a'/></ProductDef>",
       "<ProductDef id='it&apos;s'><UserData type='b'/></ProductDef>",
       "<Modify targetRef='#ORVANE(ORVANE-doc/ProductDef[1]/UserData[1])' attributeName='type' "
       "values='b'></Modify>"},
      // All changed values of an element in one operation
      {"<ProductDef id='d'><UserData type='t'><UserValue title='a' value='1' format='f'/><UserValue "
       "title='b' value='2'/></UserData></ProductDef>",
       "<ProductDef id='d'><UserData type='t'><UserValue title='a' value='3' format='f'/><UserValue "
       "title='b' value='4'/></UserData></ProductDef>",
       "<Modify op='modifyUserData' targetRef='#d'><UserData type='t'><UserValue title='a' format='f' "
       "value='3'></UserValue><UserValue title='b' value='4'></UserValue></UserData></Modify>",
       "",
       {.userData = "SINGLE"}},
      {"<ProductDef id='d'><UserData type='t'><UserValue title='b' value='2'/></UserData></ProductDef>",
       "<ProductDef id='d'><UserData type='t'><UserValue title='a' value='1'/><UserValue title='b' "
       "value='2'/></UserData></ProductDef>",
       "<Add parentRef='#ORVANE(ORVANE-doc///*[@id='d']/UserData[@type='t'])'><UserValue title='a' "
       "value='1'></UserValue></Add>",
       "",
       {.userData = "single"}},
      {"<ProductDef id='d'><UserData type='t'><UserValue title='a' value='1'/><UserValue title='50% #1' "
       "value='2'/></UserData></ProductDef>",
       "<ProductDef id='d'><UserData type='t'><UserValue title='a' value='1'/></UserData></ProductDef>",
       "<Delete targetRefs='#ORVANE(ORVANE-doc///*[@id='d']/UserData[@type='t']/"
       "UserValue[@title='50%25%20%231'])'></Delete>",
       "",
       {.userData = "single"}},
      {"<ProductDef id='d'><UserData type='t'/><UserData><UserValue value='1'/></UserData></ProductDef>",
       "<ProductDef id='d'><UserData type='t'/><UserData/></ProductDef>",
       "<Delete targetRefs='#ORVANE(ORVANE-doc///*[@id='d']/UserData[not(@type)]/"
       "UserValue[not(@title)])'></Delete>",
       "",
       {.userData = "single"}},
      {"<ProductDef id='d'><UserData type='t'><UserValue title='b' value='2'/></UserData></ProductDef>",
       "<ProductDef id='d'><UserData type='s'/><UserData type='t'><UserValue title='b' "
       "value='2'/></UserData></ProductDef>",
       "<Add parentRef='#d'><UserData type='s'></UserData></Add>",
       "",
       {.userData = "single"}},
      {"<ProductDef id='d'><UserData type='t'><UserValue title='a' value='1'><UserList "
       "id='l'/></UserValue></UserData></ProductDef>",
       "<ProductDef id='d'><UserData type='t'><UserValue title='a' value='2'><UserList "
       "id='l'/></UserValue></UserData></ProductDef>",
       "<Modify op='modifyUserData' targetRef='#d'><UserData type='t'><UserValue title='a' "
       "value='2'></UserValue></UserData></Modify>",
       "",
       {.userData = "single"}},
      {"<ProductDef id='d'><UserData type='t'><UserValue title='a' value='1'/><UserValue title='a' "
       "value='2'/></UserData></ProductDef>",
       "<ProductDef id='d'><UserData type='t'><UserValue title='a' value='3'/><UserValue title='a' "
       "value='4'/></UserData></ProductDef>",
       "<Modify targetRef='#ORVANE(ORVANE-doc///*[@id='d']/UserData[@type='t']/UserValue[@title='a'][1])' "
       "attributeName='value' values='3'></Modify>"
       "<Modify targetRef='#ORVANE(ORVANE-doc///*[@id='d']/UserData[@type='t']/UserValue[@title='a'][2])' "
       "attributeName='value' values='4'></Modify>",
       "!2 A UserValue with title, \"a\", already exists.",
       {.userData = "single"}},
      {"<ProductDef id='d'><UserData id='a' type='t'/><UserData id='b'><UserValue title='a' "
       "value='1'/></UserData>"
       "</ProductDef>",
       "<ProductDef id='d'><UserData id='a'/><UserData id='b'><UserValue title='a' "
       "value='2'/></UserData></ProductDef>",
       "<Modify op='delete' targetRef='#a' attributeName='type'></Modify><Modify "
       "targetRef='#ORVANE(ORVANE-doc///*[@id='b']/UserValue[@title='a'])' attributeName='value' "
       "values='2'></Modify>",
       "",
       {.userData = "single"}},
      {"<ProductDef id='1/A'/>",
       "<ProductDef id='1/A' name='x'/>",
       "<Modify op='add' targetRef='#ORVANE(ORVANE-doc///*[@id='1/A'])' attributeName='name' "
       "values='x'></Modify>",
       "",
       {}},
      // In a copy, other labels may come first, so none is named by its position.
      {"<ProductDef id='d'><ApplicationRef application='a' label='1/2' version='3'/><ApplicationRef "
       "label='4'/></ProductDef>",
       "<ProductDef id='d'><ApplicationRef application='a' label='1/2' version='3'/></ProductDef>",
       "<Delete "
       "targetRefs='#ORVANE(ORVANE-doc///*[@id='d']/ApplicationRef[not(@application)][@label='4'])'></"
       "Delete>",
       "",
       {}},
      // XPath can't quote this label.
      {"<ProductDef id='d'><ApplicationRef application='a' label='5&apos;-3&quot;'/></ProductDef>",
       "<ProductDef id='d'/>",
       "<Delete targetRefs='#ORVANE(ORVANE-doc///*[@id='d']/ApplicationRef[1])'></Delete>",
       "",
       {}},
      // By labels, whatever the ids are
      {"<ProductDef id='d'><ApplicationRef application='cad' label='1'/><UserData id='u' "
       "type='a'/></ProductDef>",
       "<ProductDef id='e' name='x'><ApplicationRef application='cad' label='1'/><UserData id='v' "
       "type='b'/><InstanceGraph id='g' attributeRefs='v'/></ProductDef>",
       "<Add parentRef='#master1'><InstanceGraph id='g' attributeRefs='master2'></InstanceGraph></Add>"
       "<Modify op='add' targetRef='#master1' attributeName='name' values='x'></Modify><Modify "
       "targetRef='#master2' attributeName='type' values='b'></Modify><ExternalReference id='master1'>"
       "<ApplicationRef application='cad' label='1'></ApplicationRef></ExternalReference><ExternalReference "
       "id='master2' "
       "select='UserData[1]'><ApplicationRef application='cad' "
       "label='1'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element"}},
      // Two uses of one part. In a copy, new elements come last.
      {"<ProductDef><InstanceGraph><ApplicationRef label='g'/><ProductInstance><ApplicationRef "
       "label='1'/></ProductInstance>"
       "<ProductInstance quantity='2'><ApplicationRef "
       "label='1'/></ProductInstance></InstanceGraph></ProductDef>",
       "<ProductDef><InstanceGraph><ApplicationRef label='g'/><ProductInstance><ApplicationRef "
       "label='1'/></ProductInstance>"
       "<ProductInstance quantity='3'><ApplicationRef "
       "label='1'/></ProductInstance></InstanceGraph></ProductDef>",
       "<Modify targetRef='#master1' attributeName='quantity' values='3'></Modify><ExternalReference "
       "id='master1' "
       "select='ProductInstance[ApplicationRef[not(@application)][@label='1'][not(@version)]][2]'><"
       "ApplicationRef "
       "label='g'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element"}},
      // An element in the first use is named by the use's label if no outer element has a label.
      {"<ProductDef><InstanceGraph><ProductInstance><ApplicationRef "
       "label='1'/><Transform>1 0 0</Transform></ProductInstance>"
       "<ProductInstance><ApplicationRef label='1'/></ProductInstance></InstanceGraph></ProductDef>",
       "<ProductDef><InstanceGraph><ProductInstance><ApplicationRef "
       "label='1'/></ProductInstance>"
       "<ProductInstance><ApplicationRef label='1'/></ProductInstance></InstanceGraph></ProductDef>",
       "<Delete targetRefs='#master1'></Delete><ExternalReference id='master1' "
       "select='Transform[1]'><ApplicationRef label='1'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element"}},
      // So is the first `UserData` with a label: its own step names the type instead.
      {"<ProductDef><ApplicationRef label='d'/><UserData type='t'><ApplicationRef label='1'/></UserData>"
       "<UserData type='t'><ApplicationRef label='1'/></UserData></ProductDef>",
       "<ProductDef><ApplicationRef label='d'/></ProductDef>",
       "<Delete targetRefs='#master1'></Delete><Delete targetRefs='#master2'></Delete><ExternalReference "
       "id='master1'><ApplicationRef label='1'></ApplicationRef></ExternalReference><ExternalReference "
       "id='master2' select='UserData[@type='t'][2]'><ApplicationRef "
       "label='d'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element", .userData = "single"}},
      // In a copy, the labelled `UserData` may come last, so only those without labels are counted.
      {"<ProductDef id='d'><ApplicationRef label='1'/><UserData type='t'><ApplicationRef "
       "label='2'/></UserData><UserData type='t'><UserValue title='a' value='1'/></UserData></ProductDef>",
       "<ProductDef id='d'><ApplicationRef label='1'/><UserData type='t'><ApplicationRef "
       "label='2'/></UserData><UserData type='t'><UserValue title='a' value='2'/></UserData></ProductDef>",
       "<Modify targetRef='#master1' attributeName='value' values='2'></Modify><ExternalReference "
       "id='master1' "
       "select='UserData[not(ApplicationRef)][1]/UserValue[@title='a']'><ApplicationRef "
       "label='1'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element", .userData = "single"}},
      {"<ProductDef id='d'><ApplicationRef application='cad' label='1'/></ProductDef><Option "
       "id='o'><ApplicationRef application='cad' label='1'/></Option>",
       "<ProductDef id='d' name='x'><ApplicationRef application='cad' label='1'/></ProductDef><Option "
       "id='o'><ApplicationRef application='cad' label='1'/></Option>",
       "<Modify op='add' targetRef='#master1' attributeName='name' values='x'></Modify><ExternalReference "
       "id='master1' type='ProductDef'><ApplicationRef application='cad' "
       "label='1'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element"}},
      {"<ProductDef id='d'><ApplicationRef application='cad' label='1'/></ProductDef>",
       "<ProductDef id='d' name='x'><ApplicationRef application='cad' label='1'/></ProductDef>",
       "<Modify op='add' targetRef='#master1' attributeName='name' values='x'></Modify><ExternalReference "
       "id='master1' type='ProductDef'><ApplicationRef application='cad' "
       "label='1'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element", .types = "TRUE"}},
      {"<ProductInstance id='a'/><ProductInstance id='b'><ApplicationRef label='2'/></ProductInstance>"
       "<ProductRevisionView id='p' instanceRefs='a'><ApplicationRef label='1'/></ProductRevisionView>",
       "<ProductInstance id='a'/><ProductInstance id='b'><ApplicationRef label='2'/></ProductInstance>"
       "<ProductRevisionView id='p' instanceRefs='a b'><ApplicationRef label='1'/></ProductRevisionView>",
       "<Modify op='add' targetRef='#master1' attributeName='instanceRefs' values='b'></Modify>"
       "<ExternalReference id='b'><ApplicationRef label='2'></ApplicationRef></ExternalReference>"
       "<ExternalReference id='master1'><ApplicationRef label='1'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element"}},
      {"<ProductDef id='d'><ApplicationRef application='cad' label='1'/></ProductDef>",
       "<ProductDef id='d'><ApplicationRef application='cad' label='2'/></ProductDef>",
       "<Add><ProductDef id='d'><ApplicationRef application='cad' label='2'></ApplicationRef></ProductDef>"
       "</Add><Delete targetRefs='#master1'></Delete><ExternalReference id='master1'><ApplicationRef "
       "application='cad' label='1'></ApplicationRef></ExternalReference>",
       "",
       {.labels = "element"}},
  };
  for (Case const& each : cases) {
    // A failure is reported with the modified document, as the line number is the same for all
    // cases.
    SCOPED_TRACE(each.modified);
    // Made anew for each case, so that no setting carries over to the next one.
    Configuration options;
    options.Set("delta/compare/label/type", each.options.labels);
    options.Set("delta/create/modify/user_data", each.options.userData);
    options.Set("delta/create/modify/external_reference_type", each.options.types);
    std::unique_ptr<Object> const master = LoadDocumentOf(each.master),
                                  modified = LoadDocumentOf(each.modified);
    orvane60::ORVANEDelta* delta = nullptr;
    // EXPECT_EQ goes on after a mismatch, so a wrong message doesn't hide what the operations look
    // like.
    EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, &options)),
              each.messages);
    // Describe and Apply need a delta. ASSERT_TRUE returns from the whole test function, so the
    // cases after a failing one don't run.
    ASSERT_TRUE(delta);
    EXPECT_EQ(Describe(*delta), each.operations);
    // This changes the master itself, so the delta must have been made before. The options are the
    // ones that Create got.
    delta->Apply(master.get(), &options);
    // Ids are hidden because elements matched by labels keep the ids of the master. In the case
    // with label 1 of "cad", the master has 'd' and 'u' and the modified document 'e' and 'v', and
    // the expected delta changes neither id.
    EXPECT_EQ(CanonicalForm::Of(*master, CanonicalForm::kHideIds),
              CanonicalForm::Of(*modified, CanonicalForm::kHideIds));
  }
}

// The same ids stand for different parts in the three documents. In the master, 'a' is the bolt
// and 'b' the nut; in the target, 'c' is the bolt and 'a' the nut. A delta that went by ids would
// delete the nut of the target instead of its bolt.
TEST(CreateDeltaTest, GoesByLabelsWhateverIdsTheTargetHas) {
  auto const write = [](std::string const& name, std::string const& attributes, std::string const& label) {
    return "<" + name + " " + attributes + "><ApplicationRef label='" + label + "'/></" + name + ">";
  };
  // The name repeats the label, so the parts can still be told apart by an attribute when the
  // comparison hides the ids.
  auto const writePart = [&](std::string const& id, std::string const& label) {
    return write("ProductRevisionView", "id='" + id + "' name='" + label + "'", label);
  };
  // Adds one labelled use after the parts. Its partRef is what the delta has to change, and 'used'
  // is an id in that same document.
  auto const load = [&](std::string const& parts, std::string const& used) {
    return LoadDocumentOf(parts + write("ProductInstance", "id='i' partRef='#" + used + "'", "use"));
  };
  // Three changes in one: the bolt goes, the washer comes with the id 'c', and the use moves from
  // the bolt to the nut.
  std::unique_ptr<Object> const master = load(writePart("a", "bolt") + writePart("b", "nut"), "a"),
                                modified = load(writePart("b", "nut") + writePart("c", "washer"), "b");
  // Just the target has this use, so the delta can't know of it. It refers to 'c', which is the
  // bolt in the target but the washer in the modified document.
  std::string const spare = write("ProductInstance", "id='j' partRef='#c'", "spare");
  // The spare use has lost its partRef in the expected document, since deleting the bolt removes
  // the references to it. It must not end up with the washer, although that is added under the id
  // that the bolt had.
  std::unique_ptr<Object> const target = load(writePart("c", "bolt") + writePart("a", "nut") + spare, "c"),
                                expected = load(writePart("a", "nut") + writePart("c", "washer") +
                                                    write("ProductInstance", "id='j'", "spare"),
                                                "a");
  Configuration options;
  options.Set("delta/compare/label/type", "element");
  orvane60::ORVANEDelta* delta = nullptr;
  EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, &options)), "");
  // No options are given here. The delta has to carry the labels by itself, in its
  // ExternalReference elements.
  delta->Apply(target.get(), nullptr);
  EXPECT_EQ(CanonicalForm::Of(*target, CanonicalForm::kHideIds),
            CanonicalForm::Of(*expected, CanonicalForm::kHideIds));
}

/// Uses of one part, like "a1b2": the use "a" of version 1, and the use "b" of version 2.
std::unique_ptr<Object> LoadUses(std::string const& uses) {
  // The text is read in pairs, a name and a version of one character each, so its length must be
  // even. "a1b2" gives two instances named 'a' and 'b' with versions 1 and 2. Both have the label
  // 'part', so the label alone never tells them apart.
  std::string text = "<ProductDef><InstanceGraph>";
  for (std::size_t i = 0; i < uses.size(); i += 2) {
    text += std::string("<ProductInstance name='") + uses[i] + "'><ApplicationRef label='part' version='" +
            uses[i + 1] + "'/></ProductInstance>";
  }
  // The graph gets a label of its own, from which a path can lead to one of the uses and count
  // those that share a label.
  return LoadDocumentOf(text + "<ApplicationRef label='graph'/></InstanceGraph></ProductDef>");
}

// Makes a delta from the first two documents by labels and applies it to the third, which is
// changed in place. The messages returned are those of Apply; the ones from Create aren't looked
// at. Create must yield a delta here, as it is used without a check.
std::string ApplyByLabels(Object& master, Object& modified, Object& target) {
  Configuration options;
  options.Set("delta/compare/label/type", "element");
  orvane60::ORVANEDelta* delta = nullptr;
  orvane60::ORVANEDelta::Create(&master, &modified, delta, &options);
  return JoinMessages(delta->Apply(&target, nullptr));
}

// When the uses in the master have different versions, the version is part of what names a use. If
// the target has no such use, the operation must report that and leave the target as it is, rather
// than take a use of another version that happens to lie at the same place.
TEST(CreateDeltaTest, TouchesNoOtherVersionOfAPart) {
  struct Change {
    char const* master;
    char const* modified;
    char const* target;
  };
  // In the first change, 'c' is the second use of version 1. The target has no version 1, and
  // counting by label alone would hit 'b' instead. In the second change, 'a' and 'b' go, and
  // counting by label alone would delete 'c' and 'd', which should stay.
  for (auto const& [master, modified, target] : {
           Change{"a1b2c1", "a1b2", "a2b2c2"},  // the second of version 1 goes
           Change{"a1b1c2d2", "c2d2", "c2d2"},  // in the target, both are gone already
       }) {
    SCOPED_TRACE(master);
    std::unique_ptr<Object> const copy = LoadUses(target);
    // The temporary documents live until the end of the full expression, so they outlast both
    // Create and Apply. What the message says is left open; there just has to be one.
    EXPECT_NE(ApplyByLabels(*LoadUses(master), *LoadUses(modified), *copy), "");
    // The target is loaded a second time, since the copy is the document that Apply may have
    // changed.
    EXPECT_EQ(CanonicalForm::Of(*copy, CanonicalForm::kHideIds),
              CanonicalForm::Of(*LoadUses(target), CanonicalForm::kHideIds));
  }
}

// The counterpart of the test above. Here the uses in the master share one version, so the version
// doesn't help to choose among them, and a copy with another version throughout must still be
// understood. The second use goes: 'b' of version 1 in the master, 'b' of version 2 in the copy.
// No message is expected.
TEST(CreateDeltaTest, FindsUsesThatAllHaveAnotherVersionInACopy) {
  std::unique_ptr<Object> const copy = LoadUses("a2b2c2");
  EXPECT_EQ(ApplyByLabels(*LoadUses("a1b1c1"), *LoadUses("a1c1"), *copy), "");
  EXPECT_EQ(CanonicalForm::Of(*copy, CanonicalForm::kHideIds),
            CanonicalForm::Of(*LoadUses("a2c2"), CanonicalForm::kHideIds));
}

// The bolt and the nut have no labels, so the delta can name them just by their order among such
// parts. The use has a label and is found by it, and its partRef has to move from the first part
// to the second.
TEST(CreateDeltaTest, GoesByPlacesToWhatLacksALabel) {
  auto const write = [](std::string const& bolt, std::string const& nut, std::string const& partRef) {
    return "<ProductRevisionView id='" + bolt + "' name='bolt'/><ProductRevisionView id='" + nut +
           "' name='nut'/><ProductInstance partRef='" + partRef +
           "'><ApplicationRef label='use'/></ProductInstance>";
  };
  // Elements with labels aren't counted, wherever they lie.
  std::string const labelled =
      "<ProductRevisionView id='w'><ApplicationRef label='washer'/></ProductRevisionView>";
  // The second id holds a slash, so it can't be written as a plain '#id' in a path. The outcome
  // must be the same for both.
  for (std::string const nut : {"b", "5/8"}) {
    SCOPED_TRACE(nut);
    // The target gives its bolt the id that the nut has in the master, so going by ids would leave
    // the use at the bolt. The washer lies first in the master but last in the target: if it were
    // counted, the nut would be the third part in the master, and the third in the target is the
    // washer. The nut's id 'a%20b' has a percent sign, which a reference must escape, hence
    // '#a%2520b'.
    std::unique_ptr<Object> const master = LoadDocumentOf(labelled + write("a", nut, "#a")),
                                  modified = LoadDocumentOf(labelled + write("a", nut, "#" + nut)),
                                  target = LoadDocumentOf(write(nut, "a%20b", "#" + nut) + labelled),
                                  expected = LoadDocumentOf(write(nut, "a%20b", "#a%2520b") + labelled);
    Configuration options;
    options.Set("delta/compare/label/type", "element");
    orvane60::ORVANEDelta* delta = nullptr;
    orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, &options);
    delta->Apply(target.get(), nullptr);
    EXPECT_EQ(CanonicalForm::Of(*target, CanonicalForm::kHideIds),
              CanonicalForm::Of(*expected, CanonicalForm::kHideIds));
  }
}

// A missing value and the default written out mean the same for these numbers, so no operation may
// come of it. This differs from maxInclusive in the table above, which has no default, so that a 0
// there is a change.
TEST(CreateDeltaTest, KnowsDefaultNumbersHoweverTheyAreWritten) {
  std::unique_ptr<Object> const unset = LoadDocumentOf("<Material id='m'/>"),
                                set = LoadDocumentOf("<Material id='m' specular='0 0 0' shininess='0'/>");
  // Both directions are checked, because adding a value and removing one are different operations.
  for (auto const& [master, modified] :
       {std::pair(unset.get(), set.get()), std::pair(set.get(), unset.get())}) {
    orvane60::ORVANEDelta* delta = nullptr;
    EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master, modified, delta, nullptr)), "");
    std::unique_ptr<orvane60::ORVANEDelta> const made(delta);
    EXPECT_EQ(Describe(*made), "");
  }
}

// Documents built in memory, without ids given by the caller. The deep copy must keep the ids of
// its source, since the part to rename is looked up in the copy by the id it has in the master.
TEST(CreateDeltaTest, ComparesDocumentsWithTheirCopies) {
  orvane60::Document master;
  orvane60::InstanceGraph& graph = *master.AddProductDef()->AddInstanceGraph();
  for (char const* name : {"a", "b", "c"}) graph.AddPart()->SetName(name);
  Object* copy = nullptr;
  master.Copy(copy, Object::kCopyDeep);
  std::unique_ptr<Object> const modified(copy);
  // Index 1 is the second part, 'b'. Its neighbours 'a' and 'c' stay the same and must not show up
  // in the delta.
  modified->ResolveId(graph.GetPart(1)->GetId())->SetAttributeValue("name", String("d"));

  orvane60::ORVANEDelta* delta = nullptr;
  EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(&master, modified.get(), delta, nullptr)), "");
  // The id isn't fixed by the test, so the expected text is put together from the one the part
  // has.
  EXPECT_EQ(Describe(*delta), "<Modify targetRef='#" + ToUtf8(graph.GetPart(1)->GetId().View()) +
                                  "' attributeName='name' values='d'></Modify>");
  delete delta;
}

TEST(CreateDeltaTest, RefusesWhatItCannotCompare) {
  std::unique_ptr<Object> const document = LoadDocumentOf("<ProductDef id='a'/><ProductDef id='b'/>");
  orvane60::ORVANEDelta* delta = nullptr;
  EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(nullptr, document.get(), delta, nullptr)),
            "!19 master");
  EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(document.get(), nullptr, delta, nullptr)),
            "!19 modified");
  // Checked after both failing calls: a missing document must leave the caller's pointer as it
  // was.
  EXPECT_EQ(delta, nullptr);
  // Two elements of one type whose ids differ don't match. Unlike a null argument, this gives a
  // delta along with the message, but one without operations.
  EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(document->ResolveId("a"), document->ResolveId("b"),
                                                       delta, nullptr)),
            "!2 Master and modified don't match.");
  ASSERT_TRUE(delta);
  EXPECT_EQ(Describe(*delta), "");
  delete delta;
}

// Master, modified document and delta lie in three different folders, so a relative reference
// copied as text could lead to the wrong place. What counts is the file it leads to: 'bolt.xml'
// seen from parts/ and '../parts/bolt.xml' seen from versions/ are the same file.
TEST(CreateDeltaTest, KeepsReferencesToOtherDocuments) {
  TemporaryFolder folder;
  std::filesystem::create_directories(folder / "parts");
  std::filesystem::create_directories(folder / "deltas");
  std::filesystem::create_directories(folder / "versions");
  auto const load = [&](char const* name) {
    Object* document = nullptr;
    EXPECT_EQ(JoinMessages(LoadDocument((folder / name).c_str(), Configuration(), document)), "");
    return std::unique_ptr<Object>(document);
  };
  std::string const start =
      "<ORVANE xmlns=\"" ORVANE_SCHEMAS "ORVANESchema\" schemaVersion=\"6\"><ProductDef id='d'>";
  std::string const end = "</ProductDef></ORVANE>";
  folder.Write("parts/bolt.xml",
               start + "<InstanceGraph id='g'><ProductRevisionView id='bolt'/></InstanceGraph>" + end);
  // The instance 'old' has no part yet, while 'same' and 'sameFile' already refer to the bolt and
  // shouldn't change.
  folder.Write("parts/a.xml", start +
                                  "<InstanceGraph id='g'><ProductInstance id='old'/>"
                                  "<ProductInstance id='same' partRef='bolt.xml#bolt'/></InstanceGraph>"
                                  "<Representation id='sameFile' location='bolt.xml' load='true'/>" +
                                  end);
  // Compared with the master, 'old' gains a part, and 'new' and 'newFile' are added. The
  // references of 'same' and 'sameFile' are merely spelled from another folder.
  folder.Write("versions/b.xml",
               start +
                   "<InstanceGraph id='g'><ProductInstance id='old' partRef='../parts/bolt.xml#bolt'/>"
                   "<ProductInstance id='same' partRef='../parts/bolt.xml#bolt'/>"
                   "<ProductInstance id='new' partRef='../parts/bolt.xml#bolt'/></InstanceGraph>"
                   "<Representation id='sameFile' location='../parts/bolt.xml' load='true'/>"
                   "<Representation id='newFile' location='../parts/bolt.xml' load='true'/>" +
                   end);
  std::unique_ptr<Object> const master = load("parts/a.xml"), modified = load("versions/b.xml");
  orvane60::ORVANEDelta* delta = nullptr;
  EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, nullptr)), "");
  // One search covers both unchanged elements, as the id 'sameFile' begins with 'same'.
  EXPECT_EQ(Describe(*delta).find("same"), std::string::npos);
  EXPECT_NE(Describe(*delta).find("location='../parts/bolt.xml'"), std::string::npos);
  EXPECT_EQ(JoinMessages(delta->Save((folder / "deltas/ab.xml").c_str(), nullptr)), "");
  delete delta;

  // The delta is deleted and read back from its file, so that its references have to be resolved
  // from deltas/ and can't rely on objects in memory. The cast gives null if the file holds
  // something else, which the next line catches.
  delta = dynamic_cast<orvane60::ORVANEDelta*>(load("deltas/ab.xml").release());
  ASSERT_TRUE(delta);
  EXPECT_EQ(JoinMessages(delta->Apply(master.get(), nullptr)), "");
  // Saved next to the bolt and loaded again, so the check below is of references as they stand in
  // a file.
  EXPECT_EQ(JoinMessages(master->Save((folder / "parts/c.xml").c_str(), nullptr)), "");
  std::unique_ptr<Object> const result = load("parts/c.xml");
  for (char const* instance : {"old", "new"}) {
    Reference part;
    result->ResolveId(instance)->GetAttributeValue("partRef", part);
    ASSERT_TRUE(part.GetHandle().GetObject()) << instance;
    EXPECT_EQ(ToUtf8(part.GetHandle()->GetId().View()), "bolt");
  }
}

// A reference may lead to an element in another file or to the other document as a whole, and that
// file may be of another format or have a name that doesn't tell its format.
TEST(CreateDeltaTest, RefersToElementsAndDocumentsInFilesOfAllKinds) {
  struct Case {
    char const* file;
    char const* target;
  };
  std::string const elements =
      "<ProductDef id='d'><InstanceGraph id='g'><ProductRevisionView id='bolt'/><ProductInstance id='i'/>"
      "</InstanceGraph></ProductDef>";
  for (auto const& [file, target] : {Case{"bolts.vlb", "bolt"}, {"bolts.dat", "bolt"}, {"bolts.dat", ""}}) {
    SCOPED_TRACE(std::string(file) + " " + target);
    TemporaryFolder folder;
    std::unique_ptr<Object> const master = LoadDocumentOf(elements), modified = LoadDocumentOf(elements),
                                  other = LoadDocumentOf(elements);
    // The master and the other document are saved before the comparison, so that they have a place
    // in the folder. A reference to a document without one brings a message, as the test
    // WarnsOfReferencesToDocumentsThatLieNowhere shows.
    EXPECT_EQ(JoinMessages(master->Save((folder / "assembly.xml").c_str(), nullptr)), "");
    Configuration options;
    // Just the ".dat" file is given its format as an option; the ".vlb" file is saved without one.
    if (std::string_view(file).ends_with(".dat")) options.Set("format", "ORVANE");
    EXPECT_EQ(JoinMessages(other->Save((folder / file).c_str(), &options)), "");
    // When no target is named, the reference goes to the document itself rather than to an element
    // in it.
    Object* const part = *target ? other->ResolveId(target) : other.get();
    modified->ResolveId("i")->SetAttributeValue("partRef", Reference(Handle(part)));

    orvane60::ORVANEDelta* delta = nullptr;
    EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, nullptr)), "");
    EXPECT_EQ(JoinMessages(delta->Apply(master.get(), nullptr)), "");
    Reference found;
    // ResolveAttributeValue can report messages of its own, so this also checks that the file
    // behind the reference can be read.
    EXPECT_EQ(JoinMessages(master->ResolveId("i")->ResolveAttributeValue("partRef", found, nullptr)), "");
    ASSERT_TRUE(found.GetHandle().GetObject());
    EXPECT_EQ(ToUtf8(found.GetHandle()->GetId().View()), target);
  }
}

// A package goes out, comes back changed, and is compared with the one that was sent. A part that
// lies in both packages should be taken from the master's own, so that the result doesn't depend
// on the returned file. A part that came with the returned package can be found just there.
TEST(CreateDeltaTest, FindsMembersInTheMastersOwnPackage) {
  TemporaryFolder folder;
  std::string const sent = folder / "sent.vlb", returned = folder / "returned.vlb";
  // The first document of a package is the assembly; later calls look up the instances 'i' and 'j'
  // in it.
  auto const load = [](std::string const& file) {
    Array<Handle> documents;
    EXPECT_EQ(JoinMessages(Load(file.c_str(), documents, nullptr)), "");
    return std::unique_ptr<Object>(documents[0].GetObject());
  };
  auto const setPart = [](Object& document, char const* instance, Object* part) {
    document.ResolveId(instance)->SetAttributeValue("partRef", Reference(Handle(part)));
  };
  // Resolves the reference and expects no messages. The result can still be null, so a caller that
  // can't rely on the part checks it.
  auto const findPart = [](Object& document, char const* instance) {
    Reference part;
    Result const result = document.ResolveId(instance)->ResolveAttributeValue("partRef", part, nullptr);
    EXPECT_EQ(JoinMessages(result), "");
    return part.GetHandle().GetObject();
  };
  {
    // The library has no file of its own and is reached through the reference of 'i', so it goes
    // into the package with the assembly. Both documents are gone at the end of this block, and
    // what follows works from the files.
    std::unique_ptr<Object> const assembly =
        LoadDocumentOf("<ProductInstance id='i'/><ProductInstance id='j'/>");
    std::unique_ptr<Object> const library =
        LoadDocumentOf("<ProductRevisionView id='m6'/><ProductRevisionView id='m8'/>");
    setPart(*assembly, "i", library->ResolveId("m6"));
    EXPECT_EQ(JoinMessages(assembly->Save(sent.c_str(), nullptr)), "");
  }
  // Both packages start out the same, so the changes made below are the only difference between
  // them.
  std::filesystem::copy_file(sent, returned);

  std::unique_ptr<Object> const master = load(sent), added = LoadDocumentOf("<ProductRevisionView id='m9'/>");
  std::unique_ptr<Object> modified = load(returned);
  // The library is reached through the part that 'i' has now, since the assembly is the only
  // document that load returns. 'm8' is therefore a member of both packages, although nothing in
  // the sent one refers to it.
  setPart(*modified, "i", findPart(*modified, "i")->GetDocument()->ResolveId("m8"));
  // 'm9' comes from a document that the sent package lacks, so it gets into the returned package
  // when the assembly is saved.
  setPart(*modified, "j", added->ResolveId("m9"));
  EXPECT_EQ(JoinMessages(modified->Save(returned.c_str(), nullptr)), "");
  orvane60::ORVANEDelta* delta = nullptr;
  EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, nullptr)), "");
  // Gone before Apply, so the delta can't lean on objects of the modified document.
  modified.reset();

  EXPECT_EQ(JoinMessages(delta->Apply(master.get(), nullptr)), "");
  EXPECT_EQ(JoinMessages(master->Save((folder / "plain.xml").c_str(), nullptr)), "");
  Object* saved = nullptr;
  EXPECT_EQ(JoinMessages(LoadDocument((folder / "plain.xml").c_str(), Configuration(), saved)), "");
  std::unique_ptr<Object> const plain(saved);
  // 'm9' exists in the returned package alone, so the reference of 'j' has to name that file. 'm8'
  // is in the master's package too, so the reference of 'i' must not.
  for (auto const& [instance, part, isInReturned] : {std::tuple("j", "m9", true), {"i", "m8", false}}) {
    Object* const found = findPart(*plain, instance);
    ASSERT_TRUE(found) << instance;
    EXPECT_EQ(ToUtf8(found->GetId().View()), part);
    String text;
    // Read as a String, the attribute gives the reference as text, which shows the file it leads
    // to and not just the part that was found.
    plain->ResolveId(instance)->GetAttributeValue("partRef", text);
    EXPECT_EQ(text.View().find(u"returned.vlb") != std::u16string_view::npos, isInReturned);
  }
}

// A document loaded from text and one built in memory have no file that a delta could name. The
// reference can't be written, and Create has to say so instead of leaving it out silently.
TEST(CreateDeltaTest, WarnsOfReferencesToDocumentsThatLieNowhere) {
  char const elements[] =
      "<ProductDef id='d'><InstanceGraph id='g'><ProductRevisionView id='bolt'/><ProductInstance "
      "id='i'/></InstanceGraph></ProductDef>";
  std::unique_ptr<Object> const master = LoadDocumentOf(elements), modified = LoadDocumentOf(elements),
                                loaded = LoadDocumentOf(elements);
  orvane60::Document made;
  orvane60::ProductRevisionView* const part = made.AddProductDef()->AddInstanceGraph()->AddPart();
  part->SetId("bolt");
  // The cast gives both entries one type, which the braced list needs.
  for (Object* target : {loaded->ResolveId("bolt"), static_cast<Object*>(part)}) {
    modified->ResolveId("i")->SetAttributeValue("partRef", Reference(Handle(target)));
    orvane60::ORVANEDelta* delta = nullptr;
    EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(master.get(), modified.get(), delta, nullptr)),
              "520 Object contains an external reference.");
    // The master has a part with the id 'bolt' as well, so a shortened '#bolt' would quietly lead
    // to the wrong one.
    EXPECT_EQ(Describe(*delta).find("bolt"), std::string::npos) << "which the master has, too";
    delete delta;
  }
}

// Comparing, writing operations and applying them must cope with nesting far deeper than usual,
// where a function that calls itself for each level could run out of stack.
TEST(CreateDeltaTest, TakesAnyDepth) {
  constexpr int kDepth = 20'000;
  orvane60::StatementList master, modified;
  orvane60::StatementList* list = &modified;
  // Each If is put into the current list, and its 'then' list becomes the current one, so each
  // round adds two levels.
  for (int i = 0; i < kDepth; ++i) list = (new orvane60::If(list))->AddThen();
  orvane60::ORVANEDelta* delta = nullptr;
  EXPECT_EQ(JoinMessages(orvane60::ORVANEDelta::Create(&master, &modified, delta, nullptr)), "");
  EXPECT_EQ(JoinMessages(delta->Apply(&master, nullptr)), "");
  int depth = 0;
  // Follows the first child down in a loop, so that the check itself needs no deep recursion. The
  // count includes the outermost list: one If would give list, If and inner list, which is 2 * 1 +
  // 1 = 3, and 20,000 of them give 40,001.
  for (Object* element = &master; element; ++depth) {
    Array<Object*> children;
    element->GetElements(children);
    element = children.GetSize() > 0 ? children[0] : nullptr;
  }
  EXPECT_EQ(depth, 2 * kDepth + 1);
}

}  // namespace
}  // namespace orvane_api
