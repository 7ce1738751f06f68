#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "orvane/core/string.h"

namespace orvane_api {

/// The size and the time of a file, which change when it is written. Its inode number doesn't count: network
/// drives may change that at any time.
struct FileState {
  /// Nothing but zeros for a file that isn't there.
  static FileState Of(String const& path);
  bool operator==(FileState const&) const = default;

  std::int64_t size = 0;
  std::int64_t seconds = 0;
  std::int64_t nanoseconds = 0;
};

/// An entry for a file in which documents of this program lie, or that a save is going to write. It tells
/// these documents whether another one was written there since.
class OccupiedFile {
  struct Leave {
    void operator()(OccupiedFile* file) const;
  };
  struct EndReservation {
    void operator()(OccupiedFile* file) const;
  };

 public:
  using Use = std::unique_ptr<OccupiedFile, Leave>;
  using Reservation = std::unique_ptr<OccupiedFile, EndReservation>;

  // Paths are compared as texts.

  static Use Enter(String const& path);
  static bool IsKnown(String const& path);
  /// Reserves the file for one save; null when another save has it. So saves choose different files from the
  /// start.
  static Reservation Reserve(String const& path);

  /// Notes that a document is written to the file. With `takes`, all documents that lay there lose the place.
  static void Write(String const& path, std::uint64_t time, bool takes);

  String const& GetPath() const { return *path_; }
  /// When `Write` was last called, and when last with `takes`; 0 for never.
  std::uint64_t GetWritingTime() const { return writingTime_; }
  std::uint64_t GetTakingTime() const { return takingTime_; }

 private:
  struct All;
  static All& GetAll();

  String const* path_ = nullptr;
  int uses_ = 0;
  std::atomic<bool> isReserved_ = false;
  std::atomic<std::uint64_t> writingTime_ = 0;
  std::atomic<std::uint64_t> takingTime_ = 0;
};

}  // namespace orvane_api
