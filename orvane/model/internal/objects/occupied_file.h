#pragma once

#include <atomic>
#include <cstdint>

#include "orvane/core/string.h"

namespace orvane_api {

/// A file from which documents came that are there still. It is known as long as one of them is, and tells
/// them whether another document has taken their place.
class OccupiedFile {
 public:
  /// A use of the file at a path, which `Leave` ends. Paths are compared as they are.
  static OccupiedFile* Enter(String const& path);
  void Leave();

  /// Says that a document is written there that didn't come from there.
  static void Take(String const& path, std::uint64_t time);
  /// 0 when that never happened.
  std::uint64_t GetTakingTime() const { return takingTime_; }

 private:
  struct All;
  static All& GetAll();

  String const* path_ = nullptr;
  int uses_ = 0;
  std::atomic<std::uint64_t> takingTime_ = 0;
};

}  // namespace orvane_api
