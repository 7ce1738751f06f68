/*
 * Tests how values are written, read back, defaulted, reset and refused, first for numbers and
 * texts, then for references, documents and instances. Four small classes are described to the
 * registry through link nodes, and one of them, `Sample`, has fields of nearly every kind the
 * tests need. Short helpers open an object's store for a single access and call the overload that
 * fits the type of the value. Some tests register further classes at run time or replace a hook in
 * the document services. They have to undo this before they end, because both are shared by the
 * whole process.
 */
#include <gmock/gmock.h>

#include <memory>
#include <vector>

#include "orvane/core/map.h"
#include "orvane/core/string_constant.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/model/generic_object.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/trees/ownership.h"
#include "orvane/model/internal/values/document_stamp.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/target_format.h"
#include "orvane/model/internal/values/values.h"
#include "orvane/model/link_node.h"
#include "orvane/model/object.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using ::testing::ElementsAre;

constexpr char kSampleNamespace[] = "urn:samples";
// Passed as the kind of the "colour" fields, whose allowed words are set separately after the
// field is registered.
constexpr int kColour = 20001;

/// An object of a class that a node below describes.
template <int kClass>
class Described : public Object {
 public:
  // Takes the class id from the static variable, so the class must have been registered before an
  // object is made.
  Described() { InitData(value); }
  static Object* Make() { return new Described; }
  // Each `kClass` makes a type of its own and with it a separate variable. `Describe` puts its
  // address into the registration record.
  static inline short value = 0;

  /// Its store, opened for one access.
  ObjectAccessGuard operator*() const { return ObjectAccessGuard(this); }
};
using Sample = Described<0>;
using Transform = Described<1>;
using Instance = Described<2>;
using Sheet = Described<3>;  // a document

ClassDescriptor& Describe(void* argument, char const* name, char const* uri, char const* base, short& value,
                          Object* (*make)()) {
  // The link node functions get their record as an untyped pointer, so each of them passes it on
  // to here unchanged. The descriptor is returned so that the caller can add the fields.
  auto& record = *static_cast<ClassRegistrationRecord*>(argument);
  record.m_pClassId = &value;
  record.m_pDescriptor->SetVersion("6.0 Samples.xsd");
  record.m_pDescriptor->SetName(name);
  record.m_pDescriptor->SetNamespace(uri, "");
  record.m_pDescriptor->SetBaseClass(base);
  record.m_pDescriptor->SetMakeFunction(make);
  return *record.m_pDescriptor;
}

int DescribeSample(void* argument) {
  ClassDescriptor& sample =
      Describe(argument, "Sample", kSampleNamespace, "IdObject", Sample::value, Sample::Make);
  // The initial values mean "leave it as registered": the loop below calls a setter only for what
  // differs from them. A length of 0 makes the field a list.
  struct Field {
    char const* name;
    int kind;
    int length = 1;
    char const* standard = "";
    char const* className = "";
  } const fields[] = {
      {"flag", kLogicalField, 1, "true"},
      {"flags", kLogicalField, 3, "0 1 true"},
      {"manyFlags", kLogicalField, 0},
      {"count", kIntField},
      {"size", kIntField, 1, "7"},
      {"pair", kIntField, 2},
      {"counts", kIntField, 0},
      {"ratio", kDoubleField},
      {"scale", kDoubleField, 1, "1.5"},
      {"axis", kDoubleField, 3, "0,0,1"},
      {"ratios", kDoubleField, 0},
      {"name", kStringField, 1, "nobody"},
      {"nameRef", kIdRefField},
      {"text", kStringField},
      {"colour", kColour},
      {"itemRefs", kIdRefsField},
      {"linkRef", kUriField},
      {"linkRefs", kUrisField},
      {"location", kExternalField},
      {"load", kExternalField},
      {"format", kStringField},
      {"needed", kStringField},
      {"hidden", kInternalField},
      {"Points", kContentElementField, 0, "", "Double"},
      {"Mass", kContentElementField, 1, "", "Double"},
      {"Odd", kContentElementField, 1, "", "Strange"},
      {"single", kMatrixField},
      {"Content", kVectorField, 3},
      {"Sample", kElementsField, 1, "", "urn:samples:Sample"},
  };
  for (Field const& field : fields) {
    // Registration has to come first, since the setters below refer to the field by its name.
    sample.RegisterField(field.name, field.kind);
    if (field.length != 1) sample.SetFieldLength(field.name, field.length);
    if (*field.standard) sample.SetFieldDefault(field.name, field.standard);
    if (*field.className) sample.SetFieldClass(field.name, field.className, 0);
  }
  // The list ends with a null pointer, as no count is passed along with it.
  char const* const colours[] = {"unset", "red", "ultramarine", nullptr};
  sample.SetFieldAllowedValues("colour", colours);
  sample.SetFieldRequired("needed", 1);
  return 1;
}

int DescribeTransform(void* argument) {
  String const uri(kFormatNamespace);
  ClassDescriptor& transform =
      Describe(argument, "Transform", uri, "IdObject", Transform::value, Transform::Make);
  transform.RegisterField("Content", kMatrixField);
  // A list, because the number of values in the text depends on "type": three for a translation,
  // one for a scale, sixteen for the general form.
  transform.SetFieldLength("Content", 0);
  transform.RegisterField("type", kStringField);
  transform.SetFieldDefault("type", "general");
  return 1;
}

int DescribeInstance(void* argument) {
  String const uri(kFormatNamespace);
  // The one field is a URI like "linkRef" of `Sample`, but here a bare name is expected to become
  // a reference within the document, as `InstanceTest` shows.
  Describe(argument, "Instance", uri, "IdObject", Instance::value, Instance::Make)
      .RegisterField("partRef", kUriField);
  return 1;
}

int DescribeSheet(void* argument) {
  ClassDescriptor& sheet =
      Describe(argument, "Sheet", kSampleNamespace, "DocumentBase", Sheet::value, Sheet::Make);
  // No defaults are registered, so whatever a fresh sheet answers for these fields comes from
  // stamping.
  for (char const* name : {"schemaVersion", "author", "date", "time"})
    sheet.RegisterField(name, kStringField);
  return 1;
}

// No test uses this array by name. Constructing its nodes during static initialisation is what
// makes the four classes known before the tests run.
LinkNode const nodes[] = {{DescribeSample, LinkNode::kClass},
                          {DescribeTransform, LinkNode::kClass},
                          {DescribeInstance, LinkNode::kClass},
                          {DescribeSheet, LinkNode::kClass}};

String GetText(Object const& object, char const* name) {
  String text;
  // A failed read is reported with the field's name but doesn't stop the test; the caller then
  // gets whatever is in `text`. The guard lives until the end of the full expression, so the store
  // is open for the whole call.
  EXPECT_TRUE(GetValue(*ObjectAccessGuard(&object), String(name), text).Ok()) << name;
  return text;
}

