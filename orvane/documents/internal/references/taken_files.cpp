#include "orvane/documents/internal/references/taken_files.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <mutex>

#include "orvane/documents/internal/locators.h"
#include "orvane/model/internal/objects/document_place.h"

namespace orvane_api {

struct TakenFiles::State {
  struct File {
    std::uint64_t time = 0;  // when it was taken last; 0 for one that never was
    bool wasNamed = false;
  };
  File Find(Pointer const& place) {
    if (isEmpty || !IsFile(place)) return {};
    String const path = GetRealPath(place);
    std::lock_guard const lock(mutex);
    auto const found = files.find(path);
    return found == files.end() ? File() : found->second;
  }

  std::mutex mutex;
  std::map<String, File> files;
  std::atomic<bool> isEmpty = true;
};

/// Never destroyed: documents may be saved after this library's globals are gone.
TakenFiles::State& TakenFiles::Get() {
  static State& state = *new State;
  return state;
}

void TakenFiles::Add(Pointer const& place, bool isNamed) {
  if (!IsFile(place)) return;
  String const path = GetRealPath(place);
  std::lock_guard const lock(Get().mutex);
  State::File& file = Get().files[path];
  file = {DocumentPlace::GetNextTime(), file.wasNamed || isNamed};
  Get().isEmpty = false;
}

bool TakenFiles::HasLost(Object* document, Pointer const& place) {
  DocumentPlace const* const record = GetPlaceRecord(document);
  return record && record->GetTime() < Get().Find(place).time;
}

bool TakenFiles::WasNamed(Pointer const& place) { return Get().Find(place).wasNamed; }

}  // namespace orvane_api
