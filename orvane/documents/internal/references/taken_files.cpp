#include "orvane/documents/internal/references/taken_files.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <mutex>

#include "orvane/documents/internal/locators.h"
#include "orvane/model/internal/objects/document_place.h"

namespace orvane_api {

struct TakenFiles::State {
  /// When a file was taken last; 0 for one that never was.
  std::uint64_t GetTime(Pointer const& place) {
    if (isEmpty || !IsFile(place)) return 0;
    String const path = GetRealPath(place);
    std::lock_guard const lock(mutex);
    auto const found = times.find(path);
    return found == times.end() ? 0 : found->second;
  }

  std::mutex mutex;
  std::map<String, std::uint64_t> times;
  std::atomic<bool> isEmpty = true;
};

/// Never destroyed: documents may be saved after this library's globals are gone.
TakenFiles::State& TakenFiles::Get() {
  static State& state = *new State;
  return state;
}

void TakenFiles::Add(Pointer const& place) {
  if (!IsFile(place)) return;
  String const path = GetRealPath(place);
  std::lock_guard const lock(Get().mutex);
  Get().times[path] = DocumentPlace::GetNextTime();
  Get().isEmpty = false;
}

bool TakenFiles::HasLost(Object* document, Pointer const& place) {
  DocumentPlace const* const record = GetPlaceRecord(document);
  return record && record->GetTime() < Get().GetTime(place);
}

bool TakenFiles::Has(Pointer const& place) { return Get().GetTime(place) > 0; }

}  // namespace orvane_api