Result SetText(Object& object, char const* name, char16_t const* text) {
  // Hands the result back unchecked, because many tests write texts that are meant to be refused.
  return SetValue(*ObjectAccessGuard(&object), String(name), String(text));
}

template <class Value>
Value Get(Object const& object, char const* name) {
  // Starts from a zero value, so that a failed read returns something defined after it is
  // reported.
  Value value{};
  EXPECT_TRUE(GetValue(*ObjectAccessGuard(&object), String(name), value).Ok()) << name;
  return value;
}

template <class Number>
std::vector<Number> GetList(Object const& object, char const* name) {
  auto const values = Get<Array<Number>>(object, name);
  return {values.begin(), values.end()};
}

template <class Value>
Result Set(Object& object, char const* name, Value const& value) {
  // The type of `value` picks the overload, which matters for literals: 5 goes to the one for int
  // and 5.0 to the one for double. An int isn't accepted by a field of doubles.
  return SetValue(*ObjectAccessGuard(&object), String(name), value);
}

template <class Value>
Array<Value> MakeArray(std::initializer_list<Value> values) {
  // All elements must have the same type for `Value` to be deduced, hence literals like 2.0 next
  // to 0.1.
  return Array<Value>(static_cast<int>(values.size()), values.begin());
}

TEST(AttributeValuesTest, TextsReadBackNormalised) {
  // Texts shorter than a fixed length are completed. The missing third number of "flags" reads
  // back as true and that of "pair" as 0, while "axis" gets 0 and not the 1 with which its default
  // ends. In URIs, escapes are decoded and "a%20b/.." is dropped with the folder it leaves, but a
  // lone "%" stays.
  struct Case {
    char const* field;
    char16_t const* written;
    char16_t const* read;
  } const cases[] = {
      {"flag", u"yes", u"true"},
      {"flag", u"false", u"false"},
      {"flag", u"0", u"false"},
      {"flags", u"true false", u"true false true"},
      {"manyFlags", u"true,false,true", u"true false true"},
      {"count", u"12abc", u"12"},
      {"pair", u"4", u"4 0"},
      {"counts", u"1\t2\n3", u"1 2 3"},
      {"ratio", u"1.50", u"1.5"},
      {"axis", u"1 2", u"1 2 0"},
      {"ratios", u"1, 2, 3", u"1 2 3"},
      {"text", u"a  b\né", u"a  b\né"},
      {"colour", u"ultramarine", u"ultramarine"},
      {"nameRef", u"id5", u"id5"},
      {"itemRefs", u" id5  #p1 ", u"id5 #p1"},
      {"linkRef", u"a%20b/../c.xml", u"c.xml"},
      {"linkRef", u"%C3%A9%41", u"éA"},
      {"linkRef", u"a..b%", u"a..b%"},
      {"linkRefs", u"#id5 x.xml", u"#id5 x.xml"},
      {"location", u"part.qj", u"part.qj"},
      {"load", u"true", u"true"},
      {"load", u"1", u"true"},
      {"Points", u"0.1 1e3", u"0.1 1000"},
      {"Content", u"1 2 3", u"1 2 3"},
      {"format", u"qZV", u"ORVANE"},
  };
  for (Case const& each : cases) {
    // A new object for each row, so that no row sees values from the one before; "location" and
    // "load" would even share one.
    Sample sample;
    // Code 0 is stricter than `Ok()`, which also lets warnings pass.
    EXPECT_EQ(SetText(sample, each.field, each.written).GetCode(), 0) << each.field;
    EXPECT_EQ(GetText(sample, each.field), each.read) << each.field;
  }
}

TEST(AttributeValuesTest, FieldsWithoutValueAnswerTheirDefaultOrThatTheyAreNotSet) {
  Sample sample;
  EXPECT_EQ(Get<int>(sample, "flag"), 1);
  // The word "true" in the default "0 1 true" counts as 1 when read as a number.
  EXPECT_THAT(GetList<int>(sample, "flags"), ElementsAre(0, 1, 1));
  EXPECT_EQ(Get<int>(sample, "size"), 7);
  EXPECT_EQ(Get<double>(sample, "scale"), 1.5);
  EXPECT_EQ(Get<Vector>(sample, "axis").z(), 1);
  EXPECT_THAT(GetList<double>(sample, "axis"), ElementsAre(0, 0, 1));
  EXPECT_EQ(GetText(sample, "name"), "nobody");
  // Without a value or a default, a text reads as empty and the call still succeeds.
  EXPECT_EQ(GetText(sample, "text"), "");

  int number;
  double real;
  // The first star opens the guard and the second gives the store. The same lack of a value is an
  // error for an int but only a warning for a double, although both have code 2.
  Result result = GetValue(**sample, String("count"), number);
  EXPECT_EQ(result.GetCode(), 2);
  EXPECT_TRUE(result.HasError());
  EXPECT_EQ(result.GetMessage(), "Attribute: \"count\" is not set.");
  result = GetValue(**sample, String("ratio"), real);
  EXPECT_EQ(result.GetCode(), 2);
  EXPECT_TRUE(result.Ok());
}

TEST(AttributeValuesTest, AResetFieldDiffersFromOneNeverSet) {
  Sample sample;
  int hasValue = -1;
  EXPECT_TRUE(SetText(sample, "name", u"nobody").Ok());  // the default isn't stored
  EXPECT_EQ(HasValue(**sample, String("name"), hasValue), 1);
  // The result 1 with `hasValue` 0 means that there is something to read, but only by default.
  EXPECT_EQ(hasValue, 0);

  EXPECT_TRUE(SetText(sample, "name", u"somebody").Ok());
  EXPECT_EQ(HasValue(**sample, String("name"), hasValue), 1);
  EXPECT_EQ(hasValue, 1);
  // An empty text resets the field. The cleared record stays behind, which makes the next answers
  // differ from those for a fresh object.
  EXPECT_TRUE(SetText(sample, "name", u"").Ok());
  EXPECT_EQ(HasValue(**sample, String("name"), hasValue), 0);
  // `HasValue` has just answered 0, yet reading the text still falls back to the default.
  EXPECT_EQ(GetText(sample, "name"), "nobody");
  EXPECT_TRUE(SetText(sample, "name", u"nobody").Ok());  // now the default is stored
  EXPECT_EQ(HasValue(**sample, String("name"), hasValue), 1);
}

