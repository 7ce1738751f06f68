/*
 * Checks how the format decides what a handle is, how handles compare, when they ask for
 * destruction, and that a record restores them. The pointers lead into a small array instead of
 * real objects, because these operations need the address alone.
 */
#include "orvane/core/handle.h"

#include <gtest/gtest.h>

#include "orvane/core/exception.h"
#include "orvane/core/internal/object_services.h"
#include "orvane/core/memory_stream.h"
#include "orvane/core/string_constant.h"

namespace orvane_api {
namespace {

int data[2];
Object* const object = reinterpret_cast<Object*>(data);

TEST(Handle, FormatTellsObjectsFromForeignData) {
  Handle handle(data, "ORVANE");
  EXPECT_TRUE(handle.IsObject());
  EXPECT_EQ(handle.GetObject(), object);
  EXPECT_EQ(handle, Handle(object));

  handle.SetFormat("VLB");
  EXPECT_FALSE(handle.IsObject());
  EXPECT_EQ(handle.GetFormat(), "VLB");
  EXPECT_EQ(handle.GetObject(), nullptr);
  EXPECT_EQ(handle.GetData(), data);

  // The format is a constant that is never destroyed: a caller's static objects may use it at process exit.
  EXPECT_EQ(&Handle(object).GetFormat(), &StringConstant::Get(18));
  handle.SetFormat(Handle(object).GetFormat());
  EXPECT_TRUE(handle.IsObject());
  EXPECT_FALSE(Handle(data, "").IsObject());
  EXPECT_FALSE(Handle(static_cast<Object*>(nullptr)).IsObject());
}

TEST(Handle, OrdersByFormatThenPointer) {
  // Listed in ascending order, so the positions in the array tell the expected results. `data + 1`
  // with "MDQ" comes before `data` with "ORVANE": the format counts before the pointer.
  Handle const ascending[] = {
      {data + 1, ""}, {data + 1, "MDQ"}, {data, "ORVANE"}, {data + 1, "ORVANE"}, {data, "VLB"}};
  for (Handle const& a : ascending) {
    for (Handle const& b : ascending) {
      EXPECT_EQ(a < b, &a < &b);
      EXPECT_EQ(a == b, &a == &b);
    }
  }
}

TEST(Handle, AsksForTheDestructionOfWhatAnAdapterCanOwn) {
  static int destroyed;
  // A static variable keeps its value when the test is repeated in one process.
  destroyed = 0;
  // The services are shared by the whole process, so they are put back at the end.
  ObjectServices const before = objectServices;
  objectServices.destroy = [](Handle const&) { ++destroyed; };
  // These lack a pointer, a format or both.
  for (Handle handle : {Handle(), Handle(data, ""), Handle(nullptr, "VLB")}) handle.Destroy();
  EXPECT_EQ(destroyed, 0);
  for (Handle handle : {Handle(object), Handle(data, "VLB")}) handle.Destroy();
  EXPECT_EQ(destroyed, 2);
  objectServices = before;
}

TEST(Handle, ComesBackFromItsRecord) {
  for (Handle const& handle : {Handle(), Handle(object), Handle(data, "VLB")}) {
    MemoryStream stream;
    handle.Serialise(&stream);
    stream.Seek(0);
    // Starts with another pointer and format, so that anything left over from them would show.
    Handle read(&data[1], "MDQ");
    read.Deserialise(&stream);
    EXPECT_EQ(read, handle);
  }
  MemoryStream stream;
  stream.Write("no address at all", 17, 1, 0);
  stream.Seek(0);
  EXPECT_THROW(Handle().Deserialise(&stream), Exception);
}

}  // namespace
}  // namespace orvane_api
