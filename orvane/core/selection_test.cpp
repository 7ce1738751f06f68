/*
 * Checks that a selection hands out its strings and objects in order, and that an empty one leaves
 * the caller's argument alone.
 */
#include "orvane/core/selection.h"

#include <gtest/gtest.h>

namespace orvane_api {
namespace {

TEST(Selection, GivesStringsAndObjects) {
  int data = 0;
  // The address serves only for comparison; nothing here reads an object through it.
  Object* const object = reinterpret_cast<Object*>(&data);
  Handle const handles[] = {Handle(&data, "VLB"), Handle(object)};
  String const names[] = {"a", "b"};
  Selection selection;
  selection = Selection(SelectionData(Array<String>(2, names), Array<Handle>(2, handles)));

  String text;
  EXPECT_TRUE(selection.Get(text));
  EXPECT_EQ(text, "a");
  // Starts as non-null, so the null below must come from `Get`, which counts a null object as
  // found.
  Object* first = object;
  EXPECT_TRUE(selection.Get(first));
  EXPECT_EQ(first, nullptr) << "foreign data is no object";

  // One object is there before the call, and the two selected ones go behind it: 1 + 2 = 3.
  Array<Object*> objects(1, &object);
  EXPECT_TRUE(selection.Get(objects));
  ASSERT_EQ(objects.GetSize(), 3) << "what was there stays";
  EXPECT_EQ(objects[2], object);
  Array<String> strings;
  EXPECT_TRUE(selection.Get(strings));
  EXPECT_EQ(strings.GetSize(), 2);
}

TEST(Selection, AnswersNothingWhenNothingWasFound) {
  Selection const selection;
  String text("kept");
  Array<Object*> objects;
  EXPECT_FALSE(selection.Get(text));
  EXPECT_EQ(text, "kept");
  EXPECT_FALSE(selection.Get(objects));
}

}  // namespace
}  // namespace orvane_api
