/*
 * Checks what a walk visits and in which order, what each answer of the visitor does, which
 * documents it enters through references, and whether it copes with objects that disappear on the
 * way. The first two tests share a tree of named objects and compare the recorded ids. The others
 * build small trees of their own, since they need two documents that refer to each other, or
 * visitors that delete what they are given.
 */
#include "orvane/model/traverse_context.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;
using ::testing::ElementsAre;

/// Records the ids of the objects that it visits. Returns `answer` for the object with the id `answered`.
class Visitor : public TraverseContext {
 public:
  orvaneTraverseResult Visit(Object* object) override {
    ids.emplace_back(static_cast<char const*>(object->GetId()));
    // The id has just been appended, so `back()` is that of the current object.
    return ids.back() == answered ? answer : orvaneTraverseContinue;
  }

  std::vector<std::string> ids;
  std::string answered;
  orvaneTraverseResult answer = orvaneTraverseContinue;
};

Object* Add(Object& owner, char const* className, char const* field, char const* id) {
  Object* child = nullptr;
  EXPECT_TRUE(owner.AddElement(className, field, child).Ok()) << className;
  child->SetId(id);
  return child;
}

class TraversalTest : public ::testing::Test {
 protected:
  // "box" is added first but visited last, so a walk in the order of insertion would fail the
  // tests.
  TraversalTest() {
    root_.SetId("root");
    Object* box = Add(root_, "test:Box", "", "box");
    Add(root_, "test:Item", "Spare", "spare");
    Add(*box, "test:Item", "", "deep");
    Add(root_, "test:Item", "", "a");
    Add(root_, "test:Item", "", "b");
    Add(root_, "test:Lid", "", "lid");
    Add(root_, "test:Tool", "Tool", "tool");
  }

  Crate root_;
};

TEST_F(TraversalTest, VisitsFieldsOfTheOwnClassFirst) {
  Visitor visitor;
  EXPECT_EQ(root_.Traverse(&visitor), orvaneTraverseContinue);
  EXPECT_THAT(visitor.ids, ElementsAre("root", "tool", "lid", "a", "b", "spare", "box", "deep"));
}

TEST_F(TraversalTest, DoesWhatTheVisitorAnswers) {
  struct Case {
    char const* answered;
    // As the cases show, 1 leaves out what is below the object, 2 ends the walk, and 3 leaves the
    // rest of a list.
    int answer;
    std::vector<std::string> visited;
    // The result of the whole walk: at the root, 2 and 3 reach the caller, while 1 turns into 0.
    int result;
  } const cases[] = {
      {"root", 1, {"root"}, 0},
      {"root", 2, {"root"}, 2},
      {"root", 3, {"root"}, 3},
      {"box", 1, {"root", "tool", "lid", "a", "b", "spare", "box"}, 0},
      {"a", 2, {"root", "tool", "lid", "a"}, 2},
      {"a", 3, {"root", "tool", "lid", "a", "spare", "box", "deep"}, 0},  // skips only the rest of the list
      {"lid", 3, {"root", "tool", "lid", "a", "b", "spare", "box", "deep"}, 0},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(std::string(c.answered) + " " + std::to_string(c.answer));
    Visitor visitor;
    visitor.answered = c.answered;
    visitor.answer = static_cast<orvaneTraverseResult>(c.answer);
    EXPECT_EQ(root_.Traverse(&visitor), c.result);
    EXPECT_EQ(visitor.ids, c.visited);
  }
}

TEST(TraverseContextTest, EntersEachDocumentOnceInAWalk) {
  Shelf first, second;
  first.SetId("first");
  second.SetId("second");
  Object* box = Add(first, "test:Box", "", "box");
  Object* target = Add(second, "test:Box", "", "target");
  Object* item = Add(*target, "test:Item", "", "item");
  // The link names "item", yet the walk enters its document from the top, so "second" and "target"
  // come first.
  ASSERT_TRUE(box->SetAttributeValue("linkRef", Reference("second.xml#item", Handle(item))).Ok());
  // This link back and the next one, within "second", lead to documents already entered and must
  // add no visits.
  ASSERT_TRUE(target->SetAttributeValue("linkRef", Reference("first.xml#box", Handle(box))).Ok());
  ASSERT_TRUE(target->AddAttributeValue("linkRefs", Reference("#item", Handle(item))).Ok());

  Visitor visitor;
  // The second round fails if the documents entered in the first one are still remembered.
  for (int walk = 0; walk < 2; ++walk) {
    visitor.ids.clear();
    first.Traverse(&visitor);
    EXPECT_THAT(visitor.ids, ElementsAre("first", "box", "second", "target", "item"));
  }
  visitor.SetFollowURI(0);
  // The walk uses the copy, so the setting has to be copied along with the visitor.
  Visitor copy(visitor);
  copy.ids.clear();
  first.Traverse(&copy);
  EXPECT_THAT(copy.ids, ElementsAre("first", "box"));
}

TEST(TraverseContextTest, VisitsAllWhileTheVisitorReplacesChildren) {
  class Replacer : public TraverseContext {
   public:
    orvaneTraverseResult Visit(Object* object) override {
      Object* owner = object->GetOwner();
      // Only the box has no owner. It must stay, and the walk has to go on to its children.
      if (!owner) return orvaneTraverseContinue;
      delete object;
      // The owner was read before the deletion. The item added here is visited too: 63 + 1 = 64.
      if (++count == 33) Add(*owner, "test:Item", "", "");
      return orvaneTraverseSkipChildren;
    }
    int count = 0;
  };
  Box box;
  for (int i = 0; i < 63; ++i) Add(box, "test:Item", "", "");
  Replacer replacer;
  box.Traverse(&replacer);
  EXPECT_EQ(replacer.count, 64);
}

TEST(TraverseContextTest, LetsTheVisitorDeleteWhatItVisits) {
  class Cleaner : public TraverseContext {
    orvaneTraverseResult Visit(Object* object) override {
      if (!object->GetOwner()) return orvaneTraverseContinue;
      delete object;
      // The object is gone, so the walk must not enter it.
      return orvaneTraverseSkipChildren;
    }
  };
  Box box;
  for (int i = 0; i < 5; ++i) Add(box, "test:Item", "", "");
  Cleaner cleaner;
  box.Traverse(&cleaner);
  Array<Object*> children;
  box.GetElements(children);
  EXPECT_EQ(children.GetSize(), 0);
}

}  // namespace
}  // namespace orvane_api
