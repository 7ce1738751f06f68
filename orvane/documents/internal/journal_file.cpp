/*
 * Keeps an XML file whose tail is rewritten with each change. Up to `finishedEnd_` the text is
 * final; behind it come the open pieces, in the order in which they were added, and the root's end
 * tag. `Start` must come first, as it supplies that tag. The public methods hold `mutex_` while
 * they call `Write`.
 */
#include "orvane/documents/internal/journal_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <iterator>
#include <new>
#include <utility>

namespace orvane_api {

// An empty path gives -1, as a failed `open` does. The first write then fails, and `Start` returns
// false.
JournalFile::JournalFile(std::string const& path)
    : file_(path.empty() ? -1 : open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666)) {}

JournalFile::~JournalFile() {
  if (file_ >= 0) close(file_);
}

bool JournalFile::Start(std::string_view start, std::string_view end) {
  std::lock_guard lock(mutex_);
  rootEnd_ = end;
  Write(start);
  return !hasFailed_;
}

JournalFile::Piece JournalFile::Add(std::string text) {
  std::lock_guard lock(mutex_);
  pieces_.push_back(std::move(text));
  Write({});
  return std::prev(pieces_.end());
}

// With 10 final bytes, two open pieces of 20 and an end tag of 6, the file has 56 bytes. Finishing
// one piece with 30 writes 30 + 20 + 6 at position 10, up to 66. A shorter text would leave old
// bytes behind the end tag.
void JournalFile::Finish(Piece piece, std::string_view text) {
  std::lock_guard lock(mutex_);
  pieces_.erase(piece);
  Write(text);
}

bool JournalFile::Stop() {
  std::lock_guard lock(mutex_);
  isStopped_ = true;
  return !hasFailed_;
}

void JournalFile::Write(std::string_view finished) try {
  if (hasFailed_ || isStopped_) return;
  std::string behind;
  for (std::string const& piece : pieces_) behind += piece;
  behind += rootEnd_;
  // In one write: if the program is killed between two, the file has no end tag.
  if (WriteAt(finishedEnd_, std::string(finished) + behind)) {
    finishedEnd_ += finished.size();
    behind_ = std::move(behind);
    return;
  }
  hasFailed_ = true;
  // There was room for the former text, so it can be written again.
  [[maybe_unused]] bool const isRestored =
      WriteAt(finishedEnd_, behind_) && ftruncate(file_, finishedEnd_ + behind_.size()) == 0;
} catch (std::bad_alloc const&) {
  hasFailed_ = true;
}

bool JournalFile::WriteAt(off_t position, std::string_view text) const {
  while (!text.empty()) {
    ssize_t const written = pwrite(file_, text.data(), text.size(), position);
    if (written < 0 && errno == EINTR) continue;
    // Zero counts as a failure too, or the loop might never end.
    if (written <= 0) return false;
    position += written;
    text.remove_prefix(written);
  }
  return true;
}

}  // namespace orvane_api
