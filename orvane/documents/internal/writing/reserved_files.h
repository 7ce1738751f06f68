#pragma once

#include <set>

#include "orvane/core/string.h"

namespace orvane_api {

/// The files that one save is going to write, until it ends. Others of this program choose different ones
/// rather than find out in the end.
class ReservedFiles {
 public:
  ReservedFiles() = default;
  ReservedFiles(ReservedFiles const&) = delete;
  ReservedFiles& operator=(ReservedFiles const&) = delete;
  ~ReservedFiles();

  /// Answers false for a file that another save has.
  bool Add(String const& file);

 private:
  std::set<String> own_;
};

}  // namespace orvane_api
