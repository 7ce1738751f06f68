#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "orvane/core/standard_allocator.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// A file without a name, in which records of any size find room and give it back. It ends with the process,
/// however that ends.
class SpillFile {
 public:
  /// Where a record lies; 0 for nowhere.
  using Place = std::uint64_t;

  /// Throws `Exception` 527 with the message when the folder can't take the file.
  SpillFile(String const& folder, char const* message);
  SpillFile(SpillFile const&) = delete;
  SpillFile& operator=(SpillFile const&) = delete;
  ~SpillFile();

  /// Answers 0 when the file can't take the record: all others stay as they are.
  Place Write(std::span<char const> record);
  static std::size_t GetSize(Place place) { return place % kMostBytes; }
  /// Fills a buffer of the record's size; false when it can't be read.
  bool Read(Place place, std::span<char> record) const;
  void Free(Place place);

 private:
  static constexpr std::uint64_t kMostBytes = 1 << 24;
  static constexpr std::uint64_t kUnit = 1 << 10;

  static std::uint64_t CountUnits(std::size_t bytes) { return (bytes + kUnit - 1) / kUnit; }

  int file_;
  std::uint64_t end_ = 1;  // in units; the first is never used, so no place is 0
  using Places = std::vector<std::uint64_t, StandardAllocator<std::uint64_t>>;
  std::map<std::uint64_t, Places, std::less<>, StandardAllocator<std::pair<std::uint64_t const, Places>>>
      free_;  // by their number of units
};

}  // namespace orvane_api
