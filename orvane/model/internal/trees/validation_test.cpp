/*
 * Checks what validating a box with three children reports: each test sets fields of the box,
 * validates it and compares the messages with the expected texts. The fixture swaps functions of
 * the document services for small ones, so references by URI are looked up in the box's own tree.
 * These functions share three strings with the tests: two hand option values in, and one records
 * the option that was set last. The constructor clears the strings and the destructor puts the
 * former services back, so no test sees the settings of another.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/values/target_format.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// The functions that read and write these strings capture nothing, so the strings have to live
// outside the fixture.
std::string typeChecking;
std::string resolveExternal;
std::string changedOption;

/// Replaces the documents layer by functions that resolve references only within the tree.
class ValidationTest : public ::testing::Test {
 protected:
  // The services are copied before the body replaces three of them. Those that it doesn't replace
  // stay in force during the test.
  ValidationTest() : before_(GetDocumentServices()) {
    typeChecking = resolveExternal = changedOption = "";
    // Any path but that of type checking is answered with `resolveExternal`. The result tells
    // whether there is a value at all.
    GetDocumentServices().getOption = [](Configuration*, char const* path, String& value) {
      bool isTypes = std::string(path) == "validation/type_checking";
      value = (isTypes ? typeChecking : resolveExternal).c_str();
      return !value.IsEmpty();
    };
    GetDocumentServices().setOption = [](Configuration*, char const* path, char const* value) {
      changedOption = std::string(path) + "=" + value;
    };
    // "#Tool" is looked up as the id "Tool". A text without "#", such as "a.xml", never gets a
    // target here, and a reference that is resolved already keeps the one it has.
    GetDocumentServices().resolve = [](ExternalRep& value, Object* owner, FieldDescriptor*, Configuration*,
                                       int, Result&) {
      String text = value.GetString(owner);
      Object* target = text.StartsWith("#") ? owner->ResolveId(text.Substring(1)) : nullptr;
      if (!value.IsResolved() && target) SetTargetObject(value, owner, target);
    };
    box_.SetId("box");
    for (char const* className : {"test:Item", "test:Tool", "test:Lid"}) {
      Object* child = nullptr;
      EXPECT_TRUE(box_.AddElement(className, "", child).Ok());
      // Skipping the five characters of "test:" gives the ids Item, Tool and Lid, which the tests
      // refer to.
      child->SetId(className + 5);
    }
  }
  // The body runs before the members are destroyed, so the box is torn down with the former
  // services in place.
  ~ValidationTest() override { GetDocumentServices() = before_; }

  /// The messages. Those of errors have a "!" in front.
  std::vector<std::string> Validate() const {
    std::vector<std::string> findings;
    Result result = box_.Validate();
    for (int i = 0; i < result.NumberOfErrors(); ++i) {
      Error const& error = *result.GetError(i);
      EXPECT_EQ(error.GetCode(), 515);
      char const* mark = error.GetSeverity() == ErrorSeverity::Warning ? "" : "!";
      findings.push_back(mark + std::string(static_cast<char const*>(error.GetMessage())));
    }
    return findings;
  }

  Box box_;
  DocumentServices before_;
};

// Each case resets its field at the end, so its findings come from that field alone. The order of
// findings counts too: for "gone Item gone" the duplicate comes before the two unresolved ids. An
// unknown local "#gone" is an error, while "a.xml" gives only a warning.
TEST_F(ValidationTest, ReportsReferencesThatAreWrong) {
  struct Case {
    char const *field, *text;
    std::vector<std::string> findings;
  } const cases[] = {
      {"itemRefs", "Item Tool", {}},
      {"mainRef", "Lid", {"!<Box> id=\"box\" has reference (mainRef) of the wrong type (Lid), id: Lid."}},
      {"itemRefs",
       "gone Item gone",
       {"!Element id=box has duplicate ids (gone) in field itemRefs",
        "!Element id=box has unresolved reference (itemRefs) to id=gone",
        "!Element id=box has unresolved reference (itemRefs) to id=gone"}},
      {"linkRef", "#Tool", {}},
      {"linkRef", "#gone", {"!<Box> id=\"box\" has unresolved reference (linkRef) to URI: #gone"}},
      {"linkRef", "a.xml", {"<Box> id=\"box\" has unresolved reference (linkRef) to URI: a.xml"}},
      {"linkRef",
       "#Lid",
       {"!<Box> id=\"box\" has reference (linkRef) of the wrong type (Lid) to URI: #Lid."}},
      {"linkRefs",
       "#Item #Tool #Item",
       {"!Element id=box has duplicate uri references #Item and #Item in field linkRefs"}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(std::string(c.field) + " " + c.text);
    ASSERT_TRUE(box_.SetAttributeValue(c.field, c.text).Ok());
    EXPECT_EQ(Validate(), c.findings);
    ASSERT_TRUE(box_.ResetAttributeValue(c.field).Ok());
  }
}

// The reference stays linked to the child when the child is renamed. Its text "#Item" then
// disagrees with the id "renamed", and that is the finding.
TEST_F(ValidationTest, ReportsReferencesWhoseTargetHasAnotherId) {
  ASSERT_TRUE(box_.SetAttributeValue("linkRef", Reference("#Item", Handle(box_.ResolveId("Item")))).Ok());
  EXPECT_THAT(Validate(), IsEmpty());
  box_.ResolveId("Item")->SetId("renamed");
  EXPECT_THAT(Validate(),
              ElementsAre("!<Box> id=\"box\" has invalid reference (linkRef) to local URI: #Item."));
}

// Both messages end after "id=", as there is no id to tell. The two items must not be reported as
// duplicates of each other, although neither has an id.
TEST_F(ValidationTest, ReportsReferencesToObjectsThatNothingNames) {
  Item first, second;  // have no ids, because they have no owner
  Reference const references[] = {Reference(Handle(&first)), Reference(Handle(&second))};
  ASSERT_TRUE(box_.SetAttributeValue("itemRefs", Array<Reference>(2, references)).Ok());
  char const* const finding = "!Element id=box has unresolved reference (itemRefs) to id=";
  EXPECT_THAT(Validate(), ElementsAre(finding, finding));
}

// 5,000 equal ids form 12,497,500 pairs. The bounds allow only 4,999 to 10,000 findings about
// duplicates, so their number has to grow with the list and not with its square.
TEST_F(ValidationTest, TellsEachOfManyEqualReferencesButNotEachPair) {
  constexpr int kCount = 5'000;
  std::string ids;
  for (int i = 0; i < kCount; ++i) ids += "gone ";
  ASSERT_TRUE(box_.SetAttributeValue("itemRefs", ids.c_str()).Ok());
  std::vector<std::string> const findings = Validate();
  EXPECT_EQ(std::ranges::count(findings, "!Element id=box has unresolved reference (itemRefs) to id=gone"),
            kCount);
  auto const pairs =
      std::ranges::count(findings, "!Element id=box has duplicate ids (gone) in field itemRefs");
  EXPECT_GE(pairs, kCount - 1);
  EXPECT_LE(pairs, 2 * kCount);
}

// Repeating the id of 40,000 characters in 1,000 findings would take 40 million characters. The
// first finding has to tell it in full, and the last one only its first 100 characters and "...".
TEST_F(ValidationTest, ShortensLongIdsThatManyFindingsTell) {
  std::string const id(40'000, 'x');
  box_.SetId(id.c_str());
  std::string ids;
  for (int i = 0; i < 1'000; ++i) ids += "gone" + std::to_string(i) + " ";
  ASSERT_TRUE(box_.SetAttributeValue("itemRefs", ids.c_str()).Ok());
  std::vector<std::string> const findings = Validate();
  ASSERT_EQ(findings.size(), 1'000);
  std::string const rest = " has unresolved reference (itemRefs) to id=gone";
  EXPECT_EQ(findings.front(), "!Element id=" + id + rest + "0");
  EXPECT_EQ(findings.back(), "!Element id=" + id.substr(0, 100) + "..." + rest + "999");
}

TEST_F(ValidationTest, WarnsOfWhatIsDeprecated) {
  ASSERT_TRUE(box_.SetAttributeValue("oldName", "x").Ok());
  EXPECT_THAT(Validate(), ElementsAre("<Box> id=\"box\" uses deprecated field (oldName)"));
  // A warning alone leaves the result Ok, so the finding shows only to those who go through the
  // errors.
  EXPECT_TRUE(box_.Validate().Ok());
}

// With type checking on, both references to Lid would be errors of the wrong type. Here neither
// may be reported, and the switched-off resolving has to arrive at `setOption` as a changed
// option.
TEST_F(ValidationTest, HeedsTheOptions) {
  ASSERT_TRUE(box_.SetAttributeValue("mainRef", "Lid").Ok());
  ASSERT_TRUE(box_.SetAttributeValue("linkRef", "#Lid").Ok());
  typeChecking = "off";
  resolveExternal = "false";
  EXPECT_THAT(Validate(), IsEmpty());
  EXPECT_EQ(changedOption, "adapters/ORVANE/references=off");
}

}  // namespace
}  // namespace orvane_api
