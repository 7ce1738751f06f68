/*
 * Checks that objects keep their values while their stores leave memory and return, through the
 * nameless file or through `MemorySerialisation`. Several tests build the same 200 boxes as
 * `expected_`, which is described before the test calls `Start`, and compare the texts. With
 * `threshold` and `lastUsed` at 0 nothing is held back for recent use, so plain getters and
 * setters already cause the traffic. Other tests break the storage on purpose: a size limit, a cut
 * file, a fork, or a program that refuses. `TearDown` terminates, so that the next test can start
 * with its own settings.
 */
#include "orvane/model/internal/idle/idle_stores.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/core/map.h"
#include "orvane/core/testing/file_size_limit.h"
#include "orvane/core/testing/print_text.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/testing/memory_serialisation.h"
#include "orvane/model/testing/test_classes.h"

/// These leaks are intended: an object stays in memory if it can't be taken out of its owner's list, and
/// objects below one that can't be read are lost.
extern "C" char const* __lsan_default_suppressions() {
  // Each pattern is matched as a part of the function names in an allocation's stack. The second
  // one fits the test `GoWithTheirObjectsThoughTheirOwnersCannotBeTold`, so the two must be
  // renamed together.
  return "leak:ReadBackFromProgram\nleak:ThoughTheirOwnersCannotBeTold";
}

namespace orvane_api {
namespace {

using namespace test;

/// A box with a value of each kind, and texts of all lengths.
std::unique_ptr<Box> MakeBox(int number) {
  auto box = std::make_unique<Box>();
  String const text = String::Format("a box with the number %d", number);
  Object* item = nullptr;
  Object* other = nullptr;
  EXPECT_TRUE(box->AddElement("test:Item", "Item", item).Ok());
  // Box 99 gets 1 + 99 = 100 items, box 100 only the first one. The 200 boxes of most tests thus
  // own 200 + 2 * 4950 = 10100 items.
  for (int i = 0; i < number % 100; ++i) EXPECT_TRUE(box->AddElement("test:Item", "Item", other).Ok());
  EXPECT_TRUE(box->SetAttributeValue("name", text).Ok());
  EXPECT_TRUE(box->SetAttributeValue("oldName", "x").Ok());
  EXPECT_TRUE(box->SetAttributeValue("size", number).Ok());
  EXPECT_TRUE(box->SetAttributeValue("weight", number / 7.0).Ok());
  EXPECT_TRUE(box->SetAttributeValue("mainRef", Reference(Handle(item))).Ok());
  EXPECT_TRUE(box->SetAttributeValue("itemRefs", "one_of_many_items id7").Ok());
  EXPECT_TRUE(box->SetAttributeValue("linkRef", Reference(Handle(item))).Ok());
  EXPECT_TRUE(box->AddAttributeValue("linkRefs", Reference("somewhere else.xml#" + text)).Ok());
  EXPECT_TRUE(box->AddAttributeValue("linkRefs", Reference(Handle(item))).Ok());
  box->SetUserPointer(item);
  box->SetId("box_" + text);
  return box;
}

// Turns what `MakeBox` set into one text, which holds no addresses of its own making, so that
// boxes made at different times can be compared. The links that depend on addresses are checked
// here instead: the second of `linkRefs` and the user pointer must both lead to the first child.
String Describe(Object const& box) {
  Map<String, String> values;
  EXPECT_TRUE(box.GetAttributeValues(values).Ok());
  Array<Object*> children;
  box.GetElements(children);
  String text = box.GetId() + String::Format(" %d", children.GetSize());
  for (int i = 0; i < values.GetSize(); ++i) text += " " + values.GetKey(i) + "=" + values.GetValue(i);
  Array<Reference> references;
  EXPECT_TRUE(box.GetAttributeValue("linkRefs", references).Ok());
  EXPECT_EQ(references[1].GetHandle().GetObject(), children[0]);
  EXPECT_EQ(box.GetUserPointer(), children[0]);
  return text;
}

std::vector<std::unique_ptr<Box>> MakeBoxes(int count) {
  std::vector<std::unique_ptr<Box>> boxes;
  for (int i = 0; i < count; ++i) boxes.push_back(MakeBox(i));
  return boxes;
}

std::vector<String> DescribeAll(std::vector<std::unique_ptr<Box>> const& boxes) {
  std::vector<String> texts;
  for (auto const& box : boxes) texts.push_back(Describe(*box));
  return texts;
}

// `size` is the length of the file and `onDisk` the bytes its blocks take up. Holes count for the
// first only, which is how a test can see that room was given back.
struct OpenFile {
  int number;
  off_t size;
  off_t onDisk;
};

/// Finds the file that stores go to: the only open one without a name.
OpenFile FindFile() {
  struct stat status;
  // Descriptors 0 to 2 are the standard streams. If nothing is found, the number is -1 and the
  // sizes are 0, so the checks that follow fail instead of touching another file.
  for (int file = 3; file < 1024; ++file) {
    if (fstat(file, &status) == 0 && S_ISREG(status.st_mode) && status.st_nlink == 0) {
      return {file, status.st_size, 512 * status.st_blocks};
    }
  }
  return {-1, 0, 0};
}

class IdleStoresTest : public ::testing::Test {
 protected:
  void SetUp() override {
    if (IdleStores::IsOn()) GTEST_SKIP() << "the whole program runs that way";
  }
  void TearDown() override {
    // `TearDown` also runs after a skip. Without the condition it would turn off the idle stores
    // of the whole program.
    if (!IsSkipped()) IdleStores::Terminate();
  }
  // Must give the same text as `MakeKey` in program_store.cpp: the address as 16 upper-case hex
  // digits, with leading zeros.
  static std::string GetKey(Object const& object) {
    return static_cast<char const*>(String::Format("%016llX", reinterpret_cast<unsigned long long>(&object)));
  }

