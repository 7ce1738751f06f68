// What the generated sources register.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/schema60/classification.h"
#include "orvane/schema60/deprecated.h"
#include "orvane/schema60/main.h"
#include "orvane/schema60/mro.h"
#include "orvane/schema60/scheduling.h"

namespace orvane60 {
namespace {

using orvane_api::Array;
using orvane_api::ClassDescriptor;
using orvane_api::FieldInfo;
using orvane_api::String;
using testing::ElementsAre;

// Returns the names in the order in which GetFields lists them. The class must be registered,
// because the descriptor is used without a null check.
std::vector<std::string> OwnFields(char const* name) {
  Array<FieldInfo> fields;
  ClassDescriptor::FindByName(name)->GetFields(fields, orvane_api::kAllFields, 0);
  std::vector<std::string> names;
  for (FieldInfo const& field : fields) names.push_back(static_cast<char const*>(field.GetName()));
  return names;
}

TEST(Vocabulary, EveryClassCanBeMade) {
  std::set<short> made;  // a class with a former name is listed twice
  for (int i = 0; i < ClassDescriptor::NumberOfClassDescriptors(); ++i) {
    ClassDescriptor* const described = ClassDescriptor::GetClassDescriptor(i);
    std::unique_ptr<orvane_api::Object> const object(described->MakeObject());
    // A descriptor may yield no object. Such a class is passed over and doesn't count towards the
    // total below.
    if (!object) continue;
    EXPECT_EQ(object->Is(), described->GetClass());
    made.insert(object->Is());
    EXPECT_TRUE(described->GetBaseClass() != nullptr) << static_cast<char const*>(described->GetName());
  }
  // The set holds class numbers, so a class listed under two names counts once. The bound is a
  // lower one: further classes don't break the test, lost ones do.
  EXPECT_GE(made.size(), 881u);
}

TEST(Vocabulary, ClassesKeepWhatTheirFileSays) {
  ClassDescriptor* const occurrence = ClassDescriptor::FindByName("AbsoluteOccurrence");
  ASSERT_NE(occurrence, nullptr);
  EXPECT_EQ(occurrence->GetClass(), orvaneClassAbsoluteOccurrence);
  EXPECT_EQ(occurrence->GetVersion(), u"6.0");
  EXPECT_FALSE(occurrence->GetIsAbstract());
  EXPECT_TRUE(ClassDescriptor::FindByName("AttribOwner")->GetIsAbstract());
  EXPECT_EQ(orvaneClassPart, orvaneClassProductRevisionView);
  // The order of the fields is left open here, but a missing or an additional one fails.
  EXPECT_THAT(OwnFields("CentreOfMass"),
              testing::UnorderedElementsAre("id", "value", "Bound", "Content", "error"));

  FieldInfo type;
  ASSERT_TRUE(ClassDescriptor::FindByName("Bound")->GetField("type", type, orvane_api::kAttributes).Ok());
  Array<String> allowed;
  type.GetEnumerationValues(allowed);
  // Here the order counts too, unlike in the check of the fields above.
  EXPECT_THAT(std::vector<String>(allowed.begin(), allowed.end()),
              ElementsAre(String("unset"), String("box"), String("compound"), String("sphere")));
  EXPECT_EQ(type.GetDefaultValue(), u"box");
  EXPECT_EQ(type.GetType(), orvaneFieldEnumBoundingType);
}

TEST(Vocabulary, ModulesLiveInTheirNamespaces) {
  orvane_cl60::UserData data;
  EXPECT_EQ(data.GetClassDescriptor()->GetNamespacePrefix(), u"orvane_cl");
  // The two modules share the name UserData but not the class number.
  EXPECT_FALSE(data.Is(orvaneClassUserData));
  EXPECT_TRUE(orvane_cl60::AdminClass().IsSubClass(orvaneClassAttribOwner));
  EXPECT_TRUE(orvane_deprecated::BRepBody().IsSubClass(orvaneClassInternalRep));
  EXPECT_EQ(orvane_deprecated::BRepFace().GetIsPositive(), 1);
  int hasLoad = 0;
  EXPECT_TRUE(orvane_deprecated::Patch().HasAttributeValue("load", hasLoad));
}

TEST(Vocabulary, TheLastConstructorOfTheChainCounts) {
  // C++ runs the constructors of the bases first, so the number that Is() returns must be the one
  // of the most derived class. IsSubClass must still know the bases.
  ArcWeldDesignFeature weld;
  EXPECT_EQ(weld.Is(), orvaneClassArcWeldDesignFeature);
  for (short base : {orvaneClassContinuousJoinDesignFeature, orvaneClassModelElement, orvaneClassManaged,
                     orvaneClassIdObject}) {
    EXPECT_TRUE(weld.IsSubClass(base));
  }
  EXPECT_FALSE(weld.IsSubClass(orvaneClassDiscreteJoinDesignFeature));
}

TEST(Enumerations, HoldATextOfTheirTableOrAnother) {
  EXPECT_EQ(eBoundingType(), eBoundingTypeUnset);
  EXPECT_EQ(eBoundingType(String()), eBoundingTypeUnset);
  // This text has a constant, though the list for the field "type" of Bound above doesn't offer
  // it.
  EXPECT_EQ(eBoundingType("oldbox"), eBoundingTypeOldBox);
  EXPECT_EQ(eMassPropertyUnitType("pounds,feet"), eMassPropertyUnitTypePoundsFeet);

  // Case matters: "Box" isn't the table's "box". The constructor keeps the unknown text, and two
  // values with the same unknown text are equal.
  eBoundingType bound("Box");
  EXPECT_NE(bound, eBoundingTypeBox);
  EXPECT_EQ(bound.ToString(), u"Box");
  EXPECT_EQ(bound, eBoundingType(String("Box")));
  EXPECT_NE(bound, eBoundingType(""));

  bound = "sphere";
  // After construction, an unknown text is refused: Set returns false and the assignment throws.
  // Both leave the old value, so "sphere" is still there below.
  EXPECT_FALSE(bound.Set("cube"));
  try {
    bound = "cube";
    ADD_FAILURE();
  } catch (orvane_api::Exception const& exception) {
    EXPECT_EQ(exception.GetCode(), 2);
    EXPECT_STREQ(exception.GetMessage(), "cube is not a valid eBoundingType");
  }
  EXPECT_EQ(bound, eBoundingTypeSphere);
  // The cast makes the argument a null text, which resets the value to unset instead of throwing.
  bound = static_cast<char const*>(nullptr);
  EXPECT_EQ(bound, eBoundingTypeUnset);
}

}  // namespace
}  // namespace orvane60
