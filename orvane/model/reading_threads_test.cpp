/*
 * Lets four threads walk one shared tree at the same time, without a lock in the test, and expects
 * the same text from all of them. The tree is complete before the first thread starts and isn't
 * changed afterwards. `Describer` collects what `Describe` reads from each visited object, and the
 * texts are compared after the threads have been joined.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "orvane/core/map.h"
#include "orvane/model/testing/test_classes.h"
#include "orvane/model/traverse_context.h"

namespace orvane_api {
namespace {

using namespace test;

/// All that the functions for reading return about an object, as one text.
String Describe(Object const& object) {
  String text = object.GetElementName() + " " + object.GetId() + " in " + object.GetRoot()->GetClassName();
  Map<String, String> values;
  object.GetAttributeValues(values);
  for (int i = 0; i < values.GetSize(); ++i) text += " " + values.GetKey(i) + "=" + values.GetValue(i);
  for (char const* field : {"mainRef", "linkRef"}) {
    Reference reference;
    object.GetAttributeValue(field, reference);
    if (Object* target = reference.GetHandle().GetObject()) text += " " + target->GetId();
  }
  Array<Object*> children;
  object.GetElements(children);
  for (Object* child : children) text += " <" + object.GetChildElementName(child) + ">";
  if (Object* self = object.ResolveId(object.GetId())) text += " " + self->GetId();
  return text;
}

class Describer : public TraverseContext {
 public:
  orvaneTraverseResult Visit(Object* object) override {
    text += Describe(*object);
    return orvaneTraverseContinue;
  }
  String text;
};

TEST(ReadingThreadsTest, SeeTheSameTree) {
  Shelf shelf;
  for (int i = 0; i < 20; ++i) {
    Object *box, *item = nullptr;
    ASSERT_TRUE(shelf.AddElement("test:Box", "", box).Ok());
    for (int j = 0; j < 100; ++j) ASSERT_TRUE(box->AddElement("test:Item", "", item).Ok());
    ASSERT_TRUE(box->SetAttributeValue("mainRef", Reference(Handle(item))).Ok());
    ASSERT_TRUE(box->SetAttributeValue("linkRef", Reference(Handle(item))).Ok());
    // Deleted children leave gaps in the lists.
    Array<Object*> children;
    box->GetElements(children);
    // The step is 1, 2 or 3, so 90, 45 or 30 of the 100 items go. The last ten stay, among them
    // the one to which both references lead.
    for (int j = 0; j < 90; j += i % 3 + 1) delete children[j];
  }

  std::vector<Describer> readers(4);
  std::vector<std::thread> threads;
  // Each thread writes to its own `Describer`. The vector has its full size already, so the
  // references stay valid.
  for (Describer& reader : readers) threads.emplace_back([&] { shelf.Traverse(&reader); });
  for (std::thread& thread : threads) thread.join();
  // Without this, four empty walks would also count as equal.
  EXPECT_GT(readers[0].text.GetLength(), 10'000);
  for (Describer const& reader : readers) EXPECT_EQ(reader.text, readers[0].text);
}

}  // namespace
}  // namespace orvane_api
