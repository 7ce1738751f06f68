/*
 * Checks the public calls of `Object` on small trees built from the generated test classes, and on
 * classes registered while the test runs. A test typically puts the root on the stack and lets
 * `AddElement` create and attach the rest, so the root's destructor deletes them. Results are
 * compared by code or full message, which fixes the wording of errors too. The tests of run-time
 * classes also share the global class registry, and their fixture resets it after each of them.
 */
#include "orvane/model/object.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

#include "orvane/core/exception.h"
#include "orvane/model/generic_object.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Copies only the pointers, so that gmock can compare order and number in one matcher. The objects
// still belong to their tree.
std::vector<Object*> ToVector(Array<Object*> const& objects) { return {objects.begin(), objects.end()}; }

/// Makes a class like the one that a load makes for an unknown element.
ClassDescriptorImpl* MakeRunTimeClass(String const& name, String const& base) {
  // The name, make function and base are set before `Register`. Callers use the descriptor that
  // `Register` returns, not the one that was passed in.
  ClassRegistry& registry = ClassRegistry::Get();
  ClassDescriptorImpl* made = registry.Create();
  made->SetName(name);
  made->SetGenericMakeFunction(GenericObject::MakeFunction);
  made->SetBaseClass(base);
  return registry.Register(made);
}

TEST(ObjectTest, KnowsItsClass) {
  Crate crate;
  EXPECT_EQ(crate.Is(), classCrate) << "of all constructors, the last one counts";
  EXPECT_EQ(crate.GetClassName(), "Crate");
  EXPECT_EQ(Object::GetClassName(classCrate), "Crate");
  // A class value that nobody registered gives an empty name, not a failure.
  EXPECT_EQ(Object::GetClassName(short(-77)), "");
  // `Is` matches the exact class, while `IsSubClass` also accepts the class itself and its bases:
  // for a `Crate`, "test:Box" gives 0 and 1. Unknown and empty names give 0 for both.
  struct {
    char const* name;
    int is, isSubClass;
  } const cases[] = {{"test:Crate", 1, 1}, {"test:Box", 0, 1}, {"IdObject", 0, 1},
                     {"test:Item", 0, 0},  {"", 0, 0},         {"Nothing", 0, 0}};
  for (auto [name, is, isSubClass] : cases) {
    EXPECT_EQ(crate.Is(name), is) << name;
    EXPECT_EQ(crate.IsSubClass(name), isSubClass) << name;
  }
}

TEST(ObjectTest, TheRootClassHasTheSchemaLocationOfItsNamespace) {
  ClassDescriptorImpl* object = ClassDescriptor::FindByName("Object")->GetImplementation();
  ASSERT_EQ(object->GetClassValue(), orvaneClassObject);
  // The field's own name has no prefix; only the name used for output carries "xsi:".
  EXPECT_EQ(object->GetOwnFields()[0]->GetName(), "schemaLocation");
  EXPECT_EQ(object->GetOwnFields()[0]->GetOutputName(), "xsi:schemaLocation");
}

TEST(ObjectTest, CopiesOfTheHandleShareNothing) {
  Item item;
  item.SetId("one");
  {
    // The inner block destroys the copy before the last check, which thus also shows that the
    // copy's destructor leaves the original's id alone.
    Item copy(item);
    EXPECT_EQ(copy.GetId(), "");
    copy = item;
    EXPECT_EQ(copy.GetId(), "");
  }
  EXPECT_EQ(item.GetId(), "one");
}

TEST(ObjectTest, FindsItsDocuments) {
  // The tree is outer shelf, box, inner shelf, inner box. From the inner box, `GetDocumentBase`
  // stops at the nearest shelf and `GetDocumentBaseRoot` goes on to the outermost. A box with no
  // shelf above it gives null.
  Shelf outer;
  Object *box, *inner, *innerBox;
  ASSERT_TRUE(outer.AddElement("test:Box", "", box).Ok());
  ASSERT_TRUE(box->AddElement("test:Shelf", "", inner).Ok());
  ASSERT_TRUE(inner->AddElement("test:Box", "", innerBox).Ok());
  EXPECT_EQ(innerBox->GetDocumentBase(), inner);
  EXPECT_EQ(innerBox->GetDocumentBaseRoot(), &outer);
  EXPECT_EQ(innerBox->GetRoot(), &outer);
  EXPECT_EQ(innerBox->GetDocument(), nullptr) << "none of class \"Document\"";
  EXPECT_EQ(innerBox->GetDocumentRoot(), nullptr);
  EXPECT_EQ(Box().GetDocumentBase(), nullptr);
}