  // Initialised with the fixture, so before the test body calls `Start`: these boxes show what the
  // values look like when no test settings are in force.
  std::vector<String> const expected_ = DescribeAll(MakeBoxes(200));
  MemorySerialisation callback_;
};

TEST_F(IdleStoresTest, ComeBackFromTheFileAsTheyLeft) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}});
  auto boxes = MakeBoxes(200);
  EXPECT_EQ(DescribeAll(boxes), expected_);
  // First changes all boxes, then reads them in a second loop, so that a changed store has the
  // chance to leave before it is asked for. A store written back with its old content would show
  // here.
  for (auto const& box : boxes) box->SetAttributeValue("size", 5);
  for (auto const& box : boxes) {
    int size = 0;
    EXPECT_TRUE(box->GetAttributeValue("size", size).Ok());
    EXPECT_EQ(size, 5);
  }
  IdleStores::Stop();
  // Destroys boxes 100 to 199 after `Stop`. Box 99 must still be readable, as stores that have
  // left come back even then.
  boxes.resize(100);
  EXPECT_EQ(boxes[99]->GetId(), "box_a box with the number 99") << "though nothing leaves any more";
  boxes.clear();
  // The file keeps its length when room is freed, because holes are punched into it. Only the
  // blocks on disk become fewer.
  EXPECT_LT(FindFile().onDisk, FindFile().size / 2) << "the disk has its room again";
}

TEST_F(IdleStoresTest, StayWhileTheDiskIsFull) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}});
  auto boxes = MakeBoxes(200);
  off_t const full = FindFile().size;
  ASSERT_GT(full, 0);
  {
    FileSizeLimit const limit(full / 2);  // records behind the limit can be read, but not written again
    // These become boxes 200 to 399, with the same content as 0 to 199. As there is no room for
    // them at the end of the file, they have to stay in memory.
    for (auto& box : MakeBoxes(200)) boxes.push_back(std::move(box));
    for (auto const& box : boxes) EXPECT_TRUE(box->SetAttributeValue("size", 5).Ok());
    // Restores the size that `MakeBox` gave: box 250 was made with the number 50 and gets 250 %
    // 200 = 50. That is why `expected_[i % 200]` fits below.
    for (int i = 0; i < 400; ++i) EXPECT_TRUE(boxes[i]->SetAttributeValue("size", i % 200).Ok());
    EXPECT_EQ(FindFile().size, full);
  }
  // Runs after the limit is lifted, so while the boxes are described their stores can leave again
  // and the file grows beyond `full`. The second description then reads what was written in the
  // meantime.
  auto const texts = DescribeAll(boxes);
  for (int i = 0; i < 400; ++i) EXPECT_EQ(texts[i], expected_[i % 200]);
  EXPECT_GT(FindFile().size, full) << "there is room again";
  EXPECT_EQ(DescribeAll(boxes), texts);
}

