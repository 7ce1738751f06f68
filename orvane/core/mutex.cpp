/*
 * Hands out mutexes from one heap array that stays allocated, so their addresses hold even during
 * static destruction.
 */
#include "orvane/core/mutex.h"

#include <array>

namespace orvane_api {

Mutex* GetMutex(int index) {
  static auto& pool = *new std::array<Mutex, 15>;
  return index >= 0 && index < static_cast<int>(pool.size()) ? &pool[index] : nullptr;
}

void CreateMutexes() { GetMutex(0); }
void DestroyMutexes() {}

}  // namespace orvane_api