TEST(AttributeValuesTest, TheExactNameWinsOverALenientOne) {
  // Both orders are tried because the result must not depend on which of the two records was added
  // first.
  for (bool referenceFirst : {true, false}) {
    Sample sample;
    if (referenceFirst) SetText(sample, "nameRef", u"id5");
    SetText(sample, "name", u"Jo");
    if (!referenceFirst) SetText(sample, "nameRef", u"id5");
    EXPECT_EQ(GetText(sample, "name"), "Jo");
    EXPECT_EQ(GetText(sample, "nameRef"), "id5");
    // A name that differs in case still finds "name", although "nameRef" also begins with these
    // letters.
    EXPECT_EQ(GetText(sample, "Name"), "Jo");
    // The reset must reach the exact field and leave the value of the similar one alone.
    EXPECT_TRUE(ResetValue(**sample, String("name")).Ok());
    EXPECT_EQ(GetText(sample, "nameRef"), "id5");
  }
}

TEST(AttributeValuesTest, NumbersComeBackInEveryForm) {
  Sample sample;
  // A single logical value is stored as `value > 0`, so -5 turns into 0 and 5 into 1.
  EXPECT_TRUE(Set(sample, "flag", -5).Ok());
  EXPECT_EQ(Get<int>(sample, "flag"), 0);
  EXPECT_TRUE(Set(sample, "flag", 5).Ok());
  EXPECT_THAT(GetList<int>(sample, "flag"), ElementsAre(1));
  // A list accepts a lone number, and reads back as one as long as it holds exactly one.
  EXPECT_TRUE(Set(sample, "counts", 9).Ok());
  EXPECT_EQ(Get<int>(sample, "counts"), 9);
  // Lists of logical values aren't reduced to 0 and 1 when they are written: the 3 comes back as
  // 3.
  EXPECT_TRUE(Set(sample, "manyFlags", MakeArray({3, 0})).Ok());
  EXPECT_THAT(GetList<int>(sample, "manyFlags"), ElementsAre(3, 0));
  EXPECT_TRUE(Set(sample, "ratios", MakeArray({0.1, 2.0})).Ok());
  EXPECT_THAT(GetList<double>(sample, "ratios"), ElementsAre(0.1, 2.0));
  EXPECT_TRUE(Set(sample, "Content", Vector(1, 2, 3)).Ok());
  EXPECT_EQ(Get<Vector>(sample, "Content").y(), 2);
  EXPECT_TRUE(Set(sample, "load", 1).Ok());
  EXPECT_EQ(Get<int>(sample, "load"), 1);
  EXPECT_TRUE(Set(sample, "id", 12).Ok());
  // The number 12 turns into an id with a prefix, since ids are held as texts.
  EXPECT_EQ(GetText(sample, "id"), "id12");
}

TEST(AttributeValuesTest, ARefusedWriteSaysWhyAndChangesNothing) {
  Sample sample;
  // These three values are the reference for the end of the test, and the refused writes below aim
  // at the same fields among others.
  SetText(sample, "count", u"4");
  SetText(sample, "pair", u"1 2");
  SetText(sample, "text", u"kept");
  // The results are computed while the array is initialised, so all ten writes are over before the
  // first check. Texts that can't be parsed give code 7 with the cause on the first line, an
  // unknown name gives 525, and a wrong type or count gives 2.
  struct Case {
    Result result;
    int code;
    char const* message;
  } const cases[] = {
      {SetText(sample, "count", u"99999999999"), 7,
       "Unable to convert one of: \"99999999999\" to integer. Overflow?.\nUnable to set attribute: "
       "\"count\"."},
      {SetText(sample, "text", u"a\x1"), 7,
       "Invalid Unicode character: ( 0x1 ) index: ( 1 )\nUnable to set attribute: \"text\"."},
      {SetText(sample, "Odd", u"1"), 7,
       "Unexpected element class: \"Strange\".\nUnable to set attribute: \"Odd\"."},
      {SetText(sample, "missing", u"1"), 525, "\"missing\" is not an allowed attribute of: \"Sample\"."},
      {Set(sample, "pair", MakeArray({1, 2, 3})), 2, "Unable to set attribute: \"pair\"."},
      {Set(sample, "ratio", 5), 2, "Cannot get attribute: \"ratio\". Attribute field is of the wrong type."},
      {Set(sample, "text", 5.0), 2, "Cannot get attribute: \"text\". Attribute field is of the wrong type."},
      {Set(sample, "Mass", 5.0), 2, "Cannot get attribute: \"Mass\". Attribute field is of the wrong type."},
      {Set(sample, "single", Transf()), 2,
       "Cannot get attribute: \"single\". Attribute field is of the wrong type."},
      {Set(sample, "count", Vector()), 2,
       "Cannot get attribute: \"count\". Attribute field is of the wrong type."},
  };
  for (Case const& each : cases) {
    EXPECT_EQ(each.result.GetCode(), each.code);
    EXPECT_EQ(each.result.GetMessage(), each.message);
  }
  EXPECT_EQ(GetText(sample, "count"), "4");
  EXPECT_EQ(GetText(sample, "pair"), "1 2");
  EXPECT_EQ(GetText(sample, "text"), "kept");
  // Still the three records from the start: a refused write doesn't even leave an empty one for
  // "Odd", "ratio" or "Mass".
  EXPECT_EQ((*sample)->GetValues().size(), 3u);
}

TEST(AttributeValuesTest, AWordOutsideTheEnumerationStaysWithAWarning) {
  Sample sample;
  Result const result = SetText(sample, "colour", u"a new colour");
  // Code 523 is a warning, so `Ok()` holds and the word is kept as it was written.
  EXPECT_EQ(result.GetCode(), 523);
  EXPECT_TRUE(result.Ok());
  EXPECT_EQ(GetText(sample, "colour"), "a new colour");
  EXPECT_EQ(SetText(sample, "colour", u"red").GetCode(), 0);
  EXPECT_EQ(GetText(sample, "colour"), "red");
}

/// Makes a class at run time, or a newer version of it, with an enumeration of these colours.
ClassDescriptor* DescribePaint(std::initializer_list<String> colours) {
  // A second call registers another descriptor under the same name and namespace, which then
  // counts as the newer version of the class.
  ClassDescriptorImpl* paint = ClassRegistry::Get().Create();
  paint->SetName("Paint");
  paint->SetNamespace("urn:paints", "");
  paint->SetGenericMakeFunction(GenericObject::MakeFunction);
  paint->SetVersion("1.0 Paints.xsd");
  paint->RegisterField("colour", kColour);
  // The callback runs within this call, so it may refer to `colours` directly.
  paint->ChangeField("colour",
                     [&](FieldDescriptor& field) { return field.SetAllowedValues(MakeArray(colours)); });
  return ClassRegistry::Get().Register(paint)->GetDescriptor();
}

