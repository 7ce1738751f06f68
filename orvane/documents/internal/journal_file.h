#pragma once

#include <sys/types.h>

#include <list>
#include <mutex>
#include <string>
#include <string_view>

namespace orvane_api {

/// An XML file that is well-formed at any moment: each write ends with the root's end tag, which the next one
/// overwrites. Pieces that may still change come last.
///
/// Any thread may write at any time. After a failed write, the file doesn't change any more.
class JournalFile {
 public:
  using Piece = std::list<std::string>::iterator;

  /// Creates the file, or empties it.
  explicit JournalFile(std::string const& path);
  JournalFile(JournalFile const&) = delete;
  JournalFile& operator=(JournalFile const&) = delete;
  ~JournalFile();

  /// Writes the start and the end of the root. Returns false when the file can't take them.
  bool Start(std::string_view start, std::string_view end);
  Piece Add(std::string text);
  /// Replaces a piece by its final text, which must not be shorter.
  void Finish(Piece piece, std::string_view text);
  /// Ends all writing. Returns false when a write has failed before.
  bool Stop();

 private:
  void Write(std::string_view finished);
  bool WriteAt(off_t position, std::string_view text) const;

  int const file_;
  std::mutex mutex_;
  std::string rootEnd_;
  std::list<std::string> pieces_;
  off_t finishedEnd_ = 0;
  std::string behind_;  // the file's text from `finishedEnd_` on
  bool hasFailed_ = false;
  bool isStopped_ = false;
};

}  // namespace orvane_api