TEST(ObjectTest, ListsChildren) {
  Box box;
  Object *lid, *item, *tool, *note;
  ASSERT_TRUE(box.AddElement("test:Item", "", item).Ok());
  ASSERT_TRUE(box.AddElement("test:Note", "", note).Ok());
  ASSERT_TRUE(box.AddElement("test:Tool", "", tool).Ok());
  ASSERT_TRUE(box.AddElement("test:Lid", "", lid).Ok());

  Array<Object*> children;
  // The box serves as a marker: it vanishes if the call clears the array and stays in front if the
  // call appends.
  children.Add(&box);
  ASSERT_TRUE(box.GetElements(children).Ok());
  // Fields come in reverse order, but children of one field keep the order in which they were
  // added. The item and the tool share the field "Item", so the item, added first, precedes the
  // tool.
  EXPECT_THAT(ToVector(children), ElementsAre(lid, note, item, tool)) << "the latest field first";
  children.RemoveAll();
  children.Add(&box);
  ASSERT_TRUE(box.GetElementsByClass("test:Item", children).Ok());
  ASSERT_TRUE(box.GetElementsByField("Lid", children).Ok());
  EXPECT_THAT(ToVector(children), ElementsAre(&box, item, tool, lid)) << "appended";

  children.RemoveAll();
  // The first call appends the tool by class, the second appends the item and the tool by field.
  // The tool is therefore listed twice: appending doesn't remove duplicates.
  ASSERT_TRUE(box.GetChildElements("test:Tool", children).Ok());
  ASSERT_TRUE(box.GetChildElements("Item", children).Ok()) << "a field, since no class has the name";
  EXPECT_THAT(ToVector(children), ElementsAre(tool, item, tool));

  EXPECT_EQ(box.GetElementsByClass("Nothing", children).GetMessage(), "Cannot find the class: \"Nothing\".");
  // "name" is a field of the class, but an attribute, so it can't be used to list children.
  EXPECT_EQ(box.GetElementsByField("name", children).GetMessage(),
            "\"name\" is not an allowed element field of: \"Box\".");
}

TEST(ObjectTest, MakesChildren) {
  Box box;
  Result result;
  Object* byClass = box.AddChildElement("test:Tool", result);
  EXPECT_TRUE(result.Ok());
  // No class is called "Spare", so the text is taken as a field and the child gets that field's
  // class, `Item`.
  Object* byField = box.AddChildElement("Spare", result);
  EXPECT_TRUE(result.Ok());
  ASSERT_TRUE(byClass && byField);
  EXPECT_EQ(byClass->Is(), classTool);
  EXPECT_EQ(byField->Is(), classItem);

  // The cases separate the reasons for a refusal: an unknown class, an unknown field with no class
  // to fall back on, neither given, a known class that can't be created, and a class that the
  // field doesn't take. In each, `child` must stay null.
  struct {
    char const *className, *field;
    int code;
    char const* message;
  } const cases[] = {{"Nothing", "", 2, "Unable to find class: \"Nothing\"."},
                     {"", "Nothing", 2, "Unable to find class: \"\"."},
                     {"", "", 19, ""},
                     {"IdObject", "", 2, "Unable to create class: \"IdObject\"."},
                     {"test:Note", "Item", 2, "Cannot add child of type: Note to parent of type: Box."}};
  for (auto [className, field, code, message] : cases) {
    Object* child = nullptr;
    Result refused = box.AddElement(className, field, child);
    EXPECT_EQ(refused.GetCode(), code) << message;
    EXPECT_EQ(refused.GetMessage(), message);
    EXPECT_EQ(child, nullptr);
  }
  Object* child = nullptr;
  // When the class is given by number, the message shows the number in place of a name.
  EXPECT_EQ(box.AddElement(short(-77), "", child).GetMessage(), "Unable to find class: \"-77\".");
  EXPECT_EQ(box.AddElement(nullptr).GetCode(), 19);
}

