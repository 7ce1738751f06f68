// With the environment variable ORVANE_OBJECTS_LEAVE, a test program moves every object out of memory after
// each access. So code that uses a value without an `ObjectAccessGuard` reads freed memory.

#include <gtest/gtest.h>

#include <cstdlib>

#include "orvane/model/internal/idle/idle_stores.h"
#include "orvane/model/testing/memory_serialisation.h"

namespace {

class EveryObjectLeaves : public ::testing::Environment {
 public:
  void SetUp() override {
    static auto* const callback = new orvane_api::test::MemorySerialisation;
    callback->refusesWrites = true;  // the library keeps the records itself, which is faster
    orvane_api::IdleStores::Start({.threshold = 0, .lastUsed = 0, .folder = {}, .callback = callback});
  }
};

[[maybe_unused]] auto* const environment = std::getenv("ORVANE_OBJECTS_LEAVE")
                                               ? ::testing::AddGlobalTestEnvironment(new EveryObjectLeaves)
                                               : nullptr;

}  // namespace