TEST(AttributeValuesTest, AWordOutlastsChangesOfItsEnumeration) {
  std::unique_ptr<Object> const paint(DescribePaint({"unset", "red", "blue"})->MakeObject());
  EXPECT_EQ(SetText(*paint, "colour", u"blue").GetCode(), 0);
  // "blue" moves from the third place to the second and "red" disappears. The object made before
  // must keep its word and not its position, which would now mean "green".
  DescribePaint({"unset", "blue", "green"});
  EXPECT_EQ(GetText(*paint, "colour"), "blue");
  // The new list applies to the existing object as well: "red" was allowed a moment ago and now
  // gives the warning.
  EXPECT_EQ(SetText(*paint, "colour", u"red").GetCode(), 523);
  // Removes the class made at run time, so that other tests don't find it.
  ClassDescriptor::Reset("urn:paints");
}

TEST(AttributeValuesTest, EmptyTextsCanCountAsSet) {
  // The hook is global, so it is taken out again right after the two writes and before the checks.
  GetDocumentServices().keepsEmptyAttributes = [] { return true; };
  Sample sample;
  EXPECT_TRUE(SetText(sample, "text", u"").Ok());
  EXPECT_TRUE(SetText(sample, "name", u"nobody").Ok());
  GetDocumentServices().keepsEmptyAttributes = nullptr;
  int hasValue = 0;
  EXPECT_EQ(HasValue(**sample, String("text"), hasValue), 1);
  EXPECT_EQ(hasValue, 1);
  // The record has a value but isn't set: `HasValue` counts the empty text, while `IsSet` tells
  // that there is nothing in it.
  EXPECT_FALSE((*sample)->GetValues()[0].IsSet());
  EXPECT_EQ(HasValue(**sample, String("name"), hasValue), 1);
  EXPECT_EQ(hasValue, 1) << "a default is a value of its own, too";
}

TEST(AttributeValuesTest, LocationAndLoadAreTwoSidesOfOneValue) {
  Sample sample;
  SetText(sample, "load", u"true");
  SetText(sample, "location", u"a.qj");
  // Both names lead to the same field, so two writes leave a single record.
  EXPECT_EQ((*sample)->GetValues().size(), 1u);
  SetText(sample, "format", u"QJ");
  EXPECT_EQ(GetTargetFormat(*GetExternalReference(**sample)), "QJ");
  // An empty "load" only turns the flag off. The value still has its location, so it isn't
  // cleared.
  SetText(sample, "load", u"");
  EXPECT_EQ(GetText(sample, "load"), "false");
  EXPECT_EQ(GetText(sample, "location"), "a.qj");

  Sample other;
  int hasValue = 0;
  SetText(other, "load", u"true");
  // Here the flag was all that the value held, so resetting it clears the value as a whole.
  ResetValue(**other, String("load"));
  EXPECT_EQ(HasValue(**other, String("load"), hasValue), 0);
}

TEST(AttributeValuesTest, AnExternalReferenceIsReadByItsTwoNamesAlone) {
  ClassDescriptorImpl* made = ClassRegistry::Get().Create();
  made->SetName("Picture");
  made->SetGenericMakeFunction(GenericObject::MakeFunction);
  // The field has neither of the two usual names, so a search for them has to fall back to the
  // first external field of the class.
  made->RegisterField("canvas", kExternalField);
  std::unique_ptr<Object> const picture(ClassRegistry::Get().Register(made)->MakeObject());
  EXPECT_TRUE(SetText(*picture, "canvas", u"a.qj").Ok());
  EXPECT_EQ(GetText(*picture, "location"), "a.qj");
  // The flag is part of the same value and is off unless it was set.
  EXPECT_EQ(GetText(*picture, "load"), "false");
  String text;
  // A text can be written under the field's own name but not read under it; only "load" and
  // "location" are readable.
  EXPECT_EQ(picture->GetAttributeValue("canvas", text).GetMessage(), "Unsupported data type");
  ClassDescriptor::Reset();
}

TEST(AttributeValuesTest, ObjectsOfClassesWithoutIdsMayHaveOne) {
  test::Note note;
  // The class has no id field, so `HasField` goes by the name "id" and asks the store for the id.
  EXPECT_EQ(note.HasField("id", kAttributes), 0);
  note.SetId("n1");
  EXPECT_EQ(note.HasField("id", kAttributes), 1);
  // An id is an attribute, so a mask of elements alone doesn't find it even though it is there.
  EXPECT_EQ(note.HasField("id", kElements), 0);
}

TEST(AttributeValuesTest, AllValuesComeAsTexts) {
  Sample sample;
  Set(sample, "id", 3);
  Set(sample, "count", 4);
  Map<String, String> values;
  EXPECT_TRUE(GetValues(**sample, values).Ok());
  String value;
  EXPECT_TRUE(values.Lookup("id", value));
  EXPECT_EQ(value, "id3");
  EXPECT_TRUE(values.Lookup("count", value));
  EXPECT_EQ(value, "4");
  EXPECT_TRUE(values.Lookup("axis", value));  // by its default
  // "ratio" has neither a value nor a default, so it is left out and not added as an empty text.
  EXPECT_FALSE(values.Lookup("ratio", value));
}

TEST(AttributeValuesTest, MissingRequiredAttributesAreNamed) {
  Sample sample;
  Result result;
  CheckRequiredAttributes(**sample, result, {});
  EXPECT_EQ(result.GetCode(), 518);
  EXPECT_EQ(result.GetMessage(), "Missing attribute: \"needed\", element: \"Sample\"");
  std::u16string_view const present[] = {u"needed"};
  // The result from before is overwritten and not added to: code 518 gives way to 0, because the
  // attribute is listed as read.
  CheckRequiredAttributes(**sample, result, present);
  EXPECT_EQ(result.GetCode(), 0);
  SetText(sample, "needed", u"here");
  CheckRequiredAttributes(**sample, result, {});
  EXPECT_EQ(result.GetCode(), 0);
}

TEST(AttributeValuesTest, AClassWaivesWhatItsBasesRequire) {
  // Each class requires one attribute that has the class's own name and waives the one named in
  // `waived`; an empty name waives nothing.
  auto const make = [](char const* name, char const* base, char const* waived) {
    ClassDescriptorImpl* made = ClassRegistry::Get().Create();
    made->SetName(name);
    made->SetGenericMakeFunction(GenericObject::MakeFunction);
    made->SetBaseClass(base);
    made->RegisterField(name, kStringField);
    made->GetDescriptor()->SetFieldRequired(name, 1);
    made->AddOptionalAttribute(waived);
    return std::unique_ptr<Object>(ClassRegistry::Get().Register(made)->MakeObject());
  };
  auto const getMissing = [](Object& object) {
    Result result;
    CheckRequiredAttributes(*ObjectAccessGuard(&object), result, {});
    // The count shows how many requirements are left, since each missing attribute is merged as
    // one error.
    return result.NumberOfErrors();
  };
  EXPECT_EQ(getMissing(*make("seal", "Object", "seal")), 1) << "not what it requires itself";
  // "stamp" requires its own attribute and inherits the one of "seal", which makes two.
  EXPECT_EQ(getMissing(*make("stamp", "seal", "")), 2);
  // Three classes require one attribute each, and "postmark" waives that of "seal", two levels up:
  // 3 - 1 = 2.
  EXPECT_EQ(getMissing(*make("postmark", "stamp", "seal")), 2);
  ClassDescriptor::Reset();
}