TEST(ObjectTest, DeletesChildrenByClassAndField) {
  Box box;
  Object *item, *tool, *spare, *lid;
  // The tools lie on both sides of the item in one field, and a third is in "Spare". Deletion by
  // class must thus skip over a child that stays and reach more than one field. The second call
  // overwrites `tool`, which isn't used afterwards.
  ASSERT_TRUE(box.AddElement("test:Tool", "", tool).Ok());
  ASSERT_TRUE(box.AddElement("test:Item", "", item).Ok());
  ASSERT_TRUE(box.AddElement("test:Tool", "", tool).Ok());
  ASSERT_TRUE(box.AddElement("test:Tool", "Spare", spare).Ok());
  ASSERT_TRUE(box.AddElement("test:Lid", "", lid).Ok());

  EXPECT_EQ(box.DeleteElementsByClass("Nothing").GetMessage(), "Cannot find the class: \"Nothing\".");
  EXPECT_TRUE(box.DeleteElementsByClass("test:Tool").Ok());
  Array<Object*> children;
  box.GetElements(children);
  EXPECT_THAT(ToVector(children), ElementsAre(lid, item));
  EXPECT_TRUE(box.DeleteElementsByField("Lid").Ok());
  // An unknown field counts as having nothing to delete, whereas an unknown class is an error.
  EXPECT_TRUE(box.DeleteElementsByField("Nothing").Ok());
  box.GetElements(children);
  EXPECT_THAT(ToVector(children), ElementsAre(item));
  EXPECT_TRUE(box.DeleteElements().Ok());
  box.GetElements(children);
  EXPECT_THAT(ToVector(children), IsEmpty());
  EXPECT_EQ(box.DeleteElement(nullptr).GetMessage(), "Element to delete is NULL.");
}

TEST(ObjectTest, NamesElements) {
  Box box;
  Object *spare, *crate;
  ASSERT_TRUE(box.AddElement("test:Item", "Spare", spare).Ok());
  ASSERT_TRUE(box.AddElement("test:Crate", "", crate).Ok());
  EXPECT_EQ(box.GetElementName(), "Box");
  EXPECT_EQ(spare->GetElementName(), "Spare") << "of its field";
  EXPECT_EQ(box.GetChildElementName(crate), "Crate") << "of its class, which stands in for the field's";
  EXPECT_EQ(crate->GetChildElementName(spare), "") << "not its child";
  EXPECT_EQ(box.GetChildElementName(nullptr), "");

  // Only an object without owner can be attached, so it is detached first. Attached again without
  // a field, it goes to the first field that takes it, "Item" and not "Spare".
  ASSERT_TRUE(spare->SetOwner(nullptr).Ok());
  ASSERT_TRUE(box.AddElement(spare).Ok());
  EXPECT_EQ(spare->GetElementName(), "Item") << "the name goes with the field";
}

TEST(ObjectTest, TellsAttributesOfItsClass) {
  Box box;
  // The -1 shows whether the call wrote to the variable. "Lid" is an element field, so the answer
  // is 0 and the variable stays untouched.
  int hasValue = -1;
  EXPECT_EQ(box.HasAttribute("Lid", hasValue), 0);
  EXPECT_EQ(hasValue, -1);
  EXPECT_EQ(box.HasAttribute("name", hasValue), 1);
  EXPECT_EQ(hasValue, 0);
  EXPECT_EQ(box.HasAttribute("size", hasValue), 1);
  EXPECT_EQ(hasValue, 1) << "its default";

  Map<String, int> types;
  ASSERT_TRUE(box.GetAttributeTypes(types).Ok());
  int kind = 0;
  EXPECT_TRUE(types.Lookup("itemRefs", kind));
  EXPECT_EQ(kind, kIdRefsField);

  Array<FieldType> children;
  ASSERT_TRUE(box.GetChildElementTypes(children).Ok());
  EXPECT_EQ(children[1].name, "Lid");
  EXPECT_EQ(children[1].classValue, classLid);
}

