/*
 * Keeps records in a nameless temporary file. A place packs the first unit and the byte count of a
 * record into one number. Freed room is listed by its number of units, and `WriteAnew` takes room
 * of exactly that number before it extends the file. Chunks that are wholly free go back to the
 * disk. No lock is taken here, so callers must keep writes and frees apart.
 */
#include "orvane/model/internal/idle/spill_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <string>
#include <utility>

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"

namespace orvane_api {
namespace {

int OpenNameless(std::string const& folder) {
  int const file = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
  if (file >= 0) return file;
  // Some file systems don't support `O_TMPFILE`.
  std::string name = folder + "/ORVANESerialiseXXXXXX";
  int const named = mkostemp(name.data(), O_CLOEXEC);
  if (named >= 0) unlink(name.c_str());
  return named;
}

/// Calls `pread` or `pwrite` until all bytes have gone through.
template <class Transfer, class Byte>
bool TransferAll(Transfer transfer, int file, std::span<Byte> bytes, std::uint64_t offset) {
  while (!bytes.empty()) {
    ssize_t const done = transfer(file, bytes.data(), bytes.size(), static_cast<off_t>(offset));
    if (done < 0 && errno == EINTR) continue;
    // A result of 0 when reading means the end of the file, so a record that was cut off counts as
    // a failure.
    if (done <= 0) return false;
    bytes = bytes.subspan(done);
    offset += done;
  }
  return true;
}

}  // namespace

SpillFile::SpillFile(String const& folder) : process_(getpid()) {
  char const* const usual = std::getenv("TMPDIR");
  // A given folder is the only one tried. Without one, the first that works of `TMPDIR`, /var/tmp
  // and /tmp is taken.
  file_ = folder.IsEmpty() ? -1 : OpenNameless(static_cast<char const*>(folder));
  if (folder.IsEmpty()) {
    for (char const* candidate : {usual, "/var/tmp", "/tmp"}) {
      if (candidate && file_ < 0) file_ = OpenNameless(candidate);
    }
  }
  if (file_ >= 0) return;
  throw Exception(kStoreFailure,
                  folder.IsEmpty() ? "Unable to open storage." : "Unable to create new storage.");
}

SpillFile::~SpillFile() { close(file_); }

bool SpillFile::Write(Place& place, std::span<char const> record) noexcept {
  Place const written = WriteAnew(record);
  // The old room is freed only after the new write, and even if that failed. `place` is then 0, so
  // the caller must still have the record in memory.
  Free(std::exchange(place, written));
  return written != 0;
}

SpillFile::Place SpillFile::WriteAnew(std::span<char const> record) noexcept {
  // A forked process shares the file, but doesn't learn where its parent writes from now on.
  if (record.empty() || record.size() >= kMostBytes || getpid() != process_) return 0;
  std::uint64_t const units = CountUnits(record.size());
  auto const found = free_.find(units);
  bool const isReused = found != free_.end() && !found->second.empty();
  std::uint64_t const start = isReused ? found->second.back() : end_;
  // Comes before the bookkeeping, so a failed write leaves the free lists and `end_` as they were.
  if (!TransferAll(pwrite, file_, record, start * kUnit)) return 0;
  if (isReused) {
    found->second.pop_back();
    for (std::uint64_t unit = start; unit < start + units; ++unit) --freeInChunks_[unit / kChunk];
  } else {
    end_ += units;
  }
  // Unit 3 and 100 bytes give 3 * `kMostBytes` + 100; division and remainder get both back. As no
  // record is empty, 0 can stand for failure.
  return start * kMostBytes + record.size();
}

bool SpillFile::Read(Place place, std::span<char> record) {
  if (!TransferAll(pread, file_, record, place / kMostBytes * kUnit)) {
    throw Exception(kStoreFailure, "Unable to find deserialisation stream.");
  }
  return true;
}

void SpillFile::Free(Place place) noexcept {
  if (place == 0) return;
  std::uint64_t const start = place / kMostBytes, units = CountUnits(place % kMostBytes);
  try {
    freeInChunks_.resize(end_ / kChunk + 1);
    free_[units].push_back(start);
  } catch (std::bad_alloc const&) {
    return;  // the room of this record is never used again
  }
  for (std::uint64_t unit = start; unit < start + units; ++unit) {
    if (++freeInChunks_[unit / kChunk] == kChunk) GiveBack(unit / kChunk);
  }
}

void SpillFile::GiveBack(std::uint64_t chunk) const noexcept {
  if (getpid() != process_) return;  // what is free in a forked process may be in use by its parent
  fallocate(file_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, chunk * kChunk * kUnit, kChunk * kUnit);
}

}  // namespace orvane_api