TEST(AttributeValuesTest, ATransformKeepsWhatItsTypeCannotExpress) {
  Transform object;
  // The type goes first, because the text of the content is understood by it: three numbers are a
  // translation.
  SetText(object, "type", u"translate");
  SetText(object, "Content", u"1 2 3");
  EXPECT_EQ(GetText(object, "Content"), "1 2 3");
  EXPECT_EQ(Get<Transf>(object, "Content").GetTranslation().z(), 3);

  // A pure translation fits the type that is set, so the type stays and the text again shows only
  // three numbers.
  EXPECT_TRUE(Set(object, "Content", Transf(Vector(4, 5, 6))).Ok());
  EXPECT_EQ(GetText(object, "type"), "translate");
  EXPECT_EQ(GetText(object, "Content"), "4 5 6");

  // A scale can't be written as a translation, so the type changes to "general". The factor 0.5 is
  // held as its inverse in the last number: 1 / 0.5 = 2.
  EXPECT_TRUE(Set(object, "Content", Transf(0.5)).Ok());
  EXPECT_EQ(GetText(object, "type"), "general");
  EXPECT_EQ(GetText(object, "Content"), "1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 2");

  SetText(object, "type", u"translate");
  // Three numbers are completed to a whole matrix according to the type, and so the content can
  // also be read as a `Transf` below.
  EXPECT_TRUE(Set(object, "Content", MakeArray({10.0, 20.0, 30.0})).Ok());
  EXPECT_EQ(GetText(object, "type"), "translate") << "as many as its text has";
  EXPECT_EQ(GetText(object, "Content"), "10 20 30");
  EXPECT_EQ(Get<Transf>(object, "Content").GetTranslation().x(), 10);

  SetText(object, "type", u"scale");
  EXPECT_TRUE(Set(object, "Content", MakeArray({4.0})).Ok());
  EXPECT_EQ(GetText(object, "Content"), "4");
  // The first error in the result carries the cause, which is what the test compares.
  EXPECT_EQ(SetText(object, "Content", u"0").GetError(0)->GetMessage(), "0 scale transform specified.");
  SetText(object, "type", u"shear");
  EXPECT_EQ(SetText(object, "Content", u"1").GetError(0)->GetMessage(), "Unknown transformation type.");
  // The text "1" was refused under the unknown type, but a whole matrix needs no type to be
  // understood, so it is accepted.
  EXPECT_TRUE(Set(object, "Content", Transf(Vector(1, 2, 3))).Ok());
  EXPECT_EQ(GetText(object, "type"), "general") << "or the numbers could not be read from a document";
}

TEST(AttributeValuesTest, ValuesAndExtensionsShareTheirBlock) {
  Sample sample;
  // Only the addresses matter, to tell the extensions apart; the numbers are never read.
  int keys[3];
  SetText(sample, "count", u"1");
  // Extensions are added between two values, so the later write and the removal of the middle one
  // must leave their neighbours in place.
  for (int i = 0; i < 3; ++i) (*sample)->SetExtension(-200 - i, &keys[i]);
  SetText(sample, "text", u"a text in a block");
  (*sample)->SetExtension(-201, nullptr);
  EXPECT_EQ((*sample)->GetExtension(-200), &keys[0]);
  EXPECT_EQ((*sample)->GetExtension(-201), nullptr);
  EXPECT_EQ((*sample)->GetExtension(-202), &keys[2]);
  EXPECT_EQ(GetText(sample, "count"), "1");
  EXPECT_EQ(GetText(sample, "text"), "a text in a block");
}

// --- References ---

/// Two objects with ids, and one that refers to them. None has an owner.
struct ReferencesTest : testing::Test {
  ReferencesTest() {
    Set(a, "id", 1);
    Set(b, "id", 2);
  }
  // Members are destroyed in reverse order, so `referrer` goes before the two objects it refers
  // to.
  Sample a, b, referrer;
};

Array<Reference> GetReferences(Object const& object, char const* name) {
  Array<Reference> references;
  // The result isn't checked here; a failed read shows up as a list of unexpected size.
  GetValue(*ObjectAccessGuard(&object), String(name), references);
  return references;
}

TEST_F(ReferencesTest, AnObjectWithoutOwnerHoldsItsTargetsThemselves) {
  EXPECT_TRUE(Set(referrer, "nameRef", Reference(Handle(&a))).Ok());
  EXPECT_TRUE(
      Set(referrer, "itemRefs", MakeArray({Reference(Handle(&a)), Reference("#id9"), Reference(Handle(&b))}))
          .Ok());
  // The id changes after the references were set. They must follow the object, so the text below
  // shows id7 in both fields.
  Set(a, "id", 7);
  EXPECT_EQ(GetText(referrer, "nameRef"), "id7");
  EXPECT_EQ(GetText(referrer, "itemRefs"), "id7 id9 id2");
  EXPECT_EQ(GetReferences(referrer, "itemRefs")[2].GetHandle().GetObject(), &b);
  // An entry given only as text has no object behind it, and "#id9" reads back without its "#" in
  // a field of ids.
  EXPECT_EQ(GetReferences(referrer, "itemRefs")[1].GetHandle().GetObject(), nullptr);
}

TEST_F(ReferencesTest, ReferencesToADeletedObjectKeepTheirText) {
  // Made on the heap so that it can be deleted while `referrer` still points to it.
  auto* target = new Sample;
  Set(*target, "id", 8);
  Set(referrer, "nameRef", Reference(Handle(target)));
  Set(referrer, "linkRef", Reference(Handle(target)));
  delete target;
  EXPECT_EQ(GetText(referrer, "nameRef"), "id8");
  // The two kinds of reference keep the last known id in their own notation: a URI has the "#", an
  // id reference doesn't.
  EXPECT_EQ(GetText(referrer, "linkRef"), "#id8");
  EXPECT_EQ(Get<Reference>(referrer, "linkRef").GetHandle().GetObject(), nullptr);
}

TEST_F(ReferencesTest, URIReferencesFollowTheObjectAndANewTextLeavesIt) {
  Set(referrer, "linkRef", Reference(Handle(&a)));
  Set(a, "id", 7);
  EXPECT_EQ(Get<Reference>(referrer, "linkRef").GetHandle().GetObject(), &a);
  SetText(referrer, "linkRef", u"#id7");  // still names the target
  EXPECT_EQ(Get<Reference>(referrer, "linkRef").GetHandle().GetObject(), &a);
  // `b` does have this id, but writing a text doesn't search for its object, so the handle becomes
  // empty.
  SetText(referrer, "linkRef", u"#id2");
  EXPECT_EQ(Get<Reference>(referrer, "linkRef").GetHandle().GetObject(), nullptr);
}

