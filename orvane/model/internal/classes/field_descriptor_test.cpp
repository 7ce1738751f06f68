/*
 * Checks what a field descriptor derives from its registered name, kind, class and length, and
 * which options it accepts. The first two tests run tables of cases, with a new descriptor for
 * each row, so no setting carries over between rows. The last test calls setters repeatedly on the
 * same descriptors, so there the order of calls matters. The owner is null throughout, so no class
 * has to be registered first.
 */
#include "orvane/model/internal/classes/field_descriptor.h"

#include <gtest/gtest.h>

#include "orvane/core/testing/print_text.h"

namespace orvane_api {
namespace {

// The kind decides whether a suffix is cut for the base name: "materialRef" gives "material" as an
// id reference, but "nameRef" stays whole as a string. The plural is cut from "userDataRefs" of
// the URI kind, not from "materialRefs" of the id reference kind.
TEST(FieldDescriptorTest, NamesFollowTheKind) {
  struct Case {
    char const* registered;
    int kind;
    // Asks for a lower first letter, which not every field gets: "Name" becomes "name", while
    // "Points" as a content element and "Content" even as a string keep theirs.
    bool lowerCase;
    char const* name;
    char const* baseName;
    // Keeps the registered spelling where the name is changed: "Name" is found as "name" but put
    // out as "Name".
    char const* outputName;
  } const cases[] = {
      {"materialRef", kIdRefField, false, "materialRef", "material", "materialRef"},
      {"materialRefs", kIdRefField, false, "materialRefs", "materialRefs", "materialRefs"},
      {"userDataRefs", kUrisField, false, "userDataRefs", "userData", "userDataRefs"},
      {"nameRef", kStringField, false, "nameRef", "nameRef", "nameRef"},
      {"Name", kStringField, true, "name", "name", "Name"},
      {"Name", kStringField, false, "Name", "Name", "Name"},
      {"Points", kContentElementField, true, "Points", "Points", "Points"},
      {"Content", kStringField, true, "Content", "Content", "Content"},
      {"", kElementsField, true, "", "", ""},
  };
  for (Case const& each : cases) {
    FieldDescriptor field(nullptr, each.registered, each.kind, String(), each.lowerCase);
    EXPECT_EQ(field.GetName(), each.name);
    EXPECT_EQ(field.GetBaseName(), each.baseName);
    EXPECT_EQ(field.GetOutputName(), each.outputName);
  }
  // The fourth argument is a prefix, which only the output name joins to the registered name with
  // a colon.
  EXPECT_EQ(FieldDescriptor(nullptr, "schemaLocation", kStringField, "xsi", false).GetOutputName(),
            "xsi:schemaLocation");
}

// Length 1 gives a single value, while 0 and lengths above 1 give the array form: a double field
// of length 3 is kDoubles. For content elements the class name decides instead, so "Integer" is
// kInt and "Point" has no form. Enumerations begin right behind kLastPlainKind, which itself still
// has none.
TEST(FieldDescriptorTest, ValueFormFollowsKindClassAndLength) {
  struct Case {
    int kind;
    char const* className;
    int length;
    ValueForm storage;
  } const cases[] = {
      {kUnsetField, "", 1, ValueForm::kNone},
      {kLogicalField, "", 1, ValueForm::kInt},
      {kIntField, "", 0, ValueForm::kInts},
      {kDoubleField, "", 1, ValueForm::kDouble},
      {kDoubleField, "", 3, ValueForm::kDoubles},
      {kMatrixField, "", 0, ValueForm::kDoubles},
      {kStringField, "", 1, ValueForm::kText},
      {kExternalField, "", 1, ValueForm::kUri},
      {kInternalField, "", 1, ValueForm::kNone},
      {kContentElementField, "Integer", 1, ValueForm::kInt},
      {kContentElementField, "Int", 2, ValueForm::kInts},
      {kContentElementField, "Double", 3, ValueForm::kDoubles},
      {kContentElementField, "String", 1, ValueForm::kText},
      {kContentElementField, "Point", 1, ValueForm::kNone},
      {14, "", 1, ValueForm::kNone},
      {kLastPlainKind, "", 1, ValueForm::kNone},
      {kLastPlainKind + 1, "", 1, ValueForm::kEnumeration},
  };
  for (Case const& each : cases) {
    FieldDescriptor field(nullptr, "field", each.kind, String(), false);
    field.SetClass(each.className, false);
    EXPECT_TRUE(field.SetLength(each.length));
    // All rows share this line, so the message has to tell which one failed.
    EXPECT_EQ(field.GetValueForm(), each.storage) << each.kind << ' ' << each.className << ' ' << each.length;
  }
}

TEST(FieldDescriptorTest, OptionsAreTakenWhereTheyFit) {
  FieldDescriptor child(nullptr, "Volume", kElementField, String(), false);
  // For an element field this text is an option and not a default value: it switches the flag, and
  // a later call can switch it back.
  EXPECT_TRUE(child.SetDefault("suppressId=false"));
  EXPECT_FALSE(child.GetSuppressId());
  EXPECT_TRUE(child.SetDefault("suppressId=true"));
  EXPECT_TRUE(child.GetSuppressId());
  // A plain value is refused here and leaves no trace, so HasDefault stays false even after the
  // two accepted calls above.
  EXPECT_FALSE(child.SetDefault("1"));
  EXPECT_FALSE(child.HasDefault());
  EXPECT_FALSE(child.SetAllowedClasses("A B"));

  FieldDescriptor list(nullptr, "values", kDoubleField, String(), false);
  // Zero is the lowest length that is accepted; the refused call leaves the descriptor usable for
  // the next ones.
  EXPECT_FALSE(list.SetLength(-1));
  EXPECT_TRUE(list.SetLength(0));
  EXPECT_TRUE(list.SetLength(3));
  EXPECT_TRUE(list.IsList()) << "once a list, always a list";
  EXPECT_EQ(list.GetLength(), 3);

  FieldDescriptor legacy(nullptr, "width", kStringField, String(), false);
  // The part before the slash marks the field as legacy and the part behind it becomes the output
  // name. Nothing of it is kept as a class name.
  legacy.SetClass("legacy/breadth", false);
  EXPECT_TRUE(legacy.IsLegacy());
  EXPECT_EQ(legacy.GetOutputName(), "breadth");
  EXPECT_EQ(legacy.GetClassName(), "");

  // "a" occurs twice on purpose, at 1 and 3, to show below that duplicates are kept and that a
  // search returns the first.
  char const* const texts[] = {"unset", "a", "b", "a"};
  Array<String> values;
  for (char const* text : texts) values.Add(text);
  FieldDescriptor choice(nullptr, "choice", kLastPlainKind + 1, String(), false);
  EXPECT_FALSE(list.SetAllowedValues(values));
  EXPECT_TRUE(choice.SetAllowedValues(values));
  // Taken before more values are added, so that the check below notices if growing moves the
  // stored strings.
  String const* first = &choice.GetAllowedValues().GetData()[1];
  // A further call appends instead of replacing: four values and one more "unset" make five.
  EXPECT_TRUE(choice.SetAllowedValues(Array<String>(1, values.GetData())));
  EXPECT_EQ(choice.GetAllowedValues().GetSize(), 5);
  EXPECT_EQ(choice.FindAllowedValue(u"a"), &choice.GetAllowedValues()[1]);
  EXPECT_EQ(choice.FindAllowedValue(u"c"), nullptr);
  EXPECT_EQ(*first, "a") << "stored values may keep the address";

  Array<String> codes;
  // Enough values to make the storage grow far beyond the first few; the last one must still be
  // found.
  for (int i = 0; i < 40000; ++i) codes.Add(String::Format("code %d", i));
  EXPECT_TRUE(choice.SetAllowedValues(codes));
  EXPECT_EQ(*choice.FindAllowedValue(u"code 39999"), "code 39999");
}

}  // namespace
}  // namespace orvane_api
