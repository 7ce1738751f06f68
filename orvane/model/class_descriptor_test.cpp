/*
 * Tests the class registry, the class descriptions and their fields on two kinds of classes. Tool
 * and Hammer stand in constant tables, which toolModule brings in at start-up; the others are made
 * during a test, either by Create, the setters and Register or by a LinkNode. The tests share one
 * registry and the variables that the tables point to, so run-time classes must be gone before the
 * next test begins. Many checks compare pointers, because objects and accessors hold on to
 * descriptions while classes are replaced, removed or brought back.
 */
#include "orvane/model/class_descriptor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <memory>
#include <thread>

#include "orvane/core/testing/print_text.h"
#include "orvane/model/enum_base.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/classes/class_table.h"
#include "orvane/model/internal/classes/namespace.h"
#include "orvane/model/link_node.h"

namespace orvane_api {
namespace {

using ::testing::ElementsAre;

// --- A module as the schema compiler writes it ---

constexpr NamespaceTable kTools = {"/Schemas/Tools", "tools"};

int gripKind = EnumBase::Init();
constexpr char const* kGripTexts[] = {"unset", "soft", "firm"};
// The table holds the address of gripKind, not its value. The address is a constant, so the table
// can be initialized at compile time although Init runs at start-up.
constinit EnumTable const kGrip("Grip", kGripTexts, &gripKind);

short classTool, classHammer, classMallet;
// There is one place for each field of the two tables below, in the same order: toolPlaces[1]
// belongs to drawerRef and hammerPlaces[0] to grip. A field added to a table needs a longer array
// here.
FieldPlace toolPlaces[4], hammerPlaces[4];

// The look-up tests depend on these names: drawerRef competes with the field drawer of Hammer, and
// the last field is found among the elements by an empty name.
constexpr FieldTable kToolFields[] = {
    {.name = "owner", .kind = kStringField, .isRequired = true},
    {.name = "drawerRef", .kind = kUriField, .classes = "Hammer", .classNamespace = &kTools},
    {.name = "Part", .kind = kElementsField, .classes = "Tool", .classNamespace = &kTools},
    {.name = "", .kind = kElementsField, .classes = "Object"},
};
// Hammer derives from Tool, so Tool is the base that the two allowed classes of headRefs share. A
// test expects it as the class of that field.
constexpr FieldTable kHammerFields[] = {
    {.name = "grip", .enumeration = &kGrip, .defaultText = "soft"},
    {.name = "weight", .kind = kDoubleField, .defaultText = "1.5"},
    {.name = "drawer", .kind = kStringField},
    {.name = "headRefs", .kind = kIdRefsField, .classes = "Hammer Tool", .classNamespace = &kTools},
};
// Hammer makes owner optional, though Tool declares it as required; Tool itself is not affected.
// The equivalent class is given without a namespace, unlike the base, and has to be found in the
// namespace of Hammer.
constexpr ClassTable kToolClasses[] = {
    {.name = "Tool",
     .isAbstract = true,
     .classValue = &classTool,
     .make = nullptr,
     .fields = kToolFields,
     .places = toolPlaces},
    {.name = "Hammer",
     .base = "Tool",
     .baseNamespace = &kTools,
     .equivalent = "Tool",
     .optionalAttributes = "owner",
     .classValue = &classHammer,
     .formerName = "Mallet",
     .formerClassValue = &classMallet,
     .make = nullptr,
     .fields = kHammerFields,
     .places = hammerPlaces},
};
constexpr ModuleTable kToolModule = {
    .version = "6.0 Tools.xsd", .classNamespace = &kTools, .classes = kToolClasses};
// Being at namespace scope, this object is built before the tests run, so each of them can find
// Tool and Hammer.
ModuleNode const toolModule(kToolModule);

ClassRegistry& Registry() { return ClassRegistry::Get(); }

ClassDescriptorImpl* Find(String const& name) { return Registry().Find(name); }

// The dash keeps a missing field apart from the field whose name is empty.
String NameOf(FieldDescriptor const* field) { return field ? field->GetName() : String("-"); }

Object* MakeNothing(ClassDescriptorImpl*) { return nullptr; }

/// A class like those that a load makes for unknown elements.
ClassDescriptorImpl* MakeRunTimeClass(String const& name, String const& base = String(),
                                      String const& version = String(), String const& uri = "urn:rt") {
  // The class isn't registered yet. The caller either passes it to Register and goes on with the
  // class returned, which may be another one, or gives it back with Release.
  ClassDescriptorImpl* made = Registry().Create();
  made->SetName(name);
  made->SetNamespace(uri, "rt");
  made->SetGenericMakeFunction(MakeNothing);
  made->SetBaseClass(base);
  made->SetVersion(version);
  return made;
}

/// Removes the run-time classes after each test.
class ClassDescriptorTest : public ::testing::Test {
 protected:
  ~ClassDescriptorTest() override { ClassDescriptor::Reset(); }
};

TEST_F(ClassDescriptorTest, FindsGeneratedClassesByEveryNameAndValue) {
  String uri = GetURI(kTools);
  ClassDescriptor* hammer = ClassDescriptor::FindByName(uri + ":Hammer");
  ASSERT_NE(hammer, nullptr);
  EXPECT_EQ(ClassDescriptor::FindByName("tools:Hammer"), hammer);
  EXPECT_EQ(ClassDescriptor::FindByName("tools:Mallet"), hammer) << "its former name";
  EXPECT_EQ(ClassDescriptor::FindByClass(classHammer), hammer);
  EXPECT_EQ(classMallet, classHammer);
  EXPECT_EQ(Registry().Find(u"Hammer", ClassRegistry::kAllNamespaces), hammer->GetImplementation());

  for (char const* unknown : {"Hammer", "tools:Anvil", "other:Hammer", "", ":", "::Hammer"}) {
    EXPECT_EQ(ClassDescriptor::FindByName(unknown), nullptr) << unknown;
  }
  EXPECT_EQ(ClassDescriptor::FindByName(String(u'x', 5000)), nullptr);
  for (short value : {-32768, -999, 0, 32760, 32767}) EXPECT_EQ(ClassDescriptor::FindByClass(value), nullptr);
}

TEST_F(ClassDescriptorTest, DescribesGeneratedClasses) {
  ClassDescriptor* hammer = ClassDescriptor::FindByName("tools:Hammer");
  String uri = GetURI(kTools);
  EXPECT_EQ(hammer->GetVersion(), "6.0");
  EXPECT_EQ(hammer->GetQualifiedName(), uri + ":Hammer");
  EXPECT_EQ(std::as_const(*hammer).GetBaseClass(), uri + ":Tool");
  // The name stays as the table has it, without a namespace. The look-up further down resolves it
  // all the same.
  EXPECT_EQ(std::as_const(*hammer).GetEquivalenceClass(), "Tool");
  EXPECT_EQ(hammer->GetBaseClass(), ClassDescriptor::FindByName("tools:Tool"));
  EXPECT_FALSE(hammer->GetImplementation()->HasLenientNames());
  EXPECT_TRUE(hammer->GetImplementation()->IsSubClass(classTool));
  EXPECT_FALSE(Find("tools:Tool")->IsSubClass(classHammer));
  EXPECT_EQ(hammer->GetImplementation()->GetEquivalenceClass(), Find("tools:Tool")) << "in its own namespace";
  EXPECT_TRUE(hammer->GetImplementation()->IsOptionalAttribute("owner"));
  EXPECT_FALSE(Find("tools:Tool")->IsOptionalAttribute("owner"));

  Array<ClassDescriptor*> concrete;
  EXPECT_EQ(hammer->GetConcreteClasses(concrete), 0);
  EXPECT_EQ(ClassDescriptor::FindByName("tools:Tool")->GetConcreteClasses(concrete), 1);
  EXPECT_EQ(concrete.GetAt(0), hammer);

  FieldInfo grip;
  ASSERT_TRUE(hammer->GetField("grip", grip, kAttributes).Ok());
  Array<String> values;
  EXPECT_EQ(grip.GetEnumerationValues(values), 1);
  EXPECT_EQ(values.GetSize(), 3);
  EXPECT_EQ(grip.GetDefaultValue(), "soft");
  EXPECT_EQ(grip.GetClassString(), "Grip");

  FieldInfo drawer;
  ASSERT_TRUE(hammer->GetField("drawerRef", drawer, kAttributes).Ok());
  EXPECT_EQ(drawer.GetClassString(), uri + ":Hammer");
  EXPECT_EQ(drawer.GetClass(), classHammer);
  EXPECT_EQ(drawer.GetDescriptor(), toolPlaces[1]) << "where accessors look";

  FieldInfo heads;
  ASSERT_TRUE(hammer->GetField("headRefs", heads, kAttributes).Ok());
  EXPECT_EQ(heads.GetClass(), classTool) << "the base that the allowed classes share";
  EXPECT_TRUE(heads.GetDescriptor()->IsAllowedClass(Find("tools:Hammer")));
  EXPECT_FALSE(heads.GetDescriptor()->IsAllowedClass(Registry().Register(MakeRunTimeClass("Nail"))));
  // The FieldInfo was taken before this change. It must still find the allowed classes, which a
  // change of another property must not drop.
  EXPECT_EQ(hammer->SetFieldRequired("headRefs", 0), 1);
  EXPECT_EQ(heads.GetClass(), classTool) << "whatever else of the field was changed";
  EXPECT_TRUE(heads.GetDescriptor()->IsAllowedClass(Find("tools:Hammer")));
}

TEST_F(ClassDescriptorTest, ClassesMayShareNoBase) {
  for (char const* name : {"Cat", "Dog"}) Registry().Register(MakeRunTimeClass(name));
  ClassDescriptorImpl* owner = Registry().Register(MakeRunTimeClass("Owner"));
  owner->RegisterField("pets", kUrisField);
  // Cat and Dog have no base, so the three classes share none. The call succeeds nevertheless, and
  // the field is left without a single class.
  EXPECT_EQ(owner->GetDescriptor()->SetFieldClass("pets", "rt:Cat rt:Dog tools:Hammer", 0), 1);
  EXPECT_EQ(owner->FindField(u"pets", kAttributes)->GetFieldClass(), nullptr);
}

// The table shows the order of the search. An exact name wins; after that, a capital first letter
// or a missing "Refs" is forgiven, so "Drawer" finds drawer and "head" finds headRefs. "headRef"
// and "WEIGHT" are too far off, and "part" doesn't find the element Part. The mask filters as
// well: weight is an attribute and isn't found among the elements.
TEST_F(ClassDescriptorTest, ExactNamesWinOverLenientOnes) {
  struct Case {
    char16_t const* name;
    unsigned mask;
    char const* field;
  } const cases[] = {
      {u"drawer", kAttributes, "drawer"},  // though the base name of "drawerRef" is "drawer", too
      {u"Drawer", kAttributes, "drawer"},
      {u"drawerRef", kAttributes, "drawerRef"},
      {u"DrawerRef", kAttributes, "drawerRef"},
      {u"head", kAttributes, "headRefs"},
      {u"Head", kAttributes | kContent, "headRefs"},
      {u"headRef", kAttributes, "-"},
      {u"weight", kElements, "-"},
      {u"WEIGHT", kAttributes, "-"},
      {u"Part", kElements, "Part"},
      {u"Part", kAttributes, "-"},
      {u"part", kElements, "-"},
      {u"", kAttributes, "-"},
      {u"", kElements, ""},
  };
  ClassDescriptorImpl* hammer = Find("tools:Hammer");
  for (Case const& each : cases) {
    EXPECT_EQ(NameOf(hammer->FindField(each.name, each.mask)), each.field)
        << static_cast<char const*>(String(each.name)) << ' ' << each.mask;
  }
  EXPECT_EQ(hammer->FindExactField(u"Drawer", kAttributes), nullptr);
  String qualified = hammer->GetQualifiedName() + ":weight";
  // A field name may be qualified by its class. With Anvil as the class, the look-up fails
  // although weight is a proper field name.
  EXPECT_EQ(NameOf(hammer->FindField(qualified.View(), kAttributes)), "weight");
  EXPECT_EQ(hammer->FindField((GetURI(kTools) + ":Anvil:weight").View(), kAttributes), nullptr);
}

TEST_F(ClassDescriptorTest, ShowsSharedFields) {
  ClassDescriptorImpl* document = MakeRunTimeClass("Letter", "IdObject");
  // Here location comes before load, yet the list below has load first, because GetFields puts in
  // the shared pair when it meets the first external field.
  document->RegisterField("location", kExternalField);
  document->RegisterField("load", kExternalField);
  document->RegisterField("Content", kStringField);
  ClassDescriptor* letter = Registry().Register(document)->GetDescriptor();

  Array<FieldInfo> fields;
  letter->GetFields(fields, kAttributes, 0);
  std::vector<String> names;
  for (FieldInfo const& field : fields) {
    if (field.GetName() != "id") names.push_back(field.GetName());
  }
  EXPECT_THAT(names, ElementsAre(String("load"), String("location")));
  FieldInfo load;
  EXPECT_TRUE(letter->GetField("load", load, kAttributes).Ok());
  // Letter registered load as kExternalField. The logical type shows that the shared field is
  // returned in its place.
  EXPECT_EQ(load.GetType(), kLogicalField);
  EXPECT_EQ(letter->HasContent(), 1);
  EXPECT_EQ(letter->IsField("load", kElements), 0);

  Result missing = letter->GetField("stamp", load, kAttributes);
  EXPECT_EQ(missing.GetCode(), 2);
  EXPECT_EQ(missing.GetMessage(), "stamp is not a field of: Letter.");
  EXPECT_EQ(letter->GetField("", load, kAttributes).GetMessage(), "empty field name");
}

// --- Classes of callers ---

short classLathe;

// Describes a class in the way that a LinkNode expects. m_pClassId gets an address and not a
// number, because the class value isn't there until the registration, which follows once this
// function has returned 1. A function that returns 0 adds no class.
int DescribeLathe(void* argument) {
  auto* record = static_cast<ClassRegistrationRecord*>(argument);
  ClassDescriptor* lathe = record->m_pDescriptor;
  record->m_pClassId = &classLathe;
  lathe->SetName("Lathe");
  lathe->SetNamespace("urn:machines", "machines");
  lathe->SetVersion("1.0 Machines.xsd");
  lathe->RegisterField("speed", kIntField);
  return 1;
}

TEST_F(ClassDescriptorTest, CallersClassesComeAndGoWithTheirNodes) {
  int count = ClassDescriptor::NumberOfClassDescriptors();
  auto node = std::make_unique<LinkNode>(DescribeLathe, LinkNode::kClass);
  LinkNode refused([](void*) { return 0; }, LinkNode::kClass);
  ClassDescriptor* lathe = ClassDescriptor::FindByName("machines:Lathe");
  ASSERT_NE(lathe, nullptr);
  EXPECT_EQ(classLathe, lathe->GetClass());
  EXPECT_EQ(ClassDescriptor::NumberOfClassDescriptors(), count + 1);
  FieldDescriptor* speed = lathe->GetImplementation()->FindField(u"speed", kAttributes);
  // The copy is made and destroyed within this statement, while the original node lives on.
  std::make_unique<LinkNode>(*node).reset();
  EXPECT_EQ(ClassDescriptor::FindByName("machines:Lathe"), lathe) << "the copy of a node takes nothing away";

  node.reset();
  EXPECT_EQ(ClassDescriptor::FindByName("machines:Lathe"), nullptr);
  EXPECT_EQ(ClassDescriptor::NumberOfClassDescriptors(), count);

  // Registering the class again must revive the old description instead of making a new one, down
  // to the pointer of the field speed.
  node = std::make_unique<LinkNode>(DescribeLathe, LinkNode::kClass);
  EXPECT_EQ(ClassDescriptor::FindByName("machines:Lathe"), lathe) << "objects may still hold its value";
  EXPECT_EQ(lathe->GetImplementation()->FindField(u"speed", kAttributes), speed);
}

TEST_F(ClassDescriptorTest, AClassLastsAsLongAsAnyOfItsNodes) {
  auto first = std::make_unique<LinkNode>(DescribeLathe, LinkNode::kClass);
  LinkNode second(DescribeLathe, LinkNode::kClass);
  ASSERT_NE(Find("machines:Lathe"), nullptr);
  first.reset();
  EXPECT_NE(Find("machines:Lathe"), nullptr);
}

TEST_F(ClassDescriptorTest, TerminateHidesClassesUntilTheNextLookUp) {
  LinkNode node(DescribeLathe, LinkNode::kClass);
  ClassDescriptorImpl* hammer = Find("tools:Hammer");
  ClassDescriptorImpl* lathe = Find("machines:Lathe");
  int count = ClassDescriptor::NumberOfClassDescriptors();
  FieldDescriptor* grip = hammerPlaces[0];
  Registry().Terminate();
  // This check has to stand before the look-ups below, because the first of them brings the
  // classes back.
  EXPECT_EQ(ClassDescriptorImpl::FromValue(classHammer), hammer) << "objects outlive it";

  EXPECT_EQ(Find("tools:Hammer"), hammer);
  EXPECT_EQ(Find("machines:Lathe"), lathe);
  EXPECT_EQ(hammer->GetClassValue(), classHammer);
  EXPECT_EQ(hammerPlaces[0], grip);
  EXPECT_EQ(hammer->FindField(u"owner", kAttributes), toolPlaces[0]);
  EXPECT_EQ(ClassDescriptor::NumberOfClassDescriptors(), count);
}

// --- Classes made at run time ---

TEST_F(ClassDescriptorTest, NewerVersionsReplaceFields) {
  ClassDescriptorImpl* crate = MakeRunTimeClass("Crate", "", "1.0 Crates.xsd");
  for (char const* name : {"size", "colour", "label"}) crate->RegisterField(name, kStringField);
  ASSERT_EQ(Registry().Register(crate), crate);
  FieldDescriptor* size = crate->FindField(u"size", kAttributes);
  FieldDescriptor* colour = crate->FindField(u"colour", kAttributes);
  FieldDescriptor* label = crate->FindField(u"label", kAttributes);

  // Version 0.9 is lower than 1.0, so Register returns the class that is already there, with its
  // size field untouched.
  ClassDescriptorImpl* older = MakeRunTimeClass("Crate", "", "0.9 Crates.xsd");
  EXPECT_EQ(Registry().Register(older), crate);
  EXPECT_EQ(crate->FindField(u"size", kAttributes), size);

  // Version 1.1 does replace the fields: weight is new, size changes from text to int, colour
  // keeps its type but gets a default, and label is gone. That leaves three own fields.
  ClassDescriptorImpl* newer = MakeRunTimeClass("Crate", "", "1.1 Crates.xsd");
  newer->RegisterField("weight", kDoubleField);
  newer->RegisterField("size", kIntField);
  newer->RegisterField("colour", kStringField);
  newer->ChangeField("colour", [](FieldDescriptor& field) { return field.SetDefault("red"); });
  EXPECT_EQ(Registry().Register(newer), crate);

  EXPECT_EQ(crate->GetVersion(), "1.1");
  EXPECT_EQ(crate->FindField(u"colour", kAttributes), colour) << "values are stored for it";
  EXPECT_EQ(colour->GetDefault(), "red");
  EXPECT_EQ(crate->FindField(u"label", kAttributes), nullptr);
  EXPECT_EQ(label->GetValueForm(), ValueForm::kText) << "still there for the values that have it";
  // Existing values of size are texts, so the old descriptor keeps that form. The name now leads
  // to a second descriptor, for int.
  EXPECT_EQ(size->GetValueForm(), ValueForm::kText);
  EXPECT_EQ(crate->FindField(u"size", kAttributes)->GetValueForm(), ValueForm::kInt);
  EXPECT_EQ(crate->GetOwnFields().size(), 3u);
  // The fields were registered with newer but must now belong to the class that stays in the
  // registry.
  EXPECT_EQ(crate->GetOwnFields()[0]->GetOwner(), crate);
}

TEST_F(ClassDescriptorTest, TwoReadersMayMakeTheSameClass) {
  // Both are made before either is registered, as when two loads meet the same unknown element at
  // once. The second has no fields, and must not wipe out those of the first.
  ClassDescriptorImpl* first = MakeRunTimeClass("Memo");
  ClassDescriptorImpl* second = MakeRunTimeClass("Memo");
  Registry().Register(first)->RegisterField("text", kStringField);
  FieldDescriptor* text = first->FindField(u"text", kAttributes);
  EXPECT_EQ(Registry().Register(second), first);
  EXPECT_EQ(first->FindField(u"text", kAttributes), text) << "the first reader's objects have values for it";
}

TEST_F(ClassDescriptorTest, ChangesOfRegisteredClassesReachTheClassesBelow) {
  ClassDescriptorImpl* base = Registry().Register(MakeRunTimeClass("Vessel"));
  ClassDescriptorImpl* derived = Registry().Register(MakeRunTimeClass("Ship", "Vessel"));
  // This look-up comes before the base gets the field, so a miss that was wrongly remembered would
  // show below.
  EXPECT_EQ(derived->FindField(u"name", kAttributes), nullptr);
  EXPECT_TRUE(base->RegisterField("name", kStringField));
  EXPECT_FALSE(base->RegisterField("name", kIntField));
  EXPECT_FALSE(derived->RegisterField("name", kIntField)) << "its base has one";
  FieldDescriptor* name = derived->FindField(u"name", kAttributes);
  ASSERT_NE(name, nullptr);
  EXPECT_EQ(derived->GetAllFields().back(), name);

  // The former field must keep its value form, because existing objects have values of that form.
  EXPECT_TRUE(base->RegisterField("draught", kDoubleField));
  FieldDescriptor* draught = derived->FindField(u"draught", kAttributes);
  // A length of 3 turns the single double into several and so changes the value form. A new
  // descriptor takes over the name, while draught still points to the old one.
  base->GetDescriptor()->SetFieldLength("draught", 3);
  EXPECT_EQ(draught->GetValueForm(), ValueForm::kDouble);
  EXPECT_EQ(derived->FindField(u"draught", kAttributes)->GetValueForm(), ValueForm::kDoubles);
  EXPECT_EQ(base->GetDescriptor()->SetFieldLength("draught", -1), 0);
  EXPECT_EQ(base->GetDescriptor()->SetFieldLength("mast", 1), 0);

  // With another base the inherited fields change too: name goes, and grip of Hammer comes.
  derived->SetBaseClass("tools:Hammer");
  EXPECT_EQ(derived->FindField(u"name", kAttributes), nullptr);
  EXPECT_EQ(derived->FindField(u"grip", kAttributes), hammerPlaces[0]);
}

TEST_F(ClassDescriptorTest, AClassMayRegisterTheIdThatItInherits) {
  ClassDescriptorImpl* tug = MakeRunTimeClass("Tug", "IdObject");
  // This call looks up the base of Tug before id is registered. Ferry goes without it, so both
  // orders are tested. In both cases the registration succeeds without adding an own field, since
  // the shared id serves.
  EXPECT_TRUE(tug->GetBaseClass());
  EXPECT_TRUE(tug->RegisterField("id", kStringField));
  EXPECT_EQ(tug->GetOwnFields().size(), 0u);
  ClassDescriptorImpl* ferry = MakeRunTimeClass("Ferry", "IdObject");  // the base isn't looked up yet
  EXPECT_TRUE(ferry->RegisterField("id", kStringField));
  for (ClassDescriptorImpl* each : {tug, ferry}) {
    EXPECT_EQ(each->FindField(u"id", kAttributes), FieldDescriptor::GetIdField());
    Registry().Release(each);
  }
}

TEST_F(ClassDescriptorTest, FindsABaseThatIsRegisteredLater) {
  ClassDescriptorImpl* derived = Registry().Register(MakeRunTimeClass("Sloop", "Yacht"));
  // The base doesn't exist yet. This miss must not be remembered, or the last look-up would fail
  // too.
  EXPECT_EQ(derived->FindField(u"sails", kAttributes), nullptr);
  ClassDescriptorImpl* base = MakeRunTimeClass("Yacht");
  base->RegisterField("sails", kIntField);
  Registry().Register(base);
  EXPECT_NE(derived->FindField(u"sails", kAttributes), nullptr);
}

TEST_F(ClassDescriptorTest, ClassesInACircleHaveAnEnd) {
  ClassDescriptorImpl* self = Registry().Register(MakeRunTimeClass("Self", "Self"));
  EXPECT_EQ(self->GetBaseClass(), nullptr);
  // Egg isn't known yet; the next line closes the circle. IsSubClass has to come to an end on it,
  // where a plain walk up the bases would go round for ever.
  ClassDescriptorImpl* hen = Registry().Register(MakeRunTimeClass("Hen", "Egg"));
  ClassDescriptorImpl* egg = Registry().Register(MakeRunTimeClass("Egg", "Hen"));
  EXPECT_FALSE(hen->IsSubClass(classHammer));
  EXPECT_FALSE(egg->IsSubClass(classHammer));

  hen->SetEquivalenceClass("rt:Egg");
  egg->SetEquivalenceClass("rt:Hen");
  self->SetEquivalenceClass("rt:Hen");
  int steps = 0;
  for (ClassDescriptorImpl* each = self; each; each = each->GetEquivalenceClass()) ++steps;
  // The two steps are Self and Hen. From Hen the walk gets null instead of Egg, which breaks the
  // circle.
  EXPECT_EQ(steps, 2);
}

TEST_F(ClassDescriptorTest, ObjectsKeepTheirClassAfterReset) {
  ClassDescriptorImpl* base = MakeRunTimeClass("Form");
  base->RegisterField("title", kStringField);
  Registry().Register(base);
  ClassDescriptorImpl* form = Registry().Register(MakeRunTimeClass("Order", "Form"));
  // The use stands for an object of the class and keeps the description alive after the reset.
  form->AddUse();
  FieldDescriptor* title = form->FindField(u"title", kAttributes);
  ASSERT_NE(title, nullptr);

  ClassDescriptor::Reset("urn:rt");
  EXPECT_EQ(Find("rt:Order"), nullptr);
  EXPECT_NE(Find("tools:Hammer"), nullptr);

  // Meanwhile, many other classes are registered and released.
  for (int i = 0; i < 3000; ++i) Registry().Release(Registry().Register(MakeRunTimeClass("Passing")));
  // None of the 3000 passing classes may have been given the value of form while it was in use.
  EXPECT_EQ(ClassDescriptorImpl::FromValue(form->GetClassValue()), form);
  EXPECT_EQ(form->FindField(u"title", kAttributes), title);
  EXPECT_NE(Registry().Register(MakeRunTimeClass("Order")), form) << "a new class has nothing to do with it";
  form->RemoveUse();
}

TEST_F(ClassDescriptorTest, TheNamespaceOfAHiddenClassStaysForItsObjects) {
  ClassDescriptorImpl* leaf = Registry().Register(MakeRunTimeClass("Leaf", "", "", "urn:trees"));
  leaf->AddUse();
  ClassDescriptor::Reset();
  EXPECT_NE(Namespace::FindByURI("urn:trees"), nullptr) << "documents still have to declare it";
  leaf->RemoveUse();
  EXPECT_EQ(Namespace::FindByURI("urn:trees"), nullptr);
}

TEST_F(ClassDescriptorTest, ClassValuesAreReused) {
  ClassDescriptorImpl* kept = Registry().Register(MakeRunTimeClass("Kept"));
  short value = kept->GetClassValue();
  // The loop makes more classes than the highest class value allows for, so it would run out of
  // values if Release didn't give them back.
  for (int i = 0; i < ClassValues::kHighest + 10; ++i) {
    ClassDescriptorImpl* passing = Registry().Create();
    ASSERT_GT(passing->GetClassValue(), 0);
    Registry().Release(passing);
  }
  EXPECT_EQ(ClassDescriptorImpl::FromValue(value), kept);
}

TEST_F(ClassDescriptorTest, LooksUpWhileClassesChange) {
  Registry().Register(MakeRunTimeClass("Busy", "tools:Hammer"));
  std::atomic<bool> isDone = false;
  std::atomic<int> misses = 0;
  std::vector<std::thread> readers;
  for (int i = 0; i < 4; ++i) {
    readers.emplace_back([&] {
      while (!isDone) {
        ClassDescriptorImpl* busy = Find("rt:Busy");
        // The owner field is found two steps up, through Hammer in Tool, so each round walks the
        // chain of bases. A class that isn't found counts as a miss and isn't dereferenced.
        bool finds = busy && busy->FindField(u"owner", kAttributes) == toolPlaces[0] &&
                     busy->FindField(u"drawerRef", kAttributes)->GetFieldClass() == Find("tools:Hammer");
        if (!finds) ++misses;
      }
    });
  }
  ClassDescriptorImpl* busy = Find("rt:Busy");
  for (int i = 0; i < 500; ++i) {
    // This changes the very class that the readers are searching, while classes derived from it
    // come and go in the next line.
    busy->RegisterField(String::Format("field%d", i), kStringField);
    Registry().Release(Registry().Register(MakeRunTimeClass(String::Format("Passing%d", i), "Busy")));
  }
  // The readers loop until this is set, so it must come before the joins, which would otherwise
  // wait for ever.
  isDone = true;
  for (std::thread& reader : readers) reader.join();
  EXPECT_EQ(misses, 0);
  EXPECT_EQ(busy->GetOwnFields().size(), 500u);
  for (int i = 0; i < 500; ++i) {
    EXPECT_NE(busy->FindField(String::Format("field%d", i).View(), kAttributes), nullptr) << i;
  }
}

}  // namespace
}  // namespace orvane_api
