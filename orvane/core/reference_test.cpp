/*
 * Checks that a reference keeps text and handles together, shows them through one lasting array,
 * and has a total order. Two handles on neighbouring integers serve all tests.
 */
#include "orvane/core/reference.h"

#include <gtest/gtest.h>

namespace orvane_api {
namespace {

int data[2];
Handle const first(data, "VLB"), second(data + 1, "VLB");
Handle const both[] = {first, second};

TEST(Reference, HoldsTextAndHandles) {
  Reference reference("#id1", first);
  EXPECT_EQ(reference.GetHandle(), first);
  ASSERT_EQ(reference.GetHandles().GetSize(), 1);
  EXPECT_EQ(reference.GetHandles()[0], first);

  reference.SetString("#id2");
  EXPECT_EQ(reference.GetHandle(), first);

  Reference const copy = reference;
  // A null object leaves no handle, and the copy made before must not notice.
  reference.Set(u"#id3", nullptr);
  EXPECT_EQ(reference.GetString(), "#id3");
  EXPECT_EQ(reference.GetHandles().GetSize(), 0);
  EXPECT_EQ(reference.GetHandle(), Handle());
  EXPECT_EQ(copy, Reference("#id2", first));

  reference.Set("list", Array<Handle>(2, both));
  // Both arguments belong to the object being changed, so they must be copied before it is
  // overwritten.
  reference.Set(reference.GetString(), reference.GetHandles());
  EXPECT_EQ(reference, Reference("list", Array<Handle>(2, both)));
}

TEST(Reference, ShowsItsHandlesInOneArray) {
  Reference reference("#id1");
  // Taken while there are no handles, which forces the list into being; each later change must
  // show in this same array.
  Array<Handle> const& handles = reference.GetHandles();
  EXPECT_EQ(handles.GetSize(), 0);
  reference.Set("#id2", Array<Handle>(2, both));
  EXPECT_EQ(handles.GetSize(), 2);
  reference = Reference("#id3", second);
  ASSERT_EQ(handles.GetSize(), 1);
  EXPECT_EQ(handles[0], second);
  reference.Set("#id4");
  EXPECT_EQ(handles.GetSize(), 0);
}

TEST(Reference, OrdersByTextThenCountThenHandles) {
  Reference const ascending[] = {{},
                                 {String("a"), second},
                                 {String("a"), Array<Handle>(2, both)},
                                 {String("b")},
                                 {String("b"), first},
                                 {String("b"), second}};
  // The array is sorted, so the addresses of two elements tell the expected order of their values.
  for (Reference const& a : ascending) {
    for (Reference const& b : ascending) {
      EXPECT_EQ(a < b, &a < &b);
      EXPECT_EQ(a == b, &a == &b);
    }
  }
}

TEST(Reference, LivesInArrays) {
  Array<Reference> references;
  // The handles alternate from `first`. After the removal and the insertion they are second, none,
  // first, second, first.
  for (int i = 0; i < 5; ++i) references.Add(Reference("#id", both[i % 2]));
  references.RemoveAt(0);
  references.InsertAt(1, Reference());
  EXPECT_EQ(references[0].GetHandle(), second);
  EXPECT_EQ(references[1], Reference());
  EXPECT_EQ(references[4].GetHandle(), first);
}

}  // namespace
}  // namespace orvane_api