TEST(ObjectTest, ResolvesAttributes) {
  Box box;
  Object* item;
  ASSERT_TRUE(box.AddElement("test:Item", "", item).Ok());
  // The reference is set as plain text; the target is looked up only by `ResolveAttribute`.
  ASSERT_TRUE(box.SetAttributeValue("mainRef", item->GetId()).Ok());
  Array<Handle> targets;
  EXPECT_TRUE(box.ResolveAttribute("mainRef", targets).Ok());
  ASSERT_EQ(targets.GetSize(), 1);
  EXPECT_EQ(targets[0].GetObject(), item);

  // Setting an id that no object has succeeds, and the error appears on resolving. The array still
  // holds the item from the call before, so the size 0 shows that a failure empties it.
  ASSERT_TRUE(box.SetAttributeValue("mainRef", "nobody").Ok());
  EXPECT_EQ(box.ResolveAttribute("mainRef", targets).GetMessage(),
            "Unable to resolve attribute: \"mainRef\".");
  EXPECT_EQ(targets.GetSize(), 0);
}

TEST(ObjectTest, KeepsTheUserPointer) {
  Item item;
  int data;
  EXPECT_EQ(item.GetUserPointer(), nullptr);
  item.SetUserPointer(&data);
  // Changing the id between the two reads shows that the pointer is kept apart from the
  // attributes.
  item.SetId("x");
  EXPECT_EQ(item.GetUserPointer(), &data);
  item.SetUserPointer(nullptr);
  EXPECT_EQ(item.GetUserPointer(), nullptr);
}

// --- Classes made at run time ---

class GenericObjectTest : public ::testing::Test {
 protected:
  // Runs after the test body, when the objects made there are gone. The tests reuse names such as
  // "Plain" and "Casket", so each must start without the classes of the one before.
  ~GenericObjectTest() override { ClassDescriptor::Reset(); }
};

TEST_F(GenericObjectTest, IsOfTheNearestGeneratedClass) {
  // "Coffret" derives from "Casket", which derives from "test:Box". The made object is a C++
  // `Box`, the nearest generated class, yet reports the class value of "Coffret".
  ClassDescriptorImpl* below = MakeRunTimeClass("Casket", "test:Box");
  ClassDescriptorImpl* lowest = MakeRunTimeClass("Coffret", "Casket");
  std::unique_ptr<Object> made(GenericObject::MakeFunction(lowest));
  EXPECT_TRUE(dynamic_cast<Box*>(made.get()));
  EXPECT_EQ(made->Is(), lowest->GetClassValue());
  EXPECT_TRUE(made->IsSubClass(below->GetClassValue()));
  EXPECT_TRUE(made->Is(short(-25))) << "made at run time";
  EXPECT_FALSE(Box().Is(short(-25)));

  // Directly below "Object" there is no generated element class to use, so the C++ type is
  // `GenericObject`.
  std::unique_ptr<Object> plain(GenericObject::MakeFunction(MakeRunTimeClass("Plain", "Object")));
  EXPECT_TRUE(dynamic_cast<GenericObject*>(plain.get()));
  EXPECT_EQ(plain->GetClassName(), "Plain");
}

TEST_F(GenericObjectTest, OutlivesTheRegistrationOfItsClass) {
  std::unique_ptr<Object> plain(GenericObject::MakeFunction(MakeRunTimeClass("Plain", "Object")));
  std::unique_ptr<Object> box(GenericObject::MakeFunction(MakeRunTimeClass("Casket", "test:Box")));
  // Both kinds of object, a `GenericObject` and a `Box`, live through the reset and are destroyed
  // after it. Registering "Later" gives the registry new content, so a name looked up there by a
  // stale entry could come out wrong.
  ClassDescriptor::Reset();
  std::unique_ptr<Object> later(GenericObject::MakeFunction(MakeRunTimeClass("Later", "Object")));
  EXPECT_EQ(plain->GetClassName(), "Plain");
  EXPECT_EQ(box->GetClassName(), "Casket");
}

TEST_F(GenericObjectTest, ThrowsWhenItsOwnerRefusesIt) {
  Box box;
  ClassDescriptorImpl* made = MakeRunTimeClass("Plain", "Object");
  try {
    // If the constructor throws, the `new` expression frees the memory itself, so there is no
    // pointer to keep. `FAIL` returns from the test instead of throwing, so the handler below
    // can't swallow it.
    new GenericObject(made, &box);
    FAIL();
  } catch (Exception const& exception) {
    EXPECT_EQ(exception.GetCode(), 2);
    EXPECT_EQ(exception.GetMessage(), "Cannot add child of type: Plain to parent of type: Box.");
  }
}

}  // namespace
}  // namespace orvane_api
