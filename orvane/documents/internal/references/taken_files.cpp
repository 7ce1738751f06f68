#include "orvane/documents/internal/references/taken_files.h"

#include <mutex>
#include <set>

#include "orvane/documents/internal/locators.h"
#include "orvane/model/internal/objects/document_place.h"

namespace orvane_api {

struct TakenFiles::Named {
  std::mutex mutex;
  std::set<String> files;
};

/// Never destroyed: documents may be saved after this library's globals are gone.
TakenFiles::Named& TakenFiles::GetNamed() {
  static Named& named = *new Named;
  return named;
}

void TakenFiles::Add(Pointer const& place, bool isNamed) {
  if (!IsFile(place)) return;
  String const path = GetRealPath(place);
  OccupiedFile::Take(path, DocumentPlace::GetNextTime());
  if (!isNamed) return;
  std::lock_guard const lock(GetNamed().mutex);
  GetNamed().files.insert(path);
}

bool TakenFiles::WasNamed(Pointer const& place) {
  if (!IsFile(place)) return false;
  String const path = GetRealPath(place);
  std::lock_guard const lock(GetNamed().mutex);
  return GetNamed().files.count(path) != 0;
}

}  // namespace orvane_api
