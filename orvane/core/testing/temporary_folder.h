/*
 * Gives a test its own folder under the system's temporary one, with helpers that write, read and
 * count files there.
 */
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

namespace orvane_api {

/// A folder for one test's files, removed with everything in it.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    // `mkdtemp` replaces the six X in place, so it needs a writable buffer.
    std::string name = (std::filesystem::temp_directory_path() / "orvane-test-XXXXXX").string();
    path_ = mkdtemp(name.data());
  }
  // A copy's destructor would remove the folder while the other object still uses it.
  TemporaryFolder(TemporaryFolder const&) = delete;
  TemporaryFolder& operator=(TemporaryFolder const&) = delete;
  ~TemporaryFolder() { std::filesystem::remove_all(path_); }

  std::string operator/(std::string const& name) const { return (path_ / name).string(); }

  /// Writes a file and returns its path.
  std::string Write(std::string const& name, std::string const& text) const {
    // The temporary stream is closed at the end of this statement, before the path is returned.
    std::ofstream(path_ / name, std::ios::binary) << text;
    return *this / name;
  }
  std::string Read(std::string const& name) const {
    std::ifstream file(path_ / name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  int CountFiles() const {
    // Counts direct entries, subfolders included.
    return std::distance(std::filesystem::directory_iterator(path_), std::filesystem::directory_iterator());
  }

 private:
  std::filesystem::path path_;
};

}  // namespace orvane_api
