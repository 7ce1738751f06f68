#include "orvane/model/internal/objects/occupied_file.h"

#include <sys/stat.h>

#include <mutex>

#include "orvane/core/containers.h"
#include "orvane/core/internal/unicode.h"

namespace orvane_api {

FileState FileState::Of(String const& path) {
  struct stat status;
  if (path.IsEmpty() || stat(ToUtf8(path.View()).c_str(), &status) != 0) return {};
  return {status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

struct OccupiedFile::All {
  std::mutex mutex;
  MapOf<String, OccupiedFile> files;
};

/// Never destroyed: documents may go after this library's globals.
OccupiedFile::All& OccupiedFile::GetAll() {
  static All& all = *new All;
  return all;
}

OccupiedFile* OccupiedFile::Enter(String const& path) {
  std::lock_guard const lock(GetAll().mutex);
  auto const entry = GetAll().files.try_emplace(path).first;
  entry->second.path_ = &entry->first;
  ++entry->second.uses_;
  return &entry->second;
}

void OccupiedFile::Leave() {
  std::lock_guard const lock(GetAll().mutex);
  if (--uses_ == 0) GetAll().files.erase(GetAll().files.find(*path_));
}

bool OccupiedFile::IsKnown(String const& path) {
  std::lock_guard const lock(GetAll().mutex);
  return GetAll().files.count(path) != 0;
}

void OccupiedFile::Write(String const& path, std::uint64_t time, bool takes) {
  std::lock_guard const lock(GetAll().mutex);
  auto const found = GetAll().files.find(path);
  if (found == GetAll().files.end()) return;
  found->second.writingTime_ = time;
  if (takes) found->second.takingTime_ = time;
}

}  // namespace orvane_api
