/*
 * Checks what is destroyed along with an object, in which order, and what destructors and
 * surviving objects see meanwhile. Counted objects add to an int as they die, so the expected 1
 * also rules out a second destruction. The later tests link documents by references and holds,
 * delete or release one, and compare the counts of the whole group. They work on raw pointers, so
 * a test also deletes what is meant to survive.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;

/// An object of an application's own class. Counts its destructions in `gone`.
template <class Base>
class Counted : public Base {
 public:
  explicit Counted(int& gone) : gone_(gone) {}
  // This runs before the base destructor. An object deleted directly while attached still has its
  // owner here. One that `ClassData::Destroy` reaches from above has already lost its owner and
  // must be its own root.
  ~Counted() override {
    ++gone_;
    EXPECT_EQ(this->GetRoot(), this->GetOwner() ? this->GetOwner()->GetRoot() : this);
  }

 private:
  int& gone_;
};

TEST(LifetimeTest, ATreeGoesWithItsRoot) {
  int gone = 0;
  auto shelf = std::make_unique<Shelf>();
  auto* box = new Counted<Box>(gone);
  ASSERT_TRUE(shelf->AddElement(box).Ok());
  for (int i = 0; i < 3; ++i) ASSERT_TRUE(box->AddElement(new Counted<Item>(gone)).Ok());
  shelf.reset();
  EXPECT_EQ(gone, 4);
}

TEST(LifetimeTest, ChildrenGoInTheOrderInWhichTheyAreListed) {
  static std::vector<Object*> gone;
  struct Watched : Item {
    ~Watched() override { gone.push_back(this); }
  };
  auto* box = new Box;
  // The second child opens the field `Spare`, and fields are listed newest first, so the order is
  // second, first, third. `TakeChild` also walks the values backwards and takes the first child of
  // a field.
  for (char const* field : {"Item", "Spare", "Item"}) ASSERT_TRUE(box->AddElement(new Watched, field).Ok());
  Array<Object*> children;
  box->GetElements(children);
  delete box;
  EXPECT_EQ(gone, std::vector<Object*>(children.begin(), children.end()));
}

TEST(LifetimeTest, ADeletedChildLeavesNothingBehind) {
  int gone = 0;
  Shelf shelf;
  Object* other = nullptr;
  ASSERT_TRUE(shelf.AddElement("test:Box", "", other).Ok());
  auto* box = new Counted<Box>(gone);
  auto* item = new Counted<Item>(gone);
  box->SetId("box");
  item->SetId("item");
  ASSERT_TRUE(box->AddElement(item).Ok());
  ASSERT_TRUE(shelf.AddElement(box).Ok());
  ASSERT_TRUE(other->SetAttributeValue("linkRef", Reference("#item", Handle(item))).Ok());
  ASSERT_TRUE(other->SetAttributeValue("mainRef", Reference("item", Handle(item))).Ok());

  // The box is still attached, so `Destroy` fetches the shelf's id table before it unlinks the
  // box, then removes both ids from it. Otherwise `ResolveId` could find dead objects.
  delete box;
  EXPECT_EQ(gone, 2);
  Array<Object*> children;
  shelf.GetElements(children);
  EXPECT_EQ(children.GetSize(), 1);
  EXPECT_EQ(shelf.ResolveId("item"), nullptr);
  EXPECT_EQ(shelf.ResolveId("box"), nullptr);

  String text;
  Reference reference;
  EXPECT_TRUE(other->GetAttributeValue("linkRef", reference).Ok());
  EXPECT_EQ(reference.GetString(), "#item");
  EXPECT_EQ(reference.GetHandle().GetObject(), nullptr);
  EXPECT_TRUE(other->GetAttributeValue("mainRef", text).Ok());
  EXPECT_EQ(text, "item");
}

TEST(LifetimeTest, DestructorsSeeWhatLiesBelow) {
  static Object* lowest;
  struct Watcher : Note {
    // Destruction goes from the top down, and a lower object is cut from its owner before its
    // destructor runs. So the chain below is still whole, with the dying object as its root.
    ~Watcher() override { EXPECT_EQ(lowest->GetRoot(), this); }
  };
  auto* top = new Watcher;
  lowest = top;
  for (int i = 0; i < 100; ++i) {
    auto* below = new Watcher;
    ASSERT_TRUE(lowest->AddElement(below).Ok());
    lowest = below;
  }
  delete top;
}

// --- Documents that references lead to ---

/// Documents that refer to each other. The tests name them by their indices.
class DocumentNetworkTest : public ::testing::Test {
 protected:
  void Make(int count) {
    // The objects keep references into this vector, and clearing the list deletes nothing. So the
    // documents of an earlier `Make` must be gone before the next call.
    gone_.assign(count, 0);
    documents_.clear();
    for (int i = 0; i < count; ++i) documents_.push_back(new Counted<Shelf>(gone_[i]));
  }
  /// Makes a reference as if `to` had been loaded for it.
  void Load(int from, int to) {
    Refer(from, to);
    HoldTarget(documents_[from], documents_[to], true);
  }
  void Refer(int from, int to) {
    Object* box = nullptr;
    ASSERT_TRUE(documents_[from]->AddElement("test:Box", "", box).Ok());
    ASSERT_TRUE(box->SetAttributeValue("linkRef", Reference("other.xml", Handle(documents_[to]))).Ok());
  }

  std::vector<int> gone_;
  std::vector<Object*> documents_;
};

TEST_F(DocumentNetworkTest, GoesWithTheDocumentThatItWasLoadedFor) {
  Make(4);
  Load(0, 1);
  Load(1, 2);
  Refer(2, 0);
  Refer(2, 2);
  // Document 3 is only referred to, not held for a reference, so it stays. The references from 2
  // to 0 and to itself must not keep the group alive.
  Refer(2, 3);
  delete documents_[0];
  EXPECT_EQ(gone_, (std::vector<int>{1, 1, 1, 0})) << "the last was made by the caller";
  delete documents_[3];
}

TEST_F(DocumentNetworkTest, SparesWhatTheCallerHasOrReaches) {
  Make(4);
  Load(0, 1);
  Load(1, 2);
  Load(0, 3);
  GiveToCaller(documents_[1]);
  delete documents_[0];
  EXPECT_EQ(gone_, (std::vector<int>{1, 0, 0, 1}));
  delete documents_[1];
  EXPECT_EQ(gone_, (std::vector<int>{1, 1, 1, 1}));
}

TEST_F(DocumentNetworkTest, GoesWithTheTreeThatTheDocumentCameToLieIn) {
  for (bool isDeletedFirst : {false, true}) {
    Make(2);
    HoldTarget(documents_[0], documents_[1], true);
    auto* outer = new Box;
    ASSERT_TRUE(outer->AddElement(documents_[0]).Ok());
    // The counts are compared only after the box is gone, too, so this doesn't fix at which of the
    // two deletions document 1 goes.
    if (isDeletedFirst) delete documents_[0];
    delete outer;
    EXPECT_EQ(gone_, (std::vector<int>{1, 1}));
  }
}

TEST_F(DocumentNetworkTest, SparesWhatTheCallerHasMoved) {
  Make(2);
  Load(0, 1);
  Box box;
  ASSERT_TRUE(box.AddElement(documents_[1]).Ok());
  ASSERT_TRUE(documents_[1]->SetOwner(nullptr).Ok());
  delete documents_[0];
  EXPECT_EQ(gone_, (std::vector<int>{1, 0}));
  delete documents_[1];
}

TEST_F(DocumentNetworkTest, StaysForReferencesThatMoveToAnotherDocument) {
  Make(3);
  Load(0, 1);
  Array<Object*> boxes;
  documents_[0]->GetElements(boxes);
  ASSERT_TRUE(boxes[0]->SetAttributeValue("linkRefs", Reference(Handle(boxes[0]))).Ok());
  // The box takes its reference to document 1 along, passing through a state without owner.
  // Document 1 must then live until 2 goes.
  ASSERT_TRUE(boxes[0]->SetOwner(nullptr).Ok());
  ASSERT_TRUE(boxes[0]->SetOwner(documents_[2]).Ok());
  delete documents_[0];
  EXPECT_EQ(gone_, (std::vector<int>{1, 0, 0}));
  delete documents_[2];
  EXPECT_EQ(gone_, (std::vector<int>{1, 1, 1}));
}

TEST_F(DocumentNetworkTest, StaysForReferencesThatTheCallerMakes) {
  Make(3);
  Load(0, 1);
  Refer(2, 1);
  delete documents_[0];
  EXPECT_EQ(gone_, (std::vector<int>{1, 0, 0}));
  delete documents_[2];
  EXPECT_EQ(gone_, (std::vector<int>{1, 1, 1}));
}

TEST_F(DocumentNetworkTest, StaysForReferencesThatAreCopied) {
  Make(2);
  Load(0, 1);
  Object* copy = nullptr;
  // The copied reference still leads to document 1, which lies outside the copied tree, so the
  // copy's root holds it as well. The copy isn't a `Counted` object and has no entry in `gone_`.
  ASSERT_TRUE(documents_[0]->Copy(copy, Object::kCopyDeep).Ok());
  delete documents_[0];
  EXPECT_EQ(gone_, (std::vector<int>{1, 0}));
  delete copy;
  EXPECT_EQ(gone_, (std::vector<int>{1, 1}));
}

TEST_F(DocumentNetworkTest, IncludesDocumentsWithoutTheExpectedTarget) {
  Make(3);
  HoldTarget(documents_[0], documents_[1], true);
  HoldTarget(documents_[0], documents_[2], true);
  // A held document that dies first must be dropped from the network, or deleting 0 would destroy
  // it again.
  delete documents_[1];
  delete documents_[0];
  EXPECT_EQ(gone_, (std::vector<int>{1, 1, 1}));
}

/// Document 0 refers to 1, and 1 to 2. `gone` says which are deleted after each step.
struct JavaCase {
  char const* name;
  std::vector<int> collectable;
  // Names the targets: 1 stands for the reference from 0 to 1, made by `Load` instead of `Refer`.
  std::vector<int> loadedForReference;
  std::vector<int> released;  // one in each step; at first, Java holds all of them
  std::vector<std::vector<int>> gone;
};

TEST_F(DocumentNetworkTest, StaysForWhatJavaHolds) {
  // With the referrer last, releasing 2 and then 1 deletes nothing, as 0 is still held and reaches
  // both; releasing 0 then deletes all three. A document that isn't collectable protects what it
  // reaches, too.
  JavaCase const cases[] = {
      {"alone", {0}, {}, {0}, {{1, 0, 0}}},
      {"the referrer first", {0, 1, 2}, {}, {0, 1, 2}, {{1, 0, 0}, {1, 1, 0}, {1, 1, 1}}},
      {"the referrer last", {0, 1, 2}, {}, {2, 1, 0}, {{0, 0, 0}, {0, 0, 0}, {1, 1, 1}}},
      {"reached by a document of a C++ program", {1, 2}, {}, {1, 2}, {{0, 0, 0}, {0, 0, 0}}},
      {"loaded for a reference, and seen", {0, 1, 2}, {1, 2}, {1, 0}, {{0, 0, 0}, {1, 1, 1}}},
      {"loaded for a reference, and held longer", {0, 1, 2}, {1, 2}, {0, 2}, {{1, 1, 0}, {1, 1, 1}}},
      {"made while nothing is collected", {}, {}, {0}, {{0, 0, 0}}},
  };
  for (JavaCase const& each : cases) {
    SCOPED_TRACE(each.name);
    Make(3);
    for (int i : each.collectable) MakeCollectable(documents_[i]);
    for (int i : {0, 1}) {
      bool const isLoaded = std::ranges::count(each.loadedForReference, i + 1) > 0;
      isLoaded ? Load(i, i + 1) : Refer(i, i + 1);
    }
    for (int i : each.released) HoldByJava(documents_[i]);
    for (std::size_t step = 0; step < each.released.size(); ++step) {
      ReleaseByJava({documents_[each.released[step]]});
      EXPECT_EQ(gone_, each.gone[step]) << "step " << step;
    }
    for (int i = 0; i < 3; ++i) {
      // Deleting one document can take later ones along, so the count is looked up anew for each
      // index.
      if (!gone_[i]) delete documents_[i];
    }
  }
}

TEST_F(DocumentNetworkTest, GoesAsACircleThatJavaHasLetGoOf) {
  Make(2);
  for (int i : {0, 1}) {
    MakeCollectable(documents_[i]);
    HoldByJava(documents_[i]);
  }
  Refer(0, 1);
  Refer(1, 0);
  // Document 1 is still held and refers to 0, so neither goes until the second release.
  ReleaseByJava({documents_[0]});
  EXPECT_EQ(gone_, (std::vector<int>{0, 0}));
  ReleaseByJava({documents_[1]});
  EXPECT_EQ(gone_, (std::vector<int>{1, 1}));
}

TEST_F(DocumentNetworkTest, GoesWithAnElementWithoutDocument) {
  Make(1);
  Object* first = new Box;
  HoldTarget(first, documents_[0], true);
  delete first;
  EXPECT_EQ(gone_, std::vector<int>{1});
}

}  // namespace
}  // namespace orvane_api
