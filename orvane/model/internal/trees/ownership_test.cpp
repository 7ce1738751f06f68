/*
 * Checks how objects enter and leave trees: which field takes a child, what is refused, and how
 * ids are found, given and renumbered when trees are joined. Most tests go through public calls
 * such as `AddElement` and `SetOwner`; `Attach` is called directly where a `Misfit` has to be
 * chosen. A child made with `new` belongs to its owner once attached, so tests free only what was
 * refused or detached. The last tests build very deep or wide trees.
 */
#include "orvane/model/internal/trees/ownership.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/testing/test_classes.h"

namespace orvane_api {
namespace {

using namespace test;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// The caller owns the new object until it is attached. An empty id means that none is set, which
// leaves it to the library to give one.
template <class Made = Item>
Made* Make(char const* id = "") {
  auto* made = new Made;
  if (*id) made->SetId(id);
  return made;
}

std::vector<Object*> GetField(Object const& owner, char const* field) {
  Array<Object*> children;
  EXPECT_TRUE(owner.GetElementsByField(field, children).Ok());
  return {children.begin(), children.end()};
}

// Searches the stored values instead of asking the child for its element name. An empty text
// therefore means the nameless field, and "none" that no field holds the child.
String NameOfFieldWith(Object const* child) {
  ObjectAccessGuard owner(child->GetOwner());
  for (FieldData const& value : owner->GetValues()) {
    if (value.HoldsElements() && value.GetElements().Contains(child)) return value.GetField()->GetName();
  }
  return "none";
}

// --- Fields ---

TEST(OwnershipTest, PutsAChildIntoTheFirstFieldThatTakesIt) {
  // The rows share two owners, so children from earlier rows are still in place when later ones
  // are added. A tool goes to the box's `Item` when no name is given, as its class also fits
  // there, while in the crate the nameless field is preferred to a match before it.
  Crate crate;
  Box box;
  struct Case {
    Object& owner;
    Object* child;
    char const* field;
    char const* expected;
  } const cases[] = {
      {box, Make(), "", "Item"},
      {box, Make<Tool>(), "", "Item"},
      {box, Make(), "Spare", "Spare"},
      {box, Make<Note>(), "", "Note"},
      {crate, Make(), "", "Item"},    // the field that fits comes after the one for any element
      {crate, Make<Tool>(), "", ""},  // the field for any element comes after one that fits
      {crate, Make<Tool>(), "Tool", "Tool"},
      {crate, Make<Tool>(), "Item", "Item"},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.expected);
    ASSERT_TRUE(c.owner.AddElement(c.child, c.field).Ok());
    EXPECT_EQ(c.child->GetOwner(), &c.owner);
    EXPECT_EQ(NameOfFieldWith(c.child), c.expected);
  }
}

// No name is given for the second lid, so the nameless field takes it once the lid's own is full.
// Its element name then comes out as that of its class. Both are detached at the end, which makes
// the test their owner again.
TEST(OwnershipTest, KeepsChildrenWithoutAFieldOfTheirOwnInTheFieldForAny) {
  Crate crate;
  Object* lid = Make<Lid>();
  Object* second = Make<Lid>();
  ASSERT_TRUE(crate.AddElement(lid).Ok());
  ASSERT_TRUE(crate.AddElement(second).Ok()) << "the lid's own field is full";
  EXPECT_EQ(crate.GetChildElementName(second), "Lid");
  EXPECT_TRUE(second->SetOwner(nullptr).Ok());
  delete second;
  EXPECT_TRUE(lid->SetOwner(nullptr).Ok());
  delete lid;
}

// Unlike the crate, the box has no field that could take a second lid. The refused lid must remain
// the root of its own tree, with its id known there and not in the box.
TEST(OwnershipTest, RefusesAChildThatNoFieldTakes) {
  Box box;
  std::unique_ptr<Object> other(Make<Lid>("l2"));
  ASSERT_TRUE(box.AddElement(Make<Lid>("l1")).Ok());
  Result full = box.AddElement(other.get());
  EXPECT_EQ(full.GetCode(), 2);
  EXPECT_EQ(full.GetMessage(), "Cannot add child of type: Lid to parent of type: Box.");
  EXPECT_EQ(other->GetOwner(), nullptr);
  EXPECT_EQ(other->ResolveId("l2"), other.get()) << "it keeps its own tree";
  EXPECT_EQ(box.ResolveId("l2"), nullptr);

  // `boxPlaces[8]` is the field for the lid. A misfit reported as a warning leaves the result
  // `Ok`, though it counts as one entry, and the child is still not attached.
  Result warned = Attach(other.get(), &box, boxPlaces[8].load(), Misfit::kWarning);
  EXPECT_TRUE(warned.Ok());
  EXPECT_EQ(warned.NumberOfErrors(), 1);
  EXPECT_EQ(other->GetOwner(), nullptr);
}

// The old lid is deleted, so the test may ask only for its id, which must be gone from the box's
// table along with it.
TEST(OwnershipTest, DestroysTheChildThatIsReplaced) {
  Box box;
  ASSERT_TRUE(box.AddElement(Make<Lid>("old")).Ok());
  Object* lid = Make<Lid>("new");
  ASSERT_TRUE(Attach(lid, &box, boxPlaces[8].load(), Misfit::kReplace).Ok());
  EXPECT_THAT(GetField(box, "Lid"), ElementsAre(lid));
  EXPECT_EQ(box.ResolveId("old"), nullptr);
  EXPECT_EQ(box.ResolveId("new"), lid);
}

TEST(OwnershipTest, MovesOnlyWhatIsFree) {
  Box outer;
  Object* inner = Make<Box>();
  Object* item = Make();
  ASSERT_TRUE(outer.AddElement(inner).Ok());
  ASSERT_TRUE(inner->AddElement(item).Ok());

  EXPECT_EQ(item->SetOwner(&outer).GetMessage(), "Object already has owner");
  EXPECT_EQ(outer.SetOwner(&outer).GetMessage(), "Cannot set the owner to be this Object.");
  // `outer` has no owner, so it isn't the check for one that stops this call, but the comparison
  // with the root of `inner`.
  EXPECT_EQ(outer.SetOwner(inner).GetMessage(), "Cannot set the owner to be this Object.") << "a cycle";
  EXPECT_EQ(inner->GetOwner(), &outer);

  // The item is in the field `Item`, so naming `Spare` must fail and leave it there. The same call
  // without a name then succeeds.
  EXPECT_EQ(item->SetOwner(nullptr, "Spare").GetMessage(),
            "Cannot find child of type Item in parent of type Box");
  EXPECT_TRUE(item->SetOwner(nullptr).Ok());
  EXPECT_TRUE(item->SetOwner(nullptr).Ok()) << "nothing to leave";
  EXPECT_THAT(GetField(*inner, "Item"), IsEmpty());
  // The inner box no longer holds the item, so it may join another owner, which also frees it at
  // the end.
  EXPECT_TRUE(item->SetOwner(&outer).Ok());
}

// --- Ids ---

TEST(OwnershipTest, TheFirstOfTwoObjectsWithOneIdAnswersUntilItGoes) {
  // What counts is the order in which the ids were set, not the order of the children: second,
  // first, third. Once the second has another id, the first answers, and when that is deleted, the
  // third.
  Shelf shelf;
  Object *first, *second, *third;
  for (Object** box : {&first, &second, &third}) ASSERT_TRUE(shelf.AddElement("test:Box", "", *box).Ok());
  for (Object* box : {second, first, third}) box->SetId("twin");
  EXPECT_EQ(shelf.ResolveId("twin"), second);
  second->SetId("other");
  EXPECT_EQ(shelf.ResolveId("twin"), first);
  shelf.DeleteElement(first);
  EXPECT_EQ(shelf.ResolveId("twin"), third);
  EXPECT_EQ(shelf.ResolveId("other"), second);
}

// Follows two ids through three trees: that of `from`, that of the detached box, and that of `to`.
TEST(OwnershipTest, IdsMoveWithTheirTree) {
  Shelf from, to;
  to.SetId("to");
  auto* box = Make<Box>("box");
  auto* item = Make("item");
  ASSERT_TRUE(box->AddElement(item).Ok());
  ASSERT_TRUE(from.AddElement(box).Ok());
  EXPECT_EQ(from.ResolveId("item"), item);

  // The detached box is a root again. Its ids must be gone from the old tree, but still be found
  // from the top and from below in its own.
  ASSERT_TRUE(box->SetOwner(nullptr).Ok());
  EXPECT_EQ(from.ResolveId("item"), nullptr);
  EXPECT_EQ(from.ResolveId("box"), nullptr);
  EXPECT_EQ(box->ResolveId("item"), item);
  EXPECT_EQ(item->ResolveId("box"), box);

  // Each lookup starts at the item, the lowest object, and must reach even the id of the new root.
  ASSERT_TRUE(box->SetOwner(&to).Ok());
  for (Object* member : {static_cast<Object*>(&to), static_cast<Object*>(box), static_cast<Object*>(item)}) {
    EXPECT_EQ(item->ResolveId(member->GetId()), member);
  }
}

// Numbers continue from the highest one in the tree: after id41 comes id42, although id2 is free.
TEST(OwnershipTest, GivesIdsInOrder) {
  Shelf shelf;
  Object* made = nullptr;
  ASSERT_TRUE(shelf.AddElement("test:Box", "", made).Ok());
  EXPECT_EQ(made->GetId(), "id1");
  made->SetId("id41");
  ASSERT_TRUE(shelf.AddElement("", "Box", made).Ok());
  EXPECT_EQ(made->GetId(), "id42");

  Object* note = nullptr;
  ASSERT_TRUE(made->AddElement("test:Note", "", note).Ok());
  EXPECT_EQ(note->GetId(), "") << "its class needs none";
  // The same class gets an id when it is asked for by its class value instead of by name.
  ASSERT_TRUE(made->AddElement(classNote, "", note).Ok());
  EXPECT_EQ(note->GetId(), "id43");

  ASSERT_TRUE(shelf.ResolveId("id42")->AddElement("test:Shelf", "", made).Ok());
  EXPECT_EQ(made->GetId(), "id44") << "a document within another";

  // `Make` sets no id here, so the id expected below is given while the box is attached.
  Object* free = Make<Box>();
  ASSERT_TRUE(shelf.AddElement(free).Ok());
  EXPECT_EQ(free->GetId(), "id45");
}

/// New objects must not get ids that references name: the targets may come back, or be deleted.
TEST(OwnershipTest, GivesNoIdThatAReferenceNames) {
  // The highest number that a reference names is 6, in the text with the `#`, so the next id is
  // id7 even though no reference names id4. This must hold for a deep copy as well as for the
  // original box after it has left the shelf.
  Shelf shelf;
  auto* const box = Make<Box>("id1");
  ASSERT_TRUE(shelf.AddElement(box).Ok());
  Object* crate = nullptr;
  Object* item = nullptr;
  ASSERT_TRUE(box->AddElement("test:Crate", "", crate).Ok());
  ASSERT_TRUE(box->SetAttributeValue("itemRefs", "id3 id5").Ok());
  ASSERT_TRUE(crate->SetAttributeValue("linkRef", "#id6").Ok());

  Object* copy = nullptr;
  ASSERT_TRUE(box->Copy(copy, Object::kCopyDeep).Ok());
  // The shelf gives up the box on the next line, so from then on `taken` alone frees it.
  std::unique_ptr<Object> const copied(copy), taken(box);
  ASSERT_TRUE(box->SetOwner(nullptr).Ok());
  for (Object* top : {copied.get(), taken.get()}) {
    ASSERT_TRUE(top->AddElement("test:Item", "", item).Ok());
    EXPECT_EQ(item->GetId(), "id7");
  }
}

// Behind id999999999, the numbers don't go on upwards: the lowest free ones are used, and as id1
// is taken, these are id2 and id3. The id with eleven digits, too large for 32 bits, must not
// disturb this.
TEST(OwnershipTest, FindsFreeIdsBehindTheHighestNumber) {
  Shelf shelf;
  Object* last = Make<Box>("id999999999");
  ASSERT_TRUE(shelf.AddElement(last).Ok());
  ASSERT_TRUE(shelf.AddElement(Make<Box>("id1")).Ok());
  ASSERT_TRUE(shelf.AddElement(Make<Box>("id12345678901")).Ok());
  for (char const* expected : {"id2", "id3"}) {
    Object* made = nullptr;
    ASSERT_TRUE(shelf.AddElement("test:Box", "", made).Ok());
    EXPECT_EQ(made->GetId(), expected);
    EXPECT_EQ(shelf.ResolveId(expected), made);
  }
}

// The crate's tree numbers its objects on its own, so its item has the same id as the one in the
// shelf. On joining, the newcomer changes and the object already there keeps its id.
TEST(OwnershipTest, RenumbersGeneratedIdsThatAreTaken) {
  Shelf shelf;
  Object* taken = nullptr;
  ASSERT_TRUE(shelf.AddElement("test:Box", "", taken).Ok());

  Box* crate = Make<Box>("crate");
  Object* item = nullptr;
  ASSERT_TRUE(crate->AddElement("test:Item", "", item).Ok());
  ASSERT_EQ(item->GetId(), taken->GetId());
  // The id occurs as a single id, in a list, and behind a `#`. Each form must follow the item to
  // id2, while the id `crate` in the list, which the caller set, stays.
  ASSERT_TRUE(crate->SetAttributeValue("mainRef", "id1").Ok());
  ASSERT_TRUE(crate->SetAttributeValue("itemRefs", "id1 crate").Ok());
  ASSERT_TRUE(crate->SetAttributeValue("linkRef", "#id1").Ok());

  ASSERT_TRUE(shelf.AddElement(crate).Ok());
  EXPECT_EQ(item->GetId(), "id2");
  EXPECT_EQ(taken->GetId(), "id1");
  struct {
    char const* field;
    char const* text;
  } const references[] = {{"mainRef", "id2"}, {"itemRefs", "id2 crate"}, {"linkRef", "#id2"}};
  for (auto [field, text] : references) {
    String value;
    EXPECT_TRUE(crate->GetAttributeValue(field, value).Ok());
    EXPECT_EQ(value, text);
  }
}

// The reference first leads to an object that is deleted, and then an item from a third tree comes
// into the crate with an id that the shelf also has. When the crate joins the shelf, the item is
// renumbered. The reference must follow it, and must not lead to `taken`, which keeps that id.
TEST(OwnershipTest, RenumbersReferencesWhoseTargetWasReplaced) {
  Box shelf, other;
  Box* crate = new Box;
  Object *taken, *former, *item;
  ASSERT_TRUE(shelf.AddElement("test:Item", "", taken).Ok());
  ASSERT_TRUE(crate->AddElement("test:Item", "", former).Ok());
  ASSERT_TRUE(crate->SetAttributeValue("mainRef", Reference("", Handle(former))).Ok());
  delete former;
  ASSERT_TRUE(other.AddElement("test:Item", "", item).Ok());
  ASSERT_TRUE(item->SetOwner(nullptr).Ok());
  ASSERT_TRUE(crate->AddElement(item).Ok());
  ASSERT_EQ(item->GetId(), taken->GetId());

  ASSERT_TRUE(shelf.AddElement(crate).Ok());
  Reference reference;
  EXPECT_TRUE(crate->GetAttributeValue("mainRef", reference).Ok());
  EXPECT_EQ(reference.GetHandle().GetObject(), item);
}

TEST(OwnershipTest, ReportsIdsOfTheCallerThatAreTaken) {
  Shelf shelf;
  ASSERT_TRUE(shelf.AddElement(Make<Box>("same")).Ok());
  std::unique_ptr<Box> box(Make<Box>("same"));
  // The shelf refuses the box, so the `unique_ptr` goes on owning it.
  Result result = shelf.AddElement(box.get());
  EXPECT_EQ(result.GetMessage(), "Element with id same conflicts with id in parent");
  EXPECT_EQ(box->GetOwner(), nullptr);

  // Asked for directly with 1, the resolution replaces even an id that the caller set. After that,
  // the box can be attached, and a further call is refused because it is no longer a root.
  EXPECT_TRUE(box->ResolveIdConflict(&shelf, 1).Ok());
  EXPECT_EQ(box->GetId(), "id1");
  ASSERT_TRUE(shelf.AddElement(box.get()).Ok());
  EXPECT_EQ(box->ResolveIdConflict(&shelf, 1).GetMessage(), "Object is not a root");
  // The shelf has owned the box since it was attached, so the pointer gives it up.
  box.release();
}

// --- Size ---

TEST(OwnershipTest, BuildsAndTakesApartAnyDepth) {
  // The first loop puts the tree so far below a new root each time; the second hangs another chain
  // beside it, from the same root. Each has 200,000 notes including the root, 399,999 in all.
  // Finding the root and deleting the tree must work at this depth without exhausting the stack.
  constexpr int kLevels = 200'000;
  Object* root = Make<Note>();
  for (int i = 1; i < kLevels; ++i) {  // from the bottom
    Object* owner = Make<Note>();
    ASSERT_TRUE(owner->AddElement(root).Ok());
    root = owner;
  }
  Object* lowest = root;
  for (int i = 1; i < kLevels; ++i) {  // from the top
    Object* child = nullptr;
    ASSERT_TRUE(lowest->AddElement("test:Note", "", child).Ok());
    lowest = child;
  }
  lowest->SetId("lowest");
  EXPECT_EQ(root->ResolveId("lowest"), lowest);
  EXPECT_EQ(lowest->GetRoot(), root);
  delete root;
}

// Children are deleted once from the front and once from the back, so a search from either end
// would be slow in one of the runs: some 5 billion steps for 100,000 children. No time is checked;
// it would show in how long the test takes.
TEST(OwnershipTest, TheCostOfAChildDoesNotGrowWithTheirNumber) {
  constexpr int kCount = 100'000;
  Box box;
  for (bool fromTheFront : {true, false}) {
    std::vector<Object*> items(kCount);
    for (Object*& item : items) ASSERT_TRUE(box.AddElement("test:Item", "", item).Ok());
    if (!fromTheFront) std::reverse(items.begin(), items.end());
    for (Object* item : items) ASSERT_TRUE(box.DeleteElement(item).Ok());
    EXPECT_THAT(GetField(box, "Item"), IsEmpty());
  }
}

// The whole tree gets a new root 49,999 times. If each step moved every id into the table of the
// new root, that would make about 1.25 billion insertions. The id set first must still be found
// from the last root.
TEST(OwnershipTest, TreesWithIdsGrowFromTheBottom) {
  Object* root = Make<Box>("id1");
  for (int i = 2; i <= 50'000; ++i) {
    Object* owner = new Box;
    owner->SetId("id" + String::Format("%d", i));
    ASSERT_TRUE(owner->AddElement(root).Ok());
    root = owner;
  }
  EXPECT_NE(root->ResolveId("id1"), nullptr);
  delete root;
}

}  // namespace
}  // namespace orvane_api
