// With the environment variable ORVANE_OBJECTS_LEAVE, a test program has every object leave memory after each
// access: what uses a value of an object that it doesn't hold open meets freed memory.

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
