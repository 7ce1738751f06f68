/*
 * Keeps one counted entry for each path in use, in a table under one mutex. `Enter` makes or
 * shares an entry, and `Leave` erases it with the last use. `Write` stamps an existing entry and
 * ignores other paths; holders compare these times with their own, without the lock.
 */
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

/// Never destroyed: documents may outlive this library's globals.
OccupiedFile::All& OccupiedFile::GetAll() {
  static All& all = *new All;
  return all;
}

OccupiedFile::Use OccupiedFile::Enter(String const& path) {
  std::lock_guard const lock(GetAll().mutex);
  auto const entry = GetAll().files.try_emplace(path).first;
  if (!entry->second.path_) entry->second.path_ = &entry->first;  // set once: others read it without the lock
  ++entry->second.uses_;
  return Use(&entry->second);
}

void OccupiedFile::Leave::operator()(OccupiedFile* file) const {
  std::lock_guard const lock(GetAll().mutex);
  // `path_` points to the key inside this entry, so the search must be done with it before the
  // entry is erased.
  if (--file->uses_ == 0) GetAll().files.erase(GetAll().files.find(*file->path_));
}

OccupiedFile::Reservation OccupiedFile::Reserve(String const& path) {
  Use file = Enter(path);
  // `exchange` tells the former value. If that was true, `file` still has its use and gives it
  // back on return.
  return Reservation(file->isReserved_.exchange(true) ? nullptr : file.release());
}

void OccupiedFile::EndReservation::operator()(OccupiedFile* file) const {
  // Must come before `Leave`, which may destroy the entry.
  file->isReserved_ = false;
  Leave()(file);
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
