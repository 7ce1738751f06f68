#pragma once

#include <sys/types.h>

#include <list>
#include <mutex>
#include <string>
#include <string_view>

namespace orvane_api {

/// An XML file that is whole at any moment: the end tag of its root stands behind each piece, and the next
/// piece overwrites it. Pieces that may still change stand last.
///
/// Any thread may write at any time. Once the file can't take a piece it stays as it is.
class JournalFile {
 public:
  using Piece = std::list<std::string>::iterator;

  /// Empties or makes the file.
  explicit JournalFile(std::string const& path);
  JournalFile(JournalFile const&) = delete;
  JournalFile& operator=(JournalFile const&) = delete;
  ~JournalFile();

  /// Writes the start and the end of the root. Answers false when the file can't take them.
  bool Start(std::string_view start, std::string_view end);
  Piece Add(std::string text);
  /// Replaces a piece for the last time, by a text that isn't shorter.
  void Finish(Piece piece, std::string_view text);
  /// Nothing is written from then on. Answers whether everything was until then.
  bool Stop();

 private:
  void Write(std::string_view finished);
  bool WriteAt(off_t position, std::string_view text) const;

  int const file_;
  std::mutex mutex_;
  std::string rootEnd_;
  std::list<std::string> pieces_;
  off_t finishedEnd_ = 0;
  std::string behind_;  // what stands behind that
  bool hasFailed_ = false;
  bool isStopped_ = false;
};

}  // namespace orvane_api