TEST_F(IdleStoresTest, AreMadeThoughTheirNeighboursAreLost) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}});
  Item lost;
  // Cuts off all records. Reading now meets the end of the file, which `SpillFile::Read` reports
  // as an exception. `item` is made next to the lost store and must work all the same, while
  // `lost` keeps failing.
  ASSERT_EQ(ftruncate(FindFile().number, 0), 0);
  EXPECT_THROW(lost.GetId(), Exception);
  Item item;
  item.SetId("item");
  EXPECT_EQ(item.GetId(), "item");
  EXPECT_THROW(lost.GetId(), Exception);
}

TEST_F(IdleStoresTest, AreLeftAloneByAForkedProcess) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}});
  auto const boxes = MakeBoxes(200);
  pid_t const child = fork();
  if (child == 0) {
    // The child shares the file with its parent but must not write to it. Its changes stay in its
    // own memory, and the parent finds its boxes unchanged afterwards.
    for (auto const& box : boxes) box->SetAttributeValue("name", "changed in the other process");
    bool const isChanged = std::ranges::all_of(boxes, [](auto const& box) {
      String name;
      return box->GetAttributeValue("name", name).Ok() && name == "changed in the other process";
    });
    // `_exit` runs no destructors and no exit handlers, so the child doesn't go on with the
    // fixture or the rest of the test program. A failure reaches the parent through the exit
    // status.
    _exit(isChanged ? 0 : 1);
  }
  int status = -1;
  ASSERT_EQ(waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(DescribeAll(boxes), expected_);
}

TEST_F(IdleStoresTest, AreFoundAndCopiedByLongIds) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}, .callback = &callback_});
  Box box;
  Object* item = nullptr;
  ASSERT_TRUE(box.AddElement("test:Item", "Item", item).Ok());
  item->SetId("an id that needs a block of its own");
  ASSERT_TRUE(box.SetAttributeValue("mainRef", Reference(Handle(item))).Ok());
  ASSERT_TRUE(box.SetAttributeValue("linkRef", Reference(Handle(item))).Ok());
  EXPECT_EQ(box.ResolveId(item->GetId()), item);

  Object* made = nullptr;
  ASSERT_TRUE(box.Copy(made, Object::kCopyDeep).Ok());
  std::unique_ptr<Object> const copy(made);
  // The copy must find its own item under the same long id. Both references have to point at that
  // item and not at the one in `box`.
  Object* const copiedItem = copy->ResolveId(item->GetId());
  ASSERT_TRUE(copiedItem);
  for (char const* field : {"mainRef", "linkRef"}) {
    Reference reference;
    ASSERT_TRUE(copy->GetAttributeValue(field, reference).Ok());
    EXPECT_EQ(reference.GetHandle().GetObject(), copiedItem) << field;
  }
}

TEST_F(IdleStoresTest, ServeThreadsThatUseTreesOfTheirOwn) {
  IdleStores::Start({.threshold = 500, .lastUsed = 0, .folder = {}});
  std::vector<std::vector<String>> found(8);
  std::vector<std::thread> threads;
  // Each thread writes to its own element of `found`, which isn't resized while they run. The
  // trees are made, described and destroyed in one thread, as `IdleStores` demands.
  for (auto& texts : found) threads.emplace_back([&] { texts = DescribeAll(MakeBoxes(200)); });
  for (std::thread& thread : threads) thread.join();
  for (auto const& texts : found) EXPECT_EQ(texts, expected_);
}

TEST_F(IdleStoresTest, GoToAProgramUnderTheirObjectsAddresses) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}, .callback = &callback_});
  Item item;
  item.SetId("item");
  EXPECT_TRUE(callback_.records.count(GetKey(item)));
  EXPECT_EQ(item.GetId(), "item");
  Shelf document;
  document.SetAttributeValue("title", "top");
  // Unlike the item, the `Shelf` leaves no record under its address.
  EXPECT_FALSE(callback_.records.count(GetKey(document)));

  auto const boxes = MakeBoxes(200);
  EXPECT_EQ(DescribeAll(boxes), expected_);
  // The boxes and their items are 200 + 10100 = 10300 objects, so nearly all of their stores have
  // to be with the program.
  EXPECT_GT(callback_.records.size(), 9000u);
  IdleStores::Terminate();
  EXPECT_TRUE(callback_.records.empty()) << "all came back";
  EXPECT_EQ(DescribeAll(boxes), expected_);
}

