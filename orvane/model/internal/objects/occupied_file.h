#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "orvane/core/string.h"

namespace orvane_api {

/// Tells whether a file is still the one that it was: whoever writes it gives it another state. Nothing else
/// does; network drives may even number their files anew.
struct FileState {
  /// Nothing but zeros for a file that isn't there.
  static FileState Of(String const& path);
  bool operator==(FileState const&) const = default;

  std::int64_t size = 0;
  std::int64_t seconds = 0;
  std::int64_t nanoseconds = 0;
};

/// A file in which documents of this program lie, or that one of its saves is going to write. It is known for
/// as long as that, and tells them whether another document has been written there since.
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

  // Paths are compared as they are.

  static Use Enter(String const& path);
  static bool IsKnown(String const& path);
  /// Gives the file to one save; null when another has it. Others choose different ones rather than find out
  /// in the end.
  static Reservation Reserve(String const& path);

  /// Says that a document is written there, which takes the file if it hasn't come from there.
  static void Write(String const& path, std::uint64_t time, bool takes);

  String const& GetPath() const { return *path_; }
  /// 0 when that never happened, as below.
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