TEST_F(ReferencesTest, ForeignHandlesStayWhenOnlyTheTextChanges) {
  int data;
  // Both handles carry a format of their own, and the first doesn't even point to an object of the
  // model.
  Array<Handle> const handles = MakeArray({Handle(&data, "QJ"), Handle(&a, "QJ")});
  EXPECT_TRUE(Set(referrer, "linkRef", Reference("a.qj", handles)).Ok());
  SetText(referrer, "linkRef", u"b.qj");
  // The new text replaces "a.qj" and leaves both handles, as it can't tell that they no longer
  // belong.
  EXPECT_EQ(Get<Reference>(referrer, "linkRef").GetHandles().GetSize(), 2);
  EXPECT_EQ(GetText(referrer, "linkRef"), "b.qj");
}

TEST_F(ReferencesTest, ListsTakeWhatFitsAndRefuseWhenNothingDoes) {
  int data;
  for (char const* list : {"itemRefs", "linkRefs"}) {
    // Leaves one entry, against which the refusals below are counted.
    EXPECT_TRUE(Set(referrer, list, Reference(Handle(&a))).Ok());
    EXPECT_EQ(AddReference(**referrer, String(list), Reference(Handle(&data, "QJ"))).GetCode(), 2);
    EXPECT_EQ(AddReference(**referrer, String(list), Reference()).GetCode(), 2);
    // Even a write that would replace the whole list must keep the old entry when none of the new
    // ones fits.
    EXPECT_EQ(Set(referrer, list, Reference(Handle(&data, "QJ"))).GetCode(), 2);
    EXPECT_EQ(GetReferences(referrer, list).GetSize(), 1);
    Array<Handle> const mixed = MakeArray({Handle(&data, "QJ"), Handle(&b)});
    // Only the handle to `b` fits. The foreign one is passed over without an error, so the size
    // goes from 1 to 2.
    EXPECT_TRUE(AddReference(**referrer, String(list), Reference(mixed)).Ok());
    EXPECT_EQ(GetReferences(referrer, list).GetSize(), 2);

    // The last argument says how to treat a duplicate: 2 refuses it with code 20, 1 refuses it
    // with code 19, and 0 adds it again, which makes three entries.
    EXPECT_EQ(AddReference(**referrer, String(list), Reference(Handle(&b)), 2).GetCode(), 20);
    EXPECT_EQ(AddReference(**referrer, String(list), Reference(Handle(&b)), 1).GetCode(), 19);
    EXPECT_EQ(GetReferences(referrer, list).GetSize(), 2);
    EXPECT_TRUE(AddReference(**referrer, String(list), Reference(Handle(&b)), 0).Ok());
    EXPECT_EQ(GetReferences(referrer, list).GetSize(), 3);
  }
  Sample empty;
  for (char const* list : {"itemRefs", "linkRefs"}) {
    EXPECT_EQ(AddReference(**empty, String(list), Reference(Handle(&data, "QJ"))).GetCode(), 2);
    EXPECT_EQ(AddReference(**empty, String(list), Reference()).GetCode(), 2);
  }
  // Neither refusal may leave an empty record behind on an object that had no values.
  EXPECT_TRUE((*empty)->GetValues().empty());
}

// The code that `AddReference` gives for a duplicate when its last argument is 2.
constexpr int kHeldAlready = 20;

/// Fills a list with 300 texts, and checks that it refuses each a second time. Returns a function that adds
/// one more reference.
auto FillLongList(Sample& referrer, char const* list, char const* format) {
  // The returned function keeps a reference to `referrer` and the pointer to the name, so both
  // must outlive it. The tests pass a member of the fixture and a literal.
  auto const add = [&referrer, list](Reference const& reference) {
    constexpr unsigned kUnique = 2;
    return AddReference(**referrer, String(list), reference, kUnique).GetCode();
  };
  for (int i = 0; i < 300; ++i) {
    Reference const reference(String::Format(format, i));
    EXPECT_EQ(add(reference), 0) << i;
    // Trying each text again at once checks the duplicates at every length from 1 to 300 and not
    // only at the end.
    EXPECT_EQ(add(reference), kHeldAlready) << i;
  }
  return add;
}

TEST_F(ReferencesTest, LongListsKnowWhatTheyHold) {
  auto const add = FillLongList(referrer, "itemRefs", "item %d");
  EXPECT_EQ(add(Handle(&a)), 0);
  EXPECT_EQ(add(Handle(&a)), kHeldAlready);
  EXPECT_EQ(add(Reference("id1")), kHeldAlready) << "the id of that object";
  EXPECT_EQ(add(Reference("id2")), 0);
  EXPECT_EQ(add(Handle(&b)), kHeldAlready) << "the object of that id";

  // Removing entry 5 takes away "item 5", and the next line replaces "item 0" with "other". What
  // the list knows must follow both changes.
  EXPECT_TRUE(RemoveReferenceAt(**referrer, String("itemRefs"), 5).Ok());
  EXPECT_TRUE(SetReferenceAt(**referrer, String("itemRefs"), 0, Reference("other")).Ok());
  EXPECT_EQ(add(Reference("other")), kHeldAlready);
  // Neither text is in the list any more, so each must be accepted as new.
  for (char const* gone : {"item 0", "item 5"}) EXPECT_EQ(add(Reference(gone)), 0) << gone;
}

TEST_F(ReferencesTest, LongListsKnowTheNewIdsOfTheirTargets) {
  test::Box box;
  auto const add = [&](Reference const& reference) {
    return box.AddAttributeValue("itemRefs", reference, 2).GetCode();
  };
  // After the loop this points to the last of the 300 items, whose id is then changed.
  Object* item = nullptr;
  for (int i = 0; i < 300; ++i) {
    ASSERT_TRUE(box.AddElement("test:Item", "", item).Ok());
    ASSERT_EQ(add(Handle(item)), 0) << i;
  }
  // The list isn't touched here. It has to notice that a target it already holds has a new id.
  item->SetId("new");
  EXPECT_EQ(add(Reference("new")), kHeldAlready);
}

