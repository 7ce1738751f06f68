/*
 * Exercises `Object::Copy` on a small tree that the fixture builds: a box with one child and two
 * references to that child. The tests compare attributes, children and reference targets of the
 * copy with those of the original, mostly through a helper that expects success and hands over the
 * copy. Tests that need other conditions register classes of their own or replace functions in the
 * shared document services, which they put back before they read the results.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

#include "orvane/model/generic_object.h"
#include "orvane/model/internal/objects/external_rep.h"
#include "orvane/model/internal/services.h"
#include "orvane/model/internal/values/target_format.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;

// Reads a field as text whatever its kind, so the number 0.1 comes back as "0.1". The result of
// the read is dropped; a failure shows only as an unexpected text.
String GetText(Object const* object, char const* field) {
  String text;
  object->GetAttributeValue(field, text);
  return text;
}

class CopyTest : public ::testing::Test {
 protected:
  // The size of 3 equals the default of its field, on which `TakesAttributes` relies. The two
  // references differ in their text, the bare id and the id after a `#`, but both carry a handle
  // to the item.
  CopyTest() {
    EXPECT_TRUE(box_.SetAttributeValue("name", "grey").Ok());
    EXPECT_TRUE(box_.SetAttributeValue("size", 3).Ok());
    EXPECT_TRUE(box_.SetAttributeValue("weight", 0.1).Ok());
    box_.SetId("box");
    box_.SetUserPointer(this);
    EXPECT_TRUE(box_.AddElement("test:Item", "Spare", item_).Ok());
    item_->SetId("item");
    EXPECT_TRUE(item_->SetContent("what it says").Ok());
    EXPECT_TRUE(box_.SetAttributeValue("mainRef", Reference("item", Handle(item_))).Ok());
    EXPECT_TRUE(box_.SetAttributeValue("linkRef", Reference("#item", Handle(item_))).Ok());
  }
  // Runs when the locals of the test body are gone, but before `box_` is destroyed, since members
  // outlive the body of a destructor.
  ~CopyTest() override { ClassDescriptor::Reset(); }

  // Wraps the pointer even if the expectation fails, so a copy that comes with errors is still
  // freed.
  std::unique_ptr<Object> Copy(unsigned flags) {
    Object* copy = nullptr;
    EXPECT_TRUE(box_.Copy(copy, flags).Ok());
    return std::unique_ptr<Object>(copy);
  }

  // Looks only at the handle of the reference it reads. Null means that the reference has no
  // target object, whatever its text says.
  static Object* GetTarget(Object const* object, char const* field) {
    Reference reference;
    object->GetAttributeValue(field, reference);
    return reference.GetHandle().GetObject();
  }

  Box box_;
  // Belongs to `box_` once it is added, so a test that detaches it has to delete it.
  Object* item_ = nullptr;
};

// Without flags, the copy is shallow: the child stays behind, and the copied reference therefore
// still leads to the item of the original.
TEST_F(CopyTest, TakesAttributes) {
  std::unique_ptr<Object> copy = Copy(0);
  EXPECT_EQ(copy->Is(), classBox);
  EXPECT_EQ(copy->GetId(), "box");
  EXPECT_EQ(copy->GetUserPointer(), this);
  EXPECT_EQ(GetText(copy.get(), "name"), "grey");
  EXPECT_EQ(GetText(copy.get(), "weight"), "0.1");
  // Starts with a value that is neither yes nor no, so that the 0 expected below must have been
  // written by the call.
  int isSet = -1;
  EXPECT_TRUE(copy->HasAttributeValue("size", isSet));
  EXPECT_EQ(isSet, 0) << "a value that equals the default isn't copied";
  Array<Object*> children;
  copy->GetElements(children);
  EXPECT_EQ(children.GetSize(), 0);
  EXPECT_EQ(GetTarget(copy.get(), "linkRef"), item_);
}

// One field has no default and the other has "grey". The empty text must arrive in both, and in
// the second it must not give way to the default.
TEST_F(CopyTest, TakesEmptyTextsWhereTheyCountAsValues) {
  ClassDescriptorImpl* const tin = ClassRegistry::Get().Create();
  tin->SetName("Tin");
  tin->SetBaseClass("Object");
  tin->SetGenericMakeFunction(GenericObject::MakeFunction);
  tin->RegisterField("label", kStringField);
  tin->RegisterField("colour", kStringField)->SetDefault("grey");
  std::unique_ptr<Object> const original(ClassRegistry::Get().Register(tin)->MakeObject());

  // Keeps the services by value, because the next line changes the shared ones. They are put back
  // before the copy is examined, so the checks see what is stored in it and don't depend on the
  // replaced function.
  DocumentServices const before = GetDocumentServices();
  GetDocumentServices().keepsEmptyAttributes = [] { return true; };
  for (char const* field : {"label", "colour"}) EXPECT_TRUE(original->SetAttributeValue(field, "").Ok());
  Object* made = nullptr;
  EXPECT_TRUE(original->Copy(made, 0).Ok());
  std::unique_ptr<Object> const copy(made);
  GetDocumentServices() = before;
  for (char const* field : {"label", "colour"}) {
    int isSet = 0;
    EXPECT_TRUE(copy->HasAttributeValue(field, isSet) && isSet) << field;
    EXPECT_EQ(GetText(copy.get(), field), "") << field;
  }
}

// A deep copy has to lead its references to the copied item. The item is found by id from the
// copy's top, and it must differ from `item_`, or the later comparisons would prove nothing.
TEST_F(CopyTest, TakesTheTreeWithTheReferencesWithinIt) {
  std::unique_ptr<Object> copy = Copy(Object::kCopyDeep);
  Object* item = copy->ResolveId("item");
  ASSERT_TRUE(item && item != item_);
  EXPECT_EQ(item->GetOwner(), copy.get());
  EXPECT_EQ(item->GetElementName(), "Spare");
  EXPECT_EQ(GetText(item, "Content"), "what it says");
  EXPECT_EQ(GetTarget(copy.get(), "linkRef"), item);
  Array<Handle> targets;
  EXPECT_TRUE(copy->ResolveAttribute("mainRef", targets).Ok());
  EXPECT_EQ(targets[0].GetObject(), item);
}

// The references are made from handles alone and the top is given no id, so its copy can't be
// found by one. Both the top and an object below it refer to the top, each through both kinds of
// field.
TEST_F(CopyTest, LeadsReferencesToItsOwnTopAlsoWithoutAnId) {
  Box top;
  Object* below = nullptr;
  ASSERT_TRUE(top.AddElement("test:Box", "", below).Ok());
  for (Object* referrer : {static_cast<Object*>(&top), below}) {
    for (char const* field : {"mainRef", "linkRef"}) {
      ASSERT_TRUE(referrer->SetAttributeValue(field, Reference(Handle(&top))).Ok());
    }
  }
  Object* copy = nullptr;
  ASSERT_TRUE(top.Copy(copy, Object::kCopyDeep).Ok());
  std::unique_ptr<Object> const owned(copy);
  Array<Object*> children;
  copy->GetElements(children);
  for (Object* referrer : {copy, children[0]}) {
    EXPECT_EQ(GetTarget(referrer, "mainRef"), copy);
    EXPECT_EQ(GetTarget(referrer, "linkRef"), copy);
  }
}

// The texts stay as they were written, with and without the `#`, while the handle isn't taken
// over: the copied reference has no target, although the item still exists.
TEST_F(CopyTest, TakesOnlyTheTextsOfReferences) {
  std::unique_ptr<Object> copy = Copy(Object::kCopyReferenceTexts);
  EXPECT_EQ(GetText(copy.get(), "linkRef"), "#item");
  EXPECT_EQ(GetTarget(copy.get(), "linkRef"), nullptr);
  EXPECT_EQ(GetText(copy.get(), "mainRef"), "item");
}

// With the item deleted, the replaced function leads a reference to the object that holds it. The
// original's reference leads to the box afterwards, so copying must have resolved it, and the
// copy's reference then leads to the copied box. The services are restored before the targets are
// read, so the reads can't be what resolved them.
TEST_F(CopyTest, FindsTheTargetsOfReferencesFirst) {
  DocumentServices const before = GetDocumentServices();
  GetDocumentServices().resolve = [](ExternalRep& value, Object* owner, FieldDescriptor*, Configuration*, int,
                                     Result&) { SetTargetObject(value, owner, owner); };
  ASSERT_TRUE(item_->SetOwner(nullptr).Ok());
  delete item_;
  std::unique_ptr<Object> copy = Copy(Object::kCopyDeep);
  GetDocumentServices() = before;
  EXPECT_EQ(GetTarget(&box_, "linkRef"), &box_);
  EXPECT_EQ(GetTarget(copy.get(), "linkRef"), copy.get());
}

// The item is a child with the element name `Spare`, for which no class is registered here. The
// copy gets a class with that name and still keeps the item's content.
TEST_F(CopyTest, MakesAClassForTheElementWhenThereIsNone) {
  Object* copy = nullptr;
  ASSERT_TRUE(item_->Copy(copy, Object::kCopyAsElement).Ok());
  std::unique_ptr<Object> owned(copy);
  EXPECT_EQ(copy->GetClassName(), "Spare");
  EXPECT_TRUE(copy->Is(short(-25)));
  EXPECT_EQ(GetText(copy, "Content"), "what it says");
}

// The word outside the list gives the code 523 but is stored all the same. Copying reports the
// same code and keeps the word, too, so nothing is lost.
TEST_F(CopyTest, WarnsOfWordsThatEnumerationsLack) {
  ClassDescriptorImpl* paint = ClassRegistry::Get().Create();
  paint->SetName("Paint");
  paint->SetGenericMakeFunction(GenericObject::MakeFunction);
  paint->RegisterField("colour", 10'001);
  // The null ends the list, as no count is passed along.
  char const* const colours[] = {"red", "blue", nullptr};
  paint->GetDescriptor()->SetFieldAllowedValues("colour", colours);
  std::unique_ptr<Object> const original(ClassRegistry::Get().Register(paint)->MakeObject());
  EXPECT_EQ(original->SetAttributeValue("colour", "mauve").GetCode(), 523);
  Object* copy = nullptr;
  EXPECT_EQ(original->Copy(copy, 0).GetCode(), 523);
  std::unique_ptr<Object> const owned(copy);
  EXPECT_EQ(GetText(copy, "colour"), "mauve");
}

// The drawer is attached under the name `Spare`, so its copy as an element is of that class, which
// has a single text field. The casket has no place there: the result has an error, yet the copy is
// returned. The casket also holds a reference, so copying has to cope with references in a child
// that is left out.
TEST_F(CopyTest, LeavesOutChildrenThatTheElementsClassRefuses) {
  auto const make = [](char const* name, char const* base, char const* field, int kind) {
    ClassDescriptorImpl* made = ClassRegistry::Get().Create();
    made->SetName(name);
    made->SetBaseClass(base);
    made->SetGenericMakeFunction(GenericObject::MakeFunction);
    made->RegisterField(field, kind);
    return ClassRegistry::Get().Register(made)->MakeObject();
  };
  std::unique_ptr<Object> const spare(make("Spare", "Object", "name", kStringField));  // has no children
  Object* drawer = make("Drawer", "test:Item", "Casket", kElementsField);
  Object* casket = make("Casket", "Object", "linkRef", kUriField);
  ASSERT_TRUE(box_.AddElement(drawer, "Spare").Ok());
  ASSERT_TRUE(drawer->AddElement(casket).Ok());
  ASSERT_TRUE(casket->SetAttributeValue("linkRef", Reference(Handle(item_))).Ok());

  Object* copy = nullptr;
  EXPECT_TRUE(drawer->Copy(copy, Object::kCopyAsElement | Object::kCopyDeep).HasError());
  std::unique_ptr<Object> const owned(copy);
  EXPECT_EQ(copy->GetClassName(), "Spare");
}

// The make function gives each new chest a lid, so the copy already has one when the original's
// lid is due. That field holds a single child, and the second lid is reported instead of replacing
// the first.
TEST_F(CopyTest, ReportsChildrenWhosePlaceIsTaken) {
  ClassDescriptorImpl* chest = ClassRegistry::Get().Create();
  chest->SetName("Chest");
  chest->SetBaseClass("test:Box");
  chest->SetGenericMakeFunction([](ClassDescriptorImpl* objectClass) {
    Object* made = GenericObject::MakeFunction(objectClass);
    Object* lid = nullptr;
    EXPECT_TRUE(made->AddElement("test:Lid", "", lid).Ok());
    return made;
  });
  std::unique_ptr<Object> const original(ClassRegistry::Get().Register(chest)->MakeObject());
  Object* copy = nullptr;
  EXPECT_EQ(original->Copy(copy, Object::kCopyDeep).GetMessage(),
            "Cannot add child of type: Lid to parent of type: Chest.");
  std::unique_ptr<Object> const owned(copy);
}

// The second item gets the id that the first one has. Copying must neither fail nor drop one of
// them.
TEST_F(CopyTest, KeepsChildrenWithEqualIds) {
  Object* twin = nullptr;
  ASSERT_TRUE(box_.AddElement("test:Item", "", twin).Ok());
  twin->SetId("item");
  std::unique_ptr<Object> copy = Copy(Object::kCopyDeep);
  Array<Object*> children;
  copy->GetElements(children);
  EXPECT_EQ(children.GetSize(), 2);
}

// A chain with one note per level. Code that called itself once per level, in copying or in
// deleting, could exhaust the stack at this depth.
TEST_F(CopyTest, TakesTreesOfAnyDepth) {
  constexpr int kLevels = 200'000;
  Note top;
  Object* lowest = &top;
  for (int i = 0; i < kLevels; ++i) ASSERT_TRUE(lowest->AddElement("test:Note", "", lowest).Ok());
  Object* copy = nullptr;
  ASSERT_TRUE(top.Copy(copy, Object::kCopyDeep).Ok());
  std::unique_ptr<Object> owned(copy);
  int levels = 0;
  Array<Object*> children;
  // Goes down until a note doesn't have exactly one child, which is the lowest. The count is
  // therefore that of the levels below the top.
  for (Object* note = copy; note->GetElements(children).Ok() && children.GetSize() == 1; note = children[0])
    ++levels;
  EXPECT_EQ(levels, kLevels);
}

}  // namespace
}  // namespace orvane_api
