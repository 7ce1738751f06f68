#include "orvane/documents/internal/writing/reserved_files.h"

#include <mutex>

namespace orvane_api {
namespace {

struct Reservations {
  std::mutex mutex;
  std::set<String> files;
};

/// Never destroyed: documents may be saved after this library's globals are gone.
Reservations& GetAll() {
  static Reservations& all = *new Reservations;
  return all;
}

}  // namespace

ReservedFiles::~ReservedFiles() {
  if (own_.empty()) return;  // before the first of all there may be no memory for the list
  std::lock_guard const lock(GetAll().mutex);
  for (String const& file : own_) GetAll().files.erase(file);
}

bool ReservedFiles::Add(String const& file) {
  std::lock_guard const lock(GetAll().mutex);
  if (GetAll().files.count(file) != 0) return own_.count(file) != 0;
  std::set<String> added = {file};  // first, since memory may run out
  own_.insert(file);
  GetAll().files.merge(added);
  return true;
}

}  // namespace orvane_api