TEST_F(ReferencesTest, LongListsHearWhatBecomesOfTheirReferences) {
  auto const add = FillLongList(referrer, "linkRefs", "lib.xml#%d");
  // Needed to reach the stored entries directly: entry 3 is changed below without the functions
  // that normally edit a list.
  FieldDescriptor* const field = FindField(**referrer, String("linkRefs"));
  (*referrer)->FindValue(field)->GetURIs()[3]->SetTarget(&a);
  EXPECT_EQ(add(Handle(&a)), kHeldAlready) << "the target that it has now";
  EXPECT_EQ(add(Reference("lib.xml#3")), kHeldAlready) << "the text that it still has";
  (*referrer)->FindValue(field)->GetURIs()[3]->SetString(String("other.xml#3"), true);
  EXPECT_EQ(add(Reference("other.xml#3")), kHeldAlready);
  // The entry was given another text, so its old one is free to be added again.
  EXPECT_EQ(add(Reference("lib.xml#3")), 0);

  Sample nameless;
  EXPECT_EQ(add(Handle(&nameless)), 0);
  // An object without an id can be recognised only by its identity, as there is no text to
  // compare.
  EXPECT_EQ(add(Handle(&nameless)), kHeldAlready);
  Set(nameless, "id", "late");
  EXPECT_EQ(add(Reference("#late")), kHeldAlready) << "the id that it has now";
}

TEST_F(ReferencesTest, AnObjectMayReferToItself) {
  for (char const* list : {"itemRefs", "linkRefs"}) {
    Sample self;
    Set(self, "id", 5);
    // Two entries are there already, so the reference to the object itself becomes the third, at
    // index 2.
    SetText(self, list, u"#x #y");
    EXPECT_TRUE(AddReference(**self, String(list), Reference(Handle(&self))).Ok());
    EXPECT_EQ(GetReferences(self, list).GetSize(), 3);
    // Replaces "#x", so the object now appears twice, at index 0 and index 2, and both handles
    // must lead back to it.
    EXPECT_TRUE(SetReferenceAt(**self, String(list), 0, Reference(Handle(&self))).Ok());
    EXPECT_EQ(GetReferences(self, list)[0].GetHandle().GetObject(), &self);
    EXPECT_EQ(GetReferences(self, list)[2].GetHandle().GetObject(), &self);
  }
}

TEST_F(ReferencesTest, OneEntryChangesAndTheOthersStay) {
  // "%25" stands for a percent sign, so decoding once gives "a%20b.xml". A second decoding would
  // wrongly turn that into a space.
  SetText(referrer, "linkRefs", u"a%2520b.xml #id2 c.xml");
  EXPECT_EQ(GetText(referrer, "linkRefs"), "a%20b.xml #id2 c.xml");
  EXPECT_TRUE(SetReferenceAt(**referrer, String("linkRefs"), 1, Reference(Handle(&a))).Ok());
  EXPECT_EQ(GetText(referrer, "linkRefs"), "a%20b.xml #id1 c.xml");
  // Setting an entry to an empty reference removes it. Index 2 is then past the end, which gives
  // code 16.
  EXPECT_TRUE(SetReferenceAt(**referrer, String("linkRefs"), 2, Reference()).Ok());
  EXPECT_EQ(SetReferenceAt(**referrer, String("linkRefs"), 2, Reference("x")).GetCode(), 16);

  int hasValue = 0;
  SetText(referrer, "itemRefs", u"id1");
  EXPECT_TRUE(RemoveReferenceAt(**referrer, String("itemRefs"), 0).Ok());
  EXPECT_EQ(RemoveReferenceAt(**referrer, String("itemRefs"), 0).GetCode(), 16);
  EXPECT_EQ(HasValue(**referrer, String("itemRefs"), hasValue), 0) << "the last one took the list";

  // A text that is set again as it was read isn't unescaped a second time.
  Array<Reference> references = GetReferences(referrer, "linkRefs");
  EXPECT_TRUE(Set(referrer, "linkRefs", references).Ok());
  EXPECT_EQ(GetText(referrer, "linkRefs"), "a%20b.xml #id1");
  EXPECT_EQ(GetReferences(referrer, "linkRefs")[1].GetHandle().GetObject(), &a);
  // The text stays as it was read and only a handle is added; the text must win and not be
  // replaced by "#id2".
  references[0] = Reference(references[0].GetString(), Handle(&b));
  EXPECT_TRUE(Set(referrer, "linkRefs", references).Ok());
  EXPECT_EQ(GetText(referrer, "linkRefs"), "a%20b.xml #id1");
  // The same text at the same place counts as unchanged and keeps its "%20". Added as a new entry
  // on the next line, it is decoded to a space.
  EXPECT_TRUE(SetReferenceAt(**referrer, String("linkRefs"), 0, Reference("a%20b.xml")).Ok());
  EXPECT_TRUE(AddReference(**referrer, String("linkRefs"), Reference("a%20b.xml")).Ok());
  EXPECT_EQ(GetText(referrer, "linkRefs"), "a%20b.xml #id1 a b.xml") << "a new one is decoded";
}

TEST_F(ReferencesTest, TheLocatorOfATargetInAnotherDocumentStays) {
  // The rows build on each other, as all of them write to the same field. The second gives only
  // the object and keeps the locator from the first, the third names another object and gets
  // "#id2", and in the last "#x" doesn't name `a`, so its id is used.
  struct Case {
    Reference value;
    char const* text;
  } const cases[] = {
      {Reference("b.xml#id1", Handle(&a)), "b.xml#id1"},  // as it was read
      {Reference(Handle(&a)), "b.xml#id1"},
      {Reference(Handle(&b)), "#id2"},
      {Reference("#x", Handle(&a)), "#id1"},
  };
  for (Case const& each : cases) {
    EXPECT_TRUE(Set(referrer, "linkRef", each.value).Ok());
    EXPECT_EQ(GetText(referrer, "linkRef"), each.text);
    EXPECT_EQ(Get<Reference>(referrer, "linkRef").GetHandle(), each.value.GetHandle());
  }
}

TEST_F(ReferencesTest, AnEntryThatLeadsToSeveralObjectsStaysOne) {
  // One reference with two handles. It counts as a single entry in a list of URIs, and reading one
  // handle gives the first.
  Reference const several("a.xml", MakeArray({Handle(&a), Handle(&b)}));
  EXPECT_TRUE(Set(referrer, "linkRefs", MakeArray({several, Reference("c.xml")})).Ok());
  EXPECT_EQ(GetText(referrer, "linkRefs"), "a.xml c.xml");
  EXPECT_EQ(GetReferences(referrer, "linkRefs")[0].GetHandle().GetObject(), &a);
  EXPECT_TRUE(SetReferenceAt(**referrer, String("linkRefs"), 1, several).Ok());
  EXPECT_EQ(GetText(referrer, "linkRefs"), "a.xml a.xml");
}

TEST_F(ReferencesTest, ListsTakeTheObjectItself) {
  for (char const* field : {"itemRefs", "linkRefs"}) {
    test::Box box;
    ASSERT_TRUE(box.AddAttributeValue(field, Reference("other")).Ok());
    // The reference leads back to the object that holds the list, and is added behind an entry
    // that is already there.
    ASSERT_TRUE(box.AddAttributeValue(field, Reference("", Handle(&box))).Ok());
    Array<Reference> references;
    ASSERT_TRUE(box.GetAttributeValue(field, references).Ok());
    ASSERT_EQ(references.GetSize(), 2);
    EXPECT_EQ(references[1].GetHandle().GetObject(), &box);
  }
}