TEST_F(IdleStoresTest, GoToAProgramFromSeveralThreads) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}, .callback = &callback_});
  std::atomic<int> lost = 0;
  auto const makeItems = [&] {
    for (int i = 0; i < 2000; ++i) {
      try {
        // The item is destroyed in each round, so addresses, and with them keys, are likely to be
        // used again. Exceptions are counted here because one that left the thread's function
        // would end the program.
        Item item;
        item.SetId(String::Format("item%d", i));
        if (item.GetId() != String::Format("item%d", i)) ++lost;
      } catch (Exception const&) {
        ++lost;
      }
    }
  };
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) threads.emplace_back(makeItems);
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(lost, 0);
}

TEST_F(IdleStoresTest, LoseNothingWhenAProgramRefuses) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}, .callback = &callback_});
  callback_.refusesWrites = true;
  auto boxes = MakeBoxes(200);
  EXPECT_EQ(DescribeAll(boxes), expected_);
  EXPECT_TRUE(callback_.records.empty());

  callback_.refusesWrites = false;
  EXPECT_EQ(DescribeAll(boxes), expected_);
  Array<Object*> items;
  boxes[99]->GetElements(items);
  for (Object* item : items) EXPECT_FALSE(item->GetId().IsEmpty());
  callback_.refusesReads = true;
  int lost = 0;
  for (Object* item : items) {
    try {
      item->GetId();
    } catch (Exception const& exception) {
      EXPECT_EQ(exception.GetCode(), 527);
      EXPECT_EQ(exception.GetMessage(), "lost");
      ++lost;
    }
  }
  // Box 99 has 100 items. Some of their stores may still be in memory and answer, so only more
  // than half are expected to fail.
  EXPECT_GT(lost, 50);
  callback_.refusesReads = false;
  EXPECT_EQ(DescribeAll(boxes), expected_) << "it was only out of reach";
  callback_.refusesReads = true;
  boxes.clear();  // throws nothing
  // Reads must work again before `TearDown` calls `Terminate`, which reads back what the program
  // keeps.
  callback_.refusesReads = false;
}

TEST_F(IdleStoresTest, GoWithTheirObjectsThoughTheirOwnersCannotBeTold) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}, .callback = &callback_});
  auto const box = MakeBox(99);
  Array<Object*> items, left;
  box->GetElements(items);
  callback_.refusesReads = true;
  // The box's store can't be read, so its list keeps the three addresses. Later calls must pass
  // over them: 100 - 3 = 97 items are left.
  for (int i : {10, 50, 90}) delete items[i];
  callback_.refusesReads = false;
  box->GetElements(left);
  EXPECT_EQ(left.GetSize(), items.GetSize() - 3);
  for (Object* item : left) EXPECT_EQ(box->ResolveId(item->GetId()), item);
  ASSERT_TRUE(box->AddElement("test:Item", "Item", items[0]).Ok());
  EXPECT_EQ(box->ResolveId(items[0]->GetId()), items[0]);

  Object* lid = nullptr;
  // The second round shows that a lid which was given up doesn't block its place for the next one.
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(box->AddElement("test:Lid", "Lid", lid).Ok()) << "its place is free again";
    callback_.refusesReads = true;
    delete lid;
    callback_.refusesReads = false;
    left.RemoveAll();
    ASSERT_TRUE(box->GetElementsByField("Lid", left).Ok());
    EXPECT_EQ(left.GetSize(), 0);
  }
  Crate other;
  ASSERT_TRUE(other.AddElement("test:Item", "Item", items[0]).Ok());
  EXPECT_TRUE(box->ResolveIdConflict(&other, 1).Ok()) << "which compares the ids that are left";
}

TEST_F(IdleStoresTest, AreNotTakenForLostOnes) {
  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}, .callback = &callback_});
  std::optional<Item> item(std::in_place);
  callback_.refusesReads = true;
  // Destroyed while its store can't be read, so a record may remain under this address. The next
  // item has the same key and must get its own store, not the old record.
  item.reset();
  callback_.refusesReads = false;
  item.emplace().SetId("next");  // at the same address
  IdleStores::Terminate();
  EXPECT_EQ(item->GetId(), "next");

  IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}, .callback = &callback_});
  // The loop uses `item` until the store of `lost` has gone to the program, then erases that
  // record. `Terminate` can't bring it back, and the object must say so with an exception.
  Item lost;
  while (callback_.records.erase(GetKey(lost)) == 0) item->GetId();
  IdleStores::Terminate();
  EXPECT_THROW(lost.GetId(), Exception);
}

}  // namespace
}  // namespace orvane_api