TEST_F(ReferencesTest, ReadingASingleIdAppends) {
  SetText(referrer, "nameRef", u"id1");
  // Two entries are in the array before the read and stay there, so one id makes three. Arrays of
  // numbers are replaced instead.
  Array<Reference> references = MakeArray({Reference("x"), Reference("y")});
  GetValue(**referrer, String("nameRef"), references);
  EXPECT_EQ(references.GetSize(), 3);
}

TEST_F(ReferencesTest, WrongFormsSaySo) {
  SetText(referrer, "itemRefs", u"id1 id2");
  SetText(referrer, "linkRefs", u"#id1 #id2");
  // Asking for a single reference fails when the list holds two, with a different message for each
  // kind of list.
  Reference reference;
  EXPECT_EQ(GetValue(**referrer, String("itemRefs"), reference).GetMessage(),
            "More then one IDREF value exists.");
  EXPECT_EQ(GetValue(**referrer, String("linkRefs"), reference).GetMessage(), "More then one URI ref exists");
  SetText(referrer, "text", u"x");
  EXPECT_EQ(GetValue(**referrer, String("text"), reference).GetCode(), 517);
  Array<Reference> const two = MakeArray({Reference("x"), Reference("y")});
  EXPECT_EQ(
      Set(referrer, "nameRef", two).GetMessage(),
      "Unable to set attribute: \"nameRef\". Field is of type \"orvaneFieldSingleReference\" and size of "
      "Reference array != 1.");
  EXPECT_EQ(Set(referrer, "linkRef", Reference(MakeArray({Handle(&a), Handle(&b)}))).GetMessage(),
            "Unable to set attribute, multiple handles in ExternalReference: \"linkRef\".");
  // The short name "link" finds "linkRef", as the message shows.
  EXPECT_EQ(Set(referrer, "link", Reference()).GetMessage(), "Unable to set attribute: \"linkRef\".");
  EXPECT_EQ(AddReference(**referrer, String("count"), Reference("x")).GetMessage(),
            "Unable to set attribute: \"count\".");
}

TEST_F(ReferencesTest, IdsAreOnlyForTargetsInTheSameTree) {
  Sample root;
  // Created on the heap because `Attach` makes them part of the tree under `root`.
  auto* owned = new Sample;
  auto* sibling = new Sample;
  Set(*sibling, "id", 5);
  ASSERT_TRUE(Attach(owned, &root, String()).Ok());
  ASSERT_TRUE(Attach(sibling, &root, String()).Ok());

  EXPECT_TRUE(Set(*owned, "itemRefs", Reference(Handle(sibling))).Ok());
  EXPECT_EQ(GetReferences(*owned, "itemRefs")[0].GetHandle().GetObject(), sibling);
  // One entry would do, but `a` lies outside the tree of `owned`, so the whole list is refused and
  // the earlier "id5" stays.
  Array<Reference> const mixed = MakeArray({Reference("id7"), Reference(Handle(&a))});
  EXPECT_EQ(
      Set(*owned, "itemRefs", mixed).GetMessage(),
      "Unable to set attribute: \"itemRefs\". The reference \"id1\" must be in the same root as object.");
  EXPECT_EQ(GetText(*owned, "itemRefs"), "id5");
  // A URI can also point outside the tree, so the same object is accepted here.
  EXPECT_TRUE(Set(*owned, "linkRef", Reference(Handle(&a))).Ok());
}

TEST_F(ReferencesTest, ReadingCanFindTheTargetsFirst) {
  // Static, so that the lambda below can use it without a capture.
  static Object* target;
  target = &a;
  GetDocumentServices().resolve = [](ExternalRep& value, Object* owner, FieldDescriptor*, Configuration*, int,
                                     Result& result) {
    // Finds "#id1" only and reports an error for other texts, so that one read meets both
    // outcomes.
    if (value.GetString(owner) == "#id1") return SetTargetObject(value, owner, target);
    result.AddError(517, "Locator failed: id9");
  };
  SetText(referrer, "linkRefs", u"#id1 #id9");
  Array<Reference> references;
  Result const result = GetValue(**referrer, String("linkRefs"), references, true);
  // Taken out again before the checks, since the hook would otherwise apply to other tests too.
  GetDocumentServices().resolve = nullptr;
  EXPECT_EQ(result.GetCode(), 517);
  // The entry that couldn't be resolved isn't dropped: it comes back with its text, next to the
  // one that was found.
  ASSERT_EQ(references.GetSize(), 2);
  EXPECT_EQ(references[0].GetHandle().GetObject(), &a);
  EXPECT_EQ(references[1].GetString(), "#id9");
}

TEST(DocumentTest, IsStampedOnFirstUse) {
  Sheet sheet;
  // Nothing was written to the sheet. The answer is the number at the front of "6.0 Samples.xsd",
  // the version given in `Describe`.
  EXPECT_EQ(GetText(sheet, "schemaVersion"), "6.0");
  EXPECT_EQ(GetText(sheet, "author"), "unset");
  EXPECT_THAT(static_cast<char const*>(GetText(sheet, "date")),
              testing::MatchesRegex("[0-9]{4}-[0-9]{2}-[0-9]{2}"));
  EXPECT_THAT(static_cast<char const*>(GetText(sheet, "time")),
              testing::MatchesRegex("[0-9]{2}:[0-9]{2}:[0-9]{2}"));
  // Reading has filled in the fields, but that must not count as a change to the document.
  EXPECT_FALSE((*sheet)->IsRootChanged());

  SetText(sheet, "date", u"yesterday");
  // The word "unset" marks a field as not yet filled in, so stamping again replaces it, whereas
  // the date that was written by hand stays.
  SetText(sheet, "time", u"unset");
  StampDocument(**sheet, false, true);
  EXPECT_EQ(GetText(sheet, "date"), "yesterday");
  EXPECT_NE(GetText(sheet, "time"), "unset");
}

TEST(InstanceTest, NamesItsPartByIdAlone) {
  Instance instance;
  // A bare name is taken as an id in the same document and gets a "#".
  SetText(instance, "partRef", u"p1");
  EXPECT_EQ(GetText(instance, "partRef"), "#p1");
  // A "#" that is already there isn't doubled.
  SetText(instance, "partRef", u"#p2");
  EXPECT_EQ(GetText(instance, "partRef"), "#p2");
  // "%23" is decoded to "#", which makes this a file and a part in it. No second "#" is put in
  // front.
  SetText(instance, "partRef", u"b.xml%23part.1");
  EXPECT_EQ(GetText(instance, "partRef"), "b.xml#part.1");
}

}  // namespace
}  // namespace orvane_api
